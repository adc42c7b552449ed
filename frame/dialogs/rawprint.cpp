#include "frame/dialogs/rawprint.h"

#include "frame/dialogs/filechooser.h"
#include "frame/values/text.h"
#include "platform/files/outputfile.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QStandardPaths>

QStringList RawPrinterNames()
{
    return PrinterNames() << FilePrinterName;
}

QString PrintRaw(const QString &printer, const QByteArray &data, const TPrintJob &job)
{
    if (printer != FilePrinterName)
        return PrintRawText(printer, data, job);
    // A document's number has a slash.
    const QString name = CleanFileName(QCoreApplication::applicationName() + '_' + QString(job.title).replace('/', '-')
                                       + QDateTime::currentDateTime().toString("_yyyyMMdd_HHmmss"));
    const QString path = ChooseFileToSave(
        {.title = "Guardar como...",
         .filter = "Texto (*.txt);;Todos (*)",
         .path = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation) + '/' + name + ".txt"});
    if (path.isEmpty())
        return {};
    try {
        TOutputFile file(path);
        file.write(data);
        file.Commit();
        return {};
    } catch (const EOutputError &error) {
        return error.Text();
    }
}
