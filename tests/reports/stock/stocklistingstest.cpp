/*
 * Posts purchases, sales, orders and cancellations, then compares stock, rebate, commission and
 * batch listings with figures that can be worked out by hand. A listing is read by building a
 * TReadReport or, where its dialogs and buttons matter, through ShowReport or a button click. Rows
 * come back as one text, with semicolons between rows and a dash for an empty field. Scripted
 * answers and expected windows must be registered before the call that raises them, and SetDay
 * moves the clock between postings to place documents in or out of a period.
 */
#include "purchases/composing/composing.h"
#include "reports/rebates/rappeldlg.h"
#include "tests/reports/smallbusiness.h"
#include "tests/support/typing.h"

namespace {

class StockListingsTest : public SmallBusinessTest
{
protected:
    static std::string Report(TReportRequest request, const QStringList &fields)
    {
        request.period = March;
        return TReadReport(request).Rows(fields);
    }
    static void Cancel(int doc) { EXPECT_EQ(Outcome(PostCancellation(doc, TSentTransports::Refused, "Engano")), "ok"); }
    // The new document takes its client from the source and starts without lines. TakeLines then
    // pairs the quantities with the source's open lines in order, so {15} on an order of hammers
    // and a repair takes 15 hammers and leaves the repair open.
    int IssueFrom(TClientType type, int source, const std::vector<long double> &quantities)
    {
        TSale sale = Draft(type, Stored(source).client, {});
        TakeLines(sale, source, quantities);
        return Issue(sale);
    }
    // An end of 0 leaves the interval open upwards: from 100 to 0 covers a turnover of 120.
    static void AddInterval(TRebate rebate, TRebateBasis basis, double from, double to, double earns)
    {
        InsertRow("RAPPEL_INTERV", {{"ID_EMPRESA", 1},
                                    {"RPL_TIPO", rebate},
                                    {"RPL_SUBTIPO", basis},
                                    {"RPL_VAL_MIN", from},
                                    {"RPL_VAL_MAX", to},
                                    {"RPL_VAL_RAP", earns}});
    }
};

class StockFiguresTest : public StockListingsTest, public testing::WithParamInterface<bool>
{
};
INSTANTIATE_TEST_SUITE_P(InTwoCurrencies, StockFiguresTest, testing::Bool());

TEST_P(StockFiguresTest, OfTheSmallBusiness)
{
    if (GetParam())
        KeepTwoCurrencies();
    Trade();
    for (const TRebate rebate : {TRebate::Sales, TRebate::Purchases, TRebate::Commissions})
        AddInterval(rebate, TRebateBasis::Value, 100, 0, 10);
    const auto of = [](const char *key, int article = 0) {
        return FindReport(key)->listing({.key = key, .party = article, .period = March});
    };
    // QTDMOV is what came in less what went out: 50 loaves bought less 15 sold give 35. The
    // intervals start at 100 and earn 10 per cent, so sales of 120 give 12. The commission is
    // empty because it goes by the 94.4992 received, which falls short of 100, and not by the 178
    // invoiced.
    const struct
    {
        TListing listing;
        QStringList fields;
        const char *rows;
    } cases[] = {
        {of("Movimentao1"),
         {"REFERENCIA", "QTDV_DIF", "QTDC_DIF", "QTDMOV", "VALV_DIF", "VALC_DIF"},
         "MARTELO 9 9 0 90 54; PAO 15 50 35 30 50; VINHO 8 20 12 38 60"},
        {of("MovimentaoArt", wine), {"DATA_EMISSAO", "QTDMOV"}, "3/3 20; 6/3 -4; 16/3 -2; 31/3 -2"},
        {of("DocumentosArt", wine), {"VT_DESC1", "VT_S_IVA1"}, "0 60; 2 18; 0 10; 0 10"},
        {of("Anlisedestock1"),
         {"REFERENCIA", "STOCK_EXISTENTE", "ENC_CLIENTES"},
         "MARTELO 99 7; PAO 135 0; SELO 100 0; VINHO 112 0"},
        {of("RelTaxasReciclagem"), {"VALREAL"}, ""},
        {RebateListing(TRebate::Sales, March), {"NOME", "VALSIVA", "RAPVAL", "QTD"}, "Padaria Central 120 12 21"},
        {RebateListing(TRebate::Purchases, March), {"VALSIVA", "RAPVAL", "QTD"}, "164 16.4 79"},
        // 112.04 received, less the share of VAT in all that was sold: 33.04 of 211.04.
        {RebateListing(TRebate::Commissions, March), {"TOTDOC1_SIVA", "TOTREC1_SIVA", "COMISVAL"}, "178 94.4992 -"},
        {RebateListing(TRebate::Commissions, MonthPeriod(2026, 2)), {"TOTDOC1"}, ""},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.listing.title.toStdString());
        const TReadReport report(c.listing, March);
        EXPECT_EQ(report.Rows(c.fields), c.rows);
        for (const TEditField &field : report.window->EditFields) {
            if (field.HasLookup())
                EXPECT_NO_THROW(ReadRows(field.lookup)) << qPrintable(field.name);
        }
    }
}

