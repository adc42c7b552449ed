/*
 * Reads a long list in two steps: m_keys fetches the keys in the order of the list, and PageOf
 * fetches the full rows for 100 keys at a time when somebody looks at them. This needs a single
 * integer key that tells the rows apart; otherwise the class works as a plain TQuery, and m_paged
 * says which way is in use. SetSelect has to come before Open, since it chooses the keys. After
 * opening, a timer reads ahead in short slices between other events. Searches and moves to a key
 * work on the keys, without loading the pages in between.
 */
#include "screens/list/listrows.h"

#include <QElapsedTimer>

static constexpr int PageRows = 100;
// At 100 rows a page this keeps 6,000 rows; a page that was dropped is read again when it is
// needed.
static constexpr int KeptPages = 60;
// Rows without a key are kept once read, so not all of a long list is read ahead.
static constexpr int ReadAheadRows = 50'000;
// Short enough that a key pressed meanwhile is answered at once.
static constexpr int SliceMilliseconds = 8;

TListRows::TListRows(TDatabase &database, QObject *parent)
    : TQuery(database, parent), m_source(database), m_keys(database), m_pages(KeptPages)
{
    connect(&m_readAhead, &QTimer::timeout, this, &TListRows::ReadAhead);
}

static QStringList PrimaryKey(TDatabase &database, const QString &table)
{
    TQuery columns(database);
    columns.Open(
        "SELECT S.RDB$FIELD_NAME NOME FROM RDB$RELATION_CONSTRAINTS C"
        " JOIN RDB$INDEX_SEGMENTS S ON S.RDB$INDEX_NAME = C.RDB$INDEX_NAME"
        " WHERE C.RDB$RELATION_NAME = :TABLE AND C.RDB$CONSTRAINT_TYPE = 'PRIMARY KEY'"
        " ORDER BY S.RDB$FIELD_POSITION",
        {{"TABLE", table}});
    QStringList names;
    // Names in the system tables are padded with blanks, so without trimming they would match no
    // field.
    for (; !columns.Eof(); columns.Next())
        names << columns.Value("NOME").toString().trimmed();
    return names;
}

void TListRows::SetSelect(const TListSelect &select, const QString &table, const QStringList &keyFields)
{
    // Compared before m_select is replaced. When just the conditions or the order change, the
    // fields stay the same and need not be prepared again.
    const bool sameRows = select.From() == m_select.From() && table == m_table;
    m_select = select;
    m_table = table;
    if (!sameRows) {
        SetSQL("SELECT * FROM " + select.From());
        Prepare();
    }
    if (!sameRows || keyFields != m_givenKeys)
        ChooseKeys(keyFields);
    SetSQL(select.Rows(), select.where.params);
}

void TListRows::ChooseKeys(const QStringList &keyFields)
{
    m_givenKeys = keyFields;
    const QStringList primaryKey = PrimaryKey(m_source, m_table);
    QStringList ofTable;
    QStringList primary;
    m_pageKey.clear();
    for (int i = 0; i < FieldCount(); ++i) {
        const TField &field = Field(i);
        if (field.table != m_table || field.IsBlob())
            continue;
        ofTable << field.name;
        if (!primaryKey.contains(field.column))
            continue;
        primary << field.name;
        // A key of several columns, or one that is not an integer, leaves m_pageKey empty, and
        // Open then reads the rows the plain way.
        if (primaryKey.size() == 1 && field.type == TFieldType::Integer)
            m_pageKey = field.name;
    }
    // Beside a column that is looked up, the engine no longer says which table the others come from.
    QStringList given;
    for (const QString &name : keyFields) {
        if (ofTable.contains(name, Qt::CaseInsensitive) || (m_select.LooksUp() && FieldIndex(name) >= 0))
            given << name;
    }
    // With looked-up columns the loop above may miss the key, as it goes by the table of a field.
    // The caller's key is then accepted if it is the primary key itself.
    if (m_select.LooksUp() && given.size() == 1 && given == primaryKey
        && FieldByName(given[0]).type == TFieldType::Integer)
        m_pageKey = given[0];
    // The primary key serves when the list holds all of its columns; one of two would not tell
    // rows apart. Next come the caller's fields, and last the table's fields other than blobs.
    const bool hasPrimary = !primaryKey.isEmpty() && primary.size() == primaryKey.size();
    m_keyFields = hasPrimary ? primary : given.isEmpty() ? ofTable : given;
    SetUpdateTable(m_table, m_keyFields);
}

