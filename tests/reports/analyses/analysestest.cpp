/*
 * Checks the figures of sales, purchase, VAT, profit and consignment reports against amounts
 * worked out by hand. The tests issue documents through the fixture's helpers, open a report by
 * key and period with TReadReport, and compare its rows or the total of one column. Several run
 * different reports over the same documents, since these have to agree on what was sold or bought.
 * In the row strings a space separates fields, a semicolon separates rows, and a lone hyphen
 * stands where there is no value.
 */
#include "purchases/account/analiseforndlg2.h"
#include "purchases/purchaseimport.h"
#include "reports/rankings/rankings.h"
#include "reports/rebates/rebates.h"
#include "tests/reports/smallbusiness.h"

class Analyses : public SmallBusinessTest
{
};

TEST_F(Analyses, ShowWhatWasWorkedOutByHand)
{
    Trade();
    // The reports can be checked against each other: the Artigos5 values add up to 178 (20 + 100 +
    // 18 + 30 + 10 + 10 - 10), as do the bases in IvadeVendas1 (30 + 28 + 90 + 30).
    // AnliseClienteArtigo1 gives 180, as it has the 4 wines at 20, before the 2 of discount.
    // PERCLUCRO is profit over cost: 36 on 54 gives 66.6667.
    const struct
    {
        const char *key;
        QStringList fields;
        const char *rows;
    } cases[] = {
        {"Artigos5",
         {"REFERENCIA", "PRODTYPEDESCR", "QTD_REAL", "VT_DESC1", "VT_S_IVA1", "VT_IVA1", "VAL_LUCRO"},
         "PAO Produto 10 0 20 1.2 10; MARTELO Produto 10 0 100 23 40; VINHO Produto 4 2 18 2.34 6; "
         "REPARACAO Serviço 1 0 30 6.9 -; VINHO Produto 2 0 10 1.3 4; PAO Produto 5 0 10 0.6 5; "
         "MARTELO Produto -1 0 -10 -2.3 -4"},
        {"Artigos6",
         {"DESCRICAO", "REFERENCIA", "QTD", "VT_S_IVA1"},
         "Fatura MARTELO 10 60; Fatura PAO 50 50; Guia de Remessa VINHO 20 60; Nota de Crédito MARTELO -1 -6"},
        {"AnliseClienteArtigo1",
         {"CLIENTE_NIF", "REFERENCIA", "QTD", "VT_S_IVA1"},
         "245678905 REPARACAO 1 30; 245678905 VINHO 4 20; 501964843 MARTELO 9 90; 501964843 PAO 10 20; "
         "501964843 VINHO 2 10; 999999990 PAO 5 10"},
        {"AnliseArtigoCliente1", {"REFERENCIA", "QTD"}, "MARTELO 9; PAO 5; PAO 10; REPARACAO 1; VINHO 4; VINHO 2"},
        {"AnliseFornecedorArtigo1", {"REFERENCIA", "QTD", "VT_S_IVA1"}, "MARTELO 9 54; PAO 50 50; VINHO 20 60"},
        {"AnliseArtigoFornecedor1", {"CONTRIBUINTE", "IVA"}, "502011475 23; 502011475 6; 502011475 13"},
        {"IvadeVendas1",
         {"LEGENDA", "T1", "VALOR", "VALORCX"},
         "6% (Produto) 30 1.8 0; 13% (Produto) 28 3.64 0; 23% (Produto) 90 20.7 0; 23% (Serviço) 30 6.9 0"},
        {"IvadeCompras1", {"LEGENDA", "T1", "VALOR"}, "6 50 3; 13 60 7.8; 23 54 12.42"},
        {"VendasTipoArtigo1",
         {"DESCRICAO", "IVA", "NACIONDESCR", "TOTALSIVA", "TOTALIVA"},
         "Fatura 6 Portugal 20 1.2; Fatura 13 Portugal 28 3.64; Fatura 23 Portugal 100 23; Fatura 23 Portugal 30 6.9; "
         "Fatura simplificada 6 - 10 0.6; Nota de Crédito 23 Portugal -10 -2.3"},
        {"VendedoresArtigosEncomenda1", {"CLIENTE_NOME", "QTD_REAL", "VT_C_IVA1"}, "Oficina do Largo 7 86.1"},
        {"VendedoresArtigosFacturao1",
         {"QTD_REAL", "VT_S_IVA1", "VT_C_IVA1"},
         "10 100 123; 10 20 21.2; 1 30 36.9; 4 18 20.34; 2 10 11.3; 5 10 10.6; -1 -10 -12.3"},
        {"Anliseentredatas1",
         {"CLIENTE_NIF", "TDOC", "TOTDOC_SIVA1", "TOTDOC_CIVA1"},
         "245678905 Fatura 48 57.24; 501964843 Fatura 130 155.5; 501964843 Nota de Crédito -10 -12.3; "
         "999999990 Fatura simplificada 10 10.6"},
        {"AnliseMensal2", {"TDOC", "TOTDOC_SIVA1", "TOTDOC_CIVA1"}, "Fatura 170 194.6; Nota de Crédito -6 -7.38"},
        {"LucroporArtigo1",
         {"REFERENCIA", "VALTOT", "VALORCUSTO", "VALOR", "PERCLUCRO"},
         "MARTELO 90 54 36 66.6667; PAO 30 15 15 100; VINHO 28 18 10 55.5556"},
        {"LucroporDocumento1",
         {"DATA_EMISSAO", "TOTDOC1", "VALORCUSTO", "VALORLUCRO", "PERCLUCRO"},
         "4/3 120 70 50 71.4286; 6/3 48 12 36 300; 31/3 10 6 4 66.6667; 9/3 10 5 5 100; 12/3 -10 -6 -4 66.6667"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.key);
        const TReadReport report(c.key, March);
        EXPECT_EQ(report.Rows(c.fields), c.rows);
        SavePicture(report.window.get(), QString("report-") + c.key);
        // February has no trade, so a row here would mean that the report ignores its period.
        EXPECT_EQ(TReadReport(c.key, MonthPeriod(2026, 2)).Count(), 0);
    }
}

