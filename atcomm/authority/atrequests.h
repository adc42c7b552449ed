#pragma once

#include <QByteArray>

// The requests that register the current company's documents at the tax authority. Each is the element inside the SOAP
// body, in UTF-8: an XML document of its own that holds no credentials. They raise EDatabaseError.

struct TClientDoc;
struct TReceipt;

QByteArray ATRequestOf(int docCode);

QByteArray CorpoRegisterInvoice(const TClientDoc &doc);
QByteArray CorpoRegisterWork(const TClientDoc &doc);
QByteArray CorpoRegisterPayment(const TReceipt &receipt);
