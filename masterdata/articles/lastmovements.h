#pragma once

#include <QString>

// Where an article last came from and went to. All is empty for one that never moved.

struct TLastDocument
{
    QString party;     // tax number and name
    QString document;  // type, number and date
};
// By the date of issue; cancelled documents count.
TLastDocument LastEntry(int articleId);
TLastDocument LastExit(int articleId);

struct TLastLine
{
    long double quantity = 0;
    long double price = 0;  // with VAT where the company keeps the prices of that side so
};
// Of the document that was stored last and is not cancelled.
TLastLine LastPurchase(int articleId);
TLastLine LastSale(int articleId);
