/*
 * Shows the top of the sales form from a TSale and writes the user's changes back into that same
 * sale. The constructor connects the controls once, while Show may run again after each change of
 * the sale and takes separate ways for subscriptions and documents. A subscription uses the
 * document's own fields with another meaning: issue.number holds its period, issueDate its
 * processing date and the state whether it is active. Code that reads these fields must therefore
 * ask IsTemplate first.
 */
#include "sales/form/saleheading.h"

#include "frame/company/numbering.h"
#include "frame/forms/grlmessage.h"
#include "platform/text/foreign.h"
#include "sales/sale.h"

static QString KindName(const TSale &sale)
{
    using namespace ClientType;
    static const QHash<int, QString> names{
        {Invoice, "Fatura"},
        {CashSale, "Venda a Dinheiro"},
        {DebitNote, "Nota de Débito"},
        {CreditNote, "Nota de Crédito"},
        {Quote, "Orçamento"},
        {ProForma, "Fatura Pro-Forma"},
        {TransportGuide, "Guia de Transporte"},
        {DeliveryGuide, "Guia de Remessa"},
        {ReturnNote, "Nota de Devolução"},
        {InternalOut, "Documento Interno de Saída"},
        {InternalIn, "Documento Interno de Entrada"},
        {SalesTicket, "Talão de Venda"},
        {Order, "Encomenda de Clientes"},
        {SimplifiedInvoice, "Fatura simplificada"},
        {InvoiceReceipt, "Fatura/recibo"},
        {SupplierOrder, "Encomenda a Fornecedores"},
        {ConsignmentGuide, "Guia de Consignação"},
    };
    // Being a template outweighs the type, and a type without an entry is called simply
    // "Documento".
    return sale.IsTemplate() ? "Avença" : names.value(sale.Type(), "Documento");
}

static QString Caption(const TSale &sale)
{
    // IsNew is asked before the mode, so a new sale is never captioned as being edited. A new
    // invoice in recovery gives "Novo documento [Fatura] (Recuperação de documento)".
    const QString use = sale.IsNew()                   ? "Novo documento "
                        : sale.mode == TSaleMode::Edit ? "Editar documento "
                                                       : "Consultar documento ";
    return use + "[" + KindName(sale) + "]" + (sale.InRecovery() ? " (Recuperação de documento)" : "");
}

static QString StateName(const TSale &sale)
{
    // A new sale gets a fixed text; the state of a stored one is looked up in the database.
    if (sale.IsNew())
        return sale.InRecovery() ? " RECUPERAÇÃO " : " ABERTO ";
    return ReadValue("SELECT DESCRICAO FROM ESTADOS WHERE CODIGO_ESTADO = :ESTADO", {{"ESTADO", int(sale.doc.state)}})
        .toString();
}

// The paper document that a document in a series of copies reproduces.
static QString Original(const TClientDoc &doc)
{
    static constexpr int Longest = 40;
    const qsizetype dash = doc.issue.hashControl.indexOf('-');
    // Only the first dash separates: "1-AB-2" gives "Original: AB-2", while "1" gives an empty
    // text, which callers take as having no original. At most 40 characters are kept.
    return dash < 0 ? QString() : "Original: " + doc.issue.hashControl.mid(dash + 1, Longest);
}

// A day before today would bring an invoice at once.
static bool IsInvoicedMuchLater(const TSale &subscription)
{
    // Exactly one month ahead does not count yet: on 10 March, 10 April is false and 11 April is
    // true.
    return !subscription.IsNew() && subscription.doc.issueDate > Today().addMonths(1);
}

TSaleHeading::TSaleHeading(TSale &sale, TForm *form)
    : TSalePanel(sale, form)
    , pSerie(Make<TSeriesBox>("pSerie", sale.series))
    , DataEmis(Make<TDateEdit>("DataEmis", IsInvoicedMuchLater(sale) ? TDayFor::NextTime : TDayFor::Recurring))
{
    // The window's title says it too.
    lbTitulo->setMinimumWidth(1);
    // The number is refreshed before the warning, so the message does not open over the number of
    // the former series.
    connect(pSerie, &TSeriesBox::SeriesChosen, this, [this] {
        ShowNumber();
        WarnOfMissingCode();
    });
    // ShowNumber makes the number a link only where there is an original, so this message has a
    // text to show.
    On(DocNumero, &QLabel::linkActivated,
       [this] { ShowGrlMessage(Original(m_sale.doc), GrlKind::Information, gbOk, {.owner = m_form}); });
    if (sale.IsTemplate())
        PrepareSubscription();
}

// Told at the issue, it would come after all the lines.
void TSaleHeading::WarnOfMissingCode()
{
    const int series = m_sale.series.chosenId;
    if (m_sale.IsTemplate() || !LacksThisYearsCode(series, m_sale.Type(), m_sale.WorkDay))
        return;
    // This only warns: the chosen series stays chosen.
    if (const TVerdict refusal = CheckSeriesRegistration(m_sale.Type(), series, m_sale.WorkDay))
        ShowGrlMessage(refusal->text, GrlKind::Warning, gbOk, {.owner = m_form});
}

