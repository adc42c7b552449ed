/*
 * Throws dice to sell, import, receive, compensate, enter and cancel for three clients, then works
 * out from the document rows what every total ought to be. Step draws one operation and Count
 * notes it in `done`, which tells the loop when to stop and shows whether each kind took place.
 * Afterwards ExpectNone runs queries that list contradictions in payments, stock, imports and
 * states, and the balances are compared with credit, statement and list. The throws come from one
 * seeded generator, so a failing run can be repeated with its seed.
 */
#include "certification/seal.h"
#include "masterdata/parties/balances.h"
#include "receivables/account/entries.h"
#include "receivables/account/statement.h"
#include "receivables/cancel.h"
#include "tests/receivables/receivables.h"

#include <random>

// Months of a business that does everything in any order, and then an auditor who trusts only the documents.
// MERCALO_STEPS and MERCALO_SEED make the trial longer, or another one.

using namespace ClientType;

static int Setting(const char *name, int usual)
{
    // A variable that is set but holds no number gives 0, not the usual value.
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : usual;
}

class RandomBusiness : public ReceivablesTest
{
protected:
    RandomBusiness()
    {
        m_clerk.ignoresWarnings = true;
        // A sale has at most 3 lines of 3 pieces, so a million of each article will not run out
        // and no shortage gets in the way.
        ExecSQL("UPDATE ARTIGOS SET STOCK_EXISTENTE = :STOCK", {{"STOCK", FirstStock}});
        ExecSQL("UPDATE TIPOS_DOCUMENTO SET CC = 'S' WHERE CODIGO_TIPO IN " + SQLList({ConsignmentGuide, ReturnNote}));
    }

    void Step()
    {
        // The day moves before the operation is drawn, and only forward, so no document is dated
        // earlier than one issued before it.
        if (Dice(1, 12) == 1)
            SetDay(ServerNow().date().addDays(Dice(1, 3)));
        const int client = OneOf(clients);
        // Of 100 throws 35 are sales, 10 imports, 20 receipts, 7 compensations, 7 entries, 13
        // cancellations of documents and 8 of receipts. An operation that finds nothing to work on
        // ends quietly and is not counted.
        const int choice = Dice(1, 100);
        if (choice <= 35)
            Sell(client);
        else if (choice <= 45)
            Import(client);
        else if (choice <= 65)
            Receive(client);
        else if (choice <= 72)
            Compensate(client);
        else if (choice <= 79)
            Enter(client);
        else if (choice <= 92)
            CancelSomeDoc(client);
        else if (const int receipt = Recent(client, "CODIGO_TIPO IN (13, 89) AND CODIGO_ESTADO <> 6"))
            Count("cancelled receipts", PostReceiptCancellation(receipt, "Engano"));
    }

    // The statement answers the rows that are wrong.
    static void ExpectNone(const char *what, const QString &sql)
    {
        // Each wrong row is a failure of its own, named by the first column, so the queries must
        // select the key there.
        for (const TRow &row : ReadRows(sql))
            ADD_FAILURE() << what << " of " << row.At(0).toInt();
    }

    static constexpr int FirstStock = 1'000'000;
    const std::vector<int> clients{bakery, garage, AddClient("Café da Ponte", "502011475", {{"CODIGO_COND_PAG", 2}})};
    std::map<std::string, int> done;

private:
    // What is credited may be other goods than a return note has brought in. A simplified invoice stays one.
    class TClerk : public TScriptedAsk
    {
        std::optional<bool> ConfirmOrCancel(const QString &question, Preset) override
        {
            return !question.contains("fica paga ao emitir");
        }
    };
    // Hides the fixture's overloads of Issue, so that the sales made here are answered by m_clerk
    // and need no script.
    int Issue(TSale sale)
    {
        EXPECT_EQ(Outcome(IssueSale(sale, m_clerk)), "ok");
        return sale.doc.code;
    }

