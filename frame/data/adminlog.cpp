/*
 * Adds rows to LOG_ADM for the current company, with the server's time. AdminLog puts in the
 * current user and leaves the insert to AdminLogOf.
 */
#include "frame/data/adminlog.h"

#include "frame/data/sql.h"
#include "frame/start/session.h"

void AdminLog(int category, int article, const QString &text)
{
    // Code 0 means that nobody is known as the user; AdminLogOf takes such an entry all the same.
    if (CurrentUserCode() != 0)
        AdminLogOf(CurrentUserCode(), category, article, text);
}

void AdminLogOf(int userCode, int category, int article, const QString &text)
{
    const TApart apart;
    TryExecSQL(
        "INSERT INTO LOG_ADM (ID_EMPRESA, DATA, CODIGO_CATEGORIA, CODIGO_ARTIGO, CODIGO_UTILIZADOR, DESCRICAO)"
        " VALUES (:COMPANY, CURRENT_TIMESTAMP(0), :CATEGORY, :ARTICLE, :USER_CODE, :TEXT)",
        {{"COMPANY", CurrentCompanyId()},
         {"CATEGORY", category},
         {"ARTICLE", article},
         {"USER_CODE", userCode},
         {"TEXT", text.left(LongestLogText)}});
}
