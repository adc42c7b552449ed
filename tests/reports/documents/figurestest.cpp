/*
 * Posts small sets of sales, purchases, payments and batches, then opens listings by key and
 * compares their rows and totals with figures worked out beforehand. The tests share the fixture
 * SmallBusinessTest, whose helpers post the documents. Posting comes first: a TReadReport is then
 * built for a key and a period and asked for Rows or Total. Many of the later tests turn on one
 * purchase gathering another, where the same goods must be counted once, also when a past day or
 * month is asked for.
 */
#include "masterdata/parties/balances.h"
#include "purchases/account/supplieraccount.h"
#include "reports/rebates/rebates.h"
#include "sales/lists/projects.h"
#include "sales/worksheets/worksheet.h"
#include "tests/reports/smallbusiness.h"

#include <QLabel>

using ListingFigures = SmallBusinessTest;

// The cases hang together, so a change to what Trade posts moves several of them. The grouped
// purchases, for instance, sum the three rows of Compras1: 110 + 60 - 6 = 164.
TEST_F(ListingFigures, AreThoseWorkedOutByHand)
{
    Trade();
    const TPeriod april = MonthPeriod(2026, 4);
    // Both ends are the same day, yet DocumentosPendentes1 for 9/3 lists documents of 4/3 and 6/3:
    // what is pending is judged at the end of the period. A day later the 144.2 has become 100, as
    // the 44.2 received counts from 10/3.
    const auto upTo = [](int month, int day) { return TPeriod{{2026, month, day}, {2026, month, day}}; };
    const struct
    {
        const char *key;
        TPeriod period;  // none = as the listing opens
        QStringList fields;
        // Rows are joined by semicolons and fields by spaces, in the order of the listing, so a
        // changed sort order fails too.
        const char *rows;
    } cases[] = {
        {"DocumentosVencidos1",
         {},
         {"TDOC", "DATA_VENCIMENTO", "TOTDOC1", "TOTDIV1", "ESTDOC"},
         "Fatura 4/3 144.2 100 Parcial. liquidado; Fatura 31/3 11.3 11.3 Em aberto; "
         "Nota de Crédito 12/3 -12.3 -12.3 Em aberto"},
        {"DocumentosVencidos2",
         {},
         {"DESCRICAO", "TOTDOC1", "TOTDIV1", "VALIVA1"},
         "Fatura 126.8 100 16.8; Nota de Crédito -7.38 -7.38 -1.38"},
        {"DocumentosPendentes1",
         upTo(3, 9),
         {"TOTDOC1", "TOTDIV1", "ESTDOC"},
         "144.2 144.2 Em Aberto; 57.24 57.24 Em Aberto"},
        {"DocumentosPendentes1", upTo(3, 10), {"TOTDIV1", "ESTDOC"}, "100 Parcial. liquidado; 57.24 Em Aberto"},
        {"DocumentosPendentes1", March, {"TOTDIV1"}, "100; 57.24; 11.3; -12.3"},
        {"DocumentosPendentes1", upTo(4, 2), {"TOTDIV1"}, "100; 11.3; 12.3; -12.3"},
        {"DocumentosPendentes2", upTo(3, 9), {"TOTDIV1", "ESTDOC"}, "126.8 Em Aberto; 67.8 Em Aberto"},
        {"DocumentosPendentes2", March, {"TOTDIV1"}, "100; 67.8; -7.38"},
        {"DocumentosPendentes2", upTo(4, 2), {"TOTDIV1"}, "100; -7.38"},
        {"DocumentosAnulados1", {}, {"TDOC", "TOTDOC1", "DCC_DATA_ANUL", "DCC_ANUL_REASON"}, "Fatura 36.9 13/3 Engano"},
        {"DocumentosAnulados2", {}, {"DESCRICAO", "NOME", "VALOR_TOTAL1"}, "Fatura Armazéns do Norte 36.9"},
        {"Recibos1", March, {"TipRec", "CLIENTE_NOME", "DTDOCREF", "ValDocRefPag"}, "Recibo Padaria Central 4/3 44.2"},
        {"Recibos1", {}, {"DATA_EMISSAO", "TipDocRef", "ValDocRefPag"}, "2/4 Fatura 57.24"},
        {"Pagamentos1", March, {"TipRec", "NOME", "DTDOCREF", "ValDocRefPag"}, "Pagamento Armazéns do Norte 2/3 26.8"},
        {"Vendas1",
         March,
         {"DATA_EMISSAO", "TOTDOC_SIVA1", "VALIVA1", "TOTDOC1"},
         "6/3 48 9.24 57.24; 4/3 120 24.2 144.2; 31/3 10 1.3 11.3; 12/3 -10 -2.3 -12.3; 9/3 10 0.6 10.6"},
        {"Vendas1",
         {},
         {"DATA_EMISSAO", "nAnoEmi", "nMesVenc", "LOCALIDADE", "NAC_DESCR"},
         "1/4 2026 5 Coimbra Portugal"},
        {"VendasAgrupadas1",
         March,
         {"CLIENTE_NIF", "TOTDOC_SIVA1", "VALIVA1", "TOTDOC1"},
         "999999990 10 0.6 10.6; 245678905 48 9.24 57.24; 501964843 120 23.2 143.2"},
        {"VendasdeProdutos1",
         March,
         {"REFER", "QTD", "ValTotIliq", "ValTotSIVA"},
         "MARTELO 9 90 90; PAO 15 30 30; REPARACAO 1 30 30; VINHO 6 30 28"},
        {"Compras1",
         March,
         {"DATA_EMISSAO", "TOTDOC_SIVA1", "VALIVA1", "TOTDOC1"},
         "2/3 110 16.8 126.8; 5/3 60 7.8 67.8; 12/3 -6 -1.38 -7.38"},
        {"ComprasAgrupadas1",
         March,
         {"CONTRIBUINTE", "TOTDOC_SIVA1", "VALIVA1", "TOTDOC1"},
         "502011475 164 23.22 187.22"},
        {"ComprasAgrupadas1", april, {"TOTDOC1"}, ""},
        {"Encomendas1",
         {},
         {"CLIENTE_NOME", "REFERENCIA", "QUANTIDADE", "DCC_IMPORTED"},
         "Oficina do Largo MARTELO 7 Não"},
        {"Documentos1",
         {},
         {"DATA_EMISSAO", "TOTDOC1", "TOTDIV1", "TOTPAGO1", "VALDESC_TOTAL1"},
         "4/3 144.2 100 44.2 0; 6/3 57.24 0 57.24 2; 31/3 11.3 11.3 0 0; 1/4 12.3 12.3 0 0; 9/3 10.6 - - 0; "
         "16/3 11.3 - - 0; 12/3 -12.3 -12.3 0 0"},
        {"Documentos2",
         {},
         {"DATA_EMISSAO", "TOTDOC1", "TOTDIV1", "TOTPAGO1"},
         "2/3 126.8 100 26.8; 5/3 67.8 0 67.8; 12/3 -7.38 -7.38 0"},
        {"StockporArmazmLocalizao1", {}, {"REFERENCIA", "STOCK_EXISTENTE"}, "MARTELO 99; PAO 135; SELO 100; VINHO 112"},
        {"Artigosnomovimentados1", upTo(3, 31), {"REFERENCIA", "STOCK_EXISTENTE"}, "PAO 135; SELO 100"},
        {"Artigosnomovimentados1", upTo(4, 1), {"REFERENCIA"}, "PAO; SELO; VINHO"},
    };
    for (const auto &c : cases) {
        // Some keys come back with another period, so the trace names both. Without the
        // parentheses, c.key + ' ' would move the pointer instead of joining text.
        SCOPED_TRACE(c.key + (' ' + DateText(c.period.to)).toStdString());
        EXPECT_EQ(TReadReport(c.key, c.period).Rows(c.fields), c.rows);
    }
}

