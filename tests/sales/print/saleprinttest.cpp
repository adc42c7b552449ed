/*
 * Issues sales documents in a test company and checks what reaches the reader: the text of
 * exported PDF pages, the content of the QR code, and the jobs received by a CUPS server. Most
 * tests follow one path: draft or issue, export by document code, then search the extracted text.
 * Others call the QR, table, field and template checks directly on a document held in memory.
 * Prompts and dialogs are scripted through the shared ask and answers objects, so an expectation
 * has to be queued before the call that triggers it. Company, client and template records are
 * changed in the database before the step that depends on them.
 */
#include "certification/keys.h"
#include "documents/print/printtexts.h"
#include "documents/print/qrcode.h"
#include "platform/system/installation.h"
#include "printing/fields/salesfields.h"
#include "printing/preview/grlimpres.h"
#include "printing/template/templatestore.h"
#include "sales/print/imp_seriedlg.h"
#include "sales/print/salefields.h"
#include "sales/print/saleprint.h"
#include "sales/print/saletemplatecheck.h"
#include "tests/printing/printed.h"
#include "tests/sales/business.h"
#include "tests/support/cupsserver.h"
#include "tests/support/paths.h"
#include "tests/support/picture.h"

#include <gmock/gmock.h>

#include <QRegularExpression>
#include <QTest>

using testing::HasSubstr;
using testing::Not;

class SalePrintTest : public BusinessTest
{
protected:
    // The check on the name does not stop the test: after a failed export the caller goes on with
    // an empty file name, and its text checks fail as well.
    QString Export(int code)
    {
        const QString file = ExportDocPDF(code, ask).fileName;
        EXPECT_NE(file, "");
        return file;
    }
    // Joins the pages with a space, which loses the page breaks. Tests about paging call PdfTexts
    // on the exported file and look at the list instead.
    std::string Printed(int code) { return PdfTexts(Export(code)).join(' ').toStdString(); }
    // Writes the received job to job.pdf and reads it back as text. The name is fixed, so a later
    // call overwrites the earlier job. The flush matters because PdfTexts opens the file by name
    // while this QFile still holds it open.
    std::string OnPaper(const CupsServer::TJob &job) const
    {
        QFile file(dataFolder.filePath("job.pdf"));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(job.document) > 0 && file.flush());
        return PdfTexts(file.fileName()).join(' ').toStdString();
    }
    // Cuts out what lies between "*I1:" and "*Q:", so tax numbers, ATCUD and signature play no
    // part in the comparison. The result starts with the bare region value: "*I1:PT*I7:100.00*Q:"
    // gives "PT*I7:100.00".
    static std::string Amounts(const QString &content)
    {
        return content.section("*I1:", 1).section("*Q:", 0, 0).toStdString();
    }
};

