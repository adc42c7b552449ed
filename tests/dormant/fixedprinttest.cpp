/*
 * Prints sales documents with the fixed layouts, through a CUPS server run by the test, and looks
 * for the expected text in the jobs that arrive. The fixture links PrintFixed into the sales code
 * and picks the layout through the global FixedModel(). A test usually issues a document, blanks
 * its signature, prints it and reads the job back as PDF text. Jobs are read by a running count,
 * so prints and reads have to keep the same order. Text tickets are also checked straight from
 * TicketText, with no printer.
 */
#include "certification/seal.h"
#include "dormant/print/fixedlayouts.h"
#include "dormant/print/fixedprint.h"
#include "dormant/print/fixedticket.h"
#include "sales/print/saleprint.h"
#include "tests/printing/printed.h"
#include "tests/sales/business.h"
#include "tests/support/cupsserver.h"
#include "tests/support/paths.h"

#include <gmock/gmock.h>

using namespace ClientType;
using testing::HasSubstr;
using testing::Not;

namespace {

class FixedPrint : public BusinessTest
{
protected:
    FixedPrint()
    {
        // CUPS takes its default destination from PRINTER, so a print that names no printer still
        // reaches the test server.
        qputenv("PRINTER", CupsServer::Printer);
        Links().printFixed = PrintFixed;
    }
    ~FixedPrint() override
    {
        // The model and the print settings are global and outlive the fixture; left as they are,
        // they would leak into the next test.
        FixedModel() = TFixedModel::Off;
        WritePrintSettings({});
        qunsetenv("PRINTER");
    }

    // As documents were before there were signatures.
    int Unsigned(TClientType type, const std::vector<TItem> &items)
    {
        // The document is issued and signed as usual, and HASH is blanked afterwards. The update
        // runs inside ChangeSealedDoc because the row is already sealed by then.
        const int code = Issue(type, bakery, items);
        TTransaction transaction;
        EXPECT_TRUE(ChangeSealedDoc(code, SealRule::Strict, [code] {
            UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}}, {{"HASH", ""}});
        }));
        transaction.Commit();
        return code;
    }
    int Print(int code, TFixedModel model, bool ticket = false)
    {
        // The model stays set after the call, until the next Print or the destructor.
        FixedModel() = model;
        return PrintSale(code, ask, {.ticket = ticket, .preview = false}).templateId;
    }
    // Of the printer's next job.
    std::vector<std::string> Pages(const CupsServer &printer, const QString &picture = "fixo")
    {
        QFile file(BuildPath("pictures/" + picture + ".pdf"));
        // The default picture is a scratch file in the data folder; other names are written to the
        // build's pictures folder.
        if (picture == "fixo")
            file.setFileName(dataFolder.filePath("fixo.pdf"));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        // Counts up before reading, so the first call takes job 1. A job that is printed but not
        // read here would shift all later reads by one.
        file.write(printer.Job(++m_jobs).document);
        file.close();
        std::vector<std::string> pages;
        for (const QString &page : PdfTexts(file.fileName()))
            pages.push_back(page.toStdString());
        return pages;
    }
    static void SetCopies(TClientType type, int copies)
    {
        // COPIAS counts what comes after the original: 4 gives five jobs, and 0 still prints one.
        ExecSQL("UPDATE TIPOS_DOCUMENTO SET COPIAS = :COPIAS WHERE CODIGO_TIPO = :TIPO",
                {{"COPIAS", copies}, {"TIPO", type}});
    }

private:
    int m_jobs = 0;
};

}  // namespace

TEST_F(FixedPrint, InvoicesHaveTheirTotalsOnTheLastPageUnlessTheyAreSigned)
{
    const CupsServer printer;
    const int signedInvoice = Issue(Invoice, bakery, {{repair}});
    // Sixty hammers at 12,30 make 738,00 and ten loaves at 2,12 make 21,20, together 759,20. The
    // many rows force a second page, and the bread, issued last, must share the last page with the
    // total.
    std::vector<TItem> items(60, {hammer});
    items.push_back({bread, 10});
    const int code = Unsigned(Invoice, items);
    for (const TFixedModel model :
         {TFixedModel::Invoice1, TFixedModel::Invoice2, TFixedModel::Invoice3, TFixedModel::BuiltIn}) {
        SCOPED_TRACE(int(model));
        SetCopies(Invoice, 0);
        EXPECT_EQ(Print(code, model), FixedLayoutId);
        const auto pages = Pages(printer, "fixo-" + QString::number(int(model)));
        ASSERT_GE(pages.size(), 2u);
        EXPECT_THAT(pages.front(), HasSubstr("Pág. 1/" + std::to_string(pages.size())));
        EXPECT_THAT(pages.front(), Not(HasSubstr("759,20")));
        EXPECT_THAT(pages.back(), testing::ContainsRegex("Pão de mistura.*06%.*23%.*759,20"));
        // The first letter is left out so that the amount in words matches with a capital or a
        // small one.
        EXPECT_THAT(pages.back(), HasSubstr("etecentos e cinquenta e nove"));
    }

    EXPECT_GT(Print(signedInvoice, TFixedModel::BuiltIn), 0);
    EXPECT_THAT(Pages(printer).front(), HasSubstr("ATCUD:"));
}

