/*
 * Shows the subscriptions in two modal lists that share one query and one set of columns: the
 * first to write, change and delete them, the second to invoice those that are due. SetUp builds
 * both, which differ in their condition, order and events, and the cards of both open in the sales
 * form. To invoice, the marked rows are matched with a fresh reading of what is due, handed to
 * BillSubscriptions, and the list is read again once a run was begun.
 */
#include "sales/subscriptions/subscriptionlists.h"

#include "documents/posting.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "masterdata/cards/cardlist.h"
#include "sales/form/salecommands.h"
#include "sales/subscriptions/subscriptionbilling.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"

static constexpr char Key[] = "CODIGO_DOCUMENTO";

static void SetUp(TGrlEdicao &list, TEditCfg cfg, const QString &condition, const QString &orderBy)
{
    cfg.table = "DOC_CAB_CLI_AV";
    cfg.flags |= Cfg::KeepOpen;
    // The left joins keep a subscription in the list when its client, series or period is not
    // found. The period is looked up by NUMERO padded to two digits, so 3 is sought as '03'.
    // PRIMEIRA_LINHA is the line with the lowest CODIGO_DUMP.
    cfg.sql =
        "SELECT A.CODIGO_DOCUMENTO, C.NUMERO AS NUMCLI, A.CLIENTE_NOME, A.CLIENTE_NIF, P.DES_DESCR AS PERIODO,"
        " A.DATA_EMISSAO, A.DATA_FIM, A.VALOR_TOTAL1, IIF(A.CODIGO_ESTADO = "
        + QString::number(DocState::Open) + ", 'S', 'N') AS ATIVA, S.SRS_CODIGO,"
        + " (SELECT FIRST 1 L.DESCRICAO FROM DOC_DUMP_CLI_AV L WHERE L.CODIGO_DOCUMENTO = A.CODIGO_DOCUMENTO"
        + "  ORDER BY L.CODIGO_DOCUMENTO, L.CODIGO_DUMP) AS PRIMEIRA_LINHA FROM DOC_CAB_CLI_AV A"
        + " LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = A.CODIGO_CLIENTE"
        + " LEFT JOIN DOC_SERIES S ON S.SRS_ID = A.DCC_SRS_ID"
        + " LEFT JOIN DESCRICOES P ON P.DES_TIPO = 'Periodo' AND P.DES_CODIGO = LPAD(CAST(A.NUMERO AS INTEGER), 2, '0')"
        + " WHERE " + condition;
    const QList<TCardColumn> columns{
        {{Key, {}, Fld::Hidden | Fld::Key}},
        {{"NUMCLI", "Cliente Nº", {}, 9}},
        {{"CLIENTE_NOME", "Cliente", Fld::Stretch, 20}},
        {{"CLIENTE_NIF", "NIF", {}, 12}},
        {{"PRIMEIRA_LINHA", "Descrição", Fld::Stretch, 16}},
        {{"PERIODO", "Período", {}, 12},
         "SELECT DES_CODIGO AS COD, DES_DESCR AS DESCR FROM DESCRICOES WHERE DES_TIPO = 'Periodo' ORDER BY 1"},
        {{"DATA_EMISSAO", "Processam.", Fld::Ahead, 10}},
        {{"DATA_FIM", "Fim", Fld::Ahead, 10}},
        {{"SRS_CODIGO", "Série", {}, 5}},
        {{"VALOR_TOTAL1", "Total", {}, 12, Company().mask1}},
        {{"ATIVA", "Ativa", {}, 5, YesNoWords}}};
    constexpr int Total = 10;
    SetUpCardList(
        list, cfg, columns, orderBy,
        {"NUMCLI", "CLIENTE_NOME", "PRIMEIRA_LINHA", "PERIODO", "DATA_EMISSAO", "DATA_FIM", "VALOR_TOTAL1", "ATIVA"});
    list.SetEditTotals({Total}, {Total});
}

static TEditEvents FormEvents(TGrlEdicao &list)
{
    // A new card has no stored key to open, so that case is taken first. Of the others only Edit
    // may change the subscription; whatever else is asked opens it for reading.
    return CardEvents(list, Key, [](const TCardRequest &request, QWidget *owner) {
        if (request.mode == TCardMode::New)
            return WriteNewSubscription(owner);
        return ShowStoredSubscription(request.key,
                                      request.mode == TCardMode::Edit ? TSaleMode::Edit : TSaleMode::Consult, owner);
    });
}

