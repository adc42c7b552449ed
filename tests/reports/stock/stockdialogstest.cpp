/*
 * Drives the dialogs for price lists, count sheets and stock correction, and compares their grids,
 * previews and stored quantities with figures worked out by hand. An article's stock and the
 * quantities of its batches are stored apart, and several tests set them at odds on purpose to see
 * how a correction brings them together. Previews are answered by KeepsPage, which copies the
 * first page into a member before closing it. Expected dialogs are announced before the key or
 * click that opens them.
 */
#include "masterdata/articles/batches.h"
#include "platform/text/mask.h"
#include "purchases/batches/distribution.h"
#include "purchases/purchaseimport.h"
#include "reports/stock/inventarioglobaldlg_s.h"
#include "reports/stock/mapas_precariodlg.h"
#include "reports/stock/mapastocklocalc6dlg.h"
#include "reports/stock/stocklistings.h"
#include "tests/purchases/purchases.h"
#include "tests/reports/shownpages.h"
#include "tests/support/typing.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

class StockDialogsTest : public PurchasesTest
{
protected:
    static int AddWarehouse(const QString &name)
    {
        return InsertRow("ARMAZENS", {{"ID_EMPRESA", 1}, {"CODIGO", name.left(2)}, {"DESCRICAO", name}},
                         "CODIGO_ARMAZEM");
    }
    // Writes the batch row directly, so the article's own stock does not move. With the wine at
    // 100, batches of 60 and 30 leave 10 in no batch. Marking the article as kept in batches is
    // repeated at each call and does no harm.
    int AddWineBatch(const QString &text, double quantity, int warehouse = 0)
    {
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"LOTE", true}});
        return InsertRow("LOTES_DUMP",
                         {{"ID_ARTIGO", wine}, {"LOTE_ALL", text}, {"LOTE_QTD", quantity}, {"LOTE_ARMAZEM", warehouse}},
                         "ID_LOTES_DUMP");
    }
    static QStringList Column(TDataSet &rows, const QString &field)
    {
        // Reads by row number, so the grid's current row is not moved, and returns the text as
        // displayed rather than the raw value.
        QStringList values;
        for (int row = 0; row < rows.RecordCount(); ++row)
            values << rows.FieldByName(field).Display(rows.ValueAt(row, rows.FieldIndex(field)));
        return values;
    }
    static QString Price(double price) { return FormatMask(Company().maskPr, price); }

    // KeepsPage holds a reference to this list and fills it when the preview opens, so it is read
    // after the print call returns.
    QStringList page;
};

TEST_F(StockDialogsTest, PriceListConvertsVATAndAddsRecyclingTaxes)
{
    AddEcoTax(hammer, "ER", "FERRO", 1);
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", bread}}, {{"ART_IVA_ID", 0}});
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", repair}}, {{"ACTIVO", false}});
    const int list = LoadPriceLists().first().priceList;
    const struct
    {
        bool included, converted;
        const char *title;
        double prices[3];  // hammer, bread without a VAT rate, wine
    } cases[] = {
        {false, false, "Preçário", {11, 2, 5}},
        {false, true, "Preçário c/Iva", {13.53, 2, 5.65}},
        {true, false, "Preçário", {11.23, 2, 5}},
        {true, true, "Preçário s/Iva", {9.13, 2, 4.42}},
    };
    for (const auto &c : cases) {
        SetCompany({{"IVA_INC", c.included}});
        const TPriceListChoice choice{.list1 = list, .otherVAT = c.converted};
        EXPECT_EQ(Column(*PriceListRows(choice), "PRECO1_MOEDA1"),
                  QStringList({Price(c.prices[0]), Price(c.prices[1]), Price(c.prices[2])}));
        EXPECT_EQ(PriceListTable(choice).title, c.title);
    }
}

