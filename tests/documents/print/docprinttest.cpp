/*
 * Follows an issued document on its way out, as an exported file, a preview or paper, and checks
 * when it counts as printed. DCC_PRINTED in the header is the mark that the tests read back.
 * Windows that would wait for a user are answered by steps registered beforehand, and a local CUPS
 * server takes the print jobs.
 */
#include "documents/print/docprint.h"

#include "certification/seal.h"
#include "frame/data/rows.h"
#include "frame/links.h"
#include "platform/paper/barcode.h"
#include "printing/preview/grlimpres.h"
#include "printing/template/template.h"
#include "tests/certification/installation.h"
#include "tests/support/answers.h"
#include "tests/support/cupsserver.h"
#include "tests/support/eventually.h"

class DocPrintTest : public InstallationTest
{
protected:
    int Printed() const
    {
        return ReadValue("SELECT DCC_PRINTED FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :CODE", {{"CODE", code}})
            .toInt();
    }

    // The base fixture is complete by the time members are initialised, so each test finds one
    // document already written.
    const int code = WriteHeader({QDate(2026, 3, 2), QTime(10, 30)}, 123, 1);
    Answers answers;
};

TEST_F(DocPrintTest, AnExportMarksTheDocumentAndHidesNoChange)
{
    SealDoc(code);
    // The amount changes after sealing, which breaks the seal. The last check of this test wants
    // it still broken, since an export that sealed again would hide the change.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}}, {{"VALOR_TOTAL1", 1}});
    // The callback answers the template: before is the reply to its opening pass, and the image
    // goes to the QR code field alone.
    const auto exportWith = [this](int before, const QImage &qrCode) {
        return ExportDocWithTemplate(code, 1, [&](const TTemplateCall &call, QVariant &value, QImage &image) {
            if (call.pass == TTemplatePass::Before)
                value = before;
            else if (call.fieldId == QrCodeField)
                image = qrCode;
        });
    };
    // A reply of -1 calls the export off, so there is no file and the document stays unmarked.
    EXPECT_EQ(exportWith(-1, {}).fileName, "");
    EXPECT_EQ(Printed(), 0);

    // The template has the field, but an empty image does not count as a code.
    EXPECT_FALSE(exportWith(0, {}).hasQrCode);
    const TExportedDoc exported = exportWith(0, QrCodeImage("A:1"));
    EXPECT_TRUE(exported.hasQrCode && QFile::exists(exported.fileName));
    EXPECT_EQ(Printed(), 1);
    EXPECT_FALSE(VerifyDocSeal(code, false));
}

TEST_F(DocPrintTest, APreviewIsTheOriginalOnlyOnceItLeavesTheProgram)
{
    Links().pdfSigning = [] { return TPdfSigning::Preset; };
    // Links is shared by the whole program, so it is reset even when an assertion leaves the test
    // early.
    const auto unlink = qScopeGuard([] { Links() = {}; });
    QString signedFile;
    const auto print = [&] {
        // The second argument stands in for the signing: it notes the file it was given and
        // reports success.
        return PrintIssuedDoc({.docCode = code,
                               .print = {.subType = 1,
                                         .onValue = [](auto &...) {},
                                         .group = TemplateGroup::Sales,
                                         .options = {.exports = {.title = "Fatura n.º 1", .fileName = "Fatura 1"}}}},
                              [&](const QString &fileName, QString &) { return signedFile = fileName, true; });
    };
    // Closing the preview without output must leave the original still to be printed.
    answers.Expect("Fatura n.º 1 - Pré-visualização", &QWidget::close);
    EXPECT_EQ(print(), 0);
    EXPECT_EQ(Printed(), 0);

    // Both answers are registered before print is called, because the call returns only when the
    // windows are done with.
    answers.Expect("Pré-visualização", [](QWidget *preview) {
        GrlImpres->tbExport->click();
        preview->close();
    });
    // The export suggests the document's file name; the test puts its own folder in place and
    // unticks opening the file, which would start another program.
    answers.Expect("Exportar", [this](QWidget *window) {
        auto *dialog = qobject_cast<TGrlExport *>(window);
        EXPECT_TRUE(dialog->eFicheiro->text().endsWith("Fatura 1.pdf"));
        dialog->eFicheiro->setText(folder.filePath("f.pdf"));
        dialog->chkAbrir->setChecked(false);
        dialog->btExportar->click();
    });
    EXPECT_GT(print(), 0);
    EXPECT_EQ(Printed(), 1);
    EXPECT_NE(signedFile, "");
}

TEST_F(DocPrintTest, AnOriginalThatThePrinterRefusedLaterIsStillToCome)
{
    const CupsServer server;
    // Nobody answers those who hand the paper over.
    qputenv("CUPS_SERVER", "127.0.0.1:9");
    bool told = false;
    OnPaperLost = [&told](const QString &) { told = true; };
    // Both hooks are global, and the first one refers to a local variable, so neither may outlive
    // the test.
    const auto forget = qScopeGuard([] {
        OnPaperLost = {};
        TTransaction::atCommit = {};
    });
    // The server that is away in the second round is the database, not the printer: the commit
    // that takes the mark back fails.
    for (const bool isServerAway : {false, true}) {
        SCOPED_TRACE(isServerAway);
        // Handing over the job succeeds, and the document counts as printed until the refusal
        // arrives.
        EXPECT_GT(PrintDocWithTemplate({.docCode = code,
                                        .print = {.subType = 1,
                                                  .onValue = [](auto &...) {},
                                                  .group = TemplateGroup::Sales,
                                                  .options = {.previewAllowed = false}}}),
                  0);
        EXPECT_TRUE(WasDocPrinted(code));
        // Set only after printing, so that the mark itself could still be committed.
        if (isServerAway)
            TTransaction::atCommit = [] { throw EDatabaseError(EDatabaseError::ConnectionLost, "Sem rede"); };
        // The exchange clears the flag, so the second round has to be told anew.
        ASSERT_EVENTUALLY(std::exchange(told, false));
        // In the first round the mark is taken back to 0. In the second it stays 1 in the table,
        // yet WasDocPrinted must say no, so it cannot rely on the table alone.
        EXPECT_EQ(Printed(), isServerAway);
        EXPECT_FALSE(WasDocPrinted(code));
    }
}

TEST_F(DocPrintTest, TheTaxNumberOfAnotherUnionCountryHasItsCode)
{
    const auto nation = [](const QString &abbreviation) {
        return ReadValue("SELECT ID_NACION FROM LIVRO_NACION WHERE NAC_ABREV = :CODE", {{"CODE", abbreviation}});
    };
    const struct
    {
        // Spain is in the union, so its code goes with the number; Brazil is not, so it does not.
        // For PT the code is added only when the street or the country is missing, and a missing
        // country counts as PT.
        const char *billedIn, *street, *country;
        bool withCountry;
    } cases[] = {{"PT", "Rua 1", "PT", false},
                 {"PT", "", "PT", true},
                 {"ES", "Calle 1", "ES", true},
                 {"BR", "Rua 1", "BR", false},
                 {"", "Rua 1", "PT", true}};
    for (const auto &c : cases) {
        SCOPED_TRACE(testing::Message() << c.billedIn << " " << c.street);
        // The same document is rewritten for each case; an abbreviation that is not found gives 0
        // as the country.
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}},
                  {{"DCC_ID_NACION_FAT", nation(c.billedIn).toInt()}, {"DCC_MORADA_FAT", c.street}});
        EXPECT_EQ(PrepareDocPrintCountry(code).code, c.country);
        EXPECT_EQ(PrepareDocPrintCountry(code).nifWithCountry, c.withCountry);
    }
}
