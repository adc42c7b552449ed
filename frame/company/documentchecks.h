#pragma once

#include <QSet>

// Totals from this amount on are typing errors: they are refused before a document is saved.
constexpr long double AmountLimit = 10'000'000'000.0L;
constexpr bool IsBelowAmountLimit(long double amount)
{
    return amount < AmountLimit;
}

// Types of client documents that the law has closed, and of which the company has none from before.
QSet<int> UnusedClosedTypes();

// A client document that was saved with lines and has lost them.
bool DocHasNoLines(int docType, qint64 docCode);
