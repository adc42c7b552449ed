/*
 * Supplies a grid with the lines of a purchase and writes edits back to them. Text and flags
 * decide what a cell shows and whether it can be typed in, while setData and PutLine carry a typed
 * value into the purchase. Stock and the serial number flag come from m_articles, which
 * ReadArticles fills, so it has to run after lines are added and before those cells are painted.
 * The purchase is held by reference and must outlive the model.
 */
#include "purchases/form/purchaselinemodel.h"

#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/forms/grlmessage.h"
#include "platform/text/mask.h"
#include "purchases/purchaseimport.h"

using namespace PurchaseColumn;

// One entry for each PurchaseColumn, in the same order: a column added there needs its place here
// and in Columns. The two Other entries stand at Consigned and Stock, which Text fills by itself.
static QList<TLineCell> CellsOfColumns()
{
    using Cell = TLineCell;
    return {Cell::Reference,   Cell::ShortDescription,
            Cell::Price1,      Cell::Price2,
            Cell::Quantity,    Cell::Other,
            Cell::Other,       Cell::Unit,
            Cell::Discount1,   Cell::VAT,
            Cell::Withholding, Cell::SubTotal1,
            Cell::SubTotal2};
}

TPurchaseLineModel::TPurchaseLineModel(TPurchase &purchase, TVATAsk *ask, QWidget *form)
    : TDocLineModel(purchase.doc.lines, CellsOfColumns(), form), m_purchase(purchase), m_ask(ask)
{
}

QList<TLineColumn> TPurchaseLineModel::Columns() const
{
    const bool oneCurrency = !Company().twoCurrencies;
    // Just an imported consignment has open quantities to show beside the quantity.
    const bool returns = m_purchase.imported && m_purchase.doc.consignment != 0;
    // Answers for the moment of the call. Without m_ask the stock column is hidden while
    // m_articles is empty, so ReadArticles has to come first for it to appear.
    return {
        {.name = "REFERENCIA", .width = 13, .maxLength = 30, .hasCodes = !m_purchase.imported},
        {.name = "DESC_ABV", .width = 19, .maxLength = ShortDescriptionSize, .stretch = true},
        {.name = "PRECO1", .width = 9, .mask = NumberMask},
        {.name = "PRECO2", .width = 9, .mask = NumberMask, .enterStops = false, .hidden = oneCurrency},
        {.name = "QUANTIDADE", .width = 7, .mask = NumberMask},
        {.name = "QT_CONSIG", .width = 6, .mask = NumberMask, .hidden = !returns},
        {.name = "QT_EXIST", .width = 6, .mask = NumberMask, .hidden = m_articles.isEmpty() && !m_ask},
        {.name = "UNIDADE", .width = 4, .maxLength = 15, .enterStops = false},
        {.name = "DESCONTO", .width = 6, .mask = "0.###"},
        {.name = "IVA", .width = 6, .mask = "0.###"},
        {.name = "RET", .width = 5, .mask = "0.###", .hidden = m_purchase.doc.lines.pricing.includesVAT},
        {.name = "SUB_TOTAL1", .width = 10, .mask = NumberMask},
        {.name = "SUB_TOTAL2", .width = 10, .mask = NumberMask, .hidden = oneCurrency},
    };
}

void TPurchaseLineModel::ReadArticles()
{
    // Reads an article once however many lines carry it, and keeps that stock figure on later
    // calls. An article without a card gets no entry: its stock shows blank and its flags count as
    // false.
    for (const TDocLine &line : m_purchase.doc.lines.rows) {
        if (line.article == 0 || m_articles.contains(line.article))
            continue;
        if (const auto card = ReadRow("SELECT STOCK_EXISTENTE, NUMS_SERIE, LOTE FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO",
                                      {{"ARTIGO", line.article}}))
            m_articles[line.article] = {card->Number("STOCK_EXISTENTE"), card->Flag("NUMS_SERIE"), card->Flag("LOTE")};
    }
}

QVariant TPurchaseLineModel::headerData(int column, Qt::Orientation orientation, int role) const
{
    // Four headings are the purchase's own; the others are left to the base class.
    static const QHash<int, QString> own{{Consigned, "Q.Cons"}, {Stock, "Q.Exist"}, {Unit, "Unid"}, {Discount, "Desc"}};
    if (role == Qt::DisplayRole && orientation == Qt::Horizontal && own.contains(column))
        return own[column];
    return TDocLineModel::headerData(column, orientation, role);
}

QString TPurchaseLineModel::Text(const TDocLine &line, int column) const
{
    // The cases below fall through to the base class for a zero price, but Consigned and Stock
    // answer an empty text themselves when they have nothing to show.
    static constexpr char CountMask[] = "0.#####";
    if (column == Consigned)
        return IsConsigned(m_purchase, line) && !line.IsEcoTax() ? FormatMask(CountMask, line.source.open) : QString();
    if (column == Stock)
        return m_articles.contains(line.article) ? FormatMask(CountMask, m_articles[line.article].stock) : QString();
    if (column == Price1 && line.price.first != 0)
        return LineAmountText(Company().maskPr, line.price.first);
    if (column == Price2 && line.price.second != 0)
        return LineAmountText(Company().mask2, line.price.second);
    return TDocLineModel::Text(line, column);
}

