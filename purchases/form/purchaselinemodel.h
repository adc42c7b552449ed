#pragma once

#include "purchases/purchaselines.h"
#include "sales/form/doclinemodel.h"

namespace PurchaseColumn {
enum : int {
    Reference,
    Description,
    Price1,
    Price2,
    Quantity,
    Consigned,
    Stock,
    Unit,
    Discount,
    VAT,
    Withholding,
    SubTotal1,
    SubTotal2
};
}  // namespace PurchaseColumn

// The goods of a purchase as a grid shows them.
class TPurchaseLineModel : public TDocLineModel
{
    Q_OBJECT

public:
    // Without somebody to ask, the lines are only looked at.
    TPurchaseLineModel(TPurchase &purchase, TVATAsk *ask, QWidget *form);

    QList<TLineColumn> Columns() const;
    // After lines were added, so that painting them needs no reading.
    void ReadArticles();
    bool HasSerialNumbers(int article) const { return m_articles.value(article).serialNumbers; }
    bool HasBatches(int article) const { return m_articles.value(article).batches; }

    QVariant headerData(int column, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &cell) const override;
    bool setData(const QModelIndex &cell, const QVariant &value, int role = Qt::EditRole) override;
    bool DeleteRow(int row) override;
    bool HasButton(const QModelIndex &cell) const override;

protected:
    QString Text(const TDocLine &line, int column) const override;
    TVerdict PutLine(int row, const TDocLine &line, TTypedPrice typed) override;
    bool TakesNewLines() const override { return m_ask && !m_purchase.imported; }
    TDocLine NewLine() const override { return NewPurchaseLine(m_purchase); }

private:
    struct TArticleFacts
    {
        long double stock = 0;
        bool serialNumbers = false;
        bool batches = false;
    };

    TPurchase &m_purchase;
    TVATAsk *m_ask;
    QHash<int, TArticleFacts> m_articles;
};
