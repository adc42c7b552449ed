/*
 * Defines what the status overview counts and runs those counts. Alerts() holds a fixed table in
 * which each entry carries its SQL, its settings number and its default days; the helpers above it
 * assemble the queries on client and supplier documents. CountAlert takes one entry, turns its
 * number of days into dates and binds them along with the company. It does not ask Wanted, so
 * skipping alerts that are switched off is up to the caller.
 */
#include "mainwindow/alerts.h"

#include "atcomm/authority/unsentguides.h"
#include "documents/amounts.h"
#include "documents/pendingdocs.h"
#include "frame/company/alertsettings.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "reports/listing/doccolumns.h"

#include <QDate>

using DocState::Unsettled;
static constexpr TCodes Open{DocState::Open};

static QString OfTypes(TCodes types)
{
    return "T.CODIGO_TIPO IN " + SQLList(types);
}

// The part not yet settled. The D alias ties it to queries that name the document table D.
static constexpr char OwedAmount[] = "D.VALOR_TOTAL1 - D.VALOR_LIQUIDADO1";

// Documents that are still open, with what is owed on them; what comes back counts against it, as in the listings.
// The types say which ones: "T.CONT = 'S'" are those that count as sales. Left to itself, the engine reads the settled
// ones of all years too.
static QString ClientDocs(const QString &types, TCodes states, const QString &condition)
{
    // The type table comes first and leads into the documents through the index named in the plan.
    // The types text must therefore use the alias T and the condition the alias D. The plan names
    // both indexes, so renaming or dropping one in the database makes these queries fail.
    return "SELECT COUNT(*), SUM(" + SignedSale(OwedAmount) + ")"
           + " FROM TIPOS_DOCUMENTO T JOIN DOC_CAB_CLI D ON D.ID_EMPRESA = T.ID_EMPRESA AND D.CODIGO_TIPO = T.CODIGO_TIPO"
           + " AND D.CODIGO_ESTADO IN " + SQLList(states) + " WHERE T.ID_EMPRESA = :EMPRESA AND " + types + " AND "
           + condition + " PLAN JOIN (T INDEX (TIPOS_DOCUMENTO_PK), D INDEX (DOC_CAB_CLI_OPEN))";
}

// Needs no type table, since the types are given as codes. The amount can be replaced where the
// debt is not the figure wanted, as for consignments, which sum what is open to invoice.
static QString SupplierDocs(TCodes types, TCodes states, const QString &condition,
                            const QString &amount = SignedPurchase(OwedAmount))
{
    return "SELECT COUNT(*), SUM(" + amount + ") FROM DOC_CAB_FORN D WHERE D.ID_EMPRESA = :EMPRESA"
           + " AND D.CODIGO_ESTADO IN " + SQLList(states) + " AND D.CODIGO_TIPO IN " + SQLList(types) + " AND "
           + condition;
}

// What is settled by a receipt, payment or purchase that is dated ahead is still pending today. A document that it has
// left open is counted already.
static QString PendingToday(const QString &open, const QString &table, const QString &settledLater)
{
    // P.VALOR is what was settled later; it takes the same sign as the open amounts, so that
    // returns reduce the total here as well.
    const QString signedAmount = table == "DOC_CAB_FORN" ? SignedPurchase("P.VALOR") : SignedSale("P.VALOR");
    // The first half brings the documents open now, the second adds back what later settlements
    // took off. An invoice of 100 with 30 paid today and 50 paid by a receipt dated tomorrow is
    // open with 20; the second half adds 50 but no document, giving 1 and 70. Had tomorrow's
    // receipt paid all 70, the first half would miss the invoice and the second would give 1 and
    // 70. Grouping by document keeps two later receipts from counting one invoice twice. The "+ 0"
    // keeps the engine from using indexes on those columns, so documents are reached by their
    // code.
    return "SELECT SUM(DOCS), SUM(VALOR) FROM (" + open + " UNION ALL SELECT SUM(IIF(D.CODIGO_ESTADO IN "
           + SQLList(Unsettled) + ", 0, 1)), SUM(" + signedAmount + ") FROM (SELECT DOC, SUM(VALOR) AS VALOR FROM ("
           + settledLater + ") S (DOC, VALOR) GROUP BY 1) P LEFT JOIN " + table + " D ON D.CODIGO_DOCUMENTO = P.DOC"
           + " WHERE D.DATA_EMISSAO + 0 <= :HOJE AND D.CODIGO_TIPO + 0 IN " + OwedTypes(table)
           + " AND D.CODIGO_ESTADO <> :ANULADO) U (DOCS, VALOR)";
}

