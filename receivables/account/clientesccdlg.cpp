/*
 * Runs the modal window on one client's account. Reload reads the account into m_account, and
 * ShowDocs filters that copy into m_listed and the upper grid. From there the grids drive the
 * rest: a new row in the list runs ShowSelectedDoc, which fills m_settling and the lower grids,
 * and a new row among the receipts runs EnableReceiptButtons. Grid rows are looked up by index in
 * m_listed and m_settling, so each vector must be filled before its grid is shown. m_entry.type
 * tells whether an entry is being written, which changes what Debito and Credito do.
 */
#include "receivables/account/clientesccdlg.h"

#include "documents/posting.h"
#include "frame/company/company.h"
#include "frame/company/modules.h"
#include "frame/forms/expandbutton.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/login/authorisation.h"
#include "frame/users/rights.h"
#include "platform/forms/waitcursor.h"
#include "receivables/account/statementprint.h"
#include "receivables/cancel.h"
#include "receivables/cancelreason.h"
#include "receivables/receipt/cancelreceipt.h"
#include "receivables/receipt/receiptcommands.h"

#include <QScopedValueRollback>

static constexpr int LongestDescription = 50;

// The order matters. The controls get their first values before they are connected, so that these
// run no handler on an empty account. The connections must exist before Reload, because the
// details and the receipt buttons are filled only through the grids' signals. ReachOldestPending
// needs the documents that Reload has read.
TClientesCCDlg::TClientesCCDlg(int client, QWidget *owner) : TGrlForm(owner), m_client(client)
{
    BuildLayout();
    SetUpControls();
    ConnectControls();
    SetEntryMode(ClientType::None);
    Reload();
    ReachOldestPending();
    resize(1000, 700);
}

void TClientesCCDlg::BuildLayout()
{
    SetLayout(Column{
        Group{"Situação de crédito",
              Row{SituacaoCredito, Stretch, Fill(Column{"Limite de crédito:", LCredito}),
                  Fill(Column{"Volume vendas:", VolVendas}), Fill(Column{lbConsig, Val_Consig}),
                  Fill(Column{"Saldo atual:", SaldoActual}), Fill(Column{"Saldo vencido:", SaldoVencido})}},
        Row{"Período a analisar:  de", DocDataDe, "até", DocDataAte, btAtualizar, TODOS, Stretch},
        Fill(DBGridLista, 6),
        Row{Recibo, btRetifRIC, btAnular, Stretch, lbLancamento, Fill(FDesc, 100), Data, Valor, Debito, Credito},
        Row{chkVerDet, Stretch, lbIvaInc, btFrmExpand},
        Fill(DBGridDet, 4),
        Fill(DBGridAss, 3),
        Row{"Recibo selecionado:", btVer, btAnularRecibo, Stretch, btImprimir, BFechar},
    });
}

void TClientesCCDlg::SetUpControls()
{
    const QDate today = ServerNow().date();
    DocDataAte->SetBegin(DocDataDe);
    DocDataDe->SetDate(today.addYears(-1));
    DocDataAte->SetDate(today);
    chkVerDet->setChecked(true);
    for (QWidget *filter : std::initializer_list<QWidget *>{DocDataDe, DocDataAte, TODOS, chkVerDet})
        IgnoreInputOf(filter);
    for (QWidget *consignments : {lbConsig, Val_Consig})
        consignments->setEnabled(ModuleInUse(TModule::Consignments));
    SituacaoCredito->setStyleSheet("font-weight: 600");
    DBGridDet->SetEmptyText("Sem linhas de detalhe.");
    DBGridAss->SetEmptyText("Nenhum recibo ou compensação do documento selecionado.");

    FDesc->setMaxLength(LongestDescription);
    FDesc->setPlaceholderText("Descrição");
    Valor->SetMask(Company().mask1);
    Valor->setPlaceholderText("Valor");
    const bool mayPost = HasOtherRight(AccountEntriesRight);
    // These buttons are the only way into entry mode, so without the right no entry can be
    // started.
    for (QWidget *entries : std::initializer_list<QWidget *>{lbLancamento, Debito, Credito})
        entries->setEnabled(mayPost);

    const std::pair<QAbstractButton *, const char *> glyphs[] = {
        {btAtualizar, "refresh"}, {Recibo, "receipt"},   {btAnular, "void"}, {btVer, "view"},
        {btAnularRecibo, "void"}, {btImprimir, "print"}, {BFechar, "exit"}};
    for (const auto &[button, glyph] : glyphs)
        LoadResGlyph(button, glyph);
    SetUpExpandButton(btFrmExpand);
    btAnular->setToolTip("Anular o documento selecionado");
    // The tooltip gives the reason for a button that EnableReceiptButtons keeps disabled for a
    // user without the permission.
    btAnularRecibo->setToolTip(MayCancelReceipts() ? "Anular o recibo selecionado"
                                                   : "Utilizador sem permissão para anular recibos.");
    SetModalResult(BFechar, mrOk);
}

