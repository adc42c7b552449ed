// Writes and issues sales in a copy of a database: issuebench DATABASE [DOCUMENTS]. It is one of makevolume, or a name
// that does not exist for a young database: 20,000 articles, no documents and no index statistics.

#include "certification/keys.h"
#include "certification/series.h"
#include "certification/seriesregistrar.h"
#include "frame/company/company.h"
#include "frame/start/session.h"
#include "masterdata/clients/client.h"
#include "platform/database/createdatabase.h"
#include "sales/articleline.h"
#include "sales/saleposting.h"

#include <ctime>
#include <iostream>
#include <random>

namespace {

// Somebody who agrees to everything.
class TYesAsk : public TLineAsk, public TIssueAsk
{
public:
    void Tell(const QString &, Tone) override {}
    bool Confirm(const QString &, Preset) override { return true; }
    std::optional<QString> Input(const QString &, const QString &, int) override { return {}; }
    bool Authorise(const QString &) override { return true; }
    int ChooseVATRate() override { return Company().vatId; }
    std::optional<long double> ChoosePrice(int) override { return {}; }
    std::optional<TArticleKey> ChooseAlternative(const std::vector<TArticleKey> &) override { return {}; }
    QStringList ChooseSerialNumbers(const TDocLine &) override { return {}; }
    Answer AskYesOrCancel(const QString &, bool) override { return Answer::No; }
    bool AcceptWarnings(const QString &) override { return true; }
};

TYesAsk ask;
std::mt19937 dice(1);

void MakeYoungDatabase(const QString &path)
{
    CreateDatabase({.database = path});
    TDatabase::Main().Connect({.database = path});
    SetCurrentCompanyId(1);
    TTransaction transaction;
    UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}}, {{"CONTRIBUINTE", "500000000"}, {"ESP_FISCAL", 1}});
    for (int i = 1; i <= 20'000; ++i) {
        const QString number = QString::number(i);
        InsertRow("ARTIGOS", {{"ID_EMPRESA", 1},
                              {"CODIGO_ARTIGO", i},
                              {"REFERENCIA", "A" + number},
                              {"REFERENCIA_COD_BARRAS", "560" + number.rightJustified(10, '0')},
                              {"DESCRICAO", "Artigo " + number},
                              {"DESCRICAO_ABREVIADA", "Artigo " + number},
                              {"ART_IVA_ID", 1 + i % 3}});
    }
    ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 0.37 + MOD(CODIGO_PRECO, 50)");
    for (int i = 1; i <= 500; ++i) {
        TClient client = NewClient();
        client.name = "Cliente " + QString::number(i);
        WriteClient(client);
    }
    transaction.Commit();
}

QString Open(const QString &original, const QString &copy)
{
    if (!QFile::exists(original))
        MakeYoungDatabase(copy);
    else if (!QFile::copy(original, copy))
        return "The database cannot be copied.";
    // The copy itself is on the disk before anything is timed.
    QProcess::execute("sync", {copy});
    TDatabase::Main().Disconnect();
    TDatabase::SetForcedWrites({.database = copy}, true);
    TDatabase::Main().Connect({.database = copy});
    ExecSQL("UPDATE CLIENTES SET SITUACAO_CREDITO = 4 WHERE SITUACAO_CREDITO <> 4");
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    if (const QString problem = EnsureInstallationKeys(); !problem.isEmpty())
        return problem;
    const QDate today = ServerNow().date();
    // With more than one to choose from, a new sale looks for the one that was used last.
    for (const TRow &row : ReadRows("SELECT SRS_ID FROM DOC_SERIES WHERE SRS_ID_EMPRESA = 1 AND SRS_TIPO = 0")) {
        const int series = row.Int("SRS_ID");
        TManualRegistrar registrar("JFBENCHX" + QString::number(series + 1));
        if (FindSeriesRegistration(ClientType::Invoice, series, today).problem.isEmpty())
            continue;
        if (const QString problem = RegisterSeries(registrar, series, ClientType::Invoice, today.year());
            !problem.isEmpty())
            return problem;
    }
    return {};
}

