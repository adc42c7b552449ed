/*
 * Runs the window in which a receipt, compensation or rectification is filled in and issued, or a
 * stored one is shown and printed. Both uses work on one TReceiptDraft: the controls write into
 * it, and ShowHeading, ShowAmounts and ShowPayment display it. A change of amounts in the grid
 * comes back through AmountsChanged to ShowAmounts, which also renews the payment until the user
 * has typed one. The three saving buttons meet in btGuardarClick; Save has the grid and the values
 * accepted before SaveReceipt posts, and only then is anything printed.
 */
#include "receivables/receipt/docpagdlg.h"

#include "certification/seal.h"
#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/login/authorisation.h"
#include "frame/values/period.h"
#include "platform/text/foreign.h"
#include "platform/text/mask.h"
#include "printing/settings/printsettings.h"
#include "receivables/receipt/receiptposting.h"
#include "receivables/receipt/receiptprint.h"

#include <QLayout>

static constexpr const char *Look = R"(
    #lbTitulo { font-size: 16pt; font-weight: 600; }
    #DocEstado { background: palette(midlight); border-radius: 4px; padding: 2px 6px; }
    #DocEstado[notable="true"] { background: #b3261e; color: white; }
    #DocNumero, #DocData, #lbCliNum, #lbCliNome, #lbCliNif { font-weight: 600; }
    #Label3 { color: palette(dark); }
    #pTotal { background: palette(highlight); border-radius: 7px; }
    #pTotal QLabel { color: palette(highlighted-text); font-size: 12pt; }
    #pTotal #lbTotDocPag { font-size: 24pt; font-weight: 700; }
)";

static constexpr int LongestDescription = 100;
static constexpr int LongestBank = 50;
static constexpr int LongestNotes = 250;
static constexpr int LongestOriginal = 40;

// Takes over the header and the settled documents only; the rest of the draft keeps its defaults.
static TReceiptDraft DraftToShow(const TReceipt &stored)
{
    TReceiptDraft draft{.header = stored.header};
    for (const TReceiptLine &line : stored.DocLines())
        draft.docs.push_back(line.doc);
    return draft;
}

TDocPagDlg::TDocPagDlg(TReceiptDraft draft, QWidget *owner) : TGrlForm(owner), m_draft(std::move(draft))
{
    BuildLayout();
    PrepareButtons();
    PreparePayment();
    ShowClient();
    ShowHeading();
    ShowAmounts();
    // The signals are connected after the first display, so filling the window does not mark it as
    // modified.
    connect(pSerie, &TSeriesBox::SeriesChosen, this, &TDocPagDlg::ShowHeading);
    connect(DBGridDump->QueryDocDump, &TSettledModel::AmountsChanged, this, &TDocPagDlg::MarkModified);
    connect(DBGridDump->QueryDocDump, &TSettledModel::AmountsChanged, this, &TDocPagDlg::ShowAmounts);
    connect(DBGridDump, &TSettledGrid::Finished, lstModPag, qOverload<>(&QWidget::setFocus));
    DBGridDump->setFocus();
}

