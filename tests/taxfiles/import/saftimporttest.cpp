/*
 * Imports SAF-T files, the Portuguese tax audit XML, into the company, client and article tables
 * and compares the rows that result. Customer, Product and AuditFile build the XML, Import saves
 * and reads it, and Texts and Masters turn rows into strings that can be compared. A rule runs
 * through most tests: importing the same file again must add nothing, even where values were cut,
 * lost letters or were changed since. Bad files have to end in EXmlError with the tables
 * untouched. The last tests go through the wizard and read its counts and advice.
 */
#include "platform/text/text1252.h"
#include "taxfiles/import/importsaf_tptdlg.h"
#include "taxfiles/saft/saftfile.h"
#include "taxfiles/xmlrecords.h"
#include "tests/sales/business.h"
#include "tests/taxfiles/mangle.h"

// Values go into the XML as they are, so a test has to write an ampersand as &amp; itself. rest
// takes further elements, such as addresses.
static QString Customer(const QString &taxNumber, const QString &name, const QString &rest = {})
{
    return "<Customer><CustomerTaxID>" + taxNumber + "</CustomerTaxID><CompanyName>" + name + "</CompanyName>" + rest
           + "</Customer>";
}

// The parameters are not in the order of the placeholders: the group fills %2 and the description
// %3. One arg call fills them together, so a percent sign in a value is not taken for a
// placeholder.
static QString Product(const QString &type, const QString &description, const QString &barcode = "X",
                       const QString &group = {}, const QString &code = "X")
{
    return QString(
               "<Product><ProductType>%1</ProductType><ProductCode>%5</ProductCode><ProductGroup>%2</ProductGroup>"
               "<ProductDescription>%3</ProductDescription><ProductNumberCode>%4</ProductNumberCode></Product>")
        .arg(type, group, description, barcode, code);
}

// The default tax number is not the test company's, so the company's data in such a file is
// refused unless the test clears that number or passes the company's own. The version goes into
// its element alone; the namespace stays the same.
static QString AuditFile(const QString &masters, const QString &taxNumber = "502011475",
                         const QString &version = "1.04_01")
{
    return "<AuditFile xmlns='urn:OECD:StandardAuditFile-Tax:PT_1.04_01'><Header><AuditFileVersion>" + version
           + "</AuditFileVersion><TaxRegistrationNumber>" + taxNumber
           + "</TaxRegistrationNumber><CompanyName>Outra, Lda.</CompanyName></Header><MasterFiles>" + masters
           + "</MasterFiles></AuditFile>";
}

class SaftImportTest : public BusinessTest
{
protected:
    // Each call overwrites the same file, so an earlier path leads to the newest content. The file
    // is closed on return, before the caller opens it.
    QString Saved(const QByteArray &content) const
    {
        QFile file(dataFolder.filePath("saft.xml"));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return file.fileName();
    }
    TSaftImported Import(const QString &xml) const { return ImportSaftFile(Saved(xml.toUtf8()), everything); }

    // Reads just the first column, which is why the queries join their fields into one.
    static QStringList Texts(const QString &sql)
    {
        QStringList texts;
        for (const TRow &row : ReadRows(sql))
            texts << row.At(0).toString();
        return texts;
    }
    // A snapshot for comparing before and after. Client numbers and article codes set the order
    // but are not in the text, so rows that come back under other numbers still compare as equal.
    static QStringList Masters()
    {
        return Texts(
                   "SELECT CONTRIBUINTE || NOME || MORADA || LOCALIDADE || CODIGO_POSTAL || ID_NACION FROM CLIENTES ORDER BY NUMERO")
               + Texts("SELECT DESCRICAO || TIPO_ARTIGO || REFERENCIA_COD_BARRAS FROM ARTIGOS ORDER BY CODIGO_ARTIGO")
               + Texts("SELECT CONTRIBUINTE || NOME || MORADA FROM EMPRESA WHERE ID_EMPRESA = 1");
    }

