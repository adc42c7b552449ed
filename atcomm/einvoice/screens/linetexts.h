#pragma once

#include "frame/ask.h"

// Names, by its caption, the first line of a form that holds a character which the database cannot keep.
TVerdict CheckLineTexts(const QWidget &form);
