#include "frame/start/cleanend.h"

#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/progress.h"
#include "frame/start/connection.h"
#include "platform/database/damage.h"
#include "platform/database/filepages.h"
#include "platform/database/firebirdservices.h"
#include "platform/system/crashrestart.h"
#include "platform/system/installation.h"

#include <QElapsedTimer>
#include <QFileInfo>

// The database that is in use and the process whose engine has it open; and whether it waits for a check, or is known
// to be damaged.
static const QString UseMark = "EmUso";
static const QString Due = "S";
static const QString KnownDamage = "D";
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

// The mark is written at each start and each end, so a power cut tears the indexes of its table first. The engine does
// not survive such an index; but it needs none to read or change this row, as long as no column of theirs is compared.
static const QString AtMark = " WHERE CODIGO_UTILIZADOR + 0 = :OWNER AND PROPNAME || '' = :NAME";

static TParams MarkKey()
{
    return {{"OWNER", AppPropOwner::Everybody}, {"NAME", UseMark}};
}

static TAppProps LastUse()
{
    const auto row = TDatabase::Main().Row("SELECT PROP1, PROP2, PROP3 FROM APP_PROPS" + AtMark, MarkKey());
    return row ? TAppProps{row->at(0).toString(), row->at(1).toString(), row->at(2).toString()} : TAppProps{};
}

static void Remember(const TAppProps &use)
{
    TParams values = MarkKey();
    values.insert({{"P1", use.prop1}, {"P2", use.prop2}, {"P3", use.prop3}});
    try {
        if (ExecSQLCounted("UPDATE APP_PROPS SET PROP1 = :P1, PROP2 = :P2, PROP3 = :P3" + AtMark, values) > 0
            || SetAppProp(UseMark, use, AppPropOwner::Everybody))
            return;
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::ConnectionLost)
            throw;
        qWarning("The mark of use was not written: %s", qPrintable(error.Detail()));
    }
    qWarning("The next start will not know how this one has ended.");
}

// It lies there while the program has a file of this computer open.
static QString FileMark()
{
    return DataFolder() + "/abertura";
}

// The mark that this program answers for, and whether it has just looked into the file.
static QString ownMark;
static bool looked = false;

void BeginUse()
{
    static QString begunHere;
    try {
        const TAppProps last = LastUse();
        TAppProps use = PresentUse();
        if (last.prop1 == use.prop1) {
            const bool inOrder = last.prop2.isEmpty();
            // The engine has run on since. Whoever is alone should have found the mark taken back.
            const bool goesOn = last.prop2 == use.prop2 && (begunHere == use.prop1 || GetAttachmentCount() > 1);
            use.prop3 = last.prop3;
            if (last.prop3 != KnownDamage && (looked || !(inOrder || goesOn)))
                use.prop3 = looked ? QString() : Due;
        }
        looked = false;
        if (use != last)
            Remember(use);
        begunHere = use.prop1;
        damageMet.emplace();
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::ConnectionLost)
            throw;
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
    TAppProps use = LastUse();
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
        if (database.Connected()) {
            TakeMarkBack();
            if (!database.IsRemote() && !(damageMet && damageMet->Seen()))
                QFile::remove(FileMark());
            ownMark.clear();
        }
    } catch (const EDatabaseError &error) {
        qWarning("The next start checks the data: %s", qPrintable(error.Detail()));
    }
    database.Disconnect();
}

void RememberDamage()
{
    try {
        TAppProps use = PresentUse();
        use.prop3 = KnownDamage;
        Remember(use);
    } catch (const EDatabaseError &error) {
        qWarning("The next start will not know of the damage: %s", qPrintable(error.Detail()));
    }
}

static int ExpectedSeconds()
{
    return ReadValue("SELECT MON$PAGES / 1048576 * MON$PAGE_SIZE FROM MON$DATABASE").toInt() / MegabytesASecond;
}

static bool WantsLongCheck(int seconds, bool withOthers)
{
    return ShowGrlMessage(
               "Da última vez, o programa ou o computador não terminou como devia, ou encontrou erros nos dados, que"
               " podem estar danificados sem que se note.\r\rVerificar agora? Demora cerca de "
                   + QString::number(seconds / 60 + 1) + " min."
                   + (withOthers ? " Entretanto, os outros postos podem ter de esperar para gravar." : "")
                   + " Com Não, pode fazê-lo mais tarde em \"Diversos\\Reparar dados\".",
               GrlKind::Warning, gbYes | gbNo)
           == mrYes;
}