    // firstClient and firstArticle are where the search for a free number begins. Client 2 is
    // taken in the test data, so imported clients start at 3.
    const TSaftImport everything{
        .company = true, .clients = true, .articles = true, .firstClient = 2, .firstArticle = 100, .vatRate = Normal};
};

TEST_F(SaftImportTest, ReadsBackOurOwnFile)
{
    AddClient("Peña & Hijos – 5 € <ç>", "502011475");
    SetCompany({{"MORADA", "Praça do Comércio, 1"}});
    const QString file = dataFolder.filePath("own.xml");
    ASSERT_TRUE(WriteSaftFile({TSaftMode::Full, MonthPeriod(2026, 3), ServerNow()}, file));
    const QStringList before = Masters();
    ExecSQL("DELETE FROM CLIENTES");
    ExecSQL("DELETE FROM ARTIGOS");
    // The tax number is emptied too, because the company's data is not taken from a file with a
    // number other than its own.
    SetCompany({{"NOME", ""}, {"MORADA", ""}, {"CONTRIBUINTE", ""}});

    EXPECT_EQ(ImportSaftFile(file, everything).companyRefusal, "");
    EXPECT_EQ(Masters(), before);
    // The second import finds what the first has brought and adds nothing.
    const TSaftImported again = ImportSaftFile(file, everything);
    EXPECT_EQ(again.clients + again.articles, 0);
}

TEST_F(SaftImportTest, TakesEachClientOnceAndFitsWhatIsTooLong)
{
    const QString address =
        "<BillingAddress><City>Vigo</City><PostalCode>Desconhecido</PostalCode><Country>ES</Country></BillingAddress>";
    // Two of these count as new. The bakery is already there in other letter case, B1 comes twice,
    // one has no tax number, and the final consumer and "Desconhecido" stand for nobody in
    // particular. What remains is "Łódź" and the name of 300 letters, the single value that is
    // cut.
    const QString xml =
        AuditFile(Customer("501964843", "PADARIA CENTRAL") + Customer("B1", "Łódź", address) + Customer("B1", "Łódź")
                  + "<Customer><CompanyName>Sem número</CompanyName></Customer>"
                  + Customer("999999990", "CONSUMIDOR FINAL") + Customer("245678905", "Consumidor final")
                  + Customer("999999990", "Desconhecido") + Customer("1", QString(300, 'a')));
    const TSaftImported done = Import(xml);
    EXPECT_EQ(done.clients, 2);
    EXPECT_EQ(done.cutValues, 1);
    EXPECT_EQ(
        Texts("SELECT NUMERO || ' ' || LEFT(NOME, 4) || ' ' || LOCAL_ENT || CPOSTAL_ENT || ' ' || NAC_ABREV"
              " FROM CLIENTES C JOIN LIVRO_NACION N ON N.ID_NACION = C.ID_NACION WHERE NUMERO > 2 ORDER BY NUMERO"),
        QStringList({"3 Lódz Vigo ES", "4 aaaa  PT"}));
    // The name that was cut has to be recognised although the file still brings it whole.
    EXPECT_EQ(Import(xml).clients, 0);
}

