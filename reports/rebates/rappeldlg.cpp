/*
 * Edits the intervals of one kind of rebate and opens the listing that applies them. ShowIntervals
 * fills a grid and ties its lines to StoreInterval and DeleteInterval, so a submitted line goes
 * straight to RAPPEL_INTERV. SaveIntervals submits what is still being edited in both grids, and
 * must succeed before Report goes on or the window closes. Commissions have intervals by value
 * alone, so their quantity grid is hidden and never filled.
 */
#include "reports/rebates/rappeldlg.h"

#include "frame/company/company.h"
#include "frame/forms/glyphs.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"

#include <cmath>

// Also decides, through its decimals, the smallest amount that a flat rate starts from.
static QString LimitMask(TRebateBasis basis)
{
    return basis == TRebateBasis::Value ? Company().mask1 : "#,##0.###";
}

static QList<TValueColumn> IntervalColumns(TRebate rebate, TRebateBasis basis)
{
    const bool byValue = basis == TRebateBasis::Value;
    const QString mask = LimitMask(basis);
    return {{{"RPL_VAL_MIN", 12, mask}, byValue ? "Valor de" : "Quant. de"},
            {{"RPL_VAL_MAX", 12, mask}, byValue ? "Valor até" : "Quant. até"},
            {{.name = "RPL_VAL_RAP", .width = 10, .mask = byValue ? RateMask : mask, .stretch = true},
             !byValue                         ? "Qtd. Rappel"
             : rebate == TRebate::Commissions ? "% Comis."
                                              : "% Rappel"}};
}

// Counts intervals by value and by quantity together, as either is enough for a rebate.
static bool HasIntervals(TRebate rebate)
{
    return ReadValue("SELECT COUNT(*) FROM RAPPEL_INTERV WHERE ID_EMPRESA = :EMPRESA AND RPL_TIPO = :TIPO",
                     {{"EMPRESA", CurrentCompanyId()}, {"TIPO", rebate}})
               .toInt()
           > 0;
}

static void DeleteInterval(const TParams &interval)
{
    ExecSQL("DELETE FROM RAPPEL_INTERV WHERE RPL_ID = :ID", {{"ID", interval["RPL_ID"]}});
}

// Checks one line and writes it. A line that already has RPL_ID is updated, another is inserted; a
// refusal names the field at fault and leaves the table as it was.
static TVerdict StoreInterval(TParams &interval, const TParams &before, const TParams &kind, double smallest)
{
    double from = interval["RPL_VAL_MIN"].toDouble();
    const double to = interval["RPL_VAL_MAX"].toDouble();
    const double earns = interval["RPL_VAL_RAP"].toDouble();
    const bool stored = interval.contains("RPL_ID");
    // A line without limits counts as empty, so a flat rate starts at the smallest amount.
    if (from == 0 && to == 0 && earns != 0 && !stored)
        from = smallest;
    // Compared only when both limits are set: 100 to 50 is refused, while 100 to 0 means from 100
    // upwards without an end.
    if (to != 0 && from != 0 && to < from)
        return TRefusal{"O fim do intervalo não pode ser inferior ao início. Zero = Sem limite.", "RPL_VAL_MAX"};
    // The limit of 100 is for percentages; a rebate by quantity is a number of units and may be
    // larger.
    if (kind["RPL_SUBTIPO"].toInt() == int(TRebateBasis::Value) && earns > 100)
        return TRefusal{"A percentagem não pode passar de 100.", "RPL_VAL_RAP"};
    // Clearing both limits of a stored line deletes it, whatever its rate. A new line gets here
    // with no rate either, as a rate would have raised its start. Emptying the line also removes
    // RPL_ID, so later entries in it are inserted.
    if (from == 0 && to == 0) {
        if (stored)
            DeleteInterval(interval);
        interval.clear();
        return {};
    }
    // The start is written back because it may have been raised above. The kind adds the company,
    // type and basis, without which ShowIntervals would not find the row again.
    interval.Add({{"RPL_VAL_MIN", from}, {"RPL_VAL_MAX", to}, {"RPL_VAL_RAP", earns}});
    interval.Add(kind);
    // An inserted line keeps its new RPL_ID, so that submitting it again updates that row and does
    // not add a second one.
    if (stored)
        UpdateChanged("RAPPEL_INTERV", {{"RPL_ID", interval["RPL_ID"]}}, before, interval);
    else
        interval.Set("RPL_ID", InsertRow("RAPPEL_INTERV", interval, "RPL_ID"));
    return {};
}

