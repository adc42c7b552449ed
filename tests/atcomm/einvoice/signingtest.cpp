#include "atcomm/einvoice/platforms/multicert.h"

#include "certification/ataccess.h"
#include "certification/keysetup.h"
#include "frame/data/appprops.h"
#include "platform/files/wholefile.h"
#include "platform/system/installation.h"
#include "platform/text/cipher.h"
#include "tests/atcomm/einvoice/platformtest.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

class Signing : public PlatformTest
{
protected:
    // Of a fresh file, which must be signed exactly when that is reported.
    std::string Sign(const TTransferProgress &progress = {})
    {
        const QByteArray printed = "%PDF-1.4 fatura";
        QFile file(dataFolder.filePath("a \"b\".pdf"));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(printed) && file.flush());
        // Every call uses a new reference, so no two signatures share one. The verdict converts to
        // true when there is an error, which is why the unchanged content stands first in the
        // comparison.
        const TVerdict verdict =
            MulticertSignFile(file.fileName(), TSignedKind::Pdf, QString::number(++m_reference), ask, progress);
        EXPECT_EQ(FileContent(file.fileName()), verdict ? printed : printed + "\n%signed\n");
        return Outcome(verdict);
    }
    // Everything in the settings tables and the log as one text, to search for secrets that should
    // not be readable there.
    static QString AllSettings()
    {
        QStringList texts;
        for (const char *table : {"APP_PROPS", "APP_PROPS_HUGE", "LOG_ADM"}) {
            for (const TRow &row : ReadRows(QString("SELECT * FROM ") + table)) {
                for (const QVariant &value : row.Columns())
                    texts << value.toString();
            }
        }
        return texts.join('\n');
    }

    const std::string signs = "sign a \"b\".pdf";

private:
    int m_reference = 0;
};

TEST_F(Signing, ATokenServesOneUsersAccountUntilItIsNearlyOver)
{
    EXPECT_EQ(Sign(), "ok");
    EXPECT_EQ(Calls(), "oauth|" + signs);
    // The token dates from 10:00. It still serves at 10:50, but at 10:59 a new one is fetched.
    SetDay({2026, 3, 2}, {10, 50});
    EXPECT_EQ(Sign(), "ok");
    EXPECT_EQ(Calls(), signs);
    SetDay({2026, 3, 2}, {10, 59});
    EXPECT_EQ(Sign(), "ok");
    EXPECT_EQ(Calls(), "oauth|" + signs);

    // A token that the platform calls expired is replaced and the signature tried again, without
    // asking the user.
    Plan("sign expired");
    EXPECT_EQ(Sign(), "ok");
    EXPECT_EQ(Calls(), "sign expired|oauth|" + signs);

    SetCurrentUser(2);
    EXPECT_EQ(Sign(), "Sem dados para acesso a Multicert.");
    EXPECT_EQ(LoadSigningToken().token, "");
    SetCurrentUser(1);
    // Still the first user, but with another account: the kept token must not serve it, so a new
    // one is requested and refused.
    SetPlatformCredentials(Platform::Multicert, {"outro", "errada"});
    ask.Expect("não aceitou os dados de acesso.\r\rOs dados de acesso indicam-se", TScriptedAsk::No);
    EXPECT_EQ(Sign(), "");
    EXPECT_EQ(Calls(), "oauth");
}

TEST_F(Signing, AFailureLeavesTheFileAsItWasPrinted)
{
    for (const QByteArray fate : {"refuse", "rubbish", "hollow", "500", "cut"}) {
        Plan("oauth " + fate);
        ask.Expect("Erro ao obter autorização para comunicação com Multicert.", TScriptedAsk::No);
        EXPECT_EQ(Sign(), "") << fate.data();
    }
    Plan("oauth cut");
    // Answered with yes this time, so the second attempt, which has no planned failure, succeeds.
    ask.Expect("Voltar a tentar?");
    EXPECT_EQ(Sign(), "ok");
    for (const QByteArray fate : {"refuse", "rubbish", "hollow", "500", "cut", "unsigned", "notpdf"}) {
        Plan("sign " + fate);
        EXPECT_THAT(Sign(), HasSubstr("Erro ao assinar PDF.")) << fate.data();
    }

    // The log must be empty here, because the progress function below answers false, and so
    // cancels, as soon as the log shows that the request has arrived.
    Calls();
    Plan("sign silence");
    EXPECT_EQ(Sign([this](qint64, qint64) { return FileContent(folder.filePath("calls")).isEmpty(); }), "");
    EXPECT_EQ(Sign(), "ok");
    // With the wait cut short, the same silence ends by itself and is reported as a timeout.
    ASSERT_TRUE(SetWorkstationSetting("Plataformas/Espera", "1"));
    Plan("sign silence");
    EXPECT_THAT(Sign(), HasSubstr("não respondeu a tempo"));
}

