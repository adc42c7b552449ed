/*
 * Plays the user at the article card and the dialogs that open from it, then compares what the
 * widgets show with what the database holds. A test prepares rows through the fixture, opens a
 * card, types or chooses something, presses btGuardar and loads the article again. Questions,
 * refusals and nested windows are announced to answers before the action that raises them, so that
 * order matters. Changes written straight to the tables while a card is open stand for other
 * workstations, and several tests check that a save respects them.
 */
#include "frame/data/appprops.h"
#include "masterdata/articles/batches.h"
#include "masterdata/articles/card/fichaartigodlg.h"
#include "masterdata/articles/card/fichaartigoimp.h"
#include "masterdata/articles/card/fichacompostodlg.h"
#include "masterdata/articles/card/fichalotedlg.h"
#include "platform/database/memorydataset.h"
#include "platform/files/pictures.h"
#include "printing/settings/preferences.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/masterdata/articles/articlefixture.h"
#include "tests/support/picture.h"
#include "tests/support/typing.h"

#include <QApplication>
#include <QClipboard>
#include <QTest>

// GoogleTest builds a new fixture object for each test, so a card lives no longer than the test
// that opened it.
class ArticleCard : public ArticleTest
{
protected:
    // The new card is built before the assignment destroys the previous one, so a reference from
    // an earlier call is dead after the next. It waits until the window is active because keyboard
    // focus depends on that. The check is an EXPECT, as an ASSERT can't be used in a function that
    // returns a value.
    TFichaArtigoDlg &Open(const TCardRequest &request)
    {
        m_card = std::make_unique<TFichaArtigoDlg>(request);
        m_card->show();
        m_card->activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(m_card.get(), 60'000));
        return *m_card;
    }
    TFichaArtigoDlg &Edit(int id) { return Open({.mode = TCardMode::Edit, .key = id}); }

    // Selecting everything first makes the keys replace the old text. Real key events are sent
    // because setText would not emit textEdited and would pass by the validator. An empty text
    // sends no key and so leaves the field as it was.
    static void Type(QLineEdit *edit, const QString &text)
    {
        edit->setFocus();
        edit->selectAll();
        QTest::keyClicks(edit, text);
    }
    // The first character goes to the grid, which opens the cell's editor, and the rest goes to
    // that editor: of "86" the grid gets 8 and the editor gets 6. No Enter follows, so the editor
    // is still open on return and the caller's next action has to bring the value in.
    static void TypeCell(TLineGrid *grid, int row, int column, const QString &text)
    {
        grid->GoTo(row, column);
        QTest::keyClicks(grid, text.left(1));
        QTest::keyClicks(grid->indexWidget(grid->currentIndex()), text.mid(1));
    }
    // setCurrentIndex alone does not emit activated, which Qt keeps for a choice made by the user,
    // so the signal is emitted by hand for the handlers that wait for it.
    static void Choose(QComboBox *list, int index)
    {
        list->setCurrentIndex(index);
        Q_EMIT list->activated(index);
    }
    // Reads the edit role to get the plain number, since the display text is rounded and may show
    // two prices with an arrow between them.
    static double ShownPrice(const TFichaArtigoDlg &card, int row = 0)
    {
        return card.DBGrid1->model()->index(row, TPriceGrid::Price1).data(Qt::EditRole).toDouble();
    }
    static int AddSupplier(int number, const QString &name)
    {
        return InsertRow("FORNECEDORES", {{"ID_EMPRESA", 1}, {"NUMERO", number}, {"NOME", name}}, "CODIGO_FORNECEDOR");
    }
    static int IdOf(const QString &reference)
    {
        return ReadValue("SELECT ID_ARTIGO FROM ARTIGOS WHERE REFERENCIA = :REF", {{"REF", reference}}).toInt();
    }

private:
    std::unique_ptr<TFichaArtigoDlg> m_card;
};

// The first press stores the article and unlocks the options that need a stored one; the second
// finishes it. With chkVarias on, the card then stays open for the next article.
TEST_F(ArticleCard, ANewArticleTakesTwoPressesAndTheNextMayCopyIt)
{
    // With this rate the second price is derived from the first: 2.505 x 2 = 5.01, checked at the
    // end.
    SetCompany({{"TAXA_CAMBIO", 2}});
    TFichaArtigoDlg &card = Open({.mode = TCardMode::New});
    card.chkVarias->click();
    card.chkLimpar->click();
    EXPECT_TRUE(card.Referencia->property("missing").toBool());
    for (const QString &greyed : {card.lstTipoComp->currentText(), card.chkLote->text(), card.chkBalanca->text()})
        EXPECT_TRUE(greyed.endsWith("depois de guardar", Qt::CaseInsensitive)) << greyed.toStdString();
    Type(card.Referencia, "CAFE");
    EXPECT_FALSE(card.Referencia->property("missing").toBool());
    Type(card.Descricao, "Cafe moido");
    Choose(card.Unidades, card.Unidades->findText("kg"));
    SavePicture(&card, "article-new");
    EXPECT_EQ(card.btGuardar->text(), "&Guardar artigo");
    card.btGuardar->click();
    EXPECT_EQ(card.chkLote->text(), "Lotes");
    // The minus sign must not reach the stored price, which is expected to be 2.505.
    TypeCell(card.DBGrid1, 0, TPriceGrid::Price1, "-2,505");
    card.btGuardar->click();

    // The reference still reads CAFE from the article just finished, so this save meets the
    // duplicate check, and the new description has to survive the refusal.
    Type(card.Descricao, "Cafe em grao");
    answers.Expect("\"Referência Interna\" já existe.");
    card.btGuardar->click();
    EXPECT_EQ(card.Descricao->text(), "Cafe em grao");
    Type(card.Referencia, "GRAO");
    // A second click takes the option back, so this time the second press closes the card.
    card.chkVarias->click();
    card.btGuardar->click();
    EXPECT_TRUE(card.isVisible());
    card.btGuardar->click();
    EXPECT_FALSE(card.isVisible());

    const TArticle first = LoadArticle(IdOf("CAFE")).value();
    EXPECT_EQ(first.shortDescription, "Cafe moido");
    EXPECT_EQ(first.vatId, NormalVAT);
    EXPECT_DOUBLE_EQ(first.prices[0].price1, 2.505);
    EXPECT_DOUBLE_EQ(first.prices[0].price2, 5.01);
    const TArticle second = LoadArticle(IdOf("GRAO")).value();
    EXPECT_EQ(second.number, 2);
    EXPECT_EQ(second.unitId, first.unitId);
    // The card is closed by now but still owned by the fixture, so it can be asked which article
    // it wrote last.
    EXPECT_EQ(card.WrittenId(), second.id);
}

// The article is filled with values that a careless round trip through the widgets would alter:
// more decimals than are shown, a line break of two characters, a retired unit and a supplier who
// shares his name.
TEST_F(ArticleCard, SavesOnlyWhatTheUserChanged)
{
    AddSupplier(1, "Silva");
    // The article gets the second Silva, so finding the supplier again by name could pick the
    // wrong one.
    const int namesake = AddSupplier(2, "Silva");
    QImage picture(400, 300, QImage::Format_RGB32);
    picture.fill(Qt::darkCyan);
    const int id = AddArticle("A", [&](TArticle &article) {
        article.supplierId = namesake;
        article.unitId = article.secondUnitId = 4;
        article.unitsInSecondUnit = 12;
        article.hasWarranty = article.hasSerialNumbers = true;
        article.warrantyMonths = 24;
        article.manufacturerId = 77;
        article.cost1 = article.cost2 = 1.23456;
        article.notes = "Duas\r\nlinhas";
        article.picture = WritePicture(picture, "PNG");
        article.prices[0].price1 = 1.005;
    });
    SetColumns(id, {{"TIPO_ARTIGO", "S"}, {"ART_EDIT_USER_ID", 9}});
    // The unit is retired after the article took it, and the card must still keep it.
    ExecSQL("UPDATE UNIDADES SET UND_ATIVO = 'N' WHERE ID_UNIDADE = 4");
    // The snapshot includes editing user 9, so even a save that wrote nothing but the user would
    // be noticed.
    const TParams before = Stored(id).Columns();

    TFichaArtigoDlg &untouched = Edit(id);
    SavePicture(&untouched, "article-edit");
    // The stored price is 1.005 and the cell shows it rounded, so writing back the shown text
    // would turn it into 1.01.
    EXPECT_EQ(untouched.DBGrid1->currentIndex().data(), "1,01");
    // Moving the focus through all the controls runs their enter and leave handlers, none of which
    // may count as a change.
    for (QWidget *control : untouched.findChildren<QWidget *>())
        control->setFocus();
    // One notch of the wheel, 120 units, over the VAT list must not move the choice either.
    QWheelEvent scrolling({}, {}, {}, {0, 120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(untouched.lstIvas, &scrolling);
    untouched.btGuardar->click();
    EXPECT_EQ(Stored(id).Columns(), before);

    TFichaArtigoDlg &card = Edit(id);
    // These columns change after the card has loaded its copy. Saving the minimum stock must write
    // neither the old cost nor the old stock over them, yet it does record user 1 as the editor.
    SetColumns(id, {{"ULTIMO_PRECO_CUSTO1", 2.34567}, {"STOCK_EXISTENTE", 10}});
    Type(card.stock_minimo, "3");
    card.btGuardar->click();
    EXPECT_EQ(Stored(id).Number("STOCK_MINIMO"), 3);
    EXPECT_EQ(LoadArticle(id)->cost1, 2.34567) << "a purchase was posted while the card was open";
    EXPECT_EQ(LoadArticle(id)->stock, 10);
    EXPECT_EQ(Stored(id).Int("ART_EDIT_USER_ID"), 1);
}

TEST_F(ArticleCard, EnterTakesTheVatRateThatWasTypedIntoTheOpenList)
{
    TFichaArtigoDlg &card = Edit(AddArticle("A"));
    // 22 and 23 differ in the second digit alone, so a list that heeds just the first key would
    // fail. The loop ends at 23, which the scan below must leave in place.
    for (const QString rate : {"16", "22", "9", "23"}) {
        card.lstIvas->setFocus();
        card.lstIvas->showPopup();
        TypeAtPace(&card, rate, 90, 60);
        // While the guard against scans still holds the last digit.
        QTest::keyClick(card.lstIvas->view(), Qt::Key_Return);
        EXPECT_TRUE(card.lstIvas->currentText().startsWith(rate + "%")) << qPrintable(card.lstIvas->currentText());
    }
    // The code begins with 13 and arrives while the list is open, where digits normally choose a
    // rate; it has to be reported as unused instead.
    card.lstIvas->showPopup();
    answers.Expect("\"1312345678906\" foi lido, e não foi lançado.");
    ScanInto(&card, "1312345678906");
    EXPECT_TRUE(card.lstIvas->currentText().startsWith("23%")) << "a code is no choice";
}

// Both regions have a rate of 4 %, so the percentage can't tell them apart and the code in
// brackets shows which one was taken: region 2 must give "4% (RED2)".
TEST_F(ArticleCard, ATypedVatRateIsThatOfTheCompanysRegion)
{
    for (const auto &[region, code] : {std::pair(2, "RED2"), std::pair(3, "RED3")}) {
        SetCompany({{"ESP_FISCAL", region}});
        TFichaArtigoDlg &card = Open({.mode = TCardMode::New});
        card.lstIvas->setFocus();
        QTest::keyClicks(card.lstIvas, "4");
        EXPECT_EQ(card.lstIvas->currentText().trimmed(), QString("4% (%1)").arg(code));
    }
}

TEST_F(ArticleCard, ThePriceThatIsTypedFirstIsThatOfNewSales)
{
    const int campaign = AddPriceList("Campanha"), shop = AddPriceList("Loja");
    const int id = AddArticle("A");
    // Pairs of the preferred list and the list expected in the first row. 999 belongs to no list,
    // so the first row falls to Campanha. The number of the preferred list is also typed as the
    // price, which makes the value differ from round to round.
    for (const auto &[preferred, first] : {std::pair(shop, shop), std::pair(1, 1), std::pair(999, campaign)}) {
        WritePreferences(AllUsers, {.sales = {.priceList = preferred}});
        TFichaArtigoDlg &card = Edit(id);
        TypeCell(card.DBGrid1, 0, TPriceGrid::Price1, QString::number(preferred));
        card.btGuardar->click();
        EXPECT_EQ(Price(id, first), preferred);
    }
    // The preferred list moves to the front and the others follow in an order that agrees with
    // their names.
    WritePreferences(AllUsers, {.sales = {.priceList = shop}});
    QStringList names;
    for (const TArticlePrice &price : LoadArticlePrices(id))
        names << price.name;
    EXPECT_EQ(names, QStringList({"Loja", "Campanha", "Preço de venda"}));
}

TEST_F(ArticleCard, AKindThatIsRefusedChangesNothing)
{
    const int id = AddArticle("A");
    // The stock of 6 is what makes the card refuse the new kind.
    SetColumns(id, {{"STOCK_EXISTENTE", 6}});
    TFichaArtigoDlg &card = Edit(id);
    answers.Expect("stock");
    Choose(card.lstTipoComp, int(TComposite::AtSale));
    // Posted events run first, so a change that reaches the card late would be seen as well.
    QCoreApplication::processEvents();
    EXPECT_FALSE(card.IsModified()) << "or leaving it asks about a change that nobody made";
}

// One card goes through three refused saves and then a good one; each step removes the previous
// obstacle and sets up the next.
TEST_F(ArticleCard, AFailedSaveLeavesWhatWasTyped)
{
    const int id = AddArticle("A");
    TFichaArtigoDlg &card = Edit(id);
    Type(card.Referencia_CodBarras, "111");
    TypeCell(card.DBGrid1, 0, TPriceGrid::Price1, "7");
    // Someone else stores 222 while the card holds 111 and was loaded with neither. The save is
    // refused as a whole, so the price of 7 typed beside it isn't written and stays 0.
    SetColumns(id, {{"REFERENCIA_COD_BARRAS", "222"}});
    answers.Expect("Outro utilizador alterou entretanto \"Referência código barras\".");
    card.btGuardar->click();
    EXPECT_EQ(card.Referencia_CodBarras->text(), "111");
    EXPECT_EQ(Price(id), 0);

    // With its leading space dropped this equals the stored barcode, so that conflict is gone. The
    // next is the price: loaded as 0, stored by now as 6, typed as 7.
    Type(card.Referencia_CodBarras, " 222");
    Change(id, [](TArticle &article) { article.prices[0].price1 = 6; });
    answers.Expect("Outro utilizador alterou entretanto \"Preço: ");
    card.btGuardar->click();

    // The stored price now equals the typed 7, and two equal changes are no conflict. What remains
    // is the description, which is refused because a document has used the article since the card
    // was opened.
    Change(id, [](TArticle &article) { article.prices[0].price1 = 7; });
    Type(card.Descricao, "Outro");
    AddDocument("CLI", {}, {{"ID_ARTIGO", id}});
    answers.Expect("\"Descrição\" não pode ser alterada");
    card.btGuardar->click();

    // Typing the original description again takes the refused change back, and the save goes
    // through.
    Type(card.Descricao, "Artigo A");
    card.btGuardar->click();
    EXPECT_FALSE(card.isVisible());
}

TEST_F(ArticleCard, FieldsDependOnEachOther)
{
    InsertRow("LOCALIZACOES", {{"ID_EMPRESA", 1}, {"CODIGO_ARMAZEM", 1}, {"DESCRICAO", "Prateleira"}});
    const int id = AddArticle("A");
    SetColumns(id, {{"STOCK_EXISTENTE", 3}});
    // A document that uses the article locks its description and, further down, its kind of
    // composition.
    AddDocument("CLI", {}, {{"ID_ARTIGO", id}});
    TFichaArtigoDlg &card = Edit(id);
    EXPECT_TRUE(card.Descricao->isReadOnly());

    // Index 1 is the service and 0 the goods. The question about stock comes up just on the way to
    // the service, and the loop ends there so that the rest runs on a service.
    for (const int type : {1, 0, 1}) {
        if (type == 1)
            answers.Expect("vai deixar de movimentar stock.");
        Choose(card.Tipos, type);
        EXPECT_EQ(card.chkMovStk->isChecked(), type == 0) << "a service moves none";
    }
    EXPECT_FALSE(card.Categorias->isEnabled());
    EXPECT_EQ(card.Categorias->currentText(), "");
    // The locations belong to the chosen warehouse, so clearing the warehouse with Delete must
    // empty their list.
    Choose(card.ARMAZENS, 0);
    Choose(card.LOCALIZACOES, 0);
    QTest::keyClick(card.ARMAZENS, Qt::Key_Delete);
    EXPECT_EQ(card.LOCALIZACOES->count(), 0);

    answers.Expect("para artigos já lançados em documentos.");
    Choose(card.lstTipoComp, int(TComposite::AtSale));
    EXPECT_EQ(card.lstTipoComp->currentText(), "Não");
    answers.Expect("Utilizar a rotina de Campanhas, para indicar o preçário, e ativar esta opção.");
    card.ARTIGO_CAMPANHA->click();
    EXPECT_FALSE(card.ARTIGO_CAMPANHA->isChecked());

    // The pasted picture is scaled down with its proportions kept: 2000 x 1000 times 0.32 gives
    // 640 x 320.
    QImage copied(2000, 1000, QImage::Format_RGB32);
    copied.fill(Qt::red);
    QApplication::clipboard()->setImage(copied);
    card.FOTOGRAFIA->Colar1->trigger();
    card.btGuardar->click();
    const TArticle saved = LoadArticle(id).value();
    // Joining both fields checks them at once: the type is S and the category is empty.
    EXPECT_EQ(saved.type + saved.category, "S");
    EXPECT_FALSE(saved.movesStock);
    EXPECT_EQ(ReadPicture(saved.picture).size(), QSize(640, 320));
}

TEST_F(ArticleCard, ShowsThePricesOfTheMarginBeforeTheSave)
{
    AddMarginType({{1, {.percent = 50}}});
    const int id = AddArticle("A", [](TArticle &article) { article.cost1 = 2, article.prices[0].price1 = 3.5; });
    TFichaArtigoDlg &card = Edit(id);
    Choose(card.margens, 0);
    // With 50 % on a cost of 2 the margin gives 3.0. Switching it off brings back the typed 3.5,
    // and switching it on gives 3.0 again.
    for (const double shown : {3.0, 3.5, 3.0}) {
        card.calculo->click();
        EXPECT_EQ(ShownPrice(card), shown);
    }
    // The page with the cost has to be in front, as a widget on a hidden page can't take the
    // focus.
    card.FlatTabControl2->setCurrentIndex(3);
    Type(card.ultimo_preco_custo1, "4");
    // Leaving the cost field is what brings in the new cost: 4 plus 50 % is 6.
    card.Referencia->setFocus();
    EXPECT_EQ(ShownPrice(card), 6);
    card.btGuardar->click();
    EXPECT_EQ(Price(id), 6);
}

TEST_F(ArticleCard, TellsAPriceThatTheSaveWouldChange)
{
    AddMarginType({{1, {.percent = 50}}});
    const int margin = ReadValue("SELECT MAX(ID_MARGEM) FROM MARGEM").toInt();
    const int id = AddArticle("A", [margin](TArticle &article) {
        article.cost1 = 2;
        article.marginId = margin;
        article.pricedByMargin = true;
    });
    // Opens a new card on each call, so the second reading sees the cost changed in between. It
    // takes the display text, where the arrow appears.
    const auto shown = [this, id] { return Edit(id).DBGrid1->model()->index(0, TPriceGrid::Price1).data(); };
    EXPECT_EQ(shown(), "3,00");
    // Writing the column directly skips the pricing of a normal save. The stored price stays at 3
    // while the margin now gives 4 x 1.5 = 6, and the cell shows both.
    SetColumns(id, {{"ULTIMO_PRECO_CUSTO1", 4}});
    EXPECT_EQ(shown(), "3,00 → 6,00");
    SavePicture(Edit(id).DBGrid1->window(), "article-price-changes");
}

// Prices computed from a margin or from components lie over the typed ones without replacing them,
// so each step back has to show the typed price again.
TEST_F(ArticleCard, SecondThoughtsLeaveTheTypedPrices)
{
    const int second = AddPriceList("Revenda");
    AddMarginType({{1, {.percent = 50}}, {second, {.amount = 1}}});
    // AddMarginType names every type Retalho, so the first is renamed before the second is added;
    // otherwise findText couldn't tell them apart.
    UpdateRow("MARGEM", {{"DESCRICAO", "Retalho"}}, {{"DESCRICAO", "Grosso"}});
    AddMarginType({{second, {.percent = 100}}});
    const int part = AddArticle("PARTE", [](TArticle &article) { article.prices[0].price1 = 4; });
    const int id = AddArticle("A", [](TArticle &article) {
        article.cost1 = 2;
        article.prices[0].price1 = 80;
        article.prices[1].price1 = 90;
    });
    TFichaArtigoDlg &card = Edit(id);
    TypeInto(&card, "");
    // The shortcut moves the focus to the price grid, so the following keys reach its current cell
    // without GoTo.
    QTest::keyClick(&card, Qt::Key_E, Qt::AltModifier);
    EXPECT_EQ(card.focusWidget(), card.DBGrid1);
    TypeInto(&card, "85\n");
    card.calculo->setFocus();
    card.calculo->click();
    // On a cost of 2 both lists come to 3, the first through 50 % and the second through the
    // amount of 1.
    Choose(card.margens, card.margens->findText("Grosso"));
    EXPECT_EQ(ShownPrice(card, 0), 3);
    EXPECT_EQ(ShownPrice(card, 1), 3);
    // This type has just 100 % for the second list, which gives 4. The first list has no margin
    // and returns to the 85 typed before.
    Choose(card.margens, card.margens->findText("Retalho"));
    EXPECT_EQ(ShownPrice(card, 0), 85) << "this type prices the other list only";
    EXPECT_EQ(ShownPrice(card, 1), 4);
    // A price typed while the margin is on becomes the typed price of that row. Switching the
    // margin off then shows 86 here and the untouched 90 in the other list.
    TypeCell(card.DBGrid1, 0, TPriceGrid::Price1, "86");
    card.calculo->setFocus();
    card.calculo->click();
    EXPECT_EQ(ShownPrice(card, 0), 86);
    EXPECT_EQ(ShownPrice(card, 1), 90);

    // Composed at the sale, the article takes its price from the parts, 3 x 4 = 12; composed
    // before the sale, it has its own price again, so 86 returns and is what gets stored.
    Choose(card.lstTipoComp, int(TComposite::AtSale));
    ASSERT_FALSE(SaveComposition(id, {{part, 3}}));
    answers.Expect("Ficha de Composição", "Guardar");
    card.btDefComp->click();
    EXPECT_EQ(ShownPrice(card, 0), 12);
    Choose(card.lstTipoComp, int(TComposite::BeforeSale));
    EXPECT_EQ(ShownPrice(card, 0), 86);
    card.btGuardar->click();
    EXPECT_EQ(Price(id), 86);
    EXPECT_EQ(Price(id, second), 90);
}

TEST_F(ArticleCard, BecomesABatchArticleOnlyWithABatch)
{
    // The second description is left out on purpose: the text built later must close the gap and
    // read "Ano | Origem" before the two dates.
    InsertRow("LOTES_DESC", {{"ID_LOTE", AddBatchType("Vinhos")}, {"LOTE_DESC1", "Ano"}, {"LOTE_DESC3", "Origem"}});
    const int id = AddArticle("A");
    SetColumns(id, {{"STOCK_EXISTENTE", 8}});
    TFichaArtigoDlg &card = Edit(id);
    answers.Expect("transforma este artigo num artigo de lote", "Sim");
    // Cancelling the batch dialog after saying yes must take the tick back, since the article
    // would otherwise have no batch.
    answers.Expect("Ficha de Lote", "Cancelar");
    card.chkLote->click();
    EXPECT_FALSE(card.chkLote->isChecked());

    answers.Expect("transforma este artigo num artigo de lote", "Sim");
    answers.Expect("Ficha de Lote", [](QWidget *window) {
        auto &dialog = static_cast<TFichaLoteDlg &>(*window);
        EXPECT_FALSE(dialog.btGravar->isEnabled());
        Choose(dialog.LOTES, 0);
        EXPECT_EQ(dialog.DESCRICAO->text(), "Ano | Origem | Data lote | Data validade");
        SavePicture(window, "article-batch");
        dialog.btGravar->click();
    });
    card.chkLote->click();
    // The 8 pieces in stock are now waiting to be distributed over the batches.
    EXPECT_EQ(card.QTD_POR_DIST->Value(), 8);
    // Once the batch exists the tick can't be removed, and the refused click leaves the article as
    // it was for the save.
    answers.Expect("Neste artigo existem Lotes com quantidade ou em estado ativo.");
    card.chkLote->click();
    card.btGuardar->click();
    EXPECT_TRUE(LoadArticle(id)->hasBatches);
}

TEST_F(ArticleCard, ComponentsAreChosenAndPriced)
{
    AddArticle("PAO", [](TArticle &article) { article.prices[0].price1 = 1.5; });
    AddArticle("SUMO", [](TArticle &article) { article.prices[0].price1 = 4; });
    const int id = AddArticle("MENU");
    TFichaArtigoDlg &card = Edit(id);
    Choose(card.lstTipoComp, int(TComposite::AtSale));
    // The price now comes from the components, so the grid takes no typing.
    EXPECT_FALSE(card.DBGrid1->isEnabled());
    answers.Expect("Ficha de Composição", [this](QWidget *window) {
        auto &dialog = static_cast<TFichaCompostoDLG &>(*window);
        // The searches lead to PAO, SUMO, SUMO again and the menu itself; the last two are
        // refused, which leaves two rows.
        const auto add = [&](const QString &search) {
            Type(dialog.FPesquisa, search);
            QTest::keyClick(dialog.FPesquisa, Qt::Key_Return);
        };
        add("pa");
        add("su");
        answers.Expect("Artigo existente na composição!");
        add("sumo");
        answers.Expect("O artigo não pode ser adicionado a ele próprio.");
        add("m");
        dialog.FPesquisa->clear();
        // A quantity of zero brings up a question, and cancelling it keeps the dialog open for the
        // correction.
        TypeCell(dialog.DBGrid2, 0, TFichaCompostoDLG::Quantity, "0");
        answers.Expect("inferior ou igual a zero?", "Cancelar");
        dialog.btGuardar->click();
        TypeCell(dialog.DBGrid2, 0, TFichaCompostoDLG::Quantity, "2");
        SavePicture(window, "article-composition");
        dialog.btGuardar->click();
    });
    card.btDefComp->click();
    // 2 x 1.5 for PAO plus 1 x 4 for SUMO, whose quantity was not touched.
    EXPECT_EQ(ShownPrice(card), 7);
    card.btGuardar->click();
    EXPECT_EQ(LoadArticle(id)->composite, TComposite::AtSale);
    EXPECT_EQ(Price(id), 7);
}

TEST_F(ArticleCard, AComponentOfAKindThatDoesNotFitIsNamed)
{
    const int menu = AddArticle("MENU", [](TArticle &article) { article.description = "Menu do dia"; });
    ASSERT_FALSE(SaveComposition(menu, {{AddArticle("SOPA"), 1}}));
    SetColumns(menu, {{"COMPOSTO", true}, {"TIPO_COMPOSTO", TComposite::AtSale}});
    TArticle party = LoadArticle(AddArticle("FESTA")).value();
    for (const TComposite kind : {TComposite::BeforeSale, TComposite::AtSale}) {
        // The kind is set on the object in memory and never stored, as the dialog works with the
        // article it is given.
        party.composite = kind;
        TFichaCompostoDLG dialog(party, false, nullptr);
        // The search finds the menu but can't offer it, so the empty list gives the reason; with
        // "menx" nothing is found and the plain text appears.
        Type(dialog.FPesquisa, "men");
        EXPECT_EQ(dialog.DBGrid1->EmptyText(),
                  "\"Menu do dia\" não pode entrar nesta composição: é um composto \"Na venda com composição\".");
        Type(dialog.FPesquisa, "menx");
        EXPECT_EQ(dialog.DBGrid1->EmptyText(), "Nenhum artigo corresponde à pesquisa.");
    }
}

TEST_F(ArticleCard, ACompositionGoesWithTheKindThatWasNeverSaved)
{
    AddArticle("A");
    const int id = AddArticle("CABAZ");
    TFichaArtigoDlg &card = Edit(id);
    Choose(card.lstTipoComp, int(TComposite::BeforeSale));
    answers.Expect("Ficha de Composição", [](QWidget *window) {
        auto &dialog = static_cast<TFichaCompostoDLG &>(*window);
        dialog.btAcrescentar->click();
        dialog.btGuardar->click();
    });
    card.btDefComp->click();
    // The dialog stores the composition at once, while the kind chosen on the card is not saved
    // yet. Leaving the card without saving therefore has to delete the composition again.
    EXPECT_EQ(LoadComposition(id).size(), 1);
    answers.Expect("Sair sem guardar", "Sim");
    card.btFechar->click();
    EXPECT_TRUE(LoadComposition(id).isEmpty());
}

TEST_F(ArticleCard, AKindChosenAtAnotherWorkstationKeepsItsComposition)
{
    const int id = AddArticle("GRUPO", [](TArticle &article) { article.composite = TComposite::ChoiceGroup; });
    ASSERT_FALSE(SaveComposition(id, {{AddArticle("A"), 1}}));
    TFichaArtigoDlg &card = Edit(id);
    // The card was loaded as a choice group, while the stored kind is now another one and its
    // component has a quantity of 5.
    Change(id, [](TArticle &article) { article.composite = TComposite::BeforeSale; });
    ExecSQL("UPDATE COMPOSTO SET QUANTIDADE = 5");
    Choose(card.lstTipoComp, int(TComposite::No));
    answers.Expect("Outro utilizador alterou entretanto \"Composto\".");
    card.btGuardar->click();
    // Going back to the kind the card was loaded with leaves nothing to write, so the save
    // succeeds and both the other user's kind and his quantity remain.
    Choose(card.lstTipoComp, int(TComposite::ChoiceGroup));
    card.btGuardar->click();
    EXPECT_FALSE(card.isVisible());
    EXPECT_EQ(LoadArticle(id)->composite, TComposite::BeforeSale);
    EXPECT_EQ(LoadComposition(id).value(0).quantity, 5);
}

// A choice group does not fit a composition made before the sale. Opening the dialog leaves both
// rows stored; saving removes the unfit one, even though the stock bars the user from adding
// parts.
TEST_F(ArticleCard, UnfitComponentsGoOnlyWithTheSave)
{
    const int group = AddArticle("GRUPO", [](TArticle &article) { article.composite = TComposite::ChoiceGroup; });
    const int id = AddArticle("CABAZ", [](TArticle &article) { article.composite = TComposite::BeforeSale; });
    ASSERT_FALSE(SaveComposition(id, {{AddArticle("A"), 1}, {group, 1}}));
    SetColumns(id, {{"STOCK_EXISTENTE", 2}});
    TFichaCompostoDLG dialog(LoadArticle(id).value(), false, nullptr);
    dialog.show();
    EXPECT_TRUE(dialog.lbNoAlter->isVisible());
    EXPECT_FALSE(dialog.btAcrescentar->isEnabled());
    EXPECT_EQ(LoadComposition(id).size(), 2);
    dialog.btGuardar->click();
    EXPECT_EQ(LoadComposition(id).size(), 1);
}

TEST_F(ArticleCard, ConsultsEachArticleWithItsOwnMovements)
{
    SetCompany({{"IVA_INC_FORN", "S"}});
    const int sold = AddArticle("A", [](TArticle &article) { article.prices[0].price1 = 10.004; });
    const int idle = AddArticle("B");
    // The day also makes the document number, so day 2 gives 2401000002 of 02-03-2024. The base is
    // written as a double because the number exceeds a 32-bit int.
    const auto sale = [sold](int type, int state, int day, double quantity) {
        AddDocument("CLI",
                    {{"CODIGO_TIPO", type},
                     {"CODIGO_ESTADO", state},
                     {"NUMERO", 2401000000.0 + day},
                     {"DATA_EMISSAO", QDate(2024, 3, day)},
                     {"CLIENTE_NOME", "Ana"},
                     {"CLIENTE_NIF", "123456789"}},
                    {{"ID_ARTIGO", sold}, {"QUANTIDADE", quantity}, {"PRECO1", 10}, {"IVA", 23}});
    };
    sale(5, 1, 9, 1.5);  // a quote
    sale(1, 6, 2, 4);    // a cancelled invoice
    AddDocument(
        "FORN",
        {{"CODIGO_FORNECEDOR", AddSupplier(1, "Silva")}, {"NUMERO", 2024000001.0}, {"DATA_EMISSAO", QDate(2024, 1, 5)}},
        {{"ID_ARTIGO", sold}, {"QUANTIDADE", 6}, {"PRECO1", 10}, {"IVA", 23}});
    TMemoryDataSet rows({{"ID_ARTIGO", TFieldType::Integer}});
    rows.Open();
    rows.AppendRow({sold});
    rows.AppendRow({idle});
    rows.First();

    TFichaArtigoDlg &card = Open({.key = sold, .rows = &rows, .keyField = "ID_ARTIGO"});
    card.TabPrecario->setCurrentIndex(1);
    // 10.004 plus 23 % is 12.30492, shown to the cent as 12.30.
    EXPECT_DOUBLE_EQ(card.DBGridCalc->Prices()[0].price1, 12.3);
    card.FlatTabControl2->setCurrentIndex(2);
    // The purchase at 10 is shown with its 23 % included, while the sale below is shown without.
    EXPECT_EQ(card.lbCompraPreco->text(), "12,30");
    // The last sale price comes from the quote of the 9th, but the last outgoing document further
    // down passes over the quote and names the invoice of the 2nd.
    EXPECT_EQ(card.lbVendaQuant->text() + " x " + card.lbVendaPreco->text(), "1,5 x 10,00");
    SavePicture(&card, "article-taxes");
    card.FlatTabControl2->setCurrentIndex(1);
    EXPECT_EQ(card.lbEntradaFornec->text(), "Silva");
    EXPECT_EQ(card.lbSaidaCliente->text(), "123456789 - Ana");
    EXPECT_EQ(card.lbSaidaDocum->text(), "Fatura 2401000002 de 02-03-2024");
    SavePicture(&card, "article-consult");
    const QSize body = card.findChild<QScrollArea *>()->widget()->minimumSizeHint();
    EXPECT_TRUE(body.width() <= 968 && body.height() <= 620) << "it scrolls only below 1024 x 768";

    // On a card opened for consulting, btGuardar prints, and the preview has to be closed for the
    // test to go on.
    answers.Expect("Ficha de Artigo", [](QWidget *preview) {
        SavePicture(preview, "article-print");
        preview->close();
    });
    card.btGuardar->click();
    EXPECT_EQ(PrintedArticle(card).last().lines.first()[1].text, "10,00");

    // Moves to the next row of the dataset. B has no movements, so the fields must be emptied and
    // not keep those of A.
    card.btRegSeg->click();
    card.FlatTabControl2->setCurrentIndex(1);
    EXPECT_EQ(card.Referencia->text(), "B");
    EXPECT_EQ(card.lbSaidaDocum->text(), "");
}

TEST_F(ArticleCard, CompatibleArticlesArePickedAndUnlinked)
{
    const int id = AddArticle("A");
    const int other = AddArticle("B");
    EXPECT_FALSE(Edit(id).btCompativeis->isEnabled());
    // The button depends on this setting, so the card is opened again after it is set.
    ASSERT_TRUE(SetAppProp("CFG_ARTIGOS", {.prop1 = "1"}, AppPropOwner::Everybody));
    TFichaArtigoDlg &card = Edit(id);
    answers.Expect("Artigos Compativeis", [&](QWidget *window) {
        auto &list = static_cast<TGrlEdicao &>(*window);
        // Announced inside the handler because the picking list opens from within this window.
        answers.Expect("Lista de Artigos", "Selec.");
        list.btNovo->click();
        EXPECT_EQ(list.QueryEdicao->Value("ID_ARTIGO_COMP"), other);
        answers.Expect("Eliminar", "Sim");
        list.btEliminar->click();
        list.close();
    });
    card.btCompativeis->click();
    // Deleting removes the link between the two articles and leaves the other article in place.
    EXPECT_FALSE(RowExists("SELECT 1 FROM ARTIGOS_COMPATIVEIS"));
    EXPECT_TRUE(LoadArticle(other));

    InsertRow("PUBLIC_TECNICAS", {{"ID_EMPRESA", 1}, {"CODIGO", "M1"}});
    answers.Expect("Publicações Técnicas", [&](QWidget *window) {
        answers.Expect("Lista de Publicações Técnicas", "Selec.");
        static_cast<TGrlEdicao *>(window)->btNovo->click();
        window->close();
    });
    card.btPublicacoes->click();
    EXPECT_EQ(ReadValue("SELECT ID_ARTIGO FROM ARTIGOS_PUBLIC_TECNICAS"), id);
}