TEST_F(ListingFigures, AgreeWithTheAccountsAndWithEachOther)
{
    Trade();
    const TPeriod year = YearPeriod(2026);
    // Holds as long as no other client owes anything after Trade.
    EXPECT_NEAR(TReadReport("DocumentosPendentes1", year).Total("TOTDIV1"), CreditInUse(bakery) + CreditInUse(garage),
                1e-6);
    const TSupplierBalances account = LoadSupplierBalances(supplier, March);
    EXPECT_NEAR(TReadReport("DocumentosPendentes2", year).Total("TOTDIV1"), double(account.periodOwed), 1e-6);
    EXPECT_NEAR(TReadReport("Compras1", March).Total("TOTDOC1"), double(account.periodTotal), 1e-6);
    // One side adds up lines, the other documents: 90 + 30 + 30 + 28 and 48 + 120 + 10 - 10 + 10
    // both make 178. ValTotSIVA must carry the document discount for this, hence 28 for VINHO
    // against a ValTotIliq of 30.
    EXPECT_EQ(TReadReport("VendasdeProdutos1", March).Total("ValTotSIVA"),
              TReadReport("Vendas1", March).Total("TOTDOC_SIVA1"));
}

TEST_F(ListingFigures, WhatWasTakenBackAtAnotherDiscountIsListed)
{
    using namespace ClientType;
    // At 5 for wine and 10 for a hammer, this charges 20 and, at 50 percent off, 10. It is posted
    // before the day moves to April, where its return is read.
    const int dear = Issue(Invoice, bakery, {{wine, 4}, {hammer, 2, {}, 50}});
    SetDay({2026, 4, 1});
    Issue(Invoice, garage, {{wine, 4, {}, 15}, {bread, 10}});
    TSale note = Draft(CreditNote, bakery, {});
    TakeLines(note, dear);
    Issue(note);
    TSale undone = Draft(CreditNote, garage, {});
    TakeLines(undone, Issue(Invoice, garage, {{repair, 1, {}, 10}}));
    Issue(undone);
    const TReadReport sold("VendasdeProdutos1", MonthPeriod(2026, 4));
    // Wine sold for 17 and taken back for 20 leaves a quantity of 0 but a value of -3, so dropping
    // rows by quantity alone would break the total of 7 below. The repair, returned at its own
    // discount, nets to nothing throughout and has no row.
    EXPECT_EQ(sold.Rows({"REFER", "QTD", "ValTotIliq", "ValTotSIVA"}),
              "MARTELO -2 -20 -10; PAO 10 20 20; VINHO 0 0 -3");
    EXPECT_EQ(sold.Total("ValTotSIVA"), TReadReport("Vendas1", MonthPeriod(2026, 4)).Total("TOTDOC_SIVA1"));
}

