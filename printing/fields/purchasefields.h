#pragma once

#include "printing/templates.h"

// What a template of a purchase document can show. Templates store these numbers, so they never change. The party is
// the supplier; 1 and 2 are the currencies.
enum class TPurchaseField {
    PartyName = 5,
    PartyNumber = 6,
    PartyTaxNumber = 2,
    PartyStreet = 4,
    PartyTown = 3,
    PartyPostcode = 1,
    PartyPostalLine = 2010,
    PartyCountry = 88,

    LineReference = 21,
    LineDescription = 17,
    LinePhoto = 18,
    LineQuantity = 20,
    LineUnit = 25,
    LinePrice1 = 26,
    LinePrice2 = 27,
    LineDiscount1 = 14,
    LineVAT = 19,
    LineWithholding = 22,
    LineSubtotal1 = 23,
    LineSubtotal2 = 24,
    LineNetSubtotal1 = 111,

    Type = 72,
    Number = 37,
    IssueDate = 30,
    DueDate = 31,
    CopyCaption = 38,
    Cancelled = 28,
    Notes = 84,
    PricesIncludeVAT = 2014,
    PaymentTerm = 70,
    ShippingMode = 35,
    User = 66,
    Currency1 = 77,
    Currency2 = 78,
    Base1 = 115,
    VAT1 = 55,
    Withholding1 = 57,
    Total1 = 40,
    Total2 = 41,
    TotalInWords1 = 32,
    TotalInWords2 = 33,
    RegistrationDate = 64,
    PartyReference = 71,

    ProjectCode = 85,
    ProjectName = 86,
    ProjectShortName = 87,
};

TTemplateFields PurchaseTemplateFields();

// With our name and logo on it, a purchase would pass for an invoice or a guide of our own: this says that it is none.
QString PurchaseNotice(int type);
