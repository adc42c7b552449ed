#pragma once

#include <QDate>

class QWidget;

// What clients owed, and suppliers were owed, at the end of a day. The statements answer NUMERO, NOME, CONTRIBUINTE,
// SALDOVENC (due by then), SALDOVINC (not yet due) and SALDOGERAL.

// Of one client, even when he owed nothing; for 0, of all whose balance was not 0.
QString ClientBalancesSQL(const QDate &day, int client);
QString SupplierBalancesSQL(const QDate &day);

// These ask for the day, and the first also whether all clients are meant.
void ShowClientBalances(int client, QWidget *owner);
void ShowSupplierBalances(QWidget *owner);
