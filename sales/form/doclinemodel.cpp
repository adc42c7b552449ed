/*
 * Shows a document's lines in a grid and holds back the edits of one row until the checks have
 * taken them. setData and SetLine work on a copy, m_edited, which Line returns in place of the
 * stored line while m_editedRow points at it. SubmitRow hands that copy to the derived model's
 * PutLine, and RevertRow drops it. The model keeps its own counts of rows and lines, so that it
 * can tell the grid what was inserted or removed after the document has changed. Whoever changes
 * the lines directly must call the matching Lines... method or Reload afterwards.
 */
#include "sales/form/doclinemodel.h"

#include "documents/linefamilies.h"
#include "frame/company/company.h"
#include "frame/forms/grlmessage.h"
#include "frame/values/rounding.h"
#include "platform/text/foreign.h"
#include "platform/text/mask.h"

#include <QApplication>

using enum TLineCell;

static constexpr char PercentMask[] = "0.###%";

// Null for a cell of text.
template <class Line>
static auto NumberOf(Line &line, TLineCell cell) -> decltype(&line.quantity)
{
    // Serves reading and writing alike: a const line yields a pointer to const. Callers use the
    // null to turn to TextOf.
    switch (cell) {
    case Price1: return &line.price.first;
    case Price2: return &line.price.second;
    case Quantity: return &line.quantity;
    case Discount1: return &line.discounts[0];
    case Discount2: return &line.discounts[1];
    case Discount3: return &line.discounts[2];
    case VAT: return &line.vat.rate;
    case Withholding: return &line.withholding;
    case SubTotal1: return &line.subTotal.first;
    case SubTotal2: return &line.subTotal.second;
    default: return nullptr;
    }
}

template <class Line>
static auto &TextOf(Line &line, TLineCell cell)
{
    switch (cell) {
    case Reference: return line.reference;
    case Description: return line.description;
    case ShortDescription: return line.shortDescription;
    default: return line.unit;
    }
}

TDocLineModel::TDocLineModel(const TDocLines &lines, const QList<TLineCell> &cells, QWidget *form)
    : TLineModel(form), m_form(form), m_lines(lines), m_cells(cells)
{
}

QVariant TDocLineModel::headerData(int column, Qt::Orientation orientation, int role) const
{
    if (role != Qt::DisplayRole || orientation != Qt::Horizontal)
        return {};
    const TCompany &company = Company();
    // In the order of TLineCell, whose value is the index: Quantity is 6 and finds "Qtd". Other is
    // 14, past the end, and gives an empty caption; so does a column out of range.
    const QStringList captions{"Referência",
                               "Descrição",
                               "Descrição Abreviada",
                               "Und",
                               "Valor " + company.symbol1,
                               "Valor " + company.symbol2,
                               "Qtd",
                               "Dsc",
                               "Dsc2",
                               "Dsc3",
                               "IVA",
                               "RET",
                               "Subtotal " + company.symbol1,
                               "Subtotal " + company.symbol2};
    return captions.value(int(m_cells.value(column, Other)));
}

const TDocLine &TDocLineModel::Line(int row) const
{
    static const TDocLine none;
    // Comes before HasLine, because the edited row may lie behind the last line, where the
    // document has nothing to show yet.
    if (row >= 0 && row == m_editedRow)
        return m_edited;
    return HasLine(row) ? m_lines.rows[size_t(row)] : none;
}

QString TDocLineModel::Text(const TDocLine &line, int column) const
{
    const TLineCell cell = m_cells[column];
    const long double *number = NumberOf(line, cell);
    if (!number)
        return TextOf(line, cell);
    if (line.IsText() && *number == 0)
        return {};
    switch (cell) {
    case Price1: return FormatMask(Company().maskPr, *number);
    case Price2: return FormatMask(Company().mask2, *number);
    // Subtotals are shown as the gross amount worked out from the line; the stored subtotal serves
    // above to tell whether a line of text has one.
    case SubTotal1: return FormatMask(Company().mask1, GrossAmount(line).first);
    case SubTotal2: return FormatMask(Company().mask2, GrossAmount(line).second);
    case Quantity: return FormatMask(NumberMask, *number);
    default: return FormatMask(PercentMask, *number);
    }
}

