/*
 * Finds printers through CUPS and hands PDF pages or raw text to them without holding up the
 * program. PrintPdfFile and PrintRawText answer at once when Refusal has a reason; otherwise
 * StartHandingOver packs the job for a process of its own, HandingOver, in which HandOver sends
 * it. Each process first waits for the one before it on the same printer, which keeps the order of
 * printing. An empty reason means success throughout; later failures come back through job.onLost
 * and, gathered in queues, through OnPaperLost.
 */
#include "platform/paper/printer.h"

#include "platform/database/apartwork.h"
#include "platform/files/wholefile.h"

#include <QDataStream>
#include <QMap>

#include <cups/cups.h>

#include <memory>
#include <span>

#include <poll.h>
#include <sys/syscall.h>
#include <unistd.h>

void TPageSetup::Turn(QPageLayout::Orientation wanted)
{
    // Without this, asking twice for the same orientation would move the margins twice.
    if (wanted == orientation)
        return;
    orientation = wanted;
    const QMarginsF before = margins;
    // The margins go round with the sheet: left 1, top 2, right 3, bottom 4 become 4, 1, 2, 3 in
    // landscape, and the other branch takes them back exactly.
    margins = wanted == QPageLayout::Landscape
                  ? QMarginsF(before.bottom(), before.left(), before.top(), before.right())
                  : QMarginsF(before.top(), before.right(), before.bottom(), before.left());
}

QSizeF TPageSetup::PaperSize() const
{
    // From 72 to 96 units an inch: A4, 595 by 842 points, gives about 793 by 1123.
    const QSizeF size = paper.size(QPageSize::Point) * 96 / 72;
    return orientation == QPageLayout::Landscape ? size.transposed() : size;
}

namespace {

struct TFree
{
    void operator()(cups_dest_t *printer) const { cupsFreeDests(1, printer); }
};
using TPrinter = std::unique_ptr<cups_dest_t, TFree>;

}  // namespace

// Without a name, the system's default. Only the names of all printers are looked for in the network, which takes a
// while.
static TPrinter FindPrinter(const QString &name)
{
    return TPrinter(cupsGetNamedDest(CUPS_HTTP_DEFAULT, name.isEmpty() ? nullptr : name.toUtf8().constData(), nullptr));
}

static QByteArray OptionOf(const TPrinter &printer, const char *name)
{
    return printer ? cupsGetOption(name, printer->num_options, printer->options) : nullptr;
}

// The service makes queues by itself for the printers that it finds in the network. Such a one is stopped, takes no
// jobs and looks like a raw one until its printer has told what it can do. Only the others are paused by somebody.
static bool IsPermanent(const TPrinter &printer)
{
    return OptionOf(printer, "printer-is-temporary") == "false";
}

QStringList PrinterNames()
{
    cups_dest_t *all = nullptr;
    const int count = cupsGetDests(&all);
    QStringList names;
    for (const cups_dest_t &printer : std::span(all, size_t(count)))
        names << QString::fromUtf8(printer.name);
    cupsFreeDests(count, all);
    return names;
}

static const char NoService[] = "O serviço de impressão deste computador (CUPS) não está a funcionar.";

QString WhyNoPrinter()
{
    (void)PrinterNames();
    // The list was fetched only for the error that it leaves behind, so no other CUPS call may
    // come between.
    return cupsLastError() == IPP_STATUS_ERROR_SERVICE_UNAVAILABLE ? NoService : "Não há nenhuma impressora instalada.";
}

// Kept while the program runs, and used only where the system has no default and there are several
// printers to choose from.
static QString answeredPrinter;

QString DefaultPrinterName()
{
    if (const TPrinter printer = FindPrinter({}))
        return QString::fromUtf8(printer->name);
    const QStringList names = PrinterNames();
    return names.size() == 1 ? names.first() : names.contains(answeredPrinter) ? answeredPrinter : QString();
}

void SetAnsweredPrinter(const QString &name)
{
    answeredPrinter = name;
}