TEST_F(ListingFigures, SecondCurrencyStandsBesideTheFirstOnlyWhenItIsKept)
{
    // Must run before KeepTwoCurrencies: with one currency, asking for the field throws.
    EXPECT_THROW(TReadReport("Vendas1").Total("TOTDOC2"), std::logic_error);
    KeepTwoCurrencies();
    Trade();
    const struct
    {
        const char *key;
        const char *field;
        // Twice the total in the first currency. March sales make 57.24 + 144.2 + 11.3 - 12.3 +
        // 10.6 = 211.04, hence 422.08.
        double total;
    } cases[] = {{"Vendas1", "TOTDOC2", 422.08},           {"Vendas1", "TOTDOC_SIVA2", 356},
                 {"DocumentosVencidos1", "TOTDIV2", 198},  {"DocumentosVencidos2", "TOTDIV2", 185.24},
                 {"DocumentosAnulados1", "TOTDOC2", 73.8}, {"DocumentosAnulados2", "VALOR_TOTAL2", 73.8},
                 {"Compras1", "VALIVA2", 46.44},           {"ComprasAgrupadas1", "TOTDOC2", 374.44},
                 {"Documentos1", "TOTPAGO2", 202.88},      {"Documentos2", "TOTPAGO2", 189.2}};
    for (const auto &c : cases)
        EXPECT_EQ(TReadReport(c.key, March).Total(c.field), c.total) << c.key;

    const TReadReport sales("Vendas1");
    QStringList offered;
    for (const int field : sales.window->EditTotalsOffered)
        offered << sales.window->EditField(field).caption;
    EXPECT_EQ(offered.size(), 8);
    EXPECT_TRUE(offered.contains("Incidência $")) << qPrintable(offered.join('|'));
}

