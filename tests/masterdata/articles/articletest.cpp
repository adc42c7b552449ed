/*
 * Checks the rules for storing an article, directly on the functions that hold them and without
 * the article card. CheckArticle completes the article it is given and returns a refusal with the
 * text and the control at fault, or nothing if it may be saved; its questions go through a
 * TWindowAsk and are answered from answers. Saving then writes the article and carries its new
 * price on to the composites that contain it. The tests build on this sequence for prices by
 * margin, compositions, recycling taxes and batches, often writing columns directly to imitate
 * other users or older data.
 */
#include "masterdata/articles/articlechecks.h"
#include "masterdata/articles/batches.h"
#include "masterdata/articles/composition.h"
#include "masterdata/articles/recyclingtax.h"
#include "tests/masterdata/articles/articlefixture.h"

using Articles = ArticleTest;

TEST_F(Articles, AreRefusedWithTheFieldThatIsWrong)
{
    AddArticle("A", [](TArticle &article) { article.barcode = "560"; });
    AddArticle("PÁ3");
    // Each case starts from an article that would be accepted and spoils one thing. The limits are
    // crossed by one: 31 characters where 30 fit, a maximum stock of 5 under a minimum of 6. The
    // small letters of "pá3" still clash with the stored "PÁ3", accent included.
    const struct
    {
        std::function<void(TArticle &)> spoil;
        QString text;
        QString control;
    } cases[] = {
        {[](TArticle &a) { a.reference = " "; }, "\"Referência Interna\" é obrigatória.", "Referencia"},
        {[](TArticle &a) { a.reference = "A"; }, "\"Referência Interna\" já existe.\r\rArtigo 1: A - Artigo A",
         "Referencia"},
        {[](TArticle &a) { a.reference = "pá3"; }, "\"Referência Interna\" já existe.\r\rArtigo 2: PÁ3 - Artigo PÁ3",
         "Referencia"},
        {[](TArticle &a) { a.description.clear(); }, "\"Descrição Abreviada\" é obrigatório.", "Descricao_abreviada"},
        {[](TArticle &a) { a.barcode = QString(31, '1'); },
         "\"Referência código barras\" não pode ter mais de 30 caracteres.", "Referencia_CodBarras"},
        {[](TArticle &a) { a.notes = "10 Ω"; }, "\"Observações\" não pode conter o carácter \"Ω\".", "OBSERVACOES"},
        {[](TArticle &a) { a.minimumStock = 6, a.maximumStock = 5; },
         "\"Stock Máximo\" tem que ser igual ou superior ao \"Stock Mínimo\".", "stock_maximo"},
        {[](TArticle &a) { a.category.clear(); }, "\"Categoria\" é obrigatório.", "Categorias"},
        {[](TArticle &a) { a.number = 0; }, "\"Número\" tem que estar entre 1 e 999999999.", "Numero"},
    };
    TWindowAsk ask;
    for (const auto &c : cases) {
        TArticle article = NewArticle();
        article.reference = article.description = "B";
        c.spoil(article);
        // An article that is accepted by mistake gives an empty refusal here, so the comparison
        // fails with a readable message instead of an exception.
        const TRefusal refusal = CheckArticle(article, ask).value_or(TRefusal());
        EXPECT_EQ(refusal.text, c.text);
        EXPECT_EQ(refusal.control, c.control);
    }
}

TEST_F(Articles, KeepAReferenceThatDiffersOnlyInItsLetters)
{
    AddArticle("K7");
    // Two stored references differ only in case. A new article could not get such a reference, but
    // one that already has it must stay editable, so an unchanged reference is not refused.
    const int id = AddArticle("k7");
    TWindowAsk ask;
    TArticle article = LoadArticle(id).value();
    article.notes = "Frágil";
    EXPECT_FALSE(CheckArticle(article, ask));
}