// Builds the same window as for a new draft, then hides or locks what a stored receipt does not
// allow to change. The steps below must follow the delegated constructor, because they override
// what it displayed.
TDocPagDlg::TDocPagDlg(const TReceipt &stored, QWidget *owner) : TDocPagDlg(DraftToShow(stored), owner)
{
    const TClientDoc &header = stored.header;
    const bool intact = VerifyDocSeal(header.code, true);
    DocEstado->setText(stored.StateName() + (intact ? "" : " (conteúdo diferente do original)"));
    DocEstado->setProperty("notable", !intact || header.state == DocState::Cancelled);
    DocEstado->setToolTip(PlainHint(header.cancelReason));
    DocEstado->show();
    // Replaces the draft's total, which ShowAmounts wrote here during construction.
    lbTotDocPag->setText(FormatMask(Company().mask1, stored.ShownTotal()));
    for (QWidget *control : std::initializer_list<QWidget *>{pSerie, btGuardar, lbAjuda, btExcluir})
        control->hide();
    // A receipt whose content differs from the original can be looked at but not printed: both
    // printing buttons go.
    btEmis->setVisible(intact);
    // This button is only ever hidden here, not shown, because PrepareButtons hides it where no
    // ticket printer is set.
    if (!intact)
        btTalao->hide();
    btCancel->setText("&Fechar");

    DescrPag->setReadOnly(true);
    edObserv->setReadOnly(true);
    lstModPag->setEnabled(false);
    lstBancos->setEnabled(false);
    ChequeData->setEnabled(false);

    // The text after the first dash names the original, cut to 40 characters: "1-ABC/12" gives
    // "Original: ABC/12". Without a dash the number stays plain text.
    if (const qsizetype dash = header.issue.hashControl.indexOf('-'); dash >= 0) {
        const QString original = "Original: " + header.issue.hashControl.mid(dash + 1, LongestOriginal);
        DocNumero->setToolTip(PlainHint(original));
        DocNumero->setText("<a href=\"original\">" + DocNumero->text() + "</a>");
        // The lambda holds its own copy of the text, as the local one is gone by the time of the
        // click.
        connect(DocNumero, &QLabel::linkActivated, this,
                [this, original] { ShowGrlMessage(original, GrlKind::Information, gbOk, {.owner = this}); });
    }
}

// Inside this class the name means the member, so the free function that lays out pTotal is called
// with a leading "::".
void TDocPagDlg::BuildLayout()
{
    setStyleSheet(Look);
    ::BuildLayout(pTotal, Row{m_draft.IsRectification() ? "I.V.A." : "Total", Stretch, lbTotDocPag});
    SetLayout(Column{
        Row{lbTitulo, DocEstado, Stretch, "Número", DocNumero, Space(8), "Data", DocData},
        Row{"Cliente", lbCliNum, Fill(lbCliNome), "NIF", lbCliNif},
        Row{pSerie, Stretch},
        Fill(DBGridDump),
        Row{lbAjuda, Stretch, btExcluir},
        Row{Fill(PaymentPicture()), Space(16), Column{Stretch, pTotal}},
        Row{Stretch, btGuardar, btTalao, btEmis, btCancel},
    });
    // pTotal has a layout only since the call at the top; before it, layout() would return null.
    pTotal->layout()->setContentsMargins(16, 8, 16, 8);
    pTotal->setMinimumWidth(280);
    DocEstado->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    DocEstado->setText("Recuperação de documento");
    DocEstado->setProperty("notable", true);
    DocEstado->setVisible(m_draft.inRecovery);
    lbAjuda->setVisible(!m_draft.IsRectification());
    DBGridDump->SetEmptyText(m_draft.IsRectification() ? "Nenhum documento por liquidar há mais de 12 meses."
                                                       : "Nenhum documento para liquidar.");
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    resize(880, 600);
}

// A rectification has no payment, only a reference and notes. DescrPag serves both pictures and is
// stored as the cheque number in either.
LayoutItem TDocPagDlg::PaymentPicture() const
{
    if (m_draft.IsRectification())
        return Fields{{"Referência", DescrPag}, {"Observações", edObserv}};
    return Fields{
        {"&Modo de pagamento", lstModPag},
        {"&Descrição / nº cheque", DescrPag},
        {"&Banco cheque", lstBancos},
        {"Data cheque", Row{ChequeData, Stretch}},
    };
}

void TDocPagDlg::PrepareButtons()
{
    const std::pair<QPushButton *, const char *> saving[] = {
        {btGuardar, "save"}, {btTalao, "receipt"}, {btEmis, "print"}};
    // The three buttons share one handler, which tells them apart by the pointer.
    for (const auto &[button, glyph] : saving) {
        LoadResGlyph(button, glyph);
        connect(button, &QPushButton::clicked, this,
                [this, button] { TellFailureOf(this, [&] { btGuardarClick(button); }); });
    }
    btTalao->setVisible(!PrintSettings().ticketPrinter.isEmpty());
    btGuardar->setToolTip("Emitir sem imprimir");
    LoadResGlyph(btCancel, "cancel");
    SetDefaultButton(btEmis);
    SetCancelButton(btCancel);
    SetModalResult(btCancel, mrCancel);

    if (m_draft.IsRectification()) {
        btExcluir->setText("Incluir &rest.");
        btExcluir->setToolTip("Incluir documentos restantes, não retificados");
    } else {
        btExcluir->setToolTip("Excluir restantes não marcados\nMarcar com a barra de espaços, ou com Ctrl e um clique");
    }
    // Who types on with Tab and Enter would press it.
    btExcluir->setFocusPolicy(Qt::ClickFocus);
    connect(btExcluir, &QPushButton::clicked, this, [this] { TellFailureOf(this, [this] { btExcluirClick(); }); });
}

