/*
 * Keeps a calculator's state as the text on display, the result so far and the operation that
 * waits for its second number. Keys edit the text, and an operator reads it back through the same
 * default locale that wrote it. A separate function measures the time between two moments.
 */
#include "frame/dialogs/calculator.h"

#include "platform/text/mask.h"

#include <QLocale>

static constexpr int MaxCharacters = 20;

static QString NumberText(long double value)
{
    QLocale locale;
    // Without group separators further digits can be put behind the text. Fifteen digits hide
    // binary remainders: 0.1 + 0.2 shows as 0.3.
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    return locale.toString(double(value), 'g', 15);
}

TCalculator::TCalculator(long double start) : m_display(NumberText(start)) {}

void TCalculator::Digit(int digit)
{
    // A lone 0 is replaced, so that no number begins with a needless zero.
    if (!m_typing || m_display == "0")
        m_display.clear();
    else if (m_display.size() >= MaxCharacters)
        return;
    m_display += QString::number(digit);
    m_typing = true;
}

void TCalculator::Decimal()
{
    const QString point = QLocale().decimalPoint();
    if (m_typing && (m_display.contains(point) || m_display.size() >= MaxCharacters))
        return;
    if (!m_typing)
        m_display = "0";
    m_display += point;
    m_typing = true;
}

void TCalculator::Sign()
{
    if (m_display == "0")
        return;
    if (m_display.startsWith('-'))
        m_display.remove(0, 1);
    else
        m_display.prepend('-');
    // After an operator the display shows the result so far.
    if (!m_typing)
        m_value = -m_value;
}

static long double Apply(long double left, QChar operation, long double right)
{
    switch (operation.toLatin1()) {
    // Division by zero gives 0 instead of infinity.
    case '/': return right == 0 ? 0 : left / right;
    case '*': return left * right;
    case '-': return left - right;
    default: return left + right;
    }
}

void TCalculator::Operator(QChar operation)
{
    const long double number = QLocale().toDouble(m_display);
    // Operations apply in the order typed, without precedence: 2 + 3 * 4 gives 5 at the "*" and 20
    // at the result. A second operator with no number typed between only replaces the waiting one.
    if (m_pending.isNull()) {
        m_value = number;
    } else if (m_typing) {
        m_value = Apply(m_value, m_pending, number);
        // A result too large for the display's double starts again from 0.
        if (std::abs(m_value) > std::numeric_limits<double>::max())
            m_value = 0;
        m_display = NumberText(m_value);
    }
    m_pending = operation;
    m_typing = false;
}

void TCalculator::Back()
{
    m_display.chop(1);
    // What is left of "-5" is no number, and of "1e+20" another one.
    if (m_display.isEmpty() || m_display == "-" || m_display.contains('e'))
        m_display = "0";
    // A result that is corrected counts as typed.
    m_typing = true;
}

long double TimeBetween(const QDateTime &one, const QDateTime &other, TTimeUnit unit)
{
    // Indexed by TTimeUnit, so both must keep the same order. Ninety minutes in hours are 5400 /
    // 3600 = 1.5.
    static constexpr long double secondsIn[] = {86400, 3600, 60, 1};
    // Clock times: a day on which the clocks change has 24 hours too.
    const auto plain = [](const QDateTime &moment) { return QDateTime(moment.date(), moment.time(), Qt::UTC); };
    return RoundDecimal(std::abs(plain(one).secsTo(plain(other))) / secondsIn[int(unit)], 4);
}
