/*
 * Shows a purchase with its supplier, terms, lines and totals, and stores or prints it. Handlers
 * write straight into m_purchase, and the Show methods copy it back into the controls, so
 * ShowPurchase brings the window up to date after a larger change. Lines are edited in modal
 * dialogs on a copy, which EditLines takes over before it recalculates the totals. EditLines and
 * Save call AcceptValues first, so that what is still being typed reaches the purchase before it
 * is used.
 */
#include "purchases/form/documentoentradadlg.h"

#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/company/modules.h"
#include "frame/company/numbering.h"
#include "frame/dialogs/seleccaodlg.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/links.h"
#include "frame/login/authorisation.h"
#include "frame/menus/mainwindow.h"
#include "masterdata/suppliers/supplierslist.h"
#include "platform/forms/scanguard.h"
#include "platform/text/foreign.h"
#include "purchases/form/docassocfornec.h"
#include "purchases/form/docentmercdlg.h"
#include "purchases/form/etiq2std.h"
#include "purchases/print/purchaseprint.h"
#include "purchases/purchaseposting.h"
#include "sales/form/articlesearch.h"

static constexpr const char *Look = R"(
    #lbTitulo { font-size: 16pt; font-weight: 600; }
    #DocEstado, #lbIvaInc { background: palette(midlight); border-radius: 4px; padding: 2px 6px; }
    #DocNumero, #DocData, #VALOR_TOTAL1, #VALOR_TOTAL2 { font-weight: 600; }
    #Nome { font-size: 12pt; font-weight: 600; }
    #Observacoes, #FuncEmiss, #lbLinhas, #lbMoeda1, #lbMoeda2 { color: palette(dark); }
)";

static constexpr int LongestReference = 20;
static constexpr int LongestNotes = 250;
static constexpr int AmountWidth = 150;
static constexpr int NarrowestField = 70;

TDocumentoEntradaDlg::TDocumentoEntradaDlg(TPurchase purchase, QWidget *owner)
    : TGrlForm(owner), m_purchase(std::move(purchase))
{
    setStyleSheet(Look);
    // Lines are only shown in this window, so the model gets nobody to put questions to.
    QueryDocDumpAux = new TPurchaseLineModel(m_purchase, nullptr, this);
    BuildLayout();
    PrepareHeader();
    PrepareTotals();
    PrepareButtons();
    ShowPurchase();
}

void TDocumentoEntradaDlg::BuildLayout()
{
    // Only the captions depend on this. The same two controls hold the reference and due date, or
    // the number and date of the consignment.
    const bool due = m_purchase.FallsDue();
    const auto heading = [this](const char *text) { return Make<QLabel>("lbTotal", text); };
    SetLayout(Column{
        Row{lbTitulo, DocEstado, Stretch, "Número", DocNumero, Space(8), "Registo", DocData},
        Row{
            Fill(Column{Row{btFornecedor, btFichas, Stretch}, Nome, Row{Numero, NIF, Stretch}, Morada, Localidade,
                        Stretch},
                 3),
            Fill(Fields{{"Data de emissão", DocDataEmiss},
                        {due ? "Referência" : "Nº Consignação", NRef},
                        {"Cond. pagamento", COND_PAG},
                        {due ? "Vencimento" : "Data Consignação", DocDataVenc}},
                 3),
            Space(4),
            Fill(Column{Fields{{"Modo pagamento", MODO_PAG},
                               {"Modo expedição", MODO_EXP},
                               {"Código Projeto", Row{Fill(CodProj), btProjectos}}},
                        Stretch},
                 3),
        },
        Group{pEntrega, Row{Fill(Morada_Ent, 3), Fill(CPostal_ENT), Fill(Local_Ent, 2)}},
        Row{btMercadoria, btAssociados, btObservacoes, Fill(Observacoes), lbIvaInc},
        Fill(DBGridLinhas),
        Row{
            Fill(lbLinhas),
            Grid{
                {"", heading("Total IVA Calc.:"), heading("Total Calculado:"), heading("Total IVA Doc.:"),
                 heading("Total Docum.:")},
                {lbMoeda1, VALOR_IVA_Calc1, VALOR_TOTAL_Calc1, VALOR_IVA1, VALOR_TOTAL1},
                {lbMoeda2, VALOR_IVA_Calc2, VALOR_TOTAL_Calc2, VALOR_IVA2, VALOR_TOTAL2},
            },
        },
        Row{btEtiquetas, Fill(FuncEmiss), btEmitir, btGuardar, btCancelar},
    });
    resize(1100, 720);
}

