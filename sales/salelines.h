#pragma once

#include "sales/lineask.h"
#include "sales/sale.h"

// The lines of a sale. A line is edited as a copy and handed back with PutSaleLine. Refusals name the column to mend.

// Quantity 1, the client's or the repeated discounts, and the VAT of the company or of the document's exemption.
TDocLine NewSaleLine(const TSale &sale);

// Gives a line that has no price yet its rate, or the document's exemption in its place.
void SetLineVAT(const TSale &sale, TDocLine &line, const TLineVAT &vat);
// The line at a rate that was chosen for it. Where VAT was taken out of its price, the price follows.
TDocLine WithRate(const TSale &sale, TDocLine line, const TLineVAT &vat);
// Gives the line a price from its article's lists, which holds the article's VAT. One without VAT charges it without.
void SetListPrice(const TSale &sale, TDocLine &line, const TMoney &price);
// A line that was stored without VAT has a price without it. Should it be taxed after all, its own VAT comes on top.
void RememberVAT(const TSale &sale, TDocLine &line);

// What the article's card says today; false for a line without one.
bool ArticleMovesStock(int article);
// Goods of which no stock is kept, and so nothing tells whether they are out.
bool IsUncountedGoods(int article);
// A line without VAT that comes from elsewhere without a reason is "not taxed".
void NameMissingExemption(TDocLine &line);

// Taken from another client document, whose VAT and withholding it keeps.
bool IsImportedLine(const TSale &sale, const TDocLine &line);

// The numbers that the document's other lines have of the line's article.
QStringList SerialsOfOtherLines(const TDocLines &lines, const TDocLine &line);

// The line of text above those that were taken from a source, or a credit note's reason under them.
bool NamesSource(const TDocLine &line);
// Whether the line names the original of goods that a copy has brought, and that stand below.
bool NamesCopiedGoods(const TDocLines &lines, int row);
// Under the lines of a credit note, and still to be corrected: why it gives them back.
inline constexpr char ReasonOpening[] = "Motivo: ";
inline constexpr int LongestReason = 50;
bool GivesReason(const TSale &sale, const TDocLine &line);
// For all lines of the same invoice.
TVerdict ChangeReason(TSale &sale, int row, const QString &reason);

// Of two prices that disagree, the one that holds.
enum class TTypedPrice { First, Second };

// Brings the line's values within their limits and computes it. Refuses when no valid VAT rate is chosen, or when it
// names more units than it sells.
TVerdict CheckSaleLine(TSale &sale, TDocLine &line, TLineAsk &ask, TTypedPrice typed = TTypedPrice::First);
// Checks the line and puts it in the row, or after the last one when that is the number of lines. Its recycling taxes,
// a title's components and the totals follow. An imported line or a title that is given the quantity 0 leaves the
// document, as does a component that loses its texts.
TVerdict PutSaleLine(TSale &sale, int row, TDocLine line, TLineAsk &ask, TTypedPrice typed = TTypedPrice::First);
// With the lines that depend on it: recycling taxes, notes, the components under a title; with the last copied goods,
// the line that names their original. Answers the first row that went.
int DeleteSaleLine(TSale &sale, int row);
// All that came from the source, and the line that names it.
void DeleteSourceLines(TSale &sale, int associated);

// The document's totals, and with VAT in the prices the lines that they are the sum of.
void Faz_Total_FIM(TSale &sale);
void SetExchangeRate(TSale &sale, long double rate);

// Lets the user, or a supervisor for him, choose the line's rate. False when it stays.
bool ChangeLineVAT(TSale &sale, TDocLine &line, TLineAsk &ask);
// Exempts all lines, those to come too: each at its price without VAT.
void Exempt(TSale &sale, const TLineVAT &reason);
// The same for the company's only reason or a chosen one, where the user or a supervisor may. False when nothing
// changes.
bool DeclareExempt(TSale &sale, TLineAsk &ask);
// Gives the lines back what they charged before, or would have charged.
void LiftExemption(TSale &sale);