TEST_F(Analyses, HaveTheSecondCurrency)
{
    // Set before Trade() so that its documents are issued with both currencies. The expected
    // totals are twice those in the first one: 178 becomes 356 in Artigos5.
    KeepTwoCurrencies();
    Trade();
    const struct
    {
        const char *key, *field;
        double total;
    } cases[] = {{"Artigos5", "VT_S_IVA2", 356},
                 {"Artigos5", "VT_IVA2", 66.08},
                 {"Artigos5", "VT_DESC2", 4},
                 {"Artigos6", "VT_S_IVA2", 328},
                 {"AnliseClienteArtigo1", "VT_S_IVA2", 360},
                 {"AnliseArtigoFornecedor1", "VT_S_IVA2", 328}};
    for (const auto &c : cases)
        EXPECT_EQ(TReadReport(c.key, March).Total(c.field), c.total) << c.key << ' ' << c.field;
}

TEST_F(Analyses, SalesByLineEqualSalesByDocumentDespiteWithholdingAndAWholeCreditNote)
{
    Trade();
    const TPeriod april = MonthPeriod(2026, 4);
    TSale fee = Draft(ClientType::Invoice, garage, {{repair, 10}, {hammer, 2, {}, 15}});
    TDocLine line = fee.doc.lines.rows[0];
    line.withholding = 25;
    line.withholdingCode = "IRS";
    EXPECT_EQ(Outcome(PutSaleLine(fee, 0, line, ask)), "ok");
    Issue(fee);
    TSale note = Draft(ClientType::CreditNote, bakery, {});
    // The 3 wines are invoiced and credited in full, 15 less 15, so they add nothing to the
    // totals.
    TakeLines(note, Issue(ClientType::Invoice, bakery, {{wine, 3}}));
    Issue(note);

    // Ten repairs at 30 make 300, two hammers at 10 less 15% make 17, and the other 10 is April's
    // share of Trade(). Withholding is not taken off the sales.
    for (const auto &[key, field] : {std::pair{"Artigos5", "VT_S_IVA1"},
                                     {"VendedoresArtigosFacturao1", "VT_S_IVA1"},
                                     {"Anliseentredatas1", "TOTDOC_SIVA1"},
                                     {"IvadeVendas1", "T1"},
                                     {"LucroporDocumento1", "TOTDOC1"}})
        EXPECT_EQ(TReadReport(key, april).Total(field), 10 + 300 + 17) << key;
    // 25% of the 300 for repairs; the hammers carry no withholding.
    EXPECT_EQ(TReadReport("Artigos5", april).Total("VT_RET1"), 75);
    EXPECT_EQ(TReadReport("VendasTipoArtigo1", april).Total("TOTALRET"), 75);
}

