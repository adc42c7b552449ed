/*
 * Lists the sendings of one kind for the current company, and from the selected one opens its
 * documents or its errors. The kind passed in runs through everything: it filters LOG_ENV and
 * picks the titles of both lists. The two buttons keep no data of their own; they read the current
 * row of the sendings list when clicked.
 */
#include "taxfiles/transport/sendlog.h"

#include "frame/ask.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/dialogs/memoeditor.h"
#include "frame/values/period.h"
#include "screens/list/listrows.h"
#include "taxfiles/viewlist.h"

// Indexed with the number of the TSendLog, so the order must follow that enumeration, and a new
// kind needs its title here.
static constexpr const char *DetailTitles[] = {"Detalhe do envio direto de documentos para a AT",
                                               "Detalhe do envio direto de documentos de transporte para a AT",
                                               "Detalhe da exportação e importação de documentos de transporte"};

static void ShowATSendLogDetail(TSendLog log, TGrlEdicao &sendings)
{
    // A missing or null id converts to 0, and the detail is then not opened.
    const int id = sendings.QueryEdicao->Value("LEV_ID").toInt();
    if (id <= 0)
        return;
    using enum TATOutcome;
    // The first matching WHEN wins, so "Erro" is left for documents with a state outside the two
    // groups above. There is no ELSE: a document without a state yet shows nothing. The documents
    // are found by their present LOG_ENV_DIR, so a guide carried again by a later file appears
    // under that one and no longer here.
    const QString sql =
        "SELECT D.CODIGO_DOCUMENTO, T.DESCRICAO, D.NUMERO, D.DATA_EMISSAO, D.CLIENTE_NIF, D.CLIENTE_NOME,"
        " CASE WHEN "
        + SendingEndedIn({Registered, RegisteredBefore, OnlyNoted}) + " THEN 'Reg.' WHEN "
        + SendingEndedIn({HeldOtherwise})
        + " THEN 'Ver AT' WHEN D.EST_ENV_DIR IS NOT NULL THEN 'Erro' END AS ESTENV FROM DOC_CAB_CLI D" + JoinDocType
        + " WHERE D.LOG_ENV_DIR = " + QString::number(id);
    NewViewList({.table = "DOC_CAB_CLI",
                 .orderFields = {2, 3},
                 .sql = sql,
                 .title = DetailTitles[int(log)],
                 .subTitle = "Envio: " + DateText(sendings.QueryEdicao->Value("LEV_DT_INI").toDate())},
                {{"CODIGO_DOCUMENTO"},
                 {"DESCRICAO", "Tipo Docum.", 26},
                 {"NUMERO", "Número", 10, DocNumberMask},
                 {"DATA_EMISSAO", "Dt.Emissão", 10},
                 {"CLIENTE_NIF", "NIF", 15},
                 {.name = "CLIENTE_NOME", .caption = "Cliente", .width = 20, .stretches = true},
                 {"ESTENV", "Est.Env.", 6}},
                &sendings)
        ->ShowModal();
}

static void ShowErrors(TGrlEdicao &sendings)
{
    // Null, empty and blank texts count alike as no errors. That covers a sending whose answer has
    // not been imported as well as one whose answer brought none.
    QString errors = sendings.QueryEdicao->Value("LEV_LOG_ERR").toString();
    if (errors.trimmed().isEmpty())
        TWindowAsk(&sendings).Tell("Não há erros registados.", TAsk::Tone::Information);
    else
        ShowMemoEditor("Lista de erros", errors, {.editable = false, .owner = &sendings});
}

void ShowATSendLog(TSendLog log, QWidget *owner)
{
    // The left join keeps sendings whose user is not found in USERS; their name is merely empty.
    const QString sql =
        "SELECT L.*, U.NOME FROM LOG_ENV L LEFT JOIN USERS U ON U.CODIGO_UTILIZADOR = L.LEV_USER_ID"
        " WHERE L.ID_EMPRESA = :EMPRESA AND L.LEV_TYPE_ID = "
        + QString::number(int(log));
    TGrlEdicao *list =
        NewViewList({.table = "LOG_ENV", .orderFields = {-2, -5}, .sql = sql, .title = SendLogTitle(log)},
                    {{"LEV_ID"},
                     {"LEV_YEAR_MON", "Ano-Mês"},
                     {"LEV_DOCS_PROC", "Docs proces."},
                     {"LEV_DOCS_REGIST", "Docs regist."},
                     {"LEV_DT_INI", "Inicio", 16, "dd-MM-yyyy HH:mm"},
                     {"LEV_DT_END", "Fim", 16, "dd-MM-yyyy HH:mm"},
                     {.name = "LEV_LOG_ERR", .caption = "Lista de erros", .width = 20, .stretches = true},
                     {"NOME", "Utilizador", 12}},
                    owner);
    // The lambda copies the kind and the pointer to the list, and looks at the row only when it
    // runs, so it follows the selection.
    list->SetAuxButton({.caption = "&Detalhe",
                        .onClick = [=] { ShowATSendLogDetail(log, *list); },
                        .hint = "Detalhe do envio",
                        .needsRow = true});
    list->SetAuxButton({.index = 2,
                        .caption = "Erro&s",
                        .onClick = [list] { ShowErrors(*list); },
                        .hint = "Lista de erros completa",
                        .needsRow = true});
    list->ShowModal();
}
