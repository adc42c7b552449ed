/*
 * Issues sales documents in a test database, writes them as CIUS-PT XML and checks the amounts,
 * references and party numbers that come out. In the fixture, Write exports a document, remembers
 * its path and compares the payable amount with the stored totals; Judge later hands the
 * remembered files to the official rules in one run, so it closes a test. Single values are picked
 * out of the XML with Texts. The other tests cover refusals, the judge itself and the text
 * helpers.
 */
#include "atcomm/einvoice/ubl/ciuspt.h"

#include "atcomm/authority/atrequests.h"
#include "atcomm/einvoice/ubl/ublamounts.h"
#include "atcomm/einvoice/ubl/ublparties.h"
#include "certification/text.h"
#include "documents/print/printtexts.h"
#include "documents/print/qrcode.h"
#include "platform/files/wholefile.h"
#include "tests/atcomm/einvoice/officialubl.h"
#include "tests/sales/business.h"

#include <gmock/gmock.h>

using namespace ClientType;
using testing::ElementsAre;
using testing::IsEmpty;

// The texts of the elements whose path ends so, such as "TaxSubtotal/TaxAmount".
static std::vector<std::string> Texts(const QByteArray &xml, const QString &ending)
{
    std::vector<std::string> texts;
    // The empty first entry makes the joined path begin with a slash, so "Invoice/ID" is looked
    // for as "/Invoice/ID" and an ending matches whole names: "ID" does not match CompanyID.
    QStringList path{""};
    for (QXmlStreamReader reader(xml); !reader.atEnd(); reader.readNext()) {
        if (reader.isStartElement()) {
            path << reader.name().toString();
            if (path.join('/').endsWith('/' + ending))
                texts.push_back(reader.readElementText().toStdString());
        }
        // Not an else: readElementText has already moved the reader to the end of the element, so
        // this same pass must take the name off again. Otherwise later paths would keep it and
        // stop matching.
        if (reader.isEndElement())
            path.removeLast();
    }
    return texts;
}

class EInvoices : public BusinessTest
{
protected:
    EInvoices() { ask.ignoresWarnings = true; }

    void Change(TSale &sale, int row, const std::function<void(TDocLine &)> &change)
    {
        // Changed as a copy and put back through PutSaleLine, so a change that the sale refuses
        // fails the test instead of slipping in.
        TDocLine line = sale.doc.lines.rows.at(row);
        change(line);
        EXPECT_EQ(Outcome(PutSaleLine(sale, row, line, ask)), "ok");
    }
    void Withhold(TSale &sale, int row, long double percent)
    {
        Change(sale, row, [percent](TDocLine &line) {
            line.withholding = percent;
            line.withholdingCode = "IRS";
        });
    }
    static int CountryId(const QString &code)
    {
        return ReadValue("SELECT ID_NACION FROM LIVRO_NACION WHERE NAC_ABREV = :PAIS", {{"PAIS", code}}).toInt();
    }
    // The name holds an umlaut, an ampersand and angle brackets, which the XML must carry
    // unharmed. All three country columns get the same country; a test that wants another billing
    // country sets it on the sale.
    int ForeignClient(const QString &country, const QString &taxNumber)
    {
        const int id = CountryId(country);
        return AddClient("Müller & Söhne <AG>", taxNumber,
                         {{"ID_NACION", id}, {"CLI_ID_NACION_SEDE", id}, {"CLI_ID_NACION_ENT", id}});
    }
    // Keeps the file for the official rules, and holds what is to be paid against the document.
    QByteArray Write(int code, const QString &name, const TCIUSOptions &options = {})
    {
        files << dataFolder.filePath(name + ".xml");
        EXPECT_TRUE(ExportCIUSPT(code, options, files.last())) << name.toStdString();
        const QByteArray xml = BuildCIUSPT(code, options);
        // Checked for every document written here, whatever its test is about: one payable amount
        // only, equal to the stored total plus the stored withholding, with two decimals.
        const TDocTotals totals = Stored(code).totals;
        EXPECT_THAT(Texts(xml, "PayableAmount"),
                    ElementsAre(FormatFloatDot((totals.total + totals.withholding).first, 2).toStdString()))
            << name.toStdString();
        return xml;
    }
    void Judge()
    {
        SKIP_WITHOUT_UBL_RULES();
        EXPECT_EQ(UblComplaints(files), "");
    }

