#pragma once

#include "purchases/purchase.h"
#include "sales/lineask.h"

// The goods of a purchase. None of these routines computes its totals; CalcTotais does when the lines are complete.

inline constexpr int ShortDescriptionSize = 30;
inline constexpr int LineDescriptionSize = 250;

// Of ARTIGOS, or for batches of LOTES_DUMP.
QString ReferenceColumn(TReferenceKind kind);

// What a line that is typed by hand starts with.
TDocLine NewPurchaseLine(const TPurchase &purchase);
// One unit of the article or its batch; nothing when it is gone. Without the price of a label it may get that of its
// cost.
std::optional<TDocLine> Carrega_Artigo(const TPurchase &purchase, const TArticleKey &key,
                                       std::optional<long double> labelled = {});

// Checks and corrects the line, and puts it into the row, or behind the last one. Its recycling taxes follow its
// quantity; an article's line that is added brings them along. Refuses when the user chooses no VAT rate for it.
TVerdict PutPurchaseLine(TPurchase &purchase, int row, TDocLine line, TVATAsk &ask);
// With its recycling taxes. Without lines the purchase no longer rests on an order or a guide.
void DeletePurchaseLine(TPurchase &purchase, int row);
void DeleteBlankLines(TPurchase &purchase);

// The line has just come from a consignment guide, and returns at most source.open.
bool IsConsigned(const TPurchase &purchase, const TDocLine &line);
