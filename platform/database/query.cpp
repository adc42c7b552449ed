/*
 * Runs a SELECT, hands its rows to TDataSet as they are asked for, and writes edited rows back to
 * one table. Open prepares the statement, opens the cursor and takes the first row ahead;
 * FetchRecords then packs rows into the cursor's blocks, from which FetchedNull and FetchedValue
 * answer. Reading ends at the last row, at a failure or through Detach, and the rows kept until
 * then remain readable until Close. SetUpdateTable must have named a table and its keys before
 * Apply can turn m_old and m_edit into a statement.
 */
#include "platform/database/query.h"

#include "platform/database/firebirdclient.h"
#include "platform/database/stoppablereads.h"
#include "platform/text/text1252.h"

#include <QScopeGuard>

#include <cstring>

// Fetched rows lie one behind the other in large blocks: a bit for each null, eight bytes for each value, and the texts
// behind them as they came.
struct TQuery::Cursor
{
    std::unique_ptr<TStatement> statement;
    Firebird::ITransaction *transaction = nullptr;
    Firebird::ITransaction *own = nullptr;  // a transaction that ends with the reading
    Firebird::IResultSet *results = nullptr;
    std::vector<unsigned char> message;
    std::optional<bool> ahead;  // whether the message holds a first row, until that is taken
    std::vector<TColumn> columns;
    std::vector<std::unique_ptr<unsigned char[]>> blocks;
    std::vector<const unsigned char *> records;
    // Both sizes speak of the last block only; earlier ones are not filled any further.
    size_t blockSize = 0;
    size_t blockUsed = 0;

    static constexpr size_t Block = 256 * 1024;

    ~Cursor() { EndReading(); }

    // One bit for each column, rounded up to whole bytes: 8 columns take 1 byte, 9 take 2.
    size_t NullBytes() const { return (columns.size() + 7) / 8; }
    static bool IsText(const TColumn &column) { return column.type == SQL_VARYING || column.type == SQL_TEXT; }

    // A VARYING value begins with its length in two bytes. A TEXT value has the column's full
    // width, padded with blanks that are cut here: "AB" in a width of 5 answers length 2, and
    // blanks alone answer 0.
    static std::pair<const unsigned char *, quint16> TextIn(const TColumn &column, const unsigned char *data)
    {
        if (column.type == SQL_VARYING) {
            quint16 length;
            memcpy(&length, data, sizeof length);
            return {data + 2, length};
        }
        auto length = quint16(column.length);
        while (length > 0 && data[length - 1] == ' ')
            --length;
        return {data, length};
    }

    // False behind the last row.
    bool Fetch()
    {
        // Open has already fetched the first row into the message. Its answer is handed out once
        // and cleared, so that the next call goes to the server.
        if (ahead)
            return *std::exchange(ahead, std::nullopt);
        TStatus status;
        const int answer = results->fetchNext(&status, message.data());
        status.Check();
        return answer != Firebird::IStatus::RESULT_NO_DATA;
    }

    // Packs the row in the message into a block. With three columns the fixed part takes 1 + 24 =
    // 25 bytes. If only the second is a text, "ABC", its slot at byte 9 holds the offset 25, where
    // the length and the letters take 5 more bytes: 30 in all.
    void Keep()
    {
        const size_t fixed = NullBytes() + 8 * columns.size();
        size_t size = fixed;
        const auto isNull = [this](const TColumn &column) {
            qint16 flag;
            memcpy(&flag, message.data() + column.nullOffset, sizeof flag);
            return flag != 0;
        };
        for (const TColumn &column : columns) {
            if (IsText(column) && !isNull(column))
                size += 2 + TextIn(column, message.data() + column.offset).second;
        }
        // A row lies within one block, so what is left at the end of the last one stays unused,
        // and a row larger than Block gets a block of its own size. Blocks do not move when others
        // are added, which keeps the pointers in records valid.
        if (blocks.empty() || blockUsed + size > blockSize) {
            // The first block is small: most queries answer a few rows.
            blockSize = std::max(size, blocks.empty() ? size_t(4096) : Block);
            blocks.push_back(std::make_unique_for_overwrite<unsigned char[]>(blockSize));
            blockUsed = 0;
        }
        unsigned char *record = blocks.back().get() + blockUsed;
        blockUsed += size;
        // The block comes uninitialised, and the loop below only sets null bits and may fill a
        // slot partly, so the fixed part has to start as zeros.
        memset(record, 0, fixed);
        size_t tail = fixed;
        for (size_t i = 0; i < columns.size(); ++i) {
            const TColumn &column = columns[i];
            unsigned char *slot = record + NullBytes() + 8 * i;
            if (isNull(column)) {
                record[i / 8] |= 1 << (i % 8);
            } else if (IsText(column)) {
                const auto [text, length] = TextIn(column, message.data() + column.offset);
                const auto offset = quint32(tail);
                // Slots follow the null bits without padding and may lie at odd addresses, so
                // values go in and out by memcpy and not through a cast pointer.
                memcpy(slot, &offset, sizeof offset);
                memcpy(record + tail, &length, sizeof length);
                memcpy(record + tail + 2, text, length);
                tail += 2u + length;
            } else {
                memcpy(slot, message.data() + column.offset, std::min(8u, column.length));
            }
        }
        records.push_back(record);
    }