TEST_F(StockListingsTest, MovementsAgreeWithTheStock)
{
    const int basket = AddComposite("CABAZ", {{hammer, 1}, {wine, 2}});
    SetArticle(basket, {{"ULTIMO_PRECO_CUSTO1", 7}});
    // The invoice that gathers this guide must not count its goods again: 20 hammers come in, not
    // 40.
    const int guide = Buy(SupplierType::DeliveryGuide, {{hammer, 20, 5}, {wine, 10, 2, 50}});
    Buy(Gathering(SupplierType::Invoice, {guide}));
    Buy(SupplierType::ReturnNote, {{hammer, 1, 5}});
    EXPECT_EQ(Outcome(CancelPurchase(Buy(SupplierType::Invoice, {{hammer, 50, 5}}))), "ok");
    Issue(ClientType::Order, bakery, {{hammer, 7}});
    Issue(ClientType::SupplierOrder, supplier, {{hammer, 9, 5}});
    const int invoice = Issue(ClientType::Invoice, bakery, {{hammer, 5, 10, 20}, {repair}});
    Cancel(Issue(ClientType::Invoice, garage, {{hammer, 30}}));
    SetDay({2026, 3, 10});
    IssueFrom(ClientType::CreditNote, invoice, {2});
    IssueFrom(ClientType::Invoice, Issue(ClientType::DeliveryGuide, garage, {{wine, 3}}), {3});
    // Half past eleven at night checks that the period reaches to the end of its last day.
    SetDay({2026, 3, 31}, {23, 30});
    EXPECT_EQ(Outcome(PostComposing(basket, TComposing::Compose, 4)), "ok");
    EXPECT_EQ(Outcome(PostComposing(basket, TComposing::Decompose, 1)), "ok");
    // What was moved stays moved.
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET STOCK = IIF(STOCK = 'S', 'N', 'S')");

    // Hammer and wine start at 100. Hammers: 20 bought, 1 returned, 5 sold, 2 credited, 4 put into
    // baskets and 1 taken out again leave 13 more. Wine: 10 bought, 3 sold, 8 used and 2 recovered
    // leave 1 more.
    ASSERT_EQ(std::vector({Stock(basket), Stock(hammer) - 100, Stock(wine) - 100}), std::vector({3.0, 13.0, 1.0}));
    EXPECT_EQ(Report({"Movimentao1"}, {"REFERENCIA", "QTDV_ENT", "QTDV_SAI", "QTDC_ENT", "QTDC_SAI", "QTDMOV"}),
              "CABAZ 4 1 0 0 3; MARTELO 3 9 20 1 13; VINHO 2 11 10 0 1");
    // Composing is valued at cost in the sales columns. Hammers: 3 sold net at 8.00 make 24 and 3
    // used net at 5.00 make 15, hence 39. Baskets: 3 made net at 7.00 give -21. Articles without a
    // supplier keep a row each.
    SetArticle(wine, {{"CODIGO_FORNECEDOR", supplier}});
    EXPECT_EQ(Report({"MovimentaoporFornecedor1"}, {"NOME", "VALV_DIF", "VALC_DIF", "VALSLD"}),
              "- -21 0 -21; - 39 95 -56; Armazéns do Norte 21 10 11");
    EXPECT_EQ(Report({.key = "MovimentaoArt", .party = hammer}, {"DATA_EMISSAO", "QTDV_DIF", "QTDC_DIF"}),
              "2/3 5 19; 10/3 -2 0; 31/3 3 0");
    EXPECT_EQ(Report({.key = "DocumentosArt", .party = hammer}, {"DESCRICAO", "VT_DESC1", "QTDIN", "QTDOUT"}),
              "Encomenda a Fornecedores 0 0 0; Encomenda de Clientes 0 0 0; Fatura 10 0 5;"
              " Guia de Remessa de Fornecedor 0 20 0; Nota de Devolução de Fornecedor 0 0 1; Nota de Crédito 4 2 0;"
              " Composição: componentes 0 0 4; Decomposição: componentes 0 1 0");
    const TReadReport detailed("MovimentaoDet", March);
    EXPECT_EQ(detailed.Total("QTDMOV"), 3 + 13 + 1);
    EXPECT_TRUE(detailed.Rows({"REFERENCIA", "QTDMOV"}).starts_with("CABAZ 4; CABAZ -1; MARTELO"));

    // ShowReport asks for the period and then opens the list, so both expectations come first. The
    // chart is printed while the list is still open.
    std::string chart;
    answers.Expect("01-03-2026 .. 31-03-2026", "Ok");
    ExpectWindow<TGrlEdicao>("Movimentação de artigos: MARTELO", [&](TGrlEdicao &list) {
        chart = Printed(list.btReDef1, "movementchart");
        list.close();
    });
    ShowReport({.key = "MovimentaoArt", .party = hammer});
    EXPECT_NE(chart.find("Martelo de orelhas"), std::string::npos);
    EXPECT_NE(chart.find("as vendas incluem guias"), std::string::npos);
}

