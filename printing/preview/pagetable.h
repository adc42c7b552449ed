#pragma once

#include "platform/paper/reportpages.h"

#include <QVariant>

#include <optional>

// Told how much is done, from 0 to 1; false stops the work.
using TExportProgress = std::function<bool(double done)>;

// The texts of report pages as rows and columns, for a spreadsheet or a text file. What every page repeats, and page
// numbers, are left out; a text that was broken into lines is one cell, and a block of totals one row under its
// columns.
struct TPageTable
{
    struct TCell
    {
        QString text;
        QVariant value = {};  // a double, QDate or QDateTime, or invalid for a text
        int decimals = 0;     // of a number, as shown
        QString before = {};  // an amount's currency, with its blank
        QString after = {};
        bool percent = false;
        bool ofField = false;  // a value of the rows, not a heading or a sum
        bool total = false;    // of all rows
        bool bold = false;
        bool right = false;
        int column = 0;
        int span = 1;  // columns over which its place reaches
    };

    std::vector<std::vector<TCell>> rows;  // cells from left to right, with gaps
    // Characters of the longest text of each column; what stands alone, like a title, makes none wider.
    std::vector<qsizetype> columnWidths;
};

// Nothing when progress stopped it.
std::optional<TPageTable> MakePageTable(const TReportPages &pages, const TExportProgress &progress = {});
// Moves the sums of groups from between the rows to columns of their own at the right, so that adding up a column
// counts nothing twice.
void SetSubtotalsApart(TPageTable &table);
// Columns side by side, padded with blanks.
QString PageTableText(const TPageTable &table);