TEST_F(SaftImportTest, NamesTheRecordsThatLoseLetters)
{
    const QString athens = "<BillingAddress><City>Αθήνα</City></BillingAddress>";
    const QString xml = AuditFile(Customer("1", "Țăndărică &amp;\n\t  Søn") + Customer("2", "Ana Ελένη", athens)
                                  + Product("P", "Cafea măcinată\t250 g") + Product("P", "Водка", "Y", "Ρακί"));
    const TSaftImported done = Import(xml);
    // Letters outside the Western European character set lose their accent where they have a plain
    // form, as in "Tandarica". Where there is none, each becomes "?", and just those records are
    // named, with the original values, so that someone can type them again.
    EXPECT_EQ(done.foreignRecords, QStringList({"Cliente 4: Ana Ελένη; Αθήνα", "Artigo 101: Водка; Ρακί"}));
    // "Ana " is followed by ten question marks: five for the rest of the name and five for the
    // city, which the query joins to it.
    EXPECT_EQ(Texts("SELECT NOME || MORADA || LOCALIDADE FROM CLIENTES WHERE NUMERO > 2 ORDER BY NUMERO"),
              QStringList({"Tandarica & Søn", "Ana ??????????"}));
    EXPECT_EQ(Texts("SELECT DESCRICAO FROM ARTIGOS WHERE CODIGO_ARTIGO >= 100 ORDER BY CODIGO_ARTIGO"),
              QStringList({"Cafea macinata 250 g", "?????"}));

    // As an earlier version has taken them in.
    UpdateRow("CLIENTES", {{"NUMERO", 3}}, {{"NOME", "??nd?ric? &\n\t  Søn"}});
    UpdateRow("ARTIGOS", {{"CODIGO_ARTIGO", 100}}, {{"DESCRICAO", "Cafea m?cinat?\t250 g"}});
    const TSaftImported again = Import(xml);
    // The rows now hold "?" where an accent could have been dropped, and the line break and tab as
    // they came. They must still be recognised as the same records.
    EXPECT_EQ(again.clients + again.articles, 0);
    EXPECT_TRUE(again.foreignRecords.isEmpty());
}

TEST_F(SaftImportTest, RecordsThatOnlyLostLettersMakeAlikeStayTwo)
{
    const QString xml = AuditFile(Customer("1", "Ελένη") + Customer("1", "Μαρία") + Customer("1", "Ελένη")
                                  + Product("P", "T-shirt 红") + Product("P", "T-shirt 蓝"));
    const TSaftImported done = Import(xml);
    EXPECT_EQ(done.clients, 2);
    EXPECT_EQ(done.articles, 2);
    EXPECT_EQ(done.foreignRecords.size(), 4);
    // Now two rows look alike in the table, and still both records of the file have to find
    // theirs.
    const TSaftImported again = Import(xml);
    EXPECT_EQ(again.clients + again.articles, 0);
}

TEST_F(SaftImportTest, MixesNoDeliveryAddresses)
{
    Import(AuditFile(
        Customer("1", "Ana",
                 "<ShipToAddress><City>Faro</City></ShipToAddress>"
                 "<ShipToAddress><AddressDetail>Rua do Norte</AddressDetail><City>Braga</City></ShipToAddress>"
                 "<Fax>123</Fax>")));
    // The first address has no street. It stays empty and is not filled from the second one, and
    // the fax number that follows is still read.
    EXPECT_EQ(Texts("SELECT MORADA_ENT || LOCAL_ENT || FAX FROM CLIENTES WHERE NOME = 'Ana'"), QStringList("Faro123"));
}

TEST_F(SaftImportTest, GoodsLeaveFromAndGoToTheFirstAddressWhereNoOtherIsKnown)
{
    const auto place = [](const char *element, const char *street, const char *city, const char *postalCode) {
        return QString(
                   "<%1><AddressDetail>%2</AddressDetail><City>%3</City><PostalCode>%4</PostalCode>"
                   "<Country>%5</Country></%1>")
            .arg(element, street, city, postalCode, QString(city) == "Vigo" ? "ES" : "PT");
    };
    const struct
    {
        const char *name;
        QString ship;
        const char *delivery;
    } cases[] = {
        {"no place of unloading", "", "Rua Velha, 7|Vigo|36201|ES"},
        {"an unknown one", place("ShipToAddress", "Desconhecido", "Desconhecido", "0000-000"),
         "Rua Velha, 7|Vigo|36201|ES"},
        {"only the same city", place("ShipToAddress", "Desconhecido", "Vigo", "0000-000"),
         "Rua Velha, 7|Vigo|36201|ES"},
        {"another city", place("ShipToAddress", "Desconhecido", "Tomar", "0000-000"), "|Tomar||PT"},
        {"another street", place("ShipToAddress", "Cais 4", "Vigo", "0000-000"), "Cais 4|Vigo||ES"},
    };
    QString customers;
    for (const auto &c : cases)
        customers += Customer("ES1", c.name, place("BillingAddress", "Rua Velha, 7", "Vigo", "36201") + c.ship);
    QString file = AuditFile(customers);
    // The customers have a CompanyName as well, but just the header's is followed directly by
    // </Header>.
    file.replace("</CompanyName></Header>",
                 "</CompanyName>" + place("CompanyAddress", "Largo da Feira, 2", "Tomar", "0000-000") + "</Header>");
    // Without a tax number of its own the company accepts the file's data, and the empty loading
    // address leaves room for the one in the file.
    SetCompany({{"CONTRIBUINTE", ""}, {"COD_POSTAL", ""}, {"MORADA2", ""}, {"LOCALIDADE2", ""}});
    Import(file);
    for (const auto &c : cases)
        EXPECT_EQ(Texts("SELECT MORADA_ENT || '|' || LOCAL_ENT || '|' || CPOSTAL_ENT || '|' || NAC_ABREV FROM CLIENTES"
                        " JOIN LIVRO_NACION ON ID_NACION = CLI_ID_NACION_ENT WHERE NOME = '"
                        + QString(c.name) + "'"),
                  QStringList(c.delivery))
            << c.name;
    const QString loading = "SELECT MORADA2 || '|' || LOCALIDADE2 || '|' || COD_POSTAL2 FROM EMPRESA";
    EXPECT_EQ(Texts(loading), QStringList("Largo da Feira, 2|Tomar|"));

    // A street that is already filled in is kept; the import fills gaps only.
    SetCompany({{"MORADA2", "Armazém"}});
    Import(file);
    EXPECT_EQ(Texts(loading), QStringList("Armazém|Tomar|"));
}

