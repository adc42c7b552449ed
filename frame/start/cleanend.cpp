#include "frame/start/cleanend.h"

#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/progress.h"
#include "frame/start/connection.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"

#include <QElapsedTimer>

// The database that is in use and the process whose engine has it open; and "S" while it waits for a check.
static const QString UseMark = "EmUso";
static const QString Due = "S";
// The database that is known to be damaged.
static const QString DamageMark = "DadosDanificados";
// By this the others see in a session that it is about to end.
constexpr char Leaving[] = "LEAVING";
// By itself only what takes some seconds.
constexpr int MegabytesASecond = 100;
constexpr int LongestWait = 15;

// A restored database is another one, though it brings the mark of the day of its backup.
static TAppProps PresentUse()
{
    const auto row = TDatabase::Main().Row(
        "SELECT D.MON$CREATION_DATE, A.MON$SERVER_PID FROM MON$DATABASE D, MON$ATTACHMENTS A"
        " WHERE A.MON$ATTACHMENT_ID = CURRENT_CONNECTION");
    return {.prop1 = row->at(0).toDateTime().toString(Qt::ISODateWithMs), .prop2 = row->at(1).toString()};
}

// What the engine meets on the way: most of it is caught where it happens.
static std::optional<TDamageWatch> damageMet;

static void Remember(const TAppProps &use)
{
    if (!SetAppProp(UseMark, use, AppPropOwner::Everybody))
        qWarning("The next start will not know how this one has ended.");
}

void BeginUse()
{
    static QString begunHere;
    try {
        const TAppProps last = GetAppProp(UseMark, AppPropOwner::Everybody);
        TAppProps use = PresentUse();
        if (last.prop1 == use.prop1) {
            const bool inOrder = last.prop2.isEmpty();
            // The engine has run on since. Whoever is alone should have found the mark taken back.
            const bool goesOn = last.prop2 == use.prop2 && (begunHere == use.prop1 || GetAttachmentCount() > 1);
            use.prop3 = inOrder || goesOn ? last.prop3 : Due;
        }
        if (use != last)
            Remember(use);
        begunHere = use.prop1;
        damageMet.emplace();
    } catch (const EDatabaseError &error) {
        // The start meets the same, and tells it.
        qWarning("How the last use has ended is not known: %s", qPrintable(error.Detail()));
    }
}

// Besides those who are leaving too.
static bool OthersStay()
{
    return RowExists(
        "SELECT 1 FROM MON$ATTACHMENTS A WHERE A.MON$SYSTEM_FLAG = 0 AND A.MON$ATTACHMENT_ID <> CURRENT_CONNECTION"
        " AND NOT EXISTS (SELECT 1 FROM MON$CONTEXT_VARIABLES V WHERE V.MON$ATTACHMENT_ID = A.MON$ATTACHMENT_ID"
        " AND V.MON$VARIABLE_NAME = :NAME)",
        {{"NAME", Leaving}});
}

static void TakeMarkBack()
{
    TAppProps use = GetAppProp(UseMark, AppPropOwner::Everybody);
    if (damageMet && damageMet->Seen() && use.prop3.isEmpty()) {
        use.prop3 = Due;
        Remember(use);
    }
    // A server that has fallen meanwhile has taken the use that was begun with it.
    if (use.prop2 != PresentUse().prop2)
        return;
    // Said before looking: of several who leave at the same moment, at least the last to say so sees that nobody stays.
    TDatabase::Main().SetSessionValue(Leaving, "1");
    if (OthersStay())
        return;
    TAppProps ended = use;
    ended.prop2.clear();
    Remember(ended);
    // Whoever has come in meanwhile may have found the mark still there.
    if (OthersStay())
        Remember(use);
}

void EndUse()
{
    TDatabase &database = TDatabase::Main();
    try {
        if (database.Connected())
            TakeMarkBack();
    } catch (const EDatabaseError &error) {
        qWarning("The next start checks the data: %s", qPrintable(error.Detail()));
    }
    database.Disconnect();
}

