// From the start to a usable main window, and what the user waits for in it: mainbench VOLUME.fdb (made by makevolume).

#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "mainwindow/alerts.h"
#include "mainwindow/docbar.h"
#include "mainwindow/docpage.h"
#include "mainwindow/mainform.h"
#include "mainwindow/opening.h"
#include "platform/database/database.h"
#include "platform/forms/theme.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>

#include <ctime>
#include <iostream>

// Brings the program up to its main window and then times what a user does there: the alerts, each
// kind of document, each period and some searches. What follows the first measurement works on the
// form built in it, whose bar and page are found as its children. The page leaves its totals to
// the event loop, so a search has two figures: until the first look is painted, and until the
// label no longer shows "…".
static void Measure(const QString &what, const std::function<void()> &work)
{
    QElapsedTimer timer;
    timer.start();
    const std::clock_t started = std::clock();
    work();
    std::printf("%-55s %8.1f ms, %8.1f of the processor\n", qPrintable(what), double(timer.nsecsElapsed()) / 1e6,
                1e3 * double(std::clock() - started) / CLOCKS_PER_SEC);
}

int main(int argc, char **argv)
{
    // A platform chosen by the caller is kept, so the same run can be made on a real screen. It
    // has to be settled before the QApplication is built.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    ApplyTheme(application);
    if (argc < 2) {
        std::cerr << "mainbench VOLUME.fdb\n";
        return 1;
    }
    // Declared out here so that the form outlives the measurement that creates it.
    std::unique_ptr<TMainForm> form;
    Measure("database, checks and window", [&] {
        TDatabase::Main().Connect({.database = QFileInfo(QFile::decodeName(argv[1])).absoluteFilePath()});
        // Nobody is there to choose the first password.
        ExecSQL("UPDATE USERS SET PASSWD = 'x' WHERE PASSWD IS NULL");
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
        form = std::make_unique<TMainForm>();
        // CheckData needs the form, so this comes after it is built. If either answers no, the
        // program ends with 1, as there would be no window to measure.
        if (!CheckData(*form) || !CompleteCompany())
            exit(1);
        form->ShowForUser();
        QCoreApplication::processEvents();
    });
    for (const TAlert &alert : Alerts())
        Measure("alert: " + alert.Caption(), [&] { CountAlert(alert); });
    auto *bar = form->findChild<TDocBar *>();
    auto *page = form->findChild<TDocPage *>();
    for (const TDocKind &kind : DocKinds())
        Measure(QString(kind.group == TDocGroup::Clients ? "clients: " : "suppliers: ") + kind.caption, [&] {
            // kind is a reference, so Select gets the address of the entry itself and not of a
            // loop copy that is soon gone.
            bar->Select(&kind);
            page->grab();
        });
    // The loop above leaves the last kind selected, while the periods are measured on the first.
    bar->Select(&DocKinds()[0]);
    for (int period = 0; period < page->PeriodoCombo->count(); ++period)
        Measure("invoices: " + page->PeriodoCombo->itemText(period), [&] {
            page->PeriodoCombo->setCurrentIndex(period);
            // Qt emits activated only when a user chooses an entry, not for setCurrentIndex, so it
            // is emitted by hand for the page to react.
            Q_EMIT page->PeriodoCombo->activated(period);
            page->grab();
        });
    QElapsedTimer total;
    total.start();
    qint64 longest = 0;
    page->PeriodoCombo->setCurrentIndex(0);
    Q_EMIT page->PeriodoCombo->activated(0);
    // The totals arrive through the event loop, so the events have to be processed for the "…" to
    // go. The longest single pass is how long a click could have to wait.
    while (page->lbTotais->text() == "…") {
        QElapsedTimer step;
        step.start();
        QCoreApplication::processEvents();
        longest = qMax(longest, step.elapsed());
    }
    std::printf("number and sum of all invoices: %lld ms, the window answers after %lld ms at most\n", total.elapsed(),
                longest);
    for (const char *text :
         {"silva", "conceicao", "500 012 598", "PT500000000", "1901/2843", "28430", "nowhere to be found"}) {
        // Set before the clock starts; the timed part is what activated sets off, and the first
        // painting.
        page->Procura->setText(text);
        Measure(QString("search, first look: ") + text, [&] {
            Q_EMIT page->PeriodoCombo->activated(0);
            page->grab();
        });
        // Read before the events run again, so it holds the rows of the first look and not those
        // of the finished search.
        const int atFirst = page->DBGridDocs->model()->rowCount();
        Measure(QString("search, to the end: ") + text, [&] {
            while (page->lbTotais->text() == "…")
                QCoreApplication::processEvents();
        });
        std::printf("    %d rows at first; %s\n", atFirst, qPrintable(page->lbTotais->text()));
    }
    return 0;
}
