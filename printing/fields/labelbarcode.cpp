#include "printing/fields/labelbarcode.h"

#include <QRegularExpression>

// Shop scanners may read nothing else. One that begins with 0 would come back from many without it.
TBarcode BarcodeKindOf(const QString &text)
{
    static const QRegularExpression digits(R"(\A[1-9][0-9]{12}\z)");
    if (!digits.match(text).hasMatch())
        return TBarcode::Code39;
    int sum = 0;
    for (int i = 0; i < text.size(); ++i)
        sum += text[i].digitValue() * (i % 2 ? 3 : 1);
    return sum % 10 == 0 ? TBarcode::Ean13 : TBarcode::Code39;
}

QString BarcodeObstacle(const QString &text, TBarcode kind, double width)
{
    // The narrowest bar that common scanners resolve, in millimetres.
    constexpr double LeastModule = 0.19;
    if (text.trimmed().isEmpty())
        return "não tem referência";
    const auto modules = BarcodeModules(kind, text);
    if (!modules)
        return "o código só aceita algarismos, maiúsculas sem acentos, espaços e - . $ / + %";
    return *modules * LeastModule > width ? "não cabe na etiqueta deste formato" : "";
}
