/*
 * Posts documents in a small shop whose goods start at a stock of 100 each, then checks what the
 * stock file and the inventory screen make of them. File tests write the XML for a day and read it
 * back as short texts. Screen tests queue their answers first and then call ShowStockInventory,
 * because the windows it opens are met by those queued answers. The schema test is skipped where
 * the official file is not at hand.
 */
#include "receivables/cancel.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "taxfiles/stock/stockfile.h"
#include "taxfiles/stock/stockscreen.h"
#include "taxfiles/xmlrecords.h"
#include "tests/frame/fakemainwindow.h"
#include "tests/purchases/purchases.h"
#include "tests/taxfiles/official.h"

#include <QLabel>
#include <QTest>

class StockFileTest : public PurchasesTest
{
protected:
    // "M Martelo 98"
    QStringList Written(const QDate &day)
    {
        // The file object only names the path here. It is opened after WriteStockFile has run, so
        // the texts come from the new content. A run without a result ends the test at value().
        QFile file(path);
        leftOut = WriteStockFile(day, path).value();
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        QStringList products;
        ReadXmlRecords(file, {"StockFile/Stock"}, [&products](const TXmlRecord &stock) {
            products << stock.texts["ProductCategory"] + ' ' + stock.texts["ProductDescription"] + ' '
                            + QString::number(stock.texts["ClosingStockQuantity"].toDouble());
        });
        return products;
    }

    // Every run writes to this one path, so a later file replaces the earlier one.
    const QString path = dataFolder.filePath("stock.xml");
    // Holds the count from the latest call of Written and is overwritten by the next.
    int leftOut = 0;
};

TEST_F(StockFileTest, TakesBackWhatMovedSinceTheDay)
{
    // Bread loses its category, yet the lists below expect it under M like the hammer.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", bread}}, {{"CAT_ARTIGO", ""}});
    Issue(ClientType::Invoice, bakery, {{hammer, 2}, {wine, 100}, {repair}});
    SetDay({2026, 3, 3});
    Issue(ClientType::Invoice, bakery, {{hammer, 5}, {bread, 0.5}});
    Issue(ClientType::Quote, bakery, {{hammer, 7}});
    Issue(ClientType::InternalIn, bakery, {{bread, 3}});
    Buy(SupplierType::Invoice, {{wine, 12, 1}, {hammer, 1, 1}});
    EXPECT_EQ(Outcome(PostCancellation(Issue(ClientType::Invoice, garage, {{hammer, 9}}), TSentTransports::Cancelled,
                                       "Engano")),
              "ok");

    // The later movements are taken back: hammers stand at 100 - 2 = 98 and bread at 100. Wine is
    // at 100 - 100 = 0, so it is left out and counted.
    EXPECT_EQ(Written({2026, 3, 2}), QStringList({"M Martelo de orelhas 98", "M Pão de mistura 100"}));
    EXPECT_EQ(leftOut, 1) << "the wine";
    const QStringList today{"M Martelo de orelhas 94", "M Pão de mistura 102.5", "M Vinho tinto 12"};
    // Hammers: 98 - 5 sold + 1 bought = 94. Bread: 100 - 0.5 + 3 = 102.5. The quote moves nothing,
    // and the cancelled invoice gives its 9 hammers back.
    EXPECT_EQ(Written({2026, 3, 3}), today);

    const qint64 size = QFileInfo(path).size();
    // A progress callback that returns false stops the run. The file on disk lists three products
    // and this day would list two, so an overwritten file would show in its size.
    EXPECT_FALSE(WriteStockFile({2026, 3, 2}, path, [](int) { return false; }));
    EXPECT_EQ(QFileInfo(path).size(), size) << "a cancelled run leaves the older file";
}

TEST_F(StockFileTest, TheListSaysWhatNegativeStockTakesOffItsTotal)
{
    // With -3 of two articles at a cost of 6.5 the remark must say 2 * 3 * 6.5 = 39,00. With 100
    // of each there is no remark.
    ExecSQL("UPDATE ARTIGOS SET ULTIMO_PRECO_CUSTO1 = 6.5");
    const std::pair<int, const char *> cases[] = {
        {100, "Em: 31-12-2025"}, {-3, "Em: 31-12-2025. O stock negativo baixa o total em 39,00 € (artigos: 2)"}};
    for (const auto &[stock, remark] : cases) {
        for (const int article : {hammer, bread})
            UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}}, {{"STOCK_EXISTENTE", stock}});
        answers.Expect("Em:");
        answers.Expect("Inventário de existências", [text = QString(remark)](QWidget *window) {
            auto &list = dynamic_cast<TGrlEdicao &>(*window);
            // The heading may get its text only after the window has opened, so the test waits for
            // it instead of reading it once.
            EXPECT_TRUE(QTest::qWaitFor([&] { return list.lb2Cab->text() == text; }))
                << qPrintable(list.lb2Cab->text());
            EXPECT_TRUE(list.QueryEdicao->AreAllHere()) << "each page would reckon the whole stock";
            list.close();
        });
        ShowStockInventory(nullptr);
    }
}

