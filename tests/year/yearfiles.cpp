/*
 * Fills a folder with the tax files, public key, sample documents and backup of the played year.
 * WriteYearFiles runs the steps in turn, and Samples picks the documents that WriteSamples then
 * writes as PDF, electronic invoice and request. One TClerk stands in for the user throughout, and
 * what it was last told becomes the reason when a file can't be put in place. The database must
 * already hold the year, including guides that are still pending.
 */
#include "tests/year/yearfiles.h"

#include "atcomm/authority/atrequests.h"
#include "atcomm/einvoice/ubl/ciuspt.h"
#include "backup/runs/backuprun.h"
#include "certification/keys.h"
#include "certification/taxrules.h"
#include "platform/files/outputfile.h"
#include "receivables/receipt/receiptfields.h"
#include "sales/print/saleprint.h"
#include "taxfiles/saft/saftfile.h"
#include "taxfiles/stock/stockfile.h"
#include "taxfiles/transport/pendingguides.h"
#include "tests/year/yearshop.h"

#include <QDir>

static void Write(const QString &fileName, const QByteArray &content)
{
    TOutputFile file(fileName);
    file.write(content);
    file.Commit();
}

// Puts a file that the program named itself under the name wanted here. An empty name means that
// no file was made. QFile::rename does not overwrite, so an existing target also ends in Insist.
static void Move(const QString &file, const QString &target, const TClerk &clerk)
{
    if (file.isEmpty() || !QFile::rename(file, target))
        Insist(TRefusal{clerk.lastTold}, qPrintable("Writing " + target));
}

// Of each type the first document, and the first with each thing that is written in a way of its own.
static std::set<int> Samples()
{
    const QString hasLine =
        "EXISTS (SELECT 1 FROM DOC_DUMP_CLI L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND %1)";
    // Each trait is a condition on the document D, and "1 = 1" accepts them all. The last one
    // finds the long documents, such as those for which AddLines in yearsales.cpp draws 45 lines.
    const QStringList traits{
        "1 = 1",
        "D.RET1 > 0",
        "D.CODIGO_CLIENTE = 0",
        "D.CODIGO_SUBTIPO = " + QString::number(SeriesKind::CashVAT),
        "D.DATA_EMISSAO >= '" + QString::number(TYearShop::Year) + "-04-01' AND D.VALOR_DESCONTO1 > 0",
        hasLine.arg("L.IVA_REGION = 'PT-MA'"),
        hasLine.arg("L.IVA_REGION = 'PT-AC'"),
        hasLine.arg("L.TXT_IVAISE_COD = 'M16'"),
        hasLine.arg("L.DD_TXR_ID > 0"),
        "40 < (SELECT COUNT(*) FROM DOC_DUMP_CLI L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO)"};
    std::set<int> samples;
    for (const QString &trait : traits) {
        // One query for each trait gives at most one document of each type. Those in state 6 are
        // left out, and so are those dated from 1 January of the next year. A document that is
        // first for several traits enters the set once.
        for (const TRow &row : ReadRows("SELECT MIN(D.CODIGO_DOCUMENTO) FROM DOC_CAB_CLI D WHERE D.CODIGO_ESTADO <> 6"
                                        " AND D.DATA_EMISSAO < :FIM AND "
                                            + trait + " GROUP BY D.CODIGO_TIPO",
                                        {{"FIM", QDate(TYearShop::Year + 1, 1, 1)}}))
            samples.insert(row.At(0).toInt());
    }
    return samples;
}

static void WritePdf(const TClientDoc &doc, const QString &fileName, TClerk &clerk)
{
    // Documents that settle nothing are exported under a name that the program chooses, then
    // moved. Settling ones are printed from the receipts template straight to the wanted name.
    if (!IsSettlingDoc(doc.type)) {
        Move(ExportDocPDF(doc.code, clerk).fileName, fileName, clerk);
        return;
    }
    TReceiptFields fields(LoadReceipt(doc.code).value(), clerk);
    if (!ExportTemplatePdf({.subType = doc.type, .onValue = fields.OnValue(), .group = TemplateGroup::Receipts},
                           fileName))
        Insist(TRefusal{clerk.lastTold}, qPrintable("Writing " + fileName));
}

static void WriteSamples(const QDir &folder, TClerk &clerk)
{
    for (const char *kind : {"pdf", "ubl", "soap"})
        folder.mkdir(kind);
    for (const int code : Samples()) {
        const TClientDoc doc = LoadClientDocHeader(code).value();
        // Types without a series class get no files at all.
        if (!SeriesClass(doc.type))
            continue;
        const QString name = QString("%1-%2").arg(doc.type).arg(doc.issue.number);
        WritePdf(doc, folder.filePath("pdf/" + name + ".pdf"), clerk);
        // An electronic invoice is built only when ValidateDoc finds nothing to object to, so a
        // sample can have a PDF and no XML.
        if (IsInvoicingDoc(doc.type) && ValidateDoc(code).isEmpty())
            Write(folder.filePath("ubl/" + name + ".xml"), BuildCIUSPT(code));
        // A settling document has a request only when its series is of cash VAT.
        if (!IsSettlingDoc(doc.type) || doc.seriesKind == SeriesKind::CashVAT)
            Write(folder.filePath("soap/" + name + ".xml"), ATRequestOf(code));
    }
}

void WriteYearFiles(const QString &path)
{
    const QDir folder(path);
    TDice dice(0);
    TClerk clerk(dice);
    const QDate last(TYearShop::Year, 12, 31);
    Write(folder.filePath("public.pem"), SigningKey().PublicKey());
    WriteSaftFile({TSaftMode::Full, {{last.year(), 1, 1}, last}, ServerNow()}, folder.filePath("saft.xml"));
    WriteSaftFile({TSaftMode::Monthly, MonthOf(last), ServerNow()}, folder.filePath("monthly.xml"));
    // Without pending guides there is no period, and value() throws, which main reports as a
    // finding.
    WriteSaftFile({TSaftMode::Transport, PendingGuidesPeriod().value(), ServerNow()}, folder.filePath("transport.xml"));
    WriteStockFile(last, folder.filePath("stock.xml"));
    WriteSamples(folder, clerk);

    // The backup is written into the same folder under a name of its own, then renamed, so that
    // its final name is known beforehand.
    const TBackupResult backup =
        RunBackup(TBackupOrder{.settings = {.folder = path, .verify = true, .compress = true}}, TRunContext{clerk});
    Move(backup.file, folder.filePath("backup.zbk"), clerk);
}