static std::vector<TPrinterTray> PrinterTrays(const QString &printer)
{
    const TPrinter found = FindPrinter(printer);
    // Asks the printer itself, which can take long when it is off; AskPrinterTrays leaves that to
    // a process apart.
    cups_dinfo_t *info = found ? cupsCopyDestInfo(CUPS_HTTP_DEFAULT, found.get()) : nullptr;
    if (!info)
        return {};
    std::vector<TPrinterTray> trays;
    if (ipp_attribute_t *codes = cupsFindDestSupported(CUPS_HTTP_DEFAULT, found.get(), info, CUPS_MEDIA_SOURCE)) {
        for (int i = 0; i < ippGetCount(codes); ++i) {
            const char *code = ippGetString(codes, i, nullptr);
            const char *name = cupsLocalizeDestValue(CUPS_HTTP_DEFAULT, found.get(), info, CUPS_MEDIA_SOURCE, code);
            trays.push_back({QString::fromUtf8(code), QString::fromUtf8(name ? name : code)});
        }
    }
    // The attribute and its codes belong to info, so the texts are copied before it is freed.
    cupsFreeDestInfo(info);
    return trays;
}

static const TApartWork TraysApart("trays", [](const QByteArray &printer, const TApartWork::TReport &) {
    // Code and name follow each other in one flat list, which AskPrinterTrays takes apart in
    // pairs: texts 0 and 1 are the first tray.
    QStringList trays;
    for (const TPrinterTray &tray : PrinterTrays(QString::fromUtf8(printer)))
        trays << tray.code << tray.name;
    return Packed(trays);
});

void AskPrinterTrays(const QString &printer, const std::function<void(const std::vector<TPrinterTray> &)> &onAnswer)
{
    TraysApart.Start(printer.toUtf8(), [onAnswer](const QByteArray &answer) {
        QStringList texts;
        Unpack(answer, texts);
        std::vector<TPrinterTray> trays;
        for (qsizetype i = 1; i < texts.size(); i += 2)
            trays.push_back({texts[i - 1], texts[i]});
        onAnswer(trays);
    });
}

static QString MediaName(const QPageSize &paper)
{
    if (paper.id() != QPageSize::Custom)
        return paper.key();
    const QSizeF size = paper.size(QPageSize::Millimeter);
    // A paper of 80 by 200 mm becomes Custom.80.0x200.0mm, with a decimal point in any language,
    // since %1 takes no notice of the locale.
    return QStringLiteral("Custom.%1x%2mm").arg(size.width(), 0, 'f', 1).arg(size.height(), 0, 'f', 1);
}

// ---- Handing over

std::function<void(const QString &failure)> OnPaperLost;

using TOptions = QMap<QString, QString>;

static QString Called(const QString &printer)
{
    return "A impressora \"" + printer + "\" ";
}

static QString ReasonOf(ipp_status_t status)
{
    // Each text goes on from the beginning that Called makes. The one for NOT_ACCEPTING_JOBS must
    // stay unlike all others, as HandingOver compares it to decide on another try.
    switch (status) {
    case IPP_STATUS_ERROR_NOT_ACCEPTING_JOBS: return "não está a aceitar trabalhos.";
    case IPP_STATUS_ERROR_FORBIDDEN:
    case IPP_STATUS_ERROR_NOT_AUTHENTICATED:
    case IPP_STATUS_ERROR_NOT_AUTHORIZED: return "não deixa imprimir este utilizador.";
    case IPP_STATUS_ERROR_DOCUMENT_FORMAT_NOT_SUPPORTED: return "não sabe imprimir isto.";
    case IPP_STATUS_ERROR_SERVICE_UNAVAILABLE: return QString("não recebeu o trabalho. ") + NoService;
    case IPP_STATUS_ERROR_BUSY:
    case IPP_STATUS_ERROR_TOO_MANY_JOBS: return "tem demasiados trabalhos à espera.";
    // Also what is answered for a printer that the service has found by itself and that is off.
    default: return "não responde. Ver se está ligada e na rede.";
    }
}

