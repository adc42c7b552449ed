// Invoices subscriptions in a copy of a database and prints the invoices as one batch: subscriptionbench DATABASE
// [COUNT], with a database as for issuebench. The pages go to PDF files, as they do on their way to a printer.

#include "sales/print/imp_seriedlg.h"
#include "sales/print/saleprint.h"
#include "sales/subscriptions/subscriptionrun.h"
#include "tests/benchmarks/benchbusiness.h"

#include <QApplication>

namespace {

void Require(const QString &problem)
{
    // An empty text means success, so a call that answers its problem as text can be wrapped
    // directly. Any other text ends the process through qFatal.
    if (!problem.isEmpty())
        qFatal("%s", qPrintable(problem));
}

// Makes COUNT subscriptions, each a template sale for a client drawn at random with three article
// lines, also drawn at random and possibly repeated. Both queries must find rows, because the draw
// takes a remainder by the size of the list.
void Subscribe(int count)
{
    constexpr int Lines = 3;
    const auto clients = ReadRows("SELECT CODIGO_CLIENTE FROM CLIENTES WHERE ID_EMPRESA = 1");
    const auto articles = ReadRows("SELECT ID_ARTIGO FROM ARTIGOS WHERE ID_EMPRESA = 1 AND ACTIVO = 'S'");
    for (int i = 0; i < count; ++i) {
        TSale sale = NewSale({.isTemplate = true}, ask);
        Carrega_Cliente(sale, clients[dice() % clients.size()].At(0).toInt(), ask);
        for (int line = 0; line < Lines; ++line)
            InsertArticleLine(sale, {.key = {articles[dice() % articles.size()].At(0).toInt()}}, ask);
        Require(IssueSale(sale, ask).value_or(TRefusal()).text);
    }
}

double ResidentMegabytes()
{
    QFile status("/proc/self/status");
    status.open(QIODevice::ReadOnly);
    // Takes what stands between "VmRSS:" and "kB", so 204800 kB gives 200 MB.
    return QString(status.readAll()).section("VmRSS:", 1).section("kB", 0, 0).toDouble() / 1024;
}

void PrintBatch(const QList<int> &invoices)
{
    int printed = 0;
    const TPrintDoc print = [&](int code, const TDocPrintRequest &) {
        const QString file = ExportDocPDF(code, ask).fileName;
        QFile::remove(file);
        // Memory is printed about five times per batch: with 1000 invoices after every 200. Below
        // 5 invoices the division gives 0, and max keeps the divisor at 1.
        if (++printed % std::max<qsizetype>(1, invoices.size() / 5) == 0)
            std::printf("  %.1f MB after %d\n", ResidentMegabytes(), printed);
        return TDocPrintResult{file.isEmpty() ? 0 : 1};
    };
    TImp_SerieDlg dialog({ClientType::Invoice, false, {}, print}, nullptr);
    dialog.SetList(invoices, {});
    dialog.btImprim->click();
}

}  // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    if (argc < 2) {
        std::fputs("subscriptionbench DATABASE [COUNT]\n", stderr);
        return 1;
    }
    // Beside the original: the disk is part of what is measured.
    const QFileInfo original(QFile::decodeName(argv[1]));
    // Qt adds random characters to this name and deletes the folder when main returns.
    const QTemporaryDir folder(original.absoluteDir().filePath("subscriptionbench"));
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    Require(Open(original.filePath(), folder.filePath("dados.fdb")));
    const int count = argc > 2 ? std::atoi(argv[2]) : 1000;
    Subscribe(count);

    QList<int> invoices;
    Measure("The whole run", 1,
            [&](int) { invoices = RunSubscriptions(DueSubscriptions(), {.despiteWarnings = true}).invoices; });
    // Also fails if the copy brought due subscriptions of its own that were invoiced as well.
    Require(invoices.size() == count ? "" : "Not all were invoiced.");
    Measure("The whole batch print", 1, [&](int) { PrintBatch(invoices); });
    // The database file lies in the temporary folder, so the connection is closed before that
    // folder goes.
    TDatabase::Main().Disconnect();
    return 0;
}
