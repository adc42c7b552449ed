#pragma once

#include <QStringList>

// An auditor who trusts only the documents of the open database, and adds them up with plain SQL of his own. Stock and
// balances must have begun at zero. Both answer what is wrong, a line for each rule that is broken.

// Totals, settlements, balances, stock and numbers.
QStringList AuditBooks();
// The totals of invoices and their notes, against what a customer reads on their lines. Needs to know on which days
// prices had VAT.
QStringList AuditPrintedTotals(bool (*pricesHaveVATOn)(const QDate &));
// The seals, and the signatures with their chain. Needs the installation's keys.
QStringList AuditSignatures();
