/*
 * Moves whole files between disk and memory in one call.
 */
#include "platform/files/wholefile.h"

#include <QFile>

QByteArray ReadWholeFile(const QString &fileName)
{
    QFile file(fileName);
    const QByteArray content = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    // Catches a failed open and a failed read alike; an empty file is no error.
    if (file.error() != QFile::NoError)
        throw EOutputError("Não foi possível ler o ficheiro \"" + fileName + "\".");
    return content;
}

void SaveWholeFile(const QString &fileName, const QByteArray &content)
{
    TOutputFile file(fileName);
    file.write(content);
    file.Commit();
}
