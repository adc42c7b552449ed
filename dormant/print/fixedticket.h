#pragma once

#include "dormant/print/fixeddoc.h"
#include "printing/settings/printsettings.h"

// A document as a till's ticket, without a template.

// For the three kinds of printer that take text.
QByteArray TicketText(const TFixedDoc &fixed, TTicketPrinterKind kind);
// For the other three.
void LayOutTicket(TReport &report, const TFixedDoc &fixed, TTicketPrinterKind kind);

// On the workstation's receipt printer. Raises EOutputError.
void Imprime_Talao(const TFixedDoc &fixed);
