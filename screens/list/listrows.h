#pragma once

#include "frame/data/typedvalue.h"
#include "platform/database/query.h"
#include "screens/list/listselect.h"

#include <QCache>
#include <QTimer>

// Columns that are searched together for what was typed.
struct TFindPlace
{
    QStringList columns;
    TTypedValue::Match match;
};

// The rows of a list, however long it is. Of a table with a key only the keys are read through, in idle moments; the
// rows themselves are fetched page by page where somebody looks.
class TListRows : public TQuery
{
    Q_OBJECT

public:
    explicit TListRows(TDatabase &database = TDatabase::Main(), QObject *parent = nullptr);

    TDatabase &Source() const { return m_source; }

    // Takes the rows to read and learns their fields; Open reads them. Changes are written to the table, by its primary
    // key or, where the rows lack that, by the given fields.
    void SetSelect(const TListSelect &select, const QString &table, const QStringList &keyFields);
    const TListSelect &GetSelect() const { return m_select; }

    using TQuery::Open;
    void Open() override;
    void Close() override;

    // The number of rows; -1 while they are being counted.
    int Count() const { return Active() && AllFetched() ? FetchedCount() : -1; }
    // All rows are read and kept: going through them asks the database nothing.
    bool AreAllHere() const { return Count() >= 0 && !m_paged; }
    // Reads the current row again; false when it is gone.
    bool Reread();
    // A condition that only the current row meets in its table; empty when nothing tells it from others.
    TCondition RowKey() const { return KeyOf(Active() && !IsEmpty() ? Values() : QVariantList(), true); }
    // Goes to the first row, or the next one behind the current row, that has what was typed in the last of these
    // places and in none before it.
    bool Find(const QList<TFindPlace> &places, const QString &text, bool next = false);
    // The same for a field that begins with it.
    bool Find(const QString &field, const QString &text, bool next = false)
    {
        return Find({{{field}, TTypedValue::Begins}}, text, next);
    }
    // Goes to the row with this key without reading the rows before it.
    bool GoToKey(const QString &field, int key);

Q_SIGNALS:
    void Counted();

protected:
    void FetchRecords(int count) override;
    QVariant FetchedValue(int record, int field) const override;
    bool FetchedNull(int record, int field) const override;
    void Apply(Change change) override;

private:
    struct Page
    {
        explicit Page(TDatabase &database) : rows(database) {}

        TQuery rows;
        QHash<qint64, int> rowOfKey;
        bool fits = true;
    };

    // The condition and the function say the same, for rows that are paged and for those that are not.
    bool GoToMatch(const TCondition &condition, const std::function<bool(int row)> &isMatch, bool next);
    void ChooseKeys(const QStringList &keyFields);
    bool OpenKeys();
    const Page &PageOf(int record) const;
    std::pair<const TQuery *, int> RowOf(int record) const;
    void ReadAhead();
    QVariantList Values() const;
    TCondition KeyOf(const QVariantList &values, bool inTable) const;
    std::optional<QVariantList> ReadRow(const QVariantList &values) const;

    TDatabase &m_source;
    TListSelect m_select;
    QString m_table;
    QStringList m_givenKeys;
    QStringList m_keyFields;
    QString m_pageKey;  // an integer that tells the rows apart; empty when there is none
    bool m_paged = false;
    TQuery m_keys;
    mutable QCache<int, Page> m_pages;
    QTimer m_readAhead;
};
