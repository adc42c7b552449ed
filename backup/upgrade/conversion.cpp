/*
 * Decides whether a restored copy must be converted, and converts it by filling a newly created
 * database table by table. Convert creates that database, points TDatabase::Main() at it, switches
 * triggers and indexes off and lets RunTasks work through the list that Tasks has built. The tasks
 * share one TConversionRun, which gives them the older data and gathers failures and notices. A
 * fault in the data costs only its own task, while other errors end the conversion.
 * AcceptConversion then puts the outcome to the user.
 */
#include "backup/upgrade/conversion.h"

#include "backup/ground/catalog.h"
#include "backup/upgrade/conversionrun.h"
#include "backup/upgrade/mainelsewhere.h"
#include "backup/upgrade/steps/steps.h"
#include "backup/upgrade/tablecopy.h"
#include "frame/ask.h"
#include "frame/company/company.h"
#include "frame/data/generators.h"
#include "frame/start/version.h"
#include "frame/values/text.h"
#include "platform/database/createdatabase.h"

#include <QElapsedTimer>

#include <numeric>
#include <span>

bool NeedsConversion(TDatabase &copy)
{
    // Older versions declared functions with which any user could delete files of the server. They stay behind.
    if (DataVersion(copy) < ProgramVersion || copy.Row("SELECT 1 FROM RDB$FUNCTIONS WHERE RDB$MODULE_NAME IS NOT NULL"))
        return true;
    // Read outside the try, so that damage in the copy itself reaches the caller and is not taken
    // for damage in the business database.
    const QSet<QString> structure = StructureOf(copy);
    const QMap<QString, QByteArray> code = CodeOf(copy);
    try {
        // The structure is compared one way: the copy may have more parts than the business
        // database, but lack none. The code has to be equal.
        return !structure.contains(StructureOf(TDatabase::Main())) || code != CodeOf(TDatabase::Main());
    } catch (const EDatabaseError &) {
        // The business database is too damaged to compare with, and converting harms no copy.
        return true;
    }
}

QString RestoredDataRefusal(const TDataProblem &problem)
{
    return "Foram detetadas inconsistências nos dados a restaurar.\r\rCódigo de erro: " + QString::number(problem.code)
           + "\r\r" + problem.text
           + "\r\rEnviar a cópia de segurança para os serviços técnicos da Orvik, por forma a tentar resolver o "
           + "problema.";
}