TEST_F(Articles, AreCompletedAndMayTakeTheNextNumber)
{
    AddArticle("A", [](TArticle &article) { article.number = 7, article.barcode = "560"; });
    // Number and barcode are both taken already. There is a minimum stock but no maximum, which is
    // not a contradiction.
    TArticle article;
    article.number = 7;
    article.reference = "B";
    article.barcode = "560";
    article.description = QString(40, 'x');
    article.minimumStock = 6;
    article.clientWithholding = 150;
    article.maximumDiscount = -1;
    TWindowAsk ask;
    // Answering no is a refusal that leads back to the barcode field. The check is then repeated
    // from the start, so the question comes again.
    answers.Expect("\"Referência código barras\" já existe, deseja continuar?", "Não");
    EXPECT_EQ(CheckArticle(article, ask).value().control, "Referencia_CodBarras");

    answers.Expect("deseja continuar?", "Sim");
    answers.Expect("O número do artigo \"7\" já se encontra atribuído", "Sim");
    EXPECT_FALSE(CheckArticle(article, ask));
    // The check corrects the article in place: 7 is taken and becomes 8, the short description is
    // cut from 40 to 30 characters, and 150 and -1 are brought to the limits of 100 and 0.
    EXPECT_EQ(article.number, 8);
    EXPECT_EQ(article.shortDescription, QString(30, 'x'));
    EXPECT_EQ(article.clientWithholding, 100);
    EXPECT_EQ(article.maximumDiscount, 0);

    // The article needs its new id before it is checked again, or it would be taken for another
    // one with the same number and reference.
    article.id = SaveArticle(article);
    EXPECT_FALSE(CheckArticle(article, ask)) << "the barcode was agreed to";
}

TEST_F(Articles, AreNotPricedByAMarginThatIsNotChosen)
{
    TArticle article = LoadArticle(AddArticle("A")).value();
    article.pricedByMargin = true;
    TWindowAsk ask;
    // The article is marked as priced by margin but has no margin and no price, so it would end up
    // at 0.00. With a price of 2.50 typed in, the question is not asked.
    answers.Expect("o artigo fica com o preço 0,00", "Não");
    EXPECT_EQ(CheckArticle(article, ask).value().control, "margens");
    article.prices[0].price1 = 2.5;
    EXPECT_FALSE(CheckArticle(article, ask));
}

TEST_F(Articles, ASaveKeepsWhatOthersWroteAndIsUndoneWhenItWouldNot)
{
    const int id = AddArticle("A", [](TArticle &article) { article.cost1 = 1; });
    const TArticle loaded = LoadArticle(id).value();
    // Cost and stock change after the article was loaded, as if by another user.
    SetColumns(id, {{"ULTIMO_PRECO_CUSTO1", 1.23456}, {"STOCK_EXISTENTE", 5}});
    TArticle article = loaded;
    article.notes = "Frágil";
    // The save compares the article with its loaded state and writes what differs, here the notes.
    // The newer cost and stock therefore survive, although this copy still holds the old ones.
    SaveArticle(article, loaded);
    EXPECT_EQ(LoadArticle(id)->cost1, 1.23456);
    EXPECT_EQ(LoadArticle(id)->stock, 5);

    // Now both sides change the same price, from the loaded one to 9 and to 8. The save fails as a
    // whole: the barcode, which nobody else touched, is not stored either.
    Change(id, [](TArticle &other) { other.prices[0].price1 = 9; });
    article.barcode = "560";
    article.prices[0].price1 = 8;
    EXPECT_THROW(SaveArticle(article, loaded), EDatabaseError);
    EXPECT_EQ(Price(id), 9);
    EXPECT_EQ(LoadArticle(id)->barcode, "");
}

TEST(ArticlePrice, TheOtherCurrencyFollowsToFourDecimals)
{
    TArticlePrice price;
    // The sign is dropped, and 10 × 200.482 gives 2004.82.
    price.SetPrice1(-10, 200.482L);
    EXPECT_EQ(price.price1, 10);
    EXPECT_DOUBLE_EQ(price.price2, 2004.82);
    // 0.0005 × 0.5 is 0.00025, exactly between two values of four decimals.
    price.SetPrice1(0.0005, 0.5);
    EXPECT_DOUBLE_EQ(price.price2, 0.0002) << "a half goes to the even neighbour";
    // Without an exchange rate the first price cannot be derived, so it keeps its value and
    // nothing is divided by zero.
    price.SetPrice2(3, 0);
    EXPECT_EQ(price.price1, 0.0005);
}

