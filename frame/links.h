#pragma once

#include <functional>

class QWidget;

// Calls against the order of the folders: what an earlier one needs of a later one, over keys and plain values. The
// main window fills them when the program starts (mainwindow/linking.cpp). A link that is empty is not offered.

enum class TCard { Client, Supplier, Article };
enum class TPdfSigning { Off, Offered, Preset };

struct TLinks
{
    // Master data.
    // Shows the record with this key, read-only, and waits.
    std::function<void(TCard card, int key, QWidget *owner)> showCard;

    // Sales.

    // Receipts and client accounts.

    // Purchases and supplier accounts.

    // Reports.

    // Support, backups, the tax authority and its files.
    // Whether the company has a service that signs exported PDF files, and uses it unless told otherwise.
    std::function<TPdfSigning()> pdfSigning;
};

TLinks &Links();
