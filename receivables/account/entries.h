#pragma once

#include "documents/clientdoc.h"
#include "frame/ask.h"

// Debit and credit entries: amounts in a client's account that no sale stands behind. They have no lines, series,
// signature or seal, no receipt settles them, and they leave the client's credit in use alone.

inline constexpr int AccountEntriesRight = 198;

constexpr bool IsAccountEntry(TClientType type)
{
    return type == ClientType::DebitEntry || type == ClientType::CreditEntry;
}

struct TAccountEntry
{
    TClientType type = ClientType::DebitEntry;
    int client = 0;
    QString description = {};
    QDate date = {};
    long double amount = 0;
    int code = 0;  // once it is posted
    // What a posting was committing when the connection broke. It may be stored.
    std::optional<TClientDoc> unconfirmed = {};
    QString clientName = {};  // for the refusal when he is gone
};

// Refusals name the account window's controls: FDesc, Valor and Data. A date that is refused is moved on to the first
// that would do. Raises EDatabaseError.
[[nodiscard]] TVerdict PostAccountEntry(TAccountEntry &entry);
// Whether the unconfirmed one is there. Posted again, the amount would count twice.
bool WasStoredAfterAll(TAccountEntry &entry);
