#pragma once

#include <QByteArray>
#include <QString>

// The database and most files hold Windows-1252 text.

QString FromAnsi(const char *text, qsizetype length);
inline QString FromAnsi(const QByteArray &text)
{
    return FromAnsi(text.constData(), text.size());
}

// What older programs have written, or newer ones.
QString FromUtf8OrAnsi(const QByteArray &text);

// A character that Windows-1252 lacks becomes substitute; with a null substitute it raises EDatabaseError.
QByteArray ToAnsi(const QString &text, char substitute = '\0');

// The text with the substitute for each character that Windows-1252 lacks.
inline QString StorableText(const QString &text, char substitute = '?')
{
    return FromAnsi(ToAnsi(text, substitute));
}

// The first character that Windows-1252 lacks, or an empty text.
QString FirstForeignCharacter(const QString &text);
