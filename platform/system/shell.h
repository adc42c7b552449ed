#pragma once

#include <QString>
#include <QStringList>
#include <QUrl>

#include <optional>

// What a text leads to: a web page, with or without its scheme, a mail address, or a file or folder that exists.
// Invalid for anything else, and for files that are programs.
QUrl AddressOf(const QString &text);
// Opens it in the program that the user chose for such things. False when the text leads nowhere or nothing opens it.
[[nodiscard]] bool OpenAddress(const QString &text);

// A program is named by its whole path and gets its arguments as they are; no shell reads them.
bool StartProgram(const QString &program, const QStringList &arguments = {}, const QString &folder = {});
// Waits for its end while the windows stay alive, and answers its exit code; nothing when it did not start or broke
// off.
std::optional<int> RunProgram(const QString &program, const QStringList &arguments = {}, const QString &folder = {});

// Whether this computer is in a network. A server may still be out of reach.
bool IsOnline();