TEST_F(SalePrintTest, AnInvoiceCarriesWhatTheLawAsks)
{
    const int lesson = AddArticle("AULA", "Explicação", 15, Exempt);
    // Item values are article, quantity, price and discount, and an empty price leaves the
    // article's own. Two hammers at 10.00 less 10% make 18.00, ten loaves make 20.00 and the
    // lesson adds 15.00 exempt.
    const int code = Issue(ClientType::Invoice, bakery, {{hammer, 2, {}, 10}, {bread, 10}, {lesson}});
    const TClientDoc doc = Stored(code);
    const QString file = Export(code);
    // QFile::copy refuses to overwrite, so the picture of an earlier run has to go first.
    QFile::remove(BuildPath("pictures/fatura.pdf"));
    QFile::copy(file, BuildPath("pictures/fatura.pdf"));

    const QString characters = SignatureCharacters(doc.issue.hash);
    const std::string text = PdfTexts(file).join(' ').toStdString();
    for (const QString &expected :
         QStringList{"1 2601/000001", "Original", "NIF: 501964843", "Padaria Central", "2026-03-02 10:00",
                     "ATCUD:" + doc.issue.atcud, characters + "-Processado por Computador", "0% a",
                     "a) " + doc.lines.rows[2].vat.exemption, "58,34"})
        EXPECT_THAT(text, HasSubstr(expected.toStdString()));
    EXPECT_THAT(text, Not(HasSubstr("não serve de fatura")));
    // 18.00 at 23% gives 4.14 and 20.00 at 6% gives 1.20, so N is 5.34. With the exempt 15.00 the
    // total O is 58.34, which the page shows with a comma as 58,34.
    EXPECT_EQ(CodeOnPage(file, 1),
              "A:" + Company().taxNumber + "*B:501964843*C:PT*D:FT*E:N*F:20260302*G:1 2601/000001*H:" + doc.issue.atcud
                  + "*I1:PT*I2:15.00*I3:20.00*I4:1.20*I7:18.00*I8:4.14*N:5.34*O:58.34*Q:" + characters + "*R:0");

    QFile certificate(KeyFolder() + '/' + KeyFile::Certificate);
    ASSERT_TRUE(certificate.open(QFile::WriteOnly) && certificate.write("2468") > 0 && certificate.flush());
    // Takes the certificate away even when a later check fails, so that the following tests print
    // as uncertified again. It is declared after the QFile it refers to and therefore runs before
    // that object is destroyed.
    const auto uncertified = qScopeGuard([&certificate] {
        certificate.remove();
        ForgetKeys();
    });
    ForgetKeys();
    // The same invoice was already exported above, so this export is a second copy, and its
    // wording now follows the certificate number.
    EXPECT_THAT(Printed(code),
                AllOf(HasSubstr("Segunda Via"),
                      HasSubstr((characters + "-Processado por programa certificado nº 2468/AT").toStdString())));
}

TEST_F(SalePrintTest, BothTaxNumbersHaveTheirCountriesAbroad)
{
    // Sets the country both on the client's card and in the billing address of the draft, then
    // issues a fresh invoice for each call.
    const auto print = [this](const char *country) {
        const int nation =
            ReadValue("SELECT ID_NACION FROM LIVRO_NACION WHERE NAC_ABREV = '" + QString(country) + '\'').toInt();
        UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"ID_NACION", nation}});
        TSale sale = Draft(ClientType::Invoice, garage, {{hammer}});
        sale.doc.taxNumber = "A58818501";
        sale.doc.billing = {"Calle Mayor 1", "Vigo", "36201", nation};
        return Printed(Issue(sale));
    };
    const std::string own = Company().taxNumber.toStdString();
    EXPECT_THAT(print("ES"), AllOf(HasSubstr("NIF: PT" + own), HasSubstr("NIF: ESA58818501")));
    // The digits must follow "NIF: " directly, so a PT prefix on the company's number would fail
    // this check. With Spain, both numbers carry their prefix.
    EXPECT_THAT(print("CH"), HasSubstr("NIF: " + own));
}

TEST_F(SalePrintTest, ADebitNoteSaysWhyItIsIssued)
{
    TSale note = Draft(ClientType::DebitNote, garage, {{hammer}, {repair}});
    note.referencedDoc = Issue(ClientType::Invoice, garage, {{hammer}});
    note.emissionReason = "Portes em falta";
    const std::string text = Printed(Issue(note));
    const std::string reason = "Motivo: Portes em falta";
    EXPECT_THAT(text, HasSubstr(reason));
    // First and last position agree when the reason is printed once. Both would also agree if it
    // were missing, which the check before this one rules out.
    EXPECT_EQ(text.find(reason), text.rfind(reason));
}