    // Ends the result set first, then the statement, then the transaction they ran in. A
    // successful close or rollback frees its interface, so release is left for the failed ones.
    // The pointers are cleared, which makes a second call harmless, and the records are not
    // touched.
    void EndReading() noexcept
    {
        TStatus status;
        if (results) {
            results->close(&status);
            if (status.Failed())
                results->release();
            results = nullptr;
        }
        statement.reset();
        if (own) {
            own->rollback(&status);
            if (status.Failed())
                own->release();
            own = nullptr;
        }
        transaction = nullptr;
    }
};

TQuery::TQuery(TDatabase &database, QObject *parent) : TDataSet(parent), m_database(database) {}

TQuery::~TQuery()
{
    Detach(false);
}

void TQuery::SetSQL(const QString &sql, const QVariantMap &params)
{
    Close();
    m_sql = sql;
    m_params.clear();
    // Names that differ only in case become one parameter, and the last in the map's order wins.
    for (auto param = params.begin(); param != params.end(); ++param)
        m_params[param.key().toUpper()] = *param;
}

void TQuery::Open(const QString &sql, const QVariantMap &params)
{
    SetSQL(sql, params);
    Open();
}

// An integer with a scale is a decimal number: a NUMERIC(9,2) arrives as SQL_LONG with scale -2
// and becomes Float. Blobs of subtype 1 hold text.
static TFieldType FieldType(const TColumn &column)
{
    switch (column.type) {
    case SQL_SHORT: return column.scale == 0 ? TFieldType::SmallInt : TFieldType::Float;
    case SQL_LONG: return column.scale == 0 ? TFieldType::Integer : TFieldType::Float;
    case SQL_INT64: return column.scale == 0 ? TFieldType::LargeInt : TFieldType::Float;
    case SQL_FLOAT:
    case SQL_DOUBLE:
    case SQL_D_FLOAT: return TFieldType::Float;
    case SQL_TYPE_DATE: return TFieldType::Date;
    case SQL_TYPE_TIME: return TFieldType::Time;
    case SQL_TIMESTAMP: return TFieldType::DateTime;
    case SQL_BOOLEAN: return TFieldType::Boolean;
    case SQL_BLOB: return column.subType == 1 ? TFieldType::Memo : TFieldType::Blob;
    default: return TFieldType::String;
    }
}

// The looks that a caller gave to a field stay when the same field is read again.
static void KeepLooks(const std::vector<TField> &before, std::vector<TField> &fields)
{
    for (size_t i = 0; i < fields.size() && i < before.size(); ++i) {
        const TField &old = before[i];
        TField &field = fields[i];
        // Position and name must both agree, so a column that moved within the statement starts
        // with fresh looks.
        if (old.name != field.name)
            continue;
        field.caption = old.caption;
        field.displayFormat = old.displayFormat;
        field.displayWidth = old.displayWidth;
        field.alignment = old.alignment;
        field.visible = old.visible;
        field.readOnly = old.readOnly;
        field.mayLieAhead = old.mayLieAhead;
    }
}

void TQuery::Prepare()
{
    TDatabase::Private &d = *m_database.d;
    d.Read([this, &d] {
        m_database.RequireConnection();
        m_cursor = std::make_unique<Cursor>();
        // What the engine tells of itself stands still within a transaction.
        if (!d.writer && m_sql.contains("MON$", Qt::CaseInsensitive))
            m_cursor->own = d.StartTransaction(TDatabase::Private::Access::Read);
        // Without a transaction of its own the cursor borrows the database's, which EndReading
        // forgets but does not end.
        m_cursor->transaction = m_cursor->own ? m_cursor->own : d.Reader();
        m_cursor->statement = std::make_unique<TStatement>(d.attachment, m_cursor->transaction, m_sql, m_params);
    });
    Cursor &cursor = *m_cursor;
    cursor.columns = cursor.statement->Columns();

    TStatus status;
    Firebird::IMessageMetadata *metadata = cursor.statement->OutMetadata();
    std::vector<TField> fields(cursor.columns.size());
    for (unsigned i = 0; i < fields.size(); ++i) {
        const TColumn &column = cursor.columns[i];
        TField &field = fields[i];
        // The alias is the name that callers use, while table and column say where the value is
        // stored. For "SELECT NAME AS CLIENT" the name is CLIENT and the column NAME; a computed
        // value has no table, so WriteTable passes over it.
        field.name = FromAnsi(metadata->getAlias(&status, i));
        field.type = FieldType(column);
        field.size = field.type == TFieldType::String ? int(column.length) : 0;
        field.required = !column.nullable;
        field.table = FromAnsi(metadata->getRelation(&status, i));
        field.column = FromAnsi(metadata->getField(&status, i));
    }
    KeepLooks(m_fields, fields);
    m_fields = std::move(fields);
}