void TListRows::Open()
{
    // A caller may have given the query another statement.
    m_paged = !m_pageKey.isEmpty() && SQL() == m_select.Rows();
    if (!m_paged || !OpenKeys())
        TQuery::Open();
    m_readAhead.start(0);
}

// False when the key does not tell the rows apart after all: a join may repeat or lack it.
bool TListRows::OpenKeys()
{
    Close();
    m_paged = true;
    // TQuery::Open is not called on this way, so the events around opening are raised here.
    if (BeforeOpen)
        BeforeOpen(*this);
    m_keys.Open(m_select.Column(m_pageKey), m_select.where.params);
    m_fetched = 0;
    m_allFetched = false;
    m_keys.FetchMore(PageRows);
    // The first page is loaded as a test. A missing key or one that comes twice shows that a page
    // could not be put together by key.
    if (!m_keys.IsEmpty() && !PageOf(0).fits) {
        m_keys.Close();
        m_pages.clear();
        m_paged = false;
        return false;
    }
    StartBrowsing();
    if (AfterOpen)
        AfterOpen(*this);
    return true;
}

void TListRows::Close()
{
    m_readAhead.stop();
    TQuery::Close();
    m_keys.Close();
    m_pages.clear();
}

const TListRows::Page &TListRows::PageOf(int record) const
{
    // Record 250 lies on page 2, which holds records 200 to 299, or fewer when the keys end before
    // that.
    const int number = record / PageRows;
    if (const Page *page = m_pages.object(number))
        return *page;
    auto page = std::make_unique<Page>(m_source);
    QStringList keys;
    const int end = std::min((number + 1) * PageRows, m_keys.FetchedCount());
    for (int i = number * PageRows; i < end; ++i) {
        const QVariant key = m_keys.ValueAt(i, 0);
        page->fits = page->fits && !key.isNull();
        if (!key.isNull())
            keys << key.toString();
    }
    if (!keys.isEmpty()) {
        page->rows.Open(m_select.RowsWith(m_pageKey, keys));
        // The rows of a page need not come in the order of its keys, so each is found through its
        // key. If a key comes twice, the map ends up smaller than the number of rows and the page
        // does not fit.
        const int key = page->rows.FieldIndex(m_pageKey);
        for (int row = 0; row < page->rows.RecordCount(); ++row)
            page->rowOfKey[page->rows.ValueAt(row, key).toLongLong()] = row;
        page->fits = page->fits && page->rowOfKey.size() == page->rows.FetchedCount();
    }
    // The cache takes ownership and may drop the page when others come in. The reference has to be
    // used before another page is asked for.
    const Page *loaded = page.get();
    m_pages.insert(number, page.release());
    return *loaded;
}

void TListRows::FetchRecords(int count)
{
    if (!m_paged) {
        TQuery::FetchRecords(count);
        return;
    }
    // Whole pages, because a page is read once.
    const int wanted = (m_fetched + count + PageRows - 1) / PageRows * PageRows;
    if (m_keys.FetchedCount() < wanted)
        m_keys.FetchMore(wanted - m_keys.FetchedCount());
    m_allFetched = m_keys.AllFetched();
    // Until the last key is known, the count stays at whole pages. With 250 keys read, 200 rows
    // are offered, because a page built from 50 keys would stay in the cache without the rest.
    m_fetched = m_allFetched ? m_keys.FetchedCount() : m_keys.FetchedCount() / PageRows * PageRows;
}

// Where the row stands that was fetched for a record; null when somebody deleted it since the list was opened.
std::pair<const TQuery *, int> TListRows::RowOf(int record) const
{
    const Page &page = PageOf(record);
    const auto row = page.rowOfKey.constFind(m_keys.ValueAt(record, 0).toLongLong());
    return row == page.rowOfKey.constEnd() ? std::pair(nullptr, 0) : std::pair(&page.rows, *row);
}