namespace {

// A piece of the work, of which the user sees one step of the first gauge.
struct TTask
{
    QString name;
    std::function<void()> work;
    const char *stage = "A efetuar operações adicionais do restauro...";
    qint64 weight = 0;  // its part in the time
};

qint64 WeightOf(std::span<const TTask> tasks)
{
    // The start value sets the type of the sum: with a plain 0 it would be added up as int.
    return std::accumulate(tasks.begin(), tasks.end(), 0LL,
                           [](qint64 sum, const TTask &task) { return sum + task.weight; });
}

// The indexes of primary keys cannot be switched off.
QStringList IndexNames(bool unique)
{
    // The last condition also leaves out the indexes behind foreign keys and unique constraints,
    // which belong to their constraint just as those of primary keys do.
    return ReadNames(TDatabase::Main(),
                     "SELECT RDB$INDEX_NAME FROM RDB$INDICES I"
                     " WHERE COALESCE(RDB$SYSTEM_FLAG, 0) = 0 AND COALESCE(RDB$UNIQUE_FLAG, 0) = :UNICO"
                     " AND NOT EXISTS(SELECT 1 FROM RDB$RELATION_CONSTRAINTS WHERE RDB$INDEX_NAME = I.RDB$INDEX_NAME)",
                     {{"UNICO", int(unique)}});
}

QStringList TriggerNames()
{
    // Triggers that the engine makes for check constraints carry another flag and stay out of the
    // list.
    return ReadNames(TDatabase::Main(), "SELECT RDB$TRIGGER_NAME FROM RDB$TRIGGERS WHERE RDB$SYSTEM_FLAG = 0");
}

// Activating an index makes Firebird build it anew from the rows, so a unique one raises here when
// they hold duplicates.
void Switch(const QString &kind, const QStringList &names, bool on)
{
    TTransaction transaction;
    for (const QString &name : names)
        ExecSQL("ALTER " + kind + ' ' + name + (on ? " ACTIVE" : " INACTIVE"));
    transaction.Commit();
}

void AddIndexTasks(std::vector<TTask> &tasks, bool unique)
{
    // One task for each index, so that one that cannot be built is reported by its name and the
    // others still are.
    for (const QString &index : IndexNames(unique))
        tasks.push_back({"Índice " + index, [index] { Switch("INDEX", {index}, true); }});
}

// The order matters. Rows are copied first, then the plain indexes are built so that the steps can
// search by them. Generators are raised before the triggers that draw from them work again, and
// the steps run with those triggers on. The tasks keep a reference to the run, which has to
// outlive them.
std::vector<TTask> Tasks(TConversionRun &run)
{
    // These would take the conversion for the last time that somebody edited a card.
    static const QStringList stampingTriggers{"ARTIGOS_BIU", "CLIENTES_BIU", "FORNECEDORES_BIU", "MOVIMENTOS_BIU"};
    QStringList otherTriggers = TriggerNames();
    otherTriggers.removeIf([](const QString &name) { return stampingTriggers.contains(name); });

    std::vector<TTask> tasks;
    for (const QString &table : TableNames(TDatabase::Main())) {
        // A table's weight is its number of rows in the older database. One that the older
        // database lacks still gets its task, with no weight of its own yet.
        const auto rows = run.HadTable(table) ? run.Older().Row("SELECT COUNT(*) FROM " + table) : std::nullopt;
        tasks.push_back({"Tabela " + table, [&run, table] { CopyTable(run, table); }, "A atualizar estruturas...",
                         rows ? rows->first().toLongLong() : 0});
    }
    AddIndexTasks(tasks, false);
    tasks.push_back({"Contadores", [] { RaiseGenerators(); }});
    tasks.push_back({"Automatismos", [otherTriggers] { Switch("TRIGGER", otherTriggers, true); }});
    for (const TConversionStep &step : StepsFor(run.Version())) {
        tasks.push_back({step.name, [&run, step] {
                             TTransaction transaction;
                             step.convert(run);
                             transaction.Commit();
                         }});
    }
    tasks.push_back({"Automatismos", [] { Switch("TRIGGER", stampingTriggers, true); }});
    // Last, because some steps give new numbers and codes.
    AddIndexTasks(tasks, true);
    // Copying the rows takes two thirds of the time.
    const qint64 besides = 1 + WeightOf(tasks) / 2 / qint64(tasks.size());
    for (TTask &task : tasks)
        task.weight += besides;
    return tasks;
}

void RunTasks(TConversionRun &run, const TConversionProgress &progress)
{
    constexpr int MillisecondsBetweenNews = 100;
    const std::vector<TTask> tasks = Tasks(run);
    QElapsedTimer sinceNews;
    size_t done = 0;
    // The first call gets through because the timer has not started; later ones wait for the
    // interval to pass.
    run.onAdvance = [&](int percent) {
        if (!progress || (sinceNews.isValid() && !sinceNews.hasExpired(MillisecondsBetweenNews)))
            return;
        // With weights 100 and 300, the first task done and the second at 50 percent, this is 100
        // * 100 + 50 * 300 = 25000, and divided by 400 it gives 62.
        const qint64 passed = 100 * WeightOf(std::span(tasks).first(done)) + percent * tasks[done].weight;
        progress(tasks[done].stage, int(passed / WeightOf(tasks)), percent);
        sinceNews.start();
    };
    for (; done < tasks.size(); ++done) {
        run.onAdvance(0);
        try {
            tasks[done].work();
        } catch (const EDatabaseError &error) {
            // A cancellation raised by the progress callback is no fault of the data, so it leaves
            // through here as well.
            if (!IsFaultOfData(error))
                throw;
            qWarning("Conversion, %s: %s", qPrintable(tasks[done].name), qPrintable(error.Detail()));
            run.report.failures << tasks[done].name + ": " + FaultText(error);
        }
    }
    // The function refers to local variables of this one, and the run lives on after it.
    run.onAdvance = {};
}

void Log(const QStringList &texts)
{
    for (const QString &text : texts)
        LogConversion(text);
}

void Convert(TConversionRun &run, const TDatabaseLogin &converted, const TConversionProgress &progress)
{
    CreateDatabase(converted);
    // Spares the disk while the rows pour in. If the machine fails meanwhile, only a database that
    // can be made again is lost. It is switched back on at the end, before the database can be put
    // to use.
    TDatabase::SetForcedWrites(converted, false);
    // From here on TDatabase::Main() is the new database for all the helpers, until this object
    // goes at the end of the function.
    const TMainElsewhere elsewhere(converted);
    Switch("TRIGGER", TriggerNames(), false);
    Switch("INDEX", IndexNames(false) + IndexNames(true), false);
    CopyGenerators(run);
    RunTasks(run, progress);
    Log(QStringList("Dados convertidos da versão " + QString::number(run.Version())) + run.report.failures
        + run.report.notices);
    TDatabase::SetForcedWrites(converted, true);
}

}  // namespace

TConversionReport ConvertDataAfterUpgrade(TDatabase &copy, const TDatabaseLogin &converted,
                                          const TConversionProgress &progress)
{
    // Reads the version and the table names of the copy at once, so an unreadable version raises
    // before anything is created.
    TConversionRun run(copy);
    Convert(run, converted, progress);
    return run.report;
}

bool AcceptConversion(const TConversionReport &report, TAsk &ask)
{
    constexpr qsizetype MostShown = 8;
    if (!report.failures.isEmpty()) {
        // Logged before the question, so the record is there whatever the answer. The message
        // shows at most eight: of ten failures, the last two are only in the log.
        Log(report.failures);
        const qsizetype all = report.failures.size();
        const QString shown =
            FirstOf(MostShown, report.failures, "\r• ") + (all > MostShown ? ", no registo administrativo." : "");
        if (!ask.Confirm("Nem todos os dados puderam ser convertidos:\r\r• " + shown
                             + "\r\rOs dados atuais ainda não foram alterados. Guardar a cópia de segurança e enviá-la"
                             + " para os serviços técnicos da Orvik.\r\rUsar mesmo assim os dados convertidos?",
                         TAsk::Preset::No))
            return false;
    }
    // Reached only when there were no failures or the user accepted them; after a refusal the
    // notices are not shown.
    for (const QString &notice : report.notices)
        ask.Tell(notice);
    return true;
}
