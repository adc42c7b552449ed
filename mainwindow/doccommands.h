#pragma once

#include "mainwindow/docpage.h"

// The list may stand open since before the right to its documents was taken away. Whatever is done from it asks here
// first; a user who may not is told so.
bool MayUseDocs(TDocPage &page);

// What the buttons of the document list do with documents of this kind.
TDocPage::TCommands DocCommands(const TDocKind &kind, TDocPage &page);
// Shows the entries of the list's popup that apply to its kind of documents, and greys them like the buttons.
void OfferDocCommands(QMenu &popup, const TDocPage &page);

// Lists the serial numbers that came or went with the selected document.
void ShowSelectedDocSerials(TDocPage &page);
// The account of its client or supplier, standing on it.
void ShowSelectedDocAccount(TDocPage &page);
// Opens a receipt for the selected document, among the others that its client owes. Of one that is settled it shows
// the receipt, or the account when there are several.
void SettleSelectedDoc(TDocPage &page);
