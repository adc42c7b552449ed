#pragma once

#include "mainwindow/docpage.h"

// States that users set by hand: an order or guide that nobody invoices is closed, and opened again.

// Why the document keeps its state; empty when it may change.
QString RefuseStateChange(const TDocKind &kind, const TDocPage::TDoc &doc);
// Closes an open document and opens a closed one; answers the new state. Someone else's change is not overwritten.
int ToggleDocState(const TDocKind &kind, const TDocPage::TDoc &doc);
