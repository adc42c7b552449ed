/*
 * Compares the glyph names written in the sources with the SVG files there are, and checks that a
 * glyph is drawn in the colour asked for.
 */
#include "frame/forms/glyphs.h"
#include "tests/support/paths.h"

#include <gtest/gtest.h>

#include <QDirIterator>
#include <QFile>
#include <QImage>

// A name that no file has would leave a button bare.
TEST(Glyphs, EveryNameInTheProgramHasAPicture)
{
    const QStringList names = QDir(SourcePath("frame/glyphs")).entryList({"*.svg"});
    // A wrong folder would give an empty list; this stops the test before every use is reported as
    // missing.
    ASSERT_GT(names.size(), 100);
    // For LoadResGlyph other arguments may come before the name, but no quote, line end or
    // semicolon, so the match stays within one statement.
    const QRegularExpression use("(?:LoadResGlyph\\([^\"\\n;]*|ResGlyph\\(|GlyphPixmap\\()\"([^\"]+)\"");
    int uses = 0;
    for (const QString &folder : QDir(SourcePath("")).entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        if (folder == "build" || folder == "tests")
            continue;
        for (QDirIterator sources(SourcePath(folder), {"*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
             sources.hasNext();) {
            QFile file(sources.next());
            ASSERT_TRUE(file.open(QIODevice::ReadOnly));
            for (const QRegularExpressionMatch &match : use.globalMatch(QString::fromUtf8(file.readAll()))) {
                ++uses;
                EXPECT_TRUE(names.contains(match.captured(1) + ".svg"))
                    << qPrintable(file.fileName() + ": " + match.captured(1));
            }
        }
    }
    // Without a single match the checks above would never have run.
    EXPECT_GT(uses, 0);
}

TEST(Glyphs, TakeTheColourAskedFor)
{
    const QImage picture = ResGlyph("ok", Qt::red).pixmap(96, 96).toImage();
    int red = 0;
    for (int y = 0; y < picture.height(); ++y) {
        // Adds one for each pixel of exactly this red; blended edge pixels do not count.
        for (int x = 0; x < picture.width(); ++x)
            red += picture.pixelColor(x, y) == QColor(Qt::red);
    }
    EXPECT_GT(red, 100);
    EXPECT_FALSE(ProgramIcon().pixmap(64, 64).isNull());
}
