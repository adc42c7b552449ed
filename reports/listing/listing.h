#pragma once

#include "frame/data/rows.h"
#include "reports/listing/listingcolumn.h"

#include <memory>

class QWidget;

// A report that the list window shows, prints and exports, as data. Columns are named by their fields.
struct TListing
{
    QString title;  // layouts are kept by it
    QString subTitle = {};
    QString table;  // whose key Col::Key is; any name for rows that have none
    // All that follows FROM: tables, joins, WHERE, GROUP BY. A union or a sum may stand in it as a derived table. Here,
    // in sources and in choices, :EMPRESA, :HOJE and the state :ANULADO stand ready beside the params.
    QString from;
    TParams params = {};
    TListingColumns columns;

    QStringList order;        // "-FIELD" sorts downwards
    int groups = 0;           // so many of the order's first fields start a group
    QStringList shown = {};   // the columns at first; empty = all
    QStringList totals = {};  // selected at first
    bool askFirst = false;    // opens on its conditions
    bool intervals = true;    // otherwise a condition's first value is the only one that passes
    bool landscape = true;    // of the printed list
    std::function<void(TGrlEdicao &list)> equip = {};  // adds buttons and menu entries

    // The SELECT of all rows and columns.
    QString SQL() const;
};

// The window, ready to be shown. A field that is named and not defined raises std::logic_error.
std::unique_ptr<TGrlEdicao> MakeListing(const TListing &listing, QWidget *owner = nullptr);
// Returns when the user has closed it.
void ShowListing(const TListing &listing, QWidget *owner = nullptr);
