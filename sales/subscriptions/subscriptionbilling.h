#pragma once

#include "sales/subscriptions/subscriptionrun.h"

// A run of subscriptions as its user sees it: the confirmation, its progress, one question for all warnings, what could
// not be invoiced, and the print. One workstation at a time. False when it was not begun.
bool BillSubscriptions(const QList<TDueSubscription> &chosen, QWidget *owner);