// The form is the context object, so the connection ends with it. The inner lambda takes no
// arguments, so signals of different signatures can share the same kind of work.
template <class Control, class Signal>
void TDocumentoEntradaDlg::On(Control *control, Signal signal, const std::function<void()> &work)
{
    connect(control, signal, this, [this, work] { TellFailureOf(this, work); });
}

void TDocumentoEntradaDlg::PrepareHeader()
{
    // The handlers below keep this reference and the addresses of the texts in it. They stay valid
    // because EditLines assigns to m_purchase in place; moving the purchase to another object
    // would leave them dangling.
    TSupplierDoc &doc = m_purchase.doc;
    // These texts come from the data, so plain format keeps a "<" in a name from being read as
    // markup. The ignored width lets a long text be cut instead of widening the window.
    for (QLabel *label : {Nome, Morada, Localidade, Observacoes, FuncEmiss}) {
        label->setTextFormat(Qt::PlainText);
        label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    }
    lbTitulo->setMinimumWidth(1);
    for (QWidget *control : std::initializer_list<QWidget *>{COND_PAG, MODO_PAG, MODO_EXP, CodProj, NRef})
        control->setMinimumWidth(NarrowestField);
    DocEstado->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    // QLineEdit cuts off what exceeds its maximum length. A stored reference of 26 characters
    // therefore raises the limit from 20 to 26 and is shown whole, while a shorter one leaves it
    // at 20.
    const std::tuple<QLineEdit *, QString *, int, const char *> texts[] = {
        {NRef, &doc.reference, std::max(LongestReference, int(doc.reference.size())), ""},
        {Morada_Ent, &doc.delivery.street, 250, "Morada"},
        {Local_Ent, &doc.delivery.town, 150, "Local"},
        {CPostal_ENT, &doc.delivery.postalCode, 50, "Código Postal"}};
    for (const auto &[edit, text, length, hint] : texts) {
        edit->setMaxLength(length);
        edit->setPlaceholderText(hint);
        // textEdited follows only the user's typing and not setText, so ShowSupplier can fill
        // these fields without writing back into the purchase.
        On(edit, &QLineEdit::textEdited, [edit, text] { *text = edit->text(); });
    }
    pEntrega->setVisible(doc.type == SupplierType::ReturnNote);

    COND_PAG->SetChoices({.table = "COND_PAG", .key = "CODIGO_COND_PAG", .activeColumn = "CNDP_ATIVO"});
    MODO_PAG->SetChoices({.table = "MODOPAG", .key = "CODIGO_MODO_PAG", .activeColumn = "MDP_ATIVO"});
    MODO_EXP->SetChoices({.table = "MODOEXP", .key = "CODIGO_MODO_EXP", .activeColumn = "MDE_ATIVO"});
    // The heading of a new purchase shows the year of issue, and the due date is seen from the
    // date of issue, so both parts are shown again.
    On(DocDataEmiss, &TDateEdit::DateEdited, [this] {
        SetIssueDate(m_purchase, DocDataEmiss->Date());
        ShowHeading();
        ShowTerms();
    });
    On(DocDataVenc, &TDateEdit::DateEdited, [this] {
        SetDueDate(m_purchase, DocDataVenc->Date());
        ShowTerms();
    });
    On(COND_PAG, &TKeyCombo::KeyChosen, [this] {
        SetPaymentTerm(m_purchase, COND_PAG->Key());
        DocDataVenc->SetDate(m_purchase.doc.dueDate);
        ShowTerms();
    });
    On(MODO_PAG, &TKeyCombo::KeyChosen, [this, &doc] { doc.paymentMode = MODO_PAG->Key(); });
    On(MODO_EXP, &TKeyCombo::KeyChosen, [this, &doc] { doc.shippingMode = MODO_EXP->Key(); });
    On(CodProj, &TProjectEdit::CodeEdited, [this, &doc] { doc.project = CodProj->Project(); });
    On(btProjectos, &QToolButton::clicked, [this] { CodProj->Pick(); });
    btProjectos->setText("...");
    // The button beside it is left to ShowAccess, which tests whether this field was hidden here.
    // PrepareHeader therefore has to run before ShowPurchase.
    CodProj->setVisible(ModuleInUse(TModule::Projects));
}