QVariant TListRows::FetchedValue(int record, int field) const
{
    if (!m_paged)
        return TQuery::FetchedValue(record, field);
    const auto [rows, row] = RowOf(record);
    // A row that has been deleted meanwhile shows empty fields and keeps its place, so the records
    // after it do not shift.
    return rows ? rows->ValueAt(row, field) : QVariant(QMetaType(QMetaType::QString));
}

bool TListRows::FetchedNull(int record, int field) const
{
    if (!m_paged)
        return TQuery::FetchedNull(record, field);
    const auto [rows, row] = RowOf(record);
    return !rows || rows->IsNullAt(row, field);
}

void TListRows::ReadAhead()
{
    try {
        TDataSet &source = m_paged ? static_cast<TDataSet &>(m_keys) : *this;
        QElapsedTimer elapsed;
        elapsed.start();
        while (!source.AllFetched() && elapsed.elapsed() < SliceMilliseconds)
            source.FetchMore(PageRows);
        // The timer goes on until the keys are all read, or until a list without a page key has
        // 50,000 rows in memory.
        if (!source.AllFetched() && (m_paged || FetchedCount() < ReadAheadRows))
            return;
        m_readAhead.stop();
        if (m_paged)
            RecordCount();
        // A list that stopped at the limit is not counted yet, so nothing is announced for it.
        if (AllFetched())
            Q_EMIT Counted();
    } catch (const EDatabaseError &error) {
        // Whoever needs these rows is told; reading ahead is not worth a message.
        m_readAhead.stop();
        qWarning("%s", error.what());
    }
}

QVariantList TListRows::Values() const
{
    QVariantList values;
    for (int i = 0; i < FieldCount(); ++i)
        values << Value(i);
    return values;
}

TCondition TListRows::KeyOf(const QVariantList &values, bool inTable) const
{
    TCondition condition;
    for (const QString &key : m_keyFields) {
        const int field = FieldIndex(key);
        if (values.isEmpty() || field < 0)
            return {};
        // The name in the table may differ from the one in the list's statement, so the caller
        // says where the condition will be used.
        const QString name = inTable && !Field(field).column.isEmpty() ? Field(field).column : key;
        const QString param = "KEY" + QString::number(condition.params.size());
        // A comparison with null by "=" is not true for any row, so a null key needs its own form.
        // It adds no parameter, and the numbering goes on without a gap.
        if (values[field].isNull())
            condition.And({name + " IS NULL"});
        else
            condition.And({name + " = :" + param, {{param, values[field]}}});
    }
    return condition;
}

std::optional<QVariantList> TListRows::ReadRow(const QVariantList &values) const
{
    const TCondition key = KeyOf(values, false);
    if (key.IsEmpty())
        return {};
    TListSelect select = m_select;
    // The key replaces the conditions of the list, so a row is found even if it no longer meets
    // them after a change.
    select.where = key;
    select.order.clear();
    TQuery row(m_source);
    row.Open(select.Rows(), key.params);
    if (row.IsEmpty())
        return {};
    QVariantList read;
    for (int i = 0; i < row.FieldCount(); ++i)
        read << row.Value(i);
    return read;
}

bool TListRows::Reread()
{
    if (!Active() || IsEmpty())
        return false;
    // A row that nothing tells from others cannot be looked for, nor be said to be gone.
    if (m_keyFields.isEmpty())
        return true;
    const auto row = ReadRow(Values());
    if (!row)
        return false;
    Edit();
    m_edit = *row;
    Post();
    return true;
}

void TListRows::Apply(Change change)
{
    // The keys that are still to be read would hold the new one.
    if (change == Change::Insert && m_paged)
        m_keys.RecordCount();
    TQuery::Apply(change);
    if (change == Change::Delete)
        return;
    // Triggers and joined tables have their share in the row.
    try {
        if (const auto row = ReadRow(m_edit))
            m_edit = *row;
    } catch (const EDatabaseError &error) {
        // It is written all the same.
        qWarning("%s", error.what());
    }
}