// Answers how many a second.
template <class Work>
double Measure(const char *what, int count, Work work)
{
    QElapsedTimer timer;
    timer.start();
    const std::clock_t started = std::clock();
    for (int i = 0; i < count; ++i)
        work(i);
    const double each = double(timer.nsecsElapsed()) / 1e6 / count;
    std::printf("%-34s %8.3f ms each, %8.3f of the processor\n", what, each,
                1e3 * double(std::clock() - started) / CLOCKS_PER_SEC / count);
    return 1e3 / each;
}

const TRow &AnyOf(const std::vector<TRow> &rows)
{
    return rows[dice() % rows.size()];
}

void Scan(TSale &sale, const QString &code)
{
    InsertArticleLine(sale, {.key = FindSaleArticles(sale, code).matches.at(0)}, ask);
}

void MeasureScanning(const std::vector<TRow> &articles)
{
    TSale sale;
    Measure("New sale", 20, [&](int) { sale = NewSale({}, ask); });
    sale.referenceKind = TReferenceKind::Internal;
    Measure("Find by reference", 1000, [&](int) { FindSaleArticles(sale, AnyOf(articles).Text("REFERENCIA")); });
    sale.referenceKind = TReferenceKind::Barcode;
    const auto barcode = [&] { return AnyOf(articles).Text("REFERENCIA_COD_BARRAS"); };
    Measure("Find by barcode", 1000, [&](int) { FindSaleArticles(sale, barcode()); });

    sale.doc.lines.pricing.includesVAT = true;
    Measure("Scan lines 1 to 20, VAT included", 20, [&](int) { Scan(sale, barcode()); });
    while (sale.doc.lines.rows.size() < 980)
        sale.doc.lines.rows.push_back(sale.doc.lines.rows[dice() % 20]);
    Measure("Scan lines 981 to 1,000", 20, [&](int) { Scan(sale, barcode()); });
}

double MeasureIssuing(const std::vector<TRow> &articles, int count)
{
    const auto clients = ReadRows("SELECT CODIGO_CLIENTE FROM CLIENTES WHERE ID_EMPRESA = 1");
    std::vector<TSale> sales(count);
    Measure("Write a five-line invoice", count, [&](int i) {
        TSale &sale = sales[i] = NewSale({}, ask);
        Carrega_Cliente(sale, AnyOf(clients).Int("CODIGO_CLIENTE"), ask);
        sale.referenceKind = TReferenceKind::Internal;
        for (int line = 0; line < 5; ++line)
            Scan(sale, AnyOf(articles).Text("REFERENCIA"));
    });
    return Measure("Check and post it", count, [&](int i) {
        if (const TVerdict refusal = IssueSale(sales[i], ask))
            qFatal("%s", qPrintable(refusal->text));
    });
}

}  // namespace

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    if (argc < 2) {
        std::cerr << "issuebench DATABASE [DOCUMENTS]\n";
        return 1;
    }
    // Beside the original: the disk is part of what is measured.
    const QFileInfo original(QFile::decodeName(argv[1]));
    const QTemporaryDir folder(original.absoluteDir().filePath("issuebench"));
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    if (const QString problem = Open(original.filePath(), folder.filePath("dados.fdb")); !problem.isEmpty()) {
        std::cerr << problem.toStdString() << '\n';
        return 1;
    }
    const auto articles = ReadRows(
        "SELECT REFERENCIA, REFERENCIA_COD_BARRAS FROM ARTIGOS"
        " WHERE ID_EMPRESA = 1 AND ACTIVO = 'S' AND REFERENCIA_COD_BARRAS <> ''");
    MeasureScanning(articles);
    std::printf("%.0f documents/s\n", MeasureIssuing(articles, argc > 2 ? std::atoi(argv[2]) : 1000));
    TDatabase::Main().Disconnect();
    return 0;
}
