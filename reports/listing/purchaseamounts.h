#pragma once

#include <QString>

// What was bought, counted once although a purchase may gather the lines of others and charge them again. The header is
// D, and "#" stands for the currency.
namespace Purchased {

// The condition on D.
QString Counted();

// With their signs.
QString Total();
QString Base();
QString VAT();
QString Withholding();

}  // namespace Purchased
