#pragma once

#include "documents/clientdoc.h"

// Turns stock of components into stock of the article that is assembled from them before the sale, and back. Failures
// raise EDatabaseError.

enum class TComposing { Compose, Decompose };

// Quantities of composites have three decimals.
inline constexpr char ComposingMask[] = "0.###";

struct TComposingLimit
{
    long double maximum = 0;
    TVerdict refusal = {};  // why not even a part of one is possible
    QString note = {};      // what keeps the maximum below the stock
};
TComposingLimit ComposingLimit(int composite, TComposing operation);

// Writes one document for the composite and one for its components, and moves their stock. What is composed costs what
// its components cost. When the connection breaks at the commit, the caller gets a document that may be stored. Given
// back with the next attempt, it keeps the same from being done twice: what is stored is left to the caller, to tell.
TVerdict PostComposing(int composite, TComposing operation, long double quantity,
                       std::optional<TClientDoc> *unconfirmed = nullptr);
