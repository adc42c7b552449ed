#pragma once

#include "reports/listing/listing.h"

// The reports by their keys. A key is the name of the menu item that opens the report, which needs no other wiring; a
// suffix names a variant for an alert of the status overview ("_Sit") or for one party (":Clientes", ":Fornec").

struct TReportRequest
{
    QString key;
    std::optional<int> alertDays = {};  // given when an alert opens the report: nothing is asked then
    int party = 0;                      // the client or supplier of a ":" key, or the article of a report on one
    QWidget *owner = nullptr;

    // The answer to the report's question. One date is the period's end.
    TPeriod period = {};
    QString periodText = {};

    // The period as :DE and :ATE.
    TParams PeriodParams() const { return {{"DE", period.from}, {"ATE", period.to}}; }
};

// Asks the user and puts the answer into the request; false when the user gives up.
using TReportQuestion = std::function<bool(TReportRequest &request)>;
// Between two dates, a month or a year.
bool AskPeriod(TReportRequest &request);
// The same, proposing other dates than those of this month.
TReportQuestion AskPeriodFrom(const std::function<TPeriod(const QDate &today)> &proposal);
// One date, "Em:" today unless another is proposed. For an alert it is today less the alert's days.
TReportQuestion AskDate(const QString &caption, const std::function<QDate(const QDate &today)> &proposal = {});

struct TReportEntry
{
    QStringList keys;
    std::function<TListing(const TReportRequest &request)> listing = {};
    TReportQuestion question = {};
    std::function<void(const TReportRequest &request)> show = {};  // instead of a listing: a window of its own
};
using TReportEntries = std::vector<TReportEntry>;

// A report that is a form, made with the mode, if it has one, and its owner.
template <class Form>
TReportEntry FormReport(const QString &key, auto... mode)
{
    return {.keys = {key},
            .show = [mode...](const TReportRequest &request) { Form(mode..., request.owner).ShowModal(); }};
}

const TReportEntries &AllReports();
// Null when no report has this key.
const TReportEntry *FindReport(const QString &key);
// Returns when the user has closed the report. An unknown key shows nothing.
void ShowReport(TReportRequest request);