    QStringList files;
    // These need the base class's database, which is there by now because bases are built before
    // members. Both articles carry no VAT, but of different kinds.
    const int course = AddArticle("CURSO", "Formação", 100, Exempt);
    const int deposit = AddArticle("CAUCAO", "Caução", 7, NotTaxed);
};

TEST_F(EInvoices, AnInvoiceTellsItsLinesTaxesAndReferences)
{
    // The dots, the space and the name around the address must go: the seller is expected as
    // PT500000000, and of the buyer's two addresses only the first, bare.
    SetCompany({{"CONTRIBUINTE", "PT 500.000.000"}, {"EMAIL", "vendas@loja.pt"}});
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"EMAIL", "Ana <ana+faturas@oficina.pt>, rui@oficina.pt"}});
    // Rows count from 0. Of these six, four become invoice lines: the repair at -5 turns into an
    // allowance of 2 x 5 = 10.00 on the whole invoice, and the hammer at price 0 is not among the
    // lines.
    TSale sale =
        Draft(Invoice, garage, {{hammer, 3}, {repair, 2, -5}, {hammer, 1, 0}, {course}, {repair}, {repair, 2}});
    // The second discount applies to what the first leaves: 3 x 10 x 0.9 x 0.95 = 25.65. The line
    // therefore shows one allowance of 4.35 at 14.50 %, not 15 %.
    Change(sale, 0, [](TDocLine &line) { line.discounts = {10, 5}; });
    // 25 % of 30 is 7.50, and 11.5 % of 2 x 30 is 6.90. The notes give number 001 to the 11.5 %
    // although its row comes last.
    Withhold(sale, 4, 25);
    Withhold(sale, 5, 11.5);
    sale.doc.eInvoice = {QString(60, 'c'), "AQ", "C & 'D'", "PC", "B1", "05-03-2026"};
    const int code = Issue(sale);
    const QByteArray xml = Write(code, "invoice");

    // The lines add up to 25.65 + 100 + 30 + 60 = 215.65, and to 205.65 after the allowance. That
    // allowance lowers the taxed part alone: 115.65 - 10 = 105.65, of which 23 % is 24.2995,
    // written as 24.30.
    const std::pair<const char *, std::vector<std::string>> expected[] = {
        {"Invoice/ID", {"1 2601/000001"}},
        {"DueDate", {"2026-04-01"}},
        {"EndpointID", {"vendas@loja.pt", "ana+faturas@oficina.pt"}},
        {"CompanyID", {"PT500000000", "PT245678905"}},
        {"ActualDeliveryDate", {"2026-03-05"}},
        {"ContractDocumentReference/ID", {"C & 'D'"}},
        {"InvoicedQuantity", {"3.000", "1.000", "1.000", "2.000"}},
        {"InvoiceLine/LineExtensionAmount", {"25.65000000", "100.00000000", "30.00000000", "60.00000000"}},
        {"MultiplierFactorNumeric", {"14.50"}},
        {"InvoiceLine/AllowanceCharge/Amount", {"4.35"}},
        {"Invoice/AllowanceCharge/Amount", {"10.00"}},
        {"TaxableAmount", {"100.000", "105.650"}},
        {"TaxSubtotal/TaxAmount", {"0.00", "24.30"}},
        {"TaxExemptionReasonCode", {"M07"}},
        {"LegalMonetaryTotal/LineExtensionAmount", {"215.65"}},
        {"TaxExclusiveAmount", {"205.65"}},
        {"EmbeddedDocumentBinaryObject", {BuildQRCodeContentAT(Stored(code)).toUtf8().toBase64().toStdString()}},
    };
    for (const auto &[path, texts] : expected)
        EXPECT_EQ(Texts(xml, path), texts) << path;
    EXPECT_THAT(Texts(xml, "Invoice/Note"),
                testing::IsSupersetOf({"#WITHHOLDINGTAXDESCRIPTION@WITHHOLDINGTAX-001#IRS 11,5%#",
                                       "#WITHHOLDINGTAXAMOUNT@WITHHOLDINGTAX-001#6.90#",
                                       "#WITHHOLDINGTAXAMOUNT@WITHHOLDINGTAX-002#7.50#"}));
    // Equal counts mean that no line feed stands without its carriage return.
    EXPECT_EQ(xml.count("\r\n"), xml.count('\n'));
    EXPECT_EQ(Texts(Write(code, "fewer-decimals", {TCIUSFormat::Sonae}), "PriceAmount").at(0), "10.00000");

    // Looked for before the change as well, which shows that the note depends on the kind stored
    // with the document.
    EXPECT_FALSE(xml.contains("regime de caixa"));
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}}, {{"CODIGO_SUBTIPO", SeriesKind::CashVAT}});
    EXPECT_EQ(Texts(Write(code, "cash-vat"), "Invoice/Note").back(), "IVA - regime de caixa");
    Judge();
}

