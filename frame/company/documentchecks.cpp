#include "frame/company/documentchecks.h"

#include "frame/company/doctypes.h"
#include "platform/database/database.h"

bool DocHasNoLines(int docType, qint64 docCode)
{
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
