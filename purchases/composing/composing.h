#pragma once

#include "frame/ask.h"

// Turns stock of components into stock of the article that is assembled from them before the sale, and back. Failures
// raise EDatabaseError.

enum class TComposing { Compose, Decompose };

// Quantities of composites have three decimals.
inline constexpr char ComposingMask[] = "0.###";

struct TComposingLimit
{
    long double maximum = 0;
    TVerdict refusal = {};  // why not even a part of one is possible
};
TComposingLimit ComposingLimit(int composite, TComposing operation);

// Writes one document for the composite and one for its components, and moves their stock. What is composed costs what
// its components cost.
TVerdict PostComposing(int composite, TComposing operation, long double quantity);
