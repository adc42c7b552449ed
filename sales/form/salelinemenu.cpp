/*
 * Composes the context menu of the lines grid from the current cell, anew at each opening, so the
 * items keep the cell and the figures they were made for. What they change in a line goes through
 * the grid and its model, while the repeated discounts are written straight into the sale. The
 * submenus for duplicating and importing are only hung in here, with whatever items they have by
 * then.
 */
#include "sales/form/salelinemenu.h"

#include "frame/company/company.h"
#include "masterdata/tables/referencetables.h"
#include "platform/forms/menuletters.h"
#include "platform/text/mask.h"
#include "sales/form/salelineentry.h"

using namespace SaleColumn;

TSaleLineMenu::TSaleLineMenu(TSale &sale, TSaleLineEntry &entry, TForm *form) : TSalePanel(sale, form), m_entry(entry)
{
    TLineGrid *grid = entry.DBGridDump;
    grid->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(grid, &QWidget::customContextMenuRequested, this, [this, grid](const QPoint &position) {
        if (grid->IsReadOnly())
            return;
        PopupMenu1Popup();
        PopupMenu1->popup(grid->viewport()->mapToGlobal(position));
    });
    GoByLetters(Duplicar1);
}

QAction *TSaleLineMenu::AddItem(const QString &caption, const std::function<void()> &work)
{
    QAction *item = PopupMenu1->addAction(caption);
    On(item, &QAction::triggered, work);
    return item;
}

void TSaleLineMenu::PopupMenu1Popup()
{
    const QModelIndex cell = m_entry.DBGridDump->currentIndex();
    TSaleLineModel *lines = m_entry.QueryDocDump;
    // Deletes the items of the last opening with their connections. The submenus own the actions
    // that stand for them, so they survive and can be added again.
    PopupMenu1->clear();
    // A sale that takes its lines by import gets no discounts, amounts or articles from here, only
    // deletion, the submenus and the descriptions.
    if (!TakesLinesByImport(m_sale)) {
        AddRepeatedDiscounts(cell);
        PopupMenu1->addSeparator();
        AddColumnTools(cell);
        AddItem("Acrescentar artigo\tF3", [this] { m_entry.SearchArticle(); });
    }
    AddItem("Apagar linha\tCtrl+Del", [this] {
        m_entry.DBGridDump->DeleteLine();
    })->setEnabled(lines->HasLine(cell.row()) && IsLineDeletable(m_sale, cell.row()));
    PopupMenu1->addSeparator();
    for (QMenu *sources : {Duplicar1, Importar1}) {
        if (!sources->isEmpty() && SaleAccess(m_sale).import)
            PopupMenu1->addMenu(sources);
    }
    PopupMenu1->addSeparator();
    AddItem("Descrições para faturação", [this] { Descriesparafacturao1Click(); });
}

void TSaleLineMenu::AddRepeatedDiscounts(const QModelIndex &cell)
{
    const TDocLine &line = m_entry.QueryDocDump->Line(cell.row());
    for (size_t i = 0; i < m_sale.discounts.size(); ++i) {
        // On the blank row the line above it is meant, whose discounts the sale remembers.
        const long double percent = line.IsBlank() ? m_sale.discounts[i].percent : line.discounts[i];
        // The tick is turned at the click, and the percentage is stored either way: from {false,
        // 0} on a line with 5% it goes to {true, 5}, and the next time there to {false, 5}.
        QAction *item = AddItem("Repetir Desc." + QString::number(i + 1),
                                [this, i, percent] { m_sale.discounts[i] = {!m_sale.discounts[i].repeated, percent}; });
        item->setCheckable(true);
        // Emits toggled, not triggered, so ticking the item here does not run its work.
        item->setChecked(m_sale.discounts[i].repeated);
    }
}

void TSaleLineMenu::AddColumnTools(const QModelIndex &cell)
{
    const TDocLine line = m_entry.QueryDocDump->Line(cell.row());
    const int column = cell.column();
    // Price 10, quantity 3 and a discount factor of 0.9 give 30 gross and 27 net, so a discount
    // column shows 3.
    const TMoney gross = line.price * line.quantity;
    const TMoney net = gross * DiscountFactor(line);
    if (column >= Discount1 && column <= Discount3)
        AddAmount("Desc - ", gross - net);
    if (m_sale.doc.lines.pricing.includesVAT)
        return;
    if (column == VAT)
        AddAmount("IVA - ", net * line.vat.rate / 100);
    if (column == Withholding)
        AddAmount("RET - ", net * line.withholding / 100);
    if (column != Price1 && column != Price2)
        return;
    // At a factor of 1.23 a price of 123 becomes 100. Both currencies are divided, and the column
    // decides which one goes into the cell.
    const TMoney price = line.price / line.vat.Factor();
    AddItem("Retirar o IVA", [this, cell, price] {
        m_entry.QueryDocDump->setData(cell, double(cell.column() == Price1 ? price.first : price.second));
        m_entry.DBGridDump->Submit();
    })->setEnabled(line.Counts() && IsCellEditable(m_sale, line, column));
}

void TSaleLineMenu::AddAmount(const QString &caption, const TMoney &amount)
{
    PopupMenu1->addAction(caption + FormatMask(Company().mask1, amount.first));
    if (Company().twoCurrencies)
        PopupMenu1->addAction(caption + FormatMask(Company().mask2, amount.second));
    PopupMenu1->addSeparator();
}

void TSaleLineMenu::Descriesparafacturao1Click()
{
    TLineGrid *grid = m_entry.DBGridDump;
    // Zero stands both for a new line that could not be reached and for nothing picked.
    const int chosen = grid->GoToNewLine() ? PickReference("DOC_DESCRICOES") : 0;
    if (chosen == 0)
        return;
    const QVariant text = ReadValue("SELECT DD_DESCRICAO FROM DOC_DESCRICOES WHERE DD_ID = :ID", {{"ID", chosen}});
    m_entry.QueryDocDump->SetLine(grid->currentIndex().row(), {.description = text.toString()});
    grid->GoToNewLine();
}
