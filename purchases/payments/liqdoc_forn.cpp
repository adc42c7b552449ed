/*
 * Lets the user enter a payment for one document or for several invoices together, and stores it.
 * PaySupplierDocs gets a proposal from NewPayment, runs the window on a copy of it and opens the
 * preview afterwards if it was asked for. In a grouped payment the shares are typed in the grid,
 * and Calcula_Total brings them into m_payment at each change; in a single one VALOR is read when
 * TakeInput runs. Save posts the result, and after a refusal the window stays open with the debts
 * as the posting found them.
 */
#include "purchases/payments/liqdoc_forn.h"

#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/forms/glyphs.h"
#include "frame/values/period.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/card/fixedlines.h"
#include "platform/database/databaseerror.h"
#include "platform/text/mask.h"
#include "purchases/payments/paymentprint.h"

static constexpr int MostNamed = 4;

static QString AmountText(long double amount)
{
    return FormatMask(Company().mask1, amount);
}

static QString Named(const QStringList &docs)
{
    // Four documents are named in full and end in a full stop; with five, the first four are
    // followed by an ellipsis.
    return docs.mid(0, MostNamed).join(", ") + (docs.size() > MostNamed ? ", ..." : ".");
}

class TLiqDoc_Forn::TDocs : public TFixedLines<TPaidDoc>
{
public:
    explicit TDocs(QObject *parent)
        : TFixedLines({"Tipo Documento", "Número", "Dt.Vencim.", "Por Liquidar", "A Liquidar"}, parent)
    {
    }

    QVariant data(const QModelIndex &cell, int role) const override
    {
        if (role != Qt::DisplayRole && role != Qt::EditRole)
            return {};
        const TPaidDoc &doc = Lines()[cell.row()];
        switch (cell.column()) {
        case Type: return doc.typeName;
        case Number: return FormatDocNumber(doc.number);
        case DueDate: return DateText(doc.dueDate);
        }
        // The editor gets the bare number and the display gets the masked text. Columns not
        // handled above are the two amounts.
        const long double amount = cell.column() == Owed ? doc.owed : doc.amount;
        return role == Qt::EditRole ? QVariant(double(amount)) : AmountText(amount);
    }

    bool setData(const QModelIndex &cell, const QVariant &value, int) override
    {
        TPaidDoc doc = Lines()[cell.row()];
        // SetShare cuts the value to what is owed without a word, so the cut is detected
        // afterwards. With 50 owed and 80 typed, the amount becomes 50 and the row is noted;
        // typing 50 then clears the note. The typed value is rounded before it is compared, so
        // that extra decimals alone do not count as too much.
        doc.SetShare(value.toDouble());
        Exceeded.erase(cell.row());
        if (doc.amount < VarRound(value, Company().mask1))
            Exceeded.insert(cell.row());
        ChangeLine(cell.row(), doc);
        return true;
    }

    // The rows in which more was typed than is owed, until the user knows of it.
    std::set<int> Exceeded;

    Qt::ItemFlags flags(const QModelIndex &cell) const override
    {
        // A row with a negative debt cannot be edited, since SetShare would allow it nothing but
        // 0.
        return TLineModel::flags(cell).setFlag(Qt::ItemIsEditable,
                                               cell.column() == Amount && Lines()[cell.row()].owed >= 0);
    }
};

TLiqDoc_Forn::TLiqDoc_Forn(const TPayment &payment, QWidget *owner)
    : TGrlForm(owner), m_payment(payment), m_docs(new TDocs(this))
{
    SetUpControls();
    SetUpGrid();
    BuildLayout();
    if (payment.grouped) {
        setWindowTitle("Pagamentos multiplos");
        VALOR->setEnabled(false);
        // This copies the grid's lines back into m_payment, so it has to come after SetUpGrid has
        // filled them in.
        Calcula_Total();
        resize(680, 520);
        return;
    }
    // A payment that is not grouped has one document, and NewPayment gives no payment without one.
    const TPaidDoc &doc = payment.docs.first();
    setWindowTitle(QString("Pagamento [%1 %2]").arg(doc.typeName, FormatDocNumber(doc.number)));
    VALOR->SetValue(doc.amount);
    MAXIMO->SetValue(doc.owed);
    for (QWidget *control : std::initializer_list<QWidget *>{DBGridDump, lbNota, lbTotal})
        control->hide();
    resize(520, sizeHint().height());
}

