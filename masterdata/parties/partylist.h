#pragma once

#include "masterdata/cards/cardlist.h"
#include "masterdata/cards/labelmode.h"
#include "masterdata/parties/party.h"

// The list of the company's clients, or of its suppliers.

enum class TPartyListMode { Browse, Labels, Pick };

// A button or menu entry that shows something about the current client or supplier. Without a view it is greyed.
struct TPartyView
{
    QString caption;
    std::function<void(int code, QWidget *owner)> show;
};

struct TPartyList
{
    const TPartyKind &kind;
    QString title;
    QString joinedColumns;  // besides those that both lists have
    QString joins;
    QList<TCardColumn> columns;
    QStringList shownForLabels;
    TShowCardFnc showCard;
    QList<TPartyView> buttons;
    QString consignmentsReport;
    QString consignedArticlesReport;
    TLabelSet labels;
};

// Answers the code of the one that was picked, 0 for none.
int ShowPartyList(const TPartyList &description, TPartyListMode mode, QWidget *owner);

// A column that shows the text of another table's record; conditions offer the company's active ones.
TCardColumn JoinedColumn(const QString &field, const QString &caption, const QString &table,
                         const QString &activeColumn, int width = 25);
TCardColumn CountryColumn(const QString &field, const QString &caption, int width);
// The view, after which the main window's list of documents is read again.
std::function<void(int code, QWidget *owner)> ChangingDocs(const std::function<void(int code, QWidget *owner)> &view);
