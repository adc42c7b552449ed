#pragma once

#include "frame/values/period.h"
#include "masterdata/suppliers/supplier.h"

// A supplier's current account: its balances and its statement. What one document has gathered from another counts
// once: as bought where it was first charged, as a debt where it is owed.

// Of LISTA_USERSOUTROS: to pay, and to void and print payments.
inline constexpr int SupplierPaymentsRight = 299;

QString SupplierAccountTitle(const TSupplier &supplier);
// The types of the account's documents, to follow IN.
QString SupplierAccountTypes();

struct TSupplierBalances
{
    long double volume = 0;  // these two of all times
    long double balance = 0;
    long double periodTotal = 0;  // these two of the documents issued in the period
    long double periodOwed = 0;
    long double consignments = 0;
};
TSupplierBalances LoadSupplierBalances(int supplier, const TPeriod &period);

// A document or a payment.
struct TSupplierMovement
{
    QDate issueDate = {};
    QDate dueDate = {};
    QString typeName = {};
    qint64 number = 0;
    long double total = 0;
    std::optional<long double> settled = {};  // of a document
    QString stateName = {};
    QString reference = {};
    long double effect = 0;  // on the balance
};

struct TSupplierStatement
{
    long double openingBalance = 0;
    QList<TSupplierMovement> movements = {};  // by date and number, a day's payments last; the pending ones by due date
};
// What was issued in the period. With only the pending documents there are no payments and no opening balance.
TSupplierStatement LoadSupplierStatement(int supplier, const TPeriod &period, bool onlyPending);
