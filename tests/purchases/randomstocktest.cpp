#include "masterdata/parties/balances.h"
#include "purchases/account/supplieraccount.h"
#include "purchases/composing/composing.h"
#include "receivables/cancel.h"
#include "tests/purchases/suppliers.h"

#include <random>

// Buys, gathers, edits, pays, voids, composes, sells and cancels at random, and then holds stock and accounts against
// what plain SQL makes of the documents. MERCALO_STEPS=10000 is the long run; MERCALO_SEED gives another one.

using namespace SupplierType;

class RandomStock : public SuppliersTest
{
protected:
    RandomStock()
    {
        TSupplier card = NewSupplier();
        card.name = "Quinta do Sul";
        suppliers << WriteSupplier(card);
        ExecSQL("UPDATE ARTIGOS SET STOCK_EXISTENTE = 0");
    }

    int Random(int from, int to) { return std::uniform_int_distribution(from, to)(m_random); }
    template <class T>
    T OneOf(const QList<T> &choices)
    {
        return choices[Random(0, int(choices.size()) - 1)];
    }
    // Mostly a recent one; 0 when there is none.
    int RecentOf(const QList<int> &codes)
    {
        const int count = int(codes.size());
        return count == 0 ? 0 : codes[Random(Random(0, 9) == 0 ? 0 : std::max(0, count - 12), count - 1)];
    }
    std::vector<TItem> Items(int mostQuantity)
    {
        std::vector<TItem> items(size_t(Random(1, 3)));
        for (TItem &item : items) {
            item = {OneOf<int>({hammer, bread, wine, wine, basket}), Random(1, 10 * mostQuantity) / 10.0L,
                    Random(1, 2000) / 100.0L, OneOf<long double>({0, 0, 7.5})};
            item.batch = item.article == wine ? OneOf(batches) : 0;
        }
        return items;
    }
    QList<int> OwedDocs(int party)
    {
        QList<int> docs;
        for (const TRow &row : ReadRows("SELECT FIRST 8 CODIGO_DOCUMENTO FROM DOC_CAB_FORN WHERE CODIGO_FORNECEDOR = :F"
                                        " AND CODIGO_ESTADO IN (1, 4) AND CODIGO_TIPO IN (1, 3, 4) ORDER BY 1 DESC",
                                        {{"F", party}})) {
            if (Random(0, 3) == 0)
                docs << row.Int("CODIGO_DOCUMENTO");
        }
        return docs;
    }

    // Each answers whether it was done; the rules refuse many.
    bool BuySome()
    {
        const auto type = OneOf<TSupplierType>({Invoice, Invoice, Invoice, Invoice, CashPurchase, DebitNote, DebitNote,
                                                CreditNote, DeliveryGuide, ReturnNote, InternalIn, InternalOut});
        purchases << Buy(type, Items(BringsGoodsIn(type) ? 30 : 5), OneOf(suppliers));
        return true;
    }
    bool Gather()
    {
        TPurchase purchase = Purchase(Invoice, {}, OneOf(suppliers));
        const std::vector<TGatherableDoc> offered =
            GatherableDocs(purchase, OneOf<TSupplierType>({DebitNote, DeliveryGuide}));
        if (offered.empty())
            return false;
        GatherDoc(purchase, offered[size_t(Random(0, int(offered.size()) - 1))].code);
        if (purchase.doc.lines.rows.size() > 1 && Random(0, 1))
            ReleaseLines(purchase, {purchase.doc.lines.rows.front().code});
        CalcTotais(purchase);
        purchases << Buy(purchase);
        return true;
    }
    bool Edit()
    {
        auto purchase = OpenPurchase(RecentOf(purchases));
        if (!purchase || !purchase->editable || purchase->doc.gathers)
            return false;
        SetQuantity(*purchase, 0, Random(1, 9));
        if (Random(0, 1))
            AddItem(*purchase, Items(5).front());
        return Save(*purchase) == "ok";
    }
    bool PaySome()
    {
        auto payment = NewPayment(OwedDocs(OneOf(suppliers)));
        if (!payment)
            return false;
        for (TPaidDoc &doc : payment->docs)
            doc.SetShare(doc.owed * OneOf<long double>({1, 1, 0.37, 0}));
        if (PostPayment(*payment))
            return false;
        payments << payment->code;
        return true;
    }
    bool Compose()
    {
        return !PostComposing(basket, OneOf<TComposing>({TComposing::Compose, TComposing::Decompose}),
                              Random(1, 30) / 10.0L);
    }
    bool Sell()
    {
        // Whatever the stock and the cost.
        struct : TScriptedAsk
        {
            bool AcceptWarnings(const QString &) override { return true; }
        } undaunted;
        TSale sale = Draft(ClientType::Invoice, garage, Items(8));
        EXPECT_EQ(Outcome(IssueSale(sale, undaunted)), "ok");
        sales << sale.doc.code;
        return true;
    }