TEST_F(StockDialogsTest, PriceListPrintsTwoListsInTwoCurrencies)
{
    EXPECT_TRUE(TMapas_precariodlg().DESC_PRECO2->isHidden());
    SetCompany({{"NMOEDAS", 2}, {"TAXA_CAMBIO", 2}});
    const int trade = InsertRow("PRECARIO", {{"ID_EMPRESA", 1}, {"PRECO_DESCRICAO", "Atacado"}}, "ID_PRECO");
    // Creating the list must already have made its price rows, since this UPDATE adds none.
    ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 8 WHERE CODIGO_PRECARIO = :LISTA", {{"LISTA", trade}});
    TMapas_precariodlg dialog;
    dialog.show();
    dialog.PESQUISA->setCurrentText("Referência");
    dialog.FILTRO->setText("ma");
    dialog.DESC_PRECO2->SetKey(trade);
    SavePicture(&dialog, "pricelistdialog");
    // The refusal leaves the dialog open, so another list can be chosen and the same button
    // clicked again.
    answers.Expect("Não pode escolher dois preços iguais.");
    dialog.btImprimir->click();

    dialog.DESC_PRECO2->SetKey(LoadPriceLists().first().priceList);
    answers.Expect("Preçário", KeepsPage(page, "pricelist"));
    dialog.btImprimir->click();
    const auto second = [](double price) { return FormatMask(Company().mask2, price); };
    // Each list shows its price and, at the rate of 2, its price in the second currency: 10 and
    // 20, 8 and 16. The filter "ma" finds MARTELO whatever the case.
    EXPECT_EQ(page.last(),
              QStringList({"MARTELO", "Martelo de orelhas", Price(10), second(20), Price(8), second(16)}).join('|'));
    EXPECT_EQ(page.size(), 5) << qPrintable(page.join('\n'));
}

TEST_F(StockDialogsTest, PriceListAsksForTheChosenFiltersText)
{
    TMapas_precariodlg dialog;
    dialog.show();
    // Picking an entry with the mouse moves the focus to the box that the filter needs: entry 1 to
    // the text, entry 3 to the family.
    for (const auto &[filter, box] : {std::pair<int, QWidget *>{1, dialog.FILTRO}, {3, dialog.FAMILIA}}) {
        dialog.PESQUISA->setFocus();
        dialog.PESQUISA->showPopup();
        QAbstractItemView *entries = dialog.PESQUISA->view();
        QTest::mouseClick(entries->viewport(), Qt::LeftButton, {},
                          entries->visualRect(entries->model()->index(filter, 0)).center());
        EXPECT_EQ(dialog.focusWidget(), box);
    }
    dialog.PESQUISA->setFocus();
    // Stepping with the keys must not move the focus. If it left after the first Up, the second
    // would miss the list, and the index would stay at 2 instead of reaching 1.
    QTest::keyClick(dialog.PESQUISA, Qt::Key_Up);
    QTest::keyClick(dialog.PESQUISA, Qt::Key_Up);
    EXPECT_EQ(dialog.PESQUISA->currentIndex(), 1);
}

TEST_F(StockDialogsTest, PriceListLeavesOutWhatHasNoPrice)
{
    AddEcoTax(hammer, "ER", "FERRO", 0.75);
    AddEcoTax(wine, "ER", "VIDRO", 0.5);
    const int shop = LoadPriceLists().first().priceList;
    const int trade = InsertRow("PRECARIO", {{"ID_EMPRESA", 1}, {"PRECO_DESCRICAO", "Atacado"}}, "ID_PRECO");
    const auto set = [](int list, int article, double price) {
        ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = :PRECO WHERE CODIGO_PRECARIO = :LISTA AND CODIGO_PRECO = :ARTIGO",
                {{"PRECO", price}, {"LISTA", list}, {"ARTIGO", article}});
    };
    set(shop, hammer, 0);
    set(trade, hammer, 0);
    set(trade, wine, 4);
    set(shop, bread, 0);
    set(trade, repair, 25);

    // The hammer's price is 0, and its tax of 0.75 alone must not pass for a price. Wine has 5 +
    // 0.5 = 5.5.
    EXPECT_EQ(Column(*PriceListRows({.list1 = shop}), "REFERENCIA"), QStringList({"REPARACAO", "VINHO"}));
    const auto both = PriceListRows({.list1 = shop, .list2 = trade});
    EXPECT_EQ(Column(*both, "PRECO1_MOEDA1"), QStringList({Price(30), Price(5.5)}));
    set(shop, wine, 0);
    const auto one = PriceListRows({.list1 = shop, .list2 = trade});
    // One price is enough to keep the article. The wine's missing one is shown blank, not as the
    // bare tax of 0.5, beside 4 + 0.5 = 4.5 from the other list.
    EXPECT_EQ(Column(*one, "PRECO1_MOEDA1"), QStringList({Price(30), ""}));
    EXPECT_EQ(Column(*one, "PRECO2_MOEDA1"), QStringList({Price(25), Price(4.5)}));
}

