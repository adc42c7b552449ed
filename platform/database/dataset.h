#pragma once

#include <QHash>
#include <QObject>
#include <QVariant>

#include <functional>
#include <optional>
#include <vector>

enum class TFieldType { String, SmallInt, Integer, LargeInt, Float, Date, Time, DateTime, Boolean, Memo, Blob };
enum class TDataSetState { Inactive, Browse, Edit, Insert };

struct TField
{
    QString name;
    TFieldType type = TFieldType::String;
    int size = 0;  // characters of a text; 0 = no limit or no text
    bool required = false;
    QString table = {};  // the table and column that it is read from, empty for an expression
    QString column = {};

    // What a grid shows.
    QString caption = {};
    QString displayFormat = {};  // a number mask ("#,##0.00") or a date format ("dd-MM-yyyy")
    int displayWidth = 0;        // characters; 0 = by the type
    std::optional<Qt::Alignment> alignment = {};
    bool visible = true;
    bool readOnly = false;
    bool mayLieAhead = false;  // a date: what is due, and not what is issued

    bool IsNumber() const;
    bool IsText() const { return type == TFieldType::String || type == TFieldType::Memo; }
    bool IsDate() const { return type == TFieldType::Date || type == TFieldType::DateTime; }
    bool IsBlob() const { return type == TFieldType::Memo || type == TFieldType::Blob; }
    Qt::Alignment Alignment() const;
    // The text that a user reads for a value of this field.
    QString Display(const QVariant &value) const;
};

// Rows with a current one, which can be walked, found, edited and shown in a grid (TDataSetModel).
// Rows are fetched as they are needed. Fields are named without regard to case.
class TDataSet : public QObject
{
    Q_OBJECT

public:
    enum LocateOption { Exact = 0, CaseInsensitive = 1, PartialKey = 2 };
    using Event = std::function<void(TDataSet &)>;

    explicit TDataSet(QObject *parent = nullptr) : QObject(parent) {}

    TDataSetState State() const { return m_state; }
    bool Active() const { return m_state != TDataSetState::Inactive; }
    virtual void Open() = 0;
    virtual void Close();
    // Reads the rows again and stays at the same position.
    void Refresh();

    // Fields. FieldByName raises EDatabaseError for a name that is not there.
    int FieldCount() const { return int(m_fields.size()); }
    int FieldIndex(const QString &name) const;
    TField &Field(int index) { return m_fields[size_t(index)]; }
    const TField &Field(int index) const { return m_fields[size_t(index)]; }
    TField &FieldByName(const QString &name);

    // Values of the current row; null when there is no row.
    QVariant Value(const QString &name) const;
    QVariant Value(int field) const;
    QVariant ValueAt(int row, int field) const;
    // Does not read a picture or a long text for its answer.
    bool IsNullAt(int row, int field) const;
    QString DisplayText(const QString &name) const;

    // Walking. Next at the last row leaves the current row where it is and sets Eof.
    bool Eof() const { return m_eof; }
    bool IsEmpty() const { return m_rows.empty(); }
    void First();
    void Last();
    void Next() { MoveBy(1); }
    void Prior() { MoveBy(-1); }
    void MoveBy(int rows);
    int Row() const { return m_current; }
    void SetRow(int row);

    // Rows fetched so far; all rows (which fetches them all).
    int FetchedCount() const { return int(m_rows.size()); }
    int RecordCount();
    bool AllFetched() const { return m_allFetched; }
    void FetchMore(int rows);

    // A bookmark stays valid until the rows are read again.
    int Bookmark() const { return m_current < 0 ? INT_MIN : m_rows[size_t(m_current)]; }
    int BookmarkAt(int row) const { return m_rows[size_t(row)]; }
    bool GotoBookmark(int bookmark);
    bool Locate(const QStringList &fields, const QVariantList &values, int options = Exact);

    // Editing. A failed Post raises and leaves the row in edit.
    void Edit();
    void Insert();
    void Append();
    void SetValue(const QString &name, const QVariant &value);
    void Post();
    void Cancel();
    void Delete();
    bool Modified() const { return m_modified; }

    // Raising in a "before" event keeps the step from happening.
    Event BeforeOpen, AfterOpen, BeforeClose, AfterClose, BeforeInsert, AfterInsert, BeforeEdit, AfterEdit, BeforePost,
        AfterPost, BeforeCancel, AfterCancel, BeforeDelete, AfterDelete, AfterScroll, OnNewRecord;

Q_SIGNALS:
    void AboutToReset();
    void ResetDone();
    void AboutToAddRows(int first, int last);
    void RowsAdded();
    void AboutToRemoveRow(int row);
    void RowRemoved();
    void RowChanged(int row);
    void CurrentChanged(int row);

protected:
    enum class Change { Insert, Modify, Delete };

    // Fetches up to count further records: adds to m_fetched and, at the end, sets m_allFetched.
    virtual void FetchRecords(int count) = 0;
    virtual QVariant FetchedValue(int record, int field) const = 0;
    virtual bool FetchedNull(int record, int field) const { return FetchedValue(record, field).isNull(); }
    // Writes the row in m_edit (which was m_old) to where it comes from.
    virtual void Apply(Change) {}

    // For Open of derived classes: fields are known, no row is fetched yet.
    void StartBrowsing();

    std::vector<TField> m_fields;
    QVariantList m_edit;
    QVariantList m_old;
    int m_fetched = 0;
    bool m_allFetched = true;

private:
    friend class TMemoryDataSet;

    QVariant RecordValue(int record, int field) const;
    QVariantList RecordValues(int record) const;
    void CheckBrowse();
    void MoveTo(int row);
    void StartInsert(int row);
    void AddFetched(int from);
    void RemoveCurrent();

    TDataSetState m_state = TDataSetState::Inactive;
    std::vector<int> m_rows;          // the records shown, in order
    QHash<int, QVariantList> m_kept;  // rows posted here, by record; negative records were inserted here
    int m_nextInserted = -1;
    int m_current = -1;
    int m_beforeInsert = -1;
    bool m_eof = true;
    bool m_modified = false;
};
