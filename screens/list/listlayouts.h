#pragma once

#include <QHash>
#include <QList>
#include <QString>

#include <optional>

class TGrlEdicao;

// What a list shows and how it prints. Fields are numbers that count from 1.
struct TListShape
{
    QList<int> columns;
    QHash<int, int> widths;  // pixels, of the columns that a user drew wider or narrower
    QList<int> totals;
    QList<int> order;  // negative = downwards
    QString breaks;    // "1" for each order field that starts a group
    QString printFlags;
};

// A shape stored under a name, with the conditions of that time.
struct TListLayout
{
    struct TCond
    {
        QString field;
        QString from;
        QString to;
    };

    int id = 0;
    QString name;
    bool forAll = false;    // every user sees it
    bool readOnly = false;  // may be applied, not replaced or deleted
    TListShape shape;
    bool wildcard = true;
    bool interval = true;
    std::optional<QList<TCond>> conditions = {};  // none were stored
};

// The position in the print flags that offers a layout when its list opens.
constexpr int OfferedAtEntry = 7;
constexpr char DefaultPrintFlags[] = "101110000";

// Layouts of this list that the user may apply, by name; his own before one of the same name for all.
QStringList LayoutNames(const TGrlEdicao &list, bool offeredAtEntry = false);
std::optional<TListLayout> ReadLayout(const TGrlEdicao &list, const QString &name);
// Replaces the layout with its id, or the one of that name.
void WriteLayout(const TGrlEdicao &list, const TListLayout &layout);
void DeleteLayout(int id);
// The shape and conditions that the list has now.
TListLayout LayoutOf(const TGrlEdicao &list, const QString &name);
// Gives them to the list, which has to be read again.
void UseLayout(TGrlEdicao &list, const TListLayout &layout);
