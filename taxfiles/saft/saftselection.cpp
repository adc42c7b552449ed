/*
 * Chooses the documents of an export by section and restores the client cards they need. TypesOf
 * says which document types a section has in a mode; InPeriod and ParamsOf turn them into a
 * condition and its parameters, shared by selection, warnings and restoring. The conditions are
 * pieces of SQL text and work only in a query that names the header table D.
 */
#include "taxfiles/saft/saftselection.h"

#include "documents/print/printtexts.h"
#include "frame/start/session.h"
#include "frame/values/text.h"
#include "taxfiles/transport/pendingguides.h"

using namespace ClientType;

// Empty when the mode lacks the section.
static QString TypesOf(TSaftMode mode, TSaftSection section)
{
    // Guides come before the test for Transport, because they are the one section that a transport
    // file has; the other way round it would be empty.
    if (section == TSaftSection::MovementOfGoods)
        return mode == TSaftMode::Monthly ? QString() : SQLList(ClientType::Guides);
    if (mode == TSaftMode::Transport)
        return {};
    if (section == TSaftSection::WorkingDocuments)
        return SQLList({Quote, ProForma, InternalOut, InternalIn, Order});
    if (section == TSaftSection::Payments)
        return SQLList(ClientType::Receipts);
    return mode == TSaftMode::Monthly
               ? SQLList({Invoice, DebitNote, CreditNote, SimplifiedInvoice, InvoiceReceipt})
               : SQLList({Invoice, CashSale, DebitNote, CreditNote, SalesTicket, SimplifiedInvoice, InvoiceReceipt});
}

static QString InPeriod(const QString &types)
{
    // Both days count. types must not be empty, as IN without a list is no valid SQL; callers skip
    // the sections that their mode lacks.
    return "D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN " + types + " AND D.DATA_EMISSAO BETWEEN :DE AND :ATE";
}

static TParams ParamsOf(const TPeriod &period)
{
    return {{"EMPRESA", CurrentCompanyId()}, {"DE", period.from}, {"ATE", period.to}};
}

// Holds when a line of the receipt names, in DOC_ASS, a document whose header still exists.
static const char *const HasSettledLines =
    "EXISTS(SELECT 1 FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI S ON S.CODIGO_DOCUMENTO = L.DOC_ASS + 0"
    " WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO)";

std::vector<int> SaftDocCodes(const TSaftExport &what, TSaftSection section)
{
    const QString types = TypesOf(what.mode, section);
    if (types.isEmpty())
        return {};
    // A transport file finds its guides by PendingGuidesCondition instead of InPeriod; its types
    // have only served to drop the other sections above.
    QString condition = what.mode == TSaftMode::Transport ? PendingGuidesCondition(TGuideRoute::File) : InPeriod(types);
    // The schema has no payment without a line: one such receipt would have the whole file refused.
    if (section == TSaftSection::Payments)
        condition += QString(" AND ") + HasSettledLines + " ORDER BY D.NUMERO, D.CODIGO_TIPO";
    else
        condition += " ORDER BY D.CODIGO_TIPO, D.NUMERO";
    std::vector<int> codes;
    ForEachRow("SELECT D.CODIGO_DOCUMENTO FROM DOC_CAB_CLI D WHERE " + condition, ParamsOf(what.period),
               [&codes](const TRow &row) { codes.push_back(row.At(0).toInt()); });
    return codes;
}

bool HasMonthlyDocs(const TPeriod &period)
{
    return std::ranges::any_of(SaftSections, [&period](TSaftSection section) {
        return section != TSaftSection::MovementOfGoods
               && RowExists("SELECT 1 FROM DOC_CAB_CLI D WHERE " + InPeriod(TypesOf(TSaftMode::Full, section)),
                            ParamsOf(period));
    });
}

QString SaftWarnings(const TSaftExport &what)
{
    // A transport file has no receipt types, so the query for receipts below would get an empty
    // list.
    if (what.mode == TSaftMode::Transport)
        return {};
    QStringList warnings;
    if (RowExists("SELECT 1 FROM DOC_CAB_CLI D WHERE " + InPeriod(SQLList({InvoiceReceipt})), ParamsOf(what.period)))
        warnings
            << "O período tem documentos do tipo \"Fatura/recibo\", que este programa não emite nem assina. São exportados com o tipo \"FR\".";

    constexpr int MostNamed = 20;
    QStringList receipts;
    // The test of SaftDocCodes turned round, so that just the receipts missing from the file are
    // named. The two must change together.
    ForEachClientDocHeader(InPeriod(TypesOf(what.mode, TSaftSection::Payments)) + " AND NOT " + HasSettledLines,
                           ParamsOf(what.period), [&receipts](const TClientDoc &doc) { receipts << DocIdText(doc); });
    if (!receipts.isEmpty())
        warnings << "Estes recibos não indicam nenhum documento liquidado e ficam fora do ficheiro:\r"
                        + FirstOf(MostNamed, receipts);
    return warnings.join("\r\r");
}

// Keeps the old CODIGO_CLIENTE, by which the documents find the card again, but takes a new
// NUMERO: 42 after a highest of 41, and 1 in a company without clients, where the null maximum
// converts to 0. The billing address fills the delivery columns too.
static void RestoreClient(const TClientDoc &doc)
{
    const QVariant last =
        ReadValue("SELECT MAX(NUMERO) FROM CLIENTES WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", doc.company}});
    const TAddress &address = doc.billing;
    InsertRow("CLIENTES", {{"ID_EMPRESA", doc.company},
                           {"CODIGO_CLIENTE", doc.client},
                           {"NUMERO", last.toInt() + 1},
                           {"NOME", doc.name},
                           {"CONTRIBUINTE", doc.taxNumber},
                           {"MORADA", address.street},
                           {"LOCALIDADE", address.town},
                           {"CODIGO_POSTAL", address.postalCode},
                           {"MORADA_ENT", address.street},
                           {"LOCAL_ENT", address.town},
                           {"CPOSTAL_ENT", address.postalCode},
                           {"ID_NACION", address.country},
                           {"CLI_ID_NACION_SEDE", address.country},
                           {"CLI_ID_NACION_ENT", address.country}});
}

void RestoreMissingClients(const TSaftExport &what)
{
    // The missing clients are gathered over all sections before any is restored, so a client named
    // by both invoices and receipts is inserted once, from the document with the highest code.
    std::map<int, int> latestDocs;
    for (const TSaftSection section : SaftSections) {
        const QString types = TypesOf(what.mode, section);
        if (types.isEmpty())
            continue;
        ForEachRow(
            "SELECT D.CODIGO_CLIENTE, D.CODIGO_DOCUMENTO FROM DOC_CAB_CLI D WHERE " + InPeriod(types)
                + " AND D.CODIGO_CLIENTE + 0 > 0 AND NOT EXISTS(SELECT 1 FROM CLIENTES C WHERE C.CODIGO_CLIENTE = D.CODIGO_CLIENTE)",
            ParamsOf(what.period), [&latestDocs](const TRow &row) {
                int &latest = latestDocs[row.At(0).toInt()];
                latest = std::max(latest, row.At(1).toInt());
            });
    }
    for (const auto &[client, doc] : latestDocs) {
        try {
            RestoreClient(LoadClientDocHeader(doc).value());
        } catch (const EDatabaseError &error) {
            // The file then describes the client by its document.
            qWarning("Client %d was not restored: %s", client, error.what());
        }
    }
}
