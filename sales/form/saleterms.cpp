/*
 * Fills, connects and shows the fields for the payment, transport and project of a sale. The
 * constructor loads the lists and connects the fields once. From then on an edit goes into the
 * shared sale at once, and Show copies the sale back into the fields and enables those that
 * SaleAccess allows. Signals that Qt also sends for changes made by code are blocked while
 * showing, or the display would write itself into the sale. The Picture methods only arrange the
 * fields.
 */
#include "sales/form/saleterms.h"

#include "frame/company/company.h"
#include "frame/company/modules.h"
#include "frame/links.h"
#include "platform/text/moment.h"
#include "sales/form/saleaccess.h"
#include "sales/salechoices.h"
#include "sales/salelines.h"

#include <QValidator>

static constexpr int LongestText = 100;
static constexpr int LongestBank = 50;
static constexpr int LongestPlate = 10;

namespace {

// Works as a filter, not as a check: it rewrites the text in place and accepts whatever comes.
class TCapitals : public QValidator
{
public:
    using QValidator::QValidator;

    State validate(QString &text, int &) const override
    {
        for (QChar &letter : text) {
            // Only a to z are raised, so "ab-12ç" becomes "AB-12ç". Letters are replaced one for
            // one, so the cursor position needs no correction.
            if (letter >= 'a' && letter <= 'z')
                letter = letter.toUpper();
        }
        return Acceptable;
    }
};

}  // namespace

static QString DueCaption(TClientType type)
{
    if (IsOneOf(type, {ClientType::Order, ClientType::SupplierOrder}))
        return "Data de entrega";
    return type == ClientType::ConsignmentGuide ? "Data Consignação" : "Vencimento";
}

TSaleTerms::TSaleTerms(TSale &sale, TForm *form) : TSalePanel(sale, form)
{
    // The lists are filled before the fields are connected, so that filling them reaches none of
    // the handlers below.
    Carrega_Combos();
    ConnectPayment();
    ConnectTransport();
    ConnectProject();
    for (QWidget *list : std::initializer_list<QWidget *>{lstMatric, MODO_EXP})
        list->setMinimumWidth(NarrowestList);
}

LayoutItem TSaleTerms::Picture() const
{
    // The caption of the due date is settled here, from the type that the sale has when the
    // picture is made.
    return Fields{
        {"Cond. pagamento", COND_PAG},
        {DueCaption(m_sale.Type()), Row{DocDataVenc, Stretch}},
        {"Modo &pagamento", MODO_PAG},
        {"", ChequeNumero},
        {"Banco", Row{Fill(ChequeBanco), ChequeData}},
        {"", chkPagamFT},
        {"&Vendedor", FVendedor},
        {"Câmbio", ceTaxaDia},
    };
}

LayoutItem TSaleTerms::ReferencesPicture() const
{
    return Row{"V/ Referência", Fill(edVossaRef), "Código ident. AT", Fill(CodIdent)};
}

LayoutItem TSaleTerms::TransportPicture() const
{
    return Row{"Data / Hora", Data, Hora, lstMatric, Fill(MODO_EXP)};
}

LayoutItem TSaleTerms::ProjectPicture() const
{
    return Row{"Código projeto", CodProj, btProjectos, Stretch};
}

void TSaleTerms::Carrega_Combos()
{
    COND_PAG->SetChoices({.table = "COND_PAG", .key = "CODIGO_COND_PAG", .activeColumn = "CNDP_ATIVO"});
    MODO_PAG->SetChoices({.table = "MODOPAG", .key = "CODIGO_MODO_PAG", .activeColumn = "MDP_ATIVO"});
    MODO_EXP->SetChoices({.table = "MODOEXP", .key = "CODIGO_MODO_EXP", .activeColumn = "MDE_ATIVO"});
    FVendedor->SetChoices({.table = "VENDEDORES", .key = "CODIGO_VENDEDOR", .activeColumn = "VND_ATIVO"});
    LoadVehicles();
}

