#pragma once

class QWidget;
struct TSale;

struct TSalePrint
{
    bool justIssued = false;
    bool ticket = false;  // on the receipt printer
};

// Prints a stored sale. Goods on the road need the tax authority's code on their paper, so a transport document that
// lacks it is first offered for sending, when it has just been issued, and then printed only if the user insists.
void PrintStoredSale(const TSale &sale, const TSalePrint &how, QWidget *owner);
