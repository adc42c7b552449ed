#pragma once

#include "frame/ask.h"

// The company's work sheets. Their card belongs to the sales.
void ShowWorkSheetsList(QWidget *owner);

// Refuses a sheet that is cancelled already or was taken into a document, wholly or in part.
[[nodiscard]] TVerdict CancelWorkSheet(int sheet);