TEST_F(StockDialogsTest, CountSheetOfAWarehouseHasItsBatchesAndItsArticles)
{
    const int cellar = AddWarehouse("Cave");
    UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", AddWineBatch("2019", 60, cellar)}}, {{"REFERENCIA_LOTE", "C1"}});
    AddWineBatch("2020", 40);
    // Whose batches are all inactive.
    AddArticle("UVA", "Uvas", 2, Reduced, {{"STOCK_EXISTENTE", 8}, {"CODIGO_ARMAZEM", cellar}, {"LOTE", true}});
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"CODIGO_ARMAZEM", cellar}});
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", bread}}, {{"CODIGO_ARMAZEM", {}}});
    TMapaStockLocalC6DLG dialog;
    dialog.show();
    TDataSet &rows = *dialog.DBGridSel->Rows;
    // Goods without a warehouse come first. The bread has a null there and the batch of 2020 a 0,
    // and both count as none. The wine appears twice, once for each batch.
    EXPECT_EQ(Column(rows, "REFERENCIA"), QStringList({"PAO", "VINHO", "MARTELO", "UVA", "VINHO"}));
    SavePicture(&dialog, "countsheetdialog");
    dialog.chkSemLocalizacao->click();
    EXPECT_EQ(Column(rows, "REFERENCIA"), QStringList({"MARTELO", "UVA", "VINHO"}));
    dialog.chkSemLocalizacao->click();
    dialog.armazem->setCurrentIndex(dialog.armazem->findData(cellar));
    // Setting the index in code does not stand for a user's choice here, so the signal is sent by
    // hand.
    Q_EMIT dialog.armazem->KeyChosen(cellar);
    answers.Expect("Inventário", KeepsPage(page, "countsheet"));
    dialog.FSel->click();
    // Two heading lines are skipped. The grapes' 8 have no active batch and appear as still to be
    // distributed, so the sheet does not lose them. The wine's row joins the batch's reference and
    // text.
    EXPECT_EQ(page.mid(2), QStringList({"MARTELO|Martelo de orelhas|100|Cave", "UVA|Uvas|Por distribuir|8|Cave",
                                        "VINHO|Vinho tinto|C1 2019|60|60|Cave"}));
}

TEST_F(StockDialogsTest, AClickIntoASearchBoxBeginsAnotherSearch)
{
    TInventarioGlobalDlg_S dialog;
    dialog.show();
    for (const auto &[typed, found] : {std::pair("mart", "MARTELO"), {"vin", "VINHO"}}) {
        QTest::mouseClick(dialog.FReferencia, Qt::LeftButton);
        // The click must replace the old text: appended to "mart", "vin" would find nothing.
        TypeInto(&dialog, QString(typed) + "\n");
        EXPECT_EQ(Column(*dialog.DBGridArtigos->Rows, "REFERENCIA"), QStringList(found));
    }
    QTest::mouseClick(dialog.FDescricao, Qt::LeftButton);
    EXPECT_EQ(dialog.FReferencia->text(), "");
    TypeInto(&dialog, "mart");
    // Going to another window and back is no click into the box. The search goes on where it
    // stopped, so "mart" and "elo" make one word.
    QWidget other;
    other.show();
    TypeInto(&other, "x");
    TypeInto(&dialog, "elo\n");
    EXPECT_EQ(Column(*dialog.DBGridArtigos->Rows, "REFERENCIA"), QStringList("MARTELO"));
}