TEST_F(StockFileTest, ACountThatWasTypedAfterItsDayIsNamedBeforeTheFileGoesOut)
{
    const FakeMainWindow window;
    MainMenuItem("Artigos1")->setObjectName("InventariodeExistenciasAT");
    const QDate counted(2025, 12, 31);
    // Typed now but dated on the day of the count, so it does not belong to the later documents.
    // The service and the invoice below do not either, and the first heading stays plain.
    TPurchase inTime = Purchase(SupplierType::InternalIn, {{hammer, 4, 1}});
    inTime.doc.issueDate = counted;
    Buy(inTime);
    Issue(ClientType::InternalIn, bakery, {{repair}});
    Issue(ClientType::Invoice, bakery, {{bread}});
    // The inner function copies heading and work, since it runs later, from within
    // ShowStockInventory. The work is done while the list is still open.
    const auto show = [this](const QString &heading, const std::function<void(TGrlEdicao &)> &work) {
        answers.Expect("Em:");
        answers.Expect("Inventário de existências", [=](QWidget *window) {
            auto &list = dynamic_cast<TGrlEdicao &>(*window);
            EXPECT_TRUE(QTest::qWaitFor([&] { return list.lb2Cab->text() == heading; }))
                << qPrintable(list.lb2Cab->text());
            work(list);
            list.close();
        });
        ShowStockInventory(nullptr);
    };
    show("Em: 31-12-2025", [](TGrlEdicao &) {});

    Issue(ClientType::InternalOut, bakery, {{bread, 3}});
    Issue(ClientType::InternalIn, bakery, {{wine, 5}, {hammer, 2}});
    Buy(SupplierType::InternalOut, {{hammer, 1, 1}});
    // This entry is cancelled at once and must not be counted: the three documents in the heading
    // are the two issued just above and the purchase side's InternalOut.
    const int mistake = Issue(ClientType::InternalIn, bakery, {{wine}});
    EXPECT_EQ(Outcome(PostCancellation(mistake, TSentTransports::Cancelled, "Engano")), "ok");
    show("Em: 31-12-2025. Sem as entradas e saídas internas posteriores (documentos: 3)", [this](TGrlEdicao &list) {
        // The first click gets no "Sim", and no file dialog is expected after it. The second gets
        // "Sim" and so reaches the file dialog, which is cancelled.
        answers.Expect("Criar o ficheiro sem elas?");
        QTest::mouseClick(list.btReDef1, Qt::LeftButton);
        answers.Expect("Criar o ficheiro sem elas?", "Sim");
        answers.Expect("Exportar para...", "Cancelar");
        QTest::mouseClick(list.btReDef1, Qt::LeftButton);
    });
}

TEST_F(StockFileTest, PassesTheOfficialSchemaWithAndWithoutStock)
{
    const char *const schema = "stock/Stock_1_2.xsd";
    SKIP_WITHOUT_OFFICIAL(schema);
    // An article with markup characters in its name and category, unit 0 and a stock of 1/3, to
    // try escaping and rounding against the schema.
    AddArticle("X", "Açúcar & mel – 5 € <1>", 1, Normal,
               {{"CAT_ARTIGO", "<"}, {"CODIGO_UNIDADE", 0}, {"STOCK_EXISTENTE", 1 / 3.0}});
    // Hammer, bread, wine and the new article make 4. The update at the end of the first pass
    // turns all stock negative, so the second pass validates a file without products.
    for (const int products : {4, 0}) {
        EXPECT_EQ(Written({2025, 12, 31}).size(), products);
        EXPECT_EQ(Complaints("xmlschema-validate", {"-v", "--schema", OfficialFile(schema), path}), "");
        ExecSQL("UPDATE ARTIGOS SET STOCK_EXISTENTE = -1");
    }
}