TEST_F(SalePrintTest, AGuideWithoutPricesNamesNoExemption)
{
    const int lesson = AddArticle("AULA", "Explicação", 15, Exempt);
    const int guide = Issue(ClientType::DeliveryGuide, garage, {{lesson}});
    EXPECT_THAT(Printed(guide), HasSubstr("a) "));
    TSale gift = Draft(ClientType::DeliveryGuide, garage, {{lesson}});
    // Clearing the price of the one line is enough to drop the exemption note, although the
    // article is still exempt.
    gift.doc.lines.rows[0].price = {};
    EXPECT_THAT(Printed(Issue(gift)), AllOf(HasSubstr("Explicação"), Not(HasSubstr("a) ")), Not(HasSubstr("0% a"))));
    // Among the templates of this subtype, activates those whose description ends in "sem preços"
    // and switches the others off. The guide printed first is then printed again, so the template
    // alone accounts for the missing note.
    ExecSQL(
        "UPDATE CONFIG_IMPR_CAB SET CIC_ACTIVO = IIF(CIC_DESCRICAO LIKE '%sem preços', 'S', 'N')"
        " WHERE CIC_SUBTIPO = 8 AND CIC_ID_EMPRESA = 1");
    EXPECT_THAT(Printed(guide), AllOf(HasSubstr("Explicação"), Not(HasSubstr("a) "))));
}

TEST_F(SalePrintTest, TheHeadingOfAnImportedGuideStaysWithItsGoods)
{
    const auto repairs = [this](int count) {
        return Draft(ClientType::Invoice, bakery, std::vector<TItem>(size_t(count), {repair}));
    };
    // Measures the capacity of a first page instead of assuming it: forty repairs are issued and
    // those on page one are counted.
    const qsizetype fitOnAPage = PdfTexts(Export(Issue(repairs(40)))).at(0).count("Reparação");
    bool headingOpensAPage = false;
    // Adding one repair at a time moves the heading and its two bread lines across the page break,
    // so that it falls at different places among them.
    for (int before = 20; before < 32; ++before) {
        TSale sale = repairs(before);
        sale.doc.lines.rows.push_back({.description = "Guia de remessa nº 8"});
        InsertArticleLine(sale, {.key = {bread}}, ask);
        InsertArticleLine(sale, {.key = {bread}}, ask);
        for (const QString &page : PdfTexts(Export(Issue(sale)))) {
            const qsizetype heading = page.indexOf("Guia de remessa nº 8");
            EXPECT_TRUE(heading < 0 || page.indexOf("Pão", heading) > 0) << before;
            if (heading <= 0 || page.contains("Reparação"))
                continue;
            headingOpensAPage = true;
            // A heading may move to a new page when it and one line of goods no longer fit below
            // the repairs. If 22 lines fit, 20 repairs leave room for both and moving would be
            // wrong; 21 do not.
            EXPECT_GT(before + 2, fitOnAPage) << "there was room for both";
        }
    }
    // Without this the test could pass with no page break ever falling at the heading.
    EXPECT_TRUE(headingOpensAPage);
}

TEST_F(SalePrintTest, AKitIsTornFromNeitherItsTitleNorItsEnd)
{
    const int basket = AddComposite("Cesto", TComposite::AtSale, {{bread, 3}});
    // The growing number of repairs pushes the kit across the page break, as in the test of the
    // heading.
    for (int before = 18; before < 32; ++before) {
        std::vector<TItem> items(size_t(before), {repair});
        items.push_back({basket, 2});
        for (const QString &page : PdfTexts(Export(Issue(Draft(ClientType::Invoice, bakery, items))))) {
            // A page with neither a repair nor a component would hold just the remains of the kit
            // or the totals. The next check ties the title to the components: a page shows both or
            // neither.
            EXPECT_TRUE(page.contains("Reparação") || page.contains("Pão de mistura")) << before;
            EXPECT_EQ(page.contains("Cesto"), page.contains("Pão de mistura")) << before;
        }
    }
}

