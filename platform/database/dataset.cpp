/*
 * Keeps a list of rows with a cursor and takes rows through editing, while derived classes supply
 * and store the records. m_rows maps each shown position to a record number; a record's values
 * come from m_kept if it was inserted or posted here, otherwise from FetchedValue. Moving settles
 * a pending edit through CheckBrowse and fetches as far as it needs. Edit and the inserts fill
 * m_edit, SetValue changes it, and Post hands it to Apply before it enters m_kept. Each change to
 * m_rows stands between a pair of signals, so that a model can follow it.
 */
#include "platform/database/dataset.h"

#include "platform/database/databaseerror.h"
#include "platform/text/mask.h"

#include <QDateTime>

static constexpr int FetchRows = 64;

bool TField::IsNumber() const
{
    return type == TFieldType::SmallInt || type == TFieldType::Integer || type == TFieldType::LargeInt
           || type == TFieldType::Float;
}

Qt::Alignment TField::Alignment() const
{
    return alignment.value_or(IsNumber() ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter;
}

// displayFormat is read by type: a mask for numbers, a pattern for dates and times, and for the
// rest a list of codes with their words. Null gives an empty text.
QString TField::Display(const QVariant &value) const
{
    if (value.isNull())
        return {};
    if (IsNumber() && !displayFormat.isEmpty())
        return FormatMask(displayFormat, value.toDouble());
    if (type == TFieldType::Float)
        return FormatMask("0.##############", value.toDouble());
    if (IsDate()) {
        const QDateTime date = value.toDateTime();
        if (!displayFormat.isEmpty())
            return date.toString(displayFormat);
        // Midnight counts as no time of day: 5 March 2024 at 00:00:00 shows as 05-03-2024, at
        // 08:30 as 05-03-2024 08:30:00.
        return date.toString(date.time().msecsSinceStartOfDay() == 0 ? "dd-MM-yyyy" : "dd-MM-yyyy HH:mm:ss");
    }
    if (type == TFieldType::Time)
        return value.toTime().toString(displayFormat.isEmpty() ? "HH:mm:ss" : displayFormat);
    const QString text = value.toString();
    for (const auto &[code, word] : CodesAndWords(displayFormat)) {
        // Only the comparison trims, so "A  " still meets the code "A"; a text that meets no code
        // keeps its spaces.
        if (code == text.trimmed())
            return word;
    }
    return text;
}

// m_fetched and m_allFetched are not reset here, so Open must do that first: records below
// m_fetched would not enter m_rows.
void TDataSet::StartBrowsing()
{
    Q_EMIT AboutToReset();
    m_rows.clear();
    m_kept.clear();
    m_nextInserted = -1;
    m_modified = false;
    m_current = -1;
    m_state = TDataSetState::Browse;
    Q_EMIT ResetDone();
    // This announces its row by itself, so it must come after ResetDone and not inside the reset.
    // One row is enough to tell whether the set is empty.
    FetchMore(1);
    m_eof = IsEmpty();
    m_current = IsEmpty() ? -1 : 0;
    Q_EMIT CurrentChanged(m_current);
}

void TDataSet::Close()
{
    if (!Active())
        return;
    if (BeforeClose)
        BeforeClose(*this);
    // An unposted edit is dropped, not written. Cancel still needs the rows, so it comes before
    // they are cleared.
    if (m_state != TDataSetState::Browse)
        Cancel();
    Q_EMIT AboutToReset();
    m_state = TDataSetState::Inactive;
    m_rows.clear();
    m_kept.clear();
    m_current = -1;
    m_eof = true;
    m_fetched = 0;
    m_allFetched = true;
    Q_EMIT ResetDone();
    if (AfterClose)
        AfterClose(*this);
}

void TDataSet::Refresh()
{
    const int row = m_current;
    Open();
    // The position is kept, not the record. With fewer rows than before, SetRow stops at the last
    // one.
    if (row > 0)
        SetRow(row);
}

int TDataSet::FieldIndex(const QString &name) const
{
    for (size_t i = 0; i < m_fields.size(); ++i) {
        if (m_fields[i].name.compare(name, Qt::CaseInsensitive) == 0)
            return int(i);
    }
    return -1;
}

// Locate and SetValue subtract m_fields.data() from the address of the result to get an index, so
// it must refer to the element itself.
TField &TDataSet::FieldByName(const QString &name)
{
    const int index = FieldIndex(name);
    if (index < 0)
        throw EDatabaseError(EDatabaseError::BadStatement, "Campo \"" + name + "\" não encontrado.");
    return m_fields[size_t(index)];
}

// Inserted records have negative numbers and stay in m_kept as long as they are in m_rows, so
// FetchedValue is not asked for them.
QVariant TDataSet::RecordValue(int record, int field) const
{
    const auto kept = m_kept.constFind(record);
    return kept != m_kept.constEnd() ? (*kept)[field] : FetchedValue(record, field);
}

QVariantList TDataSet::RecordValues(int record) const
{
    QVariantList values;
    for (int i = 0; i < FieldCount(); ++i)
        values << RecordValue(record, i);
    return values;
}

// An index out of range gives an invalid value, whereas an unknown name raises in the overload
// below.
QVariant TDataSet::Value(int field) const
{
    if (field < 0 || field >= FieldCount())
        return {};
    if (m_state == TDataSetState::Edit || m_state == TDataSetState::Insert)
        return m_edit[field];
    if (m_current < 0)
        return QVariant(QMetaType(QMetaType::QString));
    return RecordValue(m_rows[size_t(m_current)], field);
}

QVariant TDataSet::Value(const QString &name) const
{
    const int index = FieldIndex(name);
    if (index < 0)
        throw EDatabaseError(EDatabaseError::BadStatement, "Campo \"" + name + "\" não encontrado.");
    return Value(index);
}

// Neither index is checked; the caller keeps row below FetchedCount and field below FieldCount.
QVariant TDataSet::ValueAt(int row, int field) const
{
    if (row == m_current && (m_state == TDataSetState::Edit || m_state == TDataSetState::Insert))
        return m_edit[field];
    return RecordValue(m_rows[size_t(row)], field);
}

bool TDataSet::IsNullAt(int row, int field) const
{
    const bool editing = row == m_current && (m_state == TDataSetState::Edit || m_state == TDataSetState::Insert);
    const int record = m_rows[size_t(row)];
    // Values being edited or kept are already in memory; only for other records can FetchedNull
    // spare the reading of the value.
    return editing || m_kept.contains(record) ? ValueAt(row, field).isNull() : FetchedNull(record, field);
}

QString TDataSet::DisplayText(const QString &name) const
{
    const int index = FieldIndex(name);
    return index < 0 ? QString() : m_fields[size_t(index)].Display(Value(index));
}

void TDataSet::AddFetched(int from)
{
    if (from >= m_fetched)
        return;
    // With 5 rows shown, from = 4 and m_fetched = 7, records 4 to 6 become rows 5 to 7. The two
    // counts differ once rows were inserted or deleted here.
    Q_EMIT AboutToAddRows(FetchedCount(), FetchedCount() + m_fetched - from - 1);
    for (int record = from; record < m_fetched; ++record)
        m_rows.push_back(record);
    Q_EMIT RowsAdded();
}

void TDataSet::FetchMore(int rows)
{
    const int wanted = FetchedCount() + rows;
    // FetchRecords may deliver fewer than asked, hence the loop. It ends only if each call adds
    // records or sets m_allFetched.
    while (!m_allFetched && FetchedCount() < wanted) {
        const int from = m_fetched;
        FetchRecords(wanted - FetchedCount());
        AddFetched(from);
    }
}

int TDataSet::RecordCount()
{
    // The step grows with the rows at hand: from 1 row it goes to 65, 130, 260 and so on.
    while (!m_allFetched)
        FetchMore(std::max(FetchRows, FetchedCount()));
    return FetchedCount();
}

void TDataSet::CheckBrowse()
{
    if (m_state == TDataSetState::Inactive)
        throw EDatabaseError(EDatabaseError::BadStatement, "Os dados não estão abertos.");
    if (m_state == TDataSetState::Browse)
        return;
    // Leaving a changed row writes it, and a failure there raises and stops the move. An untouched
    // row is cancelled, so a new row with nothing but its defaults disappears.
    if (m_modified)
        Post();
    else
        Cancel();
}

// Callers set m_eof first, so that listeners and AfterScroll find it in keeping with the new row.
void TDataSet::MoveTo(int row)
{
    m_current = row;
    Q_EMIT CurrentChanged(row);
    if (AfterScroll)
        AfterScroll(*this);
}

void TDataSet::First()
{
    CheckBrowse();
    m_eof = IsEmpty();
    MoveTo(IsEmpty() ? -1 : 0);
}

void TDataSet::Last()
{
    CheckBrowse();
    RecordCount();
    m_eof = true;
    MoveTo(FetchedCount() - 1);
}

void TDataSet::MoveBy(int rows)
{
    CheckBrowse();
    if (rows == 0 || IsEmpty())
        return;
    // m_current is read after CheckBrowse, which may have removed an inserted row and moved the
    // cursor.
    const int target = m_current + rows;
    if (target >= FetchedCount())
        FetchMore(std::max(FetchRows, target - FetchedCount() + 1));
    // With 10 rows in all and row 9 current, Next aims at 10: Eof is set, the row is clamped to 9
    // and no move is signalled.
    m_eof = target >= FetchedCount();
    const int row = std::clamp(target, 0, FetchedCount() - 1);
    if (row != m_current)
        MoveTo(row);
}

void TDataSet::SetRow(int row)
{
    // Choosing the row that is being edited leaves the edit open; choosing an inserted one settles
    // it.
    if (row == m_current && m_state != TDataSetState::Insert)
        return;
    CheckBrowse();
    if (row >= FetchedCount())
        FetchMore(row - FetchedCount() + 1);
    if (IsEmpty())
        return;
    m_eof = false;
    MoveTo(std::clamp(row, 0, FetchedCount() - 1));
}

bool TDataSet::GotoBookmark(int bookmark)
{
    // Only rows fetched so far are searched, and a miss leaves the cursor alone.
    const auto found = std::find(m_rows.begin(), m_rows.end(), bookmark);
    if (found == m_rows.end())
        return false;
    SetRow(int(found - m_rows.begin()));
    return true;
}

static bool SameValue(const QVariant &value, const QVariant &wanted, int options)
{
    // Null matches null and nothing else, not even an empty text.
    if (value.isNull() || wanted.isNull())
        return value.isNull() && wanted.isNull();
    // The comparison as text lets a number 5 be found by the text "5".
    if (value.typeId() != QMetaType::QString && options == TDataSet::Exact)
        return QVariant::compare(value, wanted) == QPartialOrdering::Equivalent
               || value.toString() == wanted.toString();
    const auto sensitivity = options & TDataSet::CaseInsensitive ? Qt::CaseInsensitive : Qt::CaseSensitive;
    // Numbers are compared as text here too, so 12 finds 123.
    if (options & TDataSet::PartialKey)
        return value.toString().startsWith(wanted.toString(), sensitivity);
    return value.toString().compare(wanted.toString(), sensitivity) == 0;
}

bool TDataSet::Locate(const QStringList &fields, const QVariantList &values, int options)
{
    CheckBrowse();
    QList<int> indexes;
    for (const QString &field : fields)
        indexes << int(&FieldByName(field) - m_fields.data());
    for (int row = 0;; ++row) {
        if (row >= FetchedCount())
            FetchMore(FetchRows);
        // Still too few rows after fetching means the end was reached; the cursor has not moved by
        // the search.
        if (row >= FetchedCount())
            return false;
        bool same = true;
        // values needs an entry for each field. With no fields at all, the first row matches.
        for (qsizetype i = 0; same && i < indexes.size(); ++i)
            same = SameValue(ValueAt(row, indexes[i]), values[i], options);
        if (same) {
            SetRow(row);
            return true;
        }
    }
}

void TDataSet::Edit()
{
    if (m_state == TDataSetState::Edit || m_state == TDataSetState::Insert)
        return;
    CheckBrowse();
    if (IsEmpty()) {
        Insert();
        return;
    }
    if (BeforeEdit)
        BeforeEdit(*this);
    // Apply gets both copies: m_old stays as it was read while SetValue changes m_edit.
    m_edit = m_old = RecordValues(m_rows[size_t(m_current)]);
    m_modified = false;
    m_state = TDataSetState::Edit;
    if (AfterEdit)
        AfterEdit(*this);
}

void TDataSet::StartInsert(int row)
{
    if (BeforeInsert)
        BeforeInsert(*this);
    m_edit = QVariantList(FieldCount(), QVariant(QMetaType(QMetaType::QString)));
    m_old = m_edit;
    Q_EMIT AboutToAddRows(row, row);
    // The record must be in m_kept before its number enters m_rows, since nothing fetched stands
    // behind a negative number.
    m_kept[m_nextInserted] = m_edit;
    m_rows.insert(m_rows.begin() + row, m_nextInserted--);
    // Cancel returns here: after an Append from row 2 of 10, the new row 10 goes and row 2 is
    // current again.
    m_beforeInsert = m_current;
    m_current = row;
    m_state = TDataSetState::Insert;
    Q_EMIT RowsAdded();
    if (OnNewRecord)
        OnNewRecord(*this);
    // Defaults set in OnNewRecord pass through SetValue, which marks the row as modified; they do
    // not count as input.
    m_modified = false;
    Q_EMIT CurrentChanged(row);
    if (AfterInsert)
        AfterInsert(*this);
}

void TDataSet::Insert()
{
    CheckBrowse();
    StartInsert(std::max(0, m_current));
}

void TDataSet::Append()
{
    CheckBrowse();
    RecordCount();
    StartInsert(FetchedCount());
}

void TDataSet::SetValue(const QString &name, const QVariant &value)
{
    const int index = int(&FieldByName(name) - m_fields.data());
    if (m_state != TDataSetState::Edit && m_state != TDataSetState::Insert)
        throw EDatabaseError(EDatabaseError::BadStatement, "O registo não está em edição.");
    // Null has one type, so that it compares equal however it came here.
    m_edit[index] = value.isNull() ? QVariant(QMetaType(QMetaType::QString)) : value;
    m_modified = true;
    Q_EMIT RowChanged(m_current);
}

void TDataSet::Post()
{
    if (m_state != TDataSetState::Edit && m_state != TDataSetState::Insert)
        return;
    if (BeforePost)
        BeforePost(*this);
    // An inserted row is written even if untouched. When Apply raises, the state and m_edit stay
    // as they are, so the user can correct the row and post again.
    if (m_modified || m_state == TDataSetState::Insert)
        Apply(m_state == TDataSetState::Insert ? Change::Insert : Change::Modify);
    m_kept[m_rows[size_t(m_current)]] = m_edit;
    m_state = TDataSetState::Browse;
    m_modified = false;
    m_eof = false;
    Q_EMIT RowChanged(m_current);
    if (AfterPost)
        AfterPost(*this);
}

void TDataSet::Cancel()
{
    if (m_state != TDataSetState::Edit && m_state != TDataSetState::Insert)
        return;
    if (BeforeCancel)
        BeforeCancel(*this);
    const bool inserting = m_state == TDataSetState::Insert;
    // Back to Browse first, so that whoever reads the row on the signals below gets stored values
    // and not m_edit.
    m_state = TDataSetState::Browse;
    m_modified = false;
    if (inserting) {
        RemoveCurrent();
        if (m_beforeInsert >= 0 && m_beforeInsert < FetchedCount())
            m_current = m_beforeInsert;
        Q_EMIT CurrentChanged(m_current);
    } else {
        Q_EMIT RowChanged(m_current);
    }
    if (AfterCancel)
        AfterCancel(*this);
}

void TDataSet::RemoveCurrent()
{
    const int row = m_current;
    const int record = m_rows[size_t(row)];
    Q_EMIT AboutToRemoveRow(row);
    m_rows.erase(m_rows.begin() + row);
    m_kept.remove(record);
    // The next row moves up into this position; after the last row the one before it is taken, and
    // -1 when none is left.
    m_current = std::min(row, FetchedCount() - 1);
    Q_EMIT RowRemoved();
}

void TDataSet::Delete()
{
    if (m_state == TDataSetState::Insert) {
        Cancel();
        return;
    }
    CheckBrowse();
    if (IsEmpty())
        return;
    if (BeforeDelete)
        BeforeDelete(*this);
    m_old = m_edit = RecordValues(m_rows[size_t(m_current)]);
    // Written before the row is removed, so a refusal that raises leaves it in the list.
    Apply(Change::Delete);
    // The row behind the deleted one becomes the current one, so it must be there.
    if (m_current == FetchedCount() - 1)
        FetchMore(1);
    RemoveCurrent();
    // Eof is set only when no row is left, so a loop that deletes until Eof empties the set.
    m_eof = IsEmpty();
    MoveTo(m_current);
    if (AfterDelete)
        AfterDelete(*this);
}
