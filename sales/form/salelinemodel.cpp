#include "sales/form/salelinemodel.h"

#include "frame/company/company.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"
#include "sales/form/salepanel.h"

#include <QApplication>

using namespace SaleColumn;

static constexpr char PercentMask[] = "0.###%";
static constexpr char NumberMask[] = "0.######";

// Null in a column of text.
template <class Line>
static auto *NumberOf(Line &line, int column)
{
    const std::array<decltype(&line.quantity), Count> numbers{nullptr,
                                                              nullptr,
                                                              &line.price.first,
                                                              &line.price.second,
                                                              &line.quantity,
                                                              nullptr,
                                                              &line.discounts[0],
                                                              &line.discounts[1],
                                                              &line.discounts[2],
                                                              &line.vat.rate,
                                                              &line.withholding,
                                                              &line.subTotal.first,
                                                              &line.subTotal.second};
    return numbers[size_t(column)];
}

template <class Line>
static auto &TextOf(Line &line, int column)
{
    return column == Reference ? line.reference : column == Description ? line.description : line.unit;
}

TSaleLineModel::TSaleLineModel(TSale &sale, TLineAsk &ask, QWidget *form)
    : TLineModel(form), m_sale(sale), m_ask(ask), m_form(form)
{
}

QList<TLineColumn> TSaleLineModel::Columns() const
{
    const bool oneCurrency = !Company().twoCurrencies;
    return {
        {.name = "REFERENCIA", .width = 14, .maxLength = 30},
        {.name = "DESCRICAO", .width = 16, .maxLength = 250, .stretch = true},
        {.name = "PRECO1", .width = 9, .mask = NumberMask},
        {.name = "PRECO2", .width = 9, .mask = NumberMask, .enterStops = false, .hidden = oneCurrency},
        {.name = "QUANTIDADE", .width = 7, .mask = NumberMask},
        {.name = "UNIDADE", .width = 5, .maxLength = 15, .enterStops = false},
        {.name = "DESCONTO", .width = 5, .mask = "0.###"},
        {.name = "DESCONTO2", .width = 5, .mask = "0.###"},
        {.name = "DESCONTO3", .width = 5, .mask = "0.###"},
        {.name = "IVA", .width = 6, .mask = "0.###"},
        {.name = "RET", .width = 5, .mask = "0.###", .hidden = m_sale.doc.lines.pricing.includesVAT},
        {.name = "SUB_TOTAL1", .width = 10, .mask = NumberMask},
        {.name = "SUB_TOTAL2", .width = 10, .mask = NumberMask, .hidden = oneCurrency},
    };
}

QVariant TSaleLineModel::headerData(int column, Qt::Orientation orientation, int role) const
{
    if (role != Qt::DisplayRole || orientation != Qt::Horizontal)
        return {};
    const TCompany &company = Company();
    return QStringList{"Referência",
                       "Descrição",
                       "Valor " + company.symbol1,
                       "Valor " + company.symbol2,
                       "Qtd",
                       "Und",
                       "Dsc",
                       "Dsc2",
                       "Dsc3",
                       "IVA",
                       "RET",
                       "Subtotal " + company.symbol1,
                       "Subtotal " + company.symbol2}
        .value(column);
}

const TDocLine &TSaleLineModel::Line(int row) const
{
    static const TDocLine none;
    if (row >= 0 && row == m_editedRow)
        return m_edited;
    return IsInSale(row) ? m_sale.doc.lines.rows[size_t(row)] : none;
}

QString TSaleLineModel::Text(const TDocLine &line, int column) const
{
    const long double *number = NumberOf(line, column);
    if (!number)
        return TextOf(line, column);
    if (line.IsText() && *number == 0)
        return {};
    const TCompany &company = Company();
    if (column == Price1 || column == Price2)
        return FormatMask(column == Price1 ? company.maskPr : company.mask2, *number);
    if (column < SubTotal1)
        return FormatMask(column == Quantity ? NumberMask : PercentMask, *number);
    QString mask = column == SubTotal1 ? company.mask1 : company.mask2;
    if (company.subtotalsExtraDecimal && !m_sale.doc.lines.pricing.includesVAT && mask.contains(".0"))
        mask.insert(mask.indexOf(".0") + 1, '0');
    return FormatMask(mask, *number);
}

QVariant TSaleLineModel::data(const QModelIndex &cell, int role) const
{
    const TDocLine &line = Line(cell.row());
    const int column = cell.column();
    const TPricing &pricing = m_sale.doc.lines.pricing;
    switch (role) {
    case Qt::DisplayRole: return Text(line, column);
    case Qt::EditRole:
        // The hidden decimals of a price with VAT are the program's, not the user's.
        if (column == Price1 && pricing.includesVAT)
            return double(VarRound(line.price.first, pricing.priceDecimals));
        return NumberOf(line, column) ? QVariant(double(*NumberOf(line, column))) : TextOf(line, column);
    case Qt::ToolTipRole:
        if (column == VAT && !line.vat.exemption.isEmpty())
            return line.vat.exemptionCode + " " + line.vat.exemption;
        return line.description;
    case Qt::ForegroundRole:
        // Noughts step back, so that a discount or a withholding is seen at once.
        if (column >= Discount1 && column <= Withholding && column != VAT && *NumberOf(line, column) == 0)
            return QApplication::palette().brush(QPalette::PlaceholderText);
        return {};
    default: return {};
    }
}

Qt::ItemFlags TSaleLineModel::flags(const QModelIndex &cell) const
{
    const bool editable = cell.isValid() && IsCellEditable(m_sale, Line(cell.row()), cell.column());
    return TLineModel::flags(cell) | (editable ? Qt::ItemIsEditable : Qt::NoItemFlags);
}