void TClientesCCDlg::ConnectControls()
{
    // The guard lives until the work returns. A click for which it tests false is dropped, so work
    // that opens dialogs or reads the database is not started from here without it.
    const auto onClick = [this](QAbstractButton *button, const std::function<void()> &work) {
        connect(button, &QAbstractButton::clicked, this, [button, work] {
            if (const TButtonGuard guard(button); guard)
                work();
        });
    };
    // Values that are not accepted leave the account on screen as it was.
    onClick(btAtualizar, [this] {
        if (AcceptValues())
            Reload();
    });
    onClick(Recibo, [this] {
        IssueReceipt(m_client, 0, this);
        Reload();
    });
    onClick(btRetifRIC, [this] {
        IssueRICRectification(m_client, this);
        Reload();
    });
    onClick(btAnular, [this] { CancelDoc(); });
    onClick(btAnularRecibo, [this] { CancelSelectedReceipt(); });
    onClick(btVer, [this] { ShowSelectedReceipt(); });
    onClick(btImprimir, [this] { PrintStatement(); });

    using namespace ClientType;
    // Outside an entry the two buttons start a debit or a credit. During one, of either type,
    // Debito posts it and Credito abandons it, in line with the captions that SetEntryMode gives
    // them.
    onClick(Debito, [this] { m_entry.type == None ? SetEntryMode(DebitEntry) : PostEntry(); });
    onClick(Credito, [this] { SetEntryMode(m_entry.type == None ? CreditEntry : None); });

    for (const TDateEdit *date : {DocDataDe, DocDataAte})
        connect(date, &TDateEdit::DateEdited, this, &TClientesCCDlg::ShowDocs);
    connect(TODOS, &QCheckBox::toggled, this, &TClientesCCDlg::ShowDocs);
    connect(chkVerDet, &QCheckBox::toggled, this, &TClientesCCDlg::ShowSelectedDoc);
    connect(DBGridLista, &TTextGrid::RowChanged, this, &TClientesCCDlg::ShowSelectedDoc);
    connect(DBGridAss, &TTextGrid::RowChanged, this, &TClientesCCDlg::EnableReceiptButtons);
    // Going through the button's click means that a double click does nothing while btVer is
    // disabled, and passes the same guard.
    connect(DBGridAss, &TGrid::doubleClicked, btVer, &QPushButton::click);
}

// Replaces m_account whole. ShowDocs then refills m_listed and ShowSelectedDoc refills m_settling,
// so no pointer from SelectedDoc or SelectedReceipt may be kept across this call.
void TClientesCCDlg::Reload()
{
    const TWaitCursor wait;
    m_account = LoadClientAccount(m_client);
    setWindowTitle(AccountTitle(m_account.client));
    Carrega_Creditos();
    ShowDocs();
}

// Or the rows would not add up to the balance, and the most overdue would be the ones missing.
void TClientesCCDlg::ReachOldestPending()
{
    // The start only ever moves back. If it stands at 10 March 2024 and the oldest pending
    // document is of 5 November 2022, it becomes 5 November 2022; if that document is of June
    // 2024, it stays.
    QDate from = DocDataDe->Date();
    for (const TAccountDoc &doc : m_account.docs) {
        if (doc.IsPending())
            from = std::min(from, doc.issueDate);
    }
    // Reload has already shown this period, so a second pass would only read the selected
    // document's details again.
    if (from == DocDataDe->Date())
        return;
    DocDataDe->SetDate(from);
    ShowDocs();
}

void TClientesCCDlg::ShowDocs()
{
    // The code is copied out first, because SelectedDoc points into m_listed, which is cleared
    // below. 0 stands for no selection.
    const int selected = SelectedDoc() ? SelectedDoc()->code : 0;
    const TAccountView view = View();
    m_listed.clear();
    int row = 0;
    for (const TAccountDoc &doc : m_account.docs) {
        if (!view.Shows(doc))
            continue;
        // The row is the document's place among those listed, not in the account. If it is the
        // fifth of the account but two before it are filtered out, row becomes 2. If it is itself
        // filtered out, row stays 0 and the first document is selected.
        if (doc.code == selected)
            row = int(m_listed.size());
        m_listed.push_back(doc);
    }
    DBGridLista->SetEmptyText(view.onlyPending ? "Não há documentos pendentes neste período."
                                               : "Não há documentos neste período.");
    // m_listed must be complete by now: Show emits RowChanged before it returns, and
    // ShowSelectedDoc then looks the row up in it.
    DBGridLista->Show(DocsTable(m_listed, view.onlyPending, ServerNow().date()), row);
}

