#pragma once

#include <QString>

class QWidget;
class TAsk;

// How the files for the tax authority leave the program.

// False, and the user is told, while the company has no valid tax number.
bool HasTaxNumberForFiles(TAsk &ask);
// The whole name of a file in the folder that the user chooses; empty when he does not, or will not replace the one
// that is there.
QString ChooseTaxFilePath(const QString &fileName, QWidget *owner);
// Tells that the file is ready, offers the page of the e-invoice portal that takes it, if any, and shows its folder.
void DeliverTaxFile(const QString &path, const QString &message, const QString &portalPage, QWidget *owner);