void TLiqDoc_Forn::BuildLayout()
{
    SetLayout(Column{
        lbDeFora,
        Fields{
            {"Data Emissão", Row{DATA, Stretch}},
            {"Modo Pagamento", MODO_PAG},
            {"Descriç. Pagamento", DESCR_PAGAM},
            {"Banco", BANCO},
            {"Valor a Liquidar", Row{Fill(VALOR), "Máx.", Fill(MAXIMO)}},
        },
        Fill(DBGridDump),
        Row{lbNota, Stretch, "Total", lbTotal},
        Row{Stretch, btGuardar, btEmitir, btCancelar},
    });
}

void TLiqDoc_Forn::SetUpControls()
{
    DATA->SetDate(m_payment.date);
    MODO_PAG->SetChoices({.table = "MODOPAG", .key = "CODIGO_MODO_PAG", .activeColumn = "MDP_ATIVO"});
    MODO_PAG->SetKey(m_payment.mode);
    BANCO->SetChoices({.table = "BANCOS", .key = "CODIGO_BANCO", .activeColumn = "BNC_ATIVO"});
    // WritePayment cuts the text at the same length, so what can be typed here is stored whole.
    DESCR_PAGAM->setMaxLength(TPayment::DescriptionSize);
    VALOR->SetMask(Company().mask1);
    MAXIMO->SetMask(Company().mask1);
    MAXIMO->setEnabled(false);
    lbTotal->setStyleSheet("font-weight: 600");
    lbDeFora->setStyleSheet("font-weight: 600");
    lbDeFora->setWordWrap(true);
    QStringList notes;
    if (!m_payment.leftOut.isEmpty())
        notes << "Só as faturas se pagam em conjunto. Fica por liquidar, à parte: " + Named(m_payment.leftOut);
    if (!m_payment.credits.isEmpty())
        notes << "O fornecedor tem crédito por abater, que se liquida à parte: " + Named(m_payment.credits);
    lbDeFora->setText(notes.join(' '));
    lbDeFora->setHidden(notes.isEmpty());
    LoadResGlyph(btGuardar, "save");
    LoadResGlyph(btEmitir, "print");
    LoadResGlyph(btCancelar, "cancel");
    SetDefaultButton(btGuardar);
    SetCancelButton(btCancelar);
    connect(btGuardar, &QPushButton::clicked, this, [this] { Save(false); });
    connect(btEmitir, &QPushButton::clicked, this, [this] { Save(true); });
    connect(btCancelar, &QPushButton::clicked, this, &TLiqDoc_Forn::reject);
}

void TLiqDoc_Forn::SetUpGrid()
{
    DBGridDump->SetLines(m_docs);
    DBGridDump->SetColumns({{.name = "TIPDOC", .stretch = true},
                            {.name = "NDOC", .width = 11},
                            {.name = "DT_VENC", .width = 11},
                            {.name = "VAL_POR_LIQ", .width = 13, .mask = Company().mask1},
                            {.name = "VAL_A_LIQ", .width = 13, .mask = Company().mask1}});
    m_docs->SetLines(m_payment.docs);
    DBGridDump->setCurrentIndex(m_docs->index(0, Amount));
    // Enter goes to the amount column, then down row by row, and from the last row to the save
    // button if there is something to save. A row where too much was typed comes first.
    DBGridDump->onEnter = [this](const QModelIndex &cell) {
        if (TellExceeded())
            return true;
        if (cell.column() != Amount)
            DBGridDump->GoTo(cell.row(), Amount);
        else if (cell.row() + 1 < m_docs->rowCount())
            DBGridDump->GoTo(cell.row() + 1, Amount);
        else if (btGuardar->isEnabled())
            btGuardar->setFocus();
        return true;
    };
    connect(m_docs, &TDocs::dataChanged, this, &TLiqDoc_Forn::Calcula_Total);
}

// Back to the row where it happened, so that a slip is mended there.
bool TLiqDoc_Forn::TellExceeded()
{
    if (m_docs->Exceeded.empty())
        return false;
    // The row is taken out of the set before the message, so the user hears of it once and may
    // then save the reduced amount. Further rows wait for the next call. True tells the caller to
    // stop.
    const int row = m_docs->Exceeded.extract(m_docs->Exceeded.begin()).value();
    TWindowAsk(this).Tell("O valor a pagar não pode ser superior ao valor em dívida!\r\rFicou em "
                          + AmountText(m_docs->Lines()[row].amount) + '.');
    DBGridDump->GoTo(row, Amount);
    DBGridDump->setFocus();
    return true;
}

void TLiqDoc_Forn::OnShow()
{
    DATA->setFocus();
    DATA->selectAll();
}

