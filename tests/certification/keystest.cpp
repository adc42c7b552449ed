/*
 * Tests how signing and sealing keys reach the workstations that share one database, and what
 * happens when they are replaced, deleted or lost. One process plays several workstations:
 * MERCALO_DATA is pointed at another folder and Start logs a user in there. A test then issues
 * documents and checks their seals, their key version and the signature chain across the
 * workstations. The current user, the links and the loaded keys belong to the process, so a change
 * of workstation without Start calls ForgetKeys before the keys are used again.
 */
#include "certification/keyscheck.h"
#include "certification/keysetup.h"
#include "certification/seal.h"
#include "certification/supervisorkeys.h"
#include "frame/links.h"
#include "frame/login/login.h"
#include "frame/login/passwordrules.h"
#include "frame/users/users.h"
#include "platform/database/firebirdservices.h"
#include "platform/system/installation.h"
#include "tests/certification/installation.h"
#include "tests/support/answers.h"

#include <QDir>

// One database and several workstations, of which "folder" was the first.
class KeysTest : public InstallationTest
{
protected:
    KeysTest()
    {
        // The hook is in place before the password is set, so that this first password can already
        // be used for the keys. Start logs in with it by default.
        Links().passwordKnown = ExchangeKeysWith;
        ChangePassword(1, "segredo", {}, {});
    }
    ~KeysTest() override
    {
        // Links and current user outlive the fixture and would otherwise leak into the next test.
        Links() = {};
        SetCurrentUser(0);
    }

    // The program starts at a workstation.
    static bool Start(const QTemporaryDir &workstation, const QString &login = "zor",
                      const QString &password = "segredo")
    {
        // The order matters: the folder decides which keys are meant, and the user must be logged
        // in before the keys are checked. A rejected login is recorded as a failure but does not
        // stop the start.
        qputenv("MERCALO_DATA", workstation.path().toUtf8());
        EnsureInstallationKeys();
        const TLoginCheck check = CheckLogin(login, password);
        EXPECT_EQ(check.answer, TLoginCheck::Accepted);
        SetCurrentUser(check.user.code);
        return CheckInstallationKeys();
    }

    static int Hire(const QString &login, bool supervisor)
    {
        return AddUser({.name = login, .login = login, .supervisor = supervisor}, "dele");
    }

    int Issue()
    {
        // The moment and total are the same each time, so documents of one test differ by number
        // and by what follows from it.
        const int doc = WriteHeader(moment, 123, 1);
        SealDoc(doc);
        return doc;
    }

    QString Refusal()
    {
        // Asks for a stamp and writes no document, so a test can look at the refusal or the
        // exception alone.
        return StampLocked({.docType = 1, .seriesId = 1, .issueDate = moment.date(), .registered = moment}).refusal;
    }

