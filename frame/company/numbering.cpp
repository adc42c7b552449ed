/*
 * Writes document numbers as text and guards the giving out of new ones. The guard is a lock on
 * the type's row in TIPOS_DOCUMENTO, noted as a mark on the database object; RequireNumberingLock
 * looks for that mark alone and needs no query.
 */
#include "frame/company/numbering.h"

#include "frame/data/rows.h"

#include <stdexcept>

QString FormatDocNumber(qint64 number)
{
    // Short numbers are filled up with zeros on both sides of the stroke: 5000012 gives
    // "005/000012".
    return QString("%1/%2")
        .arg(number / NumbersInSeries, 3, 10, QChar('0'))
        .arg(number % NumbersInSeries, 6, 10, QChar('0'));
}

static QString LockName(int docType)
{
    return "numbering/" + QString::number(docType);
}

void LockDocTypeForNumbering(int docType)
{
    TDatabase &database = TDatabase::Main();
    if (!database.InTransaction())
        throw std::logic_error("The numbering lock belongs to a transaction.");
    if (!RowExists("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO WITH LOCK",
                   {{"TIPO", docType}}))
        throw EDatabaseError(EDatabaseError::Other, "Erro ao preparar o registo. Impossível continuar.");
    database.Mark(LockName(docType));
}

void LockAllNumbering()
{
    // The order matters: two workstations that lock all types take the rows in the same sequence,
    // so neither holds one that the other waits for while it waits itself.
    ForEachRow("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 ORDER BY CODIGO_TIPO", {},
               [](const TRow &type) { LockDocTypeForNumbering(type.Int("CODIGO_TIPO")); });
}

void RequireNumberingLock(int docType)
{
    if (!TDatabase::Main().Marked(LockName(docType)))
        throw std::logic_error("A number was asked for without the numbering lock.");
}