void TLiqDoc_Forn::Calcula_Total()
{
    m_payment.docs = m_docs->Lines();
    long double owed = 0;
    // A negative debt counts as 0 because no share can be put on it: debts of 100 and -30 give a
    // maximum of 100.
    for (const TPaidDoc &doc : m_payment.docs)
        owed += std::max(0.0L, doc.owed);
    const long double amount = m_payment.Amount();
    MAXIMO->SetValue(owed);
    VALOR->SetValue(amount);
    lbTotal->setText(AmountText(amount));
    btGuardar->setEnabled(amount != 0);
    btEmitir->setEnabled(amount != 0);
}

bool TLiqDoc_Forn::TakeInput()
{
    // The order matters: Submit closes the cell still being edited, which may add a row to
    // Exceeded, and only then can TellExceeded see it. Nothing is copied into m_payment until
    // these have passed.
    if (!AcceptValues() || (m_payment.grouped && !DBGridDump->Submit()) || TellExceeded())
        return false;
    m_payment.date = DATA->Date();
    m_payment.mode = MODO_PAG->Key();
    m_payment.bank = BANCO->Key();
    m_payment.description = DESCR_PAGAM->text();
    if (!m_payment.grouped)
        m_payment.docs.first().amount = VALOR->Value();
    return true;
}

// Mostly a slip.
bool TLiqDoc_Forn::ConfirmDate()
{
    // A document with amount 0 is not being paid, so its date raises no doubt.
    const auto later = std::ranges::find_if(
        m_payment.docs, [this](const TPaidDoc &doc) { return doc.amount != 0 && doc.issueDate > m_payment.date; });
    const bool isAhead = m_payment.date > ServerNow().date();
    // The user's consent holds for the date it was given for; another date asks again.
    if ((later == m_payment.docs.end() && !isAhead) || m_confirmedDate == m_payment.date)
        return true;
    // When the date is not ahead, the test above has made sure that a later document was found, so
    // it can be read here.
    const QString doubt = isAhead
                              ? "posterior à de hoje"
                              : QString("anterior à do documento %1 %2, de %3")
                                    .arg(later->typeName, FormatDocNumber(later->number), DateText(later->issueDate));
    if (TWindowAsk(this).Confirm(
            "O pagamento tem a data " + DateText(m_payment.date) + ", " + doubt + ".\r\rGuardar mesmo assim?",
            TAsk::Preset::No)) {
        m_confirmedDate = m_payment.date;
        return true;
    }
    DATA->setFocus();
    DATA->selectAll();
    return false;
}

void TLiqDoc_Forn::Save(bool print)
{
    // A payment with a code is already stored, so a second click does nothing.
    if (m_payment.code != 0 || !TakeInput() || !ConfirmDate())
        return;
    try {
        // An earlier attempt may have failed after the payment was in fact stored. This must be
        // asked before posting, or the documents would be paid twice. If it was stored, m_payment
        // now holds the stored version, not what was typed since.
        if (WasStoredAfterAll(m_payment)) {
            TWindowAsk(this).Tell("O pagamento ficou guardado na tentativa anterior, tal como estava então: "
                                      + AmountText(m_payment.Amount()) + '.',
                                  TAsk::Tone::Information);
        } else if (const TVerdict refusal = PostPayment(m_payment)) {
            ShowDebts(*refusal);
            return;
        }
        m_wantsPrint = print;
        CloseWith(mrOk);
    } catch (const EDatabaseError &error) {
        // The window stays open and m_payment keeps its unconfirmed header, which the next attempt
        // looks up.
        TWindowAsk(this).Tell("Erro ao guardar o pagamento.\r\r" + error.Text(), TAsk::Tone::Error);
    }
}

// They may have changed while the window stood open.
void TLiqDoc_Forn::ShowDebts(const TRefusal &refusal)
{
    if (m_payment.grouped) {
        // PostPayment has already put the new debts into m_payment, so the grid takes them from
        // there. Calcula_Total follows to bring the maximum, the total and the buttons in line.
        m_docs->SetLines(m_payment.docs);
        Calcula_Total();
        // A negative row goes to the first one.
        DBGridDump->GoTo(std::max(0, refusal.row), Amount);
    } else {
        MAXIMO->SetValue(m_payment.docs.first().owed);
    }
    ShowRefusal(refusal);
}

bool PaySupplierDocs(const QList<int> &docs, QWidget *owner)
{
    const auto payment = NewPayment(docs);
    if (!payment) {
        TWindowAsk(owner).Tell("Não há nada por liquidar nos documentos selecionados.", TAsk::Tone::Information);
        // True although nothing was paid: the caller showed these documents as owed, so its list
        // is out of date.
        return true;
    }
    TLiqDoc_Forn dialog(*payment, owner);
    if (dialog.ShowModal() != mrOk)
        return false;
    if (dialog.WantsPrint())
        PreviewPayment(dialog.Payment().code);
    return true;
}
