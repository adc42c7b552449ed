/*
 * Tests the company settings from the bare check of an entry up to the form as a user works it,
 * along with the VAT rates and web links that go with them. The fixture signs in a user and
 * company 1; a test then fills the widgets, clicks the save button and reads the table EMPRESA to
 * see what was stored. A message that a click will bring up is announced to answers beforehand,
 * with the button to press where it matters. Several tests save the same form repeatedly, because
 * what it remembers between saves is part of what they check.
 */
#include "certification/ataccess.h"
#include "certification/keys.h"
#include "frame/company/company.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "masterdata/company/companysettings.h"
#include "masterdata/company/configuracaoempresadlg.h"
#include "masterdata/weblinks.h"
#include "tests/support/screentest.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLineEdit>
#include <QSpinBox>
#include <QTest>

class CompanyTest : public ScreenTest
{
protected:
    CompanyTest()
    {
        // Set before the keys are ensured, so that this call already runs with the temporary
        // folder in place.
        qputenv("MERCALO_DATA", data.path().toUtf8());
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
        EXPECT_EQ(EnsureInstallationKeys(), "");
    }
    // The variable belongs to the process and would outlive the test, pointing to a folder that
    // QTemporaryDir removes.
    ~CompanyTest() override { qunsetenv("MERCALO_DATA"); }

    // Reads the table and not the company held in memory, so a test sees what was really stored.
    static QVariant Value(const char *column) { return GetFldVal("EMPRESA", "ID_EMPRESA = 1", column); }
    static void Save(TConfiguracaoEmpresaDlg &form) { QTest::mouseClick(form.btGuardar, Qt::LeftButton); }

    QTemporaryDir data;
};

TEST_F(CompanyTest, RefusesWhatTheCompanyCannotWorkWith)
{
    const TCompanyEntry good{
        .company = 1, .taxRegion = 1, .name = "Loja", .taxNumber = "PT 500000000", .loadedTaxNumber = "500000000"};
    EXPECT_FALSE(CheckCompany(good));
    // The last two cases switch on the registration of series, which needs a user as well as a
    // password. Each supplies one of them, and the refusal must lead to the field of the other.
    const struct
    {
        const char *control;
        std::function<void(TCompanyEntry &)> change;
    } cases[] = {
        {"EspFiscal", [](TCompanyEntry &e) { e.taxRegion = 0; }},
        {"FCAMBIO", [](TCompanyEntry &e) { e.exchangeRate = 0; }},
        {"FContribuinte", [](TCompanyEntry &e) { e.taxNumber = "500000001"; }},
        {"FNome", [](TCompanyEntry &e) { e.name = "  "; }},
        {"EnvDir_Senha", [](TCompanyEntry &e) { e.taxAuthorityPassword = "7carate"; }},
        {"EnvDir_Senha", [](TCompanyEntry &e) { e.registersSeries = true, e.taxAuthorityUser = 1; }},
        {"EnvDir_SubUtl", [](TCompanyEntry &e) { e.registersSeries = true, e.hasTaxAuthorityPassword = true; }},
    };
    for (const auto &c : cases) {
        TCompanyEntry entry = good;
        c.change(entry);
        const auto refusal = CheckCompany(entry);
        ASSERT_TRUE(refusal) << c.control;
        EXPECT_EQ(refusal->control, c.control);
    }
    // Added after the cases above. Its tax number has a valid check digit, so the entry that
    // borrows it can be refused for the duplicate alone.
    ExecSQL(
        "INSERT INTO EMPRESA (ID_EMPRESA, NOME, CONTRIBUINTE, MASK1, TXT_UNID_MOEDA1, TXT_DEC_MOEDA1, MASKPR, MASK2)"
        " VALUES (2, 'Outra', '501964843', '0', 'E', 'C', '0', '0')");
    TCompanyEntry entry = good;
    entry.taxNumber = "501964843";
    EXPECT_EQ(CheckCompany(entry)->text, "Já existe uma empresa com o \"NIF\" indicado.");
}

