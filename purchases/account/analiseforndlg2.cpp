/*
 * Lists what a supplier sold in a chosen period, totals it without VAT, and prints it line by line
 * or summed by article. Lines() holds the FROM and WHERE that the grid, the total and the grouped
 * print share, and Params() binds its values, so the three pick the same purchases. The
 * constructor sets dates and columns before the first Reload, which needs both. Both ways of
 * printing reload first, because Print takes its total from the label that Reload fills.
 */
#include "purchases/account/analiseforndlg2.h"

#include "documents/amounts.h"
#include "documents/chargedreturns.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/data/shownsum.h"
#include "frame/forms/glyphs.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/mask.h"
#include "purchases/account/supplierstatementprint.h"
#include "screens/output/printedtable.h"

// Guides count too, and a line that was gathered stands once, under the document that brought it. A left join, or the
// engine would begin with the lines of all suppliers.
static QString Lines()
{
    // The test for a quantity drops the documents to which the left join found no line, so the
    // result is that of an inner join. The end date is exclusive and must be bound as the day
    // after the period.
    return " FROM DOC_CAB_FORN D LEFT JOIN " + ChargedPurchaseLines() + " L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
           + " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO"
           + " WHERE D.CODIGO_FORNECEDOR = :FORNECEDOR AND D.CODIGO_ESTADO <> :ANULADO AND D.CODIGO_TIPO <> :PAGAMENTO"
           + " AND L.QUANTIDADE IS NOT NULL AND D.DATA_EMISSAO >= :DE AND D.DATA_EMISSAO < :ATE";
}

static QString Quantity()
{
    return SignedPurchase("L.QUANTIDADE");
}

// Currency 1 or 2 picks the column SUB_TOTAL1 or SUB_TOTAL2. The expression relies on the aliases
// of Lines() and is used both bare, for a row, and inside a sum.
static QString Net(int currency)
{
    return SignedPurchase(DiscountedPurchase("L.SUB_TOTAL" + QString::number(currency)));
}

// Shared by the grid and the grouped print, so the field names must match the aliases in both
// queries. The second total depends on whether the company works with two currencies.
static QList<TRowsColumn> GoodsColumns()
{
    const TCompany &company = Company();
    return {{"REFERENCIA", "Referência", 13},
            {.field = "DESC_ABV", .caption = "Descrição", .stretch = true},
            {"QUANTIDADE", "Quantidade", 10, "###,##0.###"},
            {"TOTALLN1", "Total " + company.symbol1, 10, company.mask1},
            {"TOTALLN2", "Total " + company.symbol2, 10, company.mask2, false, !company.twoCurrencies}};
}

TAnaliseFornDlg2::TAnaliseFornDlg2(const TSupplier &supplier, QWidget *owner)
    : TGrlForm(owner), m_supplier(supplier.code)
{
    setWindowTitle("Análise do Fornecedor: " + supplier.name.left(50));
    BuildLayout();
    SetUpControls();
    Reload();
    resize(960, 600);
}

void TAnaliseFornDlg2::BuildLayout()
{
    SetLayout(Column{
        Row{"Período a Analisar:  de", DocDataDe, "até", DocDataAte, btAtualizar, Stretch},
        Fill(DBGridLista),
        Row{"Total (s/ IVA)", lbTotal, Stretch, btImprimir, btImprAgrupado, BFechar},
    });
}