void TClientesCCDlg::Carrega_Creditos()
{
    const TCreditSituation &credit = m_account.credit;
    SituacaoCredito->setText(credit.state);
    const std::pair<QLabel *, long double> figures[] = {{LCredito, credit.limit},
                                                        {VolVendas, credit.salesVolume},
                                                        {Val_Consig, credit.consignments},
                                                        {SaldoActual, credit.balance},
                                                        {SaldoVencido, credit.overdue}};
    for (const auto &[label, amount] : figures) {
        label->setText(AmountText(amount));
        // The style is written anew for every figure, so the colour of a negative amount goes away
        // once the amount is zero or more.
        label->setStyleSheet(QString("font-weight: 600") + (amount < 0 ? "; color: palette(bright-text)" : ""));
    }
}

// Runs for each new row of the list, for an empty list and when chkVerDet is toggled. Without a
// document it disables btAnular and empties both lower grids.
void TClientesCCDlg::ShowSelectedDoc()
{
    const TAccountDoc *doc = SelectedDoc();
    btAnular->setEnabled(doc && IsCancellable(doc->type, doc->state, doc->total) && MayCancelDocs(doc->type));

    const bool withLines = chkVerDet->isChecked();
    DBGridDet->setVisible(withLines);
    lbIvaInc->setVisible(withLines && Company().pricesIncludeVAT);
    // The lines are read only while they are visible, which is why toggling chkVerDet has to come
    // through here again. A document that cannot be found gives an empty table.
    const std::optional<TClientDoc> whole = doc && withLines ? LoadClientDoc(doc->code) : std::nullopt;
    DBGridDet->Show(LinesTable(whole ? whole->lines : TDocLines()));

    // This must be assigned before the grid is shown, since EnableReceiptButtons runs inside Show
    // and reads m_settling by row.
    m_settling = doc ? ReadSettlingDocs(*doc) : std::vector<TSettlingDoc>();
    DBGridAss->Show(SettlingTable(m_settling));
}

void TClientesCCDlg::EnableReceiptButtons()
{
    const TAccountDoc *receipt = SelectedReceipt();
    btVer->setEnabled(receipt);
    btAnularRecibo->setEnabled(receipt && !receipt->IsCancelled() && MayCancelReceipts());
}

const TAccountDoc *TClientesCCDlg::SelectedDoc() const
{
    // A negative row turns into a huge size_t and fails the range test, so one comparison covers
    // both no row and a row past the end. The pointer holds until m_listed is next refilled.
    const auto row = size_t(DBGridLista->Row());
    return row < m_listed.size() ? &m_listed[row] : nullptr;
}

const TAccountDoc *TClientesCCDlg::SelectedReceipt() const
{
    const auto row = size_t(DBGridAss->Row());
    return row < m_settling.size() ? &m_settling[row].doc : nullptr;
}

TAccountView TClientesCCDlg::View() const
{
    // The box reads "all documents" while the view asks for pending ones only, hence the negation.
    return {InOrder({DocDataDe->Date(), DocDataAte->Date()}), !TODOS->isChecked()};
}

// A refusal often means that another workstation was quicker, so these two read again whatever the outcome.
void TClientesCCDlg::CancelDoc()
{
    // The document is used only before Reload, which replaces the vector it points into.
    if (const TAccountDoc *doc = SelectedDoc())
        CancelClientDoc(doc->code, TSentTransports::Refused, this);
    Reload();
}

void TClientesCCDlg::CancelSelectedReceipt()
{
    TCancelAsk ask(this);
    if (const TAccountDoc *receipt = SelectedReceipt())
        ask.Succeeded(CancelReceipt(receipt->code, ask));
    Reload();
}

void TClientesCCDlg::ShowSelectedReceipt()
{
    if (const TAccountDoc *receipt = SelectedReceipt())
        ShowReceipt(receipt->code, this);
}

void TClientesCCDlg::PrintStatement()
{
    if (!AcceptValues())
        return;
    // The window shows what the paper does.
    Reload();
    // The statement is read separately from m_account, in a snapshot of its own, for the period
    // and filter now on the window.
    const TWaitCursor wait;
    PreviewClientStatement(ReadClientStatement(m_client, View()));
}

