#pragma once

#include <QKeyEvent>

#include <memory>

class TPreviewPages;

// The keys + and - change the size at once. Where more follows at a scanner's pace, they belong to a code, and it is
// handed down whole. Comes before HandScansDown, which takes every character for the beginning of a code.
class TZoomKeys : public QObject
{
public:
    explicit TZoomKeys(TPreviewPages *pages);

    bool eventFilter(QObject *pages, QEvent *event) override;

private:
    TPreviewPages *m_pages;
    std::unique_ptr<QKeyEvent> m_zoomed;  // the last key that did so, while a code may still follow
    quint64 m_typedAt = 0;
    bool m_inCode = false;
};