TEST_F(StockListingsTest, GoodsOfAGuideCountOnceAndAtThePriceOfTheirInvoice)
{
    Buy(SupplierType::DeliveryGuide, {{hammer, 12, 0}});
    TPurchase invoice = Purchase(SupplierType::Invoice, {{hammer, 15, 4}});
    // The invoice does not gather the guide, so posting asks about goods that have already come
    // in. The listing must show 15, not 12 + 15 = 27, and value them at the invoice's 4.00, as the
    // guide's price was 0.
    ask.Expect("Já entrou no stock", TScriptedAsk::Enter);
    ask.Expect("Este é o primeiro documento");
    EXPECT_EQ(Outcome(PostPurchase(invoice, ask)), "ok");
    EXPECT_EQ(Report({"Movimentao1"}, {"QTDC_DIF", "QTDMOV", "VALC_DIF"}), "15 15 60");
}

TEST_F(StockListingsTest, RecyclingTaxesOfLastQuarterLeaveOutWhatWasCancelledOrCredited)
{
    AddEcoTax(hammer, "ER", "FERRO", 0.5);
    const int invoice = Issue(ClientType::Invoice, bakery, {{hammer, 10}});
    Cancel(Issue(ClientType::Invoice, bakery, {{hammer, 30}}));
    Issue(ClientType::Quote, bakery, {{hammer, 50}});
    SetDay({2026, 3, 31});
    IssueFrom(ClientType::CreditNote, invoice, {3});
    // Charges more for what was sold before.
    Issue(ClientType::DebitNote, bakery, {{hammer, 4, 0.2}});
    // From a day in May the report proposes January to March, which leaves out the 20 hammers sold
    // now.
    SetDay({2026, 5, 20});
    Issue(ClientType::Invoice, bakery, {{hammer, 20}});
    answers.Expect("01-01-2026 .. 31-03-2026", "Ok");
    ExpectWindow<TGrlEdicao>("Taxas de reciclagem das vendas", [](TGrlEdicao &list) {
        // The quantity is 10 less 3 credited. The value also takes in the 4 hammers of the debit
        // note: 11 at 0.50 make 5.50.
        EXPECT_EQ(TReadReport::RowsOf(list, {"TXR_CODIGO", "QTREAL", "VALREAL"}), "FERRO 7 5.5");
        list.close();
    });
    ShowReport({"RelTaxasReciclagem"});
}