    // Both ends are included, and `to` must not be below `from`. A plain remainder gives the same
    // throws for a seed with any standard library, which the standard distributions do not
    // promise.
    int Dice(int from, int to) { return from + int(m_random() % unsigned(to - from + 1)); }
    template <class T>
    T OneOf(const std::vector<T> &choices)
    {
        // The list must not be empty, or Dice would get the range 0 to -1; Recent checks its rows
        // first.
        return choices[size_t(Dice(0, int(choices.size()) - 1))];
    }
    long double PartOf(long double amount)
    {
        // Half the time all of it, otherwise any number of whole cents: 12.30 gives 0.01 to 12.30.
        // The amount has to round to at least one cent, or there is nothing to throw for.
        return Dice(0, 1) ? amount : Dice(1, qRound(double(amount) * 100)) / 100.0L;
    }
    void Count(const std::string &what, const TVerdict &refusal = {})
    {
        EXPECT_EQ(Outcome(refusal), "ok") << what;
        ++done[what];
    }
    // One of the client's last documents of a kind; 0 when he has none.
    int Recent(int client, const QString &condition)
    {
        // Adding 0 to the client column keeps Firebird from using an index on it and changes no
        // result. The condition is pasted in as text, in brackets so that an OR inside it could
        // not let in other clients.
        const auto rows = ReadRows(
            "SELECT FIRST 12 CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE CODIGO_CLIENTE + 0 = :CLIENTE"
            " AND ("
                + condition + ") IS TRUE ORDER BY CODIGO_DOCUMENTO DESC",
            {{"CLIENTE", client}});
        return rows.empty() ? 0 : OneOf(rows).At(0).toInt();
    }

    void Sell(int client)
    {
        // Repeated types are weights: 4 in 12 are invoices and 2 are credit notes.
        const auto type = OneOf<TClientType>({Invoice, Invoice, Invoice, Invoice, DebitNote, CreditNote, CreditNote,
                                              SimplifiedInvoice, DeliveryGuide, ConsignmentGuide, ReturnNote, Order});
        std::vector<TItem> items;
        // Quantities go from 0.25 to 3 in quarters and prices from 0.50 to 9.00. Initialisers in
        // braces are evaluated from left to right, which keeps the throws in a fixed order.
        for (int lines = Dice(1, 3); lines > 0; --lines)
            items.push_back({OneOf<int>({hammer, bread, wine, repair}), Dice(1, 12) / 4.0L, Dice(50, 900) / 100.0L,
                             OneOf<long double>({0, 0, 7.5})});
        Issue(Draft(type, client, items));
        Count("sales");
    }
    // An invoice of an order or guide, or a credit note of an invoice: half of the first line, or all of it.
    void Import(int client)
    {
        const int source = Recent(client, "CODIGO_TIPO IN (1, 8, 14) AND CODIGO_ESTADO <> 6");
        if (source == 0)
            return;
        const TClientDoc doc = Stored(source);
        const TDocLine &line = doc.lines.rows.front();
        const long double open = line.quantity - line.imported;
        if (open <= 0)
            return;
        TSale sale = Draft(doc.type == Invoice ? CreditNote : Invoice, client, {});
        // With 1 or more open it takes 0.5 or everything, below that everything: 2.25 open gives
        // 0.5 or 2.25, while 0.75 goes whole.
        TakeLines(sale, source, {open >= 1 && Dice(0, 1) ? 0.5L : open});
        Issue(sale);
        Count("imports");
    }
    void Receive(int client)
    {
        // Keyed by document, so one that is drawn twice is paid once, with the later amount.
        std::map<int, long double> amounts;
        for (int docs = Dice(1, 3); docs > 0; --docs) {
            if (const int doc = Recent(client, "CODIGO_TIPO IN (1, 3, 4) AND CODIGO_ESTADO IN (1, 4)"))
                amounts[doc] = PartOf(ReadOpenDoc(doc)->open);
        }
        std::vector<TPaid> paid;
        long double total = 0;
        for (const auto &[doc, amount] : amounts) {
            paid.push_back({doc, amount});
            total += ReadOpenDoc(doc)->Sign() * amount;
        }
        // Credit notes count against the rest through Sign(), so the total can fall to zero or
        // below, and then there is nothing to receive. Finding no documents ends here too.
        if (total < 0.005)
            return;
        Settle(paid);
        Count("receipts");
    }
    void Compensate(int client)
    {
        const int note = Recent(client, "CODIGO_TIPO = 4 AND CODIGO_ESTADO IN (1, 4)");
        const int invoice = Recent(client, "CODIGO_TIPO IN (1, 3) AND CODIGO_ESTADO IN (1, 4)");
        if (note == 0 || invoice == 0)
            return;
        // Never more than the smaller of the two, so that neither is overpaid: a note with 10 open
        // and an invoice with 25 settle 10 at most. One time in four the note is settled alone.
        const long double amount = PartOf(std::min(ReadOpenDoc(note)->open, ReadOpenDoc(invoice)->open));
        Dice(1, 4) == 1 ? Settle({{note, amount}}) : Settle({{note, amount}, {invoice, amount}});
        Count("compensations");
    }
    void Enter(int client)
    {
        TAccountEntry entry{OneOf<TClientType>({DebitEntry, CreditEntry}), client, "Acerto", ServerNow().date(),
                            Dice(1, 5000) / 100.0L};
        Count("entries", PostAccountEntry(entry));
    }
    // Any document, also one that must be refused.
    void CancelSomeDoc(int client)
    {
        // The condition leaves the state out, so cancelled documents are drawn as well and have to
        // be refused.
        const int code = Recent(client, "CODIGO_TIPO NOT IN (13, 89)");
        if (code == 0)
            return;
        const TClientDoc doc = Stored(code);
        // The forecast is made from the stored document before the call. A simplified invoice may
        // be settled and still be cancelled, because its payment comes with its issue.
        const bool free = doc.state != DocState::Cancelled && doc.importState == "N"
                          && (doc.settled.first == 0 || doc.type == SimplifiedInvoice);
        const TVerdict refusal = PostCancellation(code, TSentTransports::Cancelled, "Engano");
        EXPECT_EQ(!refusal, free) << Outcome(refusal);
        Count(free ? "cancelled documents" : "refusals");
    }

