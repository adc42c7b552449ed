#pragma once

#include "sales/form/doclinemodel.h"
#include "sales/form/saleaccess.h"

// The lines of a sale as its grid shows them.
class TSaleLineModel : public TDocLineModel
{
    Q_OBJECT

public:
    TSaleLineModel(TSale &sale, TLineAsk &ask, QWidget *form);

    QList<TLineColumn> Columns() const;

    Qt::ItemFlags flags(const QModelIndex &cell) const override;
    bool setData(const QModelIndex &cell, const QVariant &value, int role = Qt::EditRole) override;
    bool DeleteRow(int row) override;
    QString WhyLocked(const QModelIndex &cell) const override;
    bool HasButton(const QModelIndex &cell) const override { return Tool(cell) != TCellTool::None; }

    // The sale as it would be if the editing ended here, with what is being typed into the cell.
    TSale SaleAsEdited(const QModelIndex &cell, const std::optional<QVariant> &typed) const;

    TCellTool Tool(const QModelIndex &cell) const;
    // Called when the cursor comes to the row, so that painting its buttons needs no reading.
    void ReadArticleOf(int row);

protected:
    QString Text(const TDocLine &line, int column) const override;
    TVerdict PutLine(int row, const TDocLine &line, TTypedPrice typed) override;
    bool TakesNewLines() const override { return SaleAccess(m_sale).lines; }
    TDocLine NewLine() const override { return NewSaleLine(m_sale); }

private:
    TSale &m_sale;
    TLineAsk &m_ask;
    QHash<int, TArticleTraits> m_articles;
};
