/*
 * Lists the current company's work sheets and lets the user cancel one or go on to the client's
 * card or account. Rows are set up first, then buttons, and the list runs as one modal call. A
 * cancellation is checked before the question and again inside the posting. A TVerdict carries the
 * outcome: empty means go on, a refusal is shown to the user.
 */
#include "masterdata/worksheets/worksheetslist.h"

#include "documents/imports.h"
#include "documents/posting.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/links.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "masterdata/clients/fichaclientedlg.h"
#include "masterdata/parties/partylist.h"
#include "platform/forms/waitcursor.h"
#include "screens/list/listrows.h"

static constexpr char SheetKey[] = "CODIGO_FOLHA_OBRA";

// Looks for a row that may be cancelled, so an unknown sheet or one whose state is NULL is refused
// as well: NOT IN is never true for NULL.
static TVerdict CheckCancellable(int sheet)
{
    using namespace WorkSheetState;
    if (!RowExists("SELECT 1 FROM OBRAS WHERE CODIGO_FOLHA_OBRA = :FOLHA"
                   " AND SITUACAO NOT IN (:ANULADA, :IMPORTADA, :PARCIAL)",
                   {{"FOLHA", sheet}, {"ANULADA", Cancelled}, {"IMPORTADA", Imported}, {"PARCIAL", PartlyImported}}))
        return TRefusal{"O documento não pode ser anulado."};
    return {};
}

TVerdict CancelWorkSheet(int sheet)
{
    // Checks again here because the state may have changed while the question was open, and
    // because other callers come without a check.
    return RunPosting({.workSheets = {sheet}}, [sheet](const QDateTime &now) -> TVerdict {
        if (const TVerdict refusal = CheckCancellable(sheet))
            return refusal;
        // Keeps the old state in SITUACAO_ANTERIOR. A second run would put the cancelled state
        // there, which the check above prevents.
        ExecSQL(
            "UPDATE OBRAS SET SITUACAO_ANTERIOR = SITUACAO, SITUACAO = :ANULADA, DATA_FIM = :HOJE"
            " WHERE CODIGO_FOLHA_OBRA = :FOLHA",
            {{"FOLHA", sheet}, {"ANULADA", WorkSheetState::Cancelled}, {"HOJE", now.date()}});
        return {};
    });
}

static void CancelCurrent(TGrlEdicao &list)
{
    const int sheet = list.QueryEdicao->Value(SheetKey).toInt();
    TVerdict refusal = CheckCancellable(sheet);
    if (!refusal && TWindowAsk(&list).Confirm("Confirma anular Registo?", TAsk::Preset::No))
        refusal = CancelWorkSheet(sheet);
    if (refusal)
        list.ShowRefusal(*refusal);
    // Also after a refusal, since the sheet may have been changed from elsewhere after the list
    // read it.
    list.RefreshLine();
}

static void SetUpRows(TGrlEdicao &list)
{
    // The left join keeps sheets without a client. CODIGO_CLIENTE gets no column, but the client
    // buttons read it from the row.
    const QString sql =
        "SELECT OBRAS.CODIGO_FOLHA_OBRA, OBRAS.NUMERO, OBRAS.CODIGO_CLIENTE, CLIENTES.NUMERO AS NUMCLI, CLIENTES.NOME,"
        " OBRAS.DATA_INICIO, OBRAS.DESCRICAO, OBRAS.SITUACAO, OBRAS.CONFERIDA"
        " FROM OBRAS LEFT JOIN CLIENTES ON CLIENTES.CODIGO_CLIENTE = OBRAS.CODIGO_CLIENTE"
        " WHERE OBRAS.ID_EMPRESA = "
        + QString::number(CurrentCompanyId());
    // Without their card, sheets can only be looked at in the list's own.
    const Cfg::Flags flags = Links().showWorkSheet ? Cfg::Flags() : Cfg::NoNew | Cfg::NoEdit;
    SetUpCardList(list, {.table = "OBRAS", .sql = sql, .title = "Folhas de Obra", .flags = flags | Cfg::KeepOpen},
                  {{{SheetKey, {}, Fld::Hidden | Fld::Key}},
                   {{"NUMERO", "N.Folha Obra", {}, 12, DocNumberMask}},
                   {{"NUMCLI", "Cliente Nº", {}, 10}},
                   {{"DATA_INICIO", "Data Inicio", {}, 10}},
                   {{"DESCRICAO", "Descrição", {}, 30}},
                   {{"SITUACAO", "Estado", {}, 10}},
                   {{"CONFERIDA", "Conf.", {}, 6, YesNoWords}},
                   {{"NOME", "Cliente", Fld::Stretch, 25}}},
                  "-NUMERO");
}

static void SetUpButtons(TGrlEdicao &list)
{
    TEditEvents events;
    if (Links().showWorkSheet)
        events = CardEvents(list, SheetKey, [](const TCardRequest &request, QWidget *owner) {
            return Links().showWorkSheet(request.key, request.mode == TCardMode::Consult, owner);
        });
    // Has to follow the assignment above, which replaces all events. It is set without a card too,
    // so sheets can still be cancelled then.
    events.onRemove = [&list] { CancelCurrent(list); };
    list.SetEditEvents(events);
    list.btEliminar->setText("An&ular");
    list.btEliminar->setToolTip("Anular a folha de obra (Del)");

    // The client is read at the click, not here. A sheet without one gives 0, and the button does
    // nothing.
    const auto ofClient = [&list](const std::function<void(int, QWidget *)> &show) {
        return [&list, show] {
            if (const int client = list.QueryEdicao->Value("CODIGO_CLIENTE").toInt(); client > 0)
                show(client, &list);
        };
    };
    list.SetAuxButton({.index = 1,
                       .caption = "Ficha cli.",
                       .onClick = ofClient([](int client, QWidget *owner) { ShowClientCard({.key = client}, owner); }),
                       .needsRow = true});
    const bool hasAccounts = Links().showClientAccount && MenuItemEnabled("Clientes1");
    list.SetAuxButton({.index = 2,
                       .caption = "Con&ta Corr.",
                       .onClick = ofClient(ChangingDocs(Links().showClientAccount)),
                       .needsRow = hasAccounts});
    // Without the link the handler above wraps nothing that can be called, so the button must be
    // off.
    list.btReDef2->setEnabled(hasAccounts);
}

void ShowWorkSheetsList(QWidget *owner)
{
    const TWaitCursor wait;
    TGrlEdicao list(owner);
    SetUpRows(list);
    SetUpButtons(list);
    list.ShowModal();
}
