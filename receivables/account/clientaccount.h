#pragma once

#include "frame/company/doctypes.h"
#include "frame/values/period.h"
#include "masterdata/clients/client.h"

#include <QDate>

#include <vector>

// A client's current account as a value: the documents that move it, and what they add up to. Amounts are in
// currency 1.

struct TAccountDoc
{
    int code = 0;
    TClientType type = ClientType::None;
    QString typeName = {};
    qint64 number = 0;
    TDocState state = DocState::Open;
    QString stateName = {};
    QDate issueDate = {};
    QDate dueDate = {};
    QDate registered = {};
    long double total = 0;  // above zero on a credit too
    long double settled = 0;
    QString reference = {};

    bool IsPending() const { return state == DocState::Open || state == DocState::PartlySettled; }
    bool IsCancelled() const { return state == DocState::Cancelled; }
    // 1 when it raises the client's debt, -1 when it lowers it.
    int Sign() const;
    long double Owed() const { return Sign() * (total - settled); }
};

// What is wanted of an account.
struct TAccountView
{
    TPeriod period = {};
    bool onlyPending = true;

    bool Shows(const TAccountDoc &doc) const;
};

struct TCreditSituation
{
    QString state = {};  // "Crédito concedido."
    long double limit = 0;
    long double salesVolume = 0;
    long double consignments = 0;
    long double balance = 0;
    long double overdue = 0;  // what falls due today included
};

// What one receipt or compensation settled of one document.
struct TAccountPayment
{
    TAccountDoc receipt = {};  // with the settled amount as its total, and the settled document as its reference
    TClientType settledType = ClientType::None;
};

// A receipt, compensation or RIC rectification that names a document.
struct TSettlingDoc
{
    TAccountDoc doc = {};  // the total of a rectification is its VAT
    bool grouped = false;  // it names others too
    QString paymentMode = {};
    QString bank = {};
    QString chequeNumber = {};
    QDate chequeDate = {};
};

struct TClientAccount
{
    TClient client = {};
    std::vector<TAccountDoc> docs = {};  // cancelled ones too; the last to fall due first
    TCreditSituation credit = {};
};

// These raise EDatabaseError, the first also for a client who is not there.
TClientAccount LoadClientAccount(int client);
// Those of cancelled receipts too.
std::vector<TAccountPayment> ReadAccountPayments(int client);
// The newest first.
std::vector<TSettlingDoc> ReadSettlingDocs(const TAccountDoc &doc);
