// Invoices subscriptions in a new database and prints the invoices as one batch: subscriptionbench FOLDER [COUNT]. The
// folder's disk is part of what is measured. The pages go to PDF files, as they do on their way to a printer.

#include "certification/keys.h"
#include "certification/series.h"
#include "certification/seriesregistrar.h"
#include "frame/company/company.h"
#include "frame/start/session.h"
#include "masterdata/articles/article.h"
#include "masterdata/clients/client.h"
#include "platform/database/createdatabase.h"
#include "sales/articleline.h"
#include "sales/form/saleask.h"
#include "sales/print/imp_seriedlg.h"
#include "sales/print/saleprint.h"
#include "sales/saleposting.h"
#include "sales/subscriptions/subscriptionrun.h"

#include <QApplication>

#include <ctime>

namespace {

void Require(const QString &problem)
{
    if (!problem.isEmpty())
        qFatal("%s", qPrintable(problem));
}

void MakeBusiness(const QString &path, int count)
{
    CreateDatabase({.database = path});
    TDatabase::SetForcedWrites({.database = path}, false);
    TDatabase::Main().Connect({.database = path});
    UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}}, {{"CONTRIBUINTE", "500000000"}, {"ESP_FISCAL", 1}});
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    Require(EnsureInstallationKeys());
    TManualRegistrar registrar("JFBENCHX");
    Require(RegisterSeries(registrar, 1, ClientType::Invoice, ServerNow().date().year()));

    std::vector<int> services;
    for (const char *name : {"Assistência", "Aluguer", "Deslocação"}) {
        TArticle article = NewArticle();
        article.reference = QString::number(services.size() + 1);
        article.description = name;
        article.unitId = 1;
        article.movesStock = false;
        article.prices[0].SetPrice1(12.5, Company().exchangeRate);
        services.push_back(SaveArticle(article));
    }
    for (int i = 1; i <= count; ++i) {
        TClient client = NewClient();
        client.name = "Cliente " + QString::number(i);
        client.taxNumber = "501964843";
        TWindowAsk windows;
        TSale sale = NewSale({.isTemplate = true}, windows);
        TSaleAsk ask(sale, nullptr);
        Carrega_Cliente(sale, WriteClient(client), ask);
        for (const int service : services)
            InsertArticleLine(sale, {.key = {service}}, ask);
        Require(IssueSale(sale, ask).value_or(TRefusal()).text);
    }
    TDatabase::Main().Disconnect();
    TDatabase::SetForcedWrites({.database = path}, true);
    TDatabase::Main().Connect({.database = path});
}

void Measure(const char *what, const std::function<void()> &work)
{
    QElapsedTimer timer;
    timer.start();
    const std::clock_t started = std::clock();
    work();
    std::printf("%s: %.1f s, %.1f of the processor\n", what, double(timer.elapsed()) / 1e3,
                double(std::clock() - started) / CLOCKS_PER_SEC);
}

double ResidentMegabytes()
{
    QFile status("/proc/self/status");
    status.open(QIODevice::ReadOnly);
    return QString(status.readAll()).section("VmRSS:", 1).section("kB", 0, 0).toDouble() / 1024;
}

void PrintBatch(const QList<int> &invoices)
{
    TWindowAsk ask;
    int printed = 0;
    const TPrintDoc print = [&](int code, const TDocPrintRequest &) {
        const TExportedDoc exported = ExportDocPDF(code, ask);
        QFile::remove(exported.fileName);
        if (++printed % std::max<qsizetype>(1, invoices.size() / 5) == 0)
            std::printf("  %.1f MB after %d\n", ResidentMegabytes(), printed);
        return TDocPrintResult{exported.templateId};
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
        std::fputs("subscriptionbench FOLDER [COUNT]\n", stderr);
        return 1;
    }
    const QTemporaryDir folder(QFile::decodeName(argv[1]) + "/subscriptionbench");
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    const int count = argc > 2 ? std::atoi(argv[2]) : 1000;
    MakeBusiness(folder.filePath("dados.fdb"), count);

    QList<int> invoices;
    Measure("Run", [&] { invoices = RunSubscriptions(DueSubscriptions(), {}).invoices; });
    Require(invoices.size() == count ? "" : "Not all were invoiced.");
    Measure("Batch print", [&] { PrintBatch(invoices); });
    TDatabase::Main().Disconnect();
    return 0;
}
