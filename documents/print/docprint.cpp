/*
 * Prints or exports a stored client document through a template and keeps its DCC_PRINTED mark in
 * step. The mark is set once the template reports success. When an original turns out to be lost,
 * its code goes into lostOriginals, which overrules the stored mark until a later marking commits.
 * That set lives in memory, so it ends with the program.
 */
#include "documents/print/docprint.h"

#include "frame/data/rows.h"
#include "frame/links.h"
#include "frame/start/startup.h"
#include "printing/template/template.h"

#include <QCoreApplication>
#include <QSet>
#include <QTimer>

bool IsOtherUnionCountry(const QString &code)
{
    static const QStringList Countries = {"DE", "AT", "BE", "BG", "HR", "CY", "DK", "SK", "SI", "ES", "EE", "FI", "FR",
                                          "GR", "HU", "IE", "IT", "LV", "LT", "LU", "MT", "NL", "PL", "CZ", "RO", "SE"};
    return Countries.contains(code);
}

TDocPrintCountry PrepareDocPrintCountry(int docCode)
{
    const std::optional<TRow> row = ReadRow(
        "SELECT D.DCC_MORADA_FAT, BILLED.NAC_ABREV AS BILLED_IN, OWN.NAC_ABREV AS CLIENT_IN FROM DOC_CAB_CLI D"
        " LEFT JOIN LIVRO_NACION BILLED ON BILLED.ID_NACION = D.DCC_ID_NACION_FAT"
        " LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = D.CODIGO_CLIENTE"
        " LEFT JOIN LIVRO_NACION OWN ON OWN.ID_NACION = C.ID_NACION"
        " WHERE D.CODIGO_DOCUMENTO = :CODE",
        {{"CODE", docCode}});
    if (!row)
        return {};
    // A billing country on the document wins over the client's own. The code then precedes the tax
    // number if the billing address is blank or the country is another of the Union: with an
    // address, ES gives true, PT and US give false.
    if (const QString billed = row->Text("BILLED_IN").trimmed().toUpper(); !billed.isEmpty())
        return {billed, row->Text("DCC_MORADA_FAT").trimmed().isEmpty() || IsOtherUnionCountry(billed)};
    const QString client = row->Text("CLIENT_IN").trimmed().toUpper();
    // The client's own country keeps nifWithCountry at true; without any country the result is PT.
    return client.isEmpty() ? TDocPrintCountry() : TDocPrintCountry{client};
}

// They are still to come, even where the mark could not be taken back yet.
static QSet<int> lostOriginals;

void MarkDocPrinted(int docCode, bool printed)
{
    TTransaction transaction;
    // Another workstation may be settling the document just now.
    LockRow("DOC_CAB_CLI", "CODIGO_DOCUMENTO", docCode);
    // The old value in the condition makes a repeated call harmless: a second print finds 1
    // already there and changes no row.
    ExecSQL("UPDATE DOC_CAB_CLI SET DCC_PRINTED = :NOW WHERE CODIGO_DOCUMENTO = :CODE AND DCC_PRINTED = :BEFORE",
            {{"NOW", int(printed)}, {"CODE", docCode}, {"BEFORE", int(!printed)}});
    transaction.Commit();
    // This comes after the commit, so that an error before it leaves the code in the set and the
    // document still counts as not printed.
    lostOriginals.remove(docCode);
}

static void TakeBackMark(int docCode)
{
    constexpr int Minute = 60'000;
    const TApart apart;
    try {
        MarkDocPrinted(docCode, false);
    } catch (const EDatabaseError &) {
        // Printer and server may be off together.
        QTimer::singleShot(Minute, qApp, [docCode] {
            // A print that succeeded within the minute has removed the code. Taking the mark back
            // then would make the next print an original again.
            if (lostOriginals.contains(docCode))
                TakeBackMark(docCode);
        });
    }
}

bool WasDocPrinted(int docCode)
{
    return !lostOriginals.contains(docCode)
           && RowExists("SELECT 1 FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :CODE AND DCC_PRINTED <> 0",
                        {{"CODE", docCode}});
}

static int PrintAndMark(const TDocPrint &doc)
{
    const int templateId = PrintTemplateOpt(doc.print);
    if (templateId > 0)
        MarkDocPrinted(doc.docCode);
    return templateId;
}

int PrintDocWithTemplate(const TDocPrint &doc)
{
    bool again = false;
    TDocPrint first = doc;
    if (doc.hasOneOriginal && !WasDocPrinted(doc.docCode)) {
        // This callback refers to a local variable and may run only while this function does. The
        // one for a lost original holds the code by value, so it stays usable afterwards.
        first.print.options.onSecondCopy = [&again] { again = true; };
        first.print.options.onLost = [code = doc.docCode] {
            lostOriginals << code;
            TakeBackMark(code);
        };
    }
    const int templateId = PrintAndMark(first);
    if (again) {
        // Copied from doc and not from first, so the two callbacks set above are left behind and
        // the loss of a second copy does not bring the original back. The template is the one just
        // used, which spares the user another choice.
        TDocPrint second = doc;
        second.print.templateId = templateId;
        PrintAndMark(second);
    }
    return templateId;
}

int PrintIssuedDoc(TDocPrint doc, const TSignFnc &onSign)
{
    const TPdfSigning signing = onSign && Links().pdfSigning ? Links().pdfSigning() : TPdfSigning::Off;
    doc.print.options.exports.sign = {
        .offered = signing != TPdfSigning::Off, .preset = signing == TPdfSigning::Preset, .onSign = onSign};
    return PrintDocWithTemplate(doc);
}

TExportedDoc ExportDocWithTemplate(int docCode, int docType, const TTemplateValueFnc &onValue,
                                   const QString &documentTitle)
{
    bool hasQrCode = false;
    const TTemplatePrint print = {
        .subType = docType,
        .onValue =
            [&](const TTemplateCall &call, QVariant &value, QImage &image) {
                onValue(call, value, image);
                // The caller's function has to run first, since it fills the image. One QR code
                // with a picture is enough, and later fields cannot clear the flag.
                hasQrCode |= call.pass == TTemplatePass::Value && call.fieldId == QrCodeField && !image.isNull();
            },
        .group = TemplateGroup::Sales,
        .title = "Faturação Clientes - Normais",
        .options = {.checkValidated = true},
    };
    const QString fileName = QString("%1/documento-%2.pdf").arg(GetSessionTempDir()).arg(docCode);
    if (ExportTemplatePdf(print, fileName, documentTitle) == 0)
        return {};
    MarkDocPrinted(docCode);
    return {fileName, hasQrCode};
}
