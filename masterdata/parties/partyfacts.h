#pragma once

#include "masterdata/parties/party.h"
#include "screens/output/printedtable.h"

// The two sides of a paper that leaves the house, such as a statement: name, address and tax number.
QList<TPrintedFact> PartyFacts(const TPartyKind &kind, const TParty &party);
QList<TPrintedFact> CompanyFacts();