static void TellUnchecked()
{
    ShowGrlMessage(
        "Os dados não foram verificados até ao fim, e podem estar danificados sem que se note. Uma verificação"
        " que demora muito mais do que o previsto é sinal disso.\r\rPode fazê-la mais tarde em"
        " \"Diversos\\Reparar dados\".",
        GrlKind::Warning);
}

namespace {

class TCheckProgress
{
public:
    explicit TCheckProgress(int seconds) : m_expected(1000 * (seconds + 1))
    {
        m_window.SetTitle("Verificar dados");
        m_elapsed.start();
    }
    // The engine does not tell how far it is.
    bool operator()(int)
    {
        m_window.Step(int(std::min<qint64>(99, 100 * m_elapsed.elapsed() / m_expected)));
        return !m_window.Cancelled();
    }

private:
    TProgress m_window{"A verificar os dados, que podem estar danificados...", {}, TProgress::CanCancel};
    QElapsedTimer m_elapsed;
    int m_expected;
};

}  // namespace

// False when the user does not wait for the end.
static bool RequireSoundFile(const TDatabaseLogin &file, const TServiceReport &report)
{
    QStringList errors;
    try {
        errors = TFirebirdServices(file).Repair(TFirebirdServices::Check, report);
    } catch (const EDatabaseError &error) {
        if (error.GetKind() != EDatabaseError::Cancelled)
            throw;
        return false;
    }
    if (errors.isEmpty())
        return true;
    NoteDamage();
    throw EDatabaseError(EDatabaseError::Damaged, "A base de dados está danificada.", errors.join("; "));
}

static bool CheckInView(const TDatabaseLogin &file, int seconds)
{
    TCheckProgress progress(seconds);
    return RequireSoundFile(file, std::ref(progress));
}

void EnterFile(const TDatabaseLogin &file, TStart start)
{
    if (ownMark == FileMark())
        return;
    if (TakeCrash()) {
        NoteDamage();
        throw EDatabaseError(EDatabaseError::Damaged, "O motor de base de dados não sobreviveu à leitura dos dados.");
    }
    QFile mark(FileMark());
    // Where it cannot be made, nobody can tell how the last start has ended.
    const bool inOrder = !mark.exists() && mark.open(QFile::WriteOnly);
    // A disk can fail after the best of ends.
    const bool isSpoilt = inOrder && TFilePages(file.database).HasSpoiltPages();
    if (!inOrder || isSpoilt || start != TStart::Usual) {
        const int seconds = int(QFileInfo(file.database).size() / 1'000'000 / MegabytesASecond);
        // Then the start may have ended by what a check would have found.
        const bool wentUnchecked = mark.size() > 0;
        bool checked = false;
        if (start == TStart::Unattended) {
            checked = RequireSoundFile(file, {});
        } else if (seconds <= LongestWait || wentUnchecked || isSpoilt || WantsLongCheck(seconds, false)) {
            checked = CheckInView(file, seconds);
            if (!checked)
                TellUnchecked();
        }
        TFirebirdServices(file).TryOpening();
        if (mark.isOpen() || mark.open(QFile::WriteOnly))
            mark.write(checked ? "" : "?");
        looked = true;
    }
    ownMark = FileMark();
}

// Nothing when the check could not be made.
static std::optional<QStringList> Check()
{
    std::optional<TCheckProgress> report(std::in_place, ExpectedSeconds());
    TDatabase &database = TDatabase::Main();
    const TDatabaseLogin login = database.Login();
    const bool alone = GetAttachmentCount() == 1;
    std::optional<QStringList> findings;
    if (alone)
        database.Disconnect();
    try {
        const TFirebirdServices services(login);
        findings = alone ? services.Repair(TFirebirdServices::Check, std::ref(*report))
                         : services.CheckInUse(std::ref(*report));
    } catch (const EDatabaseError &error) {
        qWarning("The check has ended early: %s", qPrintable(error.Detail()));
        // A colleague who came in or is writing, or a lost connection, says nothing of the data.
        if (IsOfTheData(error))
            findings = {error.Text()};
        report.reset();
        if (error.GetKind() == EDatabaseError::Cancelled)
            TellUnchecked();
    }
    if (alone)
        database.Connect(login);
    return findings;
}

bool CheckAfterUncleanEnd()
{
    const TAppProps use = LastUse();
    if (use.prop3 == KnownDamage && use.prop1 == PresentUse().prop1) {
        NoteDamage();
        return false;
    }
    if (use.prop3 != Due)
        return true;
    const int seconds = ExpectedSeconds();
    if (seconds > LongestWait && !WantsLongCheck(seconds, GetAttachmentCount() > 1)) {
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
    database.Execute("UPDATE APP_PROPS SET PROP3 = ''" + AtMark, MarkKey());
    damageMet.emplace();
}
