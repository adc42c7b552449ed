#pragma once

#include <QString>

class QKeyEvent;

// Tells a scanner's keys from a person's: each is let go before the next one is pressed, and they follow each other, up
// to the closing Enter or Tab, faster than fingers can. A wireless one may hesitate now and then.
class TScannerKeys
{
public:
    static constexpr int LongestPause = 35;   // of a scanner between two keys, in milliseconds
    static constexpr int LongestHitch = 150;  // of one that hesitates
    static constexpr int LongestRest = 500;  // within a code, where a person answers or goes on only after a longer one

    // Takes every key that is pressed or let go.
    void Take(const QKeyEvent *event);
    // The last key is still down, and repeats itself.
    bool IsHeld() const { return m_isHeld; }
    // The last key begins a text: what it finds in its field is no part of a scan.
    bool Begins() const { return m_begins; }
    // The last keys have a scanner's pace.
    bool IsReading() const { return m_text.size() > 1 && HasPace(m_text); }
    // What was scanned, when the last key was the one that closes it; else empty.
    const QString &Code() const { return m_code; }

private:
    bool HasPace(const QString &text) const { return m_hitches * 3 <= text.size(); }

    QString m_text;
    QString m_code;
    int m_hitches = 0;
    quint64 m_pressedAt = 0;
    quint64 m_releasedAt = 0;
    quint64 m_due = 0;  // the next key; a desktop hands them on unevenly
    quint32 m_key = 0;
    bool m_begins = false;
    bool m_isDown = false;
    bool m_isHeld = false;
    bool m_moved = false;  // the last key was a command
};
