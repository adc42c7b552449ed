#pragma once

#include <QString>

// Leaves in the folder what a business hands to others after the year that was played: the files for the tax authority,
// the public key, a backup, and some documents of every kind as PDF files, electronic invoices and requests.
void WriteYearFiles(const QString &folder);
