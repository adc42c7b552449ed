#pragma once

#include "platform/database/dataset.h"

// Rows that live in memory only, with the same face as a query.
class TMemoryDataSet : public TDataSet
{
    Q_OBJECT

public:
    explicit TMemoryDataSet(const std::vector<TField> &fields, QObject *parent = nullptr);

    void Open() override;
    void AppendRow(const QVariantList &values);
    void SortBy(const QString &field, Qt::SortOrder order = Qt::AscendingOrder);

protected:
    void FetchRecords(int) override {}
    QVariant FetchedValue(int, int) const override { return {}; }
};
