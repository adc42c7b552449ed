#pragma once

#include "printing/templates.h"

// What a template of a receipt, a compensation or a RIC rectification can show. Templates store these numbers, so they
// never change; they are not those of the sales documents.
enum class TReceiptField {
    PartyName = 5,
    PartyTaxNumber = 2,
    PartyNumber = 6,
    PartyStreet = 4,
    PartyTown = 3,
    PartyPostcode = 1,
    PartyPostalLine = 2010,
    PartyCountry = 106,
    PartyContact = 96,
    PartyContactPhone = 97,
    PartyContactMobile = 98,
    PartyEmail = 99,
    PartyFax = 100,
    PartyNotes = 101,
    PartyPhone = 102,
    PartyType = 103,
    PartyWeb = 104,
    DeliveryStreet = 34,
    DeliveryTown = 33,
    DeliveryPostcode = 32,
    DeliveryCountry = 108,

    LineType = 7,
    LineNumber = 8,
    LineIssueDate = 9,
    LineDueDate = 10,
    LineTotal = 11,
    LineWithholding = 12,
    LineSettled = 13,
    LineOpen = 107,
    LinePartyReference = 14,

    Type = 26,
    Number = 24,
    IssueDate = 20,
    CopyCaption = 25,
    Cancelled = 15,
    ProcessedBy = 1000,
    ATCUD = 2001,
    QRCode = 2000,
    VATRegime = 105,
    Notes = 84,
    PaymentMode = 22,
    User = 28,
    Currency = 23,
    Total = 27,
    TotalInWords = 21,
    ChequeBank = 16,
    ChequeDate = 17,
    ChequeNumber = 18,
    VATTable = 76,
    VATRates = 29,
    VATBases = 60,
    VATAmounts = 62,
};

TTemplateFields ReceiptTemplateFields();
TTemplateFields RICTemplateFields();