QVariant TDocLineModel::data(const QModelIndex &index, int role) const
{
    const TDocLine &line = Line(index.row());
    const TLineCell cell = m_cells.value(index.column(), Other);
    const TPricing &pricing = m_lines.pricing;
    switch (role) {
    case Qt::DisplayRole: return Text(line, index.column());
    case Qt::EditRole:
        // The hidden decimals of a price with VAT are the program's, not the user's.
        if (cell == Price1 && pricing.includesVAT)
            return double(VarRound(line.price.first, pricing.priceDecimals));
        return NumberOf(line, cell) ? QVariant(double(*NumberOf(line, cell))) : Text(line, index.column());
    case Qt::ToolTipRole:
        if (cell == VAT && !line.vat.exemption.isEmpty())
            return PlainHint(line.vat.exemptionCode + " " + line.vat.exemption);
        return PlainHint(line.description);
    case Qt::ForegroundRole:
        // Noughts step back, so that a discount or a withholding is seen at once.
        if (cell >= Discount1 && cell <= Withholding && cell != VAT && *NumberOf(line, cell) == 0)
            return QApplication::palette().brush(QPalette::Mid);
        return {};
    default: return {};
    }
}

bool TDocLineModel::RunsOn(const QModelIndex &cell) const
{
    const TDocLine &line = Line(cell.row());
    return m_cells[cell.column()] == Description && cell.row() != m_editedRow && !line.IsBlank() && line.quantity == 0
           && line.price == TMoney();
}

bool TDocLineModel::setData(const QModelIndex &index, const QVariant &value, int)
{
    const int row = index.row();
    const TLineCell cell = m_cells[index.column()];
    // A copy, so that the line as it was can still be compared below. On the waiting row the first
    // edit begins from NewLine.
    TDocLine line = HasLine(row) || row == m_editedRow ? Line(row) : NewLine();
    if (long double *number = NumberOf(line, cell))
        *number = value.toDouble();
    else
        TextOf(line, cell) = value.toString();

    // A changed reference no longer stands for the article it came from. With article 0, SubmitRow
    // refuses it until a search has set the article again.
    if (cell == Reference && line.reference != Line(row).reference) {
        line.article = line.batch = 0;
        line.movesStock = false;
        line.serials.clear();
    }
    // Only an article has a longer one behind it.
    if (cell == ShortDescription && line.article == 0)
        line.description = line.shortDescription;
    // The check finds the reason and the region of the new rate.
    if (cell == VAT)
        line.vat = {.rate = line.vat.rate};
    const bool priceTyped = cell == Price1 || cell == Price2;
    const TTypedPrice typed = cell == Price2 ? TTypedPrice::Second : TTypedPrice::First;
    // The price typed last stays the leading one while the row is edited. After 50 in Price2, a
    // quantity of 3 leaves it so, and the first price is still derived from the second. Another
    // row starts afresh with the first.
    SetLine(row, line, priceTyped || row != m_editedRow ? typed : m_typedPrice);
    return true;
}

void TDocLineModel::SetLine(int row, const TDocLine &line, TTypedPrice typed)
{
    const TPricing &pricing = m_lines.pricing;
    m_edited = line;
    m_editedRow = row;
    m_typedPrice = typed;
    // The typed price is kept and the other derived: 50 in the second currency at a rate of 1.25
    // makes 40 in the first. The test for 0 prevents the division.
    if (typed == TTypedPrice::Second && pricing.exchangeRate != 0)
        m_edited.price.first = line.price.second / pricing.exchangeRate;
    else
        m_edited.price = pricing.InBoth(line.price.first);
    // A quantity of 0 may be a slip: the line keeps its price until it is left.
    if (m_edited.IsText())
        m_edited.subTotal = {};
    else
        Faz_Total(m_edited, pricing);
    RowsChanged(row, row);
}

// Of a value that the checks have turned down; empty when the line stands as it was typed.
static QString CorrectedColumn(const TDocLine &typed, const TDocLine &put)
{
    // A typed 10 that was stored as 6 points to the quantity, a price that was set to 0 to the
    // price. The sign is ignored, so -5 stored as 5 is no correction.
    if (put.quantity == 0)
        return {};
    if (std::abs(typed.quantity) > put.quantity)
        return "QUANTIDADE";
    return typed.price.first != 0 && put.price.first == 0 ? "PRECO1" : "";
}