TEST_F(SalePrintTest, ALongInvoiceCarriesItsSumFromPageToPage)
{
    SetCompany({{"IVA_INC", true}});
    // 12.50 less 20% is 10.00 with VAT included, so sixty lines make 600.00 and the sums carried
    // stay whole and below a thousand, as the pattern in sum expects.
    TSale sale = Draft(ClientType::Invoice, bakery, std::vector<TItem>(60, {hammer, 1, 12.5, 20}));
    sale.doc.lines.rows[0].withholding = 25;
    // A loading place with nothing but a country must not print the "Local de carga" caption,
    // which is checked at the end.
    sale.doc.loading = {.country = sale.doc.billing.country};
    const int code = Issue(sale);
    const QString file = Export(code);
    QFile::remove(BuildPath("pictures/fatura-longa.pdf"));
    QFile::copy(file, BuildPath("pictures/fatura-longa.pdf"));

    const QStringList pages = PdfTexts(file);
    ASSERT_GE(pages.size(), 3);
    // Returns 0 when the caption is absent, which is how the first page is checked for having
    // nothing brought forward and the last for having nothing to carry.
    const auto sum = [](const QString &page, const QString &caption) {
        return QRegularExpression(caption + " ([0-9]+),00").match(page).captured(1).toInt();
    };
    int before = 0;
    for (const QString &page : pages) {
        EXPECT_EQ(sum(page, "Transporte"), before);
        EXPECT_TRUE(page.contains("Padaria Central") && page.contains("2026-03-02"));
        // Counts the hammers actually on the page at 10 each, so the expected sum follows the
        // paging whatever the number of lines per page.
        before += 10 * int(page.count("Martelo"));
        EXPECT_EQ(sum(page, "A transportar"), &page == &pages.last() ? 0 : before);
    }
    EXPECT_THAT(pages.last().toStdString(), HasSubstr("Total do documento 600,00"));
    EXPECT_THAT(pages.last().toStdString(), HasSubstr("Preços com IVA incluído"));
    EXPECT_THAT(pages.last().toStdString(), Not(HasSubstr("Local de carga")));
}

TEST_F(SalePrintTest, AnExemptDocumentNamesItsReasonAndNoVATInItsPrices)
{
    SetCompany({{"IVA_INC", true}});
    TSale sale = Draft(ClientType::Invoice, bakery, {{hammer, 3, 24.6}});
    // Captures the sale by reference, so the second call issues it as DeclareExempt left it.
    const auto issued = [&] { return PdfTexts(Export(Issue(sale))).first().toStdString(); };
    EXPECT_THAT(issued(), HasSubstr("Preços com IVA incluído"));
    ask.Expect("IVA", QString::number(Exempt));
    EXPECT_TRUE(DeclareExempt(sale, ask));
    const std::string exempt = issued();
    // Three at 24.60 are 73.80 with 23% VAT included; taking the VAT out leaves 73.80 / 1.23 =
    // 60.00.
    EXPECT_THAT(exempt, HasSubstr("Total 60,00"));
    EXPECT_THAT(exempt, HasSubstr("artigo 9.º"));
    EXPECT_THAT(exempt, Not(HasSubstr("IVA incluído")));
}

TEST_F(SalePrintTest, TheOriginalLeavesItsPreviewOnce)
{
    const CupsServer cups;
    const int code = Issue(ClientType::Invoice, bakery, {{hammer}});
    // Clicks print twice in the same preview, then closes it. If both clicks of the first preview
    // printed the original, job 2 would read "Original" and fail the loop below.
    const auto printTwice = [](QWidget *window) {
        GrlImpres->tbImprim->click();
        GrlImpres->tbImprim->click();
        window->close();
    };
    answers.Expect("Pré-visualização", printTwice);
    answers.Expect("Preparar uma segunda via?", "Sim");
    answers.Expect("Pré-visualização", printTwice);
    EXPECT_GT(PrintSale(code, ask).templateId, 0);
    for (const int job : {1, 2, 3})
        EXPECT_THAT(OnPaper(cups.Job(job)), HasSubstr(job == 1 ? "Original" : "Segunda Via"));
}

TEST_F(SalePrintTest, EveryKindPrintsWithItsOwnTemplate)
{
    using namespace ClientType;
    for (const TClientType type :
         {SimplifiedInvoice, Quote, ProForma, Order, InternalOut, DeliveryGuide, SupplierOrder}) {
        SCOPED_TRACE(type);
        const std::string text = Printed(Issue(type, type == SupplierOrder ? supplier : bakery, {{hammer}}));
        EXPECT_THAT(text, HasSubstr("Martelo"));
        // Compares two truths, so it checks both directions: the simplified invoice must lack the
        // warning and the other kinds must have it. The ATCUD check works the same way for the
        // supplier order.
        EXPECT_EQ(text.find("não serve de fatura") == std::string::npos, type == SimplifiedInvoice);
        EXPECT_EQ(text.find("ATCUD:") == std::string::npos, type == SupplierOrder);
    }
}

