/*
 * Maps three workstation settings to a TPrintSettings and back, with numbers kept as text. Reading
 * replaces what it does not accept with the defaults, so callers get a valid kind and model.
 */
#include "printing/settings/printsettings.h"

#include "platform/files/outputfile.h"
#include "platform/system/settings.h"

static const char *const PrinterSetting = "ImpressoraT";
static const char *const PrinterKindSetting = "TipoImpressoraT";
static const char *const ModelSetting = "ModeloFactura";

TPrintSettings PrintSettings()
{
    TPrintSettings settings{.ticketPrinter = WorkstationSetting(PrinterSetting)};
    // Text that is no number gives 0, which keeps the default kind, as does a number past Text3,
    // such as 9.
    if (const int kind = WorkstationSetting(PrinterKindSetting).toInt();
        kind > 0 && kind <= int(TTicketPrinterKind::Text3))
        settings.ticketPrinterKind = TTicketPrinterKind(kind);
    // Any other stored number, such as 3, reads as Templates.
    if (WorkstationSetting(ModelSetting).toInt() == int(TPrintModel::TemplatesSettledAtIssue))
        settings.model = TPrintModel::TemplatesSettledAtIssue;
    return settings;
}

void WritePrintSettings(const TPrintSettings &settings)
{
    // Stops at the first setting that fails; the ones after it are not tried.
    const bool written = SetWorkstationSetting(PrinterSetting, settings.ticketPrinter)
                         && SetWorkstationSetting(PrinterKindSetting, QString::number(int(settings.ticketPrinterKind)))
                         && SetWorkstationSetting(ModelSetting, QString::number(int(settings.model)));
    if (!written)
        throw EOutputError("Não foi possível guardar as opções de impressão deste posto.");
}
