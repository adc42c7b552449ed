/*
 * Checks the business database, repairs a scratch copy of it where that is needed, and exchanges
 * the two at the end. RunRepair obtains exclusive mode and turns errors into messages, while
 * CheckAndRepair leads the work: check, copy, Mend or Rebuild, comparison with the damaged data,
 * record of the loss, replacement. The original is only read until a copy of it has been kept, so
 * a failure before that leaves it as it was. RemoveUnnumberedDocs stands apart and deletes, after
 * a question, client documents without a number.
 */
#include "backup/runs/repairrun.h"

#include "backup/ground/scratchdatabase.h"
#include "backup/log/lacking.h"
#include "backup/loss/comparison.h"
#include "backup/loss/mending.h"
#include "backup/loss/vanished.h"
#include "backup/upgrade/exclusivemode.h"
#include "backup/upgrade/tablecopy.h"
#include "backup/upgrade/updatecopy.h"
#include "frame/data/adminlog.h"
#include "frame/data/generators.h"
#include "frame/data/rows.h"
#include "frame/start/cleanend.h"
#include "frame/start/session.h"
#include "frame/start/startup.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"
#include "platform/text/mask.h"

#include <QFile>
#include <QScopeGuard>

using TStep = TFirebirdServices::RepairStep;

// Show indexes this list with the number of a step, so its order has to follow that of the
// enumeration. Its length also sets the share of the progress that a step gets.
const QStringList &RepairStepCaptions()
{
    static const QStringList captions{"Verificar a estrutura e dados", "Verificar e corrigir a estrutura",
                                      "Verificar e corrigir a estrutura e dados", "A compactar os dados",
                                      "Preparar BD corrupta para backup"};
    return captions;
}

