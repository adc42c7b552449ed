/*
 * Runs the form in which a sale is filled in, issued, printed or consulted. The form owns the
 * sale, and the panels for heading, client, terms, lines and totals work on it; a change in one of
 * them refreshes them all through ShowPanels, while changes to the lines go by LinesChanged to the
 * parts that depend on them. Issuing goes through btEmitirClick: TakeInput completes what is half
 * typed, Issue stores the sale, and the print follows. m_stored records that the work is kept, and
 * decides whether the form closes and whether closing asks. Work begun by buttons and shortcuts
 * runs inside TellFailureOf.
 */
#include "sales/form/documentosaidadlg.h"

#include "certification/taxrules.h"
#include "documents/print/printtexts.h"
#include "frame/company/numbering.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/links.h"
#include "frame/login/authorisation.h"
#include "platform/forms/keys.h"
#include "platform/forms/keysinturn.h"
#include "platform/forms/menuletters.h"
#include "platform/forms/valueedit.h"
#include "platform/text/foreign.h"
#include "printing/settings/printsettings.h"
#include "sales/form/pendingbillspanel.h"
#include "sales/form/saleheading.h"
#include "sales/form/salelineentry.h"
#include "sales/form/salelinemenu.h"
#include "sales/form/saleparty.h"
#include "sales/form/salesources.h"
#include "sales/form/saleterms.h"
#include "sales/form/saletotals.h"
#include "sales/form/storedsaleprint.h"
#include "sales/saleposting.h"

#include <QAbstractItemView>
#include <QLayout>
#include <QScopedValueRollback>
#include <QScreen>
#include <QShortcut>

// The selectors go by object name, so a renamed widget loses its look. Labels for figures are
// picked out by their "figure" property instead.
static constexpr const char *Look = R"(
    #lbTitulo { font-size: 16pt; font-weight: 600; }
    #DocEstado, #lbIvaInc { background: palette(midlight); border-radius: 4px; padding: 2px 6px; }
    #DocNumero, #DocData, QLabel[figure="true"] { font-weight: 600; }
    QLabel[figure="true"] { font-size: 12pt; }
    #Observacoes { color: palette(dark); }
    #pTotal { background: palette(highlight); border-radius: 7px; }
    #pTotal QLabel { color: palette(highlighted-text); font-size: 12pt; }
    #pTotal #VALOR_TOTAL1 { font-size: 30pt; font-weight: 700; }
)";

static constexpr char KeyHints[] = "F3 artigos  ·  F6 quantidade\n↓ nova linha  ·  Ctrl+Del apaga";
static constexpr int LongestNotes = 250;

// Documents that take their lines by import go through two stages: first the invoice has to be
// imported, then its lines are adjusted. The second text depends on whether the document credits
// or debits.
static const char *HintFor(const TSale &sale)
{
    if (!TakesLinesByImport(sale))
        return KeyHints;
    if (!sale.imported)
        return "Enter importa a fatura a corrigir";
    return sale.Type() == ClientType::CreditNote ? "Acerte as quantidades\nCtrl+Del apaga a linha"
                                                 : "Escreva a descrição e o valor a debitar";
}

// The values are tab indexes and must keep the order in which BuildLayout adds the tabs.
enum TAddressTab { DeliveryTab, BillingTab, LoadingTab, OthersTab };

TDocumentoSaidaDlg::TDocumentoSaidaDlg(TSale sale, QWidget *owner) : TGrlForm(owner), m_sale(std::move(sale))
{
    setStyleSheet(Look);
    // The order matters. The line menu needs the entry, BuildLayout asks the panels for their
    // pictures, and ConnectPanels finds them among the children. The sale is shown last, when the
    // connections can already pass on the signal that Reload sends.
    heading = new TSaleHeading(m_sale, this);
    party = new TSaleParty(m_sale, this);
    terms = new TSaleTerms(m_sale, this);
    entry = new TSaleLineEntry(m_sale, this);
    lineMenu = new TSaleLineMenu(m_sale, *entry, this);
    totals = new TSaleTotals(m_sale, this);
    sources = new TSaleSources(*this);
    pendingBills = new TPendingBills(*this);
    BuildLayout();
    PrepareButtons();
    ConnectPanels();
    ConnectButtons();
    ConnectKeys();
    ShowSale();
    ShowClientTab();
}

