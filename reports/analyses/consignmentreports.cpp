/*
 * Builds four listings of consignment guides: the guides or their lines, of clients or of
 * suppliers. A TSide carries the differences in names and tables, and is bound to the function
 * when the entries are made, so running a listing needs just the request. Consignments lays down
 * the SQL with the aliases D, F and L, on which the column expressions rely. Guides and GuideLines
 * then add shared column blocks and their own, and choose what is shown, sorted and totalled.
 */
#include "reports/analyses/analyses.h"

#include "frame/company/doctypes.h"
#include "reports/analyses/linecolumns.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"

namespace {

// What tells the consignments of clients from those of suppliers. The header is D, the party's card F, a line L.
struct TSide
{
    bool ofClients;
    QString party;
    QString cards;
    // Joins a header to its card, so both tables must have a column of this name.
    QString partyKey;
    QString headers;
    QString lines;
    int guide;  // its type
};

// These are copied into the entries, so ConsignmentReports must not run before they are
// initialised, as it could from another static initialiser.
const TSide Clients{
    true, "Cliente", "CLIENTES", "CODIGO_CLIENTE", "DOC_CAB_CLI", "DOC_DUMP_CLI", ClientType::ConsignmentGuide};
const TSide Suppliers{false,
                      "Fornecedor",
                      "FORNECEDORES",
                      "CODIGO_FORNECEDOR",
                      "DOC_CAB_FORN",
                      "DOC_DUMP_FORN",
                      SupplierType::ConsignmentGuide};

bool IsOfOneParty(const TReportRequest &request)
{
    // The keys with a colon are those such as "Consignaes2:Clientes" at the end of this file.
    return request.key.contains(':');
}

bool IsFromMenu(const TReportRequest &request)
{
    // Alert days of 0 still count as given: what matters is whether there is a value.
    return !IsOfOneParty(request) && !request.alertDays;
}

TListing Consignments(const TSide &side, const TReportRequest &request, bool byLine)
{
    TListing listing{.title = (byLine ? "Artigos Consignados de " : "Consignações de ")
                              + QString(side.ofClients ? "Clientes" : "Fornecedores"),
                     .table = byLine ? side.lines : side.headers,
                     .params = {{"GUIA", side.guide}, {"ENTIDADE", request.party}},
                     .askFirst = IsFromMenu(request),
                     .landscape = byLine && IsFromMenu(request)};
    // The left join keeps guides whose party has no card. The join to the lines is an inner one,
    // so a guide without lines is absent from the listing by line. The WHERE comes last, so that
    // further conditions can be appended with AND.
    listing.from = side.headers + " D"
                   + (byLine ? " JOIN " + side.lines + " L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO" : QString())
                   + QString(" LEFT JOIN %1 F ON F.%2 = D.%2").arg(side.cards, side.partyKey)
                   + " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = :GUIA";
    if (!IsOfOneParty(request))
        return listing;
    listing.from += " AND D." + side.partyKey + " = :ENTIDADE";
    // Without a card the listing is still limited to the party; it just has no subtitle.
    if (const auto card =
            ReadRow("SELECT CONTRIBUINTE, NOME FROM " + side.cards + " WHERE " + side.partyKey + " = :COD",
                    {{"COD", request.party}}))
        listing.subTitle = side.party + ": (" + card->Text("CONTRIBUINTE") + ") " + card->Text("NOME");
    return listing;
}

// Number, dates and party.
TListingColumns GuideColumns(const TSide &side, const TReportRequest &request)
{
    // The server's date, so that the limits do not depend on the clock of the workstation.
    const QDate today = ServerNow().date();
    TListingColumn issued = DocCol::Issued();
    TListingColumn due = DocCol::Due("Dt.Consign.");
    // From the menu the listing starts with the guides issued this year.
    if (IsFromMenu(request))
        issued = issued.Within(YearPeriod(today.year()));
    // No lower limit, so guides already overdue are included. With 5 alert days on 10 March, those
    // due up to 15 March appear.
    if (request.alertDays)
        due = due.Between({}, today.addDays(*request.alertDays));
    // A guide may go to somebody who has no card.
    const QString name = side.ofClients ? "COALESCE(F.NOME, D.CLIENTE_NOME)" : "F.NOME";
    return {DocCol::Number("Nº Docum."),
            side.ofClients ? TListingColumns{SaleCol::Registered(), issued}
                           : TListingColumns{issued, PurchaseCol::Registered()},
            due,
            Col::Plain(side.party, "NOME", name, 30)
                .Stretched()
                .Picking(side.ofClients ? Choices::Clients() : Choices::Suppliers())};
}

// What was settled or cancelled is out on consignment no more.
TListingColumn OpenState(const QString &field, int width)
{
    // Serves as both ends of the range below, so it has to match the state's name as listed.
    const QString open = "Em aberto";
    // The field's name is left to the caller, because in the lines of clients DESCRICAO is already
    // the article's description.
    return Col::Plain("Estado", field, StateName(), width)
        .Picking(
            Choices::States("CODIGO_ESTADO IN " + SQLList({DocState::Open, DocState::Closed, DocState::Cancelled})))
        .Between(open, open);
}

TListingColumns PartyColumns(const TSide &side, const QString &referenceCaption)
{
    // Suppliers have a fixed caption for their reference; the one passed in is used for clients
    // alone.
    if (!side.ofClients) {
        return {Col::Plain("Referência Docum.", "NOSSA_REFERENCIA", "D.NOSSA_REFERENCIA", 15),
                Col::Plain("Núm.Forn.", "NUMFORN", "F.NUMERO"), Col::Plain("NIF", "CONTRIBUINTE", "F.CONTRIBUINTE", 15),
                PurchaseCol::SupplierType()};
    }
    return {Col::Plain("Núm.Cliente", "NUMCLI", "F.NUMERO"),
            SaleCol::Reference(referenceCaption),
            SaleCol::TaxNumber(),
            SaleCol::Series(),
            SaleCol::ClientType(),
            DocCol::Remarks()};
}

// The columns that a row of either listing begins with.
QStringList ShownOfGuide(const TSide &side)
{
    QStringList shown{"NUMERO", "DATA_EMISSAO", "DATA_VENCIMENTO"};
    // Goes right after the number: NUMERO, NOSSA_REFERENCIA, DATA_EMISSAO, DATA_VENCIMENTO.
    if (!side.ofClients)
        shown.insert(1, "NOSSA_REFERENCIA");
    return shown;
}

TListing Guides(const TSide &side, const TReportRequest &request)
{
    TListing listing = Consignments(side, request, false);
    listing.columns = GuideColumns(side, request);
    // The net column bears the name of a stored field but has the discount taken off: 100 less a
    // discount of 10 gives 90.
    if (side.ofClients) {
        listing.columns.Add({Col::Amounts("Desconto ", "VALOR_DESCONTO#", "D.VALOR_DESCONTO#"),
                             Col::Amounts("Valor s/IVA ", "VALOR_ILIQUIDO#", "D.VALOR_ILIQUIDO# - D.VALOR_DESCONTO#")});
    }
    // The # in a name stands for a number that Col::Amounts fills in, which is why the lists below
    // say VALOR_TOTAL1. An empty set of columns adds nothing for clients.
    listing.columns.Add(
        {Col::Amounts("Valor IVA ", "VALOR_IVA#", "D.VALOR_IVA#"),
         Col::Amounts(side.ofClients ? "Valor c/IVA " : "Valor Doc. ", "VALOR_TOTAL#", "D.VALOR_TOTAL#"),
         side.ofClients ? TListingColumns()
                        : Col::Amounts("Consign. c/IVA ", "VALOR_CONSIGNADO#", OpenAmountToInvoice('#')),
         OpenState("DESCRICAO", side.ofClients ? 10 : 15), PartyColumns(side, "Referência"),
         DocCol::Situation(side.ofClients ? "D.DCC_SIT_ID" : "D.DCF_SIT_ID"), DocCol::Key()});
    listing.order = {"DATA_VENCIMENTO"};

    const bool one = IsOfOneParty(request);
    // Nothing is invoiced or comes back from a client's guide itself: it is out whole until it is closed.
    const QStringList total =
        side.ofClients ? QStringList{"VALOR_TOTAL1"} : QStringList{"VALOR_TOTAL1", "VALOR_CONSIGNADO1"};
    // Ends with the totals, so whichever of the two lists is shown, the totalled columns are among
    // it.
    const QStringList amounts =
        (side.ofClients ? QStringList{"VALOR_ILIQUIDO1", "VALOR_IVA1"} : QStringList{"VALOR_IVA1"}) + total;
    listing.shown = ShownOfGuide(side);
    // For a single party the subtitle already gives the name.
    if (!one)
        listing.shown << "NOME";
    // Clients get the full amounts in either case. Suppliers get them for one party, and otherwise
    // just the document's total and what is still consigned.
    listing.shown << (one || side.ofClients ? amounts : total);
    // Left out for one client alone.
    if (!one || !side.ofClients)
        listing.shown << "DESCRICAO";
    listing.totals = one ? amounts : total;
    return listing;
}

TListing GuideLines(const TSide &side, const TReportRequest &request)
{
    const QString description = side.ofClients ? "DESCRICAO" : "DESC_ABV";
    const QString taxNumber = side.ofClients ? "CLIENTE_NIF" : "CONTRIBUINTE";
    // NULL rather than 0 for a client's line that sells nothing, so its cell has no quantity and
    // the total is unaffected.
    const QString quantity = side.ofClients ? "IIF(" + SellsSomething() + ", L.QUANTIDADE, NULL)" : "L.QUANTIDADE";
    TListingColumns prices = Col::Amounts(side.ofClients ? "P. Unit. " : "Pr. Unit. ", "PRECO#", "L.PRECO#");
    // Adding up unit prices would give a meaningless figure, so none of these columns may be
    // totalled.
    for (TListingColumn &price : prices)
        price.summable = false;

    TListing listing = Consignments(side, request, true);
    listing.columns = {
        GuideColumns(side, request),
        Col::Plain("Referência", "REFERENCIA", "L.REFERENCIA"),
        Col::Plain("Descrição", description, "L." + description, 30),
        Col::Amounts(side.ofClients ? "V. Total " : "Val.Total ", "SUB_TOTAL#", "L.SUB_TOTAL#"),
        prices,
        Col::Quantity(side.ofClients ? "Quantidade" : "Quant.", "QUANTIDADE", quantity, 10),
        side.ofClients ? TListingColumns()
                       : TListingColumns{Col::Quantity("Qt.Consign.", "QT_CONSIGNADA", OpenQuantityToInvoice(), 10),
                                         Col::Amounts("Consign. c/IVA ", "VAL_CONSIGNADO#", OpenLineToInvoice('#'))},
        OpenState("DESCREST", 15),
        Col::Plain("Qt.Exist.", "STOCK_EXISTENTE", ValueIn("ARTIGOS", "STOCK_EXISTENTE", "ID_ARTIGO", "L.ID_ARTIGO"))
            .Formatted(QuantityMask),
        LineCol::FamilyOfArticle("L.ID_ARTIGO"),
        LineCol::Batch("L.CODIGO_LOTE"),
        PartyColumns(side, "Referência Docum."),
        Col::Key("CODIGO_DUMP", "L.CODIGO_DUMP")};
    // The tax number is sorted by its column name, which differs between the sides and must match
    // one from PartyColumns.
    listing.order = {"DATA_VENCIMENTO", "DATA_EMISSAO", "NUMERO", "NOME", taxNumber};
    // All the sort fields are grouping fields too, five here. Taken from the list, the count
    // follows when a field is added.
    listing.groups = int(listing.order.size());
    // Used for both the shown and the totalled columns, so the two cannot drift apart.
    const QStringList figures = side.ofClients ? QStringList{"QUANTIDADE", "SUB_TOTAL1"}
                                               : QStringList{"QUANTIDADE", "QT_CONSIGNADA", "VAL_CONSIGNADO1"};
    // With one party its tax number and name would repeat on all rows, so the unit price takes
    // their place.
    listing.shown =
        ShownOfGuide(side)
        + (IsOfOneParty(request) ? QStringList{"REFERENCIA", "PRECO1"} : QStringList{taxNumber, "NOME", "REFERENCIA"})
        + figures;
    listing.totals = figures;
    return listing;
}

}  // namespace

TReportEntries ConsignmentReports()
{
    // Keys in one entry share a function; the key and alert days of the request then decide the
    // limits. The part after the colon is not read here, as the side is already bound.
    return {{{"Consignaes2", "Consignaes2_Sit", "Consignaes2:Clientes"}, std::bind_front(Guides, Clients)},
            {{"Consignaes1", "Consignaes1_Sit", "Consignaes1:Fornec"}, std::bind_front(Guides, Suppliers)},
            {{"ArtigosConsignadosdeClientes1", "ArtigosConsignadosdeClientes1:Clientes"},
             std::bind_front(GuideLines, Clients)},
            {{"ArtigosConsignadosdeFornecedores1", "ArtigosConsignadosdeFornecedores1:Fornec"},
             std::bind_front(GuideLines, Suppliers)}};
}
