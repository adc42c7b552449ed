/*
 * Zooms on + or - at once and holds the key back, keeping a copy. If another character follows
 * fast enough, the key belonged to a code, and the copy is sent on ahead of that character. Within
 * a code, + and - pass like other characters.
 */
#include "printing/preview/zoomkeys.h"

#include "platform/forms/keys.h"
#include "platform/forms/scannerkeys.h"
#include "printing/preview/previewpages.h"

#include <QCoreApplication>

#include <utility>

TZoomKeys::TZoomKeys(TPreviewPages *pages) : QObject(pages), m_pages(pages)
{
    pages->installEventFilter(this);
}

bool TZoomKeys::eventFilter(QObject *, QEvent *event)
{
    if (event->type() != QEvent::KeyPress)
        return false;
    const auto *key = static_cast<QKeyEvent *>(event);
    if (IsEnter(key)) {
        m_inCode = false;
        m_zoomed.reset();
    }
    if (!TypesText(key))
        return false;
    const quint64 pause = key->timestamp() - std::exchange(m_typedAt, key->timestamp());
    if (m_inCode && pause <= quint64(TScannerKeys::LongestRest))
        return false;
    if (key->key() == Qt::Key_Plus || key->key() == Qt::Key_Minus) {
        m_inCode = false;
        m_zoomed.reset(key->clone());
        m_pages->StepZoom(key->key() == Qt::Key_Plus ? 1 : -1);
        return true;
    }
    const std::unique_ptr<QKeyEvent> zoomed = std::move(m_zoomed);
    const bool goesOn = zoomed && key->timestamp() != 0 && pause <= quint64(TScannerKeys::LongestHitch);
    // A blank alone turns the page.
    m_inCode = goesOn || key->key() != Qt::Key_Space;
    if (goesOn) {
        // The copy comes through this filter again. With m_inCode set and its own time in
        // m_typedAt, the pause is 0 and it passes without zooming.
        m_typedAt = zoomed->timestamp();
        QCoreApplication::sendEvent(m_pages, zoomed.get());
        m_typedAt = key->timestamp();
    }
    return false;
}
