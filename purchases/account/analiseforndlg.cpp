/*
 * Shows a supplier's account in a modal window: documents of a period, the lines and payments of
 * the selected one, and totals, with buttons to pay, void and print. Reload reads the documents by
 * the dates and the checkbox and then the totals; a change of row runs QueryDocumAfterScroll,
 * which refills the two lower grids and sets the buttons. Paying and voiding end in another
 * Reload. The handlers share little state of their own and ask the grids for the current keys when
 * they act.
 */
#include "purchases/account/analiseforndlg.h"

#include "documents/amounts.h"
#include "documents/chargedreturns.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/forms/expandbutton.h"
#include "frame/forms/glyphs.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/mask.h"
#include "purchases/account/supplierstatementprint.h"
#include "purchases/payments/liqdoc_forn.h"
#include "purchases/payments/paymentprint.h"

// The same states decide which documents the short list shows, how far back the first period goes
// and when paying is possible.
static constexpr auto PendingStates = {int(DocState::Open), int(DocState::PartlySettled)};

// The right to pay is asked once, so a change of rights shows only in a new window. The order of
// the steps matters: the lower grids need their columns before Reload fills them, and the signals
// are connected after the controls have their first values, so that ticking chkVerDet does not
// query lines before there are documents.
TAnaliseFornDlg::TAnaliseFornDlg(const TSupplier &supplier, QWidget *owner)
    : TGrlForm(owner), m_supplier(supplier), m_mayPay(HasOtherRight(SupplierPaymentsRight))
{
    setWindowTitle(SupplierAccountTitle(supplier));
    BuildLayout();
    SetUpGrids();
    SetUpControls();
    ConnectControls();
    Reload();
    DBGridLista->setFocus();
    resize(1000, 700);
}

void TAnaliseFornDlg::BuildLayout()
{
    SetLayout(Column{
        Row{Fill(Group{"Situação atual",
                       Row{Fill(Column{"Volume compras", VolCompras}), Fill(Column{"Saldo atual", SaldoActual}),
                           Fill(Column{"Total consignações", TotalConsig})}},
                 3),
            Fill(Group{"No período",
                       Row{Fill(Column{"Total documentos", TotalDocs}), Fill(Column{"Total em dívida", TotalDivida})}},
                 2)},
        Row{"Período a Analisar:  de", DocDataDe, "até", DocDataAte, btAtualizar, chkTodos, Stretch},
        Fill(DBGridLista, 6),
        Row{btLiquidar, lbTeclas, Stretch, chkVerDet, lbIvaInc, btFrmExpand},
        Fill(DBGridDet, 4),
        "Pagamentos",
        Fill(DBGridPagam, 3),
        Row{Impre, btAnularPagamento, Stretch, btImprimir, BFechar},
    });
}

// Sets up the two lower grids completely. The list of documents gets its columns in
// SetUpDocColumns, since they depend on the checkbox.
void TAnaliseFornDlg::SetUpGrids()
{
    const TCompany &company = Company();
    const QString percent = "0.###%";
    DBGridLista->SetMultiSelect(true);
    DBGridDet->SetColumns("CODIGO_DUMP", {{"REFERENCIA", "Referência", 15},
                                          {.field = "DESCRICAO", .caption = "Descrição", .stretch = true},
                                          {"PRECO1", "Valor", 9, company.maskPr},
                                          {"QUANTIDADE", "Qtd", 7, "0.#####"},
                                          {"UNIDADE", "Und", 4},
                                          {"DESCONTO", "Dsc", 5, percent},
                                          {"IVA", "IVA", 5, percent},
                                          {"RET", "RET", 5, percent, false, company.purchasePricesIncludeVAT},
                                          {"SUB_TOTAL1", "Subtotal", 10, company.mask1}});
    DBGridPagam->SetColumns("CODIGO_DOCUMENTO",
                            {{"AGRUP", "Agr.", 2},
                             {"DATA_EMISSAO", "Data Emis.", 10},
                             {"NUMERO", "Número", 11, DocNumberMask},
                             {"VALOR_TOTAL1", "V.Liquidado", 10, company.mask1},
                             {"PARTE", "Neste docum.", 10, company.mask1},
                             {"DESCRICAO", "Modo Pagamento", 16},
                             {"BANCO", "Banco", 14},
                             {.field = "DESCR_PAGAM", .caption = "Descrição do Pagamento", .stretch = true}});
    DBGridDet->SetEmptyText("Sem linhas de detalhe.");
    DBGridPagam->SetEmptyText("Nenhum pagamento do documento selecionado.");
}