TEST_F(FixedPrint, CopiesAreNamedAndAGuideHasAllItsGoods)
{
    const CupsServer printer;
    SetCopies(TransportGuide, 4);
    const int code = Unsigned(TransportGuide, {{hammer}, {bread}, {wine}});
    for (const TFixedModel model : {TFixedModel::CarrierGuide, TFixedModel::BuiltIn}) {
        Print(code, model);
        for (int copy = 0; const char *name : {"Original", "Duplicado", "Triplicado", "Quadruplicado", "Cópia"}) {
            const auto pages = Pages(printer, "guia-" + QString::number(int(model)));
            ASSERT_EQ(pages.size(), 1u);
            EXPECT_THAT(pages[0], testing::ContainsRegex(std::string(name) + ".*Martelo.*Pão.*Vinho"));
            // Copies are counted from 0, so the fourth and fifth carry the notice, and only in the
            // built-in layout.
            EXPECT_EQ(pages[0].find("não válida") != std::string::npos, copy++ >= 3 && model == TFixedModel::BuiltIn);
        }
    }
}

TEST_F(FixedPrint, ATicketIsTextWithoutCommandsFromItsData)
{
    TClientDoc doc = Stored(Issue(Invoice, bakery, {{bread, 10, {}, 10}}));
    // The escape character and the line break must go, while \x70 is a plain "p" and stays: the
    // name prints as "Zep Lda", without its accent.
    doc.name = "Zé\x1b\x70\n Lda";
    const TFixedDoc fixed(doc);
    const QByteArray text = TicketText(fixed, TTicketPrinterKind::Text);
    EXPECT_TRUE(text.startsWith("\aFatura n.: 2601/000001\n"));
    EXPECT_TRUE(text.endsWith("-\n\n\n\n\n\n\n\n\n\x1b\x64\x01"));
    // The one escape left is the ticket's own closing command.
    EXPECT_EQ(text.count('\x1b'), 1);
    // 10 x 2,00 is 20,00; 10% off leaves 18,00, on which 6% VAT is 1,08, hence 19,08.
    for (const char *rows : {"Cliente: Zep Lda\n",
                             "PAO        Pao de mistura             6%\n"
                             "             2,00 X 10           20,00 Eur\n\n"
                             "---------------------------------TOTAL--\n"
                             "     TOTAL ILIQUIDO              20,00 Eur\n"
                             "     TOTAL DESCONTO               2,00 Eur\n"
                             "     TOTAL IVA                    1,08 Eur\n"
                             "     TOTAL                       19,08 Eur\n"})
        EXPECT_THAT(text.toStdString(), HasSubstr(rows));
    const std::string withVAT = TicketText(fixed, TTicketPrinterKind::Text2).toStdString();
    // This kind shows the price with VAT, before the discount: 2,00 plus 6% is 2,12.
    EXPECT_THAT(withVAT, HasSubstr("       2,12 X 10                21,20 Eur\n"));
    EXPECT_THAT(withVAT, HasSubstr("Discriminacao do IVA\n06% : 1,08 Eur (18,00 Eur)\n\n\nModo"));
    EXPECT_TRUE(TicketText(fixed, TTicketPrinterKind::Text3).endsWith('\n'));
}

TEST_F(FixedPrint, ATicketGoesToTheReceiptPrinter)
{
    const CupsServer printer;
    const int code = Unsigned(Invoice, {{hammer, 2}});
    // Without a receipt printer in the settings the print ends in a message and sends no job, so
    // the next one is still job 1.
    ask.Expect("nenhuma impressora de talões");
    EXPECT_EQ(Print(code, TFixedModel::BuiltIn, true), 0);

    WritePrintSettings({CupsServer::Printer, TTicketPrinterKind::EpsonTM88});
    Print(code, TFixedModel::BuiltIn, true);
    const auto pages = Pages(printer, "talao-fixo");
    ASSERT_EQ(pages.size(), 1u);
    EXPECT_THAT(pages[0], testing::ContainsRegex("Fatura nº.*MARTELO.*TOTAL 24,60"));
    WritePrintSettings({CupsServer::Printer, TTicketPrinterKind::Text});
    Print(code, TFixedModel::BuiltIn, true);
    // The text kind sends raw bytes and not a PDF, so the job is asked for by number instead of
    // through Pages.
    EXPECT_TRUE(printer.Job(2).document.startsWith("\aFatura"));
}