TEST_F(Analyses, ANoteOnThePriceSellsNothingMore)
{
    using namespace ClientType;
    // The rebate starts at 9. The invoice sells 8, so the listing has to stay empty; counting the
    // debit note's 8 as well would make 16 and bring up a row.
    InsertRow("RAPPEL_INTERV",
              {{"ID_EMPRESA", 1}, {"RPL_TIPO", 1}, {"RPL_SUBTIPO", 2}, {"RPL_VAL_MIN", 9}, {"RPL_VAL_RAP", 1}});
    SetArticle(wine, {{"ULTIMO_PRECO_CUSTO1", 3}});
    const int invoice = Issue(Invoice, bakery, {{wine, 8}});
    // Checks the state expected after a step in each report. Cost is not passed in but follows as
    // value less profit, for instance 40 - 16 = 24, which is 8 wines at 3.
    const auto expect = [](const char *after, double quantity, double value, double profit) {
        SCOPED_TRACE(after);
        const struct
        {
            const char *key, *field;
            double total;
        } cases[] = {{"Artigos5", "QTD_REAL", quantity},
                     {"Artigos5", "VT_S_IVA1", value},
                     {"Artigos5", "VAL_LUCRO", profit},
                     {"AnliseClienteArtigo1", "QTD", quantity},
                     {"AnliseClienteArtigo1", "VT_S_IVA1", value},
                     {"VendasdeProdutos1", "QTD", quantity},
                     {"VendasdeProdutos1", "ValTotIliq", value},
                     {"VendedoresArtigosFacturao1", "QTD_REAL", quantity},
                     {"LucroporArtigo1", "VALTOT", value},
                     {"LucroporArtigo1", "VALORCUSTO", value - profit},
                     {"LucroporArtigo1", "VALOR", profit},
                     {"LucroporDocumento1", "TOTDOC1", value},
                     {"LucroporDocumento1", "VALORCUSTO", value - profit},
                     {"LucroporDocumento1", "VALORLUCRO", profit}};
        for (const auto &c : cases)
            EXPECT_EQ(TReadReport(c.key, March).Total(c.field), c.total) << c.key << ' ' << c.field;
        const TRanking sold = ArticlesSold(March, true);
        EXPECT_EQ(double(ReadRow(sold.sql, sold.params)->Number("QTD")), quantity);
        const TRanking profitable = MostProfitableArticles(March);
        EXPECT_NEAR(double(ReadRow(profitable.sql, profitable.params)->Number("VALOR")), profit, 1e-6);
        EXPECT_EQ(TReadReport(RebateListing(TRebate::Sales, March)).Count(), quantity >= 9);
    };
    expect("8 at 5 that cost 3", 8, 40, 16);

    // A debit note of 8 at 0.50 raises value and profit by 4 and leaves quantity and cost alone.
    TSale dearer = Draft(DebitNote, bakery, {{wine, 8, 0.5}});
    dearer.referencedDoc = invoice;
    dearer.emissionReason = "Preço";
    const int note = Issue(dearer);
    expect("50 cents more for each", 8, 44, 20);

    // Three returned wines take off 15 of value and 9 of cost, so profit falls by 6 to 14.
    TSale back = Draft(CreditNote, bakery, {});
    TakeLines(back, invoice, {3});
    Issue(back);
    expect("3 come back", 5, 29, 14);

    // This credits the debit note, not the invoice: 6 at 0.50 take 3 off value and profit, and no
    // goods come back.
    TSale undone = Draft(CreditNote, bakery, {});
    TakeLines(undone, note, {6});
    Issue(undone);
    expect("the 50 cents are given back for 6", 5, 26, 11);
}