// Runs at every Reload, because the flag of the debt column follows the choice between pending and
// all documents.
void TAnaliseFornDlg::SetUpDocColumns(bool onlyPending)
{
    const QString &mask = Company().mask1;
    DBGridLista->SetColumns("COD_DOC", {{"DATA_EMISSAO", "Data emiss.", 10},
                                        {"DT_VENC", "Data vencim.", 10},
                                        {"DESCRICAO", "Tipo docum.", 15},
                                        {"NUMERO", "Número", 11, DocNumberMask},
                                        {"TOTDOC1", "Total docum.", 10, mask},
                                        {"VALOR_LIQUIDADO1", "Liquidado", 10, mask},
                                        {"DIVIDA", "Dívida", 10, mask, false, !onlyPending},
                                        {"DESCEST", "Situação atual", 15},
                                        {.field = "NOSSA_REFERENCIA", .caption = "Referência", .stretch = true}});
}

// A year ago, or the day of an older document that is still pending.
static QDate FirstDayShown(int supplier, const QDate &today)
{
    // In Firebird the + 0 keeps an index on that column from being used, which leaves the
    // supplier's code as the condition to search by.
    const QDate oldest = ReadValue(
                             "SELECT MIN(DATA_EMISSAO + 0) FROM DOC_CAB_FORN WHERE CODIGO_FORNECEDOR = :FORNECEDOR"
                             " AND CODIGO_TIPO + 0 IN "
                                 + SupplierAccountTypes() + " AND CODIGO_ESTADO + 0 IN " + SQLList(PendingStates),
                             {{"FORNECEDOR", supplier}})
                             .toDate();
    // Without a pending document MIN is null and the date invalid, so the start is a year ago. A
    // pending document three years old moves it back three years; one of last month leaves it at a
    // year.
    return oldest.isValid() ? std::min(oldest, today.addYears(-1)) : today.addYears(-1);
}

void TAnaliseFornDlg::SetUpControls()
{
    const QDate today = ServerNow().date();
    DocDataAte->SetBegin(DocDataDe);
    DocDataDe->SetDate(FirstDayShown(m_supplier.code, today));
    DocDataAte->SetDate(today);
    chkVerDet->setChecked(true);
    lbTeclas->setStyleSheet("color: palette(dark)");
    // Goes with ShowLines, which adds the VAT to prices and subtotals under the same setting.
    lbIvaInc->setVisible(Company().purchasePricesIncludeVAT);
    for (QLabel *amount : {VolCompras, SaldoActual, TotalDocs, TotalDivida, TotalConsig})
        amount->setStyleSheet("font-weight: 600");
    const std::pair<QPushButton *, const char *> glyphs[] = {{btAtualizar, "refresh"},    {btLiquidar, "payment"},
                                                             {btAnularPagamento, "void"}, {Impre, "print"},
                                                             {btImprimir, "print"},       {BFechar, "exit"}};
    for (const auto &[button, glyph] : glyphs)
        LoadResGlyph(button, glyph);
    btAnularPagamento->setToolTip("Anular o pagamento selecionado");
    SetUpExpandButton(btFrmExpand);
    SetModalResult(BFechar, mrOk);
}

void TAnaliseFornDlg::ConnectControls()
{
    // The button lets AcceptValues check the entries first and does nothing when that fails; the
    // signals of the dates and of the checkbox go to Reload directly.
    connect(btAtualizar, &QPushButton::clicked, this, [this] {
        if (AcceptValues())
            Reload();
    });
    for (TDateEdit *date : {DocDataDe, DocDataAte})
        connect(date, &TDateEdit::DateEdited, this, &TAnaliseFornDlg::Reload);
    connect(chkTodos, &QCheckBox::toggled, this, &TAnaliseFornDlg::Reload);
    connect(chkVerDet, &QCheckBox::toggled, this, &TAnaliseFornDlg::ShowLines);
    connect(DBGridLista, &TRowsGrid::RowChanged, this, &TAnaliseFornDlg::QueryDocumAfterScroll);
    connect(btLiquidar, &QPushButton::clicked, this, &TAnaliseFornDlg::Pay);
    connect(btAnularPagamento, &QPushButton::clicked, this, &TAnaliseFornDlg::VoidSelectedPayment);
    // The key is read at the click, so it is that of the payment then selected.
    connect(Impre, &QPushButton::clicked, this, [this] { PreviewPayment(DBGridPagam->Key()); });
    connect(btImprimir, &QPushButton::clicked, this, &TAnaliseFornDlg::PrintStatement);
}