TEST_F(Articles, PricesFollowTheMarginAndCompositesFollowThem)
{
    const int byPercent = AddPriceList("Revenda");
    const int unpriced = AddPriceList("Saldos");
    // The margin adds 2 to the cost in the first list and 30% in the second. The third has no
    // margin, so the price of 5 typed there must stay.
    const int margin = AddMarginType({{1, {.amount = 2}}, {byPercent, {.percent = 30}}});
    const int a = AddArticle("A", [&](TArticle &article) { article.marginId = margin, article.prices[2].price1 = 5; });
    const int b = AddArticle("B", [](TArticle &article) { article.prices[0].price1 = 4; });
    const int inactive =
        AddArticle("C", [](TArticle &article) { article.prices[0].price1 = 9, article.active = false; });
    const int kit = AddArticle("KIT", [](TArticle &article) { article.composite = TComposite::AtSale; });
    ASSERT_FALSE(SaveComposition(kit, {{a, 2}, {b, 1}, {inactive, 1}}));

    Change(a, [](TArticle &article) { article.cost1 = 10, article.pricedByMargin = true; });
    EXPECT_DOUBLE_EQ(Price(a), 12);
    EXPECT_DOUBLE_EQ(Price(a, byPercent), 13);
    EXPECT_DOUBLE_EQ(Price(a, unpriced), 5);
    // Two of A at 12 and one of B at 4 make 28. The inactive component adds nothing, although it
    // has a price of 9.
    EXPECT_DOUBLE_EQ(Price(kit), 2 * 12 + 4);

    // Prices now include VAT, which is put on the cost before the margin: 10 × 1.23 + 2 = 14.30
    // and 10 × 1.23 × 1.3 = 15.99. The empty change that follows is there to have the price
    // calculated again.
    SetCompany({{"IVA_INC", "S"}, {"TAXA_CAMBIO", 1.5}});
    Change(a, [](TArticle &) {});
    EXPECT_DOUBLE_EQ(Price(a), 14.3);
    EXPECT_DOUBLE_EQ(Price(a, byPercent), 15.99);

    // The cost is written past the usual save, so the prices are out of date until the update:
    // 10.01 × 1.23 + 2 = 14.3123, rounded to 14.31.
    SetColumns(a, {{"ULTIMO_PRECO_CUSTO1", 10.01}});
    // Older data have composites that are marked too.
    for (const int other : {inactive, kit})
        SetColumns(other, {{"ID_MARGEM", margin}, {"CALC_MARGEM", true}});
    // Three articles are marked, but the inactive one and the composite are passed over. The
    // composite still gets its new price, as the sum of its components.
    EXPECT_EQ(UpdatePricesByMargins(), 1);
    EXPECT_DOUBLE_EQ(Price(a), 14.31);
    EXPECT_DOUBLE_EQ(LoadArticlePrice(a, 1)->price2, 21.47) << "from the rounded price";
    EXPECT_DOUBLE_EQ(Price(kit), 2 * 14.31 + 4);
    Change(a, [](TArticle &) {});
    EXPECT_DOUBLE_EQ(Price(a), 14.31) << "a card that is only saved again";
    EXPECT_DOUBLE_EQ(Price(inactive), 9);
}

TEST_F(Articles, APriceByMarginIsTheSameWhicheverWayItIsUpdated)
{
    const int margin = AddMarginType({{1, {.percent = 30}}});
    const auto priced = [margin](double cost) {
        return AddArticle(QString::number(cost), [&](TArticle &article) {
            article.marginId = margin, article.cost1 = cost, article.pricedByMargin = true;
        });
    };
    // 4.777 × 1.3 = 6.2101 is rounded to cents, while 0.002 × 1.3 = 0.0026 keeps its four decimals
    // because cents would make it 0. The screw has no cost to calculate from.
    const int hinge = priced(4.777);
    const int nail = priced(0.002);
    const int screw = priced(0);
    Change(screw, [](TArticle &article) { article.prices[0].price1 = 7; });
    // The first round sees the prices as the saves left them, the second as the update of all
    // articles leaves them. Both must agree.
    for (const bool all : {false, true}) {
        if (all)
            UpdatePricesByMargins();
        EXPECT_EQ(Price(hinge), 6.21);
        EXPECT_EQ(Price(nail), 0.0026) << "less than a cent is still a price";
        EXPECT_EQ(Price(screw), 7) << "without a cost, what was typed";
    }
}

