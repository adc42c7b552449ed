/*
 * Checks what a sale gets before it has lines: terms of payment, addresses, vehicle, series and
 * price decimals. The tests change cards, preferences and company settings in the database, then
 * begin, load or open a sale and compare its header. Loading a client works on a sale that may
 * already hold values, so several tests load clients one after another and look for leftovers. The
 * order of these calls is part of what is tested.
 */
#include "sales/saleaddresses.h"
#include "sales/salechoices.h"
#include "tests/sales/business.h"

#include <gmock/gmock.h>

using namespace ClientType;

class SaleHeader : public BusinessTest
{
protected:
    // The chosen series gets a star. A list without a star means that series are offered but the
    // user still has to choose.
    static QStringList Texts(const TSeriesChoice &choice)
    {
        QStringList texts;
        for (const TSeries &series : choice.offered)
            texts << (series.id == choice.chosenId ? "*" : "") + series.text;
        return texts;
    }
    QStringList Series(const TNewSale &what) { return Texts(NewSale(what, ask).series); }
};

TEST_F(SaleHeader, TheClientsTermsGoBeforeThePreferencesWhileTheyAreInUse)
{
    // Puts the header into one vector: term, payment mode, shipping mode, price list, and the days
    // from issue to due date. Term 3 gives 60 days and term 2 gives 30.
    const auto terms = [](const TSale &sale) {
        return std::vector{sale.doc.paymentTerm, sale.doc.paymentMode, sale.doc.shippingMode, sale.priceList,
                           int(sale.doc.issueDate.daysTo(sale.doc.dueDate))};
    };
    WritePreferences(1, {.sales = {.paymentTerm = 3, .shippingMode = 2}, .purchases = {.paymentTerm = 4}});
    ExecSQL("UPDATE MODOEXP SET MDE_ATIVO = 'N' WHERE CODIGO_MODO_EXP = 3");
    // The garage's card names shipping mode 3, which was just switched off. The sale therefore
    // keeps mode 2 of the preferences, while payment mode 3 of the same card is taken.
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"CODIGO_MODO_PAG", 3}, {"CODIGO_MODO_EXP", 3}});
    TSale sale = NewSale({}, ask);
    EXPECT_EQ(terms(sale), std::vector({3, 1, 2, 1, 60}));
    Carrega_Cliente(sale, garage, ask);
    EXPECT_EQ(terms(sale), std::vector({2, 3, 2, 1, 30}));
    Carrega_Cliente(sale, bakery, ask);
    // The bakery's card sets none of these, so the preferences return in place of the garage's
    // terms.
    EXPECT_EQ(terms(sale), std::vector({3, 1, 2, 1, 60}));
    // A due date set by hand replaces the term, which becomes 0.
    SetDueDate(sale, {2026, 1, 1});
    EXPECT_EQ(terms(sale), std::vector({0, 1, 2, 1, 0}));
    // Purchases have preferences of their own: term 4, and nothing of the shipping mode set for
    // sales.
    EXPECT_EQ(terms(NewSale({SupplierOrder}, ask)), std::vector({4, 1, 1, 1, 0}));

    ExecSQL("DELETE FROM PREF_FACT");
    sale = NewSale({}, ask);
    EXPECT_EQ(terms(sale), std::vector({0, 0, 0, 1, 0}));
    // What the card of a client chosen by mistake said is not the next one's.
    Carrega_Cliente(sale, garage, ask);
    Carrega_Cliente(sale, bakery, ask);
    EXPECT_EQ(terms(sale), std::vector({0, 0, 0, 1, 0}));
    // A due date nine days away was typed, not read from a card, so it outlives the change of
    // client.
    SetDueDate(sale, sale.doc.issueDate.addDays(9));
    Carrega_Cliente(sale, 0, ask);
    EXPECT_EQ(terms(sale), std::vector({0, 0, 0, 1, 9}));
    // How this sale is paid was said before the client was asked for.
    sale.doc.paymentMode = 2;
    // The garage's card says 3, but the mode chosen by hand stays.
    for (const int client : {garage, bakery}) {
        Carrega_Cliente(sale, client, ask);
        EXPECT_EQ(sale.doc.paymentMode, 2);
    }
    EXPECT_EQ(Outcome(CheckSaleTables()), "ok");
    ExecSQL("UPDATE VENDEDORES SET VND_ATIVO = 'N'");
    EXPECT_EQ(Outcome(CheckSaleTables()), "Tem de definir:\r • Os vendedores.\rAntes de poder emitir documentos.");
}