TPeriod TAnaliseFornDlg::Period() const
{
    // The list, the totals and the printed statement all take their period from here and so cover
    // the same days.
    return InOrder({DocDataDe->Date(), DocDataAte->Date()});
}

void TAnaliseFornDlg::Reload()
{
    const TWaitCursor wait;
    const bool all = chkTodos->isChecked();
    SetUpDocColumns(!all);
    DBGridLista->SetEmptyText(all ? "Não há documentos neste período." : "Não há documentos pendentes neste período.");
    // The end is the day after the last one and is itself excluded, so a document with a time of
    // day on the last day is still found. COD_EST, CODIGO_TIPO and DOC_ASS are not columns of the
    // grid, but QueryDocumAfterScroll and ShowLines read them from its rows. The outer joins keep
    // documents whose type or state has no description. The last argument is the key of the row
    // that was current before the refill.
    DBGridLista->Show(
        "SELECT D.DATA_EMISSAO, D.DATA_VENCIMENTO AS DT_VENC, T.DESCRICAO, D.NUMERO, D.VALOR_TOTAL1 AS TOTDOC1,"
        " D.VALOR_LIQUIDADO1, "
            + SignedPurchase("D.VALOR_TOTAL1 - D.VALOR_LIQUIDADO1") + " AS DIVIDA,"
            + " E.DESCRICAO AS DESCEST, D.NOSSA_REFERENCIA,"
            + " D.CODIGO_DOCUMENTO AS COD_DOC, D.CODIGO_ESTADO AS COD_EST, D.CODIGO_TIPO, D.DOC_ASS"
            + " FROM DOC_CAB_FORN D"
            + " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO"
            + " LEFT JOIN ESTADOS E ON E.CODIGO_ESTADO = D.CODIGO_ESTADO"
            + " WHERE D.CODIGO_FORNECEDOR = :FORNECEDOR AND D.DATA_EMISSAO >= :DE AND D.DATA_EMISSAO < :ATE"
            + " AND D.CODIGO_TIPO + 0 IN " + SupplierAccountTypes()
            + (all ? QString() : " AND D.CODIGO_ESTADO + 0 IN " + SQLList(PendingStates))
            + " ORDER BY D.DATA_EMISSAO DESC, D.NUMERO DESC",
        TParams{{"FORNECEDOR", m_supplier.code}, {"DE", Period().from}, {"ATE", Period().to.addDays(1)}},
        DBGridLista->Key());
    // Takes the period but not the checkbox, so listing only pending documents leaves the totals
    // as they are.
    Calcula_Saldos();
}

void TAnaliseFornDlg::GoToDoc(int code)
{
    // ShowSupplierAccount passes 0 when no particular document is wanted. When no row is found,
    // the window stays as the constructor left it.
    const auto doc = ReadRow(
        "SELECT DATA_EMISSAO, CODIGO_ESTADO FROM DOC_CAB_FORN WHERE CODIGO_DOCUMENTO = :DOC"
        " AND CODIGO_TIPO + 0 IN "
            + SupplierAccountTypes(),
        {{"DOC", code}});
    if (!doc)
        return;
    const TPeriod period = Period();
    // The period is only ever widened: a document older than the first day moves the start back to
    // its own date, and one inside the period changes nothing.
    DocDataDe->SetDate(std::min(period.from, doc->Date("DATA_EMISSAO")));
    DocDataAte->SetDate(std::max(period.to, doc->Date("DATA_EMISSAO")));
    // A document that is no longer pending would be filtered out of the short list, so all are
    // shown for it; a pending one brings the short list.
    chkTodos->setChecked(!IsOneOf(doc->Int("CODIGO_ESTADO"), PendingStates));
    // The checkbox causes a Reload of its own only when its state changes, so this one makes sure
    // that the new dates are read. GoToKey needs the row to be in the list by then.
    Reload();
    DBGridLista->GoToKey(code);
}