TEST_F(CompanyTest, FirstStartNeedsNameNumberAndRegion)
{
    ExecSQL("UPDATE EMPRESA SET NOME = '', CONTRIBUINTE = '', ESP_FISCAL = 0, TAXA_IVA = -1");
    TConfiguracaoEmpresaDlg form(nullptr, true);
    form.show();
    // A widget has the focus only in an active window, so the next check would fail without this
    // wait.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    EXPECT_EQ(QApplication::focusWidget(), form.FNome);
    form.FNome->setText("Padaria Açoriana");
    EXPECT_FALSE(form.FNome->property("missing").toBool());
    // Eight digits without the spaces, one short of a tax number. The ninth, typed below,
    // completes 500000000 and clears the mark.
    QTest::keyClicks(form.FContribuinte, "500 000 00");
    EXPECT_TRUE(form.FContribuinte->property("missing").toBool());
    QTest::keyClicks(form.FContribuinte, "0");
    EXPECT_FALSE(form.FContribuinte->property("missing").toBool()) << "while it is typed";
    // Name and number are in place by now, so the region is what still holds the save back.
    answers.Expect("Indicar \"Espaço Fiscal\"");
    Save(form);
    EXPECT_TRUE(form.isVisible());
    answers.Expect("Sair da aplicação?", "Não");
    form.close();
    EXPECT_TRUE(form.isVisible());

    form.EspFiscal->setCurrentIndex(2);
    Save(form);
    EXPECT_FALSE(form.isVisible());
    EXPECT_EQ(form.result(), mrOk);
    // Loads the company again, so that the checks below see what was stored.
    LoadCompany(1);
    EXPECT_EQ(Company().name, "Padaria Açoriana");
    EXPECT_EQ(Company().taxNumber, "500000000");
    EXPECT_EQ(GetCompanyTaxRegion(), "PT-AC");
    EXPECT_EQ(double(Company().vatRate), 16) << "the normal rate of the region";
}

TEST_F(CompanyTest, PasswordIsWrittenWhenTypedAndNeverShown)
{
    {
        // This form is gone before the next one opens, which leaves the database as the one place
        // to get the password from.
        TConfiguracaoEmpresaDlg form(nullptr, false);
        form.show();
        QTest::keyClicks(form.EnvDir_Senha, "segredo-at");
        Save(form);
    }
    const QString stored = Value("ENVDIR_SENHA").toString();
    EXPECT_FALSE(stored.contains("segredo"));
    EXPECT_EQ(ObterCredenciaisAT().password, "segredo-at");
    // Set outside the form, to show that a save leaves a column of another screen alone.
    ExecSQL("UPDATE EMPRESA SET VREF_RECIBO = 'S'");

    TConfiguracaoEmpresaDlg form(nullptr, false);
    form.show();
    // The field stays empty although a password is stored. Saving it empty therefore means no
    // change, and removing the password takes a button of its own.
    EXPECT_EQ(form.EnvDir_Senha->text(), "");
    Save(form);
    EXPECT_EQ(Value("ENVDIR_SENHA").toString(), stored);
    EXPECT_EQ(Value("VREF_RECIBO").toString(), "S") << "belongs to the print parameters";
}

TEST_F(CompanyTest, ThePasswordForTheTaxAuthorityCanBeRemoved)
{
    ExecSQL("UPDATE EMPRESA SET ENVDIR_SENHA = :SENHA", {{"SENHA", EncipherATPassword("segredo-at")}});
    TConfiguracaoEmpresaDlg form(nullptr, false);
    form.show();
    // The click only marks the password for removal. It is still stored after the refused save
    // below and disappears with the save that succeeds, without a second click.
    QTest::mouseClick(form.btSemSenha, Qt::LeftButton);
    form.EnvDir_SubUtl->setValue(1);
    form.chkSeries->setChecked(true);
    answers.Expect("É necessário definir NIF, Utilizador e Senha");
    Save(form);
    EXPECT_NE(Value("ENVDIR_SENHA").toString(), "") << "series are registered with it";
    form.chkSeries->setChecked(false);
    Save(form);
    EXPECT_EQ(Value("ENVDIR_SENHA").toString(), "");

    TConfiguracaoEmpresaDlg next(nullptr, false);
    // With no password stored there is nothing to remove.
    EXPECT_FALSE(next.btSemSenha->isEnabled());
}

