// Opens every report for a month and for a year, and names the slowest: listingsbench VOLUME.fdb [KEY...] (made by
// makevolume). A listing stands when its window shows the first rows. With keys it prints their statements too.

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "mainwindow/alerts.h"
#include "reports/rankings/rankings.h"
#include "tests/reports/readreport.h"

#include <QApplication>
#include <QElapsedTimer>

#include <ctime>

// Opens the listings and the rankings for a month and for a year, and the reports of the alerts
// once, and remembers the slowest of each group. A TSlowest is passed down through Open or Rank to
// Time, which replaces it when a run takes longer. Each key fills one line of output: main prints
// the key, the functions add their figures to it and main ends it. The program's clock is set to
// the last document, so that an old database is still read as if it were current.
struct TSlowest
{
    double seconds = 0;
    QString key = {};
};

// Leaves the line open for the number of rows. On a tie the earlier key stays, and a run that
// rounds down to 0 ms does not replace the initial 0.
static void Time(const QString &key, TSlowest &slowest, const std::function<void()> &work)
{
    QElapsedTimer clock;
    clock.start();
    const std::clock_t started = std::clock();
    work();
    const double seconds = double(clock.elapsed()) / 1000;
    std::printf(" %7.2f s (processor %5.2f)", seconds, double(std::clock() - started) / CLOCKS_PER_SEC);
    if (seconds > slowest.seconds)
        slowest = {seconds, key};
}

static void Open(const TReportRequest &request, bool explain, TSlowest &slowest)
{
    // The optional keeps the report after the timed work, so the rows are counted and the
    // statement is read once the clock has stopped.
    std::optional<TReadReport> report;
    Time(request.key, slowest, [&] { report.emplace(request).window->grab(); });
    std::printf(" %7d rows", report->Count());
    if (explain)
        std::printf("\n%s\n", qPrintable(report->window->QueryEdicao->SQL()));
}

// A ranking is timed as a bare query, without a window, and its rows are counted after the clock
// has stopped.
static void Rank(const QString &key, const TRanking &ranking, TSlowest &slowest)
{
    TQuery rows;
    Time(key, slowest, [&] { rows.Open(ranking.sql, ranking.params); });
    std::printf(" %7d rows", rows.RecordCount());
}

int main(int argc, char **argv)
{
    // Has to come before the QApplication, which picks its platform when it is built. The
    // offscreen one needs no display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() < 2) {
        std::puts("listingsbench VOLUME.fdb [KEY...]");
        return 2;
    }
    TDatabase::Main().Connect({.database = arguments[1]});
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    const QDateTime last = ReadValue("SELECT MAX(DATA_EMISSAO) FROM DOC_CAB_CLI").toDateTime();
    SetServerClock([last] { return last; });

    const QStringList chosen = arguments.mid(2);
    // The month of the last document may be cut short, so the one before is taken: a last document
    // of 12 March 2024 gives February 2024, and 2024 for the year.
    const TPeriod month = MonthOf(last.date().addMonths(-1));
    const TPeriod year = YearPeriod(last.date().year());
    TSlowest ofMonth;
    TSlowest ofYear;
    for (const TReportEntry &report : AllReports()) {
        for (const QString &key : report.keys) {
            // Without keys on the command line, those with '_' or ':' are left out; a key that is
            // named there runs whatever it contains. Reports that are not listings are skipped
            // either way.
            const bool ofMenu = !key.contains('_') && !key.contains(':');
            if (!report.listing || !(chosen.isEmpty() ? ofMenu : chosen.contains(key)))
                continue;
            std::printf("%-34s", qPrintable(key));
            // Only the run for the month prints the statement, so it does not appear twice for a
            // key.
            Open({.key = key, .period = month}, !chosen.isEmpty(), ofMonth);
            Open({.key = key, .period = year}, false, ofYear);
            std::puts("");
            std::fflush(stdout);
        }
    }
    // The lambdas fill in the further arguments, so that the loop can call each ranking with just
    // a period.
    const std::pair<QString, std::function<TRanking(const TPeriod &)>> rankings[] = {
        {"Melhores1", BestClients},
        {"Melhores2", [](const TPeriod &period) { return BestSuppliers(period, {}); }},
        {"AnlisedeMovimentaoMelhores1", MostProfitableArticles},
        {"AnlisedemovimentaoQtd1", [](const TPeriod &period) { return ArticlesSold(period, true); }}};
    for (const auto &[key, ranking] : rankings) {
        if (!chosen.isEmpty() && !chosen.contains(key))
            continue;
        std::printf("%-34s", qPrintable(key));
        Rank(key, ranking(month), ofMonth);
        Rank(key, ranking(year), ofYear);
        std::puts("");
    }
    TSlowest ofAlerts;
    // With keys given the span is empty and no alert is run.
    for (const TAlert &alert : chosen.isEmpty() ? Alerts() : std::span<const TAlert>()) {
        // An alert whose report is not found or is not a listing has nothing to open here.
        if (const TReportEntry *report = FindReport(alert.report); !report || !report->listing)
            continue;
        std::printf("alert: %-27s", qPrintable(alert.report));
        Open({.key = alert.report, .alertDays = alert.Days()}, false, ofAlerts);
        std::printf(", %lld counted\n", CountAlert(alert).count);
    }
    // When no alert was run, this shows an empty key and 0.00 s.
    std::printf("slowest of an alert: %s, %.2f s\n", qPrintable(ofAlerts.key), ofAlerts.seconds);
    std::printf("slowest for a month: %s, %.2f s; for a year: %s, %.2f s\n", qPrintable(ofMonth.key), ofMonth.seconds,
                qPrintable(ofYear.key), ofYear.seconds);
}
