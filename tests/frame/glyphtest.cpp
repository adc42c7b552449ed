/*
 * Checks that glyph names written in the program's sources exist in the glyph list, and that a
 * glyph is drawn in the colour asked for.
 */
#include "frame/glyphs.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QImage>

// A name that no file has would leave a button bare.
TEST(Glyphs, EveryNameInTheProgramHasAPicture)
{
    const QStringList names = GlyphNames();
    ASSERT_GT(names.size(), 100);
    // Group 1 is the quoted name. LoadResGlyph may have other arguments before it on the same
    // line; the other two calls need the quote straight after the bracket. A name passed in a
    // variable is not checked.
    const QRegularExpression use("(?:LoadResGlyph\\([^\"\\n;]*|ResGlyph\\(|GlyphPixmap\\()\"([^\"]+)\"");
    for (const char *folder : {"frame", "printing", "screens", "mainwindow", "certification", "masterdata", "sales"}) {
        const QDir sources(QString(SOURCE_DIR) + "/" + folder);
        // Lists the folder itself, not its subfolders.
        for (const QString &name : sources.entryList({"*.cpp"})) {
            QFile file(sources.filePath(name));
            ASSERT_TRUE(file.open(QIODevice::ReadOnly));
            auto match = use.globalMatch(QString::fromUtf8(file.readAll()));
            while (match.hasNext()) {
                const QString glyph = match.next().captured(1);
                EXPECT_TRUE(names.contains(glyph)) << name.toStdString() << ": " << glyph.toStdString();
            }
        }
    }
}

TEST(Glyphs, TakeTheColourAskedFor)
{
    const QImage picture = ResGlyph("ok", Qt::red).pixmap(96, 96).toImage();
    int red = 0;
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x)
            red += picture.pixelColor(x, y) == QColor(Qt::red);
    }
    EXPECT_GT(red, 100);
    EXPECT_FALSE(ProgramIcon().pixmap(64, 64).isNull());
}
