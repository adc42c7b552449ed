#pragma once

#include "masterdata/parties/party.h"

// A client as a value:
//
//     TClient client = NewClient();
//     client.name = "Padaria Central";
//     if (!CheckClient(client, {}, ask))
//         client.code = WriteClient(client);

// CLIENTES.SITUACAO_CREDITO
enum class TCreditState { Granted, Suspended, Cancelled, UnderReview, Unlimited };

struct TClient : TParty
{
    int officeCountry = 0;
    int deliveryCountry = 0;
    int type = 0;
    int priceList = 0;
    int salesman = 0;
    TCreditState creditState = TCreditState::Unlimited;
    bool cashVAT = false;
    long double creditInUse = 0;  // moved by documents and receipts; never written here
};

// The next number, in Portugal.
TClient NewClient();
std::optional<TClient> LoadClient(int code);

// What certified documents keep from being changed.
struct TClientLocks
{
    bool taxNumber = false;
    bool nameAndOffice = false;
    bool countries = false;  // the fiscal one and that of the head office
};
// Readies a stored client for being edited: its tax number as it would be saved, and a country if it has none.
TClientLocks PrepareClientEdit(TClient &client);
// The locks once more, for the save: the client's first document may have been issued while it was being edited.
TVerdict CheckLockedIdentity(const TClient &client, TClient loaded);

// Asks what is doubtful and completes the client: tax number, number, discount, cash VAT, delivery address.
TVerdict CheckClient(TClient &client, const TClientLocks &locks, TAsk &ask);
// Inserts a client without a code. Of a stored one it writes what differs from the client as it was loaded. Answers the
// code.
int WriteClient(const TClient &client, const TClient &loaded = {});