TEST_F(ListingFigures, GatheredPurchasesCountOnce)
{
    using namespace SupplierType;
    const int whole = Buy(DebitNote, {{hammer, 1, 100}});
    const int partly = Buy(DebitNote, {{hammer, 1, 10}, {bread, 1, 50}});
    TPurchase invoice = Gathering(Invoice, {whole, partly});
    // Row 1 is the bread, so the invoice keeps 100 + 10 and the 50 stays on its note. CalcTotais
    // must follow, as the lines have changed.
    ReleaseLines(invoice, {Bought(partly).lines.rows.at(1).code});
    CalcTotais(invoice);
    Buy(invoice);
    // A guide charges nothing, so the invoice that it gathers stays a purchase.
    Buy(Gathering(DeliveryGuide, {Owe(7)}));

    const QStringList amounts{"TOTDOC_SIVA1", "VALIVA1", "TOTDOC1"};
    // The gathered notes keep their rows and the invoice has none. The second note still shows its
    // full 60, with VAT of 10 x 0.23 + 50 x 0.06 = 5.3.
    EXPECT_EQ(TReadReport("Compras1").Rows(amounts), "7 0 7; 100 23 123; 60 5.3 65.3");
    EXPECT_EQ(TReadReport("ComprasAgrupadas1", March).Rows(amounts), "167 28.3 195.3");
    // The debt is split differently but sums to the same: 135.3 on the invoice, 53 for the bread
    // and the 7 that the guide left alone.
    EXPECT_EQ(TReadReport("DocumentosPendentes2", March).Total("TOTDIV1"), 195.3);
}

TEST_F(ListingFigures, AProjectCountsEachPurchaseOnceAndWithoutVATWhole)
{
    using namespace SupplierType;
    const int project = InsertRow("PROJECTOS", {{"PRJ_ID_EMPRESA", 1}, {"PRJ_CODIGO", "TELHADO"}}, "PRJ_ID");
    const auto buy = [&](TPurchase purchase, int into) {
        purchase.doc.project = into;
        return Buy(purchase);
    };
    const int guide = buy(Purchase(DeliveryGuide, {{hammer, 4, 5}, {bread, 10, 1}}), project);
    TPurchase ofHammers = Gathering(Invoice, {guide});
    // The bread stays on the guide, so the invoice counts 4 x 5 = 20 and the guide the remaining
    // 10.
    ReleaseLines(ofHammers, {Bought(guide).lines.rows.at(1).code});
    CalcTotais(ofHammers);
    buy(ofHammers, project);
    // The guide is in the project and the invoice that takes it over is not, so its 10 must go on
    // counting through the guide, with nothing left to pay there.
    buy(Gathering(Invoice, {buy(Purchase(DeliveryGuide, {{wine, 2, 5}}), project)}), 0);
    // With both documents in the project, the 70 counts on the invoice and the debit note falls to
    // 0.
    buy(Gathering(Invoice, {buy(Purchase(DebitNote, {{stamp, 1, 70}}), project)}), project);
    TPurchase withheld = Purchase(Invoice, {{repair, 1, 200}});
    // Set after the document was built, so the totals are worked out again: 200 + 46 - 20 = 226,
    // while the project still counts 200.
    withheld.doc.lines.rows.at(0).withholding = 10;
    CalcTotais(withheld);
    buy(withheld, project);
    TSale sale = Draft(ClientType::Invoice, bakery, {{repair, 10}});
    TDocLine sold = sale.doc.lines.rows.at(0);
    sold.withholding = 25;
    sold.withholdingCode = "IRS";
    ASSERT_EQ(Outcome(PutSaleLine(sale, 0, sold, ask)), "ok");
    sale.doc.project = project;
    Issue(sale);

    // The outer expectation must stand before ShowProjectos opens its window, and the inner one
    // before the click on btReDef1 opens the project.
    answers.Expect("Projetos", [this](QWidget *window) {
        answers.Expect("Projeto: TELHADO", [](QWidget *shown) {
            auto &list = dynamic_cast<TGrlEdicao &>(*shown);
            EXPECT_EQ(
                TReadReport::RowsOf(list, {"DESCRICAO", "VALDOC1", "VALSIVA1", "VALIVA1", "VALDIV1"}),
                "Fatura 294 300 69 294; Fatura -24.6 -20 -4.6 -24.6; Fatura -70 -70 0 -70; Fatura -226 -200 -46 -226;"
                " Guia de Remessa -10.6 -10 -0.6 -10.6; Guia de Remessa -11.3 -10 -1.3 0; Nota de Débito 0 0 0 0");
            // Purchases without VAT: 20 + 70 + 200 + 10 + 10 = 310.
            EXPECT_TRUE(list.lb2Cab->text().contains("vendas 300,00 €, compras 310,00 €"))
                << qPrintable(list.lb2Cab->text());
            list.close();
        });
        dynamic_cast<TGrlEdicao &>(*window).btReDef1->click();
        window->close();
    });
    ShowProjectos(nullptr);
}

