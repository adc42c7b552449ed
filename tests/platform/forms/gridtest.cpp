/*
 * Shows a grid of one row and asks its delegate for a tooltip over each cell: a text that its
 * column cuts off gets one with the whole text, a text that fits gets none.
 */
#include "platform/forms/grid.h"

#include <gtest/gtest.h>

#include <QHelpEvent>
#include <QStandardItemModel>
#include <QToolTip>

TEST(Grid, ACutNameShowsWholeUnderTheMouse)
{
    const QString name = "Oficina D'Avó & Filhos n.º 12";
    QStandardItemModel rows;
    rows.appendRow({new QStandardItem(name), new QStandardItem("12")});
    TGrid grid;
    grid.setModel(&rows);
    grid.resize(400, 200);
    grid.show();
    // Hands the delegate a tooltip event made by hand, so no mouse is needed, and returns whether
    // it took it.
    const auto hasTip = [&grid](int column) {
        const QModelIndex cell = grid.model()->index(0, column);
        QStyleOptionViewItem option;
        option.initFrom(&grid);
        option.rect = grid.visualRect(cell);
        QHelpEvent event(QEvent::ToolTip, option.rect.center(), grid.viewport()->mapToGlobal(option.rect.center()));
        return grid.itemDelegate()->helpEvent(&event, &grid, option, cell);
    };
    grid.setColumnWidth(0, 80);
    EXPECT_TRUE(hasTip(0));
    // The tip is rich text, so the & of the name appears there as &amp;amp;.
    EXPECT_TRUE(QToolTip::text().contains(name.toHtmlEscaped())) << QToolTip::text().toStdString();
    EXPECT_FALSE(hasTip(1));
    // WidthFor must leave enough room for the whole name, or the tip would still come.
    grid.setColumnWidth(0, grid.WidthFor(name));
    EXPECT_FALSE(hasTip(0));
}
