// The default templates: their installation, and an invoice of sample values from its template to a PDF file.

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/database/createdatabase.h"
#include "platform/files/pictures.h"
#include "platform/paper/barcode.h"
#include "printing/defaults/defaulttemplates.h"
#include "printing/fields/salesfields.h"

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
    QPainter(&logo).fillRect(logo.rect(), colors);
    return WritePicture(logo, "JPG");
}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    const QTemporaryDir folder;
    CreateDatabase({.database = folder.filePath("new.fdb")});
    TDatabase::Main().Connect({.database = folder.filePath("new.fdb")});
    SetCurrentCompanyId(1);
    UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}}, {{"NOME", "Ferragens do Mondego, Lda."}, {"LOGO", Logo()}});
    LoadCompany(1);
    Measure("Installation", 1, [] { InstallDefaultTemplates(); });

    QHash<int, QString> samples;
    for (const TTemplateField &field : SalesTemplateFields())
        samples[field.fieldId] = field.samples.value(0);
    const auto exportInvoice = [&](int rows) {
        const auto onValue = [&](const TTemplateCall &call, QVariant &value, QImage &image) {
            if (call.pass == TTemplatePass::Start)
                value = rows;
            else if (call.pass == TTemplatePass::Value && call.fieldId == QrCodeField)
                image = QrCodeImage(QByteArray(180, 'A'));
            else if (call.pass == TTemplatePass::Value)
                value = samples.value(call.fieldId);
        };
        ExportTemplatePdf({.subType = 1, .onValue = onValue, .group = TemplateGroup::Sales}, folder.filePath("a.pdf"));
    };
    Measure("The company's first invoice", 1, [&] { exportInvoice(10); });
    Measure("An invoice of one page", 50, [&] { exportInvoice(10); });
    Measure("An invoice of 200 lines", 10, [&] { exportInvoice(200); });
    TDatabase::Main().Disconnect();
    return 0;
}