TEST_F(EInvoices, NotesNameWhatTheyCorrect)
{
    const int first = Issue(Invoice, bakery, {{hammer, 2}, {course, 1}});
    const int second = Issue(Invoice, bakery, {{bread, 5}});
    TSale credit = Draft(CreditNote, bakery, {});
    // The later invoice is taken first. The references of the whole document are still expected in
    // order of number, while reference 001 within the lines names 000002, the invoice taken first.
    TakeLines(credit, second, {1});
    TakeLines(credit, first, {1, 1});
    credit.doc.eInvoice = {"CO", "AQ", "CT", "PC", "B1", ""};
    QFile pdf(dataFolder.filePath("printed.pdf"));
    // The file is still open here when Write reads it by name, so its bytes must be flushed to
    // disk beforehand.
    ASSERT_TRUE(pdf.open(QFile::WriteOnly) && pdf.write("%PDF-1.4") && pdf.flush());
    const QByteArray xml = Write(Issue(credit), "credit",
                                 {.pdfFile = pdf.fileName(), .pdfDisplayName = "\"R&D\"" + QString(60, 'n') + ".pdf"});
    EXPECT_THAT(Texts(xml, "InvoiceDocumentReference/ID"), ElementsAre("1 2601/000001", "1 2601/000002"));
    EXPECT_THAT(Texts(xml, "DocumentDescription"), ElementsAre("QR_CODE", "CREDITNOTE_REPRESENTATION"));
    EXPECT_TRUE(xml.contains("BILLINGREFERENCE-001#</cbc:Name>\r\n<cbc:Value>1 2601/000002<"));
    EXPECT_EQ(xml.count("BILLINGREFERENCE-002#"), 2);

    TSale debit = Draft(DebitNote, bakery, {{repair}});
    // A debit note without this reference is refused, as the last test of this fixture shows.
    debit.referencedDoc = second;
    debit.emissionReason = "Portes";
    EXPECT_THAT(Texts(Write(Issue(debit), "debit", {.pdfFile = pdf.fileName()}), "InvoiceTypeCode"), ElementsAre("ND"));
    Judge();
}