TEST_F(Analyses, ADebitNoteThatDeliversGoodsSellsThem)
{
    // With STOCK at 'S' the debit note counts as a sale of goods: 4 wines, with a profit of 4 x (5
    // - 3) = 8.
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET STOCK = 'S' WHERE CODIGO_TIPO = :TIPO", {{"TIPO", ClientType::DebitNote}});
    SetArticle(wine, {{"ULTIMO_PRECO_CUSTO1", 3}});
    Issue(ClientType::DebitNote, bakery, {{wine, 4}});
    EXPECT_EQ(TReadReport("Artigos5", March).Rows({"QTD_REAL", "VAL_LUCRO"}), "4 8");
}

TEST_F(Analyses, AGatheredPurchaseCountsOnce)
{
    using namespace SupplierType;
    // The invoice takes over both lines of the debit note, then lets the last one, the bread, go.
    // Its totals have to be worked out again before it is saved.
    TPurchase invoice = Gathering(Invoice, {Buy(DebitNote, {{hammer, 1, 100}, {bread, 1, 50}})});
    ReleaseLines(invoice, {invoice.doc.lines.rows.back().code});
    CalcTotais(invoice);
    Buy(invoice);
    Buy(Gathering(DeliveryGuide, {Buy(Invoice, {{wine, 10, 3}})}));
    Buy(Gathering(CreditNote, {Buy(ReturnNote, {{wine, 1, 3}})}));

    // The hammer's invoice adds no row amount because the debit note already counts its 100, nor
    // does the guide, because the wine's invoice counts its 30. What is left is 150 + 30 - 3 =
    // 177, the total expected further down.
    EXPECT_EQ(TReadReport("AnliseMensal2", March).Rows({"TDOC", "TOTDOC_SIVA1", "TOTDOC_CIVA1"}),
              "Fatura 30 33.9; Nota de Crédito -3 -3.39; Nota de Débito 150 176");
    EXPECT_EQ(TReadReport("IvadeCompras1", March).Rows({"LEGENDA", "T1", "VALOR"}), "6 50 3; 13 27 3.51; 23 100 23");
    for (const char *key : {"AnliseFornecedorArtigo1", "Artigos6"})
        EXPECT_EQ(TReadReport(key, March).Total("VT_S_IVA1"), 177) << key;

    // The debit note keeps the loaf, and the guide leaves the debt for the wine where it is.
    const TReadReport docs("Documentos2");
    // Debt moves with the line: of the debit note's 176, the hammer's 123 stand on the invoice and
    // 53 stay behind.
    EXPECT_EQ(docs.Rows({"DESCRICAO", "TOTDOC1", "TOTDIV1", "TOTPAGO1", "VALIVA1"}),
              "Fatura 123 123 0 23; Fatura 33.9 33.9 0 3.9; Guia de Remessa 33.9 - - 3.9; Nota de Crédito -3.39 -3.39 0"
              " -0.39; Nota de Débito 53 53 0 3");
    EXPECT_EQ(docs.Total("TOTDIV1"), TReadReport("DocumentosPendentes2", March).Total("TOTDIV1"));
}