// An invoice loads at the company's second address and delivers to the client. A credit note swaps
// the two, and the billing address stays. The card's delivery country is 0, for which the home
// country is put in.
TEST_F(SaleHeader, AddressesChangeSidesWhenTheGoodsComeBack)
{
    SetCompany({{"MORADA2", "Armazém 2"}});
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}}, {{"MORADA_ENT", "Cais 4"}, {"CLI_ID_NACION_ENT", 0}});
    const TClientDoc out = Draft(Invoice, bakery, {}).doc, in = Draft(CreditNote, bakery, {}).doc;
    EXPECT_EQ(out.delivery, (TAddress{"Cais 4", "Coimbra", "3000-140", HomeCountry()}));
    EXPECT_EQ(out.loading, (TAddress{.street = "Armazém 2", .country = HomeCountry()}));
    EXPECT_EQ(out.billing.street, "Rua Direita, 1");
    EXPECT_TRUE(in.delivery == out.loading && in.loading == out.delivery && in.billing == out.billing);
}

// The document is compared with what was stored when it was issued, after name, term and discount
// of the card were changed. The client's data beside the document is today's, hence the discount
// of 5.
TEST_F(SaleHeader, AnIssuedDocumentKeepsWhatTheCardSaidThen)
{
    const int client = AddClient("Quiosque", "123456789");
    // Queued before the draft is made. The number on the card is refused, and the document gets
    // that of the final consumer.
    ask.Expect("Detetado NIF inválido.");
    const int code = Issue(Invoice, client, {{bread}});
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", client}}, {{"NOME", "Outro"}, {"CODIGO_COND_PAG", 4}, {"DESCONTO", 5}});
    const TSale opened = OpenSale(code, TSaleMode::Edit, ask).value();
    EXPECT_TRUE(opened.doc == Stored(code));
    EXPECT_EQ(opened.doc.taxNumber, FinalConsumerNIF);
    EXPECT_EQ(opened.client.discount, 5);
    // No document has this code, so nothing is returned.
    EXPECT_FALSE(OpenSale(code + 1, TSaleMode::Consult, ask));
}

// The client's vehicles come with the last used first and each once: 22-CC-22 was on the second
// and the fourth guide. NoVehicle was on the third, yet stands behind the client's own, before the
// company's vehicle. A supplier order has no client, which leaves these last two.
TEST_F(SaleHeader, VehiclesOfTheClientComeFirst)
{
    InsertRow("EMP_VEICULOS", {{"EVC_ID_EMPRESA", 1}, {"EVC_MATRICULA", "00-AA-00"}});
    for (const char *plate : {"11-BB-11", "22-CC-22", NoVehicle, "22-CC-22"}) {
        TSale guide = Draft(DeliveryGuide, bakery, {{bread}});
        guide.doc.vehicle = plate;
        Issue(guide);
    }
    EXPECT_EQ(SaleVehicles(Draft(Invoice, bakery, {})), QStringList({"22-CC-22", "11-BB-11", NoVehicle, "00-AA-00"}));
    EXPECT_EQ(SaleVehicles(Draft(SupplierOrder, supplier, {})), QStringList({NoVehicle, "00-AA-00"}));
}