void TSaleTerms::LoadVehicles()
{
    // Where the vehicle may not be changed the list is not needed; ShowTransport still shows the
    // plate.
    if (!SaleAccess(m_sale).vehicle)
        return;
    // Clearing and filling change the edit text, and the handler of editTextChanged would then
    // overwrite the sale's plate before it is read below.
    const QSignalBlocker quiet(lstMatric);
    lstMatric->clear();
    lstMatric->addItems(SaleVehicles(m_sale));
    // Qt selects the first item added to an empty list. That is undone, so that no plate looks
    // chosen, and the sale's own is put back, which need not be in the list.
    lstMatric->setCurrentIndex(-1);
    lstMatric->setEditText(m_sale.doc.vehicle);
}

void TSaleTerms::ConnectPayment()
{
    On(COND_PAG, &TKeyCombo::KeyChosen, [this] {
        SetPaymentTerm(m_sale, COND_PAG->Key());
        // Read back from the sale, so that the field follows if the new term has moved the date.
        DocDataVenc->SetDate(m_sale.doc.dueDate);
        ShowPayment();
    });
    On(DocDataVenc, &TDateEdit::DateEdited, [this] {
        SetDueDate(m_sale, DocDataVenc->Date());
        ShowPayment();
    });
    // The mode decides whether the cheque fields are seen, hence the redraw.
    On(MODO_PAG, &TKeyCombo::KeyChosen, [this] {
        m_sale.doc.paymentMode = MODO_PAG->Key();
        ShowPayment();
    });
    // Qt sends clicked for the user's action but not for setChecked, so ShowPayment can set the
    // box without setting off Finished.
    On(chkPagamFT, &QCheckBox::clicked, [this] {
        m_sale.settleAtIssue = chkPagamFT->isChecked();
        Q_EMIT Finished();
    });
    Bind(ChequeNumero, m_sale.doc.cheque.number, LongestText);
    Bind(ChequeBanco, m_sale.doc.cheque.bank, LongestBank);
    ChequeData->SetOptional();
    On(ChequeData, &TDateEdit::DateEdited, [this] { m_sale.doc.cheque.date = ChequeData->Date(); });
    On(FVendedor, &TKeyCombo::KeyChosen, [this] { m_sale.doc.salesman = FVendedor->Key(); });

    // The rate multiplies the first currency: at a rate of 2, 10 of the first make 20 of the
    // second.
    ceTaxaDia->setToolTip(Company().currency1 + " x câmbio = " + Company().currency2);
    ceTaxaDia->SetMask("#,##0.######");
    ceTaxaDia->SetNegativeAllowed(false);
    On(ceTaxaDia, &TNumberEdit::ValueEdited, [this] {
        SetExchangeRate(m_sale, ceTaxaDia->Value());
        Q_EMIT Changed();
    });
}

void TSaleTerms::ConnectTransport()
{
    Bind(edVossaRef, m_sale.doc.clientReference, LongestText);
    CodIdent->setMaxLength(LongestTransportCode);
    CodIdent->setValidator(new TCapitals(this));
    // Qt sends textEdited only for the user's edits, so showing the code does not store it again.
    // Blanks around it are dropped: " AB1 " is stored as "AB1".
    On(CodIdent, &QLineEdit::textEdited, [this] { m_sale.doc.transportCode = CodIdent->text().trimmed(); });

    Hora->setDisplayFormat("HH:mm");
    Hora->setButtonSymbols(QAbstractSpinBox::NoButtons);
    // Either field rebuilds the whole moment from both, so editing the time alone also stores the
    // date that is shown.
    const auto takeStart = [this] { m_sale.doc.transportStart = MomentOf(Data->Date(), Hora->time()); };
    On(Data, &TDateEdit::DateEdited, takeStart);
    On(Hora, &QTimeEdit::timeChanged, takeStart);

    // Must come first: until the list is editable it has no line edit, so lineEdit() is null and a
    // validator would be ignored.
    lstMatric->setEditable(true);
    lstMatric->setInsertPolicy(QComboBox::NoInsert);
    lstMatric->setMinimumContentsLength(LongestPlate);
    lstMatric->setValidator(new TCapitals(this));
    lstMatric->setToolTip("Viatura");
    lstMatric->lineEdit()->setMaxLength(LongestPlate);
    lstMatric->lineEdit()->setPlaceholderText("Viatura");
    // Catches typed and picked plates alike, but also changes made by code, which is why
    // LoadVehicles and ShowTransport block the list's signals.
    On(lstMatric, &QComboBox::editTextChanged, [this] { m_sale.doc.vehicle = lstMatric->currentText(); });
    MODO_EXP->setPlaceholderText("Modo de expedição");
    MODO_EXP->setToolTip("Modo de expedição");
    On(MODO_EXP, &TKeyCombo::KeyChosen, [this] { m_sale.doc.shippingMode = MODO_EXP->Key(); });
}

