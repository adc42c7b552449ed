#include "platform/forms/grid.h"

#include <gtest/gtest.h>

#include <QHelpEvent>
#include <QStandardItemModel>
#include <QTest>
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
    const auto tip = [&grid](int column) {
        const QPoint place = grid.visualRect(grid.model()->index(0, column)).center();
        QHelpEvent event(QEvent::ToolTip, place, grid.viewport()->mapToGlobal(place));
        return QCoreApplication::sendEvent(grid.viewport(), &event) ? QToolTip::text() : QString();
    };
    grid.setColumnWidth(0, 80);
    EXPECT_TRUE(tip(0).contains(name.toHtmlEscaped())) << tip(0).toStdString();
    EXPECT_EQ(tip(1), "");
    grid.setColumnWidth(0, grid.WidthFor(name));
    EXPECT_EQ(tip(0), "");
}
