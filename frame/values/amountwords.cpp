/*
 * Writes amounts out in Portuguese words, splitting a number into millions, thousands and a rest
 * below 1000, each worded by HundredsInWords.
 */
#include "frame/values/amountwords.h"

#include "frame/values/rounding.h"

#include <QStringList>

#include <stdexcept>

static const qint64 million = 1000000;

// Takes 0 to 999; 0 gives an empty text. Empty table entries are dropped before joining, so 120
// becomes "cento e vinte" without a trailing "e".
static QString HundredsInWords(int number)
{
    static const char *const units[] = {"",        "um",     "dois",      "três",      "quatro",  "cinco",   "seis",
                                        "sete",    "oito",   "nove",      "dez",       "onze",    "doze",    "treze",
                                        "catorze", "quinze", "dezasseis", "dezassete", "dezoito", "dezanove"};
    static const char *const tens[] = {"",          "",         "vinte",   "trinta",  "quarenta",
                                       "cinquenta", "sessenta", "setenta", "oitenta", "noventa"};
    static const char *const hundreds[] = {"",           "cento",      "duzentos",   "trezentos",  "quatrocentos",
                                           "quinhentos", "seiscentos", "setecentos", "oitocentos", "novecentos"};

    if (number == 100)
        return "cem";
    const int rest = number % 100;
    QStringList words{hundreds[number / 100]};
    if (rest < 20)
        words << units[rest];
    else
        words << tens[rest / 10] << units[rest % 10];
    words.removeAll(QString());
    return words.join(" e ");
}

QString NumberInWords(qint64 number)
{
    // The upper limit keeps the millions below one million, so the recursion goes only one level
    // down.
    if (number < 0 || number >= million * million)
        throw std::out_of_range("NumberInWords");
    if (number == 0)
        return "zero";

    const qint64 millions = number / million;
    const int thousands = int(number / 1000 % 1000);
    const int units = int(number % 1000);
    QStringList words;
    if (millions)
        words << NumberInWords(millions) << (millions == 1 ? "milhão" : "milhões");
    // One thousand is just "mil", never "um mil".
    if (thousands > 1)
        words << HundredsInWords(thousands);
    if (thousands)
        words << "mil";
    // 2000005 is "dois milhões e cinco", but 1002003 is "um milhão dois mil três".
    if (units && !words.isEmpty() && !(millions && thousands))
        words << "e";
    if (units)
        words << HundredsInWords(units);
    return words.join(' ');
}

QString AmountInWords(const QString &mask, const QString &unitName, const QString &subUnitName, long double amount)
{
    const long double rounded = VarRound(std::fabs(amount), mask);
    const auto whole = qint64(rounded);
    // Rounded before int() cuts it: a binary remainder such as 28.999 would otherwise lose a cent.
    const int cents = int(VarRound((rounded - whole) * 100, 6));

    QString words = NumberInWords(whole);
    // Exact millions take "de" before the unit: "dois milhões de".
    if (whole && whole % million == 0)
        words += " de";
    words += ' ' + unitName;
    if (cents)
        words += " e " + NumberInWords(cents) + ' ' + subUnitName;
    words[0] = words[0].toUpper();
    return words;
}
