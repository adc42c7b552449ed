#pragma once

#include <QString>

#include <vector>

// How the current company uses a type of document.
struct TDocTypeParams
{
    int type = 0;
    QString description = {};
    bool movesStock = false;
    bool inAccount = false;
    bool inAccounting = false;
    int copies = 0;
};

// Nothing set for a type that the company lacks.
TDocTypeParams DocTypeParams(int type);

// The types whose use the law leaves to the company, by description.
std::vector<TDocTypeParams> AdjustableDocTypes();
// Once a document of the type has an article on it, whether the type moves stock can no longer change.
bool IsStockRuleFixed(int type);
// Writes what differs. Raises EDatabaseError, also when the stock rule has become fixed meanwhile.
void WriteDocTypeParams(const TDocTypeParams &before, const TDocTypeParams &after);
