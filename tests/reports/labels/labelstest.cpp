/*
 * Checks label printing at three levels: the layout functions against sheet measures in
 * millimetres, the barcode queue as rows of AUX_BARRAS, and the two label dialogs driven by keys
 * and clicks. Laid out pages are read back as texts with their places, and the barcode sheets are
 * also turned into pixels and scanned. What a dialog prints goes to a CupsServer, whose job is
 * saved as a PDF and read again. Queued labels stay in the table between steps, so later
 * expectations in a test build on earlier ones.
 */
#include "purchases/form/etiq2std.h"
#include "reports/labels/barrasdlg.h"
#include "reports/labels/maildlg.h"
#include "tests/printing/printed.h"
#include "tests/purchases/purchases.h"
#include "tests/support/cupsserver.h"
#include "tests/support/picture.h"
#include "tests/support/typing.h"

namespace {

// A sheet as it is sold, in millimetres.
struct TDieCut
{
    QPointF corner;
    QSizeF label;
    double gap = 0;

    // Rows and columns count from 0. The gap lies between columns, while rows touch. With corner
    // (4.7, 12.9), a label of 99.1 by 33.9 and a gap of 2.5, At(1, 1) begins at (106.3, 46.8).
    QRectF At(int row, int column) const
    {
        return {corner + QPointF(column * (label.width() + gap), row * label.height()), label};
    }
};

class LabelsTest : public PurchasesTest
{
protected:
    static QStringList Queue()
    {
        QStringList queue;
        for (const TRow &row : ReadRows("SELECT * FROM AUX_BARRAS ORDER BY ID"))
            queue << QStringList{row.Text("REFERENCIA"), row.Text("PRECO1"), row.Text("QTD"), row.Text("ORIGEM")}.join(
                ' ');
        return queue;
    }
    static QStringList TextsInside(const TReportPages &pages, int page, const QRectF &label)
    {
        QStringList texts;
        for (const TReportLine &line : pages.Lines(page)) {
            // The label is in millimetres and the extents are in report units, hence Mm(1). A text
            // that crosses the label's edge is left out, so it fails a comparison just as a
            // missing text does.
            if (QRectF(label.topLeft() * Mm(1), label.size() * Mm(1)).contains(line.extent))
                texts << line.text;
        }
        return texts;
    }
    QString Printed(const CupsServer &printer)
    {
        // The file is closed, and so flushed, on return; callers open it again by name. A second
        // call in the same test overwrites it.
        QFile file(dataFolder.filePath("job.pdf"));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(printer.Job().document);
        return file.fileName();
    }
};

TEST_F(LabelsTest, EachLabelPeeledOffItsSheetIsWholeAndScans)
{
    constexpr int Dpi = 300;
    const struct
    {
        TDieCut cut;
        QString longest;
    } sheets[] = {{{{8.1, 13.3}, {64.6, 33.8}}, "ABC-1234567890.XY/Z0"}, {{{0, 0}, {52.5, 29.7}}, "ABC-1234567890.X"}};
    for (size_t format = 0; format < std::size(sheets); ++format) {
        const auto &[cut, reference] = sheets[format];
        const TLabelSheet &sheet = BarcodeSheets()[format];
        SCOPED_TRACE(sheet.name.toStdString());
        // References of 20 and 16 characters are the longest that these two sheets take: one more
        // digit must be refused.
        EXPECT_EQ(ReferenceObstacle(reference, sheet), "");
        EXPECT_NE(ReferenceObstacle(reference + '1', sheet), "");
        const QString description(30, 'M');
        TReport report;
        LayOutBarcodeLabels(report, sheet, 0, {{reference, description, {1234.5}, sheet.Labels()}});
        const auto pages = report.Generate();
        ASSERT_EQ(pages->Count(), 1);
        const QString file = dataFolder.filePath("sheet");
        pages->SavePdf(file, {});
        // With -singlefile, pdftoppm adds no page number, so the picture is the given name plus
        // ".png".
        OutputOf("pdftoppm", {"-r", QString::number(Dpi), "-gray", "-singlefile", "-png", file, file});
        const QImage paper(file + ".png");

        const int across = int(sheet.columns.size());
        for (int label = 0; label < sheet.Labels(); ++label) {
            const QRectF place = cut.At(label / across, label % across);
            // The label's first text is skipped. Description and reference must lie wholly inside,
            // in this order, on the middle rows too.
            EXPECT_EQ(TextsInside(*pages, 0, place).mid(1), QStringList({"Desc: " + description, reference})) << label;
            // The first and last rows are cut out and scanned; for the labels between them the
            // text check has to do.
            if (label >= across && label < sheet.Labels() - across)
                continue;
            // Millimetres become pixels by 300 / 25.4, so a label of 64.6 mm is about 763 pixels
            // wide. The copy ends at the cut, so a code that ran over it would be scanned
            // incomplete.
            paper.copy(QRectF(place.topLeft() * Dpi / 25.4, place.size() * Dpi / 25.4).toRect()).save(file + "1.png");
            EXPECT_EQ(CodeIn(file + "1.png"), reference) << label;
        }
    }
}

TEST_F(LabelsTest, AddressesStartAtTheChosenLabelAndStayOnIt)
{
    const TDieCut cuts[] = {{{4.7, 12.9}, {99.1, 33.9}, 2.5}, {{0, 0.5}, {105, 37}}, {{0, 6}, {105, 57}}};
    const QString longName = "Sociedade Agrícola e Comercial dos Produtores Reunidos de Trás-os-Montes, Limitada";
    for (size_t format = 0; format < std::size(cuts); ++format) {
        const TLabelSheet &sheet = AddressSheets()[format];
        SCOPED_TRACE(sheet.name.toStdString());
        TReport report;
        // Row and column count from 1 here, but from 0 in At. Starting at the last label with one
        // address more than a sheet holds puts one address on page 0, hence its four lines, and
        // fills page 1.
        LayOutAddressLabels(report, sheet, sheet.rows, 2,
                            QList<TAddressLabel>(1 + sheet.Labels(), {longName, "Rua", "Vila", "5000-001", "Suíça"}));
        const auto pages = report.Generate();
        ASSERT_EQ(pages->Count(), 2);
        const QStringList whole{longName, "Rua", "5000-001 Vila", "SUÍÇA"};
        EXPECT_EQ(pages->Lines(0).size(), 4u);

        TReport streets;
        const QString street =
            "Avenida Engenheiro Duarte Pacheco, Edifício das Amoreiras, Torre 2, 14.º andar, sala C-1407";
        LayOutAddressLabels(streets, sheet, 1, 1, {{"Ana", street, "Lisboa", "1070-102", "Portugal"}});
        const auto shown = streets.Generate();
        const QStringList texts = TextsInside(*shown, 0, cuts[format].At(0, 0));
        // Name, two lines of street, town and country make five. Joining the halves with a space
        // must give back the street, so the break falls between words and loses nothing.
        ASSERT_EQ(texts.size(), 5);
        EXPECT_EQ(texts[1] + ' ' + texts[2], street);
        EXPECT_EQ(TextsInside(*pages, 0, cuts[format].At(sheet.rows - 1, 1)), whole);
        for (int label = 0; label < sheet.Labels(); ++label)
            EXPECT_EQ(TextsInside(*pages, 1, cuts[format].At(label / 2, label % 2)), whole) << label;
    }
}

TEST_F(LabelsTest, QueueKeepsWholeReferencesAndFinishedLines)
{
    const int tyre = AddArticle("PNEU-205-55-R16-91V-INVERNO", "Pneu", 100);
    AddEcoTax(tyre, "EV", "PNEUS", 1);
    QueueLabels(Purchase(SupplierType::Invoice, {{tyre, 4}}).doc.lines, {LoadPriceLists().first().priceList});
    // The price holds the eco tax and VAT: (100 + 1) * 1.23 = 124.23.
    EXPECT_EQ(Queue(), QStringList{"PNEU-205-55-R16-91V-INVERNO 124.23 4 EF"});

    TBarrasDlg dialog;
    dialog.show();
    TypeInto(&dialog, "martelo\n2,7\n");
    dialog.IVA->setChecked(false);
    AddArticle("7", "Copo", 2);
    ScanInto(&dialog, "7");
    TypeInto(&dialog, "5601234567892\n\n");
    // The 2,7 becomes 2 labels. Unticking IVA affects the lines added afterwards: the first hammer
    // keeps 12.3 and the later one gets 10. The 13 digits are resolved to MARTELO.
    const QStringList queued{"PNEU-205-55-R16-91V-INVERNO 124.23 4 EF", "MARTELO 12.3 2 MN", "7 2 1 MN",
                             "MARTELO 10 1 MN"};
    EXPECT_EQ(Queue(), queued);
    SavePicture(&dialog, "barcodelabels");

    // An unknown reference opens the article choice. Cancelling keeps the typed text in the cell,
    // and Escape then drops it without queueing anything.
    answers.Expect("Seleção de Artigo", "Cancelar");
    TypeInto(&dialog, "nada\n");
    EXPECT_EQ(dialog.DBGrid1->currentIndex().data(), "nada");
    QTest::keyClick(dialog.DBGrid1, Qt::Key_Escape);
    dialog.DBGrid1->GoTo(0, TBarrasDlg::Reference);
    answers.Expect("Seleção de Artigo", "Cancelar");
    TypeInto(&dialog, "\n");
    EXPECT_EQ(Queue(), queued);

    dialog.DBGrid1->GoTo(0, TBarrasDlg::Quantity);
    // No Enter follows the 8, so closing the dialog has to store the open cell. The change by hand
    // also turns the line's origin from EF to MN.
    TypeInto(&dialog, "8");
    dialog.btFechar->click();
    EXPECT_EQ(Queue().first(), "PNEU-205-55-R16-91V-INVERNO 124.23 8 MN");

    SetCurrentUser(2);
    EXPECT_FALSE(TBarrasDlg().btEliminar->isEnabled());
}

TEST_F(LabelsTest, BeginWithThePricesOfNewSales)
{
    for (const char *name : {"Campanha", "Verão"}) {
        const int list = InsertRow("PRECARIO", {{"ID_EMPRESA", 1}, {"PRECO_DESCRICAO", name}}, "ID_PRECO");
        // The preference switches between list 1 and the new list, so a dialog that began with a
        // fixed entry would fail one of the two.
        for (const int preferred : {1, list}) {
            WritePreferences(AllUsers, {.sales = {.priceList = preferred}});
            EXPECT_EQ(TBarrasDlg().DESC_PRECO1->Key(), preferred) << name;
            EXPECT_EQ(TEtiq2Std({}, nullptr).Precario->currentData(), preferred) << name;
        }
    }
}

TEST_F(LabelsTest, TellsBeforePrintingWhatWillNotScan)
{
    const CupsServer printer;
    const TLabelOptions options{LoadPriceLists().first().priceList};
    QueueLabel(AddArticle("lixa", "Lixa", 1), 1, options, "EF");
    QueueLabel(wine, 0, options, "EF");
    QueueLabel(hammer, 20, options, "EF");
    TBarrasDlg dialog;
    dialog.show();
    // The first four places stay free, so the 20 hammer labels spill over: 19 on the first sheet
    // and 1 on the second. The wine has quantity 0 and prints no label.
    dialog.spPrimeira->setValue(5);
    answers.Expect("lixa (Lixa): o código só aceita", "Sim");
    dialog.btImprimir->click();

    const QString file = Printed(printer);
    const QStringList sheets = PdfTexts(file);
    ASSERT_EQ(sheets.size(), 2);
    EXPECT_EQ(sheets[0].count("MARTELO"), 19);
    EXPECT_EQ(sheets[1].count("MARTELO"), 1);
    EXPECT_FALSE(sheets[0].contains("VINHO"));
    EXPECT_EQ(CodeOnPage(file, 2, 300), "MARTELO");

    answers.Expect("Confirma eliminar todos os registos?", "Sim");
    dialog.btEliminar->click();
    EXPECT_EQ(Queue(), QStringList());
}

TEST_F(LabelsTest, MailingPrintsTheFilteredClientsInTheirOrder)
{
    const CupsServer printer;
    AddClient("Ágata Padeira");
    TMailDlg dialog;
    dialog.show();
    dialog.edNome->setText("100%");
    EXPECT_FALSE(dialog.btImprimirTodos->isEnabled());
    dialog.edNome->setText("pad");
    dialog.cbOrdem2->setCurrentText("Nome");
    SavePicture(&dialog, "addresslabels");
    answers.Expect("todos os Clientes 2", "Sim");
    dialog.btImprimirTodos->click();
    // Both names contain "pad". Ágata must come first although Á has a higher character code than
    // P, so sorting by plain codes would fail here.
    EXPECT_TRUE(PdfTexts(Printed(printer)).value(0).contains(QRegularExpression("^Ágata Padeira .* Padaria Central ")));
}

}  // namespace
