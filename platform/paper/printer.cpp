#include "platform/paper/printer.h"

#include <QFile>

#include <cups/cups.h>

#include <span>

QSizeF TPageSetup::PaperSize() const
{
    const QSizeF size = paper.size(QPageSize::Point) * 96 / 72;
    return orientation == QPageLayout::Landscape ? size.transposed() : size;
}

namespace {

// The printers that the system knows, for the length of one question.
class Printers
{
public:
    Printers() : m_count(cupsGetDests(&m_all)) {}
    ~Printers() { cupsFreeDests(m_count, m_all); }
    Printers(const Printers &) = delete;
    Printers &operator=(const Printers &) = delete;

    cups_dest_t *Find(const QString &name) const
    {
        return cupsGetDest(name.isEmpty() ? nullptr : name.toUtf8().constData(), nullptr, m_count, m_all);
    }
    std::span<cups_dest_t> All() const { return {m_all, size_t(m_count)}; }

private:
    cups_dest_t *m_all = nullptr;
    int m_count;
};

}  // namespace

QStringList PrinterNames()
{
    const Printers printers;
    QStringList names;
    for (const cups_dest_t &printer : printers.All())
        names << QString::fromUtf8(printer.name);
    return names;
}

QString DefaultPrinterName()
{
    const Printers printers;
    if (const cups_dest_t *printer = printers.Find({}))
        return QString::fromUtf8(printer->name);
    return printers.All().empty() ? QString() : QString::fromUtf8(printers.All().front().name);
}

std::vector<TPrinterTray> PrinterTrays(const QString &printer)
{
    const Printers printers;
    cups_dest_t *found = printers.Find(printer);
    if (!found)
        return {};
    cups_dinfo_t *info = cupsCopyDestInfo(CUPS_HTTP_DEFAULT, found);
    if (!info)
        return {};
    std::vector<TPrinterTray> trays;
    if (ipp_attribute_t *codes = cupsFindDestSupported(CUPS_HTTP_DEFAULT, found, info, CUPS_MEDIA_SOURCE)) {
        for (int i = 0; i < ippGetCount(codes); ++i) {
            const char *code = ippGetString(codes, i, nullptr);
            const char *name = cupsLocalizeDestValue(CUPS_HTTP_DEFAULT, found, info, CUPS_MEDIA_SOURCE, code);
            trays.push_back({QString::fromUtf8(code), QString::fromUtf8(name ? name : code)});
        }
    }
    cupsFreeDestInfo(info);
    return trays;
}

static QString MediaName(const QPageSize &paper)
{
    if (paper.id() != QPageSize::Custom)
        return paper.key();
    const QSizeF size = paper.size(QPageSize::Millimeter);
    return QStringLiteral("Custom.%1x%2mm").arg(size.width(), 0, 'f', 1).arg(size.height(), 0, 'f', 1);
}

QString PrintPdfFile(const QString &fileName, const QString &title, const TPrinterSettings &settings,
                     const TPageSetup &setup)
{
    const QString name = settings.name.isEmpty() ? DefaultPrinterName() : settings.name;
    const Printers printers;
    const cups_dest_t *printer = name.isEmpty() ? nullptr : printers.Find(name);
    if (!printer)
        return name.isEmpty() ? "Não há nenhuma impressora instalada." : "A impressora \"" + name + "\" não existe.";

    cups_option_t *options = nullptr;
    int count = 0;
    for (int i = 0; i < printer->num_options; ++i)
        count = cupsAddOption(printer->options[i].name, printer->options[i].value, count, &options);
    const auto add = [&](const char *option, const QString &value) {
        count = cupsAddOption(option, value.toUtf8().constData(), count, &options);
    };
    add("media", MediaName(setup.paper));
    add("copies", QString::number(std::max(1, settings.copies)));
    add("multiple-document-handling",
        settings.collate ? "separate-documents-collated-copies" : "separate-documents-uncollated-copies");
    const bool landscape = setup.orientation == QPageLayout::Landscape;
    add("sides", !settings.duplex ? "one-sided" : landscape ? "two-sided-short-edge" : "two-sided-long-edge");
    if (settings.gray)
        add("print-color-mode", "monochrome");
    if (!settings.tray.isEmpty())
        add("media-source", settings.tray);
    // The pages carry their own margins.
    add("print-scaling", "none");

    const int job = cupsPrintFile(printer->name, QFile::encodeName(fileName).constData(), title.toUtf8().constData(),
                                  count, options);
    const QString error = job == 0 ? QString::fromUtf8(cupsLastErrorString()) : QString();
    cupsFreeOptions(count, options);
    return error.isEmpty() && job != 0 ? QString() : "A impressora \"" + name + "\" não aceitou o trabalho: " + error;
}

QString PrintRawText(const QString &name, const QByteArray &data, const QString &title)
{
    const Printers printers;
    const cups_dest_t *printer = name.isEmpty() ? nullptr : printers.Find(name);
    if (!printer)
        return name.isEmpty() ? "Não há nenhuma impressora escolhida." : "A impressora \"" + name + "\" não existe.";
    const int job = cupsCreateJob(CUPS_HTTP_DEFAULT, printer->name, title.toUtf8().constData(), 0, nullptr);
    bool sent =
        job != 0
        && cupsStartDocument(CUPS_HTTP_DEFAULT, printer->name, job, "", CUPS_FORMAT_RAW, 1) == HTTP_STATUS_CONTINUE
        && cupsWriteRequestData(CUPS_HTTP_DEFAULT, data.constData(), size_t(data.size())) == HTTP_STATUS_CONTINUE;
    sent = sent && cupsFinishDocument(CUPS_HTTP_DEFAULT, printer->name) <= IPP_STATUS_OK_CONFLICTING;
    if (sent)
        return {};
    const QString error = QString::fromUtf8(cupsLastErrorString());
    if (job != 0)
        cupsCancelJob2(CUPS_HTTP_DEFAULT, printer->name, job, 1);
    return "A impressora \"" + name + "\" não aceitou o trabalho: " + error;
}