TEST_F(Signing, AnXmlFileIsSignedAsOne)
{
    const QString file = dataFolder.filePath("fatura.xml");
    SaveWholeFile(file, "<Invoice/>");
    EXPECT_EQ(Outcome(MulticertSignFile(file, TSignedKind::Xml, "XML-1", ask)), "ok");
    EXPECT_EQ(FileContent(file), "<Invoice/><!--signed-->");
}

TEST_F(Signing, NothingGoesToAnUnknownOrOpenAddress)
{
    qunsetenv("SSL_CERT_FILE");
    ask.Expect("não é de confiança", TScriptedAsk::No);
    EXPECT_EQ(Sign(), "");
    // Neither an empty address nor one without encryption is used, and the message points to the
    // file where it is set.
    for (const QString &url : {QString(), QString(address).replace("https", "http")}) {
        SetAddress(url);
        EXPECT_THAT(Sign(), HasSubstr("settings.ini"));
    }
    EXPECT_EQ(Calls(), "");
}

TEST_F(Signing, OneWorkstationSignsAtATime)
{
    auto other = BloquearComunicacao("MulticertLock_1");
    ask.Expect("Operação Multicert já está a ser executada em outro posto.");
    ask.Expect("Voltar a tentar?", TScriptedAsk::No);
    EXPECT_EQ(Sign(), "");
    EXPECT_EQ(Calls(), "");
    // Releases the lock. The last check takes it again, which shows that Sign gave it back when
    // done.
    other.reset();
    EXPECT_EQ(Sign(), "ok");
    EXPECT_NE(BloquearComunicacao("MulticertLock_1"), nullptr);
}

TEST_F(Signing, SecretsAreEncipheredAndGoWithTheKeys)
{
    ASSERT_TRUE(SetAppProp("Saphety_1", {"antigo", "Clara-2019"}));
    ASSERT_TRUE(SetAppPropHuge("MulticertToken_1", "tok-of-everybody", AppPropOwner::Everybody));
    MoveOldPlatformCredentials();
    // Run twice, as a second move must not spoil what the first one moved.
    MoveOldPlatformCredentials();
    EXPECT_EQ(GetPlatformCredentials(Platform::Saphety), (TPlatformAccount{"antigo", "Clara-2019"}));
    EXPECT_EQ(Sign(), "ok");
    // "tok-" finds both the old shared token and the one that the signature above has just stored.
    for (const char *secret : {"Clara-2019", "Assina-2026", "tok-"})
        EXPECT_FALSE(AllSettings().contains(secret)) << secret;
    SetCurrentCompanyId(2);
    EXPECT_EQ(GetPlatformCredentials(Platform::Saphety), TPlatformAccount());
    SetCurrentCompanyId(1);

    SaveEInvoiceSettings({.multicert = true});
    // Replacing the keys clears the platform accounts through this link. The company's choice to
    // use Multicert is no secret and remains, so signing is still offered.
    Links().clearPlatformCredentials = ClearPlatformCredentials;
    ReplaceLostKeys();
    EXPECT_FALSE(AllSettings().contains("Auth_") || AllSettings().contains("Token_"));
    EXPECT_EQ(PdfSigning(), TPdfSigning::Offered);
}

TEST_F(Signing, AnAccountOfOlderDataIsReadWithItsOwnPhrase)
{
    const QString phrase = "frase-de-15-car";
    ASSERT_TRUE(SetAppProp("MulticertAuth_1",
                           {EncryptStr(multicertAccount.user, phrase), EncryptStr(multicertAccount.password, phrase)}));
    // Without its phrase the old account counts as none at all. Once the phrase is in the key
    // folder the same entry works, and the line break at the end of the file is not taken as part
    // of it.
    EXPECT_EQ(Sign(), "Sem dados para acesso a Multicert.");
    SaveWholeFile(KeyFolder() + "/plataformas-antiga", phrase.toLatin1() + '\n');
    EXPECT_EQ(Sign(), "ok");
}