void TDocumentoSaidaDlg::BuildLayout()
{
    SetLayout(Column{
        heading->Picture(),
        Row{
            Fill(
                Column{
                    party->Picture(),
                    Tabs{TabEnderecos,
                         {
                             Tab{"Entrega/Descarga", Column{party->DeliveryPicture(), terms->ReferencesPicture()}},
                             Tab{"Sede/Faturação", party->BillingPicture()},
                             Tab{"Carga", Column{party->LoadingPicture(), terms->TransportPicture()}},
                             Tab{"Outros", Column{party->CreditPicture(), Row{terms->ProjectPicture(), btnCIUSPT}}},
                         }},
                },
                3),
            Space(8),
            Fill(terms->Picture(), 2),
        },
        Fill(entry->Picture()),
        totals->Picture(Observacoes),
        Row{btFrmExpand, btnImportar, btAssistente, btContasPend, btnObservacoes, Stretch, btnGuardar, btTalao,
            btEmitir, btCancelar},
    });
    layout()->setContentsMargins(12, 8, 12, 10);
    // Long notes must not widen or heighten the form: the label takes the space it is given, at
    // most three lines of text.
    Observacoes->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    Observacoes->setWordWrap(true);
    Observacoes->setAlignment(Qt::AlignTop);
    Observacoes->setMaximumHeight(3 * fontMetrics().height());
    // The notes are the user's words; a "<" in them must not be read as markup.
    Observacoes->setTextFormat(Qt::PlainText);
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    resize(1200, 820);
}

void TDocumentoSaidaDlg::PrepareButtons()
{
    const std::pair<QAbstractButton *, const char *> glyphs[] = {
        {btnImportar, "import"},  {btAssistente, "stock"}, {btContasPend, "pending"},
        {btnObservacoes, "text"}, {btnGuardar, "save"},    {btEmitir, "print"},
        {btCancelar, "cancel"},   {btFrmExpand, "up"},     {btTalao, "doc-ticket"},
    };
    for (const auto &[button, glyph] : glyphs)
        LoadResGlyph(button, glyph);
    // A scanner types into whatever has the focus, and its Enter would press a button. Each has a key of its own.
    for (QPushButton *button : findChildren<QPushButton *>())
        button->setFocusPolicy(Qt::NoFocus);
    btFrmExpand->setFocusPolicy(Qt::NoFocus);
    btFrmExpand->setToolTip("Expandir detalhe");
    // The form itself, not the button, decides what Enter does; see keyPressEvent.
    btFrmExpand->setShortcut(Qt::Key_F11);
    // Only its look: as the form's default button, Enter behind the last field would press it.
    (m_sale.IsTemplate() ? btnGuardar : btEmitir)->setDefault(true);
    btnGuardar->setToolTip(m_sale.IsTemplate() ? "" : "Emitir sem imprimir");
    btEmitir->setToolTip(m_sale.mode == TSaleMode::Consult ? "Imprimir (Ctrl+Enter)"
                                                           : "Emitir e imprimir (Ctrl+Enter)");
    SetCancelButton(btCancelar);
    SetModalResult(btCancelar, mrCancel);
}