namespace {

// A server neither copies nor mends a file with pages of rubbish. The engine in the program does.
class EBeyondServer : public EDatabaseError
{
public:
    // Carries the kind Damaged, and keeps the detail of the cause for the log while the text for
    // the user is replaced. Advice recognises the class by a dynamic_cast, so it has to be caught
    // by reference on its way.
    explicit EBeyondServer(const EDatabaseError &cause)
        : EDatabaseError(Damaged, "A base de dados tem páginas ilegíveis, que o servidor não consegue reparar.",
                         cause.Detail())
    {
    }
};

struct TStepResult
{
    QString errors;
    bool complete = true;  // damage can break it off
};

// Joins the engine's reports into one text, which is empty when there are none. Damage that breaks
// the step off comes back as a result marked incomplete, so that Mend can try the next step; an
// error that has nothing to do with the data goes on as an exception.
TStepResult Run(const TFirebirdServices &database, TStep step)
{
    try {
        return {database.Repair(step).join("; ")};
    } catch (const EDatabaseError &error) {
        // Asked before IsOfTheData, since an error that answers to both would otherwise count as
        // an incomplete step and the repair would go on with means that cannot help.
        if (database.IsBeyondRepair(error))
            throw EBeyondServer(error);
        if (!IsOfTheData(error))
            throw;
        return {error.Text(), false};
    }
}

// A check that damage breaks off gives the text of that error, so callers treat it like reported
// errors. Whether it was complete does not matter to them.
QString ErrorsOf(const TFirebirdServices &database)
{
    return Run(database, TStep::Check).errors;
}

void CopyForRepair(const TDatabaseLogin &place, const TDatabaseLogin &work)
{
    try {
        TFirebirdServices(place).CopyTo(work);
    } catch (const EDatabaseError &error) {
        // Damage calls for the advice to work without the server only where a server does the
        // copying. With a local path the same error goes on unchanged.
        if (TDatabase::IsRemotePath(place.database) && error.GetKind() == EDatabaseError::Damaged)
            throw EBeyondServer(error);
        throw;
    }
}

void Show(int step, const TRunContext &run)
{
    // Five captions give 18 to each step: step 2 runs from 36 to 54. The part from 90 on is left
    // to the rebuilding, the comparison and the exchange.
    const int share = 90 / int(RepairStepCaptions().size());
    run.Step(RepairStepCaptions()[step], step * share, (step + 1) * share);
}

// The engine mends no index, but a database made from a backup has new ones. Rows that they refuse are converted, as in
// a restore. False when the user does not want what came of it.
bool Rebuild(const TDatabaseLogin &work, TExclusiveMode &exclusive, const TRunContext &run)
{
    run.Step("A reconstruir a base de dados...", 90, 95);
    const QString file = GetSessionTempDir() + "/reparar.fbk";
    // Removes the intermediate backup on each way out, also when the restore or the conversion
    // raises.
    const auto remove = qScopeGuard([&file] { QFile::remove(file); });
    const TFirebirdServices database(work);
    database.Backup(file, {}, false);
    // A true answer leads to the conversion: the rows go from the work database into a second
    // scratch database, which then takes its place. Otherwise the restored work database stays as
    // it is.
    if (database.RestoreAllRows(file)) {
        const TScratchDatabase converted(Scratch::Converted);
        TDatabase incomplete;
        incomplete.Connect(work);
        PutVersionBack(incomplete);
        if (!RunConversion(incomplete, converted.Login(), exclusive, run, 90, 95, TRepeatedRows::LeaveOut))
            return false;
        // This connection is to the very database that the next line replaces, so it has to end
        // first.
        incomplete.Disconnect();
        database.ReplaceBy(converted.Login());
    }
    // Comes last so that it holds for whichever database now lies at this place, the restored one
    // or the converted one.
    TDatabase::SetForcedWrites(work, true);
    return true;
}

// Finds documents that the engine reads over without a word: those which the data had at their last backup.
TLacking CompareWithLog(const TDatabaseLogin &place, TDepth depth)
{
    TDatabase data;
    data.Connect(place);
    return WhatIsLacking(data, depth);
}

// Only the series are suspended that no longer end as they did. Where nobody can tell, it is all of them.
void NameSeriesInDoubt(TLoss &loss, const TDatabaseLogin &repaired)
{
    const auto ends = LossAtSeriesEnds(repaired);
    if (!ends) {
        // The sentence begins with "Entre eles" and speaks of the finding before it. Inserting at
        // 1 therefore counts on a finding being there whenever repeatsNumbers is set.
        if (loss.repeatsNumbers)
            loss.findings.insert(
                1, "Entre eles estão os últimos emitidos; dos posteriores à última cópia não se sabe o número.");
        return;
    }
    // With the ends known, the verdict on the series made so far is replaced. The last numbers are
    // merged instead, where those read from the ends win for the same key, and the findings are
    // appended.
    loss.anySeries = false;
    loss.repeatsNumbers = ends->repeatsNumbers;
    loss.series = ends->series;
    loss.ends = ends->ends;
    loss.lastNumbers.insert(ends->lastNumbers);
    loss.findings += ends->findings;
}

TLoss CompareWithRepaired(const TDatabaseLogin &place, const TDatabaseLogin &repaired, TExclusiveMode &exclusive)
{
    // Read before PutProgramRowsBack writes to the database, so that it tells what the repair
    // itself has left.
    bool hasUsers = false;
    {
        TDatabase data;
        data.Connect(repaired);
        hasUsers = data.Row("SELECT FIRST 1 1 FROM USERS").has_value();
        PutProgramRowsBack(data);
    }
    const QStringList emptied = EmptyUnreadableTexts(repaired);
    WriteBackupHistory([&repaired](TBackupLog &log) { GiveKeysBack(repaired, log); });
    const TLacking missing = CompareWithLog(repaired, TDepth::AfterRepair);
    TLoss loss;
    // Needs the documents that the log misses, so CompareWithLog has to run before it.
    // NameSeriesInDoubt and AddLacking in turn refine the loss that is made here.
    exclusive.Disconnected([&] { loss = LossByRepairing(place, repaired, missing.docs); });
    // An older file's notes on the ends of its series are as old as it is.
    if (!missing.outdated)
        NameSeriesInDoubt(loss, repaired);
    AddLacking(loss, missing, repaired);
    loss.findings += emptied;
    if (!hasUsers)
        loss.findings << "Não ficou nenhum utilizador: entrar como \"zor\", sem password, e voltar a criá-los.";
    if (!loss.docs.isEmpty())
        WriteBackupHistory([&](TBackupLog &log) { NameLostFromLog(loss, log, repaired); });
    // Several sources can report the same sentence. The first occurrence stays where it is, which
    // matters because Outcome and the backup log quote the first finding.
    loss.findings.removeDuplicates();
    return loss;
}

// False when the user does not want the last step, or what came of it. Raises when errors remain.
bool Mend(const TDatabaseLogin &work, QString errors, TExclusiveMode &exclusive, const TRunContext &run)
{
    const TFirebirdServices database(work);
    // Speaks only of the step just before. If RepairAll was complete and errors remain, the sweep
    // runs next; if damage broke RepairAll off, the sweep is passed over and the loop comes to the
    // question about PrepareForBackup.
    bool marksRight = false;
    for (int step = TStep::RepairStructure; !errors.isEmpty() && step <= TStep::PrepareForBackup; ++step) {
        // A sweep brings back what a kill has cut off, unless the step before it has put the marks of all pages right.
        if (step == TStep::Sweep && !marksRight)
            continue;
        Show(step, run);
        if (step == TStep::PrepareForBackup
            && !run.ask.Confirm(
                "ATENÇÂO! Impossível Reparar Dados.\r\rPreparar BD para Cópia de Segurança?\r\r(" + errors
                + ")\r\rCom Sim, a reparação continua: refaz os índices, deixa de fora os"
                + " registos ilegíveis, se os houver, e no fim diz se algo se perdeu. A base de dados atual fica guardada."))
            return false;
        const TStepResult result = Run(database, TStep(step));
        marksRight = step == TStep::RepairAll && result.complete;
        // A step reports what it met, not what it left, and most do not look at the rows at all.
        errors = ErrorsOf(database);
    }
    // Reached with errors when all the steps were not enough. The rebuilding may put another
    // database at the same place, so the check is made again before the result counts; errors that
    // remain even then are raised as damage.
    if (!errors.isEmpty()) {
        if (!Rebuild(work, exclusive, run))
            return false;
        errors = ErrorsOf(database);
    }
    if (!errors.isEmpty())
        throw EDatabaseError(EDatabaseError::Damaged, errors);
    return true;
}

QString Outcome(const TLoss &loss, const TDatabaseLogin &kept)
{
    return "Erros corrigidos.\r\r"
           + (loss.findings.isEmpty()
                  ? "Não se perdeu nenhum registo: pode continuar a trabalhar."
                  : "Houve dados que não foi possível salvar. " + loss.findings.first()
                        + "\r\rA seguir, um supervisor vê o que falta e decide se continua com estes dados ou"
                        + " restaura uma cópia de segurança.")
           + "\r\rA base de dados, tal como estava, ficou guardada em:\r" + kept.database;
}

QString RestoreAdvice(bool atStart)
{
    return atStart ? "A seguir pode restaurar uma cópia de segurança."
                   : "Pode restaurar uma cópia em \"Diversos\\Restaurar cópia de segurança\". O programa volta a propor"
                     " a reparação ao abrir.";
}

// The order of the tests decides the advice: first a database in use, then causes outside the
// data, which no backup would cure. Only damage gets the advice to restore, and only EBeyondServer
// the additional one to work without the server.
QString Advice(const EDatabaseError &error, bool atStart)
{
    if (error.GetKind() == EDatabaseError::InUse)
        return "Sair do programa nos outros postos, e iniciar de novo.";
    if (!IsOfTheData(error))
        return "Resolver a causa, e iniciar de novo.";
    QString advice = RestoreAdvice(atStart);
    if (dynamic_cast<const EBeyondServer *>(&error))
        advice +=
            "\r\rPara não perder o que foi feito desde a cópia, tentar primeiro a reparação sem o servidor: sair do"
            " programa em todos os postos e, no computador que tem os dados, abri-lo com \"./run --alone\".";
    return advice;
}

// No check of the engine's looks at the generators, nor at what has to be there.
void FinishSound(const TDatabaseLogin &data)
{
    {
        TDatabase database;
        database.Connect(data);
        RaiseGenerators(database);
        PutProgramRowsBack(database);
    }
    // Follows the repair of the generators and rows, so that an error there leaves the note of the
    // unclean end in place.
    ForgetUncleanEnd(data);
}

// Without errors and without documents missing it ends early with a message. Otherwise it works on
// a copy, and only the last block touches the business's own database. GivenUp means that the user
// declined; errors leave as exceptions for RunRepair.
TRunEnd CheckAndRepair(const TDatabaseLogin &place, TExclusiveMode &exclusive, const TRunContext &run, bool atStart)
{
    const TFirebirdServices database(place);
    // Whether it holds a value is also the decision: filled, there is something to repair. Being
    // local to the method, the scratch database lives until the exchange is over.
    std::optional<TScratchDatabase> work;
    QString errors;
    Show(TStep::Check, run);
    const auto copy = [&] { CopyForRepair(place, work.emplace(place, Scratch::Repaired).Login()); };
    exclusive.Disconnected([&] {
        errors = ErrorsOf(database);
        if (!errors.isEmpty())
            copy();
    });
    TLacking missing;
    // Only for a file in which the check found nothing. With errors the comparison with the log
    // waits until the copy is repaired, in CompareWithRepaired.
    if (errors.isEmpty())
        missing = CompareWithLog(place, TDepth::WithWhomTheyName);
    // Documents can be missing although the engine reports no error. Then the copy is made as
    // well, and since errors is still empty, it goes straight to Rebuild instead of Mend. A log
    // that speaks of an older file leads only to a message.
    if (!missing.IsEmpty() && missing.olderFile.isEmpty())
        exclusive.Disconnected(copy);
    if (!work) {
        FinishSound(place);
        run.Step({}, 100, 100);
        AdminLog(LogCategory::Repair, 0, "Verificação de Dados concluída sem erros.");
        run.ask.Tell(
            "Verificação de dados concluída sem erros."
                + (!missing.olderFile.isEmpty()
                       ? "\r\r" + missing.olderFile + " Ao entrar no programa, um supervisor vê o que falta e decide."
                   : missing.failure.isEmpty()
                       ? QString()
                       : "\r\rMas os documentos não puderam ser comparados com os da última cópia de segurança: "
                             + missing.failure),
            TAsk::Tone::Information);
        return TRunEnd::Done;
    }
    if (!(errors.isEmpty() ? Rebuild(work->Login(), exclusive, run) : Mend(work->Login(), errors, exclusive, run))) {
        AdminLog(LogCategory::Repair, 0, "Erro ao reparar dados.");
        if (!atStart) {
            RememberDamage();
            run.ask.Tell(
                "Os dados ficaram como estavam, danificados, e os valores que o programa mostra podem estar"
                " errados. "
                + RestoreAdvice(atStart));
        }
        return TRunEnd::GivenUp;
    }

    run.Step("A conferir os dados...", 95, 97);
    const QDateTime now = ServerNow();
    const TLoss loss = CompareWithRepaired(place, work->Login(), exclusive);
    // Written into the copy before the exchange, so that the record of the loss arrives together
    // with the data it describes.
    EnterLoss(work->Login(), loss, now);

    FinishSound(work->Login());
    run.Replace(97);
    // The damaged database is copied to its keeping place before it is replaced. If that copy
    // raises, the replacement does not happen and the business's database is as before.
    const TDatabaseLogin kept = KeptDatabase(place);
    exclusive.Disconnected([&] {
        database.CopyTo(kept);
        database.ReplaceBy(work->Login());
    });
    // After the exchange, so that the log notes only repairs that took effect. A restore reads
    // this note and then accepts backups older than the last one.
    if (!loss.findings.isEmpty())
        WriteBackupHistory([&loss](TBackupLog &log) { log.AddLossyRepair(loss.findings.first()); });
    run.Step({}, 100, 100);
    AdminLog(LogCategory::Repair, 0, "Erros corrigidos.");
    run.ask.Tell(Outcome(loss, kept));
    return TRunEnd::Done;
}

}  // namespace

