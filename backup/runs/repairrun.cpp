#include "backup/runs/repairrun.h"

#include "backup/log/backuplog.h"
#include "backup/runs/exclusivemode.h"
#include "backup/runs/lostseries.h"
#include "backup/runs/missingdocs.h"
#include "backup/runs/scratchdatabase.h"
#include "frame/data/adminlog.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/start/startup.h"
#include "platform/database/firebirdservices.h"
#include "platform/text/mask.h"

#include <QFile>
#include <QScopeGuard>

using TStep = TFirebirdServices::RepairStep;

const QStringList &RepairStepCaptions()
{
    static const QStringList captions{"Verificar a estrutura e dados", "Verificar e corrigir a estrutura",
                                      "Verificar e corrigir a estrutura e dados", "A compactar os dados",
                                      "Preparar BD corrupta para backup"};
    return captions;
}

namespace {

struct TRepair
{
    QString errors;  // that remain
    QString copy;    // of the file as it was; empty when there was none to make
    QStringList missing;
    int lastStep = TStep::Check;
    bool declined = false;
};

QString ErrorsOf(const TFirebirdServices &database, TStep step)
{
    try {
        return database.Repair(step).join("; ");
    } catch (const EDatabaseError &error) {
        if (database.IsBeyondRepair(error))
            throw EDatabaseError(
                error.GetKind(),
                "A base de dados tem páginas ilegíveis, que o servidor não consegue reparar. Restaurar uma cópia de segurança.",
                error.Detail());
        // A lost connection or a colleague who came in says nothing of the data.
        if (error.GetKind() != EDatabaseError::Damaged && error.GetKind() != EDatabaseError::Other)
            throw;
        return error.Text();
    }
}

// False when there is no copy, and the user does not go on without one.
bool KeepCopy(const TFirebirdServices &database, const TDatabaseLogin &copy, TRepair &repair, TAsk &ask)
{
    try {
        database.CopyTo(copy);
        repair.copy = copy.database;
        return true;
    } catch (const EDatabaseError &error) {
        return ask.Confirm("Foram encontrados erros (" + repair.errors
                               + "), e não foi possível guardar uma cópia da base de dados antes de os corrigir:\r\r"
                               + error.Text() + "\r\rReparar sem essa cópia?",
                           TAsk::Preset::No);
    }
}

void Repair(const TFirebirdServices &database, const TDatabaseLogin &copy, const TRunContext &run, TRepair &repair)
{
    const auto show = [&run](int step) {
        const int share = 100 / int(RepairStepCaptions().size());
        run.Step(RepairStepCaptions()[step], step * share, (step + 1) * share);
    };
    show(TStep::Check);
    repair.errors = ErrorsOf(database, TStep::Check);
    repair.declined = !repair.errors.isEmpty() && !KeepCopy(database, copy, repair, run.ask);
    while (!repair.errors.isEmpty() && !repair.declined && repair.lastStep < TStep::PrepareForBackup) {
        show(++repair.lastStep);
        repair.declined =
            repair.lastStep == TStep::PrepareForBackup
            && !run.ask.Confirm("ATENÇÂO! Impossível Reparar Dados.\r\rPreparar BD para Cópia de Segurança?\r\r("
                                    + repair.errors + ")\r\rOs registos que não podem ser lidos perdem-se.",
                                TAsk::Preset::No);
        if (repair.declined)
            break;
        ErrorsOf(database, TStep(repair.lastStep));
        // A step reports what it met, not what it left, and most do not look at the rows at all.
        repair.errors = ErrorsOf(database, TStep::Check);
    }
}

// The engine mends no index, but a database made from a backup has new ones.
void Rebuild(const TDatabaseLogin &place, const TRunContext &run, TRepair &repair)
{
    const TFirebirdServices database(place);
    const QString file = GetSessionTempDir() + "/reparar.fbk";
    const auto remove = qScopeGuard([&file] { QFile::remove(file); });
    run.Step("A reconstruir a base de dados...", 90, 100);
    try {
        database.Backup(file, {}, false);
        const TScratchDatabase rebuilt(place, Scratch::Restored);
        TFirebirdServices(rebuilt.Login()).Restore(file);
        TDatabase::SetForcedWrites(rebuilt.Login(), true);
        database.ReplaceBy(rebuilt.Login());
        repair.errors = ErrorsOf(database, TStep::Check);
    } catch (const EDatabaseError &error) {
        qWarning("The database was not rebuilt: %s", qPrintable(error.Detail()));
    }
}

QString WhereKept(const TRepair &repair)
{
    return repair.copy.isEmpty() ? QString()
                                 : "\r\rA base de dados, tal como estava, ficou guardada em:\r" + repair.copy;
}

QString WhatIsMissing(const QStringList &findings)
{
    constexpr int Shown = 10;
    for (const QString &finding : findings)
        AdminLogOf(CurrentUserCode(), LogCategory::Repair, 0, finding);
    if (findings.isEmpty())
        return "\r\rNão se deu pela falta de nenhum documento.";
    return "\r\r• " + findings.mid(0, Shown).join("\r• ")
           + (findings.size() > Shown ? QString("\r• e mais %1 falhas de numeração").arg(findings.size() - Shown)
                                      : QString());
}

void Conclude(const TRepair &repair, TAsk &ask)
{
    QString advice;
    if (repair.lastStep == TStep::PrepareForBackup)
        advice += WhatIsMissing(repair.missing) +
            "\r\rPodem ter-se perdido registos. Se a última cópia de segurança é recente, restaurá-la antes de"
            " criar outra. Se não, criar agora uma cópia e restaurá-la.";
    advice += WhereKept(repair);
    if (!repair.errors.isEmpty()) {
        AdminLog(LogCategory::Repair, 0, "Erro ao reparar dados.");
        ask.Tell("Erro ao reparar dados!\r\r(" + repair.errors + ")" + advice, TAsk::Tone::Error);
    } else if (repair.lastStep != TStep::Check) {
        AdminLog(LogCategory::Repair, 0, "Erros corrigidos.");
        ask.Tell("Erros corrigidos." + advice);
    } else {
        AdminLog(LogCategory::Repair, 0, "Verificação de Dados concluída sem erros.");
        ask.Tell("Verificação de dados concluída sem erros.", TAsk::Tone::Information);
    }
}

}  // namespace

