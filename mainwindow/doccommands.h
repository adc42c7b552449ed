#pragma once

#include "mainwindow/docpage.h"

// What the buttons of the document list do with documents of this kind.
TDocPage::TCommands DocCommands(const TDocKind &kind, TDocPage &page);
// Shows the entries of the list's popup that apply to documents of this kind.
void OfferDocCommands(QMenu &popup, const TDocKind &kind);

// Lists the serial numbers that came or went with the selected document.
void ShowSelectedDocSerials(TDocPage &page);
// Opens a receipt for the selected document, among the others that its client owes.
void SettleSelectedDoc(TDocPage &page);
