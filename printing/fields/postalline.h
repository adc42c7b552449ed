#pragma once

#include <QString>

// The field that shows it, in every list of fields that has an address.
constexpr int PostalLineField = 2010;

// "2000-123 Santarém", as the post wants it. Where the code was typed with a place of its own, another town stands on
// a line above it.
QString PostalLine(const QString &postcode, const QString &town);
