#pragma once

#include <QDateTime>
#include <QString>

// A four-function calculator without a window: keys go in, the display and the value come out.
class TCalculator
{
public:
    explicit TCalculator(long double start = 0);

    void Digit(int digit);
    void Decimal();
    void Sign();
    // One of + - * /. Also applies the operation that was waiting for this number.
    void Operator(QChar operation);
    void Result() { Operator('+'); }
    void Back();
    void Clear() { *this = TCalculator(); }

    const QString &Display() const { return m_display; }
    long double Value() const { return m_value; }

private:
    QString m_display;
    long double m_value = 0;
    QChar m_pending;
    bool m_typing = false;  // the next digit continues the number instead of starting one
};

enum class TTimeUnit { Days, Hours, Minutes, Seconds };

// The time between two moments, whichever comes first, to four decimals.
long double TimeBetween(const QDateTime &one, const QDateTime &other, TTimeUnit unit);
