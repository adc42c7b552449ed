/*
 * Joins the reports of every subject into one list, finds one by its key and runs it. ShowReport
 * lets the entry's question fill in the request, then either calls the entry's own show or opens
 * its listing. The Ask functions supply such questions: they set the period and its text, and
 * return false when the user gives up, which ends the report before anything is shown.
 */
#include "reports/reports.h"

#include "frame/dialogs/grldatade_adlg.h"
#include "frame/dialogs/grldatade_aexdlg.h"
#include "reports/analyses/analyses.h"
#include "reports/documents/articlelistings.h"
#include "reports/documents/cancelledlistings.h"
#include "reports/documents/debtlistings.h"
#include "reports/documents/documentlistings.h"
#include "reports/documents/moneylistings.h"
#include "reports/documents/orderlistings.h"
#include "reports/documents/tradelistings.h"
#include "reports/movements/movements.h"
#include "reports/rankings/rankingreports.h"
#include "reports/stock/stockreports.h"
#include "reports/vat/vatreports.h"

const TReportEntries &AllReports()
{
    // Built once, on the first call, and constant from then on, so the pointers that FindReport
    // gives out stay valid while the program runs.
    static const TReportEntries all = [] {
        const std::vector<TReportEntries> subjects{
            // Documents and accounts.
            ArticleListings(),
            CancelledListings(),
            DebtListings(),
            DocumentListings(),
            MoneyListings(),
            OrderListings(),
            TradeListings(),

            // Analyses.
            LineReports(),
            PeriodReports(),
            ConsignmentReports(),
            ProfitReports(),
            VatReports(),
            CashVatReports(),
            RankingReports(),

            // Stock and labels.
            MovementReports(),
            StockReports(),
        };
        // Entries keep the order of the subjects above, which also settles which one FindReport
        // returns if two share a key.
        TReportEntries entries;
        for (const TReportEntries &subject : subjects)
            entries.insert(entries.end(), subject.begin(), subject.end());
        return entries;
    }();
    return all;
}

// An entry may answer to several keys. The result is null when none has this one, and the list
// keeps ownership.
const TReportEntry *FindReport(const QString &key)
{
    const auto found =
        std::ranges::find_if(AllReports(), [&](const TReportEntry &entry) { return entry.keys.contains(key); });
    return found == AllReports().end() ? nullptr : &*found;
}

TReportQuestion AskPeriodFrom(const std::function<TPeriod(const QDate &today)> &proposal)
{
    // The question runs later, so it holds its own copy of the proposal and works out the dates
    // from the day it is asked. Cancelling leaves the request's period as it was.
    return [proposal](TReportRequest &request) {
        TGrlDataDe_AExDlg dialog(request.owner);
        const TPeriod proposed = proposal(ServerNow().date());
        dialog.dtDe->SetDate(proposed.from);
        dialog.dtA->SetDate(proposed.to);
        if (dialog.ShowModal() != mrOk)
            return false;
        request.period = dialog.Period();
        request.periodText = dialog.PeriodText;
        return true;
    };
}

bool AskPeriod(TReportRequest &request)
{
    return AskPeriodFrom(MonthOf)(request);
}

TReportQuestion AskDate(const QString &caption, const std::function<QDate(const QDate &today)> &proposal)
{
    return [caption, proposal](TReportRequest &request) {
        const QDate today = ServerNow().date();
        // With alertDays set there is no dialog: 7 on 20 March gives 13 March. A set value of 0
        // also skips it and gives today, as the test below is for presence and not for zero.
        QDate date = today.addDays(-request.alertDays.value_or(0));
        if (!request.alertDays) {
            TGrlDataDe_ADlg dialog(request.owner);
            // The proposal may be left empty, and today is then offered.
            dialog.AskOneDate(caption, proposal ? proposal(today) : today);
            if (dialog.ShowModal() != mrOk)
                return false;
            date = dialog.Period().to;
        }
        // A single date is passed on as a period that begins and ends on it, so reports read
        // request.period in either case.
        request.period = {date, date};
        request.periodText = caption + ' ' + DateText(date);
        return true;
    };
}

// Takes the request by value, because the question writes the chosen period into it and the
// caller's own must not change.
void ShowReport(TReportRequest request)
{
    const TReportEntry *report = FindReport(request.key);
    // An unknown key and a cancelled question both end here without a message. An entry without a
    // question goes straight on.
    if (!report || (report->question && !report->question(request)))
        return;
    // An entry's own show comes first; listing is called just when show is empty, so an entry
    // needs one of the two.
    if (report->show)
        report->show(request);
    else
        ShowListing(report->listing(request), request.owner);
}
