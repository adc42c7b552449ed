// The installation of the default templates, and an issued invoice from its code to a PDF file.

#include "certification/keys.h"
#include "certification/series.h"
#include "certification/seriesregistrar.h"
#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "masterdata/articles/article.h"
#include "masterdata/clients/client.h"
#include "platform/database/createdatabase.h"
#include "platform/files/pictures.h"
#include "printing/defaults/defaulttemplates.h"
#include "sales/articleline.h"
#include "sales/print/saleprint.h"
#include "sales/saleposting.h"

namespace {

// Nothing here should need the user.
class TNobody : public TLineAsk, public TIssueAsk
{
    // Ends the process with the question in the message. As it is marked noreturn, the overrides
    // below need no return statement, whatever type they answer.
    [[noreturn]] static void Stop(const QString &text = {}) { qFatal("Asked: %s", qPrintable(text)); }

    void Tell(const QString &text, Tone) override { Stop(text); }
    bool Confirm(const QString &question, Preset) override { Stop(question); }
    std::optional<QString> Input(const QString &prompt, const QString &, int) override { Stop(prompt); }
    bool Authorise(const QString &operation) override { Stop(operation); }
    int ChooseVATRate(long double) override { Stop(); }
    std::optional<long double> ChoosePrice(int) override { Stop(); }
    std::optional<TArticleKey> ChooseAlternative(const std::vector<TArticleKey> &) override { Stop(); }
    QStringList ChooseSerialNumbers(const TDocLine &) override { Stop(); }
    Answer AskYesOrCancel(const QString &question, bool) override { Stop(question); }
    bool AcceptWarnings(const QString &question) override { Stop(question); }
} nobody;

}  // namespace

// Prints the mean of one run, by the clock and on the processor: 50 runs that take 600 ms together
// give 12.0 ms. A clock time well above the processor time means waiting, for instance for the
// disk.
static void Measure(const char *what, int times, const std::function<void()> &work)
{
    QElapsedTimer timer;
    timer.start();
    const std::clock_t started = std::clock();
    for (int i = 0; i < times; ++i)
        work();
    std::printf("%-34s %8.1f ms, of the processor %8.1f ms\n", what, double(timer.nsecsElapsed()) / 1e6 / times,
                double(std::clock() - started) * 1e3 / CLOCKS_PER_SEC / times);
}

// As large as the company's card keeps one.
static QByteArray Logo()
{
    QImage logo(720, 360, QImage::Format_RGB32);
    QLinearGradient colors(0, 0, 720, 360);
    colors.setStops({{0, Qt::darkBlue}, {1, Qt::yellow}});
    // The painter is a temporary, so it has finished with the picture at the end of this
    // statement, before the picture is encoded.
    QPainter(&logo).fillRect(logo.rect(), colors);
    return WritePicture(logo, "JPG");
}

// The order matters: the database is created before the connection to it, and the company's row is
// filled before LoadCompany reads it. Keys and a registered series come last, and the invoices
// issued later need them.
static void OpenBusiness(const QTemporaryDir &folder)
{
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    CreateDatabase({.database = folder.filePath("new.fdb")});
    TDatabase::Main().Connect({.database = folder.filePath("new.fdb")});
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}},
              {{"NOME", "Ferragens do Mondego, Lda."},
               {"CONTRIBUINTE", "500000000"},
               {"ESP_FISCAL", 1},
               {"MORADA", "Rua da Sofia, 12"},
               {"LOCALIDADE", "Coimbra"},
               {"COD_POSTAL", "3000-389"},
               {"LOGO", Logo()}});
    LoadCompany(1);
    TManualRegistrar registrar("AAJFF8VTT7");
    // Both calls answer a text that is empty when all went well, so the joined text is empty when
    // neither had a problem.
    const QString problem =
        EnsureInstallationKeys() + RegisterSeries(registrar, 1, ClientType::Invoice, ServerNow().date().year());
    if (!problem.isEmpty())
        qFatal("%s", qPrintable(problem));
}

// Each call makes its own article and client, issues one invoice with that many lines and answers
// the invoice's code, which is what ExportDocPDF takes. It needs the series that OpenBusiness
// registered for this type and year.
static int IssueInvoice(int lines)
{
    TArticle article = NewArticle();
    // The line count is part of the reference, so the two calls in main make REP-10 and REP-200. A
    // further call with the same count would repeat a reference.
    article.reference = QString("REP-%1").arg(lines);
    article.description = "Reparação de fechadura";
    article.movesStock = false;
    article.unitId = 1;
    article.vatId = 3;
    article.prices[0].SetPrice1(30, 1);
    const int id = SaveArticle(article);
    TClient client = NewClient();
    client.name = "Padaria Central";
    client.taxNumber = "501964843";
    client.office = client.delivery = {"Rua Direita, 1", "Coimbra", "3000-140"};

    TSale sale = NewSale({ClientType::Invoice}, nobody);
    Carrega_Cliente(sale, WriteClient(client), nobody);
    for (int line = 0; line < lines; ++line)
        InsertArticleLine(sale, {.key = {id}, .quantity = 1}, nobody);
    // A verdict holds something only when the sale was refused. Going on would time the export of
    // a document that was not issued.
    if (const TVerdict refusal = IssueSale(sale, nobody))
        qFatal("%s", qPrintable(refusal->text));
    return sale.doc.code;
}

int main(int argc, char **argv)
{
    // Has to come before QApplication is constructed, which chooses its platform then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    const QTemporaryDir folder;
    OpenBusiness(folder);
    // Runs before the invoices are exported, so that they find the templates they are printed
    // with.
    Measure("Installation", 1, [] { InstallDefaultTemplates(); });

    const int onePage = IssueInvoice(10);
    const int manyPages = IssueInvoice(200);
    // Timed apart from the next line, which exports the same invoice 50 times: whatever is loaded
    // once and then kept falls on this one and would distort the mean.
    Measure("The company's first invoice", 1, [&] { ExportDocPDF(onePage, nobody); });
    Measure("An invoice of one page", 50, [&] { ExportDocPDF(onePage, nobody); });
    Measure("An invoice of 200 lines", 10, [&] { ExportDocPDF(manyPages, nobody); });
    // The database lies in the temporary folder, which is deleted when main returns, so it is
    // closed first.
    TDatabase::Main().Disconnect();
    return 0;
}