// Ties each amount to its edits in both currencies and says whether the user may type it. The
// pointers lead into m_purchase, and the handlers of PrepareTotals keep them for the life of the
// window.
QList<TDocumentoEntradaDlg::TAmount> TDocumentoEntradaDlg::Amounts()
{
    return {{VALOR_IVA_Calc1, VALOR_IVA_Calc2, &m_purchase.computed.vat, false},
            {VALOR_TOTAL_Calc1, VALOR_TOTAL_Calc2, &m_purchase.computed.total, false},
            {VALOR_IVA1, VALOR_IVA2, &m_purchase.doc.totals.vat, true},
            {VALOR_TOTAL1, VALOR_TOTAL2, &m_purchase.doc.totals.total, true}};
}

void TDocumentoEntradaDlg::PrepareTotals()
{
    const TCompany &company = Company();
    const TPricing pricing = m_purchase.doc.lines.pricing;
    for (const TAmount &amount : Amounts()) {
        amount.first->SetMask(company.mask1);
        amount.second->SetMask(company.mask2);
        amount.second->setVisible(company.twoCurrencies);
        amount.first->setFixedWidth(AmountWidth);
        amount.second->setFixedWidth(AmountWidth);
        // Typing in one currency stores the rounded pair and refreshes only the other edit, so the
        // text under the cursor is left alone.
        On(amount.first, &TNumberEdit::ValueEdited, [amount, pricing] {
            *amount.value = pricing.Rounded(pricing.InBoth(amount.first->Value()));
            amount.second->SetValue(amount.value->second);
        });
        On(amount.second, &TNumberEdit::ValueEdited, [amount, pricing] {
            // The way back from the second currency divides by the rate: 200 typed at a rate of 4
            // stores 50 and 200. A rate of zero gives 0 for the first amount instead of a division
            // by zero.
            const long double typed = amount.second->Value();
            *amount.value = pricing.Rounded({pricing.exchangeRate == 0 ? 0 : typed / pricing.exchangeRate, typed});
            amount.first->SetValue(amount.value->first);
        });
    }
    lbLinhas->setWordWrap(true);
    lbLinhas->setAlignment(Qt::AlignTop);
    lbMoeda1->setText(company.currency1);
    lbMoeda2->setText(company.currency2);
    lbMoeda1->setVisible(company.twoCurrencies);
    lbMoeda2->setVisible(company.twoCurrencies);
    lbIvaInc->setVisible(pricing.includesVAT);
    DBGridLinhas->SetLines(QueryDocDumpAux);
    DBGridLinhas->SetColumns(QueryDocDumpAux->Columns());
    DBGridLinhas->SetReadOnly(true);
    DBGridLinhas->setFocusPolicy(Qt::NoFocus);
    DBGridLinhas->setSelectionMode(QAbstractItemView::NoSelection);
    // Goes through the button, so that a double click runs the same handler, with the same waiting
    // codes and the same report of failures.
    connect(DBGridLinhas, &TLineGrid::doubleClicked, btMercadoria, &QPushButton::click);
}

void TDocumentoEntradaDlg::PrepareButtons()
{
    // Also those that were scanned while the supplier was chosen.
    const auto codes = [this] { return std::exchange(m_scanned, {}) + TScanInbox::TakeCodes(this, false); };
    // The work in this table is run through On, so a failure is told for each button alike. The
    // handler for the goods passes codes as a callable and does not call it yet.
    const std::tuple<QPushButton *, const char *, std::function<void()>> buttons[] = {
        {btFornecedor, "suppliers", [this] { btFornecedorClick(); }},
        {btFichas, "id-card", [this] { ShowSuppliersList(this); }},
        {btMercadoria, "articles", [this, codes] { EditLines<TDocEntMercDlg>(codes); }},
        {btAssociados, "link", [this] { EditLines<TDocAssocFornec>(); }},
        {btObservacoes, "text", [this] { btObservacoesClick(); }},
        {btEtiquetas, "label", [this] { TEtiq2Std(m_purchase.doc.lines, this).ShowModal(); }},
        {btEmitir, "print", [this] { btEmitirClick(); }},
        {btGuardar, "save", [this] { Save() ? CloseWith(mrOk) : void(); }},
    };
    for (const auto &[button, glyph, work] : buttons) {
        LoadResGlyph(button, glyph);
        On(button, &QPushButton::clicked, work);
    }
    // Whoever scans here means the goods, wherever the cursor is.
    auto *inbox = new TScanInbox(
        btMercadoria, [this] { return m_purchase.editable; },
        [this, codes](const QString &code, bool scanned) {
            if (!scanned)
                return QApplication::beep();
            // Keeps the order of scanning: codes already held, then this one, then those that have
            // arrived since. If EditLines stops before it opens the dialog, they stay in m_scanned
            // for the next time.
            m_scanned = m_scanned + QStringList(code) + TScanInbox::TakeCodes(this, false);
            TellFailureOf(this, [&] { EditLines<TDocEntMercDlg>(codes); });
        });
    // Imported lines take no others, so no code is claimed for the goods while the purchase has
    // them.
    inbox->claims = [this](const QString &code, const QString &behind) {
        return !m_purchase.imported && MeansArticle(code, behind.isEmpty(), m_purchase.doc.referenceKind);
    };
    const TSupplierType type = m_purchase.doc.type;
    btFichas->setEnabled(MenuItemEnabled("Fornecedores1"));
    btEtiquetas->setVisible(BringsGoodsIn(type) && type != SupplierType::ConsignmentGuide);
    btEmitir->setVisible(ModuleInUse(TModule::SupplierTemplates));
    btGuardar->setToolTip("Ctrl+Enter");
    Observacoes->setTextFormat(Qt::PlainText);
    LoadResGlyph(btCancelar, "cancel");
    SetDefaultButton(m_purchase.editable ? btGuardar : btCancelar);
    SetCancelButton(btCancelar);
    SetModalResult(btCancelar, mrCancel);
}

