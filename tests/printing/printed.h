#pragma once

#include "frame/start/session.h"
#include "printing/defaults/defaulttemplates.h"
#include "printing/render/grlcfgdocrep.h"
#include "printing/template/templatestore.h"

#include <gtest/gtest.h>

#include <QProcess>

// Reads what was printed with the tools that a client's computer would use.

inline QString OutputOf(const QString &program, const QStringList &arguments)
{
    QProcess tool;
    tool.start(program, arguments);
    EXPECT_TRUE(tool.waitForFinished(120'000)) << program.toStdString();
    return QString::fromUtf8(tool.readAllStandardOutput());
}

// Page by page, in the order in which it was written, with single blanks between all words.
inline QStringList PdfTexts(const QString &file)
{
    QStringList pages = OutputOf("pdftotext", {"-raw", file, "-"}).split('\f');
    pages.removeLast();
    for (QString &page : pages)
        page = page.simplified();
    return pages;
}

// That with which the company prints a type of sales document.
inline TTemplate SalesTemplateOf(int type)
{
    EnsureTemplates(TTemplateKind::Document, TemplateGroup::Sales, type);
    for (const TTemplate &listed : ListTemplates(CurrentCompanyId(), TTemplateKind::Document, TemplateGroup::Sales)) {
        if (listed.subType == type && listed.state == TTemplate::Active)
            return LoadTemplate(listed.id).value();
    }
    throw std::logic_error("This type has no template.");
}

inline QString CodeIn(const QString &pictureFile)
{
    return OutputOf("zbarimg", {"--quiet", "--raw", "--oneshot", "--nodbus", pictureFile}).trimmed();
}

inline QString PictureOfPage(const QString &file, int page, int dpi = 150)
{
    const QString number = QString::number(page);
    OutputOf("pdftoppm", {"-r", QString::number(dpi), "-f", number, "-l", number, "-singlefile", "-png", file, file});
    return file + ".png";
}

inline QString CodeOnPage(const QString &file, int page, int dpi = 150)
{
    return CodeIn(PictureOfPage(file, page, dpi));
}

// What is white at the end of the sheet, in millimetres.
inline double FreeFoot(const QString &file, int page = 1)
{
    constexpr int Dpi = 100;
    const QImage picture = QImage(PictureOfPage(file, page, Dpi)).convertToFormat(QImage::Format_Grayscale8);
    int free = 0;
    while (free < picture.height()
           && std::all_of(
               picture.constScanLine(picture.height() - 1 - free),
               picture.constScanLine(picture.height() - 1 - free) + picture.width(),
               [](uchar dot) { return dot == 0xff; }))
        ++free;
    return free * 25.4 / Dpi;
}

// The first picture in ESC/POS bytes.
inline QImage EscPosPicture(const QByteArray &bytes)
{
    const qsizetype start = bytes.indexOf(QByteArray("\x1dv0\0", 4));
    if (start < 0)
        return {};
    const auto *data = reinterpret_cast<const uchar *>(bytes.constData()) + start + 4;
    const int rowBytes = data[0] | data[1] << 8;
    QImage picture(data + 4, rowBytes * 8, data[2] | data[3] << 8, rowBytes, QImage::Format_Mono);
    picture.setColorTable({0xffffffff, 0xff000000});
    return picture.convertToFormat(QImage::Format_RGB32);
}

// Answers fields from a table: those of the lines by their row, in turn. Pictures are asked of "picture".
struct TFieldValues
{
    QHash<int, QStringList> texts = {};
    int rows = 1;
    std::function<QImage(int fieldId)> picture = {};
    int row = 0;

    void operator()(const TTemplateCall &call, QVariant &value, QImage &image)
    {
        if (call.pass == TTemplatePass::Start) {
            value = rows;
            row = 0;
        } else if (call.pass == TTemplatePass::NextRow) {
            row = value.toInt() - 1;
        } else if (call.pass == TTemplatePass::Value) {
            if (const QStringList turns = texts.value(call.fieldId); !turns.isEmpty())
                value = turns[row % turns.size()];
            else if (picture)
                image = picture(call.fieldId);
        }
    }
};