TEST_F(SalePrintTest, NamesAreThoseOfTheDocumentsOwnRecords)
{
    const auto seller = [](const char *code) {
        return InsertRow("VENDEDORES", {{"ID_EMPRESA", 1}, {"DESCRICAO", "Rui"}, {"CODIGO", code}}, "CODIGO_VENDEDOR");
    };
    // A first seller with the same name but another code, so a lookup by name could return R1
    // instead of the document's own R2.
    seller("R1");
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET DESCRICAO = 'Fatura da casa' WHERE ID_EMPRESA = 1 AND CODIGO_TIPO = 1");
    TSaleFields fields({.type = ClientType::Invoice, .salesman = seller("R2")}, ask);
    const auto text = [&fields](TSalesField field) {
        QVariant value;
        QImage image;
        fields.OnValue()({.kind = TTemplateKind::Document, .pass = TTemplatePass::Value, .fieldId = int(field)}, value,
                         image);
        return value.toString();
    };
    EXPECT_EQ(text(TSalesField::SellerCode), "R2");
    EXPECT_EQ(text(TSalesField::Type), "Fatura da casa");
}

TEST_F(SalePrintTest, TheCodeAddsUpToTheHeader)
{
    SetCompany({{"IVA_INC", true}, {"CONTRIBUINTE", "PT 500 000 000"}});
    // 3 x 0.68 less 25% is 1.53 and 2 x 28.02 less 25% is 42.03, together 43.56 with VAT. At 6%
    // that splits into 41.09 and 2.47, which must add up to the total exactly.
    TClientDoc doc = Stored(Issue(ClientType::SimplifiedInvoice, 0, {{bread, 3, 0.68, 25}, {bread, 2, 28.02, 25}}));
    EXPECT_EQ(BuildQRCodeContentAT(doc).left(24), "A:500000000*B:999999990*");
    EXPECT_EQ(Amounts(BuildQRCodeContentAT(doc)), "PT*I3:41.09*I4:2.47*N:2.47*O:43.56");

    const auto line = [](double net, const TLineVAT &vat, double withholding = 0) {
        return TDocLine{.description = "X", .quantity = 1, .subTotal = {net}, .vat = vat, .withholding = withholding};
    };
    // Expected amounts by case. Withholding appears under P without lowering O: 100.00 plus 23.00
    // stays 123.00. Regions come out as PT, PT-AC, PT-MA whatever the order of the lines. Without
    // a region on the line, an invoice still writes PT, while a quote writes 0.
    const struct
    {
        const char *name;
        TClientType type;
        std::vector<TDocLine> lines;
        const char *amounts;
    } cases[] = {
        {"withholding", ClientType::Invoice, {line(100, {23}, 25)}, "PT*I7:100.00*I8:23.00*N:23.00*O:123.00*P:25.00"},
        {"three regions",
         ClientType::Invoice,
         {line(100, {22, "", "", "PT-MA"}), line(100, {9, "", "", "PT-AC"}), line(100, {6, "", "", "PT"})},
         "PT*I3:100.00*I4:6.00*J1:PT-AC*J5:100.00*J6:9.00*K1:PT-MA*K7:100.00*K8:22.00*N:37.00*O:337.00"},
        {"an invoice names its region", ClientType::Invoice, {line(10, {0, "", "M99"})}, "PT*L:10.00*N:0.00*O:10.00"},
        {"a quote need not", ClientType::Quote, {line(10, {0, "", "M13"})}, "0*L:10.00*N:0.00*O:10.00"},
    };
    for (const auto &c : cases) {
        doc.type = c.type;
        doc.lines.rows = c.lines;
        // Totals are recalculated because the document is reused, and those of the previous case
        // would otherwise remain.
        doc.totals = SaleTotals(doc.lines);
        EXPECT_EQ(Amounts(BuildQRCodeContentAT(doc)), c.amounts) << c.name;
    }
    doc.type = ClientType::TransportGuide;
    doc.state = DocState::Cancelled;
    // The lines of the last case, worth 10.00, are still in the document, yet this call must give
    // zero amounts.
    EXPECT_EQ(Amounts(BuildQRCodeContentAT(doc, true)), "0*N:0.00*O:0.00");
    EXPECT_TRUE(BuildQRCodeContentAT(doc).contains("*E:A*"));
}

