// How often a till waits for its server's answer before its user can go on, which is what a slow network costs:
//   MERCALO_DATA=FOLDER turnsbench [LIMIT]
// FOLDER is that of a workstation which works with the server of a played year (businessyear, ./share, ./run --server).
// Its first run there has more to do. Ends with 1 when issuing an invoice takes more than LIMIT round trips.

#include "backup/ground/backupsettings.h"
#include "frame/login/passwddlg.h"
#include "frame/start/cleanend.h"
#include "mainwindow/docbar.h"
#include "mainwindow/docpage.h"
#include "mainwindow/mainform.h"
#include "platform/forms/theme.h"
#include "printing/defaults/defaulttemplates.h"
#include "reports/reports.h"
#include "sales/form/documentosaidadlg.h"
#include "sales/sale.h"
#include "screens/list/grlconsulta.h"
#include "tests/support/answers.h"
#include "tests/support/typing.h"
#include "tests/year/yearshop.h"

#include <QApplication>
#include <QTest>

#include <sys/socket.h>

static std::atomic<int> turns;
static std::array<std::atomic<bool>, 1024> asked;  // by socket

// The database client calls these instead of the system's.
extern "C" ssize_t send(int socket, const void *data, size_t size, int flags)
{
    asked[socket] = true;
    return sendto(socket, data, size, flags, nullptr, 0);
}

extern "C" ssize_t recv(int socket, void *data, size_t size, int flags)
{
    const ssize_t received = recvfrom(socket, data, size, flags, nullptr, nullptr);
    if (received > 0 && asked[socket].exchange(false))
        ++turns;
    return received;
}

// Those since the last call, once nothing goes on any more.
static int Turns()
{
    for (int before = -1; before != turns;) {
        before = turns;
        QTest::qWait(500);
    }
    return turns.exchange(0);
}

static void Print(const char *what)
{
    std::printf("%4d round trips: %s\n", Turns(), what);
}

// Answers the round trips from "Emitir" to the preview.
static int Issue(TDocumentoSaidaDlg &sale, Answers &answers)
{
    Print("a new sale");
    TWindowAsk ask(&sale);
    Carrega_Cliente(sale.Sale(), ReadValue("SELECT MIN(CODIGO_CLIENTE) FROM CLIENTES").toInt(), ask);
    sale.ShowSale();
    ScanInto(&sale, "MONTAGEM");
    Print("its client and an article");
    int issuing = 0;
    answers.Expect("Pré-visualização", [&issuing](QWidget *preview) {
        issuing = Turns();
        preview->close();
    });
    sale.btEmitir->click();
    std::printf("%4d round trips: \"Emitir\" to the preview\n", issuing);
    return issuing;
}

static void SetBackupFolder(const QString &folder)
{
    if (!SaveBackupSettings({.folder = folder}))
        qFatal("The settings cannot be written.");
}

static void LogIn(QWidget *window)
{
    Print("from the start to the login");
    // Else the program would ask for them.
    SetBackupFolder(QDir::tempPath());
    turns = 0;
    auto *login = static_cast<TPasswordDlg *>(window);
    login->edUtilizador->setText("zor");
    login->edPalavraPasse->setText(TYearShop::Password);
    login->btEntrar->click();
}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    ApplyTheme(application);
    // The day after the year that was played, at the price of the question that the program would ask.
    SetServerClock([] {
        TDatabase::Main().Row("SELECT CURRENT_TIMESTAMP(0) FROM RDB$DATABASE");
        return QDateTime({TYearShop::Year + 1, 1, 2}, {10, 0});
    });

    TMainForm form;
    Answers answers;
    answers.Expect("Utilizador", LogIn);
    if (!form.StartSession())
        return 1;
    InstallDefaultTemplates();
    Print("from the login to the overview");
    form.findChild<TDocBar *>()->Select(&DocKinds()[0]);
    Print("the list of invoices");
    int issuing = 0;
    // The first one of a day also has the server prepare its statements.
    for (const char *which : {"first", "next"}) {
        std::printf("The %s sale:\n", which);
        answers.Expect("Novo documento",
                       [&](QWidget *window) { issuing = Issue(*static_cast<TDocumentoSaidaDlg *>(window), answers); });
        form.findChild<TDocPage *>()->BTNova->click();
        Print("back to the list");
    }
    answers.Expect("[Consulta]", [](QWidget *conditions) {
        Print("the conditions of a year's documents");
        conditions->close();
    });
    ShowReport({.key = "Documentos1", .owner = &form});

    SetBackupFolder({});
    // Otherwise the next start would look for damage.
    form.CloseProgram();
    EndUse();
    const int limit = application.arguments().value(1, "1000").toInt();
    return issuing > 0 && issuing <= limit ? 0 : 1;
}
