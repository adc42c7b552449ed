/*
 * Looks for the traces that lost documents leave in a repaired database and words them as
 * sentences in Portuguese. MissingDocs opens its own connection, runs four counting queries and
 * then the search for gaps in the numbers, and gathers what they find in one list. The query
 * builders take a table suffix, so that the same text serves client and supplier documents.
 * HasLostClientDocs reuses one of these queries on a connection that its caller holds.
 */
#include "backup/runs/missingdocs.h"

#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/sql.h"

// LAG sets beside each number the one before it in the same type, series and block of a million,
// so a jump to another block is no gap. After 5 comes 9: the row gives 6 and 8, a range. After 5
// comes 7: both ends are 6, and one number is named. The first of a block has NULL before it,
// fails the comparison and reports nothing.
static QStringList NumberGaps(TDatabase &data)
{
    QStringList gaps;
    data.Rows(
        "SELECT (SELECT MAX(DESCRICAO) FROM TIPOS_DOCUMENTO T WHERE T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO),"
        " ANTERIOR + 1, NUMERO - 1 FROM (SELECT CODIGO_TIPO, NUMERO, LAG(NUMERO) OVER (PARTITION BY CODIGO_TIPO,"
        " DCC_SRS_ID, FLOOR(NUMERO / 1000000) ORDER BY NUMERO) AS ANTERIOR FROM DOC_CAB_CLI WHERE DCC_SRS_ID + 0 > 0) D"
        " WHERE NUMERO > ANTERIOR + 1",
        {}, [&gaps](const auto &, const QVariantList &row) {
            const QString from = FormatDocNumber(row[1].toLongLong());
            const QString to = FormatDocNumber(row[2].toLongLong());
            gaps << "Falta: " + row[0].toString() + ' ' + (from == to ? from : from + " a " + to);
            return true;
        });
    return gaps;
}

static QString WithoutHeader(const QString &side)
{
    return QString(
               "SELECT COUNT(DISTINCT CODIGO_DOCUMENTO) FROM DOC_DUMP_%1 L WHERE NOT EXISTS(SELECT 1"
               " FROM DOC_CAB_%1 D WHERE D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO)")
        .arg(side);
}

// A document that gathers others has their lines, until it is cancelled.
static QString WithoutLines(const QString &side, const QString &typesWithNone)
{
    return QString(
               "SELECT COUNT(*) FROM DOC_CAB_%1 D WHERE CODIGO_TIPO NOT IN %2 AND CODIGO_ESTADO <> %3"
               " AND NOT EXISTS(SELECT 1 FROM DOC_DUMP_%1 L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO)"
               " AND NOT EXISTS(SELECT 1 FROM DOC_DUMP_%1 L WHERE L.CODIGO_DOC_ASSOC = D.CODIGO_DOCUMENTO)")
        .arg(side, typesWithNone, QString::number(DocState::Cancelled));
}

bool HasLostClientDocs(TDatabase &repaired)
{
    return repaired.Row(WithoutHeader("CLI"))->first().toInt() > 0;
}

QStringList MissingDocs(const TDatabaseLogin &repaired)
{
    using namespace ClientType;
    const std::pair<QString, QString> counts[] = {
        {"Documentos de clientes perdidos: ", WithoutHeader("CLI")},
        {"Documentos de clientes sem linhas: ", WithoutLines("CLI", SQLList({DebitEntry, CreditEntry, ImportExpense}))},
        {"Documentos de fornecedores perdidos: ", WithoutHeader("FORN")},
        {"Documentos de fornecedores sem linhas: ", WithoutLines("FORN", SQLList({SupplierType::Payment}))}};
    QStringList findings;
    try {
        TDatabase data;
        data.Connect(repaired);
        for (const auto &[text, select] : counts) {
            // A COUNT without grouping gives one row even for empty tables, so the row is read
            // without a test.
            if (const int count = data.Row(select)->first().toInt(); count > 0)
                findings << text + QString::number(count);
        }
        findings += NumberGaps(data);
    } catch (const EDatabaseError &error) {
        // What was found before the error stays in the list, and this sentence joins it.
        findings << "Não foi possível conferir os documentos: " + error.Text();
    }
    return findings;
}