TEST_F(SalePrintTest, TheCodeDoesNotFollowTheClientsCard)
{
    const int abroad = ReadValue("SELECT ID_NACION FROM LIVRO_NACION WHERE NAC_ABREV = 'NO'").toInt();
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"CONTRIBUINTE", ""}});
    for (const auto &[client, number] : {std::pair(garage, "999999990"), {bakery, "501964843"}}) {
        // This client's tax number was emptied above, so issuing raises a prompt that the bakery's
        // invoice does not, and the code carries 999999990.
        if (client == garage)
            ask.Expect("NIF inválido");
        const TClientDoc doc = Stored(Issue(ClientType::Invoice, client, {{hammer}}));
        const QString printed = BuildQRCodeContentAT(doc);
        EXPECT_TRUE(printed.contains(QString("*B:%1*C:PT*").arg(number)));
        UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", client}}, {{"ID_NACION", abroad}});
        // The document in memory is unchanged and only the client's card has moved abroad, so a
        // difference here would mean that the code reads the card.
        EXPECT_EQ(BuildQRCodeContentAT(doc), printed);
    }
}

TEST_F(SalePrintTest, TablesCutNoRateAndMixNoUnits)
{
    EXPECT_EQ(VATTableText({{6, 1, 0.06}, {13.5, 100, 13.5}}, "0.00 €"),
              "   6%        1,00        0,06\r\n13,5%      100,00       13,50\r\n");
    const TDocLines lines{
        {{.unit = "CM", .quantity = 10}, {.unit = "M", .quantity = 2}, {.unit = "m", .quantity = 0.5}}};
    // M and m add up to 2.5 under one unit, while CM stays separate and is not converted. Numbers
    // and units are padded to a common width, hence the spaces.
    EXPECT_EQ(UnitTotalsOf(lines).units, (QStringList{" 10 CM", "2,5 M "}));
    EXPECT_EQ(DocFileName("Fatura/recibo (NIF../x)"), "Fatura-recibo (NIF..-x)");
}

TEST_F(SalePrintTest, ATemplateMustShowWhatItsDocumentNeeds)
{
    const int code = Issue(ClientType::Invoice, bakery, {{hammer}});
    const TTemplate whole = SalesTemplateOf(ClientType::Invoice);
    // Removes the given fields from a copy of the full template and returns the reason for
    // refusal, which is empty when the template is accepted.
    const auto refusal = [&](TClientDoc doc, const QList<int> &fields, bool chained = false) {
        TTemplate lacking = whole;
        lacking.items.removeIf(
            [&](const TTemplateItem &item) { return item.IsField() && fields.contains(item.fieldId); });
        return RefuseSaleTemplate(doc, lacking, chained).toStdString();
    };
    TClientDoc doc = Stored(code);
    EXPECT_EQ(refusal(doc, {}), "");
    EXPECT_THAT(
        refusal(doc, {2000, 4, 76, 62}),
        HasSubstr(
            "obrigatórios:\r\r• \"Cliente: Morada\".\r• \"Docum.: Código QR AT\".\r\rCampos visíveis obrigatórios, alternativos:\r\r• \"Docum.: IVAS"));
    EXPECT_THAT(refusal(doc, {2000}, true), HasSubstr("não está validado"));
    EXPECT_THAT(refusal(doc, {109}), Not(HasSubstr("Regime de IVA")));
    // Lacking field 109 is no reason for this refusal until the series is of the cash VAT kind.
    doc.seriesKind = SeriesKind::CashVAT;
    EXPECT_THAT(refusal(doc, {109}), HasSubstr("Regime de IVA"));
    SetCompany({{"CONTRIBUINTE", "123"}});
    EXPECT_THAT(refusal(doc, {}), HasSubstr("NIF da empresa"));
}