void TAnaliseFornDlg::Calcula_Saldos()
{
    const TSupplierBalances balances = LoadSupplierBalances(m_supplier.code, Period());
    const std::pair<QLabel *, long double> figures[] = {{VolCompras, balances.volume},
                                                        {SaldoActual, balances.balance},
                                                        {TotalDocs, balances.periodTotal},
                                                        {TotalDivida, balances.periodOwed},
                                                        {TotalConsig, balances.consignments}};
    for (const auto &[label, amount] : figures)
        label->setText(FormatMask(Company().mask1, amount));
}

void TAnaliseFornDlg::QueryDocumAfterScroll()
{
    // Both grids are refilled before the buttons are set, since paid depends on whether the
    // payments grid now has a current row.
    ShowLines();
    ShowPayments();
    const int state = DBGridLista->Rows->Value("COD_EST").toInt();
    const bool paid = DBGridPagam->Key() != 0;
    btLiquidar->setEnabled(m_mayPay && IsOneOf(state, PendingStates));
    // Voiding takes a payment to act on and a document that is not itself cancelled; printing the
    // payment below does not look at the state of the document.
    btAnularPagamento->setEnabled(m_mayPay && paid && state != DocState::Cancelled);
    Impre->setEnabled(m_mayPay && paid);
}

void TAnaliseFornDlg::ShowLines()
{
    using namespace SupplierType;
    DBGridDet->setVisible(chkVerDet->isChecked());
    // Hidden lines are not queried. Ticking the box calls this method again, so the grid is filled
    // for the current document when it reappears.
    if (!chkVerDet->isChecked())
        return;
    const TQuery &doc = *DBGridLista->Rows;
    // A gathered line whose goods went the other way counts against the document.
    const QString sign = SignedPurchase(BringsGoodsIn(TSupplierType(doc.Value("CODIGO_TIPO").toInt())) ? "1" : "-1");
    // The factor goes into both price and subtotal: with VAT at 23, a price of 10 is shown as
    // 12.30 and two units without discount as 24.60.
    const QString vat = Company().purchasePricesIncludeVAT ? " * (1 + L.IVA / 100)" : "";
    // A document marked S has its lines taken from ChargedPurchaseLines, by the document they are
    // associated with; any other has its own lines in DOC_DUMP_FORN.
    const bool gathers = doc.Value("DOC_ASS") == "S";
    // Price x quantity, as on the document: the stored subtotal is bent to give whole cents after a discount.
    const QString subtotal = "IIF(L.DESCONTO > 0, L.PRECO1 * L.QUANTIDADE, L.SUB_TOTAL1)";
    // The sign goes into quantity and subtotal but not into the price, so a line that counts
    // against the document shows a positive price with a negative quantity. All pieces are filled
    // in by one call of arg, so a percent sign within one of them is not taken for a placeholder.
    DBGridDet->Show(QString("SELECT L.REFERENCIA, L.DESCRICAO, L.PRECO1%1 AS PRECO1, %2 * L.QUANTIDADE AS QUANTIDADE,"
                            " L.UNIDADE, L.DESCONTO, L.IVA, L.RET, ROUND(%2 * %3%1, 6) AS SUB_TOTAL1, L.CODIGO_DUMP"
                            " FROM %4 L"
                            " LEFT JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
                            " WHERE L.%5 = :DOC ORDER BY L.CODIGO_DUMP + 0")
                        .arg(vat, sign, subtotal, gathers ? ChargedPurchaseLines() : "DOC_DUMP_FORN",
                             gathers ? "CODIGO_DOC_ASSOC" : "CODIGO_DOCUMENTO"),
                    TParams{{"DOC", DBGridLista->Key()}});
}