void TSaleHeading::PrepareSubscription()
{
    // The code is kept as a number, the form in which issue.number stores it and ShowSubscription
    // looks it up.
    for (const TRow &period :
         ReadRows("SELECT DES_CODIGO, DES_DESCR FROM DESCRICOES WHERE DES_TIPO = 'Periodo' ORDER BY DES_CODIGO"))
        cbPeriodo->addItem(period.Text("DES_DESCR"), period.Text("DES_CODIGO").toLongLong());
    // The list has to be filled by now. A new subscription takes the first period, so it has one
    // even if the user never touches the list.
    if (m_sale.IsNew() && m_sale.doc.issue.number == 0)
        m_sale.doc.issue.number = cbPeriodo->itemData(0).toLongLong();
    cbPeriodo->setMinimumWidth(NarrowestList);
    if (IsInvoicedMuchLater(m_sale))
        DataEmis->SetSeenFrom(m_sale.doc.issueDate);
    DataFim->SetOptional();
    // Once it has been invoiced, its processing date is not the chosen one, but that of the next invoice.
    if (m_sale.IsNew() || m_sale.doc.issueDate == m_sale.doc.issue.moment.date())
        DataFim->SetBegin(DataEmis);
    DataFim->setPlaceholderText("sem fim");
    // The signals activated and clicked come from the user alone. ShowSubscription can thus set
    // the list and the tick without writing back into the sale.
    On(cbPeriodo, &QComboBox::activated, [this] { m_sale.doc.issue.number = cbPeriodo->currentData().toLongLong(); });
    On(DataFim, &TDateEdit::DateEdited, [this] { m_sale.doc.subscriptionEnd = DataFim->Date(); });
    On(chkAtiv, &QCheckBox::clicked,
       [this] { m_sale.doc.state = chkAtiv->isChecked() ? DocState::Open : DocState::Inactive; });
    // Unlike the other handlers here, this one announces its change, and it sets the date through
    // SetIssueDate instead of writing the field.
    On(DataEmis, &TDateEdit::DateEdited, [this] {
        SetIssueDate(m_sale, DataEmis->Date());
        Q_EMIT Changed();
    });
}

LayoutItem TSaleHeading::Picture() const
{
    // The layout depends on the kind of sale, so controls of the other kind are left out of it,
    // and Show does not fill them either.
    if (m_sale.IsTemplate()) {
        return Column{
            Row{lbTitulo, Stretch, pSerie},
            Row{"Período", cbPeriodo, "Data de processam.", DataEmis, "Fim do processam.", DataFim, chkAtiv, Stretch},
        };
    }
    const Row stamp{Space(8), "Número", DocNumero, Space(8), "Data", DocData};
    // A series of copies brings fields of its own.
    if (m_sale.InRecovery())
        return Column{Row{lbTitulo, DocEstado, Stretch, stamp}, Row{pSerie, Stretch}};
    return Row{lbTitulo, DocEstado, Stretch, pSerie, stamp};
}

void TSaleHeading::Show()
{
    m_form->setWindowTitle(Caption(m_sale));
    lbTitulo->setText(KindName(m_sale));
    pSerie->setVisible(m_sale.ChoosesSeries());
    pSerie->setEnabled(m_sale.mode != TSaleMode::Consult);
    pSerie->Show();
    if (m_sale.IsTemplate()) {
        ShowSubscription();
        return;
    }
    const bool notable = m_sale.InRecovery() || m_sale.doc.state == DocState::Cancelled;
    DocEstado->setText(StateName(m_sale));
    DocEstado->setToolTip(PlainHint(m_sale.doc.cancelReason));
    DocEstado->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    // The empty style takes the red away again when a later Show finds the document no longer
    // notable.
    DocEstado->setStyleSheet(notable ? "background: #b3261e; color: white;" : "");
    DocData->setText(m_sale.doc.issueDate.toString("dd-MM-yyyy"));
    ShowNumber();
}

void TSaleHeading::ShowNumber()
{
    if (m_sale.IsNew()) {
        // A type that chooses no series passes null, even if the sale holds a chosen one.
        const TSeries *series = m_sale.ChoosesSeries() ? m_sale.series.Chosen() : nullptr;
        QString number = NumberPlaceholder(series, m_sale.WorkDay);
        // The slash goes before the first 'n': a placeholder "Ann" would be shown as "A/nn".
        DocNumero->setText(number.insert(number.indexOf('n'), '/'));
        return;
    }
    const QString number = FormatDocNumber(m_sale.doc.issue.number);
    // The tooltip is set first because the next line reads it back to decide whether the number
    // becomes a link.
    DocNumero->setToolTip(PlainHint(Original(m_sale.doc)));
    DocNumero->setText(DocNumero->toolTip().isEmpty() ? number : "<a href=\"original\">" + number + "</a>");
}

void TSaleHeading::ShowSubscription()
{
    // A period that is not in the list gives index -1, which leaves the list without a choice.
    cbPeriodo->setCurrentIndex(cbPeriodo->findData(m_sale.doc.issue.number));
    DataEmis->ShowDate(m_sale.doc.issueDate);
    DataFim->ShowDate(m_sale.doc.subscriptionEnd);
    // Any state other than Open shows as unticked, and ticking it sets Open.
    chkAtiv->setChecked(m_sale.doc.state == DocState::Open);
    for (QWidget *control : std::initializer_list<QWidget *>{cbPeriodo, DataEmis, DataFim, chkAtiv})
        control->setEnabled(m_sale.mode != TSaleMode::Consult);
}