std::span<const TAlert> Alerts()
{
    using namespace ClientType;
    // Only types that create or reduce a debt with a due date are checked for being overdue; the
    // pending alert uses the wider SupplierType::Owed.
    static constexpr TCodes dueByUs{SupplierType::Invoice, SupplierType::CashPurchase, SupplierType::DebitNote,
                                    SupplierType::CreditNote};
    // The shared condition names its columns without a table. In this join both T and D have
    // CODIGO_TIPO, so each name gets the prefix T.
    const QString sales = QString("T.CONT = 'S' AND ") + QString(ListedClientTypes).replace("CODIGO_", "T.CODIGO_");
    // Goes into the SQL as a number. A cancelled rectification is passed over by it, so its
    // invoice shows up again in alert 9.
    const QString cancelled = QString::number(DocState::Cancelled);
    // Ends in AND, so a condition must follow. Alert 4 also uses it as an inner query: with 50
    // active stock articles, 12 of which moved in the period, it counts 50 - 12 = 38.
    const QString articles = "SELECT COUNT(*) FROM ARTIGOS A WHERE A.ID_EMPRESA = :EMPRESA AND A.ACTIVO = 'S' AND ";
    // Built at the first call and kept, so pointers to its entries stay valid; the company and the
    // dates come in as parameters at each count. The first number is the key of the stored
    // settings: changing it would cut an alert off from what a company has chosen, and using it
    // twice would tie two alerts together. A text with %1 needs days other than 0, or Caption
    // leaves the mark standing. Alert 9 takes invoices a full year old: on 10 March 2025 those
    // dated up to 10 March 2024.
    static const TAlert alerts[] = {
        {17,
         TAlert::Clients,
         "Guias dos últimos %1 dias sem código da AT",
         "Documentosdetransporte1",
         {},
         7,
         "SELECT COUNT(*) FROM DOC_CAB_CLI D WHERE " + ReportableGuidesCondition() + " AND D.DATA_EMISSAO >= :ANTES"
             + " AND COALESCE(D.DCC_ATDOCCODEID, '') = '' AND D.CODIGO_ESTADO <> " + cancelled},
        {10, TAlert::Clients, "Documentos vencidos hoje", "DocumentosVencidos1", "DocumentosVencidos1_Sit", 0,
         ClientDocs(sales, Unsettled, "D.DATA_VENCIMENTO = :HOJE")},
        {11, TAlert::Clients, "Documentos vencidos até hoje", "DocumentosVencidos1", "DocumentosVencidos3_Sit", 0,
         ClientDocs(sales, Unsettled, "D.DATA_VENCIMENTO <= :HOJE")},
        {12, TAlert::Clients, "Documentos pendentes hoje", "DocumentosPendentes1", "DocumentosPendentes1_Sit", 0,
         PendingToday(ClientDocs(OfTypes(Owed), Unsettled, "D.DATA_EMISSAO <= :HOJE"), "DOC_CAB_CLI",
                      ReceivedAfter(":HOJE"))},
        {8, TAlert::Clients, "Guias por faturar há %1 dias ou mais", "Documentos1", "Documentos1_G", 7,
         ClientDocs(OfTypes(ClientType::Guides), Open, "D.DATA_EMISSAO <= :ANTES")},
        {7, TAlert::Clients, "Encomendas pendentes há %1 dias", "Encomendas1", "Encomendas1_Sit", 7,
         ClientDocs(OfTypes({Order}), Open, "D.DATA_EMISSAO <= :ANTES")},
        {6, TAlert::Clients, "Consignações a %1 dias", "Consignaes2", "Consignaes2_Sit", 7,
         ClientDocs(OfTypes({ConsignmentGuide}), Open, "D.DATA_VENCIMENTO <= :DEPOIS")},
        {9, TAlert::Clients, "Faturas de RIC por retificar", "FaturasdeRICaRetificar1", "FaturasdeRICaRetificar1", 0,
         ClientDocs(OfTypes(Owed), Unsettled,
                    "D.CODIGO_SUBTIPO IN " + SQLList(SeriesKind::OfCashVAT)
                        + " AND D.DATA_EMISSAO < DATEADD(-12 MONTH TO CAST(:HOJE AS DATE) + 1)"
                        + " AND NOT EXISTS(SELECT 1 FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI R"
                        + " ON R.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO AND R.CODIGO_TIPO = "
                        + QString::number(CashVATRectification) + " AND R.CODIGO_ESTADO <> " + cancelled
                        + " WHERE L.DOC_ASS = D.CODIGO_DOCUMENTO)")},

        {14, TAlert::Suppliers, "Documentos vencidos hoje", "DocumentosVencidos2", "DocumentosVencidos2_Sit", 0,
         SupplierDocs(dueByUs, Unsettled, "D.DATA_VENCIMENTO = :HOJE")},
        {15, TAlert::Suppliers, "Documentos vencidos até hoje", "DocumentosVencidos2", "DocumentosVencidos4_Sit", 0,
         SupplierDocs(dueByUs, Unsettled, "D.DATA_VENCIMENTO <= :HOJE")},
        {16, TAlert::Suppliers, "Documentos pendentes hoje", "DocumentosPendentes2", "DocumentosPendentes2_Sit", 0,
         PendingToday(SupplierDocs(SupplierType::Owed, Unsettled, "D.DATA_EMISSAO <= :HOJE"), "DOC_CAB_FORN",
                      PurchasesSettledAfter(":HOJE"))},
        {13, TAlert::Suppliers, "Consignações a %1 dias", "Consignaes1", "Consignaes1_Sit", 7,
         SupplierDocs({SupplierType::ConsignmentGuide}, Open, "D.DATA_VENCIMENTO <= :DEPOIS", OpenAmountToInvoice())},

        {2, TAlert::Articles, "Stock negativo", "Anlisedestocknegativo1", "Anlisedestocknegativo1", 0,
         articles + "A.MOVIMENTA_STOCK = 'S' AND A.STOCK_EXISTENTE < 0"},
        {1, TAlert::Articles, "Stock abaixo do mínimo", "Anlisedestock1", "Anlisedestock1", 0,
         articles + "A.MOVIMENTA_STOCK = 'S' AND A.STOCK_EXISTENTE < A.STOCK_MINIMO"},
        {3, TAlert::Articles, "Validade dos lotes a %1 dias", "ControlodeLotes1", "ControlodeLotes1", 30,
         "SELECT COUNT(*) FROM ARTIGOS A JOIN LOTES_DUMP L ON L.ID_ARTIGO = A.ID_ARTIGO AND L.ACTIVO = 'S'"
         " WHERE A.ID_EMPRESA = :EMPRESA AND A.ACTIVO = 'S' AND L.LOTE_VAL8 = :DEPOIS"},
        {5, TAlert::Articles, "Por distribuir em lotes", "PordistribuiremLotes1", "PordistribuiremLotes1", 0,
         articles + "A.LOTE = 'S' AND " + UndistributedStock() + " > 0"},
        // What did move is the shorter list.
        {4, TAlert::Articles, "Não movimentados há %1 dias", "Artigosnomovimentados1", "Artigosnomovimentados1", 90,
         "SELECT (" + articles + "A.MOVIMENTA_STOCK = 'S') - COUNT(DISTINCT A.ID_ARTIGO) FROM TIPOS_DOCUMENTO T"
             + " JOIN DOC_CAB_CLI D ON D.ID_EMPRESA = T.ID_EMPRESA AND D.CODIGO_TIPO = T.CODIGO_TIPO AND D.DATA_EMISSAO >= :ANTES"
             + " AND D.CODIGO_ESTADO <> " + cancelled
             + " JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND L.MOVIMENTA_STOCK = 'S'"
             + " JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO AND A.ACTIVO = 'S' AND A.MOVIMENTA_STOCK = 'S'"
             + " WHERE T.ID_EMPRESA = :EMPRESA PLAN JOIN (T INDEX (TIPOS_DOCUMENTO_PK), D INDEX (DOC_CAB_CLI_IDX2),"
             + " L INDEX (DOC_DUMP_CLI_IDX2), A INDEX (ARTIGOS_PK))"},
    };
    return alerts;
}