// Switches the bottom row between its commands and the entry fields, and starts from a blank entry
// either way.
void TClientesCCDlg::SetEntryMode(TClientType type)
{
    // This also drops the code and the unconfirmed document of the previous entry. PostEntry
    // therefore stays out of here after a refusal, so that another attempt can still tell whether
    // the earlier one was stored.
    m_entry = {.type = type, .client = m_client, .clientName = m_account.client.name};
    const bool writing = type != ClientType::None;
    for (QWidget *button : {Recibo, btRetifRIC, btAnular})
        button->setVisible(!writing);
    for (QWidget *field : std::initializer_list<QWidget *>{FDesc, Data, Valor})
        field->setVisible(writing);
    lbLancamento->setText(!writing                         ? "Lançamentos em conta"
                          : type == ClientType::DebitEntry ? "Lançamento a débito"
                                                           : "Lançamento a crédito");
    Debito->setText(writing ? "&Lançar" : "&Débito");
    Credito->setText(writing ? "&Cancelar" : "&Crédito");
    SetDefaultButton(writing ? Debito : nullptr);
    Debito->setDefault(writing);
    // While an entry is written the cancel button is the one that abandons it, not the one that
    // closes the window.
    SetCancelButton(writing ? Credito : BFechar);

    FDesc->clear();
    Data->SetDate(ServerNow().date());
    Valor->SetValue(0);
    // It comes after the fields are reset, so that the resets do not count as changes and
    // OnCloseQuery asks only about what was typed since.
    MarkSaved();
    (writing ? static_cast<QWidget *>(FDesc) : DBGridLista)->setFocus();
}

// Posts what is in the fields, or finds that an earlier attempt was stored after all. In that case
// nothing is posted, even if the fields have been edited since. A refusal leaves entry mode and
// the typed text in place for another attempt.
void TClientesCCDlg::PostEntry()
{
    m_entry.description = FDesc->text();
    m_entry.date = Data->Date();
    m_entry.amount = Valor->Value();
    if (WasStoredAfterAll(m_entry)) {
        ShowGrlMessage(CommittedBefore + '.', GrlKind::Information, gbOk, {.owner = this});
    } else if (const TVerdict refusal = PostAccountEntry(m_entry)) {
        // PostAccountEntry may have moved a refused date on, and the field has to show the date
        // that will be tried next.
        Data->SetDate(m_entry.date);
        if (!refusal->text.isEmpty())
            ShowGrlMessage(refusal->text, GrlKind::Error, gbOk, {.owner = this});
        // The text has been shown already, so only the control to go to is passed on.
        ShowRefusal({.text = {}, .control = refusal->control});
        return;
    }
    // SetEntryMode replaces m_entry, so the code is saved first for GoToDoc.
    const int code = m_entry.code;
    SetEntryMode(ClientType::None);
    Reload();
    // An entry is never pending, and may lie beyond the period. Unseen, it would be posted again.
    GoToDoc(code);
}

// Works on the account as last read, so it must follow a Reload. A code that is not in it, such as
// the 0 from ShowClientAccount, changes nothing.
void TClientesCCDlg::GoToDoc(int code)
{
    const auto doc = std::ranges::find(m_account.docs, code, &TAccountDoc::code);
    if (doc == m_account.docs.end())
        return;
    const TPeriod period = View().period;
    // The period is widened, never narrowed. With January to June on screen, a document of 15
    // August moves only the end, to 15 August.
    DocDataDe->SetDate(std::min(period.from, doc->issueDate));
    DocDataAte->SetDate(std::max(period.to, doc->issueDate));
    // A pending document shows under either setting, so the box is ticked only for one that is
    // not, and a tick already there is kept.
    TODOS->setChecked(TODOS->isChecked() || !doc->IsPending());
    ShowDocs();
    DBGridLista->selectRow(int(std::ranges::find(m_listed, code, &TAccountDoc::code) - m_listed.begin()));
}

// Closing asks only when an entry is open and has been changed.
bool TClientesCCDlg::OnCloseQuery()
{
    return m_entry.type == ClientType::None || !IsModified() || ConfirmDiscarding();
}

void ShowClientAccount(int client, QWidget *owner)
{
    ShowClientAccountAt(client, 0, owner);
}

void ShowClientAccountAt(int client, int docCode, QWidget *owner)
{
    // One flag serves all clients: while ShowModal waits, a further call returns at once without a
    // window, whichever client it names. The rollback clears the flag also when the constructor
    // raises EDatabaseError, or the window could not be opened again.
    static bool open = false;
    if (open)
        return;
    const QScopedValueRollback opened(open, true);
    TClientesCCDlg window(client, owner);
    window.GoToDoc(docCode);
    window.ShowModal();
}