// The focus shows the next step: the supplier while there is none, then the goods, or the closing
// button when nothing can be edited.
void TDocumentoEntradaDlg::OnShow()
{
    (m_purchase.doc.supplier == 0 ? btFornecedor : m_purchase.editable ? btMercadoria : btCancelar)->setFocus();
}

// Run again after a choice of supplier, a visit to the lines and before printing, so the methods
// called here must bear repetition and take their values from m_purchase.
void TDocumentoEntradaDlg::ShowPurchase()
{
    ShowHeading();
    ShowSupplier();
    ShowTerms();
    QueryDocDumpAux->Reload();
    ShowTotals();
    ShowAccess();
}

void TDocumentoEntradaDlg::ShowHeading()
{
    const TSupplierDoc &doc = m_purchase.doc;
    const QString kind = DocTypeName(doc.type);
    // A kind that already names the supplier stays as it is; "Fatura", for instance, would become
    // "Fatura do Fornecedor".
    lbTitulo->setText(kind.contains("Fornecedor") ? kind : kind + " do Fornecedor");
    setWindowTitle((m_purchase.IsNew() ? "Nova " : m_purchase.editable ? "Editar " : "Consultar ") + lbTitulo->text());
    DocEstado->setText(LookupText("DESCRICAO", "ESTADOS", "CODIGO_ESTADO", doc.state));
    // An empty sheet on the label removes the colours of a cancelled document and lets the form's
    // own style for DocEstado apply again.
    DocEstado->setStyleSheet(doc.state == DocState::Cancelled ? "background: #b3261e; color: white;" : "");
    DocEstado->setVisible(!m_purchase.IsNew());
    // A new purchase has no number yet, so the year of issue stands before a row of letters that
    // marks the open part.
    DocNumero->setText(m_purchase.IsNew() ? doc.issueDate.toString("yyyy") + "/nnnnnn" : FormatDocNumber(doc.number));
    DocData->setText(doc.registered.toString("dd-MM-yyyy"));
    FuncEmiss->setText("Funcionário emissor: " + LookupText("NOME", "USERS", "CODIGO_UTILIZADOR", doc.user));
    // simplified() turns line breaks and runs of spaces into single spaces, so that the notes fit
    // on one line. The hint is made from the full text.
    Observacoes->setText(doc.notes.simplified());
    Observacoes->setToolTip(PlainHint(doc.notes));
}

void TDocumentoEntradaDlg::ShowSupplier()
{
    const TSupplier &supplier = m_purchase.supplier;
    const TSupplierDoc &doc = m_purchase.doc;
    Nome->setText(doc.supplier == 0 ? "Fornecedor por escolher" : SupplierNameOn(doc, supplier));
    Nome->setEnabled(doc.supplier != 0);
    Numero->setText("Número: " + QString::number(supplier.number));
    NIF->setText("NIF: " + supplier.taxNumber);
    Numero->setVisible(doc.supplier != 0);
    NIF->setVisible(doc.supplier != 0);
    Morada->setText(supplier.office.street);
    Localidade->setText((supplier.office.postalCode + ' ' + supplier.office.locality).trimmed());
    Morada_Ent->setText(doc.delivery.street);
    Local_Ent->setText(doc.delivery.town);
    CPostal_ENT->setText(doc.delivery.postalCode);
    NRef->setText(doc.reference);
    CodProj->SetProject(doc.project);
}

