#pragma once

#include "platform/forms/grid.h"
#include "receivables/account/accounttables.h"

// Shows a table of texts, in columns as wide as these need.
class TTextGrid : public TGrid
{
    Q_OBJECT

public:
    explicit TTextGrid(QWidget *parent = nullptr);

    // With the cursor in that row, or in the nearest that there is. It always signals RowChanged.
    void Show(TTextTable table, int row = 0);
    // -1 without rows.
    int Row() const { return currentIndex().row(); }

Q_SIGNALS:
    void RowChanged();

protected:
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;

private:
    class TModel;

    void FitColumns();

    TModel *m_model;
};