TEST_F(StockListingsTest, AnalysisCountsWhatOpenOrdersStillLack)
{
    SetArticle(wine, {{"STOCK_MINIMO", 101}});
    SetArticle(bread, {{"STOCK_EXISTENTE", -2}});
    SetArticle(stamp, {{"ACTIVO", false}});
    IssueFrom(ClientType::Invoice, Issue(ClientType::Order, bakery, {{hammer, 40}, {repair}}), {15});
    Cancel(Issue(ClientType::Order, garage, {{hammer, 9}}));
    Issue(ClientType::SupplierOrder, supplier, {{hammer, 12, 5}, {wine, 5, 2}});
    SetArticle(hammer, {{"STOCK_MINIMO", 90}});
    // EM_FALTA is the minimum plus what clients still wait for, less the stock and what is on
    // order, with 0 as its floor. Hammer: 90 + 25 - 85 - 12 = 18. Wine: 101 - 100 - 5 is negative,
    // so 0.
    const QStringList fields{"REFERENCIA", "STOCK_EXISTENTE", "ENC_FORNEC", "ENC_CLIENTES", "EM_FALTA"};
    EXPECT_EQ(Report({"Anlisedestock1"}, fields), "MARTELO 85 12 25 18; PAO -2 0 0 2; VINHO 100 5 0 0");
    EXPECT_EQ(Report({"Anlisedestocknegativo1"}, fields), "PAO -2 0 0 2");
    // The hammer's stock now equals its minimum, and the narrowed listing drops it: it keeps what
    // is below the minimum.
    SetArticle(hammer, {{"STOCK_MINIMO", 85}});
    EXPECT_EQ(Report({"Anlisedestock1", 0}, {"REFERENCIA"}), "PAO; VINHO");
}

TEST_F(StockListingsTest, BatchControlOpensOnWhatIsHeldOrAboutToExpire)
{
    const struct
    {
        const char *text;
        double quantity;
        int daysLeft;
        bool active;
    } batches[] = {{"cheio", 5, 31, true}, {"vazio", 0, 30, true}, {"inativo", 5, 30, false}};
    for (const auto &batch : batches)
        UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", NewBatch(wine)}},
                  {{"LOTE_ALL", batch.text},
                   {"LOTE_QTD", batch.quantity},
                   {"LOTE_VAL8", ServerNow().date().addDays(batch.daysLeft)},
                   {"ACTIVO", batch.active}});
    // By default a batch needs stock to be listed. With 30 days its expiry counts instead: "vazio"
    // appears though it is empty, and "cheio" expires a day too late. An inactive batch stays out
    // of both.
    EXPECT_EQ(Report({"ControlodeLotes1"}, {"LOTE_ALL"}), "cheio");
    EXPECT_EQ(TReadReport(TReportRequest{"ControlodeLotes1", 30}).Rows({"LOTE_ALL"}), "vazio");
}

TEST_F(StockListingsTest, RebatesFollowTheNetTurnover)
{
    using enum TRebateBasis;
    AddInterval(TRebate::Sales, Value, 100, 0, 5);
    AddInterval(TRebate::Sales, Value, 50, 100, 2);
    AddInterval(TRebate::Sales, Quantity, 20, 0, 1);
    AddInterval(TRebate::Purchases, Value, 0, 500, 10);
    // With 2 credited, 10 hammers make 100.00, the border of two intervals; the one that ends
    // there applies, at 2 per cent.
    const int invoice = Issue(ClientType::Invoice, bakery, {{hammer, 12}});
    IssueFrom(ClientType::CreditNote, invoice, {2});
    Cancel(Issue(ClientType::Invoice, bakery, {{hammer, 30}}));
    // Neither of these two sales gets a row: 2.00 reaches no interval, and 60.00 would, but it has
    // no client card behind it.
    Issue(ClientType::Invoice, AddClient("Pequeno"), {{bread, 1}});
    Issue(ClientType::SimplifiedInvoice, 0, {{hammer, 6}});
    // Purchases count once invoiced, less credit notes: 20 at 5.00 less 10 per cent is 90, and 10
    // credited leaves 80. The guide without an invoice and the internal entry add nothing.
    Buy(Gathering(SupplierType::Invoice, {Buy(SupplierType::DeliveryGuide, {{hammer, 20, 5, 10}})}));
    Buy(SupplierType::DeliveryGuide, {{hammer, 7, 5}});
    Buy(SupplierType::InternalIn, {{hammer, 9, 5}});
    Buy(SupplierType::CreditNote, {{hammer, 2, 5}});
    SetDay({2026, 3, 31}, {23, 30});
    // 40.00 lies below the value intervals, but 20 loaves reach the one by quantity, so the row
    // has RAPQT and no percentage.
    IssueFrom(ClientType::Invoice, Issue(ClientType::DeliveryGuide, garage, {{bread, 20}}), {20});

    const QStringList fields{"NOME", "VALSIVA", "RAPPERC", "RAPVAL", "QTD", "RAPQT"};
    EXPECT_EQ(TReadReport(RebateListing(TRebate::Sales, March)).Rows(fields),
              "Oficina do Largo 40 - - 20 1; Padaria Central 100 2 2 10 -");
    EXPECT_EQ(TReadReport(RebateListing(TRebate::Purchases, March)).Rows(fields), "Armazéns do Norte 80 10 8 18 -");
}