// Answers why the printer has not taken it.
static QString HandOver(const QString &printer, const QString &title, const TOptions &settings, const QString &format,
                        const QByteArray &data)
{
    const QByteArray name = printer.toUtf8();
    cups_option_t *options = nullptr;
    int count = 0;
    for (const auto &[option, value] : settings.asKeyValueRange()) {
        // A printer refuses a job for a tray that it lacks.
        if (option == CUPS_MEDIA_SOURCE && std::ranges::none_of(PrinterTrays(printer), [&](const TPrinterTray &tray) {
                return tray.code == value;
            }))
            continue;
        count = cupsAddOption(option.toUtf8().constData(), value.toUtf8().constData(), count, &options);
    }
    const int job = cupsCreateJob(CUPS_HTTP_DEFAULT, name.constData(), title.toUtf8().constData(), count, options);
    cupsFreeOptions(count, options);
    // Each step runs only if the one before it succeeded. HTTP_STATUS_CONTINUE means that the
    // service is ready for the data, and a finish with OK_CONFLICTING or a lower status counts as
    // taken.
    if (job != 0
        && cupsStartDocument(CUPS_HTTP_DEFAULT, name.constData(), job, "", format.toUtf8().constData(), 1)
               == HTTP_STATUS_CONTINUE
        && cupsWriteRequestData(CUPS_HTTP_DEFAULT, data.constData(), size_t(data.size())) == HTTP_STATUS_CONTINUE
        && cupsFinishDocument(CUPS_HTTP_DEFAULT, name.constData()) <= IPP_STATUS_OK_CONFLICTING)
        return {};
    // Read before cupsCancelJob2, which would put its own result in place of the error.
    const QString reason = ReasonOf(cupsLastError());
    if (job != 0)
        cupsCancelJob2(CUPS_HTTP_DEFAULT, name.constData(), job, 1);
    return reason;
}

static void AwaitEnd(qint64 process)
{
    // The descriptor becomes readable when the process ends. If it is gone already, opening fails
    // and there is nothing to wait for.
    const int handle = process == 0 ? -1 : int(syscall(SYS_pidfd_open, pid_t(process), 0));
    pollfd end{.fd = handle, .events = POLLIN, .revents = 0};
    if (handle >= 0)
        poll(&end, 1, -1);
}

static const TApartWork HandingOver("print", [](const QByteArray &order, const TApartWork::TReport &) {
    // The wait for the job before and all new tries count within these 300 seconds; then SIGALRM
    // by default ends the process.
    constexpr unsigned LongestSeconds = 300;
    // From when it was printed: where a printer is off, all that wait for it are lost together.
    alarm(LongestSeconds);
    qint64 before = 0;
    QString printer, title, format;
    TOptions options;
    QByteArray data;
    // Has to keep the order and types of the Packed call in StartHandingOver.
    Unpack(order, before, printer, title, options, format, data);
    AwaitEnd(before);
    QString reason = HandOver(printer, title, options, format, data);
    // A queue that the service made by itself may refuse jobs until its printer has told what it
    // can do, so it is tried again after a second. A permanent one that refuses is given up at
    // once.
    while (reason == ReasonOf(IPP_STATUS_ERROR_NOT_ACCEPTING_JOBS) && !IsPermanent(FindPrinter(printer))) {
        sleep(1);
        reason = HandOver(printer, title, options, format, data);
    }
    return Packed(reason);
});

namespace {

// What a printer has still to take.
struct TQueue
{
    // Counts the processes started for this printer that have not answered yet.
    int length = 0;
    qint64 last = 0;  // the process that hands over what was printed last
    QStringList lost;
    QString reason;
    // Answers still to come before the lost titles are told; it has a meaning only while there are
    // some.
    int untilTold = 0;
};

}  // namespace

static QMap<QString, TQueue> queues;

bool IsPaperUnderWay()
{
    return std::ranges::any_of(queues, &TQueue::length);
}

