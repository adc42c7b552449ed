/*
 * Checks the lookup of a company by tax number against a local web server that plays the register,
 * and the building of map links. Each test puts the page to be served in reply and can read the
 * request received from asked. The address of the register is a workstation setting, written by
 * the fixture and changed again by the test of the silent server. Lookups run both directly and
 * from the button on the client card, where the user's answer decides whether the card changes.
 */
#include "masterdata/clients/fichaclientedlg.h"
#include "masterdata/parties/vies.h"
#include "masterdata/weblinks.h"
#include "platform/system/settings.h"
#include "tests/masterdata/cancelprogress.h"
#include "tests/masterdata/parties/partytest.h"
#include "tests/support/webserver.h"

#include <QTemporaryDir>

namespace {

// Both texts go into the JSON as they are, so callers write line breaks as the two characters \n
// in raw strings and leave the parser to turn them into breaks.
QByteArray Registered(const QByteArray &name, const QByteArray &address)
{
    return Page("200 OK",
                R"({"vatNumber":"501442600","valid":true,"name":")" + name + R"(","address":")" + address + "\"}");
}

class Vies : public PartyTest
{
protected:
    Vies()
    {
        // The constructor runs before SetUp, so the company is already loaded with the data folder
        // pointing at the temporary one.
        qputenv("MERCALO_DATA", m_data.path().toUtf8());
        Reach(m_register.Url("/"));
    }
    ~Vies() override { qputenv("MERCALO_DATA", m_usualData); }
    static void Reach(const QUrl &url) { EXPECT_TRUE(SetWorkstationSetting("Enderecos/VIES", url.toString())); }

    QByteArray reply;
    QByteArray asked;

private:
    // Read while the members are initialised, thus before the constructor body changes the
    // variable. The destructor puts this value back.
    QByteArray m_usualData = qgetenv("MERCALO_DATA");
    QTemporaryDir m_data;
    // The reply is read at each request, so a test may change it between lookups. reply and asked
    // are declared before the server and therefore outlive it.
    TWebServer m_register{[this](const QByteArray &request) {
        asked = request;
        return reply;
    }};
};

}  // namespace

TEST_F(Vies, AddressesAreTakenApart)
{
    // The parts are street, locality and postal code. Portugal takes the locality from the middle
    // line, the others from beside the code. Letters such as ř, ě and Ł lose their marks while í
    // and ó stay. An address on a single line goes whole into the street, and "---" gives nothing.
    const struct
    {
        const char *country, *envelope, *parts;
    } cases[] = {
        {"PT", R"(R DA SOFIA 12\nSANTA CRUZ\n3000-389 COIMBRA)", "R DA SOFIA 12|SANTA CRUZ|3000-389"},
        {"FR", R"(ZI NORD\n8 RUE HAUTE\n75009 PARIS)", "ZI NORD, 8 RUE HAUTE|PARIS|75009"},
        {"NL", R"(\nDAM 00001\n1012JS AMSTERDAM\n)", "DAM 00001|AMSTERDAM|1012JS"},
        {"CZ", R"(Na Příkopě 3\n110 00  PRAHA 1)", "Na Príkope 3|PRAHA 1|110 00"},
        {"PL", R"(Główna 7\n90-001 ŁÓDŹ)", "Glówna 7|LÓDZ|90-001"},
        {"IE", "4 MAIN STREET, CORK", "4 MAIN STREET, CORK||"},
        {"ES", "---", "||"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.country);
        reply = Registered("X", c.envelope);
        const TPartyAddress address = vies_CheckVat(c.country, "1").Address;
        EXPECT_EQ(address.street + "|" + address.locality + "|" + address.postalCode, c.parts);
    }
}

