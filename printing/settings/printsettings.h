#pragma once

#include <QString>

// How this workstation prints documents.

// The stored numbers. Those below Templates stand for fixed layouts without signature, ATCUD and QR code: they are
// never offered and never in force.
enum class TPrintModel { Templates = 6, TemplatesSettledAtIssue = 7 };

// For tickets that are printed without a template.
enum class TTicketPrinterKind { Text, EpsonTMU2, EpsonTM88, SamsungSRP350, Text2, Text3 };

struct TPrintSettings
{
    QString ticketPrinter = {};  // empty: the system's default printer
    TTicketPrinterKind ticketPrinterKind = TTicketPrinterKind::Text;
    TPrintModel model = TPrintModel::Templates;

    // "Liquidar ao emitir" starts ticked.
    bool SettlesAtIssue() const { return model == TPrintModel::TemplatesSettledAtIssue; }
};

TPrintSettings PrintSettings();
// Raises EOutputError.
void WritePrintSettings(const TPrintSettings &settings);