TEST_F(SaftImportTest, MatchesArticlesByDescriptionAndBarcode)
{
    // Reference 101 is now in use, so the numbers go from 100 to 102.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"REFERENCIA", "101"}});
    Import(AuditFile(Product("P", "MARTELO DE ORELHAS") + Product("P", "Desconhecido")
                     + Product("P", "Cola", "111", "Drogaria") + Product("P", "Cola", "222", "DROGARIA")
                     + Product("P", "cola", "222") + Product("S", "Entrega")));
    // The hammer is found despite its capitals, and "Desconhecido" is no article. "Cola" comes in
    // twice because the barcodes differ, while "cola" with 222 is a repeat. Both land in one
    // family, as "DROGARIA" differs only in case. The service "Entrega" does not move stock.
    EXPECT_EQ(
        Texts(
            "SELECT REFERENCIA || A.DESCRICAO || REFERENCIA_COD_BARRAS || MOVIMENTA_STOCK || TRIM(CAT_ARTIGO) || COALESCE(F.DESCRICAO, '')"
            " FROM ARTIGOS A LEFT JOIN FAMILIAS F ON F.CODIGO_FAMILIA = A.CODIGO_FAMILIA WHERE CODIGO_ARTIGO >= 100 ORDER BY CODIGO_ARTIGO"),
        QStringList({"100Cola111SMDrogaria", "102Cola222SMDrogaria", "103EntregaN"}));
}

TEST_F(SaftImportTest, KeepsBarcodesThatAnotherProgramUsesAsCodes)
{
    QString products;
    for (const char *code : {"4006381333931", "96385074", "1234567", "ABC45678", "123456789012345"})
        products += Product("P", QString("Artigo ") + code, code, {}, code);
    EXPECT_EQ(Import(AuditFile(products)).articles, 5);
    // The first two, of 13 and 8 digits, are kept as barcodes. Codes of 7 or 15 digits or with
    // letters are stored without one.
    EXPECT_EQ(Texts("SELECT REFERENCIA_COD_BARRAS FROM ARTIGOS WHERE CODIGO_ARTIGO >= 100 ORDER BY CODIGO_ARTIGO"),
              QStringList({"4006381333931", "96385074", "", "", ""}));
    EXPECT_EQ(Import(AuditFile(products)).articles, 0);
    // As an earlier version has taken them in.
    ExecSQL("UPDATE ARTIGOS SET REFERENCIA_COD_BARRAS = ''");
    // With the barcodes gone, the description alone has to identify them.
    EXPECT_EQ(Import(AuditFile(products)).articles, 0);
}