void TAnaliseFornDlg2::SetUpControls()
{
    const TPeriod month = MonthOf(ServerNow().date());
    DocDataAte->SetBegin(DocDataDe);
    DocDataDe->SetDate(month.from);
    DocDataAte->SetDate(month.to);
    const QList<TRowsColumn> docColumns{{"DATA_EMISSAO", "Data Emiss.", 10},
                                        {"NUMERO", "Número", 11, DocNumberMask},
                                        {"DESCRICAO", "Tipo Documento", 16}};
    DBGridLista->SetColumns("COD_DUMP", docColumns + GoodsColumns());
    DBGridLista->SetEmptyText("Não há compras a este fornecedor neste período.");
    lbTotal->setStyleSheet("font-weight: 600");
    LoadResGlyph(btAtualizar, "refresh");
    LoadResGlyph(btImprimir, "print");
    LoadResGlyph(btImprAgrupado, "print");
    LoadResGlyph(BFechar, "exit");
    SetModalResult(BFechar, mrOk);

    // The work runs only when AcceptValues agrees; otherwise the click does nothing.
    const auto withDates = [this](QPushButton *button, void (TAnaliseFornDlg2::*work)()) {
        connect(button, &QPushButton::clicked, this, [this, work] {
            if (AcceptValues())
                (this->*work)();
        });
    };
    withDates(btAtualizar, &TAnaliseFornDlg2::Reload);
    withDates(btImprimir, &TAnaliseFornDlg2::PrintLines);
    withDates(btImprAgrupado, &TAnaliseFornDlg2::PrintByArticle);
    // Connected after the month has been filled in, so setting those first dates cannot start a
    // read; the constructor makes the first one itself.
    for (TDateEdit *date : {DocDataDe, DocDataAte})
        connect(date, &TDateEdit::DateEdited, this, &TAnaliseFornDlg2::Reload);
}

TPeriod TAnaliseFornDlg2::Period() const
{
    return InOrder({DocDataDe->Date(), DocDataAte->Date()});
}

// For 1 to 31 March, ATE is bound as 1 April: compared with "less than", it also takes in what was
// issued at some hour of the 31st.
TParams TAnaliseFornDlg2::Params() const
{
    return TParams{{"FORNECEDOR", m_supplier},
                   {"ANULADO", DocState::Cancelled},
                   {"PAGAMENTO", SupplierType::Payment},
                   {"DE", Period().from},
                   {"ATE", Period().to.addDays(1)}};
}

void TAnaliseFornDlg2::Reload()
{
    const TWaitCursor wait;
    DBGridLista->Show("SELECT D.DATA_EMISSAO, D.NUMERO, T.DESCRICAO, L.REFERENCIA, L.DESC_ABV, " + Quantity()
                          + " AS QUANTIDADE, " + Net(1) + " AS TOTALLN1, " + Net(2)
                          + " AS TOTALLN2, L.CODIGO_DUMP AS COD_DUMP" + Lines()
                          + " ORDER BY T.DESCRICAO, D.NUMERO, L.CODIGO_DUMP",
                      Params());
    // The database adds up the same rows as the grid shows. A period without purchases gives 0
    // here, not an empty label.
    const QVariant total = ReadValue("SELECT " + ShownSum(Net(1), Company().mask1) + Lines(), Params());
    lbTotal->setText(FormatMask(Company().mask1, total.toDouble()));
}

void TAnaliseFornDlg2::PrintLines()
{
    Reload();
    Print(*DBGridLista->Rows, {});
}

void TAnaliseFornDlg2::PrintByArticle()
{
    // The grid's rows are not printed here, but the label's total is, and it must belong to the
    // same dates as the sums.
    Reload();
    TQuery sums;
    // Grouped by reference and description together: 3 and 2 units under the same pair make one
    // row of 5, while a reference bought under two descriptions keeps two rows.
    sums.Open("SELECT L.REFERENCIA, L.DESC_ABV, SUM(" + Quantity() + ") AS QUANTIDADE, "
                  + ShownSum(Net(1), Company().mask1) + " AS TOTALLN1, " + ShownSum(Net(2), Company().mask2)
                  + " AS TOTALLN2" + Lines() + " GROUP BY 1, 2 ORDER BY 1, 2",
              Params());
    DescribeFields(sums, GoodsColumns());
    Print(sums, " (Agrupado)");
}

void TAnaliseFornDlg2::Print(TDataSet &rows, const QString &remark)
{
    const TWaitCursor wait;
    TPrintedTable table{.title = windowTitle(), .subTitle = AnalysedPeriodText(Period()) + remark};
    FillTable(table, rows);
    table.summary = {{"Total (s/ IVA)", lbTotal->text()}};
    PreviewTable(table);
}

void ShowSupplierPurchases(int supplier, QWidget *owner)
{
    // A supplier that cannot be loaded opens no window.
    if (const auto loaded = LoadSupplier(supplier))
        TAnaliseFornDlg2(*loaded, owner).ShowModal();
}
