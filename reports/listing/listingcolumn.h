#pragma once

#include "frame/values/period.h"
#include "screens/list/editfield.h"

inline constexpr char QuantityMask[] = "###,##0.###";

// A column of a listing: what the user reads above it, its name in the rows, and the expression that gives it.
struct TListingColumn
{
    QString caption;
    QString field;
    QString source = {};  // empty = the column of that name
    int width = -1;       // characters
    Fld::Flags flags = {};
    QString format = {};
    QString choices = {};  // see listingchoices.h
    QVariant from = {};    // the condition that the listing opens with
    QVariant to = {};
    bool summable = false;  // offered as a total

    TListingColumn Stretched() const;
    TListingColumn Formatted(const QString &mask) const;
    // The texts that the conditions offer.
    TListingColumn Picking(const QString &select) const;
    TListingColumn Between(const QVariant &first, const QVariant &last) const;
    TListingColumn Within(const TPeriod &period) const { return Between(period.from, period.to); }
    TListingColumn Summable() const;
};

// Single columns and groups of them, written as one list.
class TListingColumns : public std::vector<TListingColumn>
{
public:
    TListingColumns() = default;
    TListingColumns(const TListingColumn &column) { push_back(column); }
    TListingColumns(std::initializer_list<TListingColumns> groups);

    void Add(const TListingColumns &more) { insert(end(), more.begin(), more.end()); }
};

namespace Col {

// A text, a date or a plain number.
TListingColumn Plain(const QString &caption, const QString &field, const QString &source = {}, int width = -1);
TListingColumn DocNumber(const QString &caption, const QString &field, const QString &source = {});
// Stands in the rows for a button or a chart, and not in the grid.
TListingColumn Hidden(const QString &field, const QString &source = {});
// The primary key of the listing's table. With it the rows are read a page at a time, so a long listing wants one.
TListingColumn Key(const QString &field, const QString &source = {});

// These three are offered as totals.
TListingColumn Quantity(const QString &caption, const QString &field, const QString &source = {}, int width = 9);
// In currency 1, under its caption as it is.
TListingColumn Amount(const QString &caption, const QString &field, const QString &source = {}, int width = 12);
// In each currency that the company keeps: "#" in the field and the source stands for 1 or 2, and the currency's symbol
// follows the caption.
TListingColumns Amounts(const QString &caption, const QString &field, const QString &source = {});

}  // namespace Col

// "(SELECT column FROM table WHERE key = value)". Unlike a join it is left out where the list does not need it.
QString ValueIn(const QString &table, const QString &column, const QString &key, const QString &value);
