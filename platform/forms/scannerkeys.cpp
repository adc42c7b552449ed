/*
 * Compares each key press with the press and release before it: keys that follow each other gather
 * into a text, which an Enter or Tab at a scanner's pace turns into the code.
 */
#include "platform/forms/scannerkeys.h"

#include "platform/forms/keys.h"

void TScannerKeys::Take(const QKeyEvent *event)
{
    const quint32 key = event->nativeScanCode();
    const quint64 time = event->timestamp();
    if (event->type() == QEvent::KeyRelease) {
        if (key == m_key) {
            m_isDown = false;
            m_releasedAt = time;
        }
        return;
    }
    m_begins = false;
    m_code.clear();
    // Auto-repeat sends a release and a press with one and the same time.
    m_isHeld = key == m_key && time == m_releasedAt && time - m_pressedAt > quint64(LongestHitch);
    if (m_isHeld || OnlyShifts(event))
        return;
    // Keys that another program makes up may have no time.
    const bool follows = time != 0 && !m_isDown && !m_moved && time - m_pressedAt <= quint64(LongestHitch);
    m_moved = !TypesText(event);
    const bool hesitates = !follows || time > m_due;
    if (!follows)
        m_text.clear();
    m_hitches = m_text.isEmpty() ? 0 : m_hitches + hesitates;
    // Slack from early keys is kept: after presses at 1000 and 1010 the third is due by 1070, not
    // 1045.
    m_due = (hesitates ? time : m_due) + LongestPause;
    m_pressedAt = time;
    m_key = key;
    m_isDown = true;
    const QString text = m_text;
    m_text = TypesText(event) ? text + event->text() : QString();
    m_begins = m_text.size() == 1;
    // A single digit and its Enter may follow each other by chance.
    if ((IsEnter(event) || event->key() == Qt::Key_Tab) && text.size() > 1 && HasPace(text))
        m_code = text;
}
