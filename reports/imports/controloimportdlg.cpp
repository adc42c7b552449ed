/*
 * Lets the user choose a supplier order from a period, keep its import expenses and spread them
 * over the cost prices of its articles. LoadOrders fills the upper grid, and each change of row
 * there runs LoadExpenses, which refreshes the lower grid, the totals and the buttons. The other
 * actions work on the current keys of the two grids and rely on those button states. Adding or
 * deleting an expense loads the expenses again. Recalculate shows the new costs first and applies
 * them only when the user agrees.
 */
#include "reports/imports/controloimportdlg.h"

#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/start/session.h"
#include "frame/values/period.h"
#include "reports/imports/controloimportcalcpcdlg.h"
#include "reports/imports/controloimportdespesadlg.h"
#include "screens/output/printedtable.h"

TControloImportDlg::TControloImportDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Controlo de Importações");
    BuildLayout();
    SetUpControls();
    ConnectControls();
    // Loading comes last: it reads the dates set in SetUpControls, and the row change it causes
    // must find LoadExpenses already connected, or the lower grid, totals and buttons would not
    // follow the first order.
    LoadOrders();
    resize(900, 640);
}

void TControloImportDlg::BuildLayout()
{
    SetLayout(Column{
        Row{"Período a Analisar:", dtDe, "até", dtA, btAtualizar, Stretch},
        "Notas de Encomenda",
        Fill(DBGridEncomendas),
        "Despesas",
        Fill(DBGridDespesas),
        Row{Stretch, "Total Despesas", FTotal1, FTotal2},
        Row{btDespesa, btAnular, btImprimir, btRecalcular, Stretch, btFechar},
    });
}

void TControloImportDlg::SetUpControls()
{
    const TCompany &company = Company();
    const bool one = !company.twoCurrencies;
    const TPeriod month = MonthOf(ServerNow().date());
    dtA->SetBegin(dtDe);
    dtDe->SetDate(month.from);
    dtA->SetDate(month.to);
    // The first argument names the field that Key() returns. It is not among the visible columns,
    // so each SELECT for these grids has to fetch CODIGO_DOCUMENTO itself.
    DBGridEncomendas->SetColumns("CODIGO_DOCUMENTO",
                                 {{"NUMERO", "Número", 11, DocNumberMask},
                                  {"DATA_EMISSAO", "Dt.Emissão", 10},
                                  {"DATA_VENCIMENTO", "Dt.Vencim.", 10},
                                  {.field = "CLIENTE_NOME", .caption = "Fornecedor", .stretch = true},
                                  {"VALOR_ILIQUIDO1", "Val.Total " + company.symbol1, 12, company.mask1},
                                  {"VALOR_ILIQUIDO2", "Val.Total " + company.symbol2, 12, company.mask2, false, one},
                                  {"DESCEST", "Estado", 12}});
    DBGridEncomendas->SetEmptyText("Não há encomendas a fornecedores neste período.");
    DBGridDespesas->SetColumns("CODIGO_DOCUMENTO",
                               {{.field = "CHEQUENUMERO", .caption = "Descrição", .stretch = true},
                                {"VALOR_TOTAL1", "Valor " + company.symbol1, 14, company.mask1},
                                {"VALOR_TOTAL2", "Valor " + company.symbol2, 14, company.mask2, false, one}});
    // The totals are results that LoadExpenses fills in, so they cannot be edited or reached with
    // the keyboard.
    for (const auto &[total, mask] : {std::pair{FTotal1, company.mask1}, {FTotal2, company.mask2}}) {
        total->SetMask(mask);
        total->setReadOnly(true);
        total->setFocusPolicy(Qt::NoFocus);
    }
    FTotal2->setHidden(one);
    const std::pair<QPushButton *, const char *> glyphs[] = {{btAtualizar, "refresh"},     {btDespesa, "new"},
                                                             {btAnular, "void"},           {btImprimir, "print"},
                                                             {btRecalcular, "calculator"}, {btFechar, "exit"}};
    for (const auto &[button, glyph] : glyphs)
        LoadResGlyph(button, glyph);
}

void TControloImportDlg::ConnectControls()
{
    SetDefaultButton(btAtualizar);
    // Expenses are stored as soon as they are added or deleted, so closing the window leaves
    // nothing unsaved.
    SetAsksBeforeDiscarding(false);
    SetModalResult(btFechar, mrOk);
    connect(btAtualizar, &QPushButton::clicked, this, &TControloImportDlg::LoadOrders);
    connect(DBGridEncomendas, &TRowsGrid::RowChanged, this, &TControloImportDlg::LoadExpenses);
    connect(btDespesa, &QPushButton::clicked, this, &TControloImportDlg::AddExpense);
    connect(btAnular, &QPushButton::clicked, this, &TControloImportDlg::DeleteExpense);
    connect(btImprimir, &QPushButton::clicked, this, &TControloImportDlg::Print);
    connect(btRecalcular, &QPushButton::clicked, this, &TControloImportDlg::Recalculate);
}