void TDocumentoSaidaDlg::ConnectPanels()
{
    // Finds the panels that exist now. One that is created later would have to be connected by
    // itself.
    for (TSalePanel *panel : findChildren<TSalePanel *>()) {
        connect(panel, &TSalePanel::Changed, this, &TDocumentoSaidaDlg::ShowPanels);
        connect(panel, &TSalePanel::Finished, entry, &TSaleLineEntry::Resume);
    }
    connect(entry->QueryDocDump, &TSaleLineModel::LinesChanged, totals, &TSaleTotals::Show);
    // While a line is still being edited ShowDoc is enough; the full Show follows when the
    // document's lines change.
    connect(entry, &TSaleLineEntry::Edited, totals, &TSaleTotals::ShowDoc);
    connect(entry->QueryDocDump, &TSaleLineModel::LinesChanged, pendingBills, &TPendingBills::Show);
    // Deleting the last imported line frees the client and the import.
    connect(entry->QueryDocDump, &TSaleLineModel::LinesChanged, this, [this] {
        // Acts just at the moment when the import becomes possible again, so that other line
        // changes do not redraw the client and the buttons.
        if (!btnImportar->isEnabled() && SaleAccess(m_sale).import) {
            party->Show();
            ShowButtons();
        }
    });
    connect(entry, &TSaleLineEntry::HintChanged, this, &TDocumentoSaidaDlg::ShowRemark);
    connect(entry->QueryDocDump, &TSaleLineModel::LinesChanged, this, &TDocumentoSaidaDlg::ShowRemark);
    connect(entry, &TSaleLineEntry::ImportWanted, this, &TDocumentoSaidaDlg::btnImportarClick);
    connect(party, &TSaleParty::ClientChosen, terms, &TSaleTerms::LoadVehicles);
    connect(party, &TSaleParty::ClientChosen, this, &TDocumentoSaidaDlg::ShowClientTab);
    // After a choice with the mouse the next letters belong to the lines, not to the list's search.
    for (QComboBox *list : findChildren<QComboBox *>()) {
        // One flag for each list. A press in the open list sets it and the choice that follows
        // clears it, so a choice by keyboard finds it false and leaves the focus where it is.
        const auto clicked = std::make_shared<bool>();
        connect(list->view(), &QAbstractItemView::pressed, this, [clicked] { *clicked = true; });
        connect(list, &QComboBox::activated, this, [this, clicked] {
            if (std::exchange(*clicked, false))
                entry->Resume();
        });
    }
}

void TDocumentoSaidaDlg::ConnectButtons()
{
    // An exception must not escape from a slot into Qt's event loop, so the work is wrapped here,
    // once for all the buttons.
    const auto onClick = [this](QAbstractButton *button, const std::function<void()> &work) {
        connect(button, &QAbstractButton::clicked, this, [this, work] { TellFailureOf(this, work); });
    };
    onClick(btnImportar, [this] { btnImportarClick(); });
    onClick(btAssistente, [this] { sources->btAssistenteClick(); });
    onClick(btContasPend, [this] { pendingBills->btContasPendClick(); });
    onClick(btnObservacoes, [this] { btnObservacoesClick(); });
    onClick(btnCIUSPT, [this] { btnCIUSPTClick(); });
    onClick(btFrmExpand, [this] { btFrmExpandClick(); });
    for (QPushButton *button : {btnGuardar, btTalao, btEmitir})
        onClick(button, [this, button] { btEmitirClick(button); });
}

void TDocumentoSaidaDlg::ConnectKeys()
{
    const auto onKey = [this](const QKeySequence &key, const std::function<void()> &work) {
        connect(new QShortcut(key, this), &QShortcut::activated, this, [this, work] { TellFailureOf(this, work); });
    };
    onKey(Qt::Key_F3, [this] { entry->SearchArticle(); });
    onKey(Qt::Key_F6, [this] { entry->GoToQuantity(); });
    onKey(Qt::ALT | Qt::Key_L, [this] { entry->Resume(); });
    onKey(Qt::CTRL | Qt::Key_Tab, [this] {
        // The remainder leads from the last tab back to the first: of four, index 3 goes to 0.
        TabEnderecos->setCurrentIndex((TabEnderecos->currentIndex() + 1) % TabEnderecos->count());
        TabEnderecos->setFocus();
    });
}

void TDocumentoSaidaDlg::OnShow()
{
    ShowButtons();
    entry->Resume();
}

