#pragma once

#include <QString>

// Upper case, and only the characters that a serial number may have.
QString CleanSerialNumber(const QString &typed);

// What is known of one unit of an article, as the user reads it; "..." where nothing is.
struct TSerialHistory
{
    QString lastEntry = "...";
    QString lastExit = "...";
    QString warranty = "...";
};
TSerialHistory ReadSerialHistory(int article, const QString &number);
