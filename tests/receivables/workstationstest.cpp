/*
 * Races two workstations over one invoice or receipt and checks that one succeeds while the other
 * is refused with a reason. The disabled test is the worker's side: it reads an order, prepares
 * its work and hands back a deed that writes. The fixture sends an order to each worker and gets
 * both replies as one string joined by a bar, which the tests then compare with the stored
 * documents.
 */
#include "receivables/cancel.h"
#include "receivables/cancelreason.h"
#include "tests/receivables/receivables.h"
#include "tests/support/workstations.h"

#include <gmock/gmock.h>

using testing::EndsWith;

TEST(ReceivablesWorkstation, DISABLED_Obeys)
{
    ConnectWorkstation();
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    SetServerClock([] { return QDateTime({2026, 3, 2}, {11, 0}); });
    ASSERT_EQ(EnsureInstallationKeys(), "");
    TScriptedAsk ask;
    // Whatever is read here, such as the receipt draft, is fixed before the deed runs, so the deed
    // can meet a document that the other workstation has changed since.
    ObeyOrders([&ask](const QString &order) -> TDeedOfWorkstation {
        const int code = order.section(' ', 1).toInt();
        auto draft = order.startsWith("liquidar") ? NewReceipt({.doc = code}, ask) : std::nullopt;
        const bool isReceipt = LoadReceipt(code).has_value();
        return [=, &ask]() mutable {
            const TVerdict refusal = draft       ? SaveReceipt(*draft, ask)
                                     : isReceipt ? PostReceiptCancellation(code, "Engano")
                                                 : PostCancellation(code, TSentTransports::Cancelled, "Engano");
            return refusal ? refusal->text : "ok";
        };
    });
}

class TwoWorkstations : public ReceivablesTest
{
protected:
    // For the same document.
    std::string Race(const QString &first, const QString &second, int code)
    {
        const QString doc = ' ' + QString::number(code);
        return m_two.Race(first + doc, second + doc);
    }

    static constexpr int Rounds = 5;

private:
    TTwoWorkstations m_two{database.Path(), "ReceivablesWorkstation.*"};
};

TEST_F(TwoWorkstations, OfTwoThatSettleOrCancelAReceiptOneIsTold)
{
    const int invoice = Issue(ClientType::Invoice, garage, {{hammer, 10}});
    for (int round = 1; round <= Rounds && !HasFailure(); ++round) {
        EXPECT_THAT(Race("liquidar", "liquidar", invoice),
                    EndsWith("liquidado ou anulado noutro posto. Nada foi guardado.|ok"));
        EXPECT_EQ(Stored(invoice).state, DocState::Settled);
        EXPECT_EQ(Stored(invoice).settled.first, 123);
        EXPECT_EQ(CreditInUse(garage), 0);
        const int receipt = ReadValue("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI").toInt();
        // A refused settlement takes no number: round 1 leaves 2601000001, and round 2 has to give
        // 2601000002.
        EXPECT_EQ(Stored(receipt).issue.number, 2601000000 + round);
        // Cancelling the receipt reopens the invoice, which the next round settles again.
        EXPECT_EQ(Race("anular", "anular", receipt), AlreadyCancelled + std::string("|ok"));
        EXPECT_EQ(Stored(invoice).state, DocState::Open);
        EXPECT_EQ(Stored(invoice).settled.first, 0);
        EXPECT_EQ(CreditInUse(garage), 123);
    }
}

TEST_F(TwoWorkstations, AnInvoiceIsCancelledOnceAndNeverAlsoPaid)
{
    int sold = 0;
    for (int round = 1; round <= Rounds && !HasFailure(); ++round) {
        const int twice = Issue(ClientType::Invoice, garage, {{hammer, 10}});
        EXPECT_EQ(Race("anular", "anular", twice), AlreadyCancelled + std::string("|ok"));

        const int contested = Issue(ClientType::Invoice, garage, {{hammer, 10}});
        const std::string said = Race("anular", "liquidar", contested);
        // Either order may win, so the stored state decides which refusal and stock to expect.
        const bool paid = Stored(contested).state == DocState::Settled;
        EXPECT_THAT(said, EndsWith(paid ? ", de 02-03-2026|ok" : "Nada foi guardado.|ok"));
        EXPECT_EQ(Stored(contested).settled.first, paid ? 123 : 0);
        // A paid invoice keeps its 10 hammers and a cancelled one returns them; after two paid
        // rounds 80 remain of 100.
        sold += paid ? 10 : 0;
        EXPECT_EQ(Stock(hammer), 100 - sold);
        EXPECT_EQ(CreditInUse(garage), 0);
    }
}