TEST_F(CompanyTest, GoodsLeaveFromTheNewAddressOfACompanyThatMoves)
{
    const QString question = "A \"2ª Morada\", de onde a mercadoria sai, ainda é a antiga. Mudá-la também?";
    // Opens a new form each time, so it starts from the addresses the previous call stored, and
    // returns the second address as it then stands in the table. A form still visible after the
    // save was stopped by the question; it must have led the user to the second address, and is
    // then cancelled.
    const auto save = [](const char *street, const char *second = nullptr) {
        TConfiguracaoEmpresaDlg form(nullptr, false);
        form.show();
        form.FMorada->setText(street);
        if (second)
            form.FMorada2->setText(second);
        Save(form);
        if (form.isVisible()) {
            EXPECT_EQ(form.focusWidget(), form.FMorada2);
            form.CloseWith(mrCancel);
        }
        return Value("MORADA2").toString().toStdString();
    };
    // The second address takes over the first without a question. From here on both are the same,
    // which is what makes the next move ask.
    EXPECT_EQ(save("Rua da Moagem, 5"), "Rua da Moagem, 5");
    answers.Expect(question, "Cancelar");
    EXPECT_EQ(save("Largo da Feira, 1"), "Rua da Moagem, 5");
    // Cancelling stores neither address, not even the new first one.
    EXPECT_EQ(Value("MORADA"), "Rua da Moagem, 5");
    answers.Expect(question);
    EXPECT_EQ(save("Largo da Feira, 1"), "Largo da Feira, 1");
    // With No the first address moves to Praça Velha and the second stays at Largo da Feira. They
    // now differ, so the move to Praça Nova asks nothing. Emptying the second address makes it
    // follow the first again.
    answers.Expect(question, "Não");
    EXPECT_EQ(save("Praça Velha, 9"), "Largo da Feira, 1");
    EXPECT_EQ(save("Praça Nova, 10"), "Largo da Feira, 1") << "by now it is one of its own";
    EXPECT_EQ(save("Praça Nova, 11", ""), "Praça Nova, 11");
}

