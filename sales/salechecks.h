#pragma once

#include "sales/lineask.h"
#include "sales/sale.h"

// Whether a sale may be issued. Both change it even when they refuse, so the form shows it again afterwards. Refusals
// name the form's controls: lstSerie, edNumDM, DocDataVenc, Data, btnEntidade, DBGridDump.

inline constexpr char DayChangedText[] =
    "Data de sistema mudou desde que começou a trabalhar no documento, reveja a série.";

// So begins the text of a line that says what an ended session could not sell.
inline const QString NotTaken = "Não lançado: ";

// Issuer, client, series, dates, lines and totals. Drops blank lines, follows a change of the day, and may turn a
// simplified invoice into an invoice.
TVerdict Pre_Posta(TSale &sale, TIssueAsk &ask);
// Stock, prices below cost and the client's credit. Gives the lines their costs.
TVerdict Confirma(TSale &sale, TIssueAsk &ask);

// For invoices that are not begun from their own list, which the right guards.
TVerdict CheckRightToInvoice();
