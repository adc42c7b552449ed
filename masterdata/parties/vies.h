#pragma once

#include "masterdata/parties/party.h"
#include "platform/network/transfer.h"

// VIES, the European Commission's register of VAT numbers.

struct TviesResponse
{
    bool Valid = false;  // the number belongs to a registered company
    QString VatNumber = {};
    // Empty where the company's country does not tell them.
    QString Name = {};
    TPartyAddress Address = {};
};

// How the register names a country; empty for one that is not in it.
QString ViesCountry(const QString &countryCode);

// Raises ETransferError when the register gives no answer, is busy, or says what cannot be understood.
TviesResponse vies_CheckVat(const QString &viesCountry, const QString &vatNumber,
                            const TTransferProgress &progress = {}, int timeoutSeconds = 20);

// Brings the tax number into its normal form, asks the register and lets the user confirm what it says. Nothing when
// there is nothing to take over; the user knows why.
std::optional<TviesResponse> LookUpCompany(QString &taxNumber, const QString &countryCode, TAsk &ask);
