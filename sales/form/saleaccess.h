#pragma once

#include "sales/sale.h"

// What the sales form shows of a sale and lets the user change, down to the cell.

struct TSaleAccess
{
    bool header = false;  // terms, seller, notes and references
    bool lines = false;
    bool client = false;      // another one may be chosen
    bool occasional = false;  // name and tax number are typed, for a buyer without a card
    bool typedAddress = false;
    bool chosenAddress = false;
    bool vehicle = false;
    bool transportStart = false;
    bool showsTransportCode = false;
    bool transportCode = false;
    bool priceList = false;
    bool exemption = false;
    bool import = false;
};
TSaleAccess SaleAccess(const TSale &sale);

inline constexpr int LongestTransportCode = 20;

namespace SaleColumn {
enum : int {
    Reference,
    Description,
    Price1,
    Price2,
    Quantity,
    Unit,
    Discount1,
    Discount2,
    Discount3,
    VAT,
    Withholding,
    SubTotal1,
    SubTotal2,
    Count
};
}  // namespace SaleColumn

// Debit and credit notes correct another document, and take their lines from it.
bool TakesLinesByImport(const TSale &sale);
// The first two concern a sale whose lines may be changed at all.
bool IsCellEditable(const TSale &sale, const TDocLine &line, int column);
bool IsLineDeletable(const TSale &sale, int row);

// What the button of a cell opens.
enum class TCellTool { None, SerialNumbers, ArticleCard, ListPrices, VATRates, Calculator };
struct TArticleTraits
{
    bool serialNumbers = false;
    bool severalPrices = false;
};
TCellTool CellTool(const TSale &sale, const TDocLine &line, int column, const TArticleTraits &article);
