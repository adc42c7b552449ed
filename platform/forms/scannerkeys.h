#pragma once

#include <QString>

class QKeyEvent;

// Tells a scanner's keys from a person's: each is let go before the next one is pressed, and they follow each other, up
// to the closing Enter or Tab, faster than fingers can. A wireless one may hesitate now and then.
// Where less is at stake others decide by themselves: what answers a message (scanguard.cpp), whose keys a list gets
// (sales/form/straykeys.cpp), and what a quick list takes for a quantity (sales/dialogs/docauxdlg.cpp).
class TScannerKeys
{
public:
    static constexpr int LongestHitch = 150;  // between two keys of a scanner, in milliseconds
    static constexpr int LongestRest = 500;  // within a code, where a person answers or goes on only after a longer one

    // Takes every key that is pressed or let go; the one that opens a cell's editor comes twice. True when it begins a
    // text: what it finds in the cell is no part of a scan.
    bool Take(const QKeyEvent *event);
    // What was scanned, when the last key was the one that closes it; else empty.
    const QString &Code() const { return m_code; }

private:
    QString m_text;
    QString m_code;
    int m_hitches = 0;
    quint64 m_pressedAt = 0;
    quint32 m_key = 0;
    bool m_isDown = false;
    bool m_moved = false;  // the last key led elsewhere
};
