/*
 * Finds the days of the guides that wait to go in a file, and records which guides a written file
 * carries. A row in LOG_ENV stands for the file, and LOG_ENV_DIR of each guide points to it; the
 * import of the answer follows that link back to the log. A guide points to one log at a time, so
 * a new file takes it away from the earlier one.
 */
#include "taxfiles/transport/pendingguides.h"

#include "certification/sending.h"
#include "documents/posting.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

// The strict condition decides whether there is a period at all; the wider query only sets its
// ends. A client without a country, or a guide without a client on record, counts as Portuguese
// through the left joins and COALESCE.
std::optional<TPeriod> PendingGuidesPeriod()
{
    const TParams company{{"EMPRESA", CurrentCompanyId()}};
    if (!RowExists("SELECT 1 FROM DOC_CAB_CLI D WHERE " + PendingGuidesCondition(TGuideRoute::File), company))
        return {};
    // Wider than the guides of the file: neither their state nor their addresses count here.
    const auto days = ReadRow(
        "SELECT MIN(D.DATA_EMISSAO), MAX(D.DATA_EMISSAO) FROM DOC_CAB_CLI D"
        " LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = D.CODIGO_CLIENTE"
        " LEFT JOIN LIVRO_NACION N ON N.ID_NACION = C.ID_NACION WHERE "
            + CompanyGuides() + UnsentCondition(TGuideRoute::File) + SinceTheLaw
            + " AND COALESCE(N.NAC_ABREV, 'PT') = 'PT'",
        company);
    // MIN and MAX without GROUP BY give one row whatever they match, so the row is there to be
    // read.
    return TPeriod{days->At(0).toDate(), days->At(1).toDate()};
}

// Must run after the guides point to their new log: until then NOT EXISTS still finds them at the
// old one. A log that keeps even one guide of the company stays.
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
    // A set, so that a guide given twice is counted once in LEV_DOCS_PROC: 5, 5, 9 gives 2.
    const std::set<int> carried(guides.begin(), guides.end());
    const TVerdict refusal = RunPosting({.clientDocs = carried}, [&](const QDateTime &) {
        // Read before ChangeUnsentGuides writes the new log, which overwrites the only link to the
        // earlier ones.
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
        ChangeUnsentGuides(carried, TGuideRoute::File, "LOG_ENV_DIR", log);
        DeleteEmptiedLogs(earlierLogs);
        return TVerdict();
    });
    // The file already exists by now, so a refusal is raised as an error: without its log, the
    // answer could not be matched to it.
    if (refusal)
        throw EDatabaseError(EDatabaseError::Cancelled,
                             "O ficheiro foi criado, mas não ficou registado. Criá-lo de novo antes de o enviar.");
}
