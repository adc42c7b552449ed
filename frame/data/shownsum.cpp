#include "frame/data/shownsum.h"

#include "frame/values/rounding.h"

long double ShownAmount(const QVariant &value, const QString &mask)
{
    const double amount = value.toDouble();
    return mask.isEmpty() ? amount : VarRound(amount, mask);
}

QString ShownSum(const QString &expression, const QString &mask)
{
    if (mask.isEmpty())
        return "SUM(" + expression + ")";
    // A computed half cent may lie a digit below its half, and is shown rounded up nevertheless.
    return QString("SUM(ROUND((%1) * 1.00000000000001e0, %2))").arg(expression).arg(MaskDecimals(mask));
}