bool TListRows::Find(const QList<TFindPlace> &places, const QString &text, bool next)
{
    using TColumns = std::vector<std::pair<int, TTypedValue>>;
    TColumns sought, earlier;
    TCondition condition, visited;
    for (const TFindPlace &place : places) {
        // The last place is the one searched now. Those before it count as visited, and rows that
        // match them are left out, so a search that goes from place to place does not stop at a
        // row twice.
        const bool isLast = &place == &places.last();
        for (const QString &name : place.columns) {
            const int index = FieldIndex(name);
            // A text that cannot be read as a value of the field's type leaves that column out of
            // the search.
            const auto value = index < 0 ? std::nullopt : TTypedValue::Read(Field(index), text, place.match);
            if (!value)
                continue;
            // Numbered across both lists, because the two conditions end up in one statement.
            const QString param = "FIND" + QString::number(sought.size() + earlier.size());
            (isLast ? condition : visited).Or(value->Where(Field(index).name, param));
            (isLast ? sought : earlier).emplace_back(index, *value);
        }
    }
    // What is compared with an empty field is neither true nor false.
    if (!visited.IsEmpty())
        condition.And({'(' + visited.sql + ") IS NOT TRUE", visited.params});
    const auto has = [this](const TColumns &columns, int row) {
        return std::ranges::any_of(
            columns, [this, row](const auto &column) { return column.second.Matches(ValueAt(row, column.first)); });
    };
    const auto isMatch = [&](int row) { return has(sought, row) && !has(earlier, row); };
    return !sought.empty() && GoToMatch(condition, isMatch, next);
}

bool TListRows::GoToMatch(const TCondition &condition, const std::function<bool(int row)> &isMatch, bool next)
{
    const int current = next ? Row() : -1;
    if (!m_paged) {
        // Rows are fetched as the walk reaches them. When fetching brings no further row, the end
        // is reached.
        for (int row = current + 1;; ++row) {
            if (row >= FetchedCount())
                FetchMore(PageRows);
            if (row >= FetchedCount())
                return false;
            if (isMatch(row)) {
                SetRow(row);
                return true;
            }
        }
    }
    // An order that contains the key leaves no ties. The term "ID DESC" counts for the key ID,
    // since the part before the blank is compared.
    const bool distinct = std::ranges::any_of(
        m_select.order, [this](const QString &term) { return term.section(' ', 0, 0) == m_pageKey; });
    TListSelect select = m_select;
    select.where.And(condition);
    if (!distinct)
        select.order.clear();
    TQuery matches(m_source);
    matches.Open(select.Column(m_pageKey), select.where.params);
    // Rows that are sorted alike come in another order when the engine is asked for fewer. So all matches are read
    // first, unless the order tells them apart: then one walk meets them as they come.
    QSet<qint64> keys;
    for (; !distinct && !matches.Eof(); matches.Next())
        keys << matches.Value(0).toLongLong();
    const int start = next ? Bookmark() + 1 : 0;
    // In a distinct order the walk begins at record 0, to use up the matches before the start.
    // With keys 10, 20, 30, 40, 50, matches 20 and 40 and start 3, it passes 20 at record 1 and
    // stops at 40, record 3. A set of keys needs no such run-up.
    for (int record = distinct ? 0 : start; !matches.Eof() || !keys.isEmpty(); ++record) {
        // Keys are small, so 10,000 are read at a time.
        if (record >= m_keys.FetchedCount())
            m_keys.FetchMore(PageRows * PageRows);
        if (record >= m_keys.FetchedCount())
            return false;
        const QVariant key = m_keys.ValueAt(record, 0);
        if (distinct ? key != matches.Value(0) : !keys.contains(key.toLongLong()))
            continue;
        if (record >= start) {
            // The keys may be read further than the rows offered. They are brought up to the
            // record first: for record 250 with 200 offered, 51 more are asked for, which makes
            // 300.
            if (record >= FetchedCount())
                FetchMore(record - FetchedCount() + 1);
            return GotoBookmark(record);
        }
        matches.Next();
    }
    return false;
}

bool TListRows::GoToKey(const QString &field, int key)
{
    if (!m_paged || field != m_pageKey)
        return Locate({field}, {key});
    // The search runs over the keys alone, so the pages before the row are not loaded.
    if (!m_keys.Locate({field}, {key}))
        return false;
    const int record = m_keys.Row();
    if (record >= FetchedCount())
        FetchMore(record - FetchedCount() + 1);
    return GotoBookmark(record);
}