    TClerk m_clerk;
    std::mt19937 m_random{unsigned(Setting("MERCALO_SEED", 2026))};
};

TEST_F(RandomBusiness, EverythingAgreesWithTheDocuments)
{
    const int steps = Setting("MERCALO_STEPS", 250);
    // Refusals change nothing, so they do not bring the run closer to its end.
    const auto operations = [this] {
        int sum = 0;
        for (const auto &[what, count] : done)
            sum += what == "refusals" ? 0 : count;
        return sum;
    };
    // The first failure ends the run, since further operations would only pile more errors on the
    // same cause.
    while (operations() < steps && !HasFailure())
        Step();
    // Sales, imports, receipts, compensations, entries, cancelled documents, refusals and
    // cancelled receipts. A run shortened through MERCALO_STEPS may miss one of them.
    EXPECT_EQ(done.size(), 8) << "Some kind of operation never happened.";
    for (const auto &[what, count] : done)
        RecordProperty(QString::fromStdString(what).replace(' ', '_').toStdString(), count);

    // What the receipts still standing have paid of document D. It is pasted into larger queries,
    // which must therefore call the document D; without payments it gives 0 and not null.
    const QString paid =
        "COALESCE((SELECT SUM(L.SUB_TOTAL1) FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO ="
        " L.CODIGO_DOCUMENTO WHERE L.DOC_ASS = D.CODIGO_DOCUMENTO AND R.CODIGO_TIPO + 0 IN (13, 89)"
        " AND R.CODIGO_ESTADO <> 6), 0)";
    // The state has to follow from the payments: 3 for all, 4 for a part, 1 for none, 6 when
    // cancelled. With 5.00 paid of 12.30, the settled amount must be 5 and the state 4. A
    // cancelled document with a standing payment is wrong as well.
    ExpectNone("Settled amount or state",
               "SELECT CODIGO_DOCUMENTO FROM (SELECT D.*, " + paid
                   + " AS PAGO FROM DOC_CAB_CLI D WHERE D.CODIGO_TIPO IN (1, 3, 4))"
                   + " WHERE ABS(VALOR_LIQUIDADO1 - PAGO) > 1e-6 OR PAGO > VALOR_TOTAL1 + 1e-6 OR CODIGO_ESTADO <> CASE"
                   + " WHEN PAGO > VALOR_TOTAL1 - 1e-6 THEN 3 WHEN PAGO > 0 THEN 4 WHEN DCC_DATA_ANUL IS NULL THEN 1"
                   + " ELSE 6 END OR (PAGO > 0 AND DCC_DATA_ANUL IS NOT NULL)");
    // Debit notes, orders and consignments move nothing, and neither does the invoice of goods that a guide has
    // delivered.
    ExpectNone("Stock",
               "SELECT A.ID_ARTIGO FROM ARTIGOS A WHERE 1e-6 < ABS(A.STOCK_EXISTENTE - " + QString::number(FirstStock)
                   + " - COALESCE((SELECT SUM(IIF(D.CODIGO_TIPO IN (4, 9), 1, -1) * L.QUANTIDADE) FROM DOC_DUMP_CLI L"
                   + " JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
                   + " LEFT JOIN DOC_CAB_CLI S ON S.CODIGO_DOCUMENTO = L.DOC_ASS"
                   + " WHERE L.ID_ARTIGO = A.ID_ARTIGO AND A.MOVIMENTA_STOCK = 'S' AND D.CODIGO_ESTADO <> 6"
                   + " AND D.CODIGO_TIPO + 0 IN (1, 4, 8, 9, 16) AND S.CODIGO_TIPO IS DISTINCT FROM 8), 0))");
    // What a source line says was taken must equal the sum of the lines that point to it by
    // document and line. Cancelled documents no longer count, so this also shows whether
    // cancelling gave the quantity back.
    ExpectNone("Imported quantity",
               "SELECT S.CODIGO_DOCUMENTO FROM DOC_DUMP_CLI S WHERE 1e-6 < ABS(S.QUANT_IMPORT - COALESCE("
               "(SELECT SUM(L.QUANTIDADE) FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO ="
               " L.CODIGO_DOCUMENTO WHERE L.DOC_ASS = S.CODIGO_DOCUMENTO AND L.DOC_REF_DUMP = S.CODIGO_DUMP"
               " AND D.CODIGO_ESTADO <> 6), 0))");
    // A single line with something left keeps the state at 1; 5 needs all of them taken.
    ExpectNone("State of an order or guide",
               "SELECT D.CODIGO_DOCUMENTO FROM DOC_CAB_CLI D WHERE D.CODIGO_TIPO IN (8, 14) AND D.DCC_DATA_ANUL IS NULL"
               " AND D.CODIGO_ESTADO <> IIF(EXISTS(SELECT 1 FROM DOC_DUMP_CLI L"
               " WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND L.QUANT_IMPORT < L.QUANTIDADE), 1, 5)");
    ForEachRow("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE CODIGO_TIPO NOT IN (92, 93)", {},
               [](const TRow &row) { EXPECT_EQ(CheckDocSeal(row.At(0).toInt()), SealState::Intact); });

    const QDate today = ServerNow().date();
    for (const int client : clients) {
        const auto owed = [&](const QString &condition) {
            return ReadValue("SELECT SUM(IIF(D.CODIGO_TIPO IN (4, 9, 93), -1, 1) * (D.VALOR_TOTAL1 - " + paid
                                 + ")) FROM DOC_CAB_CLI D WHERE D.CODIGO_CLIENTE = :CLIENTE AND D.CODIGO_ESTADO <> 6"
                                 + " AND D.CODIGO_TIPO IN (1, 3, 4, 9, 92, 93, 96) AND " + condition,
                             {{"CLIENTE", client}, {"HOJE", today}})
                .toDouble();
        };
        const double balance = owed("1 = 1");
        // What falls due today is already overdue.
        const double overdue = owed("D.DATA_VENCIMENTO <= :HOJE");
        // Credit in use covers only types 1, 3 and 4, fewer than the balance does.
        EXPECT_NEAR(CreditInUse(client), owed("D.CODIGO_TIPO IN (1, 3, 4)"), 1e-4);

        // The statement starts 20 days back while `balance` covers everything, so its last line
        // agrees only if what came before is carried into it.
        const TClientStatement statement = ReadClientStatement(client, {{today.addDays(-20), today}, false});
        EXPECT_NEAR(statement.credit.balance, balance, 1e-4);
        EXPECT_NEAR(statement.credit.overdue, overdue, 1e-4);
        EXPECT_NEAR(statement.lines.at(statement.lines.size() - 1).balance, balance, 1e-4);
        const TRow listed = ReadRow(ClientBalancesSQL(today, client)).value();
        EXPECT_NEAR(listed.Number("SALDOGERAL"), balance, 1e-4);
        EXPECT_NEAR(listed.Number("SALDOVENC"), overdue, 1e-4);
    }
}