TRunEnd RunRepair(const TRunContext &run, const std::optional<TDatabaseLogin> &unusable)
{
    TRepair repair;
    try {
        TExclusiveMode exclusive;
        if (!exclusive.Obtain(run))
            return TRunEnd::NotDone;
        const TFirebirdServices database(unusable.value_or(TDatabase::Main().Login()));
        const TDatabaseLogin place = unusable.value_or(BesideDatabase({}));
        const TDatabaseLogin copy = KeptDatabase(place);
        exclusive.Disconnected([&] {
            Repair(database, copy, run, repair);
            if (!repair.errors.isEmpty() && !repair.declined && !repair.copy.isEmpty())
                Rebuild(place, run, repair);
        });
        if (repair.declined) {
            AdminLog(LogCategory::Repair, 0, "Erro ao reparar dados.");
            return TRunEnd::GivenUp;
        }
        if (repair.lastStep == TStep::PrepareForBackup) {
            WriteBackupHistory([](TBackupLog &log) { log.AddLossyRepair(); });
            repair.missing = MissingDocs(unusable.value_or(TDatabase::Main().Login()));
        }
        run.Step({}, 100, 100);
        Conclude(repair, run.ask);
        if (!unusable && repair.errors.isEmpty() && !repair.missing.isEmpty())
            OfferToCloseSeriesAfterRepair(run.ask);
        return repair.errors.isEmpty() ? TRunEnd::Done : TRunEnd::GivenUp;
    } catch (const EDatabaseError &error) {
        run.ask.Tell("Erro ao reparar dados!\r\r(" + error.Text() + ")" + WhereKept(repair), TAsk::Tone::Error);
        return error.GetKind() == EDatabaseError::Damaged ? TRunEnd::GivenUp : TRunEnd::NotDone;
    }
}

namespace {

struct TUnnumbered
{
    QString suffix;  // of its tables
    int code;
    QString text;
};

std::vector<TUnnumbered> UnnumberedDocs()
{
    std::vector<TUnnumbered> docs;
    for (const QString suffix : {"", "_AV"}) {
        ForEachRow(
            "SELECT CODIGO_DOCUMENTO, DATA_EMISSAO, CLIENTE_NOME, VALOR_TOTAL1, (SELECT COUNT(*) FROM DOC_DUMP_CLI"
                + suffix + " L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO) AS LINHAS FROM DOC_CAB_CLI" + suffix
                + " D WHERE NUMERO IS NULL ORDER BY CODIGO_DOCUMENTO",
            {}, [&](const TRow &row) {
                docs.push_back({suffix, row.Int("CODIGO_DOCUMENTO"),
                                QString("%1 de %2, total %3, linhas: %4, %5")
                                    .arg(suffix.isEmpty() ? "Documento" : "Avença",
                                         row.Date("DATA_EMISSAO").toString("dd-MM-yyyy"),
                                         FormatMask("#,##0.00", row.Number("VALOR_TOTAL1")), row.Text("LINHAS"),
                                         row.Text("CLIENTE_NOME"))});
            });
    }
    return docs;
}

}  // namespace

void RemoveUnnumberedDocs(TAsk &ask)
{
    const std::vector<TUnnumbered> docs = UnnumberedDocs();
    QString list;
    for (const TUnnumbered &doc : docs)
        list += "• " + doc.text + '\r';
    if (docs.empty()
        || !ask.Confirm("Foram encontrados documentos sem número:\r\r" + list + "\rEliminá-los, com as suas linhas?",
                        TAsk::Preset::No))
        return;
    TTransaction transaction;
    for (const TUnnumbered &doc : docs) {
        ExecSQL("DELETE FROM DOC_DUMP_CLI" + doc.suffix + " WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", doc.code}});
        DeleteRow("DOC_CAB_CLI" + doc.suffix, {{"CODIGO_DOCUMENTO", doc.code}});
        // Not through AdminLog, which writes apart from the transaction.
        InsertRow("LOG_ADM", {{"ID_EMPRESA", CurrentCompanyId()},
                              {"DATA", ServerNow()},
                              {"CODIGO_CATEGORIA", LogCategory::Repair},
                              {"CODIGO_UTILIZADOR", CurrentUserCode()},
                              {"DESCRICAO", ("Eliminado, sem número: " + doc.text).left(100)}});
    }
    transaction.Commit();
}
