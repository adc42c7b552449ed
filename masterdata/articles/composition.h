#pragma once

#include "frame/ask.h"
#include "masterdata/articles/article.h"

// What a composite article consists of.

struct TComponent
{
    int articleId = 0;
    double quantity = 1;  // in one unit of the composite
    int batchId = 0;
    int id = 0;  // of the line; 0 = not stored yet

    // Of the article and its batch; never written.
    QString reference = {};
    QString description = {};
    QString batchText = {};
    TComposite kind = TComposite::No;

    bool operator==(const TComponent &) const = default;
};
using TComposition = QList<TComponent>;

inline constexpr char CompositionLockedText[] =
    "Composição só pode ser alterada quando o stock existente, do artigo composto, estiver a zero.";

// In the order in which every reader takes the lines.
TComposition LoadComposition(int compositeId);
// Units in stock were put together by the composition as it is.
bool IsCompositionLocked(int compositeId);
// What is assembled into stock takes only components that have stock.
void RemoveUnfitComponents(TComposition &lines, TComposite kind);
// Writes, all or nothing, what differs from the lines as they were loaded.
TVerdict SaveComposition(int compositeId, const TComposition &lines, const TComposition &loaded = {});

// An article that is stored as a simple one has no components.
void DeleteCompositionIfSimple(int articleId);
// Makes the stored composition agree with the kind. Answers the kind that holds: without components, none.
TComposite FitComposition(int compositeId, TComposite kind);