void TQuery::Open()
{
    if (Active())
        Close();
    // This runs before Prepare reads the statement and its parameters, so a handler may still set
    // them.
    if (BeforeOpen)
        BeforeOpen(*this);
    m_database.d->Read([this] {
        // Whatever fails before the dismissal, in preparing, opening or the first fetch, leaves no
        // result set or own transaction open.
        auto end = qScopeGuard([this] {
            if (m_cursor)
                m_cursor->EndReading();
        });
        Prepare();
        Cursor &cursor = *m_cursor;
        if (!cursor.statement->HasCursor())
            throw EDatabaseError(EDatabaseError::BadStatement, "A instrução não devolve registos.", m_sql);
        TStatus status;
        cursor.message.resize(cursor.statement->OutMetadata()->getMessageLength(&status));
        TStoppableReads::Run(m_database.d->attachment, [&cursor] {
            cursor.results = cursor.statement->OpenCursor(cursor.transaction);
            cursor.ahead = cursor.Fetch();
        });
        end.dismiss();
    });
    // Entered only once the cursor is open, so a failed Open leaves nothing in this list. Detach
    // takes the query out again.
    m_database.d->openQueries.push_back(this);
    m_fetched = 0;
    m_allFetched = false;
    StartBrowsing();
    if (AfterOpen)
        AfterOpen(*this);
}

void TQuery::Close()
{
    if (!Active())
        return;
    // Detach alone keeps the rows that were read; here the cursor goes too, and its blocks with
    // it.
    TDataSet::Close();
    Detach(false);
    m_cursor.reset();
}

bool TQuery::ReadsIn(const Firebird::ITransaction *transaction) const
{
    // EndReading clears the cursor's transaction, so a query that has finished reading no longer
    // counts as reading in it.
    return m_cursor && m_cursor->transaction == transaction;
}

void TQuery::Detach(bool fetchRest) noexcept
{
    if (fetchRest) {
        try {
            // The number is not wanted: asking for it makes the remaining rows be fetched while
            // the transaction still stands.
            RecordCount();
        } catch (const EDatabaseError &) {
            // What was read stays, and who wants more is told.
        }
    }
    // FetchRecords may have detached the query already when the rest was read. Erasing and ending
    // once more then change nothing.
    std::erase(m_database.d->openQueries, this);
    if (m_cursor)
        m_cursor->EndReading();
}

// Keeps up to count further rows. With 3 left and a count of 10 it keeps 3, sets m_allFetched and
// detaches. It must not be called after that, because the result set is gone and the call would
// raise the error of a broken-off list.
void TQuery::FetchRecords(int count)
{
    Cursor &cursor = *m_cursor;
    // A list that broke off must never pass for a whole one.
    if (!cursor.results)
        throw EDatabaseError(EDatabaseError::Other, "A leitura dos registos foi interrompida. Abrir de novo a lista.");
    // At the last row or a failure it ends at once: an open cursor keeps its table from being changed.
    auto end = qScopeGuard([this] { Detach(false); });
    for (; count > 0; --count, ++m_fetched) {
        if (!cursor.Fetch()) {
            m_allFetched = true;
            return;
        }
        cursor.Keep();
    }
    end.dismiss();
}

bool TQuery::FetchedNull(int record, int field) const
{
    // Mirrors the layout that Keep writes: field 10 is bit 2 of byte 1.
    return m_cursor->records[size_t(record)][field / 8] & (1 << (field % 8));
}

QVariant TQuery::FetchedValue(int record, int field) const
{
    const Cursor &cursor = *m_cursor;
    const TColumn &column = cursor.columns[size_t(field)];
    const unsigned char *data = cursor.records[size_t(record)];
    // A null is a null string whatever the column's type, so callers have to ask isNull and not
    // rely on the type.
    if (FetchedNull(record, field))
        return QVariant(QMetaType(QMetaType::QString));
    const unsigned char *slot = data + cursor.NullBytes() + 8 * size_t(field);
    if (Cursor::IsText(column)) {
        quint32 offset;
        quint16 length;
        memcpy(&offset, slot, sizeof offset);
        memcpy(&length, data + offset, sizeof length);
        // The offset counts from the start of the record, not from the slot, and the two bytes
        // skipped are the length.
        return FromAnsi(reinterpret_cast<const char *>(data) + offset + 2, length);
    }
    if (column.type != SQL_BLOB)
        return ReadColumn(column, slot);
    // The record holds only the blob's id. Its content is read anew at each call, in the reader
    // transaction of that moment, so a blob needs the connection even after all rows have been
    // fetched.
    ISC_QUAD id;
    memcpy(&id, slot, sizeof id);
    m_database.RequireConnection();
    TDatabase::Private &d = *m_database.d;
    const QByteArray bytes = ReadBlob(d.attachment, d.Reader(), id);
    return column.subType == 1 ? QVariant(FromAnsi(bytes)) : QVariant(bytes);
}