TEST_F(EInvoices, WhatTheRulesWouldRefuseIsWrittenSoThatTheyDoNot)
{
    Write(Issue(SimplifiedInvoice, 0, {{bread}}), "final-consumer");
    // 1 less 0.5 % is 0.995, so each line ends on half a cent and rounding line by line can differ
    // from rounding the sum.
    Write(Issue(Invoice, bakery, {{hammer, 1, 1, 0.5}, {bread, 1, 1, 0.5}, {wine, 1, 1, 0.5}}),
          "half-cents-in-each-rate");
    Write(Issue(Invoice, bakery, {{hammer}, {bread, 1, 0}, {course, 1, 0}}), "rates-with-only-gifts");
    Write(Issue(Invoice, bakery, {{hammer, 1, 0}}), "nothing-but-a-gift");
    // 2 x -3 less 10 % is -5.40. It is the only exempt amount, so the exempt part of the invoice
    // has nothing positive to be deducted from.
    Write(Issue(Invoice, bakery, {{hammer, 5}, {course, 2, -3, 10}}), "exemption-only-below-zero");
    // Together the discounts make 43.4138375 %. Cut to 43.41 %, that would miss the true discount
    // on 3000 x 30 = 90000 by more than 3 euros, so no percentage is expected, unlike the exact
    // 14.50 of the first test.
    TSale large = Draft(Invoice, bakery, {{repair, 3000}});
    Change(large, 0, [](TDocLine &line) { line.discounts = {33.33, 12.5, 3}; });
    EXPECT_THAT(Texts(Write(Issue(large), "discounts-on-a-large-amount"), "MultiplierFactorNumeric"), IsEmpty());

    const int older = Issue(Invoice, bakery, {{hammer}, {repair}, {course}, {course}});
    const std::vector<TDocLine> lines = Stored(older).lines.rows;
    // The taxed hammer gets an exemption code and one of the two courses loses its exemption text.
    // Neither may split a group: 2 x 100 stays together as 200, and 10 + 30 as 40.
    UpdateRow("DOC_DUMP_CLI", {{"CODIGO_DUMP", lines.at(0).code}}, {{"TXT_IVAISE_COD", "M07"}});
    UpdateRow("DOC_DUMP_CLI", {{"CODIGO_DUMP", lines.at(2).code}}, {{"TXT_IVAISE", ""}});
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", older}}, {{"DATA_VENCIMENTO", {}}, {"CODIGO_COND_PAG", {}}});
    EXPECT_THAT(Texts(Write(older, "leftover-codes-and-no-terms"), "TaxableAmount"), ElementsAre("200.000", "40.000"));

    const int german = ForeignClient("DE", "DE 811.907.980");
    const QByteArray abroad = Write(Issue(Invoice, german, {{course}}), "foreign");
    EXPECT_THAT(Texts(abroad, "IdentificationCode"), ElementsAre("PT", "DE", "DE"));
    // The number was typed with its country prefix, which must not be doubled.
    EXPECT_EQ(Texts(abroad, "CompanyID").at(1), "DE811907980");
    EXPECT_EQ(Texts(abroad, "RegistrationName").at(1), "Müller & Söhne <AG>");
    Judge();
}

TEST_F(EInvoices, EverythingNamesTheBuyerByTheSameNumber)
{
    // The country on the client's card decides, wherever the bill goes. The exception is a card
    // that says PT with a number that is not Portuguese: then the billing country counts, as in
    // the last case, where B12345674 becomes Spanish.
    const struct
    {
        const char *name;
        QString card, billedIn, number, country;
    } cases[] = {{"foreigner-billed-here", "ES", "PT", "B12345674", "ES"},
                 {"foreign-number-that-looks-portuguese", "DE", "PT", "245678905", "DE"},
                 {"foreigner-billed-in-a-third-country", "ES", "FR", "B12345674", "ES"},
                 {"portuguese-billed-abroad", "PT", "ES", "245678905", "PT"},
                 {"foreigner-known-only-by-the-address", "PT", "ES", "B12345674", "ES"}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // The card's own number differs from the one set on the sale, so a text that took the
        // number from the card would be caught.
        TSale sale = Draft(Invoice, ForeignClient(c.card, "501964843"), {{course}});
        sale.doc.taxNumber = c.number;
        sale.doc.billing.country = CountryId(c.billedIn);
        const TClientDoc doc = Stored(Issue(sale));
        const QString whole = c.country + c.number;
        EXPECT_EQ(Texts(Write(doc.code, c.name), "CompanyID").at(1), whole.toStdString());
        EXPECT_EQ(PrintedTaxNumber(doc, true), whole);
        EXPECT_EQ(BuildQRCodeContentAT(doc).section('*', 1, 2), "B:" + c.number + "*C:" + c.country);
        const QByteArray request = ATRequestOf(doc.code);
        // The tax authority's request has the country in a field of its own, yet the number keeps
        // its prefix unless the buyer is Portuguese.
        EXPECT_THAT(Texts(request, "CustomerTaxID"), ElementsAre((c.country == "PT" ? c.number : whole).toStdString()));
        EXPECT_THAT(Texts(request, "CustomerTaxIDCountry"), ElementsAre(c.country.toStdString()));
    }
    Judge();
}