TEST_F(SaleHeader, OffersTheSeriesThatSuit)
{
    int code = 10;
    // The codes run from 10 to 15, one for each kind, and each series is registered for invoices
    // and quotes. Orders are not registered, so a paper order is offered nothing.
    for (const int kind : {1, 2, 100, 101, 102, 103}) {
        const int series = AddSeries(QString::number(code++), kind);
        Register(series, Invoice);
        Register(series, Quote);
    }
    const QDate paper(2026, 2, 1);
    EXPECT_EQ(Series({Invoice}), QStringList{"*N01-Normal"});
    // With the date of a paper document, series for copies are offered in place of the normal
    // ones. The manual one is for the invoice and not for the quote.
    EXPECT_EQ(Series({Invoice, paper}), QStringList({"*C12-Cópia", "M13-Cópia Manual"}));
    EXPECT_EQ(Series({Quote, paper}), QStringList{"*C12-Cópia"});
    EXPECT_EQ(Series({Order, paper}), QStringList());
    // A template is not issued, so its series need no registration for a type.
    EXPECT_EQ(Series({.isTemplate = true}), QStringList({"*N01-Normal", "N02-Normal"}));

    SetCompany({{"REGESPIVA", true}});
    // Under the cash VAT scheme series 11 joins and is proposed, but for the invoice alone; the
    // quote stays as it was.
    EXPECT_EQ(Series({Invoice}), QStringList({"N01-Normal", "*I11-IVA de caixa"}));
    // The first two are the copy series from before the scheme.
    EXPECT_EQ(Series({Invoice, paper}).mid(2), QStringList({"*R14-Cópia RIC", "S15-Cópia Man.RIC"}));
    EXPECT_EQ(Series({Quote}), QStringList{"*N01-Normal"});
    Register(spareSeries, CreditNote);
    ask.Expect("Não foram detetadas séries de RIC");
    // The scheme calls for a series that credit notes do not have. The normal ones are offered
    // without any being chosen.
    EXPECT_EQ(Series({CreditNote}), QStringList({"N01-Normal", "N02-Normal"}));

    ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = 'P' WHERE SRS_CODIGO = '11'");
    ask.Expect("A série 11 está suspensa, porque se perderam documentos");
    TSale sale = NewSale({CreditNote}, ask);
    EXPECT_THAT(CheckSeriesChosen(sale.series, CreditNote, sale.WorkDay)->text.toStdString(),
                testing::StartsWith("Indicar uma série.\r\rA série 11 está suspensa"));
}

// The user's own last series for the type goes first. User 1 has issued no quote and user 3
// nothing at all, so both get the series used last by anybody.
TEST_F(SaleHeader, ProposesTheSeriesThatWasUsedLast)
{
    Register(spareSeries, Invoice);
    Register(spareSeries, Quote);
    // The proposal depends on the current user, who has to be set before the sale is begun.
    const auto proposed = [this](int user, TClientType type) {
        SetCurrentUser(user);
        return NewSale({type}, ask).series.chosenId;
    };
    const auto issue = [this](int user, int series) {
        SetCurrentUser(user);
        TSale sale = Draft(Invoice, bakery, {{bread}});
        sale.series.chosenId = series;
        Issue(sale);
    };
    issue(1, 1);
    issue(2, spareSeries);
    EXPECT_EQ(proposed(1, Invoice), 1);
    EXPECT_EQ(proposed(3, Invoice), spareSeries);
    EXPECT_EQ(proposed(1, Quote), spareSeries);
    issue(2, 1);
    EXPECT_EQ(proposed(3, Invoice), 1) << "not the highest number of the day";
}

TEST_F(SaleHeader, IsBegunWithWhatTheOfficeHasSetMeanwhile)
{
    // Writes the row alone, as another workstation would, so that the settings loaded by
    // SetCompany are out of date when the sale begins.
    const auto setInTheOffice = [](const char *priceMask) {
        UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}}, {{"MASKPR", priceMask}});
    };
    SetCompany({{"IVA_INC", true}, {"MASKPR", "0.00"}});
    setInTheOffice("0.000");
    const int order = Issue(Order, bakery, {{repair, 40, 0.125}});
    // 40 at 0.125 make 5. With the two decimals loaded earlier the price would be 0.13 and the
    // total 5.20.
    EXPECT_EQ(Stored(order).totals.total.first, 5);
    setInTheOffice("0.0000");
    EXPECT_EQ(OpenSale(order, TSaleMode::Edit, ask)->doc.lines.pricing.priceDecimals, 4);
}