TEST_F(StockDialogsTest, CorrectedBatchGivesTheArticleItsStock)
{
    const int older = AddWineBatch("2019", 60);
    const int newer = AddWineBatch("2020", 30);
    // An inactive batch does not count, so these 5 are missing from the 90 in the message.
    SetBatchActive(AddWineBatch("2010", 5), false);
    TInventarioGlobalDlg_S dialog;
    dialog.show();
    dialog.chkLotes->setChecked(true);
    TypeInto(&dialog, "v*o\n");
    dialog.DBGridLotes->setFocus();
    // Ten are in no batch. Enter keeps them.
    const char *const loss =
        "tem 100 em stock, mas 90 nos lotes. Com esta correção, o stock passa a ser a soma dos"
        " lotes: 88,5.";
    answers.Expect(loss, [](QWidget *window) { QTest::keyClick(window, Qt::Key_Return); });
    TypeInto(&dialog, "58,5\n");
    EXPECT_EQ(QuantityOfBatch(older), 60);
    EXPECT_EQ(Stock(wine), 100);
    // Accepting writes the batch and sets the stock to the sum of the active batches: 58.5 + 30 =
    // 88.5. The ten bottles in no batch are given up.
    answers.Expect(loss, "Sim");
    TypeInto(&dialog, "58,5\n");
    EXPECT_EQ(QuantityOfBatch(older), 58.5);
    ASSERT_EVENTUALLY(dialog.DBGridArtigos->Rows->Value("STOCK_EXISTENTE") == 88.5);
    SavePicture(&dialog, "stockdistribution");

    // The sale takes 2 from the newer batch behind the dialog's back, while the grid still shows
    // 30. The typed 29 rests on an old figure and is refused, which leaves 88.5 - 2 = 86.5.
    Issue(ClientType::Invoice, bakery, {{.article = wine, .quantity = 2, .batch = newer}});
    answers.Expect("tem agora 28");
    TypeInto(&dialog, "29\n");
    EXPECT_EQ(Stock(wine), 86.5);
    dialog.DBGridLotes->GoTo(0, 1);
    answers.Expect("\"1500\" foi lido, e não foi lançado.");
    ScanInto(&dialog, "1500");
    EXPECT_EQ(Stock(wine), 86.5) << "a code is no quantity";
    dialog.DBGridLotes->GoTo(1, 1);
    // Down on the last batch must stay there. The 27 has no Enter after it, so closing the dialog
    // posts it: 58.5 + 27 = 85.5.
    QTest::keyClick(dialog.DBGridLotes, Qt::Key_Down);
    TypeInto(&dialog, "27");
    dialog.btFechar->click();
    EXPECT_EQ(Stock(wine), 85.5);

    // The limit makes the article's update fail after the count has passed its own checks.
    ExecSQL("ALTER TABLE ARTIGOS ADD CONSTRAINT LIMITE CHECK (STOCK_EXISTENTE < 500)");
    // No stock is outside the batches any more, so the 3 is out of date and the count is refused
    // before anything is written. With 0 it goes ahead, and the new stock of 1000 + 27 breaks the
    // limit. The batch must keep 58.5, so both writes stand or fall together.
    TBatchCount count{.article = wine, .batch = older, .counted = 1000, .held = 58.5, .undistributed = 3};
    EXPECT_THAT(Outcome(CountBatch(count)), HasSubstr("movimentado noutro posto"));
    count.undistributed = 0;
    EXPECT_THROW(std::ignore = CountBatch(count), EDatabaseError);
    EXPECT_EQ(QuantityOfBatch(older), 58.5);
}

TEST_F(StockDialogsTest, AnArticleStaysWhileItsBatchesAreCounted)
{
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"STOCK_EXISTENTE", 9}});
    const int emptied = AddWineBatch("2019", 9);
    const int found = AddWineBatch("2020", 0);
    const int grapes = AddArticle("UVA", "Uvas", 2, Reduced, {{"STOCK_EXISTENTE", 30}, {"LOTE", true}});
    const TParams batch{{"ID_ARTIGO", grapes}, {"LOTE_QTD", 15}};
    const int others[] = {InsertRow("LOTES_DUMP", batch, "ID_LOTES_DUMP"),
                          InsertRow("LOTES_DUMP", batch, "ID_LOTES_DUMP")};
    TInventarioGlobalDlg_S dialog;
    dialog.show();
    dialog.chkLotes->setChecked(true);
    dialog.chkPositivo->setChecked(true);
    TypeInto(&dialog, "\n");
    ASSERT_EQ(Column(*dialog.DBGridArtigos->Rows, "REFERENCIA"), QStringList({"UVA", "VINHO"}));
    // The wine is the second article. If the list were read again after its stock fell to 0, the
    // filter for positive stock would drop it, and the next quantity would land on a batch of the
    // grapes.
    dialog.DBGridArtigos->Rows->Next();
    dialog.DBGridLotes->setFocus();
    for (const char *counted : {"0\n", "9\n"}) {
        TypeInto(&dialog, counted);
        // Lets delayed refreshes run between the two entries, where a change of article would show
        // itself.
        QCoreApplication::processEvents();
    }
    EXPECT_EQ(QuantityOfBatch(emptied), 0);
    EXPECT_EQ(QuantityOfBatch(found), 9);
    for (const int other : others)
        EXPECT_EQ(QuantityOfBatch(other), 15);

    dialog.DBGridLotes->GoTo(1, 1);
    TypeInto(&dialog, "0\n");
    // A new search does apply the filter again, and the wine, now at 0, leaves the list.
    QTest::mouseClick(dialog.FReferencia, Qt::LeftButton);
    TypeInto(&dialog, "\n");
    EXPECT_EQ(Column(*dialog.DBGridArtigos->Rows, "REFERENCIA"), QStringList("UVA"));
}