TEST_F(ListingFigures, AMonthThatHasPassedKeepsItsPurchasesWhenALaterOneGathersThem)
{
    using namespace SupplierType;
    const TPeriod april = MonthPeriod(2026, 4);
    const int invoice = Buy(Invoice, {{hammer, 1, 100}, {bread, 2, 25}});
    // This 30 is in none of the March figures; it enters in April with the debit note that gathers
    // the guide.
    const int guide = Buy(DeliveryGuide, {{hammer, 3, 10}});
    // An internal document charges nothing, so the invoice keeps its place also in a rebate.
    Buy(Gathering(InternalIn, {Buy(Invoice, {{wine, 2, 5}})}));
    // The minimum of 1 lies below the 160 of March and the 30 of April, so both months reach the
    // rebate.
    InsertRow("RAPPEL_INTERV", {{"ID_EMPRESA", 1},
                                {"RPL_TIPO", TRebate::Purchases},
                                {"RPL_SUBTIPO", TRebateBasis::Value},
                                {"RPL_VAL_MIN", 1},
                                {"RPL_VAL_RAP", 5}});

    // Joins five listings of a month into one string, so that March can be compared as a whole
    // before and after the later gathering.
    const auto figures = [](const TPeriod &month) {
        const QStringList amounts{"TOTDOC_SIVA1", "TOTDOC_CIVA1"};
        return QStringList{TReadReport("IvadeCompras1", month).Rows({"LEGENDA", "T1", "VALOR"}).c_str(),
                           TReadReport("ComprasAgrupadas1", month).Rows({"TOTDOC_SIVA1", "VALIVA1", "TOTDOC1"}).c_str(),
                           TReadReport("AnliseMensal2", month).Rows({"TDOC", "TOTDOC_SIVA1", "TOTDOC_CIVA1"}).c_str(),
                           TReadReport("AnliseFornecedorArtigo1", month).Rows({"REFERENCIA", "VT_S_IVA1"}).c_str(),
                           TReadReport(RebateListing(TRebate::Purchases, month)).Rows({"VALSIVA"}).c_str()}
            .join(" | ")
            .toStdString();
    };
    const std::string declared = figures(March);
    EXPECT_EQ(declared,
              "6 50 3; 13 10 1.3; 23 100 23 | 160 27.3 187.3 | Fatura 160 187.3 |"
              " MARTELO 100; PAO 50; VINHO 10 | 160");
    SetDay({2026, 4, 5});
    // The note holds 180 of goods, but 150 of them were invoiced in March, so April gets the
    // guide's 30 with VAT of 6.9.
    Buy(Gathering(DebitNote, {invoice, guide}));
    EXPECT_EQ(figures(March), declared);
    EXPECT_NEAR(double(LoadSupplierBalances(supplier, March).periodTotal), 187.3, 1e-6);
    EXPECT_EQ(figures(april), "23 30 6.9 | 30 6.9 36.9 | Nota de Débito 30 36.9 | MARTELO 30 | 30");
    SetDay({2026, 4, 6});
    Buy(Gathering(CashPurchase, {Buy(Invoice, {{hammer, 1, 8}})}));
    EXPECT_EQ(TReadReport("Compras1", april).Rows({"DESCRICAO", "TOTDOC1"}), "Fatura 9.84; Nota de Débito 36.9")
        << "what charges nothing new is no purchase";
}

