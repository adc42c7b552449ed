#pragma once

#include "frame/ask.h"

#include <QList>

// Articles on clearance or in a campaign: marked on their records, with a price of their own in one price list.
// Failures raise EDatabaseError.

enum class TSheetKind { Clearance, Campaign };

struct TPriceSheet
{
    // In place of a price list as the origin. Prices are then set and no article is marked.
    static constexpr int CostPrice = -1;

    TSheetKind kind = TSheetKind::Clearance;
    int origin = 0;  // price lists; 0 while none is chosen
    int target = 0;

    bool MarksArticles() const { return origin != CostPrice; }
    // Of ARTIGOS.
    QString MarkColumn() const { return kind == TSheetKind::Clearance ? "ARTIGO_SALDO" : "ARTIGO_CAMPANHA"; }
    QString ListColumn() const { return kind == TSheetKind::Clearance ? "PRECO_SALDO" : "PRECO_CAMPANHA"; }
};

// Gives each its price from the origin, less the discount in percent; one below 0 raises it. An article that has
// joined a sheet meanwhile is passed over.
TVerdict AddToSheet(const TPriceSheet &sheet, const QList<int> &articles, long double discount);
// Their prices stay.
TVerdict RemoveFromSheet(const TPriceSheet &sheet, const QList<int> &articles);
TVerdict CorrectSheetPrice(const TPriceSheet &sheet, int article, long double price);
