#pragma once

#include "receivables/account/clientaccount.h"

// The statement of a client's account: documents and payments in the order in which they were registered.

struct TClientStatement
{
    struct TLine
    {
        TAccountDoc doc = {};
        long double balance = 0;  // after it
    };

    TClient client = {};
    TAccountView view = {};
    // Balances mean nothing in a statement of pending documents only.
    long double openingBalance = 0;
    long double entries = 0;  // all of them: never pending, they are owed all the same
    std::vector<TLine> lines = {};
    TCreditSituation credit = {};
};

// Raises EDatabaseError.
TClientStatement ReadClientStatement(int client, const TAccountView &view);
