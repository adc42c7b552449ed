#pragma once

#include "printing/preview/grlimpres.h"
#include "printing/preview/previewpages.h"
#include "tests/support/picture.h"

// Answers the preview: keeps its first page, a line for each height with "|" between the texts, and closes it.
inline std::function<void(QWidget *)> KeepsPage(QStringList &lines, const QString &picture = {})
{
    return [&lines, picture](QWidget *window) {
        std::map<int, std::map<double, QString>> texts;
        for (const TReportLine &line : GrlImpres->Paginas->Pages()->Lines(0)) {
            if (line.content != TReportLine::System)
                texts[qRound(line.box.top())][line.box.left()] = line.text;
        }
        lines.clear();
        for (const auto &[top, line] : texts) {
            QStringList cells;
            for (const auto &[left, text] : line)
                cells << text;
            lines << cells.join('|');
        }
        if (!picture.isEmpty())
            SavePicture(window, picture);
        window->close();
    };
}
