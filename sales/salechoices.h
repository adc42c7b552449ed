#pragma once

#include "sales/sale.h"

// What the header of a sale offers to choose from.

// Refuses while the company lacks a price list, payment term, payment mode, shipping mode or seller.
TVerdict CheckSaleTables();

inline constexpr char NoVehicle[] = "________";
// Those that carried the client's goods, the most used first; NoVehicle; the company's own.
QStringList SaleVehicles(const TSale &sale);

// With their colons.
std::array<QString, 3> ExemptDiscountCaptions();