TEST_F(EInvoices, APdfThatTheRulesWouldRefuseStaysOutside)
{
    const int invoice = Issue(Invoice, bakery, {{hammer}});
    const QString pdf = dataFolder.filePath("printed.pdf");
    // One byte decides: at the first size the QR code and the PDF are both attached, at the second
    // the QR code alone. The export succeeds either way.
    for (const auto &[size, attachments] : {std::pair{5'119'998, 2}, {5'119'999, 1}}) {
        SaveWholeFile(pdf, QByteArray(size, 'x'));
        EXPECT_EQ(Write(invoice, QString::number(size), {.pdfFile = pdf}).count("<cac:Attachment>"), attachments);
    }
    Judge();
}

// MERCALO_STEPS and MERCALO_SEED make the trial longer, or another one.
TEST_F(EInvoices, RandomDocumentsPassTheOfficialRules)
{
    // Without the variable the seed is 0, so ordinary runs repeat the same documents and a failure
    // can be reproduced.
    QRandomGenerator random(quint32(qEnvironmentVariableIntValue("MERCALO_SEED")));
    const auto oneOf = [&random]<class T>(std::initializer_list<T> choices) {
        return choices.begin()[random.bounded(int(choices.size()))];
    };
    const int abroad = ForeignClient("ES", "B12345674");
    ExecSQL("UPDATE ARTIGOS SET STOCK_EXISTENTE = 10000000");
    // At least 30 rounds, ending at the first failure so that the documents that caused it are the
    // last ones written.
    for (int step = 0; step < std::max(30, qEnvironmentVariableIntValue("MERCALO_STEPS")) && !HasFailure(); ++step) {
        SetCompany({{"IVA_INC", oneOf({true, false})}});
        std::vector<TItem> items;
        for (int count = random.bounded(1, 9); count > 0; --count) {
            const int article = oneOf({hammer, bread, wine, repair, course, deposit});
            const long double price = random.bounded(100, oneOf({300, 90'000})) / 100.0L;
            // A value listed twice is drawn twice as often: half of these items have no discount.
            items.push_back({article, oneOf({1.0L, 3.0L, 1.375L, 48.0L}), price, oneOf({0.0L, 0.0L, 7.5L, 33.33L})});
            // About one item in five is followed by a gift or a small deduction of the same
            // article, and so at the same tax rate.
            if (random.bounded(5) == 0)
                items.push_back({article, 1, oneOf({0.0L, -0.37L}), oneOf({0.0L, 15.0L})});
        }
        const int client = oneOf({bakery, garage, abroad});
        TSale sale = Draft(Invoice, client, items);
        if (random.bounded(3) == 0)
            Withhold(sale, 0, oneOf({11.5L, 25.0L}));
        const int invoice = Issue(sale);
        const TCIUSOptions options{oneOf({TCIUSFormat::Default, TCIUSFormat::Sonae})};
        Write(invoice, QString("%1-invoice").arg(step), options);

        const TClientType type = oneOf({CreditNote, DebitNote});
        // A debit note brings its own items and names the invoice; a credit note starts empty and
        // takes its lines from the invoice, which links them to it.
        TSale note = Draft(type, client, type == DebitNote ? items : std::vector<TItem>());
        if (type == DebitNote)
            note.referencedDoc = invoice;
        else
            TakeLines(note, invoice);
        Write(Issue(note), QString("%1-note").arg(step), options);
    }
    Judge();
}

TEST_F(EInvoices, TheJudgeFindsWhatIsWrong)
{
    SKIP_WITHOUT_UBL_RULES();
    const QByteArray xml = BuildCIUSPT(Issue(Invoice, bakery, {{hammer}}));
    // Each pair spoils one thing. The last one renames the opening and the closing tag alike, so
    // the XML stays well formed and only the schema can object.
    for (const auto &[right, wrong] :
         {std::pair(">FT<", ">XX<"), {">12.30</cbc:Pay", ">12.31</cbc:Pay"}, {"cbc:DueDate", "cbc:Due"}}) {
        // The name is made before the list grows, which gives 0.xml, 1.xml and 2.xml. Each file
        // closes at the end of its round, so the judge reads complete files.
        QFile file(files.emplace_back(dataFolder.filePath(QString("%1.xml").arg(files.size()))));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(QByteArray(xml).replace(right, wrong)));
    }
    EXPECT_THAT(UblComplaints(files),
                testing::AllOf(testing::HasSubstr("0.xml: CIUS-PT"), testing::HasSubstr("1.xml: EN 16931 BR-CO-16"),
                               testing::HasSubstr("2.xml fails to validate")));
}

TEST_F(EInvoices, OnlyWhatStandsAsAnInvoiceOrNoteIsWritten)
{
    const int cancelled = Issue(Invoice, bakery, {{hammer}});
    // Cancelled, and below emptied of its lines, directly in the tables: both were proper invoices
    // when issued.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", cancelled}}, {{"CODIGO_ESTADO", DocState::Cancelled}});
    const int empty = Issue(Invoice, bakery, {{hammer}});
    ExecSQL("DELETE FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", empty}});
    const std::pair<int, const char *> cases[] = {
        {9999, "Documento não encontrado."},
        {cancelled, "Documento cancelado."},
        {Issue(Quote, bakery, {{hammer}}), "Tipo de documento não válido."},
        {empty, "Documento sem detalhes."},
        {Issue(DebitNote, bakery, {{repair}}), "Documento sem referência a documento(s) prévio(s)."},
    };
    for (const auto &[code, refusal] : cases) {
        EXPECT_EQ(ValidateDoc(code), refusal);
        EXPECT_FALSE(ExportCIUSPT(code, {}, dataFolder.filePath("refused.xml")));
    }
    // A refusal must come before the file is created, not leave an empty one behind.
    EXPECT_FALSE(QFile::exists(dataFolder.filePath("refused.xml")));
}

TEST(UblTexts, AreCutBeforeTheyAreEscapedAndCodesAreExact)
{
    // The leading space and the tab go first, then four characters are kept, "a&b<", and only then
    // are they escaped, to eleven. Escaping first could cut an entity in half.
    EXPECT_EQ(CIUSText(" a&\tb<cd", 4), "a&amp;b&lt;");
    EXPECT_EQ(CIUSText(" \r\n", 4), "NA");
    // Units are matched by exact spelling; "KM" and an empty unit both fall back to C62.
    EXPECT_EQ(UnitCode("m²") + UnitCode("pça") + UnitCode("KM") + UnitCode(""), "MTKH87C62C62");
    // The country given replaces the Greek EL prefix. The Swiss number already begins with CH, so
    // it gets no second prefix and loses its dots but not its hyphen.
    EXPECT_EQ(VATNumber("EL 094259216", "GR"), "GR094259216");
    EXPECT_EQ(VATNumber("CHE-116.281.710", "CH"), "CHE-116281710");
}
