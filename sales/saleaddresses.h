#pragma once

#include "sales/sale.h"

struct TClient;

// Where the goods of a sale are loaded and delivered.

// The delivery address; of an inbound document the loading address.
TAddress &ClientSideAddress(TSale &sale);
// The other one.
TAddress &CompanySideAddress(TSale &sale);

// In the client's own country when the card names no other.
TAddress DeliveryAddress(const TClient &client);
// The delivery address of the client's card.
void UseClientAddress(TSale &sale);
// A row of CLI_LOCAIS_ENTREGA.
void UseDeliveryPlace(TSale &sale, int place);
// A row of EMP_LOCAIS_CARGA; 0 = the company's second address.
void UseLoadingPlace(TSale &sale, int place);
