#include "printing/fields/postalline.h"

#include "frame/values/text.h"

#include <QRegularExpression>

QString PostalLine(const QString &postcode, const QString &town)
{
    // Foreign codes have letters too, but never three in a row.
    static const QRegularExpression place("\\p{L}{3}");
    const QString code = postcode.simplified();
    const QString name = town.simplified();
    if (!code.contains(place))
        return (code + ' ' + name).trimmed();
    return FoldAccents(code).contains(FoldAccents(name), Qt::CaseInsensitive) ? code : name + '\n' + code;
}