TEST_F(Analyses, PurchasesAndTheirVatAgreeWhereAnInvoiceTakesOverADebitNoteAndAGuide)
{
    using namespace SupplierType;
    for (const bool withVAT : {false, true}) {
        SetCompany({{"IVA_INC_FORN", withVAT}});
        for (int i = 0; i < 12; ++i) {
            // Prices run from 3.07 to 15.50 so that VAT falls between cents: 3 x 3.07 = 9.21 gives
            // 2.1183 at 23%.
            const long double price = 3.07L + 1.13L * i;
            const int note = Buy(DebitNote, {{hammer, 3, price}, {bread, 1, price}});
            Buy(Gathering(Invoice, {note, Buy(DeliveryGuide, {{hammer, 1.7L, price}, {bread, 7, price / 2, 7.5L}})}));
            // Nothing is cleared between rounds, so both reports total the purchases made so far,
            // under either setting of IVA_INC_FORN.
            const TReadReport vat("IvadeCompras1", March);
            const TReadReport purchases("ComprasAgrupadas1", March);
            EXPECT_EQ(vat.Total("VALOR"), purchases.Total("VALIVA1")) << double(price);
            EXPECT_EQ(vat.Total("T1"), purchases.Total("TOTDOC_SIVA1")) << double(price);
        }
    }
}

TEST_F(Analyses, ReturnedGoodsCountAsTheyAreCharged)
{
    using namespace SupplierType;
    const int guide = Buy(ConsignmentGuide, {{hammer, 8, 20}});
    TPurchase note = Purchase(ReturnNote, {});
    ImportConsignment(note, guide);
    // The line gets a price of 3, unlike the guide's 20, to show which of the two is charged.
    note.doc.lines.rows.at(1).price.first = 3;
    SetQuantity(note, 1, 2);
    const int back = Buy(note);
    const int credit = Buy(Gathering(CreditNote, {back}));
    // The guide's price counts: 2 x 20 = 40, with 9.2 of VAT at 23%.
    EXPECT_EQ(TReadReport("IvadeCompras1", March).Rows({"T1", "VALOR"}), "-40 -9.2");

    // An earlier version charged the note's own price.
    UpdateRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", credit}},
              {{"DCF_APP_VER", 210}, {"VALOR_IVA1", 1.38}, {"VALOR_TOTAL1", 7.38}});
    // The stored totals now say 2 x 3 = 6 plus 1.38 of VAT, and the report has to follow them for
    // a document of that version.
    EXPECT_EQ(TReadReport("IvadeCompras1", March).Rows({"T1", "VALOR"}), "-6 -1.38") << "as it was declared";
    EXPECT_EQ(TReadReport("AnliseFornecedorArtigo1", March).Total("VT_S_IVA1"), -6);
    EXPECT_EQ(Bought(credit).lines.rows.at(1).price.first, 3);
    ASSERT_EQ(Outcome(CancelPurchase(credit)), "ok");

    // The credit note is cancelled but the return note stands, so 6 of the 8 hammers are left to
    // invoice: 6 x 20 = 120.
    Buy(Gathering(Invoice, {guide}));
    for (const auto &[key, column] :
         {std::pair("AnliseFornecedorArtigo1", "VT_S_IVA1"), {"Artigos6", "VT_S_IVA1"}, {"Movimentao1", "VALC_DIF"}})
        EXPECT_EQ(TReadReport(key, March).Total(column), 120) << key;
    TAnaliseFornDlg2 analysis(LoadSupplier(supplier).value(), nullptr);
    analysis.show();
    EXPECT_TRUE(analysis.lbTotal->text().startsWith("120,00")) << analysis.lbTotal->text().toStdString();
}

