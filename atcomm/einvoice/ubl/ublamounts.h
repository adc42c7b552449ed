#pragma once

#include "documents/clientdoc.h"

// The money of an electronic invoice. Its totals are the document's, and its parts add up to them to the cent, as the
// European rules demand. It points into the document from which it was made.

struct TUblLine
{
    const TDocLine *line = nullptr;
    long double quantity = 0;
    long double price = 0;  // never below zero
    long double gross = 0;
    long double discount = 0;
    long double net = 0;
};

// A line with a price below zero: UBL has it as an allowance on the whole document.
struct TUblAllowance
{
    TLineVAT vat;
    long double amount = 0;
};

struct TUblAmounts
{
    std::vector<TUblLine> lines;
    std::vector<TUblAllowance> allowances;
    std::vector<TVATGroup> taxes;  // one for each rate, and at rate 0 for each exemption code
    long double allowanceTotal = 0;
    long double net = 0;
    long double vat = 0;
};
TUblAmounts UblAmounts(const TClientDoc &doc, int lineDecimals);

// The code of UN/ECE recommendation 20 for a unit as it is written here; "C62", one piece, for any other.
QString UnitCode(const QString &unit);
