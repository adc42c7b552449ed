#include "receivables/account/statement.h"

#include "frame/company/company.h"
#include "frame/values/rounding.h"
#include "platform/database/database.h"
#include "receivables/account/entries.h"

namespace {

struct TMovement
{
    TAccountDoc doc;
    int sign;  // 0 when it leaves the balance alone
};

}  // namespace

static std::vector<TMovement> Movements(const TClientAccount &account)
{
    std::vector<TMovement> movements;
    for (const TAccountDoc &doc : account.docs)
        movements.push_back({doc, doc.IsCancelled() || IsSettledAtIssue(doc.type) ? 0 : doc.Sign()});
    for (const auto &[receipt, settledType] : ReadAccountPayments(account.client.code))
        movements.push_back({receipt, !IsOwedDoc(settledType) ? 0 : settledType == ClientType::CreditNote ? 1 : -1});
    // Entries are registered without a time of day, so within a day the codes tell the order.
    std::ranges::stable_sort(movements, {},
                             [](const TMovement &one) { return std::pair(one.doc.registered, one.doc.code); });
    return movements;
}

TClientStatement ReadClientStatement(int client, const TAccountView &view)
{
    // A receipt that is issued meanwhile must be in the lines and in the balance, or in neither.
    const TSnapshot snapshot;
    const TClientAccount account = LoadClientAccount(client);
    const std::vector<TMovement> movements = Movements(account);

    TClientStatement statement{.client = account.client, .view = view, .credit = account.credit};
    for (const TAccountDoc &doc : account.docs) {
        if (IsAccountEntry(doc.type) && !doc.IsCancelled())
            statement.entries += doc.Owed();
    }
    for (const auto &[doc, sign] : movements) {
        if (doc.issueDate.isValid() && doc.issueDate < view.period.from)
            statement.openingBalance += sign * doc.total;
    }
    const int decimals = MaskDecimals(Company().mask1);
    long double balance = statement.openingBalance;
    for (const auto &[doc, sign] : movements) {
        if (view.Shows(doc))
            statement.lines.push_back({doc, balance += sign * VarRound(doc.total, decimals)});
    }
    return statement;
}