void TAnaliseFornDlg::ShowPayments()
{
    // With no document selected the key is 0 and is passed on as null. Null equals nothing, so no
    // payment matches, whereas 0 would match payments whose DOC_REF is 0.
    const int doc = DBGridLista->Key();
    // R lists the references under which payments of the document may stand: the document itself,
    // without a share, and each grouped receipt that includes it, with the sum of its shares. A
    // payment of 500 that settles 120 of this document shows 500 and 120; a direct one of 80 has
    // no share and shows 80 twice. The conditions on P drop references without a payment, so an
    // unpaid document leaves the grid empty.
    DBGridPagam->Show(
        "SELECT IIF(P.DOC_REF < 0, 'A', ' ') AS AGRUP, P.DATA_EMISSAO, P.NUMERO, P.VALOR_TOTAL1,"
        " COALESCE(R.PARTE, P.VALOR_TOTAL1) AS PARTE,"
        " M.DESCRICAO, B.DESCRICAO AS BANCO, P.DESCR_PAGAM, P.CODIGO_DOCUMENTO"
        " FROM (SELECT CAST(:DOC AS INTEGER) AS DOC_REF, CAST(NULL AS DOUBLE PRECISION) AS PARTE FROM RDB$DATABASE"
        " UNION ALL SELECT RA_CODIGO_DOCUMENTO, SUM(RA_VALOR_LIQUIDADO1) FROM RECIBOS_AGRUP_FORN"
        " WHERE RA_DOC_ASS = :DOC GROUP BY 1) R"
        " LEFT JOIN DOC_CAB_FORN P ON P.DOC_REF = R.DOC_REF"
        " LEFT JOIN MODOPAG M ON M.CODIGO_MODO_PAG = P.CODIGO_MODO_PAG"
        " LEFT JOIN BANCOS B ON B.CODIGO_BANCO = P.CODIGO_BANCO"
        " WHERE P.CODIGO_TIPO + 0 = :PAGAMENTO AND P.ID_EMPRESA + 0 = :EMPRESA"
        " ORDER BY P.DATA_EMISSAO DESC, P.NUMERO DESC",
        TParams{{"DOC", doc == 0 ? TSqlValue() : TSqlValue(doc)},
                {"PAGAMENTO", SupplierType::Payment},
                {"EMPRESA", CurrentCompanyId()}});
}

void TAnaliseFornDlg::Pay()
{
    // One who gives up keeps the marks.
    if (!PaySupplierDocs(DBGridLista->MarkedKeys(), this))
        return;
    // Amounts settled and states have changed, and with them the totals and perhaps which
    // documents are still pending.
    Reload();
    DBGridLista->setFocus();
}

void TAnaliseFornDlg::VoidSelectedPayment()
{
    TWindowAsk ask(this);
    QString question = "Confirma anular o documento:\r\rPagamento Nº " + DBGridPagam->Rows->DisplayText("NUMERO");
    // The payment is loaded only to count its documents. One that settled three warns that all
    // three will be owed again; for a single document, or when it cannot be loaded, the plain
    // question is enough.
    if (const auto payment = LoadPayment(DBGridPagam->Key()); payment && payment->docs.size() > 1)
        question += QString("\r\rVoltam a ficar em dívida as %1 faturas que pagou.").arg(payment->docs.size());
    if (!ask.Confirm(question, TAsk::Preset::No))
        return;
    // A verdict with a value is a refusal. The lists are read again either way, so they also show
    // what may have changed meanwhile.
    if (const TVerdict refusal = VoidPayment(DBGridPagam->Key()))
        ShowRefusal(*refusal);
    Reload();
    DBGridLista->setFocus();
}

void TAnaliseFornDlg::PrintStatement()
{
    // The statement follows the window: the same period, and only pending documents unless all are
    // listed.
    if (AcceptValues())
        PreviewSupplierStatement(m_supplier, Period(), !chkTodos->isChecked());
}

void ShowSupplierAccount(int supplier, QWidget *owner)
{
    ShowSupplierAccountAt(supplier, 0, owner);
}

void ShowSupplierAccountAt(int supplier, int docCode, QWidget *owner)
{
    // An unknown supplier opens no window and gives no message here.
    const auto loaded = LoadSupplier(supplier);
    if (!loaded)
        return;
    TAnaliseFornDlg window(*loaded, owner);
    // The constructor has already filled the lists, so the window is moved to the document before
    // the user sees it.
    window.GoToDoc(docCode);
    window.ShowModal();
}