TEST_F(StockListingsTest, CommissionsFollowWhatWasReceivedWithoutVAT)
{
    const auto sell = [this](TClientType type, const QString &salesman, long double hammers) {
        TSale sale = Draft(type, garage, {{hammer, hammers}});
        ExecSQL(
            "UPDATE OR INSERT INTO VENDEDORES (ID_EMPRESA, CODIGO, DESCRICAO) VALUES (1, :NOME, :NOME)"
            " MATCHING (CODIGO)",
            {{"NOME", salesman}});
        sale.doc.salesman =
            ReadValue("SELECT CODIGO_VENDEDOR FROM VENDEDORES WHERE CODIGO = :NOME", {{"NOME", salesman}}).toInt();
        return Issue(sale);
    };
    EXPECT_EQ(Outcome(SettleAtIssue(sell(ClientType::Invoice, "Ana", 10), ask)), "ok");
    sell(ClientType::Invoice, "Ana", 20);
    ask.Expect("fica paga ao emitir", TScriptedAsk::No);
    // A simplified invoice counts as received without a receipt: Ana's 184.50 is the 123.00
    // settled at issue plus 61.50 from here, which is 150 without VAT.
    sell(ClientType::SimplifiedInvoice, "Ana", 5);
    Cancel(sell(ClientType::Invoice, "Ana", 40));
    Cancel(sell(ClientType::Invoice, "Rui", 1));
    TSale nobodys = Draft(ClientType::Invoice, bakery, {{hammer, 1}});
    nobodys.doc.salesman = 0;
    Issue(nobodys);

    TRappelDlg dialog(TRebate::Commissions);
    dialog.show();
    dialog.DBGridValor->setFocus();
    answers.Expect("O fim do intervalo não pode ser inferior");
    TypeInto(&dialog, "150\n15\n4\n");
    // The 9 is typed without Enter and must be saved all the same, as the reopened dialog shows.
    TypeInto(&dialog, "0\n\n1\n100\n9");
    ExpectWindow<TGrlEdicao>("Data de 01-03-2026 até 31-03-2026", [](TGrlEdicao &list) {
        EXPECT_EQ(
            TReadReport::RowsOf(list, {"VENDNOME", "TOTDOC1_SIVA", "TOTREC1", "TOTREC1_SIVA", "COMISPERC", "COMISVAL"}),
            "<Indefinido> 10 0 0 - -; Ana 350 184.5 150 4 6");
        SavePicture(&list, "commissions");
        list.close();
    });
    dialog.btRelatorio->click();

    dialog.DBGridValor->GoTo(0, 0);
    // A start of 0 removes an existing interval, so the reopened dialog is left with the second
    // one.
    TypeInto(&dialog, "0");
    dialog.btFechar->click();
    TRappelDlg again(TRebate::Commissions);
    EXPECT_EQ(Shown(again.DBGridValor, {0, 1, 2}), "1,00 100,00 9%;");
    TRappelDlg other(TRebate::Sales);
    other.show();
    SavePicture(&other, "rebates");
    EXPECT_EQ(Shown(other.DBGridValor, {0}), "");
    answers.Expect("Indique primeiro um intervalo");
    other.btRelatorio->click();
    answers.Expect("A percentagem não pode passar de 100");
    // In a new interval a start of 0 becomes 0,01 instead. The 150 is refused as a percentage, and
    // the 3 typed next takes its place.
    TypeInto(&other, "0\n0\n150\n");
    TypeInto(&other, "3\n");
    EXPECT_EQ(Shown(other.DBGridValor, {0, 2}), "0,01 3%;") << "a flat rate";
}

}  // namespace
