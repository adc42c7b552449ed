/*
 * Serves the lines of a sale to the grid and takes the edits back. A typed value passes through
 * setData, which lets other fields of the row follow it. The row is held apart from the sale until
 * it is submitted, when PutLine fits it and either stores or refuses it. SaleAsEdited runs the
 * same path on a copy of the sale, with ready answers in the user's place, to tell what the sale
 * would be while a line is still being typed.
 */
#include "sales/form/salelinemodel.h"

#include "documents/linefamilies.h"
#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/forms/grlmessage.h"
#include "masterdata/articles/articleprices.h"
#include "platform/text/mask.h"
#include "sales/articlefit.h"
#include "sales/articleline.h"

using namespace SaleColumn;

static QList<TLineCell> CellsOfColumns()
{
    using Cell = TLineCell;
    // The order is that of SaleColumn and of Columns(), since a cell is known by its column number
    // alone. A column added in one place has to be added in all three.
    return {Cell::Reference,   Cell::Description, Cell::Price1,    Cell::Price2,    Cell::Quantity,
            Cell::Unit,        Cell::Discount1,   Cell::Discount2, Cell::Discount3, Cell::VAT,
            Cell::Withholding, Cell::SubTotal1,   Cell::SubTotal2};
}

TSaleLineModel::TSaleLineModel(TSale &sale, TLineAsk &ask, QWidget *form)
    : TDocLineModel(sale.doc.lines, CellsOfColumns(), form), m_sale(sale), m_ask(ask)
{
}

