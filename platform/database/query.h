#pragma once

#include "platform/database/database.h"
#include "platform/database/dataset.h"

// The rows of a SELECT, fetched as they are needed and kept compactly. With SetUpdateTable they can be edited.
class TQuery : public TDataSet
{
    Q_OBJECT

public:
    explicit TQuery(QObject *parent = nullptr) : TQuery(TDatabase::Main(), parent) {}
    explicit TQuery(TDatabase &database, QObject *parent = nullptr);
    ~TQuery() override;

    const QString &SQL() const { return m_sql; }
    void SetSQL(const QString &sql, const QVariantMap &params = {});

    void Open() override;
    void Open(const QString &sql, const QVariantMap &params = {});
    void Close() override;
    // Reads the fields without running the statement.
    void Prepare();

    // Rows are written to this table: only changed columns, found by the key and by the changed columns' old values,
    // so that nobody's change is lost. Exactly one row, or EDatabaseError::RecordChanged. After an insert the key that
    // the database gave stands in the row.
    void SetUpdateTable(const QString &table, const QStringList &keyFields);

protected:
    void FetchRecords(int count) override;
    QVariant FetchedValue(int record, int field) const override;
    bool FetchedNull(int record, int field) const override;
    void Apply(Change change) override;

private:
    friend class TDatabase;
    friend class TTransaction;
    struct Cursor;

    bool ReadsIn(const Firebird::ITransaction *transaction) const;
    void Detach(bool fetchRest) noexcept;
    void WriteTable(Change change);

    TDatabase &m_database;
    QString m_sql;
    QVariantMap m_params;
    QString m_updateTable;
    QStringList m_keyFields;
    std::unique_ptr<Cursor> m_cursor;
};