    static QString Column(int doc, const QString &column)
    {
        // A column name cannot be a bound parameter, so it becomes part of the SQL text; pass
        // plain column names.
        return ReadValue("SELECT " + column + " FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", doc}})
            .toString();
    }

    static void Put(const QTemporaryDir &workstation, const QString &name, const QByteArray &content)
    {
        // The "chaves" folder must exist already, as opening a file does not create it. A failed
        // ASSERT leaves this helper but not the test that called it.
        QFile file(workstation.filePath("chaves/" + name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
    }

    const QDateTime moment{QDate(2026, 3, 2), QTime(10, 30, 5)};
    QTemporaryDir other;
    Answers answers;
};

TEST_F(KeysTest, ASupervisorBringsThemToANewTill)
{
    Put(folder, "certificado", "2468");
    ASSERT_TRUE(Start(folder));
    const int doc = Issue();
    const QString phrase = GetPassPhrase(PassPhrase::TaxAuthority);
    Hire("caixa", false);
    Hire("gerente", true);

    // The cashier cannot bring the keys to a new till, and the message names the supervisors who
    // can. Once "gerente" has logged in there, the same cashier gets through.
    answers.Expect("um destes supervisores entre neste posto: Supervisor, gerente.");
    EXPECT_FALSE(Start(other, "caixa", "dele"));
    EXPECT_TRUE(Start(other, "gerente", "dele"));
    EXPECT_TRUE(Start(other, "caixa", "dele"));
    EXPECT_EQ(CheckDocSeal(doc), SealState::Intact);
    EXPECT_EQ(GetPassPhrase(PassPhrase::TaxAuthority), phrase);
    // Still version 1: the second till signs with the first one's key, so its document continues
    // the same chain.
    EXPECT_EQ(Column(Issue(), "HASHCONTROL"), "1");
    EXPECT_EQ(FirstBrokenSignature(), 0);
}

TEST_F(KeysTest, BlanksAroundAPasswordDoNotLockThemIn)
{
    ASSERT_TRUE(Start(folder));
    // Stored with a blank in front and typed below with one behind. Both the login and the opening
    // of the keys must treat the two as the same password.
    AddUser({.name = "Eva", .login = "eva", .supervisor = true}, " chave da eva");
    EXPECT_TRUE(Start(other, "eva", "chave da eva "));
}

TEST_F(KeysTest, ABackupAndAPasswordOutliveADeadDisk)
{
    const int doc = Issue();
    // The keys have to follow to the new password, since "outra" is the one used after the
    // restore.
    ChangePassword(1, "outra", {}, {});
    TFirebirdServices(database.Login()).Backup(other.filePath("copia.fbk"));
    QFile backup(other.filePath("copia.fbk"));
    ASSERT_TRUE(backup.open(QFile::ReadOnly));
    // The backup carries the keys along, but the sealing phrase must not be readable in it.
    EXPECT_FALSE(backup.readAll().contains(SealKey().phrase));
    TDatabase::Main().Disconnect();
    ASSERT_TRUE(QDir(KeyFolder()).removeRecursively());

    // The new computer has made keys for an empty database of its own first.
    qputenv("MERCALO_DATA", other.path().toUtf8());
    {
        // This database ends with the block, while the keys made for it stay in the other folder
        // and have to give way to the restored ones.
        const TTestDatabase empty;
        ASSERT_EQ(EnsureInstallationKeys(), "");
    }
    const TDatabaseLogin restored{.database = other.filePath("dados.fdb")};
    TFirebirdServices(restored).Restore(backup.fileName());
    TDatabase::Main().Connect(restored);
    ASSERT_TRUE(Start(other, "zor", "outra"));
    EXPECT_EQ(CheckDocSeal(doc), SealState::Intact);
    EXPECT_EQ(Column(Issue(), "HASHCONTROL"), "1");
    EXPECT_EQ(FirstBrokenSignature(), 0);
    // The new computer's own key files are set aside, not deleted.
    EXPECT_EQ(QDir(KeyFolder() + "/anteriores").entryList(QDir::Files).size(), 4);
    // The restored database lies in a folder that is removed with the fixture, so the connection
    // is closed first.
    TDatabase::Main().Disconnect();
}

TEST_F(KeysTest, OnlyWhoSupervisesHoldsThem)
{
    const int code = Hire("rui", false);
    // Reads the user afresh for each change, so every step builds on what the last one stored, and
    // answers whether he holds the keys afterwards.
    const auto change = [code](bool supervisor, bool barred, const QString &password) {
        TUser user = ReadUser(code);
        user.supervisor = supervisor;
        user.barred = barred;
        ChangeUser(ReadUser(code), user, password);
        return KeyHolders().contains("rui");
    };
    EXPECT_FALSE(change(true, false, {})) << "until his password is known";
    ASSERT_TRUE(Start(folder, "rui", "dele"));
    // Start left "rui" as the current user; the following changes are made by user 1 again.
    SetCurrentUser(1);
    EXPECT_TRUE(KeyHolders().contains("rui"));
    EXPECT_FALSE(change(true, true, {}));
    EXPECT_TRUE(change(true, false, "nova"));
    EXPECT_FALSE(change(false, false, {}));
    EXPECT_TRUE(change(true, false, "nova"));
    ASSERT_TRUE(DeleteUser(code));
    // The deleted user's row is gone as well, which leaves that of the fixture's supervisor.
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM CHAVES_SUPERVISOR").toInt(), 1);
}

TEST_F(KeysTest, ANewSigningKeyIsANewVersion)
{
    Hire("caixa", false);
    const int before = Issue();
    // Kept for the end, where it proves that a new signing key leaves existing seals as they were.
    const QString seal = Column(before, "DCC_CHK");
    ASSERT_TRUE(Start(other));

    Put(other, "assinatura.pem", "não é uma chave");
    answers.Expect("A chave de assinatura não é válida");
    EXPECT_FALSE(Start(other));
    // An unreadable key raises an exception, whereas a readable but not yet accepted one gives a
    // refusal, as further down.
    EXPECT_THROW(Refusal(), EDatabaseError);

    const QByteArray certified = TRsaKey::Generate();
    Put(other, "assinatura.pem", certified);
    Put(other, "certificado", "2468");
    answers.Expect("só um supervisor pode pôr em uso");
    EXPECT_FALSE(Start(other, "caixa", "dele"));
    EXPECT_EQ(Refusal(), KeysHaveChanged);
    // Declining does not block the till: it starts with version 1 and certificate number 0, as
    // before. The files are therefore put there again for the second attempt.
    answers.Expect("com a chave nova?", "Não");
    EXPECT_TRUE(Start(other));
    EXPECT_EQ(SigningKeyVersion() + ' ' + GetSoftwareCertNumber(), "1 0");

    Put(other, "assinatura.pem", certified);
    Put(other, "certificado", "2468");
    answers.Expect("com a chave nova?", "Sim");
    EXPECT_TRUE(Start(other));

    // The first till has been running all along.
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    ForgetKeys();
    EXPECT_EQ(Refusal(), KeysHaveChanged);
    // A cashier is enough here, because a supervisor has already accepted the new key at the other
    // till. The next document is signed with version 2 and still fits behind the first.
    ASSERT_TRUE(Start(folder, "caixa", "dele"));
    EXPECT_EQ(GetSoftwareCertNumber(), "2468");
    EXPECT_EQ(Column(Issue(), "HASHCONTROL"), "2");
    EXPECT_EQ(FirstBrokenSignature(), 0);
    EXPECT_EQ(Column(before, "DCC_CHK"), seal);
    EXPECT_EQ(CheckDocSeal(before), SealState::Intact);
}

TEST_F(KeysTest, ACertificateThatComesAfterATrialTellsHowToBeginAnew)
{
    // Generates a fresh key each time, so every call is a real change and brings up the question.
    const auto putKey = [this](const char *certificate) {
        Put(folder, "assinatura.pem", TRsaKey::Generate());
        Put(folder, "certificado", certificate);
    };
    const auto isWarned = [this](const QString &answer) {
        answers.Expect("com a chave nova?", answer);
        EXPECT_TRUE(Start(folder));
        return answers.Heard().last().contains("mude o nome da pasta");
    };
    ASSERT_TRUE(Start(folder));
    putKey("2468");
    // The answer "Não" keeps the uncertified key, so the document issued next is a trial one and
    // the following change does warn.
    EXPECT_FALSE(isWarned("Não")) << "nothing was issued";
    Issue();
    putKey("2468");
    EXPECT_TRUE(isWarned("Sim"));
    putKey("2469");
    EXPECT_FALSE(isWarned("Sim")) << "the trial's documents are still there, and all since are real";
}

TEST_F(KeysTest, DeletedRowsMakeNobodyAdoptNewKeys)
{
    const int doc = Issue();
    for (const char *table : {"CHAVES_SELO", "CHAVES_ASSINATURA", "CHAVES_SUPERVISOR"})
        ExecSQL(QString("DELETE FROM ") + table);
    qputenv("MERCALO_DATA", other.path().toUtf8());
    // The sealed document shows that keys once existed, so a workstation without them reports them
    // missing and creates none.
    EXPECT_EQ(SettleKeys(), KeyState::Missing);
    EXPECT_FALSE(QFile::exists(KeyFolder()));

    // The first till must start before the other: it still has the keys in its files and puts them
    // back into the database.
    ASSERT_TRUE(Start(folder));
    ASSERT_TRUE(Start(other));
    EXPECT_EQ(CheckDocSeal(doc), SealState::Intact);
    EXPECT_EQ(Column(Issue(), "HASHCONTROL"), "1");
}

TEST_F(KeysTest, LostKeysEraseNoSealAndMayTurnUpAgain)
{
    const int old = WriteHeader(moment, 1, 1);
    // Marks this document as one from before sealing, which is why it passes VerifyDocSeal below
    // without a seal.
    SetLastUnsealedDoc(old);
    const int doc = Issue();
    const QString seal = Column(doc, "DCC_CHK");
    ExecSQL("UPDATE EMPRESA SET ENVDIR_SENHA = 'inst:abc'");
    bool cleared = false;
    // Refers to a local variable; the fixture's destructor drops the link after the test.
    Links().clearPlatformCredentials = [&cleared] { cleared = true; };

    // A password that is recovered where the keys are not does not open them.
    qputenv("MERCALO_DATA", other.path().toUtf8());
    ChangePassword(1, "nova", {}, {});
    // "Não" leaves the till without keys and the question comes again at the next start. "Sim"
    // makes new ones and clears the credentials that the old ones protected.
    answers.Expect("As chaves perderam-se?", "Não");
    EXPECT_FALSE(Start(other, "zor", "nova"));
    answers.Expect("As chaves perderam-se?", "Sim");
    ASSERT_TRUE(Start(other, "zor", "nova"));
    EXPECT_TRUE(cleared);
    EXPECT_TRUE(ReadValue("SELECT ENVDIR_SENHA FROM EMPRESA").isNull());
    EXPECT_EQ(Column(doc, "DCC_CHK"), seal);
    // A seal whose key is lost counts as neither intact nor broken, and VerifyDocSeal lets it
    // pass.
    EXPECT_EQ(CheckDocSeal(doc), SealState::KeyLost);
    EXPECT_TRUE(VerifyDocSeal(doc, false));
    EXPECT_TRUE(VerifyDocSeal(old, false));
    const int next = Issue();
    EXPECT_EQ(Column(next, "HASHCONTROL"), "2");
    EXPECT_EQ(FirstBrokenSignature(), 0);

    // The first till was not dead, and has been running all along.
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    ForgetKeys();
    EXPECT_EQ(Refusal(), KeysHaveChanged);
    EXPECT_THROW(CheckDocSeal(next), EDatabaseError) << "and not taken for broken";
    // This start gives the first till the new keys and brings the old ones back into the database,
    // from where the other till collects them two lines below. The order of the two starts
    // therefore matters.
    ASSERT_TRUE(Start(folder, "zor", "nova"));
    EXPECT_EQ(CheckDocSeal(next), SealState::Intact);
    ASSERT_TRUE(Start(other, "zor", "nova"));
    EXPECT_EQ(CheckDocSeal(doc), SealState::Intact);
}