void TSaleTerms::ConnectProject()
{
    On(CodProj, &TCheckedEdit::CodeEdited, [this] { m_sale.doc.project = CodProj->Project(); });
    btProjectos->setText("...");
    On(btProjectos, &QToolButton::clicked, [this] { CodProj->Pick(); });
}

void TSaleTerms::Show()
{
    ShowPayment();
    ShowTransport();
    // A project code that the user is still typing is not overwritten by a redraw.
    if (!CodProj->isModified())
        ShowProject();
}

void TSaleTerms::ShowPayment()
{
    const TSaleAccess access = SaleAccess(m_sale);
    const TClientDoc &doc = m_sale.doc;
    COND_PAG->SetKey(doc.paymentTerm);
    DocDataVenc->SetSeenFrom(doc.issueDate);
    DocDataVenc->ShowDate(doc.dueDate);
    chkPagamFT->setVisible(m_sale.OffersSettlement());
    chkPagamFT->setChecked(m_sale.settleAtIssue);
    MODO_PAG->SetKey(doc.paymentMode);
    FVendedor->SetKey(doc.salesman);
    for (QWidget *control : std::initializer_list<QWidget *>{COND_PAG, DocDataVenc, MODO_PAG, ChequeData, FVendedor})
        control->setEnabled(access.header);

    // Judged by the text of the mode, so the key must have been set above. For other modes the
    // number field stays and takes a description instead.
    const bool cheque = NamesCheque(MODO_PAG->currentText());
    ChequeNumero->setPlaceholderText(cheque ? "Número" : "Descrição");
    ShowText(ChequeNumero, doc.cheque.number, access.header);
    ShowText(ChequeBanco, doc.cheque.bank, access.header);
    ChequeData->ShowDate(doc.cheque.date);
    // Hiding the bank and the date does not clear them in the sale.
    ChequeBanco->setVisible(cheque);
    ChequeData->setVisible(cheque);

    ceTaxaDia->setVisible(Company().twoCurrencies);
    ceTaxaDia->setEnabled(access.lines);
    // An equal value is not set again, so a redraw leaves the typed text alone: 1.50 in the field
    // and 1.5 in the sale are the same rate.
    if (ceTaxaDia->Value() != doc.lines.pricing.exchangeRate)
        ceTaxaDia->SetValue(doc.lines.pricing.exchangeRate);
}

void TSaleTerms::ShowTransport()
{
    const TSaleAccess access = SaleAccess(m_sale);
    const TClientDoc &doc = m_sale.doc;
    // Setting the time or the plate would otherwise run their handlers and store what is only
    // being shown, such as the start made up below.
    const QSignalBlocker quietTime(Hora);
    const QSignalBlocker quietVehicle(lstMatric);
    ShowText(edVossaRef, doc.clientReference, access.header);
    ShowText(CodIdent, doc.transportCode, access.transportCode);
    CodIdent->setVisible(access.showsTransportCode);
    // A sale without a start shows its due date at the start of the day: due on 10 May, it shows
    // 10 May 00:00. Nothing is stored until the user edits the date or the time.
    const QDateTime start = doc.transportStart.isValid() ? doc.transportStart : doc.dueDate.startOfDay();
    Data->SetSeenFrom(doc.issueDate);
    Data->ShowDate(start.date());
    Hora->setTime(start.time());
    Data->setEnabled(access.transportStart);
    Hora->setEnabled(access.transportStart);
    lstMatric->setEditText(doc.vehicle);
    lstMatric->setEnabled(access.vehicle);
    MODO_EXP->SetKey(doc.shippingMode);
    MODO_EXP->setEnabled(access.header);
}

void TSaleTerms::ShowProject()
{
    const bool editable = m_projectsInUse && SaleAccess(m_sale).header;
    CodProj->SetProject(m_sale.doc.project);
    ShowText(CodProj, CodProj->text(), editable);
    CodProj->setVisible(m_projectsInUse);
    // The button needs a project picker among the links as well as the right to edit.
    btProjectos->setVisible(editable && Links().pickProject);
}
