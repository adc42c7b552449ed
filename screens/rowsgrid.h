#pragma once

#include "platform/database/query.h"
#include "platform/forms/dbgrid.h"

// How a field of the rows is shown. Fields that are not named stay hidden.
struct TRowsColumn
{
    QString field;
    QString caption;
    int width = 8;  // in digits; a column of numbers grows with them
    QString mask = {};
    bool stretch = false;  // takes the room that the others leave
    bool hidden = false;
};

// Gives the fields of open rows their captions, masks and widths.
void DescribeFields(TDataSet &rows, const QList<TRowsColumn> &columns);

// " AND ..." for the rows whose column begins with what was typed, whatever its capitals and accents; empty when
// nothing was typed. Adds its parameter.
QString BeginsWith(const QString &column, const QString &typed, QVariantMap &params);

// A grid in a form that shows the rows of a SELECT, in the order of its fields, and knows them by a key.
class TRowsGrid : public TDBGrid
{
    Q_OBJECT

public:
    explicit TRowsGrid(QWidget *parent = nullptr);

    TQuery *const Rows = new TQuery(this);

    void SetColumns(const QString &keyField, const QList<TRowsColumn> &columns);
    // Reads the rows and stands on the one with this key, or else on the first.
    void Show(const QString &sql, const QVariantMap &params, int key = 0);

    // Of the current row; 0 when there is none.
    int Key() const;
    bool GoToKey(int key);
    // Of a row that the user has seen; null when there is none with this key.
    QVariant ValueOf(int key, const QString &field) const;
    // Of the marked rows, first the one that was marked first; of the current row when none is marked.
    QList<int> MarkedKeys() const;
    // Marks a row beside those that are marked.
    void MarkKey(int key);

Q_SIGNALS:
    // Another row is the current one, or the rows were read again.
    void RowChanged();

private:
    // Among the rows fetched so far; -1 when it is not there.
    int RowOf(int key) const;
    void WidenNumbers();

    QString m_keyField;
    QList<TRowsColumn> m_columns;
    bool m_reading = false;
};