void TQuery::SetUpdateTable(const QString &table, const QStringList &keyFields)
{
    m_updateTable = table;
    m_keyFields = keyFields;
}

void TQuery::Apply(Change change)
{
    if (m_updateTable.isEmpty())
        throw EDatabaseError(EDatabaseError::NoPermission, "Estes registos não podem ser alterados.");
    // Commit is reached only when WriteTable returns, so a change that RequireOneRow refuses is
    // not committed.
    TTransaction scope(m_database);
    WriteTable(change);
    scope.Commit();
}

// The conditions carry old values: 0 rows mean that the row is gone or differs from what was read,
// and more than 1 that the keys do not single it out.
static void RequireOneRow(qint64 changed)
{
    if (changed != 1)
        throw EDatabaseError(
            EDatabaseError::RecordChanged,
            "O registo foi alterado ou eliminado noutro posto de trabalho.\r\rReler os dados e tentar novamente.");
}

// Builds the statement from the fields that belong to the update table. Where ID is the key and
// NAME goes from A to B, an UPDATE sets NAME = :NAME where ID = :OLD_ID AND NAME = :OLD_NAME.
// Changes by others to columns not edited here therefore do not stand in the way.
void TQuery::WriteTable(Change change)
{
    QVariantMap params;
    QStringList columns;
    QStringList values;
    QStringList conditions;
    const auto isKey = [this](const TField &field) { return m_keyFields.contains(field.name, Qt::CaseInsensitive); };
    const auto addOld = [&](int i) {
        const QString column = m_fields[size_t(i)].column;
        // In SQL nothing equals NULL, so an old null needs its own condition and takes no
        // parameter.
        if (m_old[i].isNull()) {
            conditions << column + " IS NULL";
            return;
        }
        // A changed column stands in both SET and WHERE; the prefix keeps its new and old values
        // apart.
        conditions << column + " = :OLD_" + column;
        params["OLD_" + column] = m_old[i];
    };
    for (int i = 0; i < FieldCount(); ++i) {
        const TField &field = m_fields[size_t(i)];
        if (field.table.compare(m_updateTable, Qt::CaseInsensitive) != 0)
            continue;
        // An INSERT names only the columns that have a value, which leaves the others to the
        // database's defaults.
        const bool changed = change == Change::Insert ? !m_edit[i].isNull() : m_edit[i] != m_old[i];
        // Keys identify the row in UPDATE and DELETE alike. Changed columns join them only in an
        // UPDATE, and blobs not at all unless they are keys.
        if (change != Change::Insert && (isKey(field) || (change == Change::Modify && changed && !field.IsBlob())))
            addOld(i);
        if (change == Change::Delete || !changed)
            continue;
        columns << field.column;
        values << ":" + field.column;
        params[field.column] = m_edit[i];
    }
    if (change == Change::Delete) {
        RequireOneRow(
            m_database.ExecuteCounted("DELETE FROM " + m_updateTable + " WHERE " + conditions.join(" AND "), params));
    } else if (change == Change::Modify) {
        // Nothing of this table was edited, which counts as success without a statement.
        if (columns.isEmpty())
            return;
        QStringList sets;
        for (const QString &column : columns)
            sets << column + " = :" + column;
        RequireOneRow(m_database.ExecuteCounted(
            "UPDATE " + m_updateTable + " SET " + sets.join(", ") + " WHERE " + conditions.join(" AND "), params));
    } else {
        // The row gets back the keys as they were stored, also those that the database assigned
        // itself, so that a later UPDATE or DELETE can find it.
        const auto keys = m_database.Row("INSERT INTO " + m_updateTable + " (" + columns.join(", ") + ") VALUES ("
                                             + values.join(", ") + ") RETURNING " + m_keyFields.join(", "),
                                         params);
        for (qsizetype i = 0; i < m_keyFields.size(); ++i) {
            const int field = FieldIndex(m_keyFields[i]);
            // The answers come in the order of m_keyFields. A key that the SELECT does not include
            // has no place in the row and is passed over.
            if (field >= 0)
                m_edit[field] = keys->at(i);
        }
    }
}