TRappelDlg::TRappelDlg(TRebate rebate, QWidget *owner) : TGrlForm(owner), m_rebate(rebate)
{
    setWindowTitle(RebateTitle(rebate));
    SetLayout(Column{
        Row{"Data de", dtDe, "até", dtA, Stretch},
        Fill(Row{Fill(DBGridValor), Fill(DBGridQtd)}),
        "Entre intervalos sobrepostos vale o que começa no menor valor.",
        Row{"Zero = Sem limite", Stretch, btRelatorio, btFechar},
    });
    const TPeriod month = MonthOf(ServerNow().date());
    dtA->SetBegin(dtDe);
    dtDe->SetDate(month.from);
    dtA->SetDate(month.to);
    ShowIntervals(DBGridValor, TRebateBasis::Value);
    if (rebate == TRebate::Commissions)
        DBGridQtd->hide();
    else
        ShowIntervals(DBGridQtd, TRebateBasis::Quantity);

    LoadResGlyph(btRelatorio, "list");
    LoadResGlyph(btFechar, "exit");
    SetDefaultButton(btRelatorio);
    SetModalResult(btFechar, mrOk);
    connect(btRelatorio, &QPushButton::clicked, this, &TRappelDlg::Report);
    resize(DBGridQtd->isHidden() ? 480 : 860, 420);
}

void TRappelDlg::ShowIntervals(TLineGrid *grid, TRebateBasis basis)
{
    // These names serve twice, as the parameters of the query below and as the column values of a
    // new row, so they must be the column names.
    const TParams kind{{"ID_EMPRESA", CurrentCompanyId()}, {"RPL_TIPO", m_rebate}, {"RPL_SUBTIPO", basis}};
    auto *intervals = new TValueLines(grid, "RPL_ID");
    intervals->SetColumns(IntervalColumns(m_rebate, basis));
    // One unit of the last decimal shown: a mask with two decimals gives 0.01, and a line with
    // just a rate of 5 is then stored as from 0.01 without an end.
    const double smallest = std::pow(10.0, -MaskDecimals(LimitMask(basis)));
    // Captured by copy, because the grid calls this long after kind and smallest have gone out of
    // scope.
    intervals->onSubmit = [=](TParams &line, const TParams &before) {
        return StoreInterval(line, before, kind, smallest);
    };
    intervals->onDelete = DeleteInterval;
    intervals->Show(
        ReadRows("SELECT * FROM RAPPEL_INTERV WHERE ID_EMPRESA = :ID_EMPRESA AND RPL_TIPO = :RPL_TIPO"
                 " AND RPL_SUBTIPO = :RPL_SUBTIPO ORDER BY RPL_VAL_MIN, RPL_ID",
                 kind));
    grid->GoToNewLine();
}

void TRappelDlg::Report()
{
    // The listing takes its rates from the table, so a line still being typed has to be stored
    // first. If it is refused, no report opens.
    if (!SaveIntervals())
        return;
    // Salesmen are listed with or without a commission.
    if (m_rebate != TRebate::Commissions && !HasIntervals(m_rebate))
        ShowRefusal({"Indique primeiro um intervalo com o seu rappel, por valor ou por quantidade.", "DBGridValor"});
    else
        ShowListing(RebateListing(m_rebate, InOrder({dtDe->Date(), dtA->Date()})), this);
}
