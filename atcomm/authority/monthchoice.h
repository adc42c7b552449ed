#pragma once

#include "frame/values/period.h"

#include <optional>

class QWidget;

// The days whose invoices are communicated, in a file or directly: of one month, and over by now.
std::optional<TPeriod> PedirPeriodoComunicacao(QWidget *owner);

QString NothingToSendText(const TPeriod &period);
// Follows it when the period has no document at all.
inline constexpr char EmptyMonthHint[] =
    "\r\rA comunicação mensal por inexistência de faturação deverá ser efetuada através do portal da AT (e-Fatura), em "
    "Faturação> Emitente.";
