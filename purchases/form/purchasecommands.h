#pragma once

#include "frame/company/doctypes.h"

class QWidget;

// The ways into the purchase form. Both answer the code of what the user stored or printed, 0 for nothing.
int WriteNewPurchase(TSupplierType type, QWidget *owner);
// One that may no longer be changed is only shown.
int ShowStoredPurchase(int code, bool toEdit, QWidget *owner);

// Asks first, and tells a refusal. True when it is cancelled.
bool CancelStoredPurchase(int code, QWidget *owner);