TEST_F(SalePrintTest, ARunPassesOverAnAlteredDocument)
{
    QList<int> codes;
    for (int i = 0; i < 4; ++i)
        codes << Issue(ClientType::Invoice, bakery, {{hammer}});
    // Changes a stored line behind the program's back, so the document no longer matches what was
    // issued.
    ExecSQL("UPDATE DOC_DUMP_CLI SET QUANTIDADE = 9 WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", codes[0]}});
    ask.Expect("não pode ser exportado");
    EXPECT_EQ(ExportDocPDFNamed(codes[0], ask).fileName, "");
    EXPECT_EQ(ExportDocPDFNamed(codes[1], ask).displayName, "Fatura nº 1 2601000002.pdf");

    QList<int> templates;
    // Really prints just the altered document; for the others it reports template 7 without
    // printing. The template asked for in each call is recorded.
    const TPrintDoc print = [&](int code, const TDocPrintRequest &request) {
        templates << request.templateId;
        return code == codes[0] ? PrintSale(code, ask, request) : TDocPrintResult{7};
    };
    TImp_SerieDlg dialog({ClientType::Invoice, false, "Faturas", print}, nullptr);
    dialog.show();
    QTest::keyClicks(dialog.nDe, "2601/1");
    QTest::keyClicks(dialog.nA, "3");
    answers.Expect("Intervalo incorreto.");
    dialog.btImprim->click();
    dialog.nA->setText("2601000003");
    SavePicture(&dialog, "impressao-em-serie");
    ask.Expect("Documento 2601/000001 não pode ser impresso");
    dialog.btImprim->click();
    // The refused document yields no template, so the second is still asked for with 0, and the
    // third reuses the 7 reported by the second. The fourth invoice lies outside the range.
    EXPECT_EQ(templates, (QList<int>{0, 0, 7}));
    EXPECT_FALSE(dialog.isVisible());
}

TEST_F(SalePrintTest, AListWaitsUntilThePrinterIsInOrder)
{
    const CupsServer cups;
    QList<int> codes;
    for (int i = 0; i < 3; ++i)
        codes << Issue(ClientType::Invoice, bakery, {{hammer}});
    QStringList told;
    OnPaperLost = [&told](const QString &failure) { told << failure; };
    // The handler outlives the test but refers to a local list, so it must be cleared before that
    // list is destroyed.
    const auto forget = qScopeGuard([] { OnPaperLost = {}; });
    const TPrintDoc print = [this](int code, const TDocPrintRequest &request) { return PrintSale(code, ask, request); };
    TImp_SerieDlg dialog({ClientType::Invoice, false, "Faturas", print}, nullptr);
    dialog.SetList(codes, "Três faturas");
    dialog.show();
    const QByteArray address = qgetenv("CUPS_SERVER");
    // Nobody answers those who hand the paper over.
    qputenv("CUPS_SERVER", "127.0.0.1:9");
    dialog.btImprim->click();
    EXPECT_TRUE(dialog.isVisible());
    // What is lost before the next one is handed over has a message of its own.
    for (const char *number : {"2601/000001", "2601/000002", "2601/000003"})
        EXPECT_EQ(told.join(' ').count(number), 1) << told.join(' ').toStdString();

    qputenv("CUPS_SERVER", address);
    // The list is handed over again in full. The copies still read "Original", so the failed
    // attempt did not use up the originals.
    dialog.btImprim->click();
    EXPECT_FALSE(dialog.isVisible());
    for (const int job : {1, 2, 3})
        EXPECT_THAT(OnPaper(cups.Job(job)), HasSubstr("Original"));
}