void TDocPagDlg::PreparePayment()
{
    lstModPag->SetChoices({.table = "MODOPAG", .key = "CODIGO_MODO_PAG", .activeColumn = "MDP_ATIVO"});
    lstBancos->setEditable(true);
    // Any bank may be typed, not only those listed; NoInsert keeps typed names out of the list.
    lstBancos->setInsertPolicy(QComboBox::NoInsert);
    lstBancos->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    lstBancos->lineEdit()->setMaxLength(LongestBank);
    for (const TRow &bank : ReadRows("SELECT DESCRICAO FROM BANCOS WHERE BNC_ATIVO = 'S' AND ID_EMPRESA = :EMPRESA"
                                     " ORDER BY DESCRICAO COLLATE WIN_PTBR",
                                     {{"EMPRESA", Company().id}}))
        lstBancos->addItem(bank.Text("DESCRICAO"));
    DescrPag->setMaxLength(LongestDescription);
    edObserv->setMaxLength(LongestNotes);
    ChequeData->SetOptional(m_draft.IsStored());

    // Whichever field changes, the payment is copied as a whole. From then on paymentTyped keeps
    // ShowAmounts from overwriting what the user entered.
    const auto take = [this] {
        m_draft.paymentTyped = true;
        m_draft.header.paymentMode = lstModPag->Key();
        m_draft.header.cheque = {lstBancos->currentText(), DescrPag->text(), ChequeData->Date()};
        m_draft.header.notes = edObserv->text();
    };
    // This connection must stay ahead of the next one: Qt calls slots in the order of connecting,
    // and EnableCheque reads the payment mode that take has just stored.
    connect(lstModPag, &TKeyCombo::KeyChosen, this, take);
    connect(lstModPag, &TKeyCombo::KeyChosen, this, [this] { TellFailureOf(this, [this] { EnableCheque(); }); });
    connect(lstBancos, &QComboBox::editTextChanged, this, take);
    connect(ChequeData, &TDateEdit::DateEdited, this, take);
    // textEdited is not emitted by setText, so ShowPayment can fill these fields without their
    // counting as typed.
    connect(DescrPag, &QLineEdit::textEdited, this, take);
    connect(edObserv, &QLineEdit::textEdited, this, take);
}

void TDocPagDlg::ShowClient()
{
    const TClientDoc &header = m_draft.header;
    lbCliNum->setText(LookupText("NUMERO", "CLIENTES", "CODIGO_CLIENTE", header.client));
    // By default a QLabel guesses the format, and a name that looks like markup would be rendered
    // as such.
    lbCliNome->setTextFormat(Qt::PlainText);
    // The width of the text is ignored, so a long name does not widen the window.
    lbCliNome->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    lbCliNome->setText(header.name);
    lbCliNif->setTextFormat(Qt::PlainText);
    lbCliNif->setText(header.taxNumber);
}

// Also runs when another series is chosen and after an attempt to save, as the number shown
// depends on both.
void TDocPagDlg::ShowHeading()
{
    const TClientDoc &header = m_draft.header;
    setWindowTitle(ReceiptCaption(header.type));
    lbTitulo->setText(windowTitle());
    pSerie->Show();
    DocData->setText(DateText(header.issueDate));
    QString placeholder = NumberPlaceholder(m_draft.series.Chosen(), m_draft.workDay);
    // The slash goes before the first "n" of the placeholder: "26nnnn" is shown as "26/nnnn".
    DocNumero->setText(m_draft.IsStored() ? FormatDocNumber(header.issue.number)
                                          : placeholder.insert(placeholder.indexOf('n'), '/'));
}