void TControloImportDlg::LoadOrders()
{
    // The ordered period is written back to the date boxes, so that they show the range really
    // searched even if the dates were entered the wrong way round.
    const TPeriod period = InOrder({dtDe->Date(), dtA->Date()});
    dtDe->SetDate(period.from);
    dtA->SetDate(period.to);
    // The last argument is the key selected before loading, which lets the grid return to the same
    // order after a refresh. The left join keeps orders whose state has no description.
    DBGridEncomendas->Show(
        "SELECT D.NUMERO, D.DATA_EMISSAO, D.DATA_VENCIMENTO, D.CLIENTE_NOME, D.VALOR_ILIQUIDO1,"
        " D.VALOR_ILIQUIDO2, E.DESCRICAO AS DESCEST, D.CODIGO_DOCUMENTO FROM DOC_CAB_CLI D"
        " LEFT JOIN ESTADOS E ON E.CODIGO_ESTADO = D.CODIGO_ESTADO"
        " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = :TIPO AND D.CODIGO_ESTADO <> :ANULADO"
        " AND D.DATA_EMISSAO BETWEEN :DE AND :ATE ORDER BY D.NUMERO",
        TParams{{"EMPRESA", CurrentCompanyId()},
                {"TIPO", ClientType::SupplierOrder},
                {"ANULADO", DocState::Cancelled},
                {"DE", period.from},
                {"ATE", period.to}},
        DBGridEncomendas->Key());
}

void TControloImportDlg::LoadExpenses()
{
    // A key of 0 means that no order is selected. Searching DOC_ASS for 0 would bring up expenses
    // tied to no order, while -1 finds nothing and leaves the grid empty.
    const int order = DBGridEncomendas->Key();
    // Nearly every document is associated with none.
    const int sought = order == 0 ? -1 : order;
    DBGridDespesas->SetEmptyText(order == 0 ? "Nenhuma encomenda selecionada." : "A encomenda não tem despesas.");
    // An expense is a document of its own type, tied to the order through DOC_ASS, and its
    // description is kept in CHEQUENUMERO.
    DBGridDespesas->Show(
        "SELECT CHEQUENUMERO, VALOR_TOTAL1, VALOR_TOTAL2, CODIGO_DOCUMENTO FROM DOC_CAB_CLI"
        " WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO AND DOC_ASS = :ENCOMENDA ORDER BY NUMERO",
        TParams{{"EMPRESA", CurrentCompanyId()}, {"TIPO", ClientType::ImportExpense}, {"ENCOMENDA", sought}});
    const TMoney total = ImportExpenses(sought);
    FTotal1->SetValue(total.first);
    FTotal2->SetValue(total.second);
    // This must follow the setting of the totals, because the last test reads FTotal1. An order
    // value of 0 passes on purpose of that test: with expenses of 150 and no prices on the lines
    // the button works, and Recalculate then explains what is needed.
    btDespesa->setEnabled(order != 0);
    btAnular->setEnabled(DBGridDespesas->Key() != 0);
    btImprimir->setEnabled(DBGridDespesas->Key() != 0);
    btRecalcular->setEnabled(FTotal1->Value() > 0 && DBGridEncomendas->Rows->Value("VALOR_ILIQUIDO1").toDouble() >= 0);
}

void TControloImportDlg::AddExpense()
{
    if (TControloImportDespesaDlg(DBGridEncomendas->Key(), this).ShowModal() != mrOk)
        return;
    // The dialog has already stored the expense, so the list is read again. Rows are sorted by
    // NUMERO, and Last() selects the highest number.
    LoadExpenses();
    DBGridDespesas->Rows->Last();
}

void TControloImportDlg::DeleteExpense()
{
    if (const TVerdict refusal = DeleteImportExpense(DBGridDespesas->Key()))
        ShowRefusal(*refusal);
    // The list is read again after a refusal too, so that it shows what is really stored.
    LoadExpenses();
}

void TControloImportDlg::Print()
{
    // The table is filled from the rows already in the grid, and the totals are taken as
    // displayed, so paper and screen agree. The second currency's total goes below the first
    // without a caption of its own.
    TPrintedTable table{.title = windowTitle(),
                        .subTitle = "Despesas da Nota de Encomenda: " + DBGridEncomendas->Rows->DisplayText("NUMERO"),
                        .orientation = QPageLayout::Portrait,
                        .summary = {{"Total Despesas", FTotal1->text()}}};
    if (Company().twoCurrencies)
        table.summary << TPrintedFact{{}, FTotal2->text()};
    FillTable(table, *DBGridDespesas->Rows);
    PreviewTable(table);
}

void TControloImportDlg::Recalculate()
{
    // An empty result means that the order has no value to divide the expenses by, so the user is
    // told to enter the line prices first.
    const auto costs = LandedCosts(DBGridEncomendas->Key());
    if (!costs) {
        ShowRefusal(
            {"A encomenda não tem valor pelo qual repartir as despesas.\rIndique primeiro os preços das suas linhas."});
        return;
    }
    if (TControloImportCalcPCDlg(*costs, this).ShowModal() != mrOk)
        return;
    // The same costs that the dialog displayed are passed on without calculating again, so what is
    // applied is exactly what the user confirmed.
    if (const TVerdict refusal = ApplyLandedCosts(*costs))
        ShowRefusal(*refusal);
    else
        TWindowAsk(this).Tell("Preços de custo atualizados.", TAsk::Tone::Information);
}