TEST_F(SaftImportTest, AnArticleWithAnotherNameSinceIsKnownByItsBarcode)
{
    // again is how many articles a second import adds after the name was changed. A barcode
    // identifies an article if it is a proper one and belongs to it alone: "0", a row of zeros and
    // 7 digits do not count, and C1 and C2 share theirs, so both are added again.
    const struct
    {
        const char *code, *barcode;
        int again;
    } cases[] = {
        {"96385074", "96385074", 0}, {"A7", "4006381333931", 0}, {"A8", "0", 1},
        {"A9", "1234567", 1},        {"B1", "0000000000000", 1}, {"C1", "5601234567893", 1},
        {"C2", "5601234567893", 1},
    };
    QString products;
    for (const auto &c : cases)
        products += Product("P", QString("Artigo ") + c.code, c.barcode, {}, c.code);
    EXPECT_EQ(Import(AuditFile(products)).articles, std::ssize(cases));
    ExecSQL("UPDATE ARTIGOS SET DESCRICAO = 'Caneta azul' WHERE CODIGO_ARTIGO >= 100");
    for (const auto &c : cases)
        EXPECT_EQ(Import(AuditFile(Product("P", QString("Artigo ") + c.code, c.barcode, {}, c.code))).articles, c.again)
            << c.barcode;
}

TEST_F(SaftImportTest, KeepsTheCompanyFromAnothersFile)
{
    const QStringList before = Masters();
    // One number belongs to another company, and the other is no valid number at all. Both must
    // give a reason for the refusal.
    for (const char *taxNumber : {"502011475", "123"})
        EXPECT_NE(Import(AuditFile("", taxNumber)).companyRefusal, "");
    EXPECT_EQ(Masters(), before);
}

TEST_F(SaftImportTest, TakesNothingOfABadFile)
{
    const QStringList before = Masters();
    const QString good = AuditFile(Customer("1", "Ana"));
    // The first case breaks off at the very end, after the client was read, so nothing may be
    // stored before the whole file has proved sound. An external entity must not be resolved
    // either: a DTD is refused outright.
    const std::pair<QString, const char *> cases[] = {
        {good.chopped(5), "incompleto"},
        {"", "incompleto"},
        {"Nome;NIF\nAna;1\n", "não é XML"},
        {"<?xml version='1.0' encoding='EBCDIC-X'?>" + good, "codificação"},
        {"<!DOCTYPE AuditFile [<!ENTITY x SYSTEM 'file:///etc/passwd'>]>" + AuditFile(Customer("1", "&x;")), "DTD"},
        {AuditFile(Customer("1", "Ana"), "", "2.00"), "2.00"},
        {AuditFile(Customer("1", "Ana"), "", ""), "formato inválido"},
        {AuditFile(Customer("1", "Ana") + QString("<a>").repeated(100)), "estrutura"},
        {"<StockFile/>", "tipo esperado"},
    };
    for (const auto &[xml, reason] : cases) {
        try {
            Import(xml);
            // Reached only if the import did not throw.
            ADD_FAILURE() << reason;
        } catch (const EXmlError &error) {
            EXPECT_TRUE(QString(error.what()).contains(reason)) << error.what();
        }
    }
    EXPECT_EQ(Masters(), before);
}

TEST_F(SaftImportTest, AMangledFileIsImportedOrRefusedAsXml)
{
    // The fixed seed gives the same files on each run, so a failure can be repeated.
    QRandomGenerator random(16);
    const QByteArray good =
        ToAnsi("<?xml version='1.0' encoding='Windows-1252'?>"
               + AuditFile(Customer("1", "Conceição", "<Fax>1</Fax>") + Product("P", "Cola", "1", "Grude"),
                           Company().taxNumber));
    for (int round = ManglingRounds(); round > 0; --round) {
        try {
            // Either outcome is accepted, import or EXmlError. Any other exception leaves the loop
            // and fails the test.
            ImportSaftFile(Saved(Mangled(good, random)), everything);
        } catch (const EXmlError &) {
        }
    }
}

