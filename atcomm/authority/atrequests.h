#pragma once

#include "frame/company/doctypes.h"

#include <QByteArray>

// The requests that register the current company's documents at the tax authority. Each is the element inside the SOAP
// body, in UTF-8: an XML document of its own that holds no credentials. They raise EDatabaseError.

struct TClientDoc;
struct TReceipt;

// What its services take a document for, in the order in which a month is sent.
enum class TATDocKind { Invoice, Work, Payment, Transport };
TATDocKind ATKindOf(TClientType type);

QByteArray ATRequestOf(int docCode);

QByteArray CorpoRegisterInvoice(const TClientDoc &doc);
QByteArray CorpoRegisterWork(const TClientDoc &doc);
QByteArray CorpoRegisterPayment(const TReceipt &receipt);