TEST_F(CompanyTest, SecondCurrencyPricesFollowTheRate)
{
    ExecSQL("INSERT INTO PRECARIO (ID_EMPRESA, PRECO_DESCRICAO) VALUES (1, 'Balcão')");
    ExecSQL(
        "INSERT INTO ARTIGOS (ID_EMPRESA, CODIGO_ARTIGO, REFERENCIA, DESCRICAO, DESCRICAO_ABREVIADA) VALUES (1, 900, 'P', 'Prego', 'Prego')");
    // No row is inserted into PRECARIOS here; the test relies on rows being there once the price
    // list and the article exist. The 9 is not a product of price and rate, so it shows whether a
    // save recalculated.
    ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 1.005, PRECO_MOEDA2 = 9");
    TConfiguracaoEmpresaDlg form(nullptr, false);
    form.show();
    Save(form);
    EXPECT_EQ(ReadValue("SELECT MAX(PRECO_MOEDA2) FROM PRECARIOS").toDouble(), 9) << "the rate has not changed";

    TConfiguracaoEmpresaDlg changed(nullptr, false);
    changed.show();
    changed.chk2Moeda->setChecked(true);
    EXPECT_TRUE(changed.FMask2->isEnabled());
    // Emptied first, so that the typed rate does not mix with the digits already there.
    changed.FCAMBIO->clear();
    QTest::keyClicks(changed.FCAMBIO, "1.5");
    Save(changed);
    // 1.005 times 1.5 is 1.5075, stored with two decimals.
    EXPECT_DOUBLE_EQ(ReadValue("SELECT MAX(PRECO_MOEDA2) FROM PRECARIOS").toDouble(), 1.51) << "1.5075";

    changed.show();
    changed.FCAMBIO->SetValue(3);
    changed.FMaskPr->lstDecimais->setCurrentIndex(4);
    // The 0 is a digit placeholder in a mask, so it must not get into the symbol: the stored mask
    // ends in US$ alone.
    QTest::keyClicks(changed.FMask2->edSimbolo, "US$0");
    Save(changed);
    EXPECT_EQ(*TDatabase::Main().Row("SELECT MASKPR, MASK2 FROM EMPRESA"),
              (QVariantList{"#,##0.0000", "#,##0.00 US$"}));
    // 1.005 has no exact binary form, and three times it comes out slightly below 3.015. Plain
    // rounding of that product would give 3.01.
    EXPECT_DOUBLE_EQ(ReadValue("SELECT MAX(PRECO_MOEDA2) FROM PRECARIOS").toDouble(), 3.02)
        << "3.015 as a person rounds it";

    // Four times this price exceeds what a double can hold, so the save fails while the prices are
    // being worked out. The rate must then remain 3, as rate and prices are stored together or not
    // at all.
    ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 1E308");
    changed.show();
    changed.FCAMBIO->SetValue(4);
    answers.Expect("Erro ao guardar a empresa.");
    Save(changed);
    EXPECT_EQ(Value("TAXA_CAMBIO").toDouble(), 3);
    ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 2");
    // The same form is saved again without touching the rate. Had the failed save made it take 4
    // for the stored rate, the prices would not become 2 times 4.
    Save(changed);
    EXPECT_EQ(Value("TAXA_CAMBIO").toDouble(), 4) << "what a failure has undone is written the next time";
    EXPECT_EQ(ReadValue("SELECT MAX(PRECO_MOEDA2) FROM PRECARIOS").toDouble(), 8);

    // Fails at the very end, when the statements themselves have succeeded. The form may take the
    // new rate as stored only after the commit.
    TTransaction::atCommit = [] { throw EDatabaseError(EDatabaseError::Other, "No commit"); };
    changed.show();
    changed.FCAMBIO->SetValue(5);
    answers.Expect("Erro ao guardar a empresa.");
    Save(changed);
    // The hook is static, so it would also break the next save and later tests if it stayed.
    TTransaction::atCommit = {};
    Save(changed);
    EXPECT_EQ(Value("TAXA_CAMBIO").toDouble(), 5) << "also when only the commit failed";
}

TEST_F(CompanyTest, WhatDocumentsFixStaysAsItWas)
{
    ExecSQL(
        "INSERT INTO DOC_CAB_CLI (ID_EMPRESA, CODIGO_TIPO, NUMERO, DATA_EMISSAO, DCC_SRS_ID) VALUES (1, 1, 2601000001, '01/05/2026', 1)");
    // Documents exist but the second currency has no name yet, so its fields must still be open
    // for a first entry.
    TConfiguracaoEmpresaDlg unnamed(nullptr, false);
    unnamed.show();
    unnamed.chk2Moeda->setChecked(true);
    for (const QWidget *open :
         std::initializer_list<QWidget *>{unnamed.FMask2, unnamed.TUnidSMoeda, unnamed.TDecSMoeda})
        EXPECT_TRUE(open->isEnabled()) << open->objectName().toStdString();

    ExecSQL("UPDATE EMPRESA SET MASK2 = '#,##0.00 $', TXT_UNID_MOEDA2 = 'Dólares'");
    TConfiguracaoEmpresaDlg form(nullptr, false);
    form.show();
    // Switched on so that the fields of the second currency are closed because of the documents
    // and not because the currency is off.
    form.chk2Moeda->setChecked(true);
    for (const QWidget *fixed : std::initializer_list<QWidget *>{form.FContribuinte, form.chkIvaInc, form.FMask1,
                                                                 form.FMask2, form.TUnidSMoeda})
        EXPECT_FALSE(fixed->isEnabled()) << fixed->objectName().toStdString();
}

