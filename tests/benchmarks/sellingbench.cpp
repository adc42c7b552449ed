// How long tills wait that sell the same five articles to the same client without a pause, each under a type of
// document of its own, on a real server: sellingbench [TILLS] [SECONDS] [DIFFERENT TYPES].

#include "tests/benchmarks/benchbusiness.h"
#include "tests/benchmarks/tills.h"

#include <QApplication>
#include <QDeadlineTimer>

static constexpr int Types[] = {ClientType::Invoice, ClientType::DebitNote, ClientType::SimplifiedInvoice};

static int TypeOf(int till)
{
    // Deals the types out in turn: with 2 types, tills 0 to 3 get Invoice, DebitNote, Invoice,
    // DebitNote. The clamp keeps the argument within the table and off zero, which can't be a
    // divisor.
    return Types[till % std::clamp(Argument(3, 3), 1, int(std::size(Types)))];
}

static void Till()
{
    const int number = ConnectTill();
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    std::vector<qint64> waits;
    int refused = 0;
    // The end is checked between sales, so a sale begun in time is still finished and counted.
    for (const QDeadlineTimer end(1000 * Argument(2, 20)); !end.hasExpired();) {
        TSale sale = NewSale({TClientType(TypeOf(number))}, ask);
        sale.referenceKind = TReferenceKind::Internal;
        Carrega_Cliente(sale, 1, ask);
        for (const char *reference : {"A5", "A1", "A3", "A2", "A4"})
            Scan(sale, reference);
        // Started after the lines are scanned: the wait is that for IssueSale, and refused sales
        // count too.
        QElapsedTimer asked;
        asked.start();
        if (const TVerdict refusal = IssueSale(sale, ask)) {
            ++refused;
            std::printf("%s\n", qPrintable(refusal->text));
        }
        waits.push_back(asked.elapsed());
    }
    std::ranges::sort(waits);
    // The places are counted from zero in the sorted waits: of 200 they are 100, 198 and 199.
    std::printf("%5zu sales, %d refused; %4lld ms as a rule, %4lld ms one in a hundred, %5lld ms at most\n",
                waits.size(), refused, waits[waits.size() / 2], waits[waits.size() * 99 / 100], waits.back());
    TDatabase::Main().Disconnect();
}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    // A till is this same program started again, so it turns off before a server of its own is
    // made.
    if (IsTill()) {
        Till();
        return 0;
    }
    const QTemporaryDir folder;
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    const TFirebirdServer server;
    const QString file = server.FilePath("dados.fdb");
    if (const QString problem = Open("/none", file); !problem.isEmpty())
        qFatal("%s", qPrintable(problem));
    // Registers a series for each type that has none before the tills start, since they go
    // straight to selling and register none themselves.
    for (const int type : Types) {
        TManualRegistrar registrar("JFTILLSX" + QString::number(type));
        if (FindSeriesRegistration(type, 1, ServerNow().date()).id == 0)
            (void)RegisterSeries(registrar, 1, type, ServerNow().date().year());
    }
    TDatabase::Main().Disconnect();
    return RunTills(server);
}
