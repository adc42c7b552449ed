/*
 * Takes the user through the making of a tax file, from the first checks to its delivery. The
 * three public functions differ in how they settle the period, and each makes sure of a tax number
 * before it hands a TSaftExport to Export. Export then shows the warnings, asks for a path, writes
 * under a progress window, logs the export and delivers the file. Leaving at one step skips those
 * after it.
 */
#include "taxfiles/saft/saftcommands.h"

#include "atcomm/authority/monthchoice.h"
#include "frame/data/dataprotection.h"
#include "frame/forms/progress.h"
#include "taxfiles/filedelivery.h"
#include "taxfiles/saft/saftfile.h"
#include "taxfiles/transport/pendingguides.h"

namespace {

struct TModeTexts
{
    const char *logged;
    const char *created;
    const char *afterwards;
    const char *portalPage;
};

// Export picks the row by int(what.mode), so the rows must keep the order of TSaftMode. A mode put
// in between without its row would shift the texts and portal pages of those behind it.
constexpr TModeTexts Texts[] = {
    {"", "Ficheiro de auditoria criado em:", "", ""},
    {" mensal", "Ficheiro mensal criado em:", "", "/faturas/comerciante/enviar-saft.action"},
    {" documentos de transporte", "Ficheiro de docum. de transporte criado em:",
     "\r\rImportar posteriormente o ficheiro de resposta para concluir o processo de atribuição dos códigos.",
     "/DocTransporte/enviarSaftHTMLForm.action"},
};

bool WriteWithProgress(const TSaftExport &what, const QString &path)
{
    TProgress progress("Total:", "Em curso:", TProgress::CanCancel);
    progress.SetTitle("Exportação de " + DateText(what.period.from) + " a " + DateText(what.period.to));
    return WriteSaftFile(what, path, [&progress](int total, int section) {
        progress.Step(total);
        progress.StepCurrent(section);
        // False after a cancel, which WriteSaftFile turns into its own false. Export then ends
        // without a message or a log entry.
        return !progress.Cancelled();
    });
}

void Export(const TSaftExport &what, QWidget *owner)
{
    TWindowAsk ask(owner);
    if (const QString warnings = SaftWarnings(what); !warnings.isEmpty() && !ask.Confirm(warnings + "\r\rContinuar?"))
        return;
    const QString path = ChooseTaxFilePath(SaftFileName(what), owner);
    // An empty path counts like a cancel and is tested first, so that no writing starts for it.
    // Failures of the writing arrive as exceptions and are shown with their text.
    try {
        if (path.isEmpty() || !WriteWithProgress(what, path))
            return;
    } catch (const std::exception &error) {
        ask.Tell("Erro durante a operação\r\r[" + QString::fromUtf8(error.what()) + ']', TAsk::Tone::Error);
        return;
    }

    constexpr int Exported = 7, Clients = 1, Done = 1;
    const TModeTexts &texts = Texts[int(what.mode)];
    LogDataProtection({.logType = Exported,
                       .description = QString("Exportação ficheiro SAF-T") + texts.logged,
                       .entityType = Clients,
                       .entityName = "<Vários>",
                       .state = Done});
    DeliverTaxFile(
        path,
        QString(
            "Operação concluída.\r\r%1\r\r%2\r\rde acordo com a Portaria nº 302/2016, de 2 de dezembro (ver. %3).%4")
            .arg(texts.created, path, SaftVersion, texts.afterwards),
        texts.portalPage, owner);
}

}  // namespace

void ExportAuditFile(const TPeriod &period, QWidget *owner)
{
    if (TWindowAsk ask(owner); HasTaxNumberForFiles(ask))
        Export({TSaftMode::Full, period, ServerNow()}, owner);
}

void ExportMonthlyInvoiceFile(QWidget *owner)
{
    TWindowAsk ask(owner);
    const auto period = PedirPeriodoComunicacao(owner);
    if (!period || !HasTaxNumberForFiles(ask))
        return;
    if (HasMonthlyDocs(*period))
        return Export({TSaftMode::Monthly, *period, ServerNow()}, owner);
    ask.Tell(NothingToSendText(*period) + EmptyMonthHint);
}

void ExportTransportDocumentsFile(QWidget *owner)
{
    TWindowAsk ask(owner);
    if (!ask.Confirm("Confirma criar ficheiro com os documentos de transporte não registados?")
        || !HasTaxNumberForFiles(ask))
        return;
    // Read once, so that the closing call, the file name and the log of the guides in
    // WriteSaftFile hold the same moment.
    const QDateTime started = ServerNow();
    EncerrarTransportesAntigos(TGuideRoute::File, started);
    if (const auto period = PendingGuidesPeriod())
        return Export({TSaftMode::Transport, *period, started}, owner);
    ask.Tell(
        "Nenhum documento de transporte, com cliente e moradas Portuguesas, para registar.\r\r"
        "De acordo com as indicações da AT não é necessário submeter o ficheiro, nestes casos.");
}
