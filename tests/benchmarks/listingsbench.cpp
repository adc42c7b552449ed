// Opens every listing for a month and for a year, and names the slowest: listingsbench VOLUME.fdb [KEY...] (made by
// makevolume). A listing stands when its window shows the first rows. With keys it prints their statements too.

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "tests/reports/readreport.h"

#include <QApplication>
#include <QElapsedTimer>

#include <ctime>

struct TSlowest
{
    double seconds = 0;
    QString key = {};
};

static void Open(const QString &key, const TPeriod &period, bool explain, TSlowest &slowest)
{
    QElapsedTimer clock;
    clock.start();
    const std::clock_t started = std::clock();
    const TReadReport report(key, period);
    report.window->grab();
    const double seconds = double(clock.elapsed()) / 1000;
    const double processor = double(std::clock() - started) / CLOCKS_PER_SEC;
    std::printf(" %7.2f s (processor %5.2f) %7d rows", seconds, processor, report.Count());
    if (explain)
        std::printf("\n%s\n", qPrintable(report.window->QueryEdicao->SQL()));
    if (seconds > slowest.seconds)
        slowest = {seconds, key};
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
        Open(key, MonthOf(last.date().addMonths(-1)), !chosen.isEmpty(), ofMonth);
        Open(key, YearPeriod(last.date().year()), false, ofYear);
        std::puts("");
        std::fflush(stdout);
    }
    std::printf("slowest for a month: %s, %.2f s; for a year: %s, %.2f s\n", qPrintable(ofMonth.key), ofMonth.seconds,
                qPrintable(ofYear.key), ofYear.seconds);
}
