/*
 * Both checks only read. One goes through all client documents of the current company for types
 * that it has never used, the other looks at a single document for lines that ought to be there.
 */
#include "frame/company/documentchecks.h"

#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

QSet<int> UnusedClosedTypes()
{
    QSet<int> types;
    // The list of types stands under ID_EMPRESA = -1, while the documents are sought in the
    // current company: a cash sale of another company does not take its type out of the answer.
    ForEachRow("SELECT T.CODIGO_TIPO FROM TIPOS_DOCUMENTO T WHERE T.ID_EMPRESA = -1 AND T.CODIGO_TIPO IN "
                   + SQLList({ClientType::CashSale, ClientType::SalesTicket})
                   + " AND NOT EXISTS (SELECT 1 FROM DOC_CAB_CLI D WHERE D.ID_EMPRESA = :EMPRESA"
                   + " AND D.CODIGO_TIPO = T.CODIGO_TIPO)",
               {{"EMPRESA", CurrentCompanyId()}}, [&types](const TRow &type) { types << type.At(0).toInt(); });
    return types;
}

bool DocHasNoLines(int docType, qint64 docCode)
{
    // Documents of these types are complete without lines, so finding none would prove nothing.
    if (IsOneOf(docType, ClientType::WithoutLines))
        return false;
    // Older programs saved some documents without lines.
    return TDatabase::Main()
        .Row(
            "SELECT 1 FROM DOC_CAB_CLI H WHERE H.CODIGO_DOCUMENTO = :DOC AND H.DATA_EMISSAO >= '2019-01-01' AND H.DCC_APP_VER > 143"
            " AND NOT EXISTS (SELECT 1 FROM DOC_DUMP_CLI L WHERE L.CODIGO_DOCUMENTO = H.CODIGO_DOCUMENTO)",
            {{"DOC", docCode}})
        .has_value();
}
