#pragma once

#include "sales/form/salepanel.h"

#include <QMenu>

class TSaleLineEntry;
struct TMoney;

// The context menu of a sale's lines. What it offers depends on the column under the cursor.
class TSaleLineMenu : public TSalePanel
{
    Q_OBJECT

public:
    TSaleLineMenu(TSale &sale, TSaleLineEntry &entry, TForm *form);

    // Composes the menu for the grid's current cell.
    void PopupMenu1Popup();

    QMenu *PopupMenu1 = Make<QMenu>("PopupMenu1");
    // They show once they have items.
    QMenu *Duplicar1 = Make<QMenu>("Duplicar1", "Duplicar");
    QMenu *Importar1 = Make<QMenu>("Importar1", "Importar");

private:
    QAction *AddItem(const QString &caption, const std::function<void()> &work);
    void AddRepeatedDiscounts(const QModelIndex &cell);
    void AddColumnTools(const QModelIndex &cell);
    void AddAmount(const QString &caption, const TMoney &amount);
    void Descriesparafacturao1Click();

    TSaleLineEntry &m_entry;
};
