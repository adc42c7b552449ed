#include "certification/sending.h"

#include <QStringList>

QString SendLogTitle(TSendLog log)
{
    static constexpr const char *Titles[] = {"Log de envios diretos de documentos para a AT",
                                             "Log de envios diretos de documentos de transporte para a AT",
                                             "Log de exportação e importação de documentos de transporte"};
    return Titles[int(log)];
}

bool IsRegistered(int sendState)
{
    using namespace SendState;
    return sendState == Registered || sendState == KnownAlready || sendState == RegisteredBefore;
}

bool MayHaveArrived(int sendState)
{
    using namespace SendState;
    return sendState == CallFailed || sendState == KnownAlready || sendState == RegisteredBefore;
}

QString AtHomeCondition()
{
    constexpr int Portugal = 182;
    QStringList atHome;
    for (const char *country : {"(SELECT C.ID_NACION FROM CLIENTES C WHERE C.CODIGO_CLIENTE = D.CODIGO_CLIENTE)",
                                "D.DCC_ID_NACION_ENT", "D.DCC_ID_NACION_FAT", "D.DCC_ID_NACION_CAR"})
        atHome << QString("COALESCE(%1, 0) IN (0, %2)").arg(country).arg(Portugal);
    return "(D.CODIGO_CLIENTE + 0 = 0 OR (" + atHome.join(" AND ") + "))";
}