void TDocPagDlg::ShowAmounts()
{
    lbTotDocPag->setText(FormatMask(Company().mask1, m_draft.Total()));
    // A new draft without amounts cannot be issued, while a stored receipt can be printed whatever
    // it holds.
    for (QPushButton *button : {btGuardar, btTalao, btEmis})
        button->setEnabled(m_draft.IsStored() || m_draft.HasAmounts());
    // With a single document there is no rest to exclude, so the button then shows only if
    // hasYoungerDocs is set.
    const bool excludes = m_draft.docs.size() > 1 && m_draft.header.type == ClientType::Receipt;
    btExcluir->setVisible(excludes || m_draft.hasYoungerDocs);
    if (!m_draft.paymentTyped)
        TellFailureOf(this, [this] { ShowPayment(); });
}

void TDocPagDlg::ShowPayment()
{
    const TClientDoc &header = m_draft.header;
    // editTextChanged is emitted for changes by the program too. Without the blocker, take would
    // run halfway through, set paymentTyped and copy fields not yet filled back into the draft.
    const QSignalBlocker quiet(lstBancos);
    lstModPag->SetKey(header.paymentMode);
    DescrPag->setText(header.cheque.number);
    lstBancos->setCurrentIndex(-1);
    lstBancos->setEditText(header.cheque.bank);
    // Puts the cursor at the start, so a long name shows its beginning.
    lstBancos->lineEdit()->home(false);
    ChequeData->SetDate(header.cheque.date);
    edObserv->setText(header.notes);
    EnableCheque();
}

void TDocPagDlg::EnableCheque()
{
    const bool cheque = IsChequeMode(m_draft.header.paymentMode);
    lstBancos->setEnabled(cheque);
    ChequeData->setEnabled(cheque);
}

// Changes to the list of documents go through here, so that the model, the cursor and the totals
// follow the draft.
void TDocPagDlg::ChangeDocs(const std::function<void()> &change)
{
    // Read before the change, which may move rows. Without a current row the index gives -1, and
    // the first row is used.
    const int row = std::max(0, DBGridDump->currentIndex().row());
    DBGridDump->QueryDocDump->Change(change);
    DBGridDump->GoToRow(row);
    ShowAmounts();
}

void TDocPagDlg::btExcluirClick()
{
    // A value still being edited has to reach the draft first; if the grid does not accept it,
    // nothing is excluded or included.
    if (!DBGridDump->Submit())
        return;
    // The marks are row numbers of the list as it stands, so they are taken before it changes.
    const QList<int> marked = DBGridDump->MarkedRows();
    ChangeDocs([&] { m_draft.IsRectification() ? IncludeRest(m_draft) : ExcludeRest(m_draft, marked); });
    MarkModified();
    DBGridDump->setFocus();
}

void TDocPagDlg::btGuardarClick(const QPushButton *sender)
{
    // One guard for the three buttons: events run while a posting waits for another workstation.
    const TButtonGuard guard(btGuardar);
    // A stored receipt skips Save and goes straight to printing. When Save fails the window stays
    // open, because the guard that closes it is set up only below.
    if (!guard || (!m_draft.IsStored() && !Save()))
        return;
    // A receipt that is stored stays so, whatever becomes of its print.
    const QScopeGuard closes([this] { CloseWith(mrOk); });
    TWindowAsk ask(this);
    if (sender != btGuardar)
        PrintReceipt(ReceiptCode(), ask, {.ticket = sender == btTalao});
}

bool TDocPagDlg::Save()
{
    // The values are looked at only once the grid has accepted its own.
    if (!DBGridDump->Submit() || !AcceptValues())
        return false;
    TWindowAsk ask(this);
    const TVerdict refusal = SaveReceipt(m_draft, ask);
    // Comes before the verdict is examined, so the heading follows the draft after a refusal too.
    ShowHeading();
    if (!refusal)
        return true;
    // A row of 0 or more points at the document that caused the refusal. The cursor moves there
    // first, since ChangeDocs returns to the row it finds current, and the listed documents are
    // then refreshed.
    if (refusal->row >= 0) {
        DBGridDump->GoToRow(refusal->row);
        ChangeDocs([this] { RefreshListedDocs(m_draft); });
    }
    ShowAmounts();
    // Told last, when the window already shows the refreshed amounts.
    ShowRefusal(*refusal);
    return false;
}