static void DeleteCurrent(TGrlEdicao &list)
{
    const int code = list.QueryEdicao->Value(Key).toInt();
    if (!TWindowAsk(&list).Confirm("Eliminar a avença de \"" + list.QueryEdicao->Value("CLIENTE_NOME").toString()
                                       + "\"?\r\rAs faturas já emitidas não são alteradas.",
                                   TAsk::Preset::No))
        return;
    // The lines go before the header, as both are found by the same CODIGO_DOCUMENTO. The code is
    // captured by value, so what is deleted is the row that was confirmed, wherever the list's
    // cursor is by then. The empty verdict means that nothing refuses the posting.
    const TVerdict gaveUp = RunPosting({.subscriptions = {code}}, [code](const QDateTime &) {
        ExecSQL("DELETE FROM DOC_DUMP_CLI_AV WHERE CODIGO_DOCUMENTO = :AVENCA", {{"AVENCA", code}});
        ExecSQL("DELETE FROM DOC_CAB_CLI_AV WHERE CODIGO_DOCUMENTO = :AVENCA", {{"AVENCA", code}});
        return TVerdict();
    });
    if (!gaveUp)
        list.btRelerClick();
}

void EvAvencas(QWidget *owner)
{
    TGrlEdicao list(owner);
    // Neither state nor dates are in the condition, so inactive and ended subscriptions can be
    // opened here too.
    SetUp(list, {.table = {}, .title = "Avenças"}, "A.ID_EMPRESA = " + QString::number(CurrentCompanyId()),
          "CLIENTE_NOME");
    TEditEvents events = FormEvents(list);
    events.onRemove = [&list] { DeleteCurrent(list); };
    list.SetEditEvents(events);
    list.ShowModal();
}

// The marked rows, or all, in the list's order. One whose date is no longer the one shown is left out.
static QList<TDueSubscription> Chosen(TGrlEdicao &list)
{
    // Read again now, because the list may have been open for a while. Keyed by code, to find each
    // row's subscription at once.
    QHash<int, TDueSubscription> due;
    for (const TDueSubscription &subscription : DueSubscriptions())
        due.insert(subscription.code, subscription);
    TListRows &rows = *list.QueryEdicao;
    QList<int> marked = list.MarkedRows();
    if (marked.isEmpty()) {
        // With three rows and no marks this gives 0, 1, 2; with no rows it stays empty, and so
        // does the result.
        marked.resize(rows.RecordCount());
        std::iota(marked.begin(), marked.end(), 0);
    }
    QList<TDueSubscription> chosen;
    // Value reads the row the cursor is on, so the cursor has to walk over the rows and is put
    // back at the end.
    const int current = rows.Row();
    for (const int row : std::as_const(marked)) {
        rows.SetRow(row);
        const auto found = due.constFind(rows.Value(Key).toInt());
        // A row listed with 1 March and invoiced elsewhere since may now stand at 1 April. Even if
        // that period is due as well, the user has not seen it, so it waits for the list to be
        // read again.
        if (found != due.cend() && found->date == rows.Value("DATA_EMISSAO").toDate())
            chosen << *found;
    }
    rows.SetRow(current);
    return chosen;
}

void EvAvencasProces(QWidget *owner)
{
    TGrlEdicao list(owner);
    SetUp(list,
          {.table = {},
           .title = "Processamento de avenças",
           .subTitle = "Avenças ativas cuja data chegou",
           .flags = Cfg::ViewOnly},
          DueCondition(), "DATA_EMISSAO, CLIENTE_NOME");
    // Only the opening of cards is taken over, so this list is given no removal.
    list.SetEditEvents({.onCard = FormEvents(list).onCard});
    const auto process = [&list] {
        if (!BillSubscriptions(Chosen(list), &list))
            return;
        // A run that was begun may have moved dates even if it was stopped halfway, so the rows
        // are read again whatever its outcome.
        list.btRelerClick();
        if (TMainWindow::Current())
            TMainWindow::Current()->RefreshDocs();
    };
    // The button's work refers to locals of this function, which is sound because ShowModal
    // returns only when the list is closed.
    list.SetAuxButton({1, "Proce&ssar", [&] { TellFailureOf(&list, process); }, ResGlyph("play")});
    list.btReDef1->setToolTip("Faturar as avenças marcadas ou, sem marcas, todas");
    list.ShowModal();
}