TEST_F(ListingFigures, WhatWasOwedOnADayStaysWhenALaterPurchaseTakesItOver)
{
    using namespace SupplierType;
    const int whole = Owe(300, DebitNote);
    TPurchase typed = Purchase(DebitNote, {{hammer, 1, 10.02L}, {bread, 3, 7.77L}, {wine, 1, 4.49L}});
    // The lines come to 42.11 with VAT. The 2 cents typed on top belong to no line and end up in
    // what is left on the note.
    typed.doc.totals.total.first = 42.13L;
    const int partly = Buy(typed);
    const int other = Owe(60);
    Pay({other}, {15});
    // The indexes in left name the rows of partly that stay behind: 0 hammer, 1 bread, 2 wine.
    const auto take = [&](int day, const std::vector<int> &docs, const std::set<int> &left) {
        OnMarch(day);
        TPurchase invoice = Gathering(Invoice, docs);
        std::set<int> released;
        for (const int line : left)
            released.insert(Bought(partly).lines.rows.at(size_t(line)).code);
        ReleaseLines(invoice, released);
        CalcTotais(invoice);
        Buy(invoice);
    };
    // The hammer is 12.32 with VAT, which makes 312.32 with the other note. The rest is taken from
    // the typed total: 42.13 - 12.32 = 29.81.
    take(5, {whole, partly}, {1, 2});
    take(9, {partly}, {2});
    // The wine is worth 5.07 while 5.10 was still owed. With its last line gone the note must drop
    // out, not linger with 0.03.
    take(12, {partly}, {});
    OnMarch(15);
    // A guide charges nothing, so what it gathers stays owed where it was.
    Buy(Gathering(DeliveryGuide, {Owe(8)}));

    const struct
    {
        int day;
        const char *owed;
    } cases[] = {{4, "45; 300; 42.13"},
                 {5, "45; 312.32; 29.81"},
                 {9, "45; 312.32; 24.71; 5.1"},
                 {12, "45; 312.32; 24.71; 5.07"},
                 {15, "45; 312.32; 24.71; 5.07; 8"}};
    // By now all the purchases are posted, so the days are asked for in hindsight and later
    // gatherings have to be undone.
    for (const auto &c : cases) {
        SCOPED_TRACE(c.day);
        const QDate day(2026, 3, c.day);
        const TReadReport pending("DocumentosPendentes2", {{}, day});
        EXPECT_EQ(pending.Rows({"TOTDIV1"}), c.owed);
        // The balance query must agree with the listing: 387.13 on days 4, 5 and 9, and 387.10 on
        // day 12.
        EXPECT_NEAR(ReadRow(SupplierBalancesSQL(day))->Number("SALDOGERAL"), pending.Total("TOTDIV1"), 1e-6);
    }
}

