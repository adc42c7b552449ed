#pragma once

#include <QString>

// An amount as it is written out on a document: "Doze euros e trinta cêntimos". The caller chooses singular or plural
// of the units.
QString AmountInWords(const QString &mask, const QString &unitName, const QString &subUnitName, long double amount);

// 0 to 999 999 999 999.
QString NumberInWords(qint64 number);
