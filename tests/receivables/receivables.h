#pragma once

#include "documents/rectification.h"
#include "receivables/receipt/cancelreceipt.h"
#include "receivables/receipt/receiptposting.h"
#include "tests/sales/business.h"

// The small business, with clients who pay:
//
//     const int receipt = Settle({{invoice}, {otherInvoice, 12.5}, {creditNote}});
//     Cancel(receipt);
class ReceivablesTest : public BusinessTest
{
public:
    struct TPaid
    {
        int doc = 0;
        std::optional<long double> amount = {};  // instead of all that is open
    };

protected:
    // Of documents of one client and regime, in this order. Credit notes alone get their "Regularização".
    TReceiptDraft DraftReceipt(const std::vector<TPaid> &paid)
    {
        const auto draftOf = [this](int doc) { return NewReceipt({.doc = doc}, ask).value(); };
        const auto debit =
            std::ranges::find_if(paid, [](const TPaid &one) { return ReadOpenDoc(one.doc)->Sign() > 0; });
        TReceiptDraft draft = draftOf((debit == paid.end() ? paid.front() : *debit).doc);
        draft.docs.erase(draft.docs.begin());
        for (size_t row = 0; row < paid.size(); ++row) {
            draft.docs.insert(draft.docs.begin() + qsizetype(row), ReadOpenDoc(paid[row].doc).value());
            SetSettledAmount(draft, row, paid[row].amount.value_or(draft.docs[row].open));
        }
        return draft;
    }
    // These answer the code of the receipt; of a compensation, when the amounts add up to nothing.
    int Save(TReceiptDraft draft)
    {
        EXPECT_EQ(Outcome(SaveReceipt(draft, ask)), "ok");
        return draft.header.code;
    }
    int Settle(const std::vector<TPaid> &paid) { return Save(DraftReceipt(paid)); }
    // All the client's open cash-VAT documents, whatever their age.
    int Rectify(int client)
    {
        TScriptedAsk unheard;
        if (ReadOpenDocs("D.CODIGO_CLIENTE = :CLIENTE AND D.DATA_EMISSAO < :DIA",
                         {{"CLIENTE", client}, {"DIA", RectifiedBefore(ServerNow().date())}})
                .empty())
            unheard.Expect("Nenhum documento pendente");
        TReceiptDraft draft = NewRICRectification({.client = client}, unheard).value();
        IncludeRest(draft);
        return Save(draft);
    }
    static void Cancel(int receipt) { EXPECT_EQ(Outcome(PostReceiptCancellation(receipt, "Engano")), "ok"); }

    // From now on the company's invoices, notes and receipts go into a cash-VAT series, which it answers.
    static int AdoptCashVAT()
    {
        using namespace ClientType;
        SetCompany({{"REGESPIVA", true}});
        const int series = AddSeries("03", SeriesKind::CashVAT);
        for (const int type : {Invoice, DebitNote, CreditNote, Receipt})
            Register(series, type, ServerNow().date().year());
        return series;
    }
};