TEST_F(ListingFigures, WhatWasOwedOnADayHasTheDecimalsOfTheCompany)
{
    // Set before the purchase, so that 4.005 keeps its third decimal from the start.
    SetCompany({{"MASK1", "#,##0.000 €"}});
    const int note = Buy(SupplierType::DebitNote, {{stamp, 1, 4.005L}, {stamp, 1, 30}});
    EXPECT_EQ(TReadReport("DocumentosPendentes2", March).Rows({"TOTDIV1"}), "34.005");
    OnMarch(6);
    TPurchase invoice = Gathering(SupplierType::Invoice, {note});
    ReleaseLines(invoice, {Bought(note).lines.rows.at(1).code});
    CalcTotais(invoice);
    Buy(invoice);
    // The 5th lies before the invoice, so the 4.005 taken since must return to the note without
    // being rounded to cents.
    EXPECT_EQ(TReadReport("DocumentosPendentes2", {{}, {2026, 3, 5}}).Rows({"TOTDIV1"}), "34.005");
    EXPECT_EQ(TReadReport("DocumentosPendentes2", {{}, {2026, 3, 6}}).Rows({"TOTDIV1"}), "4.005; 30");
}

TEST_F(ListingFigures, WithholdingLowersTheTotalAndNotTheBase)
{
    TSale sale = Draft(ClientType::Invoice, bakery, {{repair, 10}});
    TDocLine sold = sale.doc.lines.rows.at(0);
    sold.withholding = 25;
    sold.withholdingCode = "IRS";
    ASSERT_EQ(Outcome(PutSaleLine(sale, 0, sold, ask)), "ok");
    Issue(sale);
    TPurchase bill = Purchase(SupplierType::Invoice, {{repair, 1, 200}});
    bill.doc.lines.rows.at(0).withholding = 10;
    CalcTotais(bill);
    Buy(bill);

    const QStringList amounts{"TOTDOC_SIVA1", "VALIVA1", "VALRET1", "TOTDOC1"};
    // The base stays whole and the total falls: 300 + 69 - 75 = 294 here, and 200 + 46 - 20 = 226
    // for the purchase.
    EXPECT_EQ(TReadReport("Vendas1").Rows(amounts), "300 69 75 294");
    EXPECT_EQ(TReadReport("VendasAgrupadas1", March).Rows(amounts), "300 69 75 294");
    EXPECT_EQ(TReadReport("ComprasAgrupadas1", March).Rows(amounts), "200 46 20 226");
}

TEST_F(ListingFigures, PaymentsCountForEachOfTheirDocuments)
{
    const int first = Owe(100);
    const int second = Owe(50);
    const int note = Owe(8, SupplierType::CreditNote);
    OnMarch(20);
    // One payment over two documents is listed as two rows, 100 and 20, and leaves 30 of the
    // second owed from this day on.
    Pay({first, second}, {100, 20});
    Pay({note});

    EXPECT_EQ(TReadReport("Pagamentos1").Rows({"TipRec", "NUMDOCREF", "ValDocRefPag"}),
              "Pagam. NC 2026000001 -8; Pagamento 2026000001 100; Pagamento 2026000002 20");
    EXPECT_EQ(TReadReport("DocumentosPendentes2", {{}, {2026, 3, 19}}).Rows({"TOTDIV1"}), "100; 50; -8");
    EXPECT_EQ(TReadReport("DocumentosPendentes2", {{}, {2026, 3, 20}}).Rows({"TOTDIV1"}), "30");
}

