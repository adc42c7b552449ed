#pragma once

#include "platform/paper/printer.h"

// Printing for receipt and label printers, which take their own commands.

// Stands among their names for a file that the user is asked for.
inline constexpr char FilePrinterName[] = "Guardar em ficheiro";

// The system's printers, then the file.
QStringList RawPrinterNames();
// Sends the bytes as they are. Answers why that failed; an empty text also when the user names no file.
QString PrintRaw(const QString &printer, const QByteArray &data, const TPrintJob &job);
