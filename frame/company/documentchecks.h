#pragma once

#include <QtGlobal>

// Totals from this amount on are typing errors: they are refused before a document is saved.
constexpr long double AmountLimit = 10'000'000'000.0L;
constexpr bool IsBelowAmountLimit(long double amount)
{
    return amount < AmountLimit;
}

// A client document that was saved with lines and has lost them.
bool DocHasNoLines(int docType, qint64 docCode);
