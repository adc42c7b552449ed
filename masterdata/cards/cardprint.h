#pragma once

#include <QImage>
#include <QList>
#include <QString>

// A card on paper: titled sections of lines, each line a few captioned values side by side.

struct TPrintedValue
{
    QString caption;
    QString text;
    int share = 1;  // of the width of its line
    Qt::Alignment alignment = Qt::AlignLeft;
    QImage picture = {};  // instead of a text
};

struct TPrintedSection
{
    QString title;  // may be empty
    QList<QList<TPrintedValue>> lines;
};

// Shows the card in the preview. True when the user exported it from there.
bool PreviewCard(const QString &title, const QList<TPrintedSection> &sections);
