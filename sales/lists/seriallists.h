#pragma once

#include <QString>

class QWidget;

// The lists of serial numbers.

// Every passage of every unit through the stock, and of one.
void ShowSerialHistories(QWidget *owner);
void ShowSerialHistory(int article, const QString &serialNumber, QWidget *owner);

// The one list in which they are corrected.
void EditSerialTable(QWidget *owner);
// Those of active articles, with their documents and what the articles' cards say.
void ShowSerialReport(QWidget *owner);
// The same for those that came or went with one document.
void ShowDocSerials(int doc, bool keptWithClients, const QString &subTitle, QWidget *owner);

// Each article's stock beside the number of its units that are available.
void ShowSerialQuantities(QWidget *owner);
// Units that are in stock more than once.
void ShowSerialDuplicates(QWidget *owner);