bool TSaleLineModel::setData(const QModelIndex &cell, const QVariant &value, int)
{
    const int row = cell.row();
    const int column = cell.column();
    TDocLine line = IsInSale(row) || row == m_editedRow ? Line(row) : NewSaleLine(m_sale);
    if (long double *number = NumberOf(line, column))
        *number = value.toDouble();
    else
        TextOf(line, column) = value.toString();

    if (column == Reference && line.reference != Line(row).reference) {
        line.article = line.batch = 0;
        line.movesStock = false;
        line.serials.clear();
    }
    // The check finds the reason and the region of the new rate.
    if (column == VAT)
        line.vat = {.rate = line.vat.rate};
    const bool priceTyped = column == Price1 || column == Price2;
    const TTypedPrice typed = column == Price2 ? TTypedPrice::Second : TTypedPrice::First;
    SetLine(row, line, priceTyped || row != m_editedRow ? typed : m_typedPrice);
    return true;
}

void TSaleLineModel::SetLine(int row, const TDocLine &line, TTypedPrice typed)
{
    const TPricing &pricing = m_sale.doc.lines.pricing;
    m_edited = line;
    m_editedRow = row;
    m_typedPrice = typed;
    if (typed == TTypedPrice::Second && pricing.exchangeRate != 0)
        m_edited.price.first = line.price.second / pricing.exchangeRate;
    else
        m_edited.price = pricing.InBoth(line.price.first);
    // A quantity of 0 may be a slip: the line keeps its price until it is left.
    if (!m_edited.IsText())
        Faz_Total(m_edited, pricing);
    RowsChanged(row, row);
}

TVerdict TSaleLineModel::SubmitRow()
{
    const int row = m_editedRow;
    const QString typed = m_edited.reference.trimmed();
    // The check would drop it in silence, and the goods would leave without their article.
    const bool isStored = IsInSale(row) && m_sale.doc.lines.rows[size_t(row)].reference == m_edited.reference;
    if (m_edited.article == 0 && !typed.isEmpty() && !isStored)
        return TRefusal{"Falta escolher o artigo \"" + typed + "\".\r\rEnter procura-o, Esc apaga-o.", "REFERENCIA"};
    if (m_edited.IsBlank() && !IsInSale(row)) {
        RevertRow();
        return {};
    }
    TVerdict refusal = TRefusal{};
    TellFailureOf(m_form, [&] { refusal = PutSaleLine(m_sale, row, m_edited, m_ask, m_typedPrice); });
    if (refusal)
        return refusal;

    m_editedRow = -1;
    if (LineCount() < m_lineCount) {
        LinesRemoved(row);
        return {};
    }
    int last = row;
    while (IsInSale(last + 1) && Line(last + 1).IsEcoTax())
        ++last;
    RowsChanged(row, last);
    LinesAppended();
    return {};
}

void TSaleLineModel::RevertRow()
{
    const int row = std::exchange(m_editedRow, -1);
    RowsChanged(row, row);
}

bool TSaleLineModel::AppendRow()
{
    if (m_rowCount > m_lineCount || !SaleAccess(m_sale).lines)
        return false;
    beginInsertRows({}, m_rowCount, m_rowCount);
    ++m_rowCount;
    endInsertRows();
    return true;
}

bool TSaleLineModel::DeleteRow(int row)
{
    if (!IsInSale(row)) {
        RevertRow();
        return false;
    }
    bool allowed = IsLineDeletable(m_sale.doc.lines.rows[size_t(row)]);
    if (allowed && !m_sale.mayChangePrices) {
        allowed = false;
        TellFailureOf(m_form, [&] { allowed = m_ask.Authorise("Apagar linha"); });
    }
    if (!allowed)
        return false;
    RevertRow();
    DeleteSaleLine(m_sale, row);
    LinesRemoved(row);
    return true;
}

TCellTool TSaleLineModel::Tool(const QModelIndex &cell) const
{
    const TDocLine &line = Line(cell.row());
    return CellTool(m_sale, line, cell.column(), m_articles.value(line.article));
}

void TSaleLineModel::ReadArticleOf(int row)
{
    const int article = Line(row).article;
    if (article == 0 || m_articles.contains(article))
        return;
    const auto card =
        ReadRow("SELECT NUMS_SERIE, PRECOS_MULTIPLOS FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", article}});
    m_articles[article] = {card && card->Flag("NUMS_SERIE"), card && card->Flag("PRECOS_MULTIPLOS")};
}

// The first of the new lines takes the place of the row that waited for one.
void TSaleLineModel::LinesAppended()
{
    const int first = std::exchange(m_lineCount, LineCount());
    if (m_lineCount > m_rowCount) {
        beginInsertRows({}, m_rowCount, m_lineCount - 1);
        m_rowCount = m_lineCount;
        endInsertRows();
    }
    if (first < m_lineCount)
        RowsChanged(first, first);
    Q_EMIT LinesChanged();
}

void TSaleLineModel::LinesRemoved(int row)
{
    if (const int gone = m_lineCount - LineCount(); gone > 0) {
        beginRemoveRows({}, row, row + gone - 1);
        m_lineCount -= gone;
        m_rowCount -= gone;
        endRemoveRows();
    }
    Q_EMIT LinesChanged();
}

void TSaleLineModel::Reload()
{
    beginResetModel();
    m_editedRow = -1;
    m_rowCount = m_lineCount = LineCount();
    endResetModel();
    Q_EMIT LinesChanged();
}

void TSaleLineModel::RowsChanged(int first, int last)
{
    if (first >= 0)
        Q_EMIT dataChanged(index(first, 0), index(last, Count - 1));
}