void TDocumentoEntradaDlg::ShowTerms()
{
    const TSupplierDoc &doc = m_purchase.doc;
    DocDataEmiss->ShowDate(doc.issueDate);
    DocDataVenc->SetSeenFrom(doc.issueDate);
    DocDataVenc->ShowDate(doc.dueDate);
    COND_PAG->SetKey(doc.paymentTerm);
    MODO_PAG->SetKey(doc.paymentMode);
    MODO_EXP->SetKey(doc.shippingMode);
}

void TDocumentoEntradaDlg::ShowTotals()
{
    for (const TAmount &amount : Amounts()) {
        amount.first->SetValue(amount.value->first);
        amount.second->SetValue(amount.value->second);
        for (TNumberEdit *edit : {amount.first, amount.second}) {
            // A calculated amount is read-only even in an editable purchase. Read-only edits also
            // leave the Tab order, so Tab leads only through amounts that can be typed.
            edit->setReadOnly(!amount.typed || !m_purchase.editable);
            edit->setFocusPolicy(edit->isReadOnly() ? Qt::NoFocus : Qt::StrongFocus);
        }
    }
}

void TDocumentoEntradaDlg::ShowAccess()
{
    const TSupplierDoc &doc = m_purchase.doc;
    const bool editable = m_purchase.editable;
    for (QWidget *control :
         std::initializer_list<QWidget *>{pEntrega, NRef, DocDataVenc, COND_PAG, MODO_PAG, MODO_EXP, CodProj})
        control->setEnabled(editable);
    // The year of issue is part of the number.
    DocDataEmiss->setEnabled(m_purchase.IsNew());
    // Asks isHidden(), because this also runs from the constructor, when no child of the window
    // counts as visible yet. isHidden() tells only whether the field itself was hidden.
    btProjectos->setVisible(editable && !CodProj->isHidden() && Links().pickProject);
    // The gathered documents were found for the present supplier, so it cannot be exchanged while
    // the purchase has them.
    btFornecedor->setEnabled(editable && !doc.gathers);
    btAssociados->setEnabled(m_purchase.MayGather());
    // Without editing the button still opens the notes for reading, provided that there are any.
    btObservacoes->setEnabled(editable || !doc.notes.isEmpty());
    btEtiquetas->setEnabled(!doc.lines.rows.empty());
    btGuardar->setVisible(editable);
    btCancelar->setText(editable ? "&Cancelar" : "&Fechar");
    lbLinhas->setVisible(editable && !doc.lines.rows.empty());
    lbLinhas->setText(doc.gathers ? "As linhas juntam-se e retiram-se em \"Doc. Associados\"."
                                  : "As linhas alteram-se em \"Mercadoria\".");
    DBGridLinhas->SetEmptyText(editable ? "Indicar Mercadoria, Associar Documentos ou indicar Total Documento"
                                        : "O documento não tem mercadoria.");
}

void TDocumentoEntradaDlg::btFornecedorClick()
{
    // The cursor stays in what is being typed.
    if (auto *typed = qobject_cast<TValueEdit *>(focusWidget()))
        typed->Commit();
    TSeleccaoDlg selection({.mode = SelMode::Suppliers}, this);
    selection.StartAt(m_purchase.doc.supplier);
    if (selection.ShowModal() != mrOk)
        return;
    const int supplier = selection.QuerySel->Value("CODIGO_FORNECEDOR").toInt();
    const TSupplierDoc &doc = m_purchase.doc;
    // Only another supplier is refused, because the imported lines belong to the present one.
    // Choosing the same one again goes on and loads its data anew.
    if ((doc.order != 0 || doc.consignment != 0) && supplier != doc.supplier) {
        TWindowAsk(this).Tell("As linhas foram importadas de "
                              + QString(doc.order != 0 ? "uma encomenda a" : "uma guia de consignação de") + " \""
                              + m_purchase.supplier.name
                              + "\".\r\rPara escolher outro fornecedor, apague-as primeiro em \"Mercadoria\".");
        return;
    }
    Carrega_Fornecedor(m_purchase, supplier);
    MarkModified();
    ShowPurchase();
    // The date of issue can be changed only in a new purchase; in a stored one the cursor goes to
    // the reference instead.
    QLineEdit *next = DocDataEmiss->isEnabled() ? DocDataEmiss : NRef;
    next->setFocus();
    next->selectAll();
}

