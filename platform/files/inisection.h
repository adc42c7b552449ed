#pragma once

#include <QHash>
#include <QString>

// A section of an INI file that somebody else wrote, in UTF-8 or Windows-1252. Names count in any case, and a value is
// all that follows the "=": QSettings would take its commas, semicolons and backslashes for its own.
class TIniSection
{
public:
    TIniSection(const QString &fileName, const QString &section);

    // Empty when the file, the section or the key is missing.
    QString Value(const QString &key) const { return m_values.value(key.toLower()); }

private:
    QHash<QString, QString> m_values;
};
