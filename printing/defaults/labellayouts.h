#pragma once

#include "printing/template/template.h"

// The program's own labels, for the sheets of A4 that every stationer sells.
TTemplate ClientLabels();
TTemplate SupplierLabels();
TTemplate ArticleLabels();

// The field of article labels with what a customer pays, however the company keeps its prices.
inline constexpr int ShelfPriceField = 30;
inline constexpr char ShelfPriceCaption[] = "Preço: Venda ao público (c/IVA)";
