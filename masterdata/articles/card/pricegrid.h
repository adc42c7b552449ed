#pragma once

#include "masterdata/articles/articleprices.h"
#include "screens/linegrid.h"

// The prices of an article, a line for each price list. Typing one currency sets the other. Behind a price that the
// save will compute anew stands what it becomes.
class TPriceGrid : public TLineGrid
{
    Q_OBJECT

public:
    enum Column { Name, Price1, Price2 };

    explicit TPriceGrid(QWidget *parent = nullptr);

    // As they are stored or were typed.
    const QList<TArticlePrice> &Prices() const;
    void SetPrices(const QList<TArticlePrice> &prices);
    void SetComputed(const QList<TArticlePrice> &prices);

    QSize sizeHint() const override;

Q_SIGNALS:
    // Enter was pressed in the last line.
    void Finished();

private:
    class TPrices;

    bool MoveOn(const QModelIndex &cell);
    void Calculate(const QModelIndex &cell);

    TPrices *m_prices;
};
