#pragma once

#include "frame/ask.h"

#include <QDate>
#include <QList>

#include <functional>

// Turns subscriptions into invoices. Each invoice and the step of its subscription's date are one posting, so a run
// that is stopped or killed leaves exactly the rest to do.

// One period of one subscription.
struct TDueSubscription
{
    int code = 0;
    QDate date = {};  // as it was listed: a period that was invoiced since is refused
    QString client = {};
    bool paidAtOnce = false;  // it names a mode of payment, and gives no time to pay
};

// Over DOC_CAB_CLI_AV AS A: the current company's active subscriptions whose day has come, and that have not ended or
// still owe a period that began before their end.
QString DueCondition();
// Oldest first.
QList<TDueSubscription> DueSubscriptions();

struct TSubscriptionRun
{
    bool withReceipts = false;     // for those that are paid at once
    bool despiteWarnings = false;  // of stock, prices below cost and credit limits
    // Before each subscription, with the number of those that are done. False stops the run.
    std::function<bool(int done)> goOn = {};
};

struct TSubscriptionNote
{
    TDueSubscription subscription;
    QString text;
};

struct TSubscriptionResult
{
    QList<int> invoices;
    QList<TSubscriptionNote> refused;
    QList<TSubscriptionNote> warned;   // not invoiced, for a warning
    QList<TSubscriptionNote> remarks;  // about invoices that were issued
    bool stopped = false;              // some were not tried
    QString failure;                   // why, unless the user stopped it
};

// One invoice of today for each. Asks nothing, except once for a series whose registration can be renewed.
TSubscriptionResult RunSubscriptions(const QList<TDueSubscription> &due, const TSubscriptionRun &run);