TEST_F(ListingFigures, OrdersSheetsAndLotsOpenOnWhatIsOpen)
{
    Issue(ClientType::SupplierOrder, supplier, {{hammer, 2, 6}, {bread, 3, 1}});
    const int closed = Issue(ClientType::SupplierOrder, supplier, {{wine, 1, 3}});
    // Supplier orders are kept in DOC_CAB_CLI like the sales, which is also why
    // DocumentosAnulados1 has to leave out the cancelled one below.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", closed}}, {{"CODIGO_ESTADO", DocState::Closed}});
    const int cancelled = Issue(ClientType::SupplierOrder, supplier, {{stamp, 5, 1}});
    ASSERT_EQ(Outcome(PostCancellation(cancelled, TSentTransports::Refused, "Engano")), "ok");
    EXPECT_EQ(TReadReport("Encomendas2").Rows({"REFERENCIA", "QUANTIDADE"}), "MARTELO 2; PAO 3");
    EXPECT_EQ(TReadReport("DocumentosAnulados2").Rows({"DESCRICAO", "NOME", "VALOR_TOTAL1"}),
              "Encomenda a Fornecedores Armazéns do Norte 5");
    EXPECT_EQ(TReadReport("DocumentosAnulados1").Count(), 0);

    // The same sheet is stored once saved and once closed, so a listing that ignored the state
    // would show two rows.
    for (const TSheetStep step : {TSheetStep::Save, TSheetStep::Close}) {
        TWorkSheet sheet = NewWorkSheet();
        const TWorkSheet blank = sheet;
        sheet.client = garage;
        sheet.description = "Portão";
        sheet.lines = {{.article = hammer, .reference = "MARTELO", .description = "Martelo", .quantity = 4}};
        ASSERT_EQ(Outcome(StoreWorkSheet(sheet, blank, step)), "ok");
    }
    EXPECT_EQ(TReadReport("FolhasdeObra2").Rows({"NOME", "QUANTIDADE", "SITUACAO"}), "Oficina do Largo 4 Em Aberto");

    const auto hold = [](int article, double quantity) {
        UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", NewBatch(article)}}, {{"LOTE_QTD", quantity}});
    };
    hold(wine, 30);
    hold(wine, 45);
    hold(bread, 100);
    // Of 100 wine, 30 + 45 are in batches and 25 are not. Bread is covered in full and hammers
    // have no batch, so neither has a row.
    EXPECT_EQ(TReadReport("PordistribuiremLotes1").Rows({"REFERENCIA", "SUMDIFQTD"}), "VINHO 25");
    const auto byPlace = [] { return TReadReport("StockporArmazmLocalizao1"); };
    EXPECT_EQ(byPlace().Rows({"REFERENCIA", "QTD_LOTE", "STOCK_EXISTENTE"}),
              "MARTELO - 100; PAO 100 100; SELO - 100; VINHO 30 30; VINHO 45 45; VINHO - 25");
    ExecSQL("UPDATE LOTES_DUMP SET REFERENCIA_LOTE = 'C2' WHERE LOTE_QTD = 45");
    EXPECT_EQ(byPlace().Rows({"DESCRICAO_LOTE"}), "; Lote Firme; ; Lote Firme; C2 Lote Firme; Por distribuir");

    // Without its one active batch, bread has all its 100 to distribute again, while the stock by
    // place must stay at four articles of 100.
    SetBatchActive(ReadValue("SELECT ID_LOTES_DUMP FROM LOTES_DUMP WHERE LOTE_QTD = 100").toInt(), false);
    EXPECT_EQ(TReadReport("PordistribuiremLotes1").Rows({"REFERENCIA", "SUMDIFQTD"}), "PAO 100; VINHO 25")
        << "without a batch, all of it";
    EXPECT_EQ(byPlace().Total("STOCK_EXISTENTE"), 400) << "as the cards say";
}

TEST_F(ListingFigures, EmailIsShownOnlyWithConsent)
{
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}}, {{"EMAIL", "pao@example.pt"}, {"CLI_CONS_EMAIL", true}});
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"EMAIL", "oleo@example.pt"}, {"CLI_CONS_EMAIL", false}});
    // The listing has a row per document, so a client needs an invoice to appear in it.
    for (const int client : {bakery, garage, AddClient("Sem correio")})
        Issue(ClientType::Invoice, client, {{hammer, 1}});
    EXPECT_EQ(TReadReport("Documentos1").Rows({"EMAIL"}), "pao@example.pt; <sem consentimento>; ");
}
