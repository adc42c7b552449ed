#pragma once

#include "printing/render/ticket.h"

// The bytes for a receipt printer, in the language that the template names: each copy with its cut, the drawer once.
QByteArray TicketCommands(const TTemplate &printed, const QList<TTicket> &copies);