TEST_F(CompanyTest, ASaveNamesWhatItsChangesDoNotReach)
{
    // Three of these count in the message: 901 to 903. Number 904 is inactive and 905 belongs to
    // another company.
    for (const auto &[number, company, rate, active] :
         {std::tuple{901, 1, 10, "S"}, {902, 1, 10, "S"}, {903, 1, 10, "S"}, {904, 1, 10, "N"}, {905, 2, 10, "S"}})
        ExecSQL(
            "INSERT INTO ARTIGOS (ID_EMPRESA, CODIGO_ARTIGO, REFERENCIA, DESCRICAO, DESCRICAO_ABREVIADA, ART_IVA_ID, ACTIVO)"
            " VALUES (:EMPRESA, :NUMERO, :NUMERO, 'Prego', 'Prego', :TAXA, :ATIVO)",
            {{"EMPRESA", company}, {"NUMERO", number}, {"TAXA", rate}, {"ATIVO", active}});
    const int year = ServerNow().date().year();
    const QString series =
        "as faturas continuam no regime normal, e a série escolhe-se em cada uma. As séries criam-se em \"Diversos\\Configurações diversas\\Séries de faturação\".";
    const QString articles =
        "A \"Taxa de IVA (por omissão)\" é só a dos artigos novos. Artigos ativos que mantêm a anterior: 3";
    // The values joined and oldRate are written to the company before the form opens, while joins
    // and newRate are chosen in it. An empty told means that the save has nothing to say. The
    // series counts only if it is active and has a registration recent enough: one of two years
    // ago brings the same message as an inactive one.
    const struct
    {
        const char *name;
        bool joined, joins;
        int oldRate, newRate;
        const char *seriesState;
        int seriesYear;
        QString told;
    } cases[] = {
        {"nothing changes", true, true, 10, 10, "N", year, {}},
        {"leaves cash VAT", true, false, 10, 10, "N", year, {}},
        {"joins it with a series", false, true, 10, 10, "S", year, {}},
        {"with an inactive one", false, true, 10, 10, "N", year, series},
        {"with one that was registered long ago", false, true, 10, 10, "S", year - 2, series},
        {"another default rate", false, false, 10, 3, "N", year, articles},
        {"than that of no article", false, false, 2, 10, "N", year, {}},
        {"both", false, true, 10, 3, "N", year, series + "\r\r" + articles},
        {"out of the small businesses' exemption", false, false, 13, 3, "N", year,
         "Se a empresa deixou o regime de isenção, elimine a taxa dele em \"Tabelas\\Artigos\\Taxas de I.V.A.\", quando"
         " nenhum artigo a tiver. Até lá, as avenças e os documentos duplicados continuam sem IVA, sem aviso."},
    };
    const int id =
        ReadValue("INSERT INTO DOC_SERIES (SRS_ID_EMPRESA, SRS_CODIGO, SRS_TIPO) VALUES (1, '50', 2) RETURNING SRS_ID")
            .toInt();
    ExecSQL(
        "INSERT INTO SERIES_VAL (SRSV_SRS_ID, SRSV_CODIGO_TIPO, SRSV_ANO, SRSV_CODIGO) VALUES (:SERIE, 1, 2026, 'AAJFF8VTT7')",
        {{"SERIE", id}});
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = :ATIVA WHERE SRS_ID = :SERIE",
                {{"ATIVA", c.seriesState}, {"SERIE", id}});
        // The table holds just the row inserted above, whose year is replaced for each case.
        ExecSQL("UPDATE SERIES_VAL SET SRSV_ANO = :ANO", {{"ANO", c.seriesYear}});
        ExecSQL("UPDATE EMPRESA SET REGESPIVA = :ADERIU, TAXA_IVA = :TAXA WHERE ID_EMPRESA = 1",
                {{"ADERIU", c.joined ? "S" : "N"}, {"TAXA", c.oldRate}});
        TConfiguracaoEmpresaDlg form(nullptr, false);
        form.show();
        form.chkRegEspIVA->setChecked(c.joins);
        // Looks the rate up by its id, since its position in the list depends on which rates
        // exist.
        form.lstIvas->setCurrentIndex(form.lstIvas->findData(c.newRate));
        if (!c.told.isEmpty())
            answers.Expect(c.told);
        Save(form);
        // The messages inform and do not hold up the save.
        EXPECT_EQ(form.result(), mrOk);
    }
}

