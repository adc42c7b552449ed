#pragma once

#include "masterdata/cards/labelmode.h"

// What a label may show of a row of the articles list.
TLabelSet ArticleLabelSet();