TEST_F(Vies, CardChangesOnlyAfterYes)
{
    TFichaClienteDlg card({TCardMode::New});
    card.show();
    Type(card.FNome, "Escrito");
    const auto lookUp = [&](const char *country, const char *number, const QByteArray &answer, const char *said,
                            const char *button = "") {
        SCOPED_TRACE(said);
        // Each lookup first proves that the one before left the name alone.
        EXPECT_EQ(card.FNome->text(), "Escrito");
        reply = answer;
        card.lstNacion->SetKey(Country(country));
        Type(card.FContribuinte, number);
        answers.Expect(said, button);
        Click(card.GetNIFinfo);
    };
    const QByteArray found = Registered("PADARIA CENTRAL LDA", R"(RUA A\nVISEU\n3500-001 VISEU)");
    // The check digit is wrong: the weighted sum of the first eight digits is 122, which leaves 1
    // when divided by 11, and so the last digit has to be 0.
    lookUp("PT", "501442601", found, "\"NIF\" inválido para pesquisar.");
    lookUp("GB", "123", found, "não suportado na pesquisa.");
    // Both numbers so far were turned down before anything was sent.
    EXPECT_EQ(asked, "");
    // Greece is GR in the country list but EL in the register. The prefix typed with the number is
    // taken off before it is sent.
    lookUp("GR", "EL094014201", Page("200 OK", R"({"valid":false})"), "não foi identificado como empresa.");
    EXPECT_TRUE(asked.endsWith(R"({"countryCode":"EL","vatNumber":"094014201"})")) << asked.constData();
    lookUp("HR", "1", Page("200 OK", R"({"actionSucceed":false,"errorWrappers":[{"error":"MS_MAX_CONCURRENT_REQ"}]})"),
           "ocupado");
    // A page that is not JSON ends in the general error, even with status 200.
    lookUp("LV", "1", Page("200 OK", "<html>Manutenção</html>"), "Erro ao efetuar a pesquisa.");
    lookUp("DE", "1", Registered("---", "---"), "não divulga");
    // The answer is no, so the name stays, but the number field has been tidied to its digits.
    lookUp("PT", "pt 501442600", found, "PADARIA CENTRAL LDA", "Não");
    EXPECT_EQ(card.FContribuinte->text(), "501442600");
    lookUp("PT", "501442600", found, "Confirma os dados indicados para o \"NIF\" 501442600:", "Sim");
    EXPECT_EQ(card.FNome->text(), "PADARIA CENTRAL LDA");
    EXPECT_EQ(card.FCPostal->text(), "3500-001");
}

TEST_F(Vies, SilentRegisterTimesOutOrIsCancelled)
{
    // It listens but does not take up the connection, so the client connects and then waits for an
    // answer that does not come.
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    Reach(QUrl("http://127.0.0.1:" + QString::number(silent.serverPort())));
    try {
        vies_CheckVat("PT", "501442600", {}, 1);
        ADD_FAILURE();
    } catch (const ETransferError &error) {
        EXPECT_EQ(error.GetKind(), ETransferError::TimedOut);
    }

    TFichaClienteDlg card({TCardMode::New});
    card.show();
    Type(card.FContribuinte, "501442600");
    // Has to be alive during the click below, which would otherwise wait on the silent server.
    const TCancelProgress cancel;
    answers.Expect("Confirma cancelar operação?", "Sim");
    Click(card.GetNIFinfo);
}

TEST_F(Vies, MapIsWhereTheSettingSaysAndKeepsAddressesWhole)
{
    ASSERT_TRUE(SetWorkstationSetting("Enderecos/Mapa", "https://mapa.example/"));
    ExecSQL("UPDATE EMPRESA SET MORADA = 'Sé', COD_POSTAL = '3000'");
    // Outer spaces go, and &, # and + are escaped. Left bare, they would end the parameter, start
    // a fragment or be read as a space.
    EXPECT_EQ(RouteFromCompanyUrl(" A&B #1+2 ", "10").toEncoded(),
              "https://mapa.example/maps?saddr=S%C3%A9%203000&daddr=A%26B%20%231%2B2%2010&hl=pt-PT");
    // Without a street the company gives no starting point, even though its postal code is still
    // set, so the link becomes a search for the address alone.
    ExecSQL("UPDATE EMPRESA SET MORADA = ' '");
    EXPECT_EQ(RouteFromCompanyUrl("A", "").toEncoded(), "https://mapa.example/maps?q=A&hl=pt-PT");
}