void RememberDamage()
{
    try {
        // Data that cannot even take this tell of their damage by themselves.
        if (!SetAppProp(DamageMark, {.prop1 = PresentUse().prop1}, AppPropOwner::Everybody))
            qWarning("The next start will not know of the damage.");
    } catch (const EDatabaseError &error) {
        qWarning("The next start will not know of the damage: %s", qPrintable(error.Detail()));
    }
}

static int ExpectedSeconds()
{
    return ReadValue("SELECT MON$PAGES / 1048576 * MON$PAGE_SIZE FROM MON$DATABASE").toInt() / MegabytesASecond;
}

static bool WantsLongCheck(int seconds)
{
    return ShowGrlMessage(
               "Da última vez, o programa ou o computador não terminou como devia, ou encontrou erros nos dados, que"
               " podem estar danificados sem que se note.\r\rVerificar agora? Demora cerca de "
                   + QString::number(seconds / 60 + 1) + " min."
                   + (GetAttachmentCount() > 1 ? " Entretanto, os outros postos podem ter de esperar para gravar." : "")
                   + " Com Não, pode fazê-lo mais tarde em \"Diversos\\Reparar dados\".",
               GrlKind::Warning, gbYes | gbNo)
           == mrYes;
}

// Nothing when the check could not be made.
static std::optional<QStringList> Check()
{
    TProgress progress("A verificar os dados, porque o programa não terminou como devia...", {}, TProgress::CanCancel);
    progress.SetTitle("Verificar dados");
    // The engine does not tell how far it is.
    const int expected = 1000 * (ExpectedSeconds() + 1);
    QElapsedTimer elapsed;
    elapsed.start();
    const auto report = [&](int) {
        progress.Step(int(std::min<qint64>(99, 100 * elapsed.elapsed() / expected)));
        return !progress.Cancelled();
    };
    TDatabase &database = TDatabase::Main();
    const TDatabaseLogin login = database.Login();
    const bool alone = GetAttachmentCount() == 1;
    std::optional<QStringList> findings;
    if (alone)
        database.Disconnect();
    try {
        const TFirebirdServices services(login);
        findings = alone ? services.Repair(TFirebirdServices::Check, report) : services.CheckInUse(report);
    } catch (const EDatabaseError &error) {
        qWarning("The check has ended early: %s", qPrintable(error.Detail()));
        // A colleague who came in or is writing, or a lost connection, says nothing of the data.
        if (error.GetKind() == EDatabaseError::Damaged || error.GetKind() == EDatabaseError::Other)
            findings = {error.Text()};
    }
    if (alone)
        database.Connect(login);
    return findings;
}

bool CheckAfterUncleanEnd()
{
    if (GetAppProp(DamageMark, AppPropOwner::Everybody).prop1 == PresentUse().prop1) {
        NoteDamage();
        return false;
    }
    if (GetAppProp(UseMark, AppPropOwner::Everybody).prop3 != Due)
        return true;
    const int seconds = ExpectedSeconds();
    if (seconds > LongestWait && !WantsLongCheck(seconds)) {
        ForgetUncleanEnd(TDatabase::Main().Login());
        return true;
    }
    const auto findings = Check();
    if (!findings)
        return true;
    if (findings->isEmpty()) {
        ForgetUncleanEnd(TDatabase::Main().Login());
        return true;
    }
    qWarning("The data are damaged: %s", qPrintable(findings->join("; ")));
    NoteDamage();
    return false;
}

void ForgetUncleanEnd(const TDatabaseLogin &login)
{
    TDatabase database;
    database.Connect(login);
    database.Execute("UPDATE APP_PROPS SET PROP3 = '' WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME",
                     {{"OWNER", AppPropOwner::Everybody}, {"NAME", UseMark}});
    database.Execute("DELETE FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME",
                     {{"OWNER", AppPropOwner::Everybody}, {"NAME", DamageMark}});
    damageMet.emplace();
}
