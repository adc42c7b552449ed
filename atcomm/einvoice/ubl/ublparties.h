#pragma once

#include "atcomm/einvoice/ubl/ubltext.h"
#include "documents/clientdoc.h"

// Seller, buyer and delivery of an electronic invoice. The buyer's name, number and addresses are the document's;
// e-mail and contact come from the card.
void WriteUblParties(TUblText &xml, const TClientDoc &doc);

// A tax number behind its country's code, once and without blanks or dots: "PT501964843".
QString VATNumber(const QString &taxNumber, const QString &country = "PT");
// Invalid when the document has none.
QDate UnloadingDate(const TEInvoiceTexts &texts);
