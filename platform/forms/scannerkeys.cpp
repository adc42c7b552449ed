#include "platform/forms/scannerkeys.h"

#include "platform/forms/keys.h"

#include <utility>

static bool OnlyShifts(const QKeyEvent *event)
{
    return event->key() == Qt::Key_Shift || event->key() == Qt::Key_AltGr || event->key() == Qt::Key_CapsLock;
}

void TScannerKeys::Take(const QKeyEvent *event)
{
    const quint32 key = event->nativeScanCode();
    const quint64 time = event->timestamp();
    if (event->type() == QEvent::KeyRelease) {
        if (key == m_key)
            m_isDown = false;
        return;
    }
    if (OnlyShifts(event))
        return;
    // Keys that another program makes up may have no time.
    const bool follows = time != 0 && !m_isDown && !m_moved && time - m_pressedAt <= quint64(LongestHitch);
    m_moved = event->key() >= Qt::Key_Home && event->key() <= Qt::Key_PageDown;
    if (!follows)
        m_text.clear();
    m_hitches = m_text.isEmpty() ? 0 : m_hitches + (time - m_pressedAt > quint64(LongestPause));
    m_pressedAt = time;
    m_key = key;
    m_isDown = true;
    m_code.clear();
    if (!IsEnter(event) && event->key() != Qt::Key_Tab)
        m_text += event->text();
    else if (const QString text = std::exchange(m_text, {}); text.size() > 1 && HasPace(text))
        m_code = text;  // a single digit and its Enter may follow each other by chance
}