TEST_F(Articles, CompositesFollowTheirInnermostComponent)
{
    const auto composite = [](const QString &reference, const TComposition &lines) {
        const int id = AddArticle(reference, [](TArticle &article) { article.composite = TComposite::AtSale; });
        EXPECT_FALSE(SaveComposition(id, lines));
        return id;
    };
    const int screw = AddArticle("PARAFUSO", [](TArticle &article) { article.prices[0].price1 = 2; });
    const int hinge = composite("DOBRADICA", {{screw, 4}});
    const int door = composite("PORTA", {{hinge, 3}});
    // The hinge is in the house twice, directly and through the door, so the door must be priced
    // before the house. With the screw at 3: 4 × 3 = 12, 3 × 12 = 36 and 2 × 36 + 12 = 84.
    const int house = composite("CASA", {{door, 2}, {hinge, 1}});
    Change(screw, [](TArticle &article) { article.prices[0].price1 = 3; });
    EXPECT_EQ(Price(hinge), 12);
    EXPECT_EQ(Price(door), 36);
    EXPECT_EQ(Price(house), 84);

    // The sale refuses it; here it must only end.
    InsertRow("COMPOSTO", {{"ID_EMPRESA", 1}, {"CODIGO_REFERENTE", hinge}, {"ID_ARTIGO", house}, {"QUANTIDADE", 1}});
    // The hinge now contains the house, which contains the hinge. The prices of the composites
    // have no meaning in such a circle, so only the screw's is checked.
    Change(screw, [](TArticle &article) { article.prices[0].price1 = 1; });
    EXPECT_EQ(Price(screw), 1);
}

TEST_F(Articles, RecyclingTaxesAreRoundedOneByOne)
{
    const int large = AddRecyclingTax("ER", 1, NormalVAT);
    const int small = AddRecyclingTax("EV", 0.1, NormalVAT);
    const int untaxed = AddRecyclingTax("EV", 0.5, 0);
    // 1.23 and 0.12 add up to 1.35. A tax that stands in both fields counts once, and one without
    // a VAT rate is the same with and without VAT.
    const struct
    {
        int first, second;
        double withVAT, withoutVAT;
    } cases[] = {{0, 0, 0, 0}, {large, small, 1.35, 1.1}, {large, large, 1.23, 1}, {0, untaxed, 0.5, 0.5}};
    const int id = AddArticle("A");
    for (const auto &c : cases) {
        Change(id, [&](TArticle &article) { article.ecoREEEId = c.first, article.ecoValorId = c.second; });
        EXPECT_DOUBLE_EQ(double(GetArticleRecyclingTax(id, true)), c.withVAT);
        EXPECT_DOUBLE_EQ(double(GetArticleRecyclingTax(id, false)), c.withoutVAT);
    }
}

TEST_F(Articles, TheCompositionFollowsTheKind)
{
    const int part = AddArticle("A");
    const int id = AddArticle("KIT", [](TArticle &article) { article.weighed = article.multiplePrices = true; });
    // The kind is not kept without components: the article is stored as an ordinary one and goes
    // on moving stock.
    Change(id, [](TArticle &article) { article.composite = TComposite::AtSale; });
    EXPECT_EQ(LoadArticle(id)->composite, TComposite::No) << "it has no components";
    EXPECT_TRUE(LoadArticle(id)->movesStock);

    ASSERT_FALSE(SaveComposition(id, {{part, 3}}));
    // A choice group gives up stock and weighing but keeps its multiple prices, and the quantity
    // of its component goes from 3 to 1.
    Change(id, [](TArticle &article) { article.composite = TComposite::ChoiceGroup; });
    const TArticle group = LoadArticle(id).value();
    EXPECT_EQ(group.type + group.category, "S");
    EXPECT_FALSE(group.movesStock || group.weighed);
    EXPECT_TRUE(group.multiplePrices);
    EXPECT_EQ(Stored(id).Text("COMPOSTO") + Stored(id).Text("IMP_COMPOS"), "SS");
    EXPECT_EQ(LoadComposition(id).first().quantity, 1);

    // A row that is marked as composite but has kind 0 is read as assembled before the sale.
    SetColumns(id, {{"TIPO_COMPOSTO", 0}, {"IMP_COMPOS", "N"}});
    EXPECT_EQ(LoadArticle(id)->composite, TComposite::BeforeSale) << "stored before there were kinds";
    // Going back to an ordinary article also deletes its composition.
    Change(id, [](TArticle &article) { article.composite = TComposite::No; });
    EXPECT_EQ(Stored(id).Text("COMPOSTO"), "N");
    EXPECT_TRUE(LoadComposition(id).isEmpty());
}