TEST_F(SaftImportTest, TheWizardLeadsFromTheFileToTheCounts)
{
    TImportSAF_TPTDlg wizard;
    wizard.show();
    wizard.btSeg->click();
    answers.Expect("Indicar o caminho");
    wizard.btSeg->click();
    wizard.edFich->setText(Saved("<AuditFile>"));
    answers.Expect("incompleto");
    wizard.btSeg->click();

    // Saved returns the same path each time, and setting an unchanged text raises no signal.
    // Clearing the field first makes the wizard read the new content.
    wizard.edFich->clear();
    wizard.edFich->setText(Saved(AuditFile(Customer("1", "Яна") + Customer("1", "Яна")).toUtf8()));
    // Counts the records in the file, the repeated one included. One client is imported in the
    // end.
    EXPECT_EQ(wizard.lbRegCli->text(), "(2 registos)");
    EXPECT_FALSE(wizard.chkArt->isEnabled());
    wizard.chkEmp->setChecked(false);
    wizard.btSeg->click();
    wizard.seNumCli->setValue(1);
    // Numbers 1 and 2 are taken, so the field moves on to 3.
    EXPECT_EQ(wizard.seNumCli->value(), 3);
    answers.Expect("ficaram \"?\": 1.");
    wizard.btSeg->click();
    EXPECT_EQ(wizard.lbResCliImp->text(), "1");
    EXPECT_EQ(wizard.mForeign->toPlainText(), "Cliente 3: Яна");
    EXPECT_FALSE(wizard.btAnt->isEnabled() || wizard.btSeg->isEnabled());
}

TEST_F(SaftImportTest, TheWizardTellsWhatIsLeftToType)
{
    const QString articles =
        "Os artigos importados ficaram todos com IVA a %1 e sem preço. A taxa dos que têm outra muda-se na ficha, antes de os vender.";
    const QString clients =
        "Os clientes importados ficaram a pronto pagamento. Quem paga mais tarde precisa de \"Cond. de pagam.\" na ficha, ou as faturas simplificadas dele contam como pagas.";
    const QString repeated = "Clientes importados com um NIF que outra ficha já tinha: nº 4, 6. Eliminar os repetidos.";
    // The cases share one database and build on each other: "nothing new" relies on Eva and Broa
    // from before. The clients get numbers 3 to 7. Number 4 has the bakery's tax number and 6 has
    // Eva's, so these two are named, while Ana and Rui may share 999999990, the number for unnamed
    // final consumers.
    const struct
    {
        const char *name;
        QString masters;
        int vatRate;
        QStringList told;
    } cases[] = {
        {"articles", Product("P", "Broa"), Reduced, {articles.arg("6%")}},
        {"no rate chosen", Product("P", "Pá"), 0, {articles.arg("23%")}},
        {"clients",
         Customer("999999990", "Ana") + Customer("501964843", "Padaria Central, Lda.") + Customer("1", "Eva")
             + Customer("1", "Ivo") + Customer("999999990", "Rui"),
         Normal,
         {clients, repeated}},
        {"nothing new", Customer("1", "Eva") + Product("P", "Broa"), Normal, {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TImportSAF_TPTDlg wizard;
        wizard.show();
        wizard.btSeg->click();
        wizard.edFich->setText(Saved(AuditFile(c.masters).toUtf8()));
        wizard.chkEmp->setChecked(false);
        wizard.btSeg->click();
        // Key 0 stands for no chosen rate, and the expected text then names 23%.
        wizard.lstIvasArt->SetKey(c.vatRate);
        answers.Expect("Operação concluida");
        wizard.btSeg->click();
        const QString said = answers.Heard().last();
        // Forty letters tell the three texts apart and end before the %1 of the first. Each must
        // appear exactly when the case lists it, so advice that does not apply fails too.
        for (const QString &text : {articles.left(40), clients.left(40), repeated.left(40)})
            EXPECT_EQ(said.contains(text), !c.told.filter(text).isEmpty()) << said.toStdString();
        for (const QString &text : c.told)
            EXPECT_TRUE(said.contains(text)) << said.toStdString();
    }
}