    void CheckStock()
    {
        // By article and batch.
        std::map<std::pair<int, int>, double> moved;
        for (const TRow &row : ReadRows(
                 "SELECT ID_ARTIGO, CODIGO_LOTE, SUM(QTD) AS QTD FROM ("
                 "SELECT L.ID_ARTIGO, L.CODIGO_LOTE, IIF(D.CODIGO_TIPO IN (4, 9, 22), -1, 1) * L.QUANTIDADE AS QTD"
                 " FROM DOC_CAB_FORN D JOIN DOC_DUMP_FORN L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                 " WHERE D.CODIGO_ESTADO <> 6"
                 " UNION ALL SELECT L.ID_ARTIGO, L.CODIGO_LOTE, IIF(D.CODIGO_TIPO IN (31, 34), 1, -1) * L.QUANTIDADE"
                 " FROM DOC_CAB_CLI D JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                 " WHERE D.CODIGO_ESTADO <> 6"
                 " AND L.MOVIMENTA_STOCK = 'S') GROUP BY 1, 2"))
            moved[{row.Int("ID_ARTIGO"), row.Int("CODIGO_LOTE")}] += double(row.Number("QTD"));
        for (const int article : {hammer, bread, basket})
            EXPECT_NEAR(Stock(article), (moved[{article, 0}]), 1e-6);
        for (const int batch : batches)
            EXPECT_NEAR(Held(batch), (moved[{wine, batch}]), 1e-6);
        EXPECT_NEAR(Stock(wine), QuantityInBatches(wine), 1e-6);
    }

    // Owed is the total of every document, less payments, less what an invoice has taken over from a debit note. Each
    // note that gave only some lines may round their worth in its own way.
    void CheckAccount(int party)
    {
        const auto sum = [party](const QString &sql) { return ReadValue(sql, {{"F", party}}).toDouble(); };
        const double charged =
            sum("SELECT SUM(IIF(CODIGO_TIPO = 4, -1, 1) * VALOR_TOTAL1) FROM DOC_CAB_FORN"
                " WHERE CODIGO_FORNECEDOR = :F AND CODIGO_TIPO IN (1, 3, 4) AND CODIGO_ESTADO <> 6");
        const double paid =
            sum("SELECT SUM(IIF(D.CODIGO_TIPO = 4, -1, 1) * P.VALOR_TOTAL1) FROM DOC_CAB_FORN P"
                " LEFT JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = P.DOC_REF"
                " WHERE P.CODIGO_FORNECEDOR = :F AND P.CODIGO_TIPO = 90");
        const QString takers =
            " FROM DOC_CAB_FORN K WHERE K.CODIGO_FORNECEDOR = :F AND EXISTS (SELECT 1"
            " FROM DOC_DUMP_FORN L LEFT JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
            " WHERE L.CODIGO_DOC_ASSOC = K.CODIGO_DOCUMENTO AND D.CODIGO_TIPO = 3)";
        const double balance = double(LoadSupplierBalances(party, {}).balance);
        EXPECT_NEAR(balance, charged - paid - sum("SELECT SUM(K.VALOR_TOTAL1)" + takers),
                    0.001 + 0.01 * sum("SELECT COUNT(*)" + takers + " AND K.CODIGO_DOCUMENTO > 0"));

        const QDate tomorrow = ServerNow().date().addDays(1);
        EXPECT_NEAR(double(LoadSupplierStatement(party, {tomorrow, tomorrow}, false).openingBalance), balance, 0.001);
        EXPECT_NEAR(ReadValue("SELECT SALDOGERAL FROM (" + SupplierBalancesSQL(tomorrow) + ") WHERE NUMERO = :N",
                              {{"N", LoadSupplier(party)->number}})
                        .toDouble(),
                    balance, 0.001);
    }

    QList<int> suppliers{supplier};
    QList<int> batches{NewBatch(wine), NewBatch(wine)};
    int basket = AddComposite("CABAZ", {{bread, 2.5}, {wine, 1, batches[0]}});
    QList<int> purchases, payments, sales;

private:
    std::mt19937 m_random{unsigned(qEnvironmentVariableIntValue("MERCALO_SEED"))};
};

TEST_F(RandomStock, AgreesWithTheDocuments)
{
    struct TStep
    {
        const char *name;
        int share;
        std::function<bool()> take;
        int done = 0;
    } steps[] = {
        {"purchases", 6, [this] { return BuySome(); }},
        {"gatherings", 1, [this] { return Gather(); }},
        {"edits", 2, [this] { return Edit(); }},
        {"payments", 4, [this] { return PaySome(); }},
        {"voids", 1, [this] { return !VoidPayment(RecentOf(payments)); }},
        {"compositions", 2, [this] { return Compose(); }},
        {"sales", 2, [this] { return Sell(); }},
        {"cancelled purchases", 2, [this] { return !purchases.isEmpty() && !CancelPurchase(RecentOf(purchases)); }},
        {"cancelled sales", 1,
         [this] { return !sales.isEmpty() && !PostCancellation(RecentOf(sales), TSentTransports::Refused, "Engano"); }},
    };
    QList<TStep *> deck;
    for (TStep &step : steps)
        deck.insert(0, step.share, &step);

    const int count = qEnvironmentVariableIsSet("MERCALO_STEPS") ? qEnvironmentVariableIntValue("MERCALO_STEPS") : 250;
    for (int done = 0; done < count && !HasFailure();) {
        TStep &step = *OneOf(deck);
        if (!step.take())
            continue;
        ++step.done;
        if (++done % 50 == 0)
            SetDay(ServerNow().date().addDays(1));
        if (done % std::max(1, count / 10) == 0 || done == count) {
            SCOPED_TRACE(done);
            CheckStock();
            for (const int party : suppliers)
                CheckAccount(party);
        }
    }
    for (const TStep &step : steps) {
        EXPECT_GT(step.done, 0) << step.name;
        RecordProperty(QString(step.name).replace(' ', '_').toStdString(), step.done);
    }
    EXPECT_EQ(Count("DOC_CAB_FORN WHERE VALOR_LIQUIDADO1 < 0 OR VALOR_LIQUIDADO1 > VALOR_TOTAL1"), 0);
}
