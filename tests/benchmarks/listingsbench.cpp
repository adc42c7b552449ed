// Opens every listing for a month and for a year, and names the slowest: listingsbench VOLUME.fdb [KEY...] (made by
// makevolume). A listing stands when its window shows the first rows. With keys it prints their statements too.

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "mainwindow/alerts.h"
#include "tests/reports/readreport.h"

#include <QApplication>
#include <QElapsedTimer>

#include <ctime>

struct TSlowest
{
    double seconds = 0;
    QString key = {};
};

static void Open(const TReportRequest &request, bool explain, TSlowest &slowest)
{
    QElapsedTimer clock;
    clock.start();
    const std::clock_t started = std::clock();
    const TReadReport report(request);
    report.window->grab();
    const double seconds = double(clock.elapsed()) / 1000;
    const double processor = double(std::clock() - started) / CLOCKS_PER_SEC;
    std::printf(" %7.2f s (processor %5.2f) %7d rows", seconds, processor, report.Count());
    if (explain)
        std::printf("\n%s\n", qPrintable(report.window->QueryEdicao->SQL()));
    if (seconds > slowest.seconds)
        slowest = {seconds, request.key};
}

int main(int argc, char **argv)
{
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
    TSlowest ofMonth;
    TSlowest ofYear;
    for (const TReportEntry &report : AllReports()) {
        const QString key = report.keys.first();
        if (!report.listing || !(chosen.isEmpty() || chosen.contains(key)))
            continue;
        std::printf("%-34s", qPrintable(key));
        Open({.key = key, .period = MonthOf(last.date().addMonths(-1))}, !chosen.isEmpty(), ofMonth);
        Open({.key = key, .period = YearPeriod(last.date().year())}, false, ofYear);
        std::puts("");
        std::fflush(stdout);
    }
    TSlowest ofAlerts;
    for (const TAlert &alert : chosen.isEmpty() ? Alerts() : std::span<const TAlert>()) {
        if (const TReportEntry *report = FindReport(alert.report); !report || !report->listing)
            continue;
        std::printf("alert: %-27s", qPrintable(alert.report));
        Open({.key = alert.report, .alertDays = alert.Days()}, false, ofAlerts);
        std::printf(", %lld counted\n", CountAlert(alert).count);
    }
    std::printf("slowest of an alert: %s, %.2f s\n", qPrintable(ofAlerts.key), ofAlerts.seconds);
    std::printf("slowest for a month: %s, %.2f s; for a year: %s, %.2f s\n", qPrintable(ofMonth.key), ofMonth.seconds,
                qPrintable(ofYear.key), ofYear.seconds);
}