// The result rests on the purchase after the question and not on how the selection ended, since
// that may have been cancelled. Without editing nobody is asked, and a missing supplier simply
// gives false.
bool TDocumentoEntradaDlg::HasSupplier()
{
    if (m_purchase.doc.supplier == 0 && m_purchase.editable) {
        ShowGrlMessage("Indicar o fornecedor", GrlKind::Information, gbOk, {.owner = this});
        btFornecedorClick();
    }
    return m_purchase.doc.supplier != 0;
}

template <class Dialog, class... Codes>
void TDocumentoEntradaDlg::EditLines(const Codes &...codes)
{
    // Both tests come before the dialog copies the purchase. A value still being typed would be
    // missing from that copy, and so from the purchase that replaces this one at the end.
    if (!AcceptValues() || !HasSupplier())
        return;
    // The callables run only here, after the supplier was chosen. Codes scanned during that choice
    // are thus included, and an earlier return does not use up any.
    Dialog dialog(m_purchase, this, codes()...);
    if (dialog.ShowModal() != mrOk)
        return;
    // Who only looked keeps the totals that were copied from the supplier's paper.
    const bool unchanged = dialog.Purchase().doc.lines == m_purchase.doc.lines;
    // The comparison has to stand before this assignment, after which both sides would be equal
    // and the totals would not follow changed lines.
    m_purchase = dialog.Purchase();
    CalcTotais(m_purchase, unchanged);
    if (!unchanged)
        MarkModified();
    ShowPurchase();
    // Given as if reached with Tab, which makes a QLineEdit select its content, so that the next
    // digits replace the old amount.
    VALOR_IVA1->setFocus(Qt::TabFocusReason);
}

void TDocumentoEntradaDlg::btObservacoesClick()
{
    // A reference to the purchase's own text, which the input box receives directly. That is why
    // nothing is copied back after mrOk.
    QString &notes = m_purchase.doc.notes;
    if (!m_purchase.editable)
        ShowGrlMessage(notes, GrlKind::Information, gbOk, {.caption = "Observações", .owner = this});
    else if (GrlInputBox("Observações:", notes, {.caption = "Observações", .owner = this, .maxLength = LongestNotes})
             == mrOk)
        MarkModified();
    ShowHeading();
}

bool TDocumentoEntradaDlg::Save()
{
    // Starts as an empty refusal, so that a value not accepted or a guard not obtained leaves the
    // purchase unsaved. Only the answer of PostPurchase can clear it.
    TVerdict refusal = TRefusal{};
    if (AcceptValues()) {
        const TButtonGuard guard(btGuardar);
        TWindowAsk ask(this);
        if (guard)
            refusal = PostPurchase(m_purchase, ask);
    }
    if (refusal) {
        ShowRefusal(*refusal);
        return false;
    }
    // Reached only when posting gave no refusal. PostPurchase worked on m_purchase itself, so the
    // model is reloaded to show the lines as they now stand.
    MarkSaved();
    QueryDocDumpAux->Reload();
    return true;
}

void TDocumentoEntradaDlg::btEmitirClick()
{
    // The print gets only the document's code and not the purchase in memory, so changes have to
    // be stored first. A purchase that cannot be edited goes straight to the print.
    if (m_purchase.editable && !Save())
        return;
    // What is stored stays so, whatever becomes of the print.
    TellFailureOf(this, [this] {
        ShowPurchase();
        TWindowAsk ask(this);
        PrintPurchase(m_purchase.doc.code, ask);
    });
    // Stands outside the guarded work, so the caller learns with mrOk that the purchase is stored
    // even when the print fails.
    CloseWith(mrOk);
}

bool TDocumentoEntradaDlg::OnCloseQuery()
{
    const TSupplierDoc &doc = m_purchase.doc;
    if (!m_purchase.IsNew())
        return TGrlForm::OnCloseQuery();
    // Nothing is asked when there is nothing to lose. A new purchase without lines and with a
    // total of 0 closes at once, while one without lines but with a typed total of 12.50 needs a
    // yes.
    return (doc.lines.rows.empty() && doc.totals.total.first == 0)
           || ShowGrlMessage("Confirma cancelar documento?", GrlKind::Confirmation, gbYes | gbNo | gbEnterNo,
                             {.owner = this})
                  == mrYes;
}