TEST_F(StockDialogsTest, ValuedListingCountsWhatIsOutOnConsignment)
{
    // As long as the type moves no stock, its goods are counted already.
    Issue(ClientType::ConsignmentGuide, bakery, {{hammer, 50}});
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET STOCK = 'S' WHERE CODIGO_TIPO = 96");
    const int guide = Issue(ClientType::ConsignmentGuide, bakery, {{hammer, 10}});
    // The invoice takes 4 of the 10 hammers on the guide, so 6 are still out. The guide has
    // already lowered the stock to 90, and invoicing does not lower it again.
    TSale invoice = Draft(ClientType::Invoice, bakery, {});
    TakeLines(invoice, guide, {4});
    Issue(invoice);
    const int received = Buy(SupplierType::ConsignmentGuide, {{wine, 20, 3}});
    TPurchase back = Purchase(SupplierType::ReturnNote, {});
    ImportConsignment(back, received);
    // Of the 20 wines received on consignment 8 go back: the stock is 100 + 20 - 8 = 112, and 12
    // of them are still the supplier's.
    SetQuantity(back, 1, 8);
    Buy(back);
    // The cost is rounded before it is multiplied: 90 * 6.00 = 540, where 6.004 would give 540.36.
    // The bread's stock of -1 is kept out by the filter and must not lower the total.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ULTIMO_PRECO_CUSTO1", 6.004}});
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", bread}}, {{"STOCK_EXISTENTE", -1}, {"ULTIMO_PRECO_CUSTO1", 1}});
    TInventarioGlobalDlg_S dialog;
    dialog.show();
    dialog.chkPositivo->setChecked(true);
    TypeInto(&dialog, "\n");

    answers.Expect("Existente Valorizado", KeepsPage(page));
    dialog.mnImprimir->actions()[1]->trigger();
    EXPECT_EQ(page.mid(3), QStringList({"MARTELO|Martelo de orelhas|90|" + Price(540),
                                        "VINHO|Vinho tinto|112|" + Price(336), "Total:|" + Price(876)}));
    answers.Expect("Consign.", KeepsPage(page, "consignedstock"));
    PrintStockListing(TStockListing::WithConsigned, "Consign.", *dialog.DBGridArtigos->Rows);
    // Goods out with clients are added and those held for suppliers taken off: 90 + 6 = 96 hammers
    // and 112 - 12 = 100 wines. The total is 576 + 300 = 876, equal to the one before by
    // coincidence, so the rows are what tells the listings apart.
    EXPECT_EQ(page.mid(3), QStringList({"MARTELO|Martelo de orelhas|96|" + Price(576),
                                        "VINHO|Vinho tinto|100|" + Price(300), "Total:|" + Price(876)}));

    // A sum that the database cannot work out is no quantity of 0.
    UpdateRow("DOC_DUMP_CLI", {{"CODIGO_DOCUMENTO", guide}}, {{"QUANTIDADE", 1e308}, {"QUANT_IMPORT", -1e308}});
    EXPECT_THROW(PrintStockListing(TStockListing::WithConsigned, "Consign.", *dialog.DBGridArtigos->Rows),
                 EDatabaseError);

    // Without a main window no menu entry is allowed.
    EXPECT_FALSE(dialog.mnImprimir->actions()[3]->isEnabled());
    answers.Expect("Utilizador sem acesso á opção de menu.");
    Q_EMIT dialog.DBGridArtigos->doubleClicked({});
}

}  // namespace
