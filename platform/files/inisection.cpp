/*
 * Reads one section into a hash in the constructor, so that Value only has to look names up; a
 * file that cannot be opened counts as empty.
 */
#include "platform/files/inisection.h"

#include "platform/text/text1252.h"

#include <QFile>

static QString TextOf(const QString &fileName)
{
    QFile file(fileName);
    return file.open(QFile::ReadOnly) ? FromUtf8OrAnsi(file.readAll()) : QString();
}

static QString Unquoted(const QString &value)
{
    // A lone quote is no pair and stays.
    return value.size() > 1 && value.startsWith('"') && value.endsWith('"') ? value.mid(1).chopped(1) : value;
}

TIniSection::TIniSection(const QString &fileName, const QString &section)
{
    bool inside = false;
    for (const QString &written : TextOf(fileName).split('\n')) {
        const QString line = written.trimmed();
        // Any other heading ends the section. If the same one returns, its keys are added, and a
        // repeated key keeps the last value.
        if (line.startsWith('['))
            inside = line.startsWith('[' + section + ']', Qt::CaseInsensitive);
        else if (inside)
            m_values[line.section('=', 0, 0).trimmed().toLower()] = Unquoted(line.section('=', 1).trimmed());
    }
}