static void StartHandingOver(const QString &printer, const TPrintJob &job, const TOptions &options, const char *format,
                             const QByteArray &data)
{
    // Takes the last process before this job's own replaces it, so that the job waits for its
    // predecessor.
    const QByteArray order = Packed(queues[printer].last, printer, job.title, options, QString(format), data);
    ++queues[printer].length;
    const qint64 process = HandingOver.Start(order, [=](const QByteArray &answer) {
        // Stands when no answer came, as from a process that ran out of time. An answer replaces
        // it, and an empty one means that the job was taken.
        QString reason = ReasonOf(IPP_STATUS_ERROR_TIMEOUT);
        if (!answer.isNull())
            Unpack(answer, reason);
        if (!reason.isEmpty() && job.onLost)
            job.onLost();
        TQueue &queue = queues[printer];
        // Another process may get its number.
        if (--queue.length == 0)
            queue.last = 0;
        if (!reason.isEmpty()) {
            // What waits behind it is told with it, but nothing that is printed from now on.
            if (queue.lost.isEmpty())
                queue.untilTold = queue.length + 1;
            queue.lost << job.title;
            queue.reason = reason;
        }
        // With three jobs under way and the first lost, untilTold becomes 3: this answer takes it
        // to 2, the next to 1 and the third to 0, which tells all failures in one message. A job
        // that was alone is told at once.
        if (queue.lost.isEmpty() || --queue.untilTold > 0)
            return;
        // Emptied before OnPaperLost runs, so that the next failure starts a new list.
        QStringList lost = std::exchange(queue.lost, {});
        lost.sort();
        if (OnPaperLost)
            OnPaperLost("Não foi impresso:\r\r• " + lost.join("\r• ") + "\r\r" + Called(printer) + queue.reason);
    });
    queues[printer].last = process;
}

// Why the printer would not print now.
static QString Refusal(const TPrinter &printer, const QString &name)
{
    if (!printer)
        return PrinterNames().isEmpty() ? WhyNoPrinter()
               : name.isEmpty()         ? "Não há nenhuma impressora pré-definida neste computador."
                                        : Called(name) + "não existe.";
    // What such a queue says of its state does not count yet; HandingOver goes on trying until it
    // takes the job or the time is up.
    if (!IsPermanent(printer))
        return {};
    if (OptionOf(printer, "printer-state").toInt() == IPP_PRINTER_STOPPED)
        return Called(name) + "está em pausa.\r\rImprimir outra vez depois de a retomar, nas definições do computador.";
    if (OptionOf(printer, "printer-is-accepting-jobs") == "false")
        return Called(name) + ReasonOf(IPP_STATUS_ERROR_NOT_ACCEPTING_JOBS);
    return {};
}

QString PrintPdfFile(const QString &fileName, const TPrintJob &job, const TPrinterSettings &settings,
                     const TPageSetup &setup)
{
    const QString name = settings.name.isEmpty() ? DefaultPrinterName() : settings.name;
    const TPrinter printer = FindPrinter(name);
    if (const QString refusal = Refusal(printer, name); !refusal.isEmpty())
        return refusal;
    TOptions options;
    // The printer's own defaults come first and are overridden below. Gray and tray are set only
    // when asked for, so otherwise the default stays.
    for (int i = 0; i < printer->num_options; ++i)
        options[printer->options[i].name] = QString::fromUtf8(printer->options[i].value);
    // It would print the file's text, metres of it.
    if (IsPermanent(printer) && options["printer-make-and-model"] == "Local Raw Printer")
        return Called(name)
               + "é de talões, e não imprime folhas.\r\rOs talões saem com o botão \"Talão\", que aparece depois de"
               + " escolher a impressora de talões em \"Parametrização\".";
    options["media"] = MediaName(setup.paper);
    options["copies"] = QString::number(std::max(1, settings.copies));
    options["multiple-document-handling"] =
        settings.collate ? "separate-documents-collated-copies" : "separate-documents-uncollated-copies";
    const bool landscape = setup.orientation == QPageLayout::Landscape;
    // Turned over the long edge of the paper, a landscape page would have its back upside down.
    options["sides"] = !settings.duplex ? "one-sided" : landscape ? "two-sided-short-edge" : "two-sided-long-edge";
    if (settings.gray)
        options["print-color-mode"] = "monochrome";
    if (!settings.tray.isEmpty())
        options["media-source"] = settings.tray;
    // The pages carry their own margins.
    options["print-scaling"] = "none";
    // The job carries the file's bytes and not its name, so the file is no longer needed once this
    // returns. The empty answer means only that the job is on its way.
    StartHandingOver(name, job, options, CUPS_FORMAT_PDF, ReadWholeFile(fileName));
    return {};
}

QString PrintRawText(const QString &name, const QByteArray &data, const TPrintJob &job)
{
    const TPrinter printer = FindPrinter(name);
    const QString refusal = Refusal(printer, name);
    // No options and the raw format: the bytes go to the printer as they are.
    if (refusal.isEmpty())
        StartHandingOver(name, job, {}, CUPS_FORMAT_RAW, data);
    return refusal;
}
