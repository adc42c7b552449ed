/*
 * Turns the client documents into one SHA-1 digest in hexadecimal: a single query yields a line
 * for each type and company, and the text of all the lines is hashed together.
 */
#include "backup/log/fingerprint.h"

#include "frame/data/sql.h"

#include <QCryptographicHash>

// Whole numbers add up to the same in any order, and a restore changes the order of the rows.
static QString ExactSum(const QString &column)
{
    // Four decimals count: 12.34567 enters the sum as 123457.
    return "SUM(ROUND(" + column + " * 10000)) / 10000";
}

QString ComputeDocsFingerprint(TDatabase &database)
{
    constexpr int FirstFloating = 3;
    QString text;
    // The sorting is part of the result, for the same groups in another order would give another
    // digest.
    database.Rows("SELECT ID_EMPRESA, CODIGO_TIPO, COUNT(*), MAX(NUMERO), " + ExactSum("VALOR_ILIQUIDO1") + ", "
                      + ExactSum("VALOR_IVA1") + ", " + ExactSum("VALOR_TOTAL1")
                      + " FROM DOC_CAB_CLI GROUP BY CODIGO_TIPO, ID_EMPRESA ORDER BY CODIGO_TIPO, ID_EMPRESA",
                  {}, [&text](const auto &, const QVariantList &values) {
                      for (qsizetype i = 0; i < values.size(); ++i)
                          text += (i < FirstFloating ? values[i].toString() : SQLFloat(values[i])) + ';';
                      text += "\r\n";
                      return true;
                  });
    if (text.isEmpty())
        return {};
    return QCryptographicHash::hash(text.toLatin1(), QCryptographicHash::Sha1).toHex().toUpper();
}
