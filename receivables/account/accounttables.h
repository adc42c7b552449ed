#pragma once

#include "receivables/account/clientaccount.h"

#include <QStringList>

struct TDocLines;

// What the user reads of an account, in the window and on paper.

struct TTextTable
{
    struct TColumn
    {
        QString caption;
        Qt::Alignment alignment = Qt::AlignLeft;
        bool givesWay = false;  // a free text: it may be cut, and the first of them takes the room that is left
    };
    struct TLine
    {
        QStringList texts;
        bool cancelled = false;
        int redColumn = -1;
    };

    std::vector<TColumn> columns = {};
    std::vector<TLine> rows = {};
};

// Among AccountDocColumns.
inline constexpr int DueColumn = 1, TypeColumn = 2, SettledColumn = 5;

QString AmountText(long double amount);
QString AccountTitle(const TClient &client);
// Among pending documents alone, each shows what is owed of it.
std::vector<TTextTable::TColumn> AccountDocColumns(bool onlyPending);
QStringList DocTexts(const TAccountDoc &doc, bool onlyPending);
// What was due before today stands out.
TTextTable DocsTable(const std::vector<TAccountDoc> &docs, bool onlyPending, const QDate &today);
// With VAT in the prices where the company works so.
TTextTable LinesTable(const TDocLines &lines);
TTextTable SettlingTable(const std::vector<TSettlingDoc> &docs);
