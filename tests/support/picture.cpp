/*
 * Shows the widget if it is hidden, lets waiting events settle its layout, checks that a window
 * fits a small screen, and renders it to a PNG file in the build folder.
 */
#include "tests/support/picture.h"

#include "tests/support/paths.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QImage>
#include <QWidget>

void SavePicture(QWidget *widget, const QString &name, double scale)
{
    if (!widget->isVisible())
        widget->show();
    QCoreApplication::processEvents();
    if (widget->isWindow()) {
        // What a small screen leaves beside the window's title and the desktop's bar.
        EXPECT_LE(widget->minimumSizeHint().width(), 800) << name.toStdString() << " is too wide for a small screen";
        EXPECT_LE(widget->minimumSizeHint().height(), 560) << name.toStdString() << " is too high for a small screen";
    }
    // The ratio lets the widget draw in its own units on a larger image: 400 by 300 at a scale of
    // 2 fills 800 by 600 pixels.
    QImage picture(widget->size() * scale, QImage::Format_ARGB32_Premultiplied);
    picture.setDevicePixelRatio(scale);
    picture.fill(Qt::transparent);
    widget->render(&picture);
    QDir().mkpath(BuildPath("pictures"));
    EXPECT_TRUE(picture.save(BuildPath("pictures") + "/" + name + ".png"));
}