void TDocumentoSaidaDlg::ShowSale()
{
    // The grid's model must be reset before the panels read the sale, as its counts of rows still
    // belong to the lines it had before.
    entry->QueryDocDump->Reload();
    ShowPanels();
}

// For a sale whose contents were replaced as a whole. No ClientChosen was sent for its client, so
// the vehicles and the tab are brought up to date here.
void TDocumentoSaidaDlg::ShowFilledSale()
{
    ShowSale();
    terms->LoadVehicles();
    ShowClientTab();
    entry->Resume();
}

// Draws everything anew from the sale without resetting the grid, so an edit in progress and the
// cursor in the lines are kept.
void TDocumentoSaidaDlg::ShowPanels()
{
    heading->Show();
    party->Show();
    terms->Show();
    entry->Show();
    totals->Show();
    pendingBills->Show();
    ShowButtons();
}

void TDocumentoSaidaDlg::ShowButtons()
{
    const TSaleAccess access = SaleAccess(m_sale);
    // Hidden when there is nothing to import or duplicate for this document; merely disabled while
    // the state of the sale forbids it.
    btnImportar->setVisible(!lineMenu->Importar1->isEmpty() || !lineMenu->Duplicar1->isEmpty());
    btnImportar->setEnabled(access.import);
    btAssistente->setVisible(m_sale.IsSupplierOrder() && access.lines);
    btContasPend->setVisible(m_sale.IsNew() && !m_sale.IsTemplate());
    btContasPend->setEnabled(OffersPendingBills(m_sale));
    // The link may be empty. Hiding the button is what keeps btnCIUSPTClick from calling it then.
    btnCIUSPT->setVisible(Links().editEInvoiceTexts && !m_sale.IsTemplate()
                          && !InvoiceDocTypeCode(m_sale.Type()).isEmpty());
    // Notes that can no longer be changed can still be read, if there are any.
    btnObservacoes->setEnabled(access.header || !m_sale.doc.notes.isEmpty());
    ShowRemark();
    btnGuardar->setVisible(access.header);
    btEmitir->setVisible(!m_sale.IsTemplate() && !m_sale.frozen);
    // Asks isHidden, not isVisible: before the form is on the screen isVisible is false for all
    // its children, and the receipt button would be hidden at the first call.
    btTalao->setVisible(!btEmitir->isHidden() && !PrintSettings().ticketPrinter.isEmpty());
    if (!access.header)
        btCancelar->setText("Fecha&r");
}

// Under the lines: what has to be typed next, the user's own notes, or the keys.
void TDocumentoSaidaDlg::ShowRemark()
{
    const bool typesLines = SaleAccess(m_sale).lines;
    const QString urgent = typesLines ? entry->Hint() : QString();
    const QString notes = m_sale.doc.notes.simplified();
    // The entry's hint goes first, then the notes. The keys appear when there are no notes and
    // lines can be typed. The notes are shown with their line breaks folded into blanks; the
    // tooltip has them in full.
    Observacoes->setText(!urgent.isEmpty() ? urgent : notes.isEmpty() && typesLines ? HintFor(m_sale) : notes);
    Observacoes->setStyleSheet(urgent.isEmpty() ? "" : "color: palette(bright-text); font-weight: 600;");
    Observacoes->setToolTip(PlainHint(m_sale.doc.notes));
}

void TDocumentoSaidaDlg::ShowClientTab()
{
    const bool blocked = m_sale.IsNew() && m_sale.client.credit.control == TSaleCredit::Blocked;
    // A blocked client brings up the tab with the credit, but in a new document only: in a stored
    // one there is nothing left to decide.
    TabEnderecos->setCurrentIndex(blocked ? OthersTab : m_sale.IsInbound() ? LoadingTab : DeliveryTab);
}