TVerdict TDocLineModel::SubmitRow()
{
    // The document is changed before the grid is told. A refusal returned before PutLine has
    // succeeded leaves the row in edit with what was typed.
    const int row = m_editedRow;
    const QString typed = m_edited.reference.trimmed();
    // The check would drop it in silence.
    const bool isStored = HasLine(row) && m_lines.rows[size_t(row)].reference == m_edited.reference;
    if (m_edited.article == 0 && !typed.isEmpty() && !isStored)
        return LacksArticle(typed);
    // Nothing was typed in the waiting row, so leaving it is no error and adds no line.
    if (m_edited.IsBlank() && !HasLine(row)) {
        RevertRow();
        return {};
    }
    const int lines = LineCount();
    // Must be found before PutLine, which may delete the line: afterwards the rows that go with it
    // can no longer be told.
    const int firstToGo = HasLine(row) ? RowThatGoesWith(m_lines, row) : row;
    // Refused until PutLine returns: if it fails with an exception, the row stays in edit instead
    // of passing for stored.
    TVerdict refusal = TRefusal{};
    TellFailureOf(m_form, [&] { refusal = PutLine(row, m_edited, m_typedPrice); });
    if (refusal)
        return refusal;

    // Kept for the comparison below. Once the edited row is cleared, Line reads the stored line,
    // and the signals may start another edit.
    const TDocLine submitted = m_edited;
    m_editedRow = -1;
    if (LineCount() < lines) {
        LinesRemoved(firstToGo);
        return {};
    }
    // What belongs to the line has followed its quantity.
    RowsChanged(row, LastRowOf(row));
    LinesAppended();
    const QString corrected = CorrectedColumn(submitted, Line(row));
    if (corrected.isEmpty())
        return {};
    // The user has been told. What he types next is meant for the same cell, not for the next line.
    SetLine(row, Line(row));
    return TRefusal{{}, corrected};
}

void TDocLineModel::RevertRow()
{
    // Cleared before the grid is told, so that the repaint reads the stored line.
    const int row = std::exchange(m_editedRow, -1);
    RowsChanged(row, row);
}

int TDocLineModel::LastRowOf(int row) const
{
    const std::vector<int> under = HasLine(row) ? RowsUnder(m_lines, row) : std::vector<int>();
    return under.empty() ? row : under.back();
}

bool TDocLineModel::AppendRow()
{
    // One waiting row at most: with 3 lines and 4 rows there is one already.
    if (m_rowCount > m_lineCount || !TakesNewLines())
        return false;
    beginInsertRows({}, m_rowCount, m_rowCount);
    ++m_rowCount;
    endInsertRows();
    return true;
}

// The first of the new lines takes the place of the row that waited for one.
void TDocLineModel::LinesAppended()
{
    // With 3 lines and a waiting fourth row, one new line makes 4 of each: nothing is inserted,
    // and row 3 is repainted. Two new lines make 5, so one row is inserted at index 4. Without new
    // lines the signal alone is sent.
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

void TDocLineModel::LinesRemoved(int row)
{
    // The lines are already gone from the document, so the old count gives the number: from 5 to 3
    // with row 1 removes rows 1 and 2. They must have been adjacent, beginning at that row. A
    // waiting row stays, as both counts fall alike.
    if (const int gone = m_lineCount - LineCount(); gone > 0) {
        beginRemoveRows({}, row, row + gone - 1);
        m_lineCount -= gone;
        m_rowCount -= gone;
        endRemoveRows();
    }
    Q_EMIT LinesChanged();
}

void TDocLineModel::AllLinesChanged()
{
    RowsChanged(0, m_rowCount - 1);
    Q_EMIT LinesChanged();
}

void TDocLineModel::Reload()
{
    // Drops an unfinished edit and the waiting row. A reset also makes the views forget their
    // cursor and selection.
    beginResetModel();
    m_editedRow = -1;
    m_rowCount = m_lineCount = LineCount();
    endResetModel();
    Q_EMIT LinesChanged();
}

void TDocLineModel::RowsChanged(int first, int last)
{
    // RevertRow passes -1 when no row was in edit.
    if (first >= 0)
        Q_EMIT dataChanged(index(first, 0), index(last, columnCount() - 1));
}
