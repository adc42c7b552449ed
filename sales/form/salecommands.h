#pragma once

#include "sales/sale.h"

// The ways into the sales form. Each answers the code of what the user stored, 0 when he stored nothing.

// In recovery mode it first asks for the date of the handwritten document.
int WriteNewSale(TClientType type, QWidget *owner);
int ShowStoredSale(int code, TSaleMode mode, QWidget *owner);
// Only asks for the code that a guide was given in the portal or by telephone.
int TypeTransportCode(int code, QWidget *owner);

// Tells the problem with the series, and opens their list where the user may and wants to: at the one that it names, if
// any. Answers whether he did.
bool OfferSeries(const QString &problem, TAsk &ask, int series = 0);
// Before anything is typed in vain: in January the chosen series may lack its code. False when the user goes to
// register it, or has no other.
bool HasThisYearsSeries(const TSeriesChoice &choice, TClientType type, const QDate &today, TAsk &ask);

int WriteNewSubscription(QWidget *owner);
int ShowStoredSubscription(int code, TSaleMode mode, QWidget *owner);