// Enter walks the fields and ends in the lines. It never issues.
void TDocumentoSaidaDlg::keyPressEvent(QKeyEvent *event)
{
    // Ctrl has to be the one key held. The key goes through the button's click, so it obeys the
    // same guard, and it does nothing where the button is hidden.
    if (IsEnter(event) && HeldKeys(event) == Qt::ControlModifier) {
        QPushButton *button = m_sale.IsTemplate() ? btnGuardar : btEmitir;
        if (button->isVisible())
            button->click();
    } else if (IsEnter(event) && party->NIF->hasFocus()) {
        // From the client's tax number Enter leads straight to the lines, past the fields that
        // would follow.
        entry->Resume();
    } else {
        TGrlForm::keyPressEvent(event);
    }
}

void TDocumentoSaidaDlg::btnImportarClick()
{
    // ImportWanted comes here without a click, so the state of the button has to be tested.
    // TakeInput stands last because it changes the sale: it must not run when there is nothing to
    // open.
    if (!btnImportar->isVisible() || !btnImportar->isEnabled() || !TakeInput())
        return;
    // The sources come first: a duplicate chosen by mistake leaves its source open, to be invoiced again.
    QMenu menu(this);
    menu.setToolTipsVisible(true);
    GoByLetters(&menu);
    menu.addActions(lineMenu->Importar1->actions());
    if (!lineMenu->Duplicar1->isEmpty()) {
        menu.addSeparator();
        menu.addMenu(lineMenu->Duplicar1)->setToolTip("Só copia as linhas: o documento de origem fica como está");
    }
    // With the first source active, Enter takes it at once. When there are duplicates alone
    // nothing is preselected.
    if (!lineMenu->Importar1->isEmpty())
        menu.setActiveAction(menu.actions().first());
    // The button is in the bottom row, so the menu opens upwards by its own height.
    menu.exec(btnImportar->mapToGlobal(QPoint(0, -menu.sizeHint().height())));
}

void TDocumentoSaidaDlg::btnObservacoesClick()
{
    // A reference into the sale: the box works on the notes themselves, and nothing has to be
    // copied back.
    QString &notes = m_sale.doc.notes;
    if (!SaleAccess(m_sale).header)
        ShowGrlMessage(notes, GrlKind::Information, gbOk, {.caption = "Observações", .owner = this});
    else if (GrlInputBox("Observações:", notes, {.caption = "Observações", .owner = this, .maxLength = LongestNotes})
             == mrOk)
        MarkModified();
    ShowButtons();
}

void TDocumentoSaidaDlg::btnCIUSPTClick()
{
    if (Links().editEInvoiceTexts(m_sale.doc.eInvoice, SaleAccess(m_sale).header, this))
        MarkModified();
}

void TDocumentoSaidaDlg::btFrmExpandClick()
{
    // Read before the change; the glyph and the tooltip then name the way back.
    const bool expand = !isMaximized();
    setWindowState(expand ? Qt::WindowMaximized : Qt::WindowNoState);
    LoadResGlyph(btFrmExpand, expand ? "down" : "up");
    btFrmExpand->setToolTip(expand ? "Comprimir detalhe" : "Expandir detalhe");
}

// Completes the input in order: the fields, then the row in edit, then the question of kept
// prices. The first that fails stops the rest, and the caller must not go on with the sale.
bool TDocumentoSaidaDlg::TakeInput()
{
    return AcceptValues() && entry->DBGridDump->Submit() && !entry->TellKeptPrices();
}

void TDocumentoSaidaDlg::btEmitirClick(const QPushButton *pressed)
{
    // The three buttons share the guard of btEmitir, so a second press on any of them does nothing
    // while the first is at work.
    const TButtonGuard guard(btEmitir);
    if (!guard)
        return;
    const QScopedValueRollback<const QWidget *> atWork(TKeysInTurn::atWork, this);
    // Taken before Issue, since storing may change the sale. The print has to know whether the
    // document was new when the button was pressed.
    const TSaleMode mode = m_sale.mode;
    // A consulted sale is not stored again but goes straight to the print.
    if (mode != TSaleMode::Consult && !Issue())
        return;
    // What is stored stays so, whatever becomes of the print.
    if (pressed != btnGuardar)
        TellFailureOf(this, [&] { PrintStoredSale(m_sale, {mode == TSaleMode::New, pressed == btTalao}, this); });
    // After printing a consulted sale m_stored is still false, and the form stays open.
    if (!m_stored)
        return;
    TellTypedMeanwhile(this);
    CloseWith(mrOk);
}