bool TAlert::Wanted(const TAlertSettings &settings) const
{
    // Only "0" switches an alert off; a missing or empty setting leaves it on, so a new alert
    // shows without being set up.
    return settings.value("AL_" + QString::number(number)) != "0";
}

int TAlert::Days(const TAlertSettings &settings) const
{
    bool given = false;
    const int chosen = settings.value("DIAS_" + QString::number(number)).toInt(&given);
    // An empty or missing setting does not convert and gives the default, whereas a stored "0" is
    // a real choice of 0 days.
    return given ? chosen : days;
}

TAlertCount CountAlert(const TAlert &alert, const TAlertSettings &settings, QDate today)
{
    const int days = alert.Days(settings);
    // With 7 days on 20 March, ANTES is 13 March and DEPOIS is 27 March. ANULADO is there for
    // PendingToday, the only one here to take the cancelled state as a parameter.
    const auto row = TDatabase::Main().Row(alert.sql, {{"EMPRESA", Company().id},
                                                       {"ANULADO", int(DocState::Cancelled)},
                                                       {"HOJE", today},
                                                       {"ANTES", today.addDays(-days)},
                                                       {"DEPOIS", today.addDays(days)}});
    if (!row)
        return {};
    // Queries that only count have one column and get amount 0. A sum over no documents is null
    // and becomes 0 too.
    return {.count = row->at(0).toLongLong(), .amount = row->size() > 1 ? row->at(1).toDouble() : 0};
}