QList<TLineColumn> TSaleLineModel::Columns() const
{
    // Columns are hidden, not left out, so that the column numbers stay the same with one currency
    // or two.
    const bool oneCurrency = !Company().twoCurrencies;
    return {
        {.name = "REFERENCIA", .width = 14, .maxLength = 30, .hasCodes = !TakesLinesByImport(m_sale)},
        {.name = "DESCRICAO", .width = 16, .maxLength = LongestLineDescription, .stretch = true},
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

QString TSaleLineModel::Text(const TDocLine &line, int column) const
{
    if (column < SubTotal1 || line.IsText())
        return TDocLineModel::Text(line, column);
    const bool first = column == SubTotal1;
    return LineAmountText(SubtotalMask(first ? Company().mask1 : Company().mask2, m_sale.doc.lines.pricing),
                          first ? GrossAmount(line).first : GrossAmount(line).second);
}

Qt::ItemFlags TSaleLineModel::flags(const QModelIndex &cell) const
{
    const bool editable = cell.isValid() && IsCellEditable(m_sale, Line(cell.row()), cell.column());
    return TLineModel::flags(cell) | (editable ? Qt::ItemIsEditable : Qt::NoItemFlags);
}

QString TSaleLineModel::WhyLocked(const QModelIndex &cell) const
{
    // The same cell is tried with the right to change prices. A reason is given only when that
    // right is all that is missing; a cell locked for anything else gets an empty text.
    TSale ofSupervisor = m_sale;
    ofSupervisor.mayChangePrices = true;
    if (m_sale.mayChangePrices || !IsCellEditable(ofSupervisor, Line(cell.row()), cell.column()))
        return {};
    return "Preços, descontos e IVA só são alterados por um supervisor\n"
           "ou por quem tem o direito \"Autorizar operações restritas\".";
}

namespace {

// Lets a line count as it stands. What it really lacks is asked for when it is submitted.
class TNobody : public TLineAsk
{
public:
    void Tell(const QString &, Tone) override {}
    bool Confirm(const QString &, Preset) override { return true; }
    std::optional<QString> Input(const QString &, const QString &, int) override { return "IRS"; }
    int ChooseVATRate(long double) override { return 0; }
    bool Authorise(const QString &) override { return false; }
    std::optional<long double> ChoosePrice(int) override { return {}; }
    std::optional<TArticleKey> ChooseAlternative(const std::vector<TArticleKey> &) override { return {}; }
    QStringList ChooseSerialNumbers(const TDocLine &line) override { return line.serials; }
};

}  // namespace

// An article that was stored without a quantity has no price nor what goes with it, and would leave for nothing.
static void SellAgain(const TSale &sale, TDocLine &line)
{
    TSale trial = sale;
    trial.doc.lines.rows.clear();
    TNobody nobody;
    const bool atCost = sale.IsSupplierOrder();
    const TArticleRequest request{.key = {line.article, line.batch}, .applyPrice = atCost, .followUp = false};
    if (InsertArticleLine(trial, request, nobody).row < 0)
        return;
    const TDocLine &entered = trial.doc.lines.rows.front();
    line.unit = entered.unit;
    line.discounts = entered.discounts;
    line.withholding = entered.withholding;
    // A supplier order takes the price that came with the trial entry. Otherwise it is sought in
    // the sale's price list, and the line keeps its own when none is found.
    if (atCost)
        line.price = entered.price;
    else if (const auto listed = LoadArticlePrice(line.article, sale.priceList))
        SetListPrice(sale, line, sale.doc.lines.pricing.InBoth(listed->price1));
}

// A deposit, a voucher or a trade-in counts in full. Goods that come back at their price do with its discount.
static void ProposeDiscountAnew(const TSale &sale, TDocLine &line)
{
    const auto listed = line.article == 0 ? std::nullopt : LoadArticlePrice(line.article, sale.priceList);
    const auto none = decltype(line.discounts)(), usual = NewSaleLine(sale).discounts;
    const bool isTakenOff = line.price.first < 0;
    // Changes only discounts that are still the opposite proposal. With a usual 5%, going from 20
    // to -20 drops it and going back restores it, while 7% typed by hand stays. An article with a
    // list price other than zero keeps its discounts either way.
    if ((!listed || listed->price1 == 0) && line.discounts == (isTakenOff ? usual : none))
        line.discounts = isTakenOff ? none : usual;
}

// A description alone is a remark. A price or a quantity makes it something that is sold.
bool TSaleLineModel::setData(const QModelIndex &cell, const QVariant &value, int role)
{
    const int row = cell.row();
    // True only for the first value typed into the blank row. It has to be asked before the base
    // class takes the value, which makes the row the edited one.
    const bool begins = !HasLine(row) && row != EditedRow();
    const TDocLine before = Line(row);
    const bool wasText = !begins && before.IsText();
    TDocLineModel::setData(cell, value, role);

    TDocLine line = Line(row);
    if (GivesReason(m_sale, before) && !line.description.startsWith(ReasonOpening))
        line.description.prepend(ReasonOpening);
    // A description on the blank row sets the quantity to 0; a price of 12.5 typed after it makes
    // the quantity 1.
    if (begins && cell.column() == Description)
        line.quantity = 0;
    else if (before.quantity == 0 && IsOneOf(cell.column(), {Price1, Price2}) && value.toDouble() != 0)
        line.quantity = 1;
    else if (!begins && cell.column() == VAT)
        line = WithRate(m_sale, before, line.vat);
    // Zero goes with the positive prices: from -5 to 0 the discounts are looked at again, from 0
    // to 5 they are not.
    if ((line.price.first < 0) != (before.price.first < 0))
        TellFailureOf(m_form, [&] { ProposeDiscountAnew(m_sale, line); });
    // Text keeps no rate. Left so, the line would pass for an exempt one.
    if (wasText && !line.IsText() && line.vat == TLineVAT()) {
        TellFailureOf(m_form, [&] {
            SetLineVAT(m_sale, line, DefaultLineVAT(line));
            if (cell.column() == Quantity && line.article != 0 && line.price == TMoney())
                SellAgain(m_sale, line);
        });
    }
    if (line != Line(row))
        SetLine(row, line, cell.column() == Price2 ? TTypedPrice::Second : TTypedPrice::First);
    return true;
}

TVerdict TSaleLineModel::PutLine(int row, const TDocLine &line, TTypedPrice typed)
{
    // The stored line decides whether this is the reason, not the typed text. The fixed opening is
    // cut off before the rest is stored.
    if (HasLine(row) && GivesReason(m_sale, m_sale.doc.lines.rows[size_t(row)]))
        return ChangeReason(m_sale, row,
                            line.description.mid(QString(ReasonOpening).size()).trimmed().left(LongestReason));
    TDocLine fitted = line;
    const TDocLine before = HasLine(row) ? m_sale.doc.lines.rows[size_t(row)] : TDocLine();
    if (const TVerdict refusal = FitTypedLine(m_sale, fitted, before)) {
        // A number that was mended counts at once: the total is read out to the client before the line is left.
        if ((fitted.discounts != line.discounts || fitted.quantity != line.quantity) && !fitted.IsText()) {
            if (const TVerdict another = PutSaleLine(m_sale, row, fitted, m_ask, typed))
                return another;
            // Read back, since storing may have changed the line again. The refusal is still
            // returned, with the mended line in the row.
            fitted = m_sale.doc.lines.rows[size_t(row)];
            LinesAppended();
        }
        SetLine(row, fitted, typed);
        return refusal;
    }
    return PutSaleLine(m_sale, row, line, m_ask, typed);
}

TSale TSaleLineModel::SaleAsEdited(const QModelIndex &cell, const std::optional<QVariant> &typed) const
{
    TSale sale = m_sale;
    TNobody nobody;
    TSaleLineModel lines(sale, nobody, m_form);
    // The unfinished row goes in first, the value in the cell on top of it, and the submit comes
    // last. With a stored quantity of 1 and a 3 that is typed but not left, the copy gets the 3. A
    // refusal is passed over, as this is only a trial.
    if (EditedRow() >= 0)
        lines.SetLine(EditedRow(), Line(EditedRow()));
    if (typed)
        lines.setData(cell, *typed);
    if (lines.EditedRow() >= 0)
        std::ignore = lines.SubmitRow();
    return sale;
}

bool TSaleLineModel::DeleteRow(int row)
{
    // A row that is not in the sale yet is only dropped from editing, and false says that nothing
    // was deleted.
    if (!HasLine(row)) {
        RevertRow();
        return false;
    }
    const TDocLine line = m_sale.doc.lines.rows[size_t(row)];
    bool allowed = IsLineDeletable(m_sale, row);
    if (allowed && NamesSource(line))
        allowed = m_ask.Confirm("Apagar todas as linhas importadas deste documento?\r\r" + line.description,
                                TAsk::Preset::No);
    if (allowed && !m_sale.mayChangePrices) {
        // Refused beforehand, so that a failure while asking counts as a no.
        allowed = false;
        TellFailureOf(m_form, [&] { allowed = m_ask.Authorise("Apagar linha"); });
    }
    if (!allowed)
        return false;
    // What was being typed is given up only now; after a refusal it is still there.
    RevertRow();
    if (NamesSource(line)) {
        DeleteSourceLines(m_sale, line.source.associated);
        Reload();
    } else {
        LinesRemoved(DeleteSaleLine(m_sale, row));
    }
    return true;
}

TCellTool TSaleLineModel::Tool(const QModelIndex &cell) const
{
    const TDocLine &line = Line(cell.row());
    // An article that was not read yet yields default traits, so nothing is read while painting.
    return CellTool(m_sale, line, cell.column(), m_articles.value(line.article));
}

void TSaleLineModel::ReadArticleOf(int row)
{
    const int article = Line(row).article;
    if (article == 0 || m_articles.contains(article))
        return;
    const auto card =
        ReadRow("SELECT NUMS_SERIE, PRECOS_MULTIPLOS FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", article}});
    // An article without a card is remembered too, with both flags false, and not sought again.
    // Entries stay as long as the model does.
    m_articles[article] = {card && card->Flag("NUMS_SERIE"), card && card->Flag("PRECOS_MULTIPLOS")};
}