TRunEnd RunRepair(const TRunContext &run, const std::optional<TDatabaseLogin> &unusable)
{
    const bool atStart = unusable.has_value();
    try {
        // Lives inside the try block, so it is already destroyed when the handler runs and shows
        // its message.
        TExclusiveMode exclusive;
        return exclusive.Obtain(run) ? CheckAndRepair(unusable.value_or(BesideDatabase({})), exclusive, run, atStart)
                                     : TRunEnd::NotDone;
    } catch (const EDatabaseError &error) {
        qWarning("The repair failed: %s", qPrintable(error.Detail()));
        AdminLog(LogCategory::Repair, 0, "Erro ao reparar dados.");
        run.ask.Tell("Erro ao reparar dados!\r\r(" + error.Text() + ")\r\rOs dados atuais não foram alterados. "
                         + Advice(error, atStart),
                     TAsk::Tone::Error);
        if (IsOfTheData(error) && !atStart)
            RememberDamage();
        // Damage counts as given up, while a cause outside the data, such as a database in use,
        // counts as not done.
        return IsOfTheData(error) ? TRunEnd::GivenUp : TRunEnd::NotDone;
    }
}

namespace {

// One document without a number, with the text that serves both the question to the user and the
// entry in the admin log.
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
                // A single call of arg fills all five places at once, so a percent sign in a
                // client's name is not taken for a place to fill.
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

// Does nothing when there is no such document or the user declines; the question is preset to No.
// The list is read before the question, and only the documents shown in it are deleted.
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
    // The one Commit stands after the loop, so the deletions and log entries of all the documents
    // take effect together.
    TTransaction transaction;
    for (const TUnnumbered &doc : docs) {
        // Lines go before their header, so that no moment in between leaves lines without a
        // document.
        ExecSQL("DELETE FROM DOC_DUMP_CLI" + doc.suffix + " WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", doc.code}});
        DeleteRow("DOC_CAB_CLI" + doc.suffix, {{"CODIGO_DOCUMENTO", doc.code}});
        // Not through AdminLog, which writes apart from the transaction.
        InsertRow("LOG_ADM", {{"ID_EMPRESA", CurrentCompanyId()},
                              {"DATA", ServerNow()},
                              {"CODIGO_CATEGORIA", LogCategory::Repair},
                              {"CODIGO_UTILIZADOR", CurrentUserCode()},
                              {"DESCRICAO", ("Eliminado, sem número: " + doc.text).left(LongestLogText)}});
    }
    transaction.Commit();
}