bool TDocumentoSaidaDlg::Issue()
{
    if (!TakeInput())
        return false;
    TSaleAsk ask(m_sale, this);
    // Asked beforehand, because once stored the sale may no longer count as new. Templates and
    // changes to stored documents are not named at the end of the session.
    const bool issues = m_sale.IsNew() && !m_sale.IsTemplate();
    const TVerdict refusal = IssueSale(m_sale, ask);
    m_stored = !refusal;
    if (m_stored && issues)
        NameAtSessionEnd(DocTypeName(m_sale.Type()) + " nº " + FormatDocNumber(m_sale.doc.issue.number));
    if (refusal)
        ShowIssueRefusal(*refusal);
    else
        TellFailureOf(this, [this] { ShowSale(); });
    return m_stored;
}

void TDocumentoSaidaDlg::ShowIssueRefusal(const TRefusal &refusal)
{
    // The checks tidy the sale. When the server is gone the refusal says so, and once is enough.
    try {
        ShowSale();
    } catch (const EDatabaseError &) {
    }
    // The focus goes to the lines before the message, and the refused row is sought after it, so
    // the cursor ends on that row's quantity. A negative row means that the refusal concerns no
    // line.
    entry->Resume();
    ShowRefusal(refusal);
    if (refusal.row >= 0)
        entry->DBGridDump->GoTo(refusal.row, SaleColumn::Quantity);
    // No button takes the focus, so the one that is wanted is pressed.
    if (refusal.control == party->btnEntidade->objectName()) {
        entry->Resume();
        party->btnEntidade->click();
    }
}

// Puts an unfinished new sale aside and returns where it was kept; empty when there was nothing to
// keep or it could not be kept.
QString TDocumentoSaidaDlg::KeepWork()
{
    if (m_stored || !m_sale.IsNew())
        return {};
    // The field with the focus may hold text that has not reached the sale yet. The line in edit
    // comes along through SaleAsTyped.
    if (auto *edit = qobject_cast<TValueEdit *>(focusWidget()))
        edit->Commit();
    const QString place = ParkForNextLogin(entry->SaleAsTyped());
    // Counts as stored once parked, so that OnCloseQuery lets the form go without a question.
    m_stored = !place.isEmpty();
    return place;
}

bool TDocumentoSaidaDlg::OnCloseQuery()
{
    // Nothing can be lost here. A changed stored sale asks before its changes are dropped, and a
    // new one asks whether to cancel the document.
    if (m_stored || m_sale.mode == TSaleMode::Consult)
        return true;
    if (!m_sale.IsNew())
        return !IsModified() || ConfirmDiscarding();
    if (!ConfirmCancelling())
        return false;
    // Runs after the user has agreed to cancel. If it fails he is told, and the form closes all
    // the same.
    TellFailureOf(this, [this] { GiveUpResumedBill(m_sale); });
    return true;
}

bool TDocumentoSaidaDlg::ConfirmCancelling()
{
    // Without lines there is no work to lose, so neither the question nor the authorisation is
    // needed.
    if (m_sale.doc.lines.rows.empty())
        return true;
    QString question = "Confirma cancelar documento?";
    if (m_sale.resumedBill != 0)
        question += "\r\rA conta pendente é eliminada. Para a manter, responder Não e voltar a pô-la de lado.";
    if (ShowGrlMessage(question, GrlKind::Confirmation, gbYes | gbNo | gbEnterNo, {.owner = this}) != mrYes)
        return false;
    // Whoever may not change prices needs an authorisation to cancel as well. It is asked for
    // after the confirmation, so that answering No does not call for it.
    return m_sale.mayChangePrices || AuthoriseOperation(false, "Cancelar Documento");
}
