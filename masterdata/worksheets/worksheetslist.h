#pragma once

class QWidget;

// The company's work sheets. Their card belongs to the sales.
void ShowWorkSheetsList(QWidget *owner);

// False for a sheet that is cancelled already or was taken into a document, wholly or in part.
[[nodiscard]] bool CancelWorkSheet(int sheet);