Qt::ItemFlags TPurchaseLineModel::flags(const QModelIndex &cell) const
{
    const int column = cell.column();
    const TDocLine line = Line(cell.row());
    // The title that names the imported document. With a quantity it would be goods that nobody has given.
    const bool title = cell.row() == 0 && (m_purchase.doc.order != 0 || m_purchase.doc.consignment != 0)
                       && line.article == 0 && line.source.line == 0 && line.reference.isEmpty() && line.IsText();
    // Three cases. The reference can be typed unless the purchase was imported; the title takes a
    // description and nothing else; any other line takes all but the four columns that are looked
    // up or worked out. So Quantity is open on an ordinary line and closed on the title.
    const bool typed = column == Reference ? !m_purchase.imported
                       : title             ? column == Description
                                           : !IsOneOf(column, {Consigned, Stock, SubTotal1, SubTotal2});
    // HasButton relies on this flag too, so closing a cell here also removes its button.
    const bool editable = m_ask && cell.isValid() && typed && !line.IsEcoTax();
    return TDocLineModel::flags(cell) | (editable ? Qt::ItemIsEditable : Qt::NoItemFlags);
}

bool TPurchaseLineModel::HasButton(const QModelIndex &cell) const
{
    // Asks nothing about editing, so the button for serial numbers is there in a form that is only
    // looked at.
    if (cell.column() == Reference)
        return HasSerialNumbers(Line(cell.row()).article) && !m_purchase.doc.gathers;
    return IsOneOf(cell.column(), {Price1, Price2, Quantity, Discount, VAT}) && flags(cell) & Qt::ItemIsEditable;
}

// What a line that was stored without a quantity would have come with. The return of a consignment takes it from there.
static TDocLine TermsOf(const TPurchase &purchase, const TDocLine &line)
{
    // A line with a source is looked up by importing the consignment again into a trial copy,
    // because the import adds to the purchase it is given. The copy starts without rows, so a
    // match on the source line can't be the line in hand.
    if (line.source.line != 0) {
        TPurchase trial = purchase;
        trial.doc.lines.rows.clear();
        ImportConsignment(trial, purchase.doc.consignment);
        for (const TDocLine &consigned : trial.doc.lines.rows) {
            if (consigned.source.line == line.source.line)
                return consigned;
        }
    }
    // Without a match the article and its batch give the terms. For article 0, or when
    // Carrega_Artigo finds nothing, a blank new line does.
    const auto bought = line.article == 0 ? std::nullopt : Carrega_Artigo(purchase, {line.article, line.batch});
    return bought.value_or(NewPurchaseLine(purchase));
}

bool TPurchaseLineModel::setData(const QModelIndex &cell, const QVariant &value, int role)
{
    const int row = cell.row();
    const TDocLine before = Line(row);
    // Has to be settled before the base class stores the value, since afterwards the line no
    // longer shows that it had neither price nor VAT.
    const bool hadNoTerms = HasLine(row) && before.IsText() && before.price == TMoney() && before.vat == TLineVAT();
    TDocLineModel::setData(cell, value, role);
    TDocLine line = Line(row);
    // Left as it is, it would pass for an exempt one.
    if (hadNoTerms && (!line.IsText() || line.price != TMoney())) {
        // Typing a quantity of 5 into a line without terms brings in price, unit, discounts, VAT
        // and withholding. Typing a price of 10 instead keeps the 10 and brings in the rest.
        TellFailureOf(m_form, [&] {
            const TDocLine terms = TermsOf(m_purchase, line);
            if (line.price == TMoney())
                line.price = terms.price;
            line.unit = terms.unit;
            line.discounts = terms.discounts;
            line.vat = terms.vat;
            line.withholding = terms.withholding;
            // Tells which of the two prices leads: the second if it was typed in its own column,
            // the first for any other cell.
            SetLine(row, line, cell.column() == Price2 ? TTypedPrice::Second : TTypedPrice::First);
        });
    }
    return true;
}

TVerdict TPurchaseLineModel::PutLine(int row, const TDocLine &line, TTypedPrice)
{
    // Uses m_ask without a test, so a line may be put only when the model was given one.
    return PutPurchaseLine(m_purchase, row, line, *m_ask);
}

bool TPurchaseLineModel::DeleteRow(int row)
{
    // Decided before RevertRow, which may change what the row holds. The revert happens even when
    // the row stays, as an eco tax line does.
    const bool goes = HasLine(row) && !Line(row).IsEcoTax();
    RevertRow();
    if (goes) {
        DeletePurchaseLine(m_purchase, row);
        // Comes after the purchase has lost the line, so that the grid is told of rows that are
        // already gone.
        LinesRemoved(row);
    }
    return goes;
}