TEST_F(Articles, OnlyAnUnusedArticleMayLoseItsStock)
{
    const int id = AddArticle("A");
    TArticle article = LoadArticle(id).value();
    article.composite = TComposite::AtSale;
    const auto why = [&] { return CheckCompositeChange(article).value_or(TRefusal()).text; };
    // A remainder this small comes from adding and subtracting fractions and counts as no stock.
    SetColumns(id, {{"STOCK_EXISTENTE", 1e-16}});
    EXPECT_EQ(why(), "");
    article.hasBatches = true;
    EXPECT_TRUE(why().contains("com lotes"));
    // The article still has batches here, so the stock is reported first. Documents, added last,
    // come before both.
    SetColumns(id, {{"STOCK_EXISTENTE", 3}});
    EXPECT_TRUE(why().contains("estiver a zero"));
    EXPECT_EQ(SaveComposition(id, {{AddArticle("B"), 1}}).value().text, CompositionLockedText);
    AddDocument("FORN", {}, {{"ID_ARTIGO", id}});
    EXPECT_TRUE(why().contains("já lançados em documentos"));
}

TEST_F(Articles, ACompositionTakesNoComponentThatIsGone)
{
    const int id = AddArticle("A"), deleted = AddArticle("B");
    DeleteRow("ARTIGOS", {{"ID_ARTIGO", deleted}});
    // The refusal names the article by the description in the line, since its own row can no
    // longer supply one. Nothing of the composition is stored.
    EXPECT_EQ(SaveComposition(id, {{.articleId = deleted, .description = "Fita"}}).value_or(TRefusal()).text,
              "O artigo \"Fita\" já não existe.");
    EXPECT_TRUE(LoadComposition(id).isEmpty());
}

TEST_F(Articles, ABatchArticleHasAnActiveBatchOfItsType)
{
    const int id = AddArticle("A", [](TArticle &article) { article.warehouseId = 1; });
    const int colours = AddBatchType("Cores");
    const auto batches = [id] {
        return ReadRows("SELECT * FROM LOTES_DUMP WHERE ID_ARTIGO = :ARTIGO ORDER BY 1", {{"ARTIGO", id}});
    };
    AssignBatchType(id, colours);
    ExecSQL("UPDATE LOTES_DUMP SET LOTE_QTD = 5");
    // Assigning the same type again must neither add a second batch nor lose the quantity of the
    // first.
    AssignBatchType(id, colours);
    ASSERT_EQ(batches().size(), 1u);
    EXPECT_EQ(batches()[0].Int("LOTE_ARMAZEM"), 1);
    EXPECT_EQ(QuantityInBatches(id), 5);

    // With its batch inactive and its batch mark removed, the article gets both back when the same
    // type is assigned again.
    SetBatchActive(batches()[0].Int("ID_LOTES_DUMP"), false);
    EXPECT_FALSE(HasBatchesInUse(id));
    Change(id, [](TArticle &article) { article.hasBatches = false; });
    AssignBatchType(id, colours);
    EXPECT_TRUE(HasBatchesInUse(id));
    EXPECT_TRUE(LoadArticle(id)->hasBatches);

    // Another type replaces the batches of the old one, so there is still exactly one.
    const int sizes = AddBatchType("Tamanhos");
    AssignBatchType(id, sizes);
    ASSERT_EQ(batches().size(), 1u);
    EXPECT_EQ(batches()[0].Text("LOTE_ALL"), "Lote Firme");
    EXPECT_EQ(CurrentBatchType(id), sizes);
}
