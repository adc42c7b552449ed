#pragma once

class QWidget;
struct TSale;

// Prints a stored sale. Goods on the road need the tax authority's code on their paper, so a transport document that
// lacks it is first offered for sending, when it has just been issued, and then printed only if the user insists.
void PrintStoredSale(const TSale &sale, bool justIssued, QWidget *owner);