TEST_F(Analyses, ACompositionIsCountedByItsComponentsAlone)
{
    // Three kits hold 6 breads and 3 wines, so the reports must say 9; counting the kit line too
    // would give 12.
    const int kit = BusinessTest::AddComposite("Cesto", TComposite::AtSale, {{bread, 2}, {wine, 1}});
    for (const TClientType type :
         {ClientType::Invoice, ClientType::Order, ClientType::SupplierOrder, ClientType::ConsignmentGuide}) {
        TSale sale = Draft(type, type == ClientType::SupplierOrder ? supplier : bakery, {});
        ASSERT_GE(InsertArticleLine(sale, {.key = {kit}, .quantity = 3}, ask).row, 0);
        const TClientDoc doc = Stored(Issue(sale));
        ASSERT_EQ(doc.lines.rows.at(0).quantity, 3) << "as the paper says";
    }
    for (const auto &[key, quantity] : {std::pair("Artigos5", "QTD_REAL"),
                                        {"VendedoresArtigosFacturao1", "QTD_REAL"},
                                        {"VendedoresArtigosEncomenda1", "QTD_REAL"},
                                        {"AnliseClienteArtigo1", "QTD"},
                                        {"ArtigosConsignadosdeClientes1", "QUANTIDADE"}})
        EXPECT_EQ(TReadReport(key, March).Total(quantity), 9) << key;
    for (const char *key : {"Encomendas1", "Encomendas2"})
        EXPECT_EQ(TReadReport(key).Rows({"REFERENCIA", "QUANTIDADE"}), "PAO 6; VINHO 3") << key;
    EXPECT_EQ(TReadReport("Encomendas1").Total("ENCOMENDAS"), 1);
}

