#include "mainwindow/linking.h"

#include "frame/links.h"

void LinkSubsystems()
{
    Links() = {};

    // Print templates.

    // Master data.

    // Sales.

    // Receipts and client accounts.

    // Purchases and supplier accounts.

    // Reports.

    // Support, backups, the tax authority and its files.
}
