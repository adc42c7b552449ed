#pragma once

#include "frame/ask.h"
#include "purchases/supplierdoc.h"

#include <QDate>
#include <QList>

// A payment to a supplier: of one document, or of several invoices at once.

struct TPaidDoc
{
    int code = 0;
    QString typeName = {};
    qint64 number = 0;
    QDate issueDate = {};
    QDate dueDate = {};
    QString reference = {};
    long double total = 0;
    long double owed = 0;    // when it was read
    long double amount = 0;  // of this payment; 0 leaves one of several out

    // Takes of the wanted amount what a grouped payment can put on it.
    void SetShare(long double wanted);
};

struct TPayment
{
    static constexpr int DescriptionSize = 50;

    int code = 0;  // these two are 0 until it is stored
    qint64 number = 0;
    int supplier = 0;
    QDate date = {};
    int mode = 0;
    int bank = 0;
    QString description = {};
    bool grouped = false;
    QList<TPaidDoc> docs = {};
    QStringList leftOut = {};  // titles of chosen documents that are owed but cannot be paid with these
    QStringList credits = {};  // the supplier's other open credit notes, which lower what is paid only on their own
    // Its header from being written until the server confirms the commit.
    std::optional<TSupplierDoc> unconfirmed = {};

    long double Amount() const;
};

// Of today, for all that is owed on the chosen documents, in the way that the first one names. Only invoices are paid
// together: where several are chosen and none is an invoice still owed, the first other one that is owed is paid alone.
// Nothing when none is owed.
std::optional<TPayment> NewPayment(const QList<int> &chosenDocs);
std::optional<TPayment> LoadPayment(int code);

// Numbers and stores it and settles its documents, against what they owe by now. After a refusal the payment knows that
// too. Raises EDatabaseError.
TVerdict PostPayment(TPayment &payment);
// To ask before another attempt, or a part of a debt is paid twice. If so, the payment becomes the stored one.
bool WasStoredAfterAll(TPayment &payment);
// Removes it, and its documents are owed again. Raises EDatabaseError.
TVerdict VoidPayment(int code);
