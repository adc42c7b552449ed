#pragma once

#include "frame/company/doctypes.h"

#include <vector>

struct TSale;

// The kinds of earlier documents from which a sale may be filled, as its menus list them. Work sheets are one of them.

struct TSourceKind
{
    TClientType type;
    const char *item;  // the menu item's name
    const char *caption;
    int group = 0;  // a line parts the groups
};

std::vector<TSourceKind> ImportKinds(const TSale &sale);
std::vector<TSourceKind> DuplicateKinds(const TSale &sale);
// How an import names the kind, in its questions and in the line that refers to its source.
QString ImportCaption(TClientType type);