TEST_F(CompanyTest, VatRatesAreMadeOnce)
{
    CreateDefaultVatRates(2, 2);
    // One sum covers the three rates: 4, 12 and 22 make 38.
    EXPECT_EQ(ReadValue("SELECT SUM(IVA_TAX) FROM IVAS WHERE ID_EMPRESA = 2 AND IVA_REGION = 'PT-MA'").toDouble(),
              4 + 12 + 22);
    CreateDefaultVatRates(2, 1);
    EXPECT_EQ(GetCountVal("IVAS", "*", "ID_EMPRESA = 2").toInt(), 3) << "a company with rates keeps them";

    // The cases build on each other and on the three default rates, so their order matters. A code
    // already in use gets the next number: 7 becomes INT2 and 13 then INT3. Two zero rates with
    // different exemptions are different rates, hence ISE and ISE2.
    const struct
    {
        double rate;
        const char *exemption;
        const char *code;
    } cases[] = {{0, "M07", "ISE"}, {0, "M16", "ISE2"}, {6.5, "", "RED2"},
                 {7, "", "INT2"},   {13, "", "INT3"},   {13.5, "", "NOR2"}};
    for (const auto &c : cases) {
        const int id = GetOrCreateVatRate(2, c.exemption, c.rate);
        EXPECT_EQ(GetFldVal("IVAS", "IVA_ID = " + QString::number(id), "IVA_CODE").toString(), c.code);
        // Asking again must find the rate just made and not add another.
        EXPECT_EQ(GetOrCreateVatRate(2, c.exemption, c.rate), id);
    }
    // Without a company, or with a negative rate, the answer is 0 in place of an id.
    EXPECT_EQ(GetOrCreateVatRate(0, "", 23), 0);
    EXPECT_EQ(GetOrCreateVatRate(2, "", -1), 0);

    // The same 4 percent is asked for in two regions. The second call gets a new code, so a rate
    // is looked up within its region and not by its percentage alone.
    for (const auto &[region, code] : {std::pair{2, "RED2"}, {3, "RED3"}}) {
        ExecSQL("UPDATE EMPRESA SET ESP_FISCAL = :ESPACO WHERE ID_EMPRESA = 1", {{"ESPACO", region}});
        const int id = GetOrCreateVatRate(1, "", 4);
        EXPECT_EQ(GetFldVal("IVAS", "IVA_ID = " + QString::number(id), "IVA_CODE").toString(), code);
    }
}

TEST(WebLinks, LeadToPagesAndPlaces)
{
    EXPECT_EQ(WebPageUrl("loja.pt/novo").toString(), "http://loja.pt/novo");
    // The address inside the query must not pass for a scheme of the link itself, which has none
    // and still leads to loja.pt.
    EXPECT_EQ(WebPageUrl("loja.pt/?de=https://a.pt").host(), "loja.pt");
    EXPECT_EQ(WebPageUrl("https://loja.pt").toString(), "https://loja.pt");
    // Links that do not lead to a web page come back as an invalid URL, as does an empty one.
    for (const char *refused : {"", "file:///etc/passwd", "javascript:alert(1)", "ftp://loja.pt"})
        EXPECT_FALSE(WebPageUrl(refused).isValid()) << refused;
    // The ampersand has to be encoded as %26, otherwise it would end the search text after "Rua
    // A". The º becomes its two UTF-8 bytes, C2 and BA.
    EXPECT_TRUE(
        MapSearchUrl("Rua A & B, n.º 1").toEncoded().contains("q=Rua%20A%20%26%20B%2C%20n.%C2%BA%201&hl=pt-PT"));
}
