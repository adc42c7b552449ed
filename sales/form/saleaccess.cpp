#include "sales/form/saleaccess.h"

#include "certification/sending.h"
#include "documents/reported.h"
#include "sales/salelines.h"

using namespace SaleColumn;

static const QDate FirstTransportCodes(2013, 7, 1);

static bool MayChooseClient(const TSale &sale)
{
    if (sale.Type() == ClientType::SalesTicket)
        return false;
    // Imported lines belong to the client of their source.
    return !sale.imported || (sale.doc.client == 0 && !TakesLinesByImport(sale));
}

// The tax authority may have the guide all the same: its code is then read in the portal.
static bool SendingGaveNoCode(const TClientDoc &guide)
{
    const auto outcome = SendingOutcome(guide);
    return outcome && guide.transportCode.isEmpty()
           && !IsOneOf(*outcome, {TATOutcome::Registered, TATOutcome::OnlyNoted});
}

// The paper must show the places that the tax authority has, or may have.
static bool IsAnnounced(const TClientDoc &doc)
{
    if (!doc.transportCode.isEmpty() || !IsTransportDoc(doc.type))
        return !doc.transportCode.isEmpty();
    const auto outcome = SendingOutcome(doc);
    return MayHaveArrived(outcome) || outcome == TATOutcome::OnlyNoted;
}

TSaleAccess SaleAccess(const TSale &sale)
{
    const TClientType type = sale.Type();
    const TClientDoc &stored = sale.loaded;
    const bool printed = stored.printed && !sale.IsSupplierOrder();
    const bool announced = IsAnnounced(stored);

    TSaleAccess access;
    access.header = sale.mode != TSaleMode::Consult;
    access.showsTransportCode = !sale.IsNew() && !sale.IsTemplate() && IsTransportDoc(type);
    if (!access.header)
        return access;

    access.lines = sale.LinesEditable();
    access.client = access.lines && MayChooseClient(sale);
    // Other documents need a card, or name nobody.
    access.occasional = sale.IsNew() && sale.doc.client == 0 && IsSettledAtIssue(type);
    access.typedAddress = !announced && !printed;
    access.chosenAddress = !announced && !(printed && (IsInvoicingDoc(type) || IsTransportDoc(type)));
    const bool needsCode = access.showsTransportCode && stored.issueDate >= FirstTransportCodes
                           && stored.transportStart.date() >= FirstTransportCodes;
    const bool unsent = needsCode && !stored.WasSent();
    access.transportCode = unsent || (needsCode && SendingGaveNoCode(stored));
    access.transportStart = access.showsTransportCode ? unsent : !printed;
    access.vehicle = !printed && (!access.showsTransportCode || unsent);
    access.priceList = access.lines && !TakesLinesByImport(sale) && !sale.IsSupplierOrder();
    access.exemption = access.lines && type != ClientType::CreditNote;
    access.import = access.lines && !sale.imported;
    return access;
}

bool TakesLinesByImport(const TSale &sale)
{
    return IsOneOf(sale.Type(), {ClientType::DebitNote, ClientType::CreditNote});
}

// A credit note returns quantities as they were invoiced; a line that only names its source says what it says.
static bool IsBoundToSource(const TSale &sale, const TDocLine &line, int column)
{
    if (line.source.associated == 0)
        return false;
    if (sale.Type() == ClientType::CreditNote)
        return line.reason.isEmpty() || column != Quantity;
    return line.source.doc == 0 && line.reason.isEmpty();
}

// Its source has no quantity to give.
static bool IsImportedText(const TSale &sale, const TDocLine &line)
{
    // One that is being set to 0 still has its price, and may be given a quantity again.
    return IsImportedLine(sale, line) && line.IsText() && line.source.open == 0 && line.price == TMoney();
}

// Its components have prices, rates and discounts of their own.
static bool BelongsToComponents(const TDocLine &line, int column)
{
    return line.tie.isTitle && line.IsText()
           && IsOneOf(column, {Price1, Price2, Discount1, Discount2, Discount3, VAT, Withholding});
}

// Not one whose texts have just been emptied.
static bool EndsComposition(const TDocLine &line)
{
    return line.kind == TLineKind::Component && !line.tie.isTitle && line.HasNoText() && !line.description.isEmpty();
}

bool IsCellEditable(const TSale &sale, const TDocLine &line, int column)
{
    if (GivesReason(sale, line))
        return column == Description;
    if (BelongsToComponents(line, column) || EndsComposition(line))
        return false;
    if (column >= SubTotal1 || (line.IsEcoTax() && column != VAT) || IsBoundToSource(sale, line, column))
        return false;
    if (!sale.mayChangePrices && !IsOneOf(column, {Reference, Description, Quantity, Unit}))
        return false;
    if (line.source.associated != 0 && line.source.doc != 0 && column <= Description)
        return false;
    if (IsImportedText(sale, line))
        return false;
    return !IsImportedLine(sale, line) || column == Quantity || sale.Type() == ClientType::ProForma;
}

bool IsLineDeletable(const TSale &sale, int row)
{
    const TDocLine &line = sale.doc.lines.rows.at(size_t(row));
    // A note is nothing without its invoice. What follows a composition would read as part of it without its end.
    // Copied goods would be charged or moved again without the name of their original.
    return !line.IsEcoTax() && !EndsComposition(line) && !(NamesSource(line) && TakesLinesByImport(sale))
           && !NamesCopiedGoods(sale.doc.lines, row);
}

TCellTool CellTool(const TSale &sale, const TDocLine &line, int column, const TArticleTraits &article)
{
    if (column == Reference)
        return article.serialNumbers && sale.FollowsUnits() ? TCellTool::SerialNumbers : TCellTool::None;
    if (line.HasNoText() || IsBoundToSource(sale, line, column) || BelongsToComponents(line, column))
        return TCellTool::None;
    if (!SaleAccess(sale).lines)
        return column == Description ? TCellTool::ArticleCard : TCellTool::None;
    if (IsImportedLine(sale, line) && column != Quantity)
        return TCellTool::None;
    // A supervisor may approve it for whoever cannot type there.
    if (column == VAT)
        return TCellTool::VATRates;
    if (line.IsEcoTax() || IsOneOf(column, {Description, Unit}))
        return TCellTool::None;
    if (IsOneOf(column, {Price1, Price2}) && article.severalPrices && !sale.IsSupplierOrder())
        return TCellTool::ListPrices;
    return IsCellEditable(sale, line, column) ? TCellTool::Calculator : TCellTool::None;
}