TEST_F(Analyses, ConsignmentsAreThoseStillOut)
{
    const auto consign = [this](int client, const TItem &item, int days) {
        TSale sale = Draft(ClientType::ConsignmentGuide, client, {item});
        sale.doc.dueDate = ServerNow().date().addDays(days);
        return Issue(sale);
    };
    consign(bakery, {hammer, 2, {}, 10}, 5);
    consign(garage, {wine, 3}, 6);
    // A cancelled guide is no longer out, so this bread must not appear in the rows below.
    EXPECT_EQ(Outcome(PostCancellation(consign(bakery, {bread}, 1), TSentTransports::Cancelled, "Engano")), "ok");
    for (const int days : {5, 6}) {
        TPurchase guide = Purchase(SupplierType::ConsignmentGuide, {{hammer, static_cast<long double>(days), 10}});
        guide.doc.dueDate = ServerNow().date().addDays(days);
        Buy(guide);
    }
    const QStringList guide{"DATA_VENCIMENTO", "VALOR_TOTAL1"}, line{"REFERENCIA", "QUANTIDADE", "SUB_TOTAL1"};
    // The client's hammers are 2 x 10 less 10% = 18, plus 4.14 of VAT = 22.14, while the article
    // report shows 20, before the discount. A second value of 5 keeps the guide due in 5 days, on
    // 7/3, and leaves out the one due in 6. The third value narrows the report to one client or
    // supplier.
    const struct
    {
        TReportRequest request;
        QStringList fields;
        const char *rows;
    } cases[] = {
        {{"Consignaes2"},
         {"VALOR_DESCONTO1", "VALOR_ILIQUIDO1", "VALOR_IVA1", "VALOR_TOTAL1"},
         "2 18 4.14 22.14; 0 15 1.95 16.95"},
        {{"Consignaes2_Sit", 5}, guide, "7/3 22.14"},
        {{"Consignaes2:Clientes", {}, garage}, guide, "8/3 16.95"},
        {{"ArtigosConsignadosdeClientes1"}, line, "MARTELO 2 20; VINHO 3 15"},
        {{"ArtigosConsignadosdeClientes1:Clientes", {}, bakery}, line, "MARTELO 2 20"},
        {{"Consignaes1"}, guide, "7/3 61.5; 8/3 73.8"},
        {{"Consignaes1_Sit", 5}, guide, "7/3 61.5"},
        {{"Consignaes1:Fornec", {}, supplier + 1}, guide, ""},
        {{"ArtigosConsignadosdeFornecedores1:Fornec", {}, supplier}, line, "MARTELO 5 50; MARTELO 6 60"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(TReadReport(c.request).Rows(c.fields), c.rows) << c.request.key.toStdString();

    // Has to be in place before ShowReport opens the window.
    ExpectWindow<TGrlEdicao>("Cliente: (501964843) Padaria Central", [](TGrlEdicao &list) {
        SavePicture(&list, "report-consigned-to-client");
        list.close();
    });
    ShowReport({"ArtigosConsignadosdeClientes1:Clientes", {}, bakery});
}

TEST_F(Analyses, ASecondCurrencyIsRoundedToItsOwnDecimals)
{
    // MASK2 has no decimals, so amounts come out whole: 3 x 6.1 plus 23% is 22.51, times 200.482
    // is 4512.85, which gives 4513.
    SetCompany({{"NMOEDAS", 2}, {"TAXA_CAMBIO", 200.482}, {"MASK2", "#,##0 Esc"}});
    Buy(SupplierType::ConsignmentGuide, {{hammer, 3, 6.1}});
    EXPECT_EQ(TReadReport("Consignaes1").Rows({"VALOR_TOTAL2", "VALOR_CONSIGNADO2"}), "4513 4513");
}

TEST_F(Analyses, VatThatWasTypedOverTheLinesIsNamed)
{
    Buy(SupplierType::Invoice, {{hammer, 1, 10}});
    TPurchase typed = Purchase(SupplierType::Invoice, {{bread, 1, 50}});
    // VAT comes first, then the total. The line gives 50 and 3, so the typed VAT is 0.05 above it.
    typed.doc.totals = {{3.05}, {53.05}};
    Buy(typed);
    // 4,61 in one go, of which the debit note has declared 2,30.
    Buy(Gathering(SupplierType::Invoice, {Buy(SupplierType::DebitNote, {{hammer, 1, 10.02}}),
                                          Buy(SupplierType::DeliveryGuide, {{hammer, 1, 10.02}})}));
    TPurchase dearer = Purchase(SupplierType::Invoice, {{bread, 1, 50}});
    dearer.doc.totals.total.first += 7;
    Buy(dearer);
    // With no lines to account for them, all 46 of VAT and 246 - 46 = 200 of base are named.
    TPurchase withoutLines = Purchase(SupplierType::DebitNote, {});
    withoutLines.doc.totals = {{46}, {246}};
    Buy(withoutLines);
    answers.Expect(
        "falta aqui:\r\rFatura nº 2026/000002: 0,05 € de IVA\r"
        "Fatura nº 2026/000004: 7,00 € de incidência\r"
        "Nota de Débito nº 2026/000002: 46,00 € de IVA e 200,00 € de incidência");
    const TReadReport report("IvadeCompras1", March);
    // The rows hold what the lines bear out: 3 + 3 at 6%, and 2.30 + 2.30 + 2.31 at 23%. The rest,
    // 0.05 + 46 of VAT and 7 + 200 of base, goes to the printed note.
    EXPECT_EQ(report.Rows({"LEGENDA", "VALOR"}), "6 6; 23 6.91");
    EXPECT_THAT(Printed(report.window->btImprim, "vat-beside-lines"),
                testing::HasSubstr("Fora deste mapa: 46,05 de IVA e 207,00 de incidência"));
}

TEST_F(Analyses, VatHasAChartUnderTheListsHeading)
{
    Trade();
    for (const auto &[key, title] :
         {std::pair{"IvadeVendas1", "IVA de clientes"}, {"IvadeCompras1", "IVA de fornecedores"}}) {
        // The period's wording is passed separately from the period itself and follows the title
        // in the chart's heading.
        const TReadReport report(TReportRequest{.key = key, .period = March, .periodText = "De março de 2026"});
        EXPECT_THAT(Printed(report.window->btReDef1, QString("chart-") + key),
                    testing::HasSubstr(std::string(title) + " De março de 2026"));
    }
}
