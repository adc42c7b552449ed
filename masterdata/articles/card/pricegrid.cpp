/*
 * Shows the prices of an article and lets them be typed or worked out in a calculator. The model
 * holds two lists: the prices as stored or typed, which Prices returns, and those that a save will
 * compute, which are laid over them for display and lock their cells. Both ways of editing end in
 * setData, which recalculates the line from the changed currency.
 */
#include "masterdata/articles/card/pricegrid.h"

#include "frame/company/company.h"
#include "frame/dialogs/grlcalcdlg.h"
#include "masterdata/articles/card/fixedlines.h"
#include "platform/text/mask.h"

// A price may be typed with more decimals than are shown.
static const char *const TypedMask = "0.######";

class TPriceGrid::TPrices : public TFixedLines<TArticlePrice>
{
public:
    explicit TPrices(TPriceGrid *grid)
        : TFixedLines({"Descrição", Company().currency1, Company().currency2}, grid), m_grid(grid)
    {
    }

    QVariant data(const QModelIndex &cell, int role) const override
    {
        if (role != Qt::DisplayRole && role != Qt::EditRole)
            return {};
        if (cell.column() == Name)
            return Lines()[cell.row()].name;
        const TArticlePrice *computed = Computed(cell);
        const TArticlePrice &line = computed ? *computed : Lines()[cell.row()];
        // Chooses the currency once, so that the same member can be read from both the present and
        // the computed line.
        const auto member = cell.column() == Price1 ? &TArticlePrice::price1 : &TArticlePrice::price2;
        if (role == Qt::EditRole)
            return line.*member;
        const QString &mask = cell.column() == Price1 ? Company().maskPr : Company().mask2;
        // Compared as formatted text, so the arrow appears when a difference can be seen: with two
        // decimals, 10 and 12.5 show both values, while 10.001 and 10.004 show one.
        const QString charged = FormatMask(mask, Lines()[cell.row()].*member), saved = FormatMask(mask, line.*member);
        return charged == saved ? charged : charged + " → " + saved;
    }

    bool setData(const QModelIndex &cell, const QVariant &value, int) override
    {
        TArticlePrice line = Lines()[cell.row()];
        if (cell.column() == Price1)
            line.SetPrice1(value.toDouble(), Company().exchangeRate);
        else
            line.SetPrice2(value.toDouble(), Company().exchangeRate);
        ChangeLine(cell.row(), line);
        return true;
    }

    Qt::ItemFlags flags(const QModelIndex &cell) const override
    {
        // A computed price is not editable, since the save would replace what was typed.
        return TLineModel::flags(cell).setFlag(Qt::ItemIsEditable, cell.column() > Name && !Computed(cell));
    }

    bool HasButton(const QModelIndex &cell) const override
    {
        return flags(cell) & Qt::ItemIsEditable && !m_grid->IsReadOnly();
    }

    void SetComputed(const QList<TArticlePrice> &prices)
    {
        m_computed = prices;
        // Covers all lines, because prices that lost their computed value change as well as those
        // that gained one.
        Q_EMIT dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
    }

private:
    // Null where the save leaves the price as it is.
    const TArticlePrice *Computed(const QModelIndex &cell) const
    {
        // Matched by price list and not by row, so the computed list may be shorter or in another
        // order. The pointer holds until SetComputed replaces the list.
        const auto found = std::ranges::find(m_computed, Lines()[cell.row()].priceList, &TArticlePrice::priceList);
        return found == m_computed.end() ? nullptr : &*found;
    }

    QList<TArticlePrice> m_computed;
    TPriceGrid *m_grid;
};

TPriceGrid::TPriceGrid(QWidget *parent) : TLineGrid(parent), m_prices(new TPrices(this))
{
    SetLines(m_prices);
    SetColumns({{.name = "PRECO_DESCRICAO", .stretch = true},
                {.name = "PRECO_MOEDA1", .width = Company().twoCurrencies ? 9 : 15, .mask = TypedMask},
                {.name = "PRECO_MOEDA2", .width = 9, .mask = TypedMask, .hidden = !Company().twoCurrencies}});
    SetEmptyText("Não existe preçário definido.");
    onEnter = [this](const QModelIndex &cell) { return MoveOn(cell); };
    connect(this, &TLineGrid::ButtonClicked, this, &TPriceGrid::Calculate);
}

QSize TPriceGrid::sizeHint() const
{
    return {280, 120};
}

const QList<TArticlePrice> &TPriceGrid::Prices() const
{
    return m_prices->Lines();
}

void TPriceGrid::SetPrices(const QList<TArticlePrice> &prices)
{
    m_prices->SetLines(prices);
    setCurrentIndex(m_prices->index(0, Price1));
}

void TPriceGrid::SetComputed(const QList<TArticlePrice> &prices)
{
    m_prices->SetComputed(prices);
}

// From the name Enter goes to the first price, from a price down the same column. With 2 lines,
// Enter on a price in the second emits Finished instead.
bool TPriceGrid::MoveOn(const QModelIndex &cell)
{
    if (cell.column() == Name)
        GoTo(cell.row(), Price1);
    else if (cell.row() + 1 < m_prices->rowCount())
        GoTo(cell.row() + 1, cell.column());
    else
        Q_EMIT Finished();
    return true;
}

void TPriceGrid::Calculate(const QModelIndex &cell)
{
    const double before = cell.data(Qt::EditRole).toDouble();
    const auto result = double(ExecCalculator(before));
    // Stops here so that an unchanged price neither recomputes the other currency nor marks the
    // form as modified.
    if (result == before)
        return;
    m_prices->setData(cell, result, Qt::EditRole);
    if (auto *form = qobject_cast<TForm *>(window()))
        form->MarkModified();
}
