/*
 * Tests the support protocol from the bottom up: the cipher, the codings, the server's address,
 * and then whole sessions with a TStandIn server. The session tests make the same call through
 * AskLimit(), and FailureOf() turns the error it throws into text to compare. One of them follows
 * a session to its end, the other goes through the ways in which a server can fail.
 */
#include "support/protocol/serpent.h"
#include "support/protocol/zorcom.h"
#include "support/protocol/zorcomaux.h"
#include "tests/support/tls.h"
#include "tests/support_channel/standin.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

// Work that succeeds gives a text of its own, so a missing error shows up in the comparison.
// Exceptions of other types pass through and fail the test.
static std::string FailureOf(const std::function<void()> &work)
{
    try {
        work();
        return "no failure";
    } catch (const ETransferError &error) {
        return error.Text().toStdString();
    }
}

// The accents and the euro sign lie outside ASCII, so each call also takes such text through the
// coding.
static TMethodAnswer AskLimit(Tzorcom &connection)
{
    return connection.CallMethod({{"SUP_COD_CLIENTE", "Ação €"}}, "SERVICO_ONLINE", "PREPEDIDO");
}

// Of the NESSIE project: set 1, vector 0 and set 2, vector 0.
TEST(Serpent, GivesItsPublishedVectors)
{
    const QByteArray zeros(32, '\0');
    // 33 bytes, of which the first alone is not zero. Cut to 16, 24 and 32 bytes it gives keys of
    // 128, 192 and 256 bits with a single bit set.
    const QByteArray first = '\x80' + zeros;
    const struct
    {
        QByteArray key, plain;
        const char *secret;
    } cases[] = {
        {first.left(16), zeros.left(16), "264e5481eff42a4606abda06c0bfda3d"},
        {first.left(24), zeros.left(16), "9e274ead9b737bb21efcfca548602689"},
        {first.left(32), zeros.left(16), "a223aa1288463c0e2be38ebd825616c0"},
        {zeros.left(16), first.left(16), "a3b35de7c358ddd82644678c64b8bcbb"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(SerpentEncryptBlock(c.key, c.plain).toHex().toStdString(), c.secret);
}

TEST(Codings, ForgiveWhatTheServerMayAdd)
{
    EXPECT_EQ(Base64DecodeString(" YW\r\nJj"), "abc");
    // The last group has two characters instead of four and no padding: it is dropped, and the
    // whole group before it still counts.
    EXPECT_EQ(Base64DecodeString("YWJjZG"), "abc");
    // Values go in as Base64: "1" becomes "MQ==".
    EXPECT_EQ(BuildJson({{"A", "1"}, {"B", "2"}}, {}), (QJsonObject{{"A", "MQ=="}, {"B", "Mg=="}, {"Fields", "QTtC"}}));
    EXPECT_EQ(GetMultipartText("--x\r\nname=\"json\"\r\n\r\nabc\r\n--x--\r\n", "json"), "");
    // A file that does not exist does not spoil the request, and the text part comes back as it
    // was sent, still in Base64.
    EXPECT_EQ(GetMultipartText(BuildMultipartRequest("abc", "/no/such/file"), "json"), "YWJj");
}

TEST(ServerAddress, IsSecureUnlessItSaysOtherwise)
{
    // Without a scheme the address gets https; http stays where it is written out. Port and host
    // are kept, while path, query and surrounding blanks go. Other schemes and an empty setting
    // give an empty address.
    const std::pair<const char *, const char *> cases[] = {{"apoio.pt/cgi/zorcom", "https://apoio.pt"},
                                                           {" https://apoio.pt:8443/a?b ", "https://apoio.pt:8443"},
                                                           {"http://apoio.pt", "http://apoio.pt"},
                                                           {"file:///etc/passwd", ""},
                                                           {"", ""}};
    for (const auto &[setting, base] : cases)
        EXPECT_EQ(GetUrlBase(ServerAddress(setting)).toString().toStdString(), base);
}

TEST(Connection, KeepsOneSessionWithAServerThatItTrusts)
{
    const QTemporaryDir folder;
    TTestCertificate certificate;
    const TStandIn server(folder.path(), {certificate.CertificateFile(), certificate.KeyFile()});
    {
        // The inner block ends the connection before the calls are compared, as DELKEYS is sent
        // when it goes.
        Tzorcom connection(server.address);
        // Fails on the certificate before any call reaches the server: GENKEYS stands just once in
        // the list at the end. The same connection then works after Trust().
        EXPECT_THAT(FailureOf([&] { AskLimit(connection); }), HasSubstr("certificado"));
        certificate.Trust();
        EXPECT_EQ(AskLimit(connection).records["SUP_ANNEXES_MAXSIZE"], "40");

        const auto rows = connection.SelectDataSet("LOJAS", "*", "NOME <> 'São'", "N");
        // The name is made of the four arguments, joined by "|".
        EXPECT_EQ(rows->DataSetName, "LOJAS|*|NOME <> 'São'|N");
        EXPECT_EQ(rows->Value("NOME"), "Faro");
        EXPECT_TRUE(rows->Value("FOTO").isNull());
        rows->Next();
        EXPECT_EQ(rows->Value("NOME"), "Évora");
        EXPECT_EQ(rows->Value("VALOR"), 12.5);
        EXPECT_EQ(rows->Value("DIA").toDate(), QDate(2024, 2, 1));
        // The length is given because the content begins with a zero byte, where a plain literal
        // would end.
        EXPECT_EQ(rows->Value("FOTO"), QByteArray("\0\1", 2));
    }
    // Two calls share one pair of GENKEYS and DELKEYS: the session is kept between them.
    EXPECT_EQ(server.Calls(), "GENKEYS PREPEDIDO SELECT DELKEYS");
}

TEST(Connection, SaysWhatIsWrongWithTheServer)
{
    const QTemporaryDir folder;
    TStandIn server(folder.path());
    // Each fault must lead to a message of its own, so that a user can tell a refusal from damage,
    // excess, a timeout or maintenance. The case that waits for the timeout has 8 seconds instead
    // of 30, to keep the test short.
    const struct
    {
        QStringList command;
        const char *said;
        int timeoutSeconds = 30;
    } cases[] = {
        {{"fault", "GENKEYS", "error"}, "Recusado."},
        {{"fault", "PREPEDIDO", "rubbish"}, "Json não atribuído."},
        {{"fault", "PREPEDIDO", "damaged"}, "danificados"},
        {{"fault", "PREPEDIDO", "bomb"}, "demasiado grandes"},
        {{"fault", "PREPEDIDO", "endless"}, "demasiado grande"},
        {{"fault", "PREPEDIDO", "hangup"}, "Não foi possível comunicar"},
        {{"fault", "PREPEDIDO", "500"}, "erro 500"},
        {{"fault", "PREPEDIDO", "drip"}, "não respondeu a tempo", 8},
        {{"set", "phrase", ""}, "sessão segura"},
        {{"set", "probe", "ONLINE\n"}, "em manutenção"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.command.join(' ').toStdString());
        server.Do(c.command);
        // A new connection for each case: one that already had its session would not send GENKEYS
        // again, where the first fault lies.
        Tzorcom connection(server.address, {}, c.timeoutSeconds);
        EXPECT_THAT(FailureOf([&] { AskLimit(connection); }), HasSubstr(c.said));
    }
    // With the server gone the connection itself fails, which has another text than a server that
    // hangs up in the middle of a call.
    server.Stop();
    Tzorcom connection(server.address);
    EXPECT_THAT(FailureOf([&] { AskLimit(connection); }), HasSubstr("Sem ligação"));
}
