/*
 * Maps each card to the function that its folder announced; ShowCard does nothing for a card
 * without one.
 */
#include "frame/cards.h"

#include <map>

static std::map<TCard, TShowCard> &Cards()
{
    static std::map<TCard, TShowCard> cards;
    return cards;
}

void AnnounceCard(TCard card, TShowCard show)
{
    Cards()[card] = std::move(show);
}

bool HasCard(TCard card)
{
    return Cards()[card] != nullptr;
}

void ShowCard(TCard card, int key, QWidget *owner)
{
    if (HasCard(card))
        Cards()[card](key, owner);
}
