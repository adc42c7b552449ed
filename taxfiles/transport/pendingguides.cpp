#include "taxfiles/transport/pendingguides.h"

#include "certification/sending.h"
#include "documents/posting.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

static const char *const Unsent = " AND (D.EST_ENV_DIR IS NULL OR D.EST_ENV_DIR > 0)";

QString GuideTypes()
{
    using namespace ClientType;
    return SQLList({TransportGuide, DeliveryGuide, ReturnNote, ConsignmentGuide});
}

static QString CompanyGuides()
{
    return "D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN " + GuideTypes();
}

QString ReportableGuidesCondition()
{
    return CompanyGuides() + SinceTheLaw + " AND " + AtHomeCondition();
}

QString PendingGuidesCondition()
{
    return ReportableGuidesCondition() + Unsent
           + QString(" AND (D.CODIGO_ESTADO <> %1 OR D.DCC_ATDOCCODEID > '')").arg(DocState::Cancelled);
}

// Runs the statement, which ends in WHERE, on each of the guides that is still unsent.
static void ChangeUnsent(const std::set<int> &guides, const QString &statement, TParams params)
{
    for (const int guide : guides) {
        params.Set("DOC", guide);
        ExecSQL(statement + " D.CODIGO_DOCUMENTO = :DOC" + Unsent, params);
    }
}

void DropStaleGuides(const QDateTime &now)
{
    std::set<int> stale;
    ForEachRow(
        "SELECT D.CODIGO_DOCUMENTO FROM DOC_CAB_CLI D WHERE " + CompanyGuides() + Unsent + " AND D.DATAHORA <= :LIMITE",
        {{"EMPRESA", CurrentCompanyId()}, {"LIMITE", now.addMonths(-3)}},
        [&stale](const TRow &row) { stale.insert(row.At(0).toInt()); });
    // Who gives up waiting only has them in the file once more.
    (void)RunPosting({.clientDocs = stale}, [&stale](const QDateTime &) {
        ChangeUnsent(stale, "UPDATE DOC_CAB_CLI D SET EST_ENV_DIR = 0 WHERE", {});
        return TVerdict();
    });
}

std::optional<TPeriod> PendingGuidesPeriod()
{
    const TParams company{{"EMPRESA", CurrentCompanyId()}};
    if (!RowExists("SELECT 1 FROM DOC_CAB_CLI D WHERE " + PendingGuidesCondition(), company))
        return {};
    // Wider than the guides of the file: neither their state nor their addresses count here.
    const auto days = ReadRow(
        "SELECT MIN(D.DATA_EMISSAO), MAX(D.DATA_EMISSAO) FROM DOC_CAB_CLI D"
        " LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = D.CODIGO_CLIENTE"
        " LEFT JOIN LIVRO_NACION N ON N.ID_NACION = C.ID_NACION WHERE "
            + CompanyGuides() + Unsent + SinceTheLaw + " AND COALESCE(N.NAC_ABREV, 'PT') = 'PT'",
        company);
    return TPeriod{days->At(0).toDate(), days->At(1).toDate()};
}

static void DeleteEmptiedLogs(const std::set<int> &logs)
{
    for (const int log : logs)
        ExecSQL(
            "DELETE FROM LOG_ENV WHERE LEV_ID = :LOG AND LEV_TYPE_ID = :TIPO"
            " AND NOT EXISTS(SELECT 1 FROM DOC_CAB_CLI D WHERE "
                + CompanyGuides() + " AND D.LOG_ENV_DIR = :LOG)",
            {{"LOG", log}, {"TIPO", TSendLog::TransportFile}, {"EMPRESA", CurrentCompanyId()}});
}

void LogTransportFile(const std::vector<int> &guides, const QDateTime &started)
{
    const std::set<int> carried(guides.begin(), guides.end());
    const TVerdict refusal = RunPosting({.clientDocs = carried}, [&](const QDateTime &) {
        std::set<int> earlierLogs;
        for (const int guide : carried)
            earlierLogs.insert(
                ReadValue("SELECT LOG_ENV_DIR FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", guide}})
                    .toInt());
        const int log = InsertRow("LOG_ENV",
                                  {{"ID_EMPRESA", CurrentCompanyId()},
                                   {"LEV_YEAR_MON", started.toString("yyyy-MM")},
                                   {"LEV_DT_INI", started},
                                   {"LEV_USER_ID", CurrentUserCode()},
                                   {"LEV_TYPE_ID", TSendLog::TransportFile},
                                   {"LEV_DOCS_PROC", int(carried.size())}},
                                  "LEV_ID");
        ChangeUnsent(carried, "UPDATE DOC_CAB_CLI D SET LOG_ENV_DIR = :LOG WHERE", {{"LOG", log}});
        DeleteEmptiedLogs(earlierLogs);
        return TVerdict();
    });
    if (refusal)
        throw EDatabaseError(EDatabaseError::Cancelled,
                             "O ficheiro foi criado, mas não ficou registado. Criá-lo de novo antes de o enviar.");
}
