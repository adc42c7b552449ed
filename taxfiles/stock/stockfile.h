#pragma once

#include <QDate>
#include <QString>

#include <functional>
#include <optional>

// The inventory of the current company at the end of a day, as the tax authority wants it.

// A SELECT over the products that move stock, with the company as :EMPRESA. Their stock is today's, less all that has
// moved since.
QString StockAtDateStatement(const QDate &day);

// Internal entries and exits that have moved stock since. A count of that day may be among them: those with clients
// bear the day on which they are typed.
int CountInternalDocsAfter(const QDate &day);

bool HasStockAt(const QDate &day);
QString StockFileName(const QDate &day);
// Answers how many products it left out, having none in stock or less. Nothing when the progress, which is told the
// percent, stopped it; an older file then stays. Raises EOutputError.
std::optional<int> WriteStockFile(const QDate &day, const QString &fileName,
                                  const std::function<bool(int)> &progress = {});
