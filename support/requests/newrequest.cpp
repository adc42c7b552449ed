/*
 * Checks a drafted request, packs its attachments into one zip archive, sends the text and then
 * the archive, and stores the request. The server answers the text with a number, and the
 * attachments travel under that number, so Register has to succeed first. m_accepted holds a
 * request from the moment its text is accepted until it is stored. It survives a failed call, and
 * the next one continues from there.
 */
#include "support/requests/newrequest.h"

#include "frame/start/startup.h"
#include "platform/files/archive.h"
#include "platform/text/text1252.h"
#include "support/protocol/zorcomaux.h"

#include <QCoreApplication>
#include <QFileInfo>

// The first thing wrong ends the check, so a refusal names one control even when several fields
// are missing.
TVerdict CheckRequestDraft(const TRequestDraft &draft)
{
    const auto missing = [](const QString &label, const char *control) {
        return TRefusal{"Indicar \"" + label + "\".", control};
    };
    if (draft.operation == 0)
        return missing("Operação", "cbPN_Oper");
    if (draft.subject.isEmpty())
        return missing("Assunto", "edPN_Ass");
    if (const QString foreign = FirstForeignCharacter(draft.subject); !foreign.isEmpty())
        return TRefusal{"O \"Assunto\" não pode ter o carácter \"" + foreign + "\".", "edPN_Ass"};
    if (draft.description.isEmpty())
        return missing("Descrição", "pPN_Descr");
    if (draft.attachments.isEmpty()
        && (draft.operation == SupportOperation::PaymentProof
            || draft.operation == SupportOperation::ValidateTemplates))
        return missing("Anexos", "btPN_Anexos");
    for (const QString &path : draft.attachments) {
        if (const QFileInfo file(path); !file.isFile() || !file.isReadable())
            return TRefusal{"Não foi possível ler o anexo:\r\r" + path + "\r\rRemovê-lo ou anexá-lo de novo.",
                            "lstPN_Anexos"};
    }
    return {};
}

QString RefuseAttachmentSize(qint64 bytes, int limitMegabytes)
{
    // Whole millions, rounded down: with a limit of 40, an archive of 40,999,999 bytes passes, and
    // one of 41,000,000 is refused as 1 Mb too large.
    const qint64 size = bytes / 1'000'000;
    if (size <= limitMegabytes)
        return {};
    return QString(
               "Anexos compactados ocupam %1 Mb ultrapassando, em %2 Mb, o limite atribuído de %3 Mb.\r\r"
               "Enviar pedido para aumentar o limite de envio dos anexos para %1 Mb.")
        .arg(size)
        .arg(size - limitMegabytes)
        .arg(limitMegabytes);
}

// Files of one name from several folders all arrive.
static QList<TArchiveFile> UnderOwnNames(const QStringList &paths)
{
    QList<TArchiveFile> files;
    QStringList names;
    for (const QString &path : paths) {
        QString name = QFileInfo(path).fileName();
        // A second "a.txt" becomes "(2) a.txt" and a third "(3) a.txt". Case is ignored because
        // names that differ only in case would collide on file systems that ignore it.
        for (int count = 2; names.contains(name, Qt::CaseInsensitive); ++count)
            name = QString("(%1) ").arg(count) + QFileInfo(path).fileName();
        names << name;
        files.append({.path = path, .name = name});
    }
    return files;
}

static bool Pack(const QStringList &attachments, const QString &archive, TAsk &ask, const TSupportStatus &status)
{
    try {
        CreateArchive(archive, UnderOwnNames(attachments), [&status](qint64 done, qint64 total) {
            // An archive of empty files may have a total of 0, which must not become a divisor.
            return status("A compactar os anexos...", total > 0 ? int(done * 100 / total) : 0);
        });
        return true;
    } catch (const EArchiveError &error) {
        // Cancelling is no error to report: it leaves SendNewRequest as an exception. Other
        // failures are told here and answered with false.
        if (error.GetKind() == EArchiveError::Cancelled)
            throw;
        ask.Tell(
            "Erro ao compactar os anexos para:\r\r" + archive + "\r\r(confirmar privilégios e espaço livre no disco)",
            TAsk::Tone::Error);
        return false;
    }
}

static constexpr const char *NotAccepted =
    "Erro ao enviar o pedido.\rTentar novamente ou contactar os serviços da Orvik.";

static bool Accepted(const TMethodAnswer &answer, TAsk &ask)
{
    // Tells of a refusal only, since CallSupportMethod has already told the user of any other
    // failure.
    if (answer.Refused())
        ask.Tell(NotAccepted);
    return answer.Ok();
}

static bool WithinLimit(const QString &archive, TSupportService &service, const TSupportStatus &status)
{
    constexpr int UsualMegabytes = 40;
    status("A verificar limite de transferência...", {});
    const TMethodAnswer answer = service.AskLimit();
    status({}, {});
    if (!Accepted(answer, service.Ask()))
        return false;
    bool number = false;
    const int limit = answer.records["SUP_ANNEXES_MAXSIZE"].toInt(&number);
    // A limit that is missing or no number does not stop the request; 40 Mb applies instead.
    const QString refusal = RefuseAttachmentSize(QFileInfo(archive).size(), number ? limit : UsualMegabytes);
    if (!refusal.isEmpty())
        service.Ask().Tell(refusal);
    return refusal.isEmpty();
}

static std::optional<TSupportRequest> Register(const TRequestDraft &draft, TSupportService &service,
                                               const TSupportStatus &status)
{
    status("A preparar o pedido...", 0);
    service.Connection().GenKeys();
    status("A enviar o pedido...", {});
    const TMethodAnswer answer = service.SendRequest(draft.operation, draft.subject, draft.description);
    status({}, {});
    if (!Accepted(answer, service.Ask()))
        return {};
    const std::optional<int> number = ReadRequestNumber(answer.records["SUP_REQUEST_ID"]);
    // Without a number the attachments cannot be sent nor the request stored. The exception leaves
    // m_accepted empty, as does the one that ReadSupportDate raises for a bad date.
    if (!number)
        throw EUnreadable("O servidor enviou um número de pedido inválido.");
    return TSupportRequest{.number = *number,
                           .operation = draft.operation,
                           .registered = ReadSupportDate(answer.records["SUP_REGIST_DATE"]),
                           .subject = draft.subject,
                           .description = draft.description};
}

std::optional<int> TRequestSender::SendNewRequest(const TRequestDraft &draft, TSupportService &service,
                                                  const TSupportStatus &status)
{
    // The attachments are left out of the comparison, so the user can remove or replace a file and
    // still complete the same request. Any other change makes it a new request with a number of
    // its own.
    if (m_accepted
        && (m_accepted->operation != draft.operation || m_accepted->subject != draft.subject
            || m_accepted->description != draft.description))
        m_accepted.reset();
    const bool attached = !draft.attachments.isEmpty();
    const QString archive = GetSessionTempDir() + "/RequestAnnexes_" + QCoreApplication::applicationName() + ".zip";
    // Packing and the limit come before Register, so that attachments which cannot go do not leave
    // a text without them at support. The limit is asked only once the archive exists, because its
    // packed size is what counts.
    if (attached && !(Pack(draft.attachments, archive, service.Ask(), status) && WithinLimit(archive, service, status)))
        return {};

    // Skipped when an earlier call got the text through, which keeps support from receiving it
    // twice.
    if (!m_accepted)
        m_accepted = Register(draft, service, status);
    if (!m_accepted)
        return {};
    if (attached) {
        status("A enviar os anexos...", {});
        const TMethodAnswer answer = service.SendAttachments(m_accepted->number, archive);
        status({}, {});
        if (!answer.Ok()) {
            // m_accepted stays filled on this way out: HalfSentNote takes the number from it, and
            // the next call sends only the archive.
            service.Ask().Tell((answer.Refused() ? NotAccepted + QString("\r\r") : QString()) + HalfSentNote());
            return {};
        }
    }
    // Two attachments give three lines: the computer's name, then one path each.
    m_accepted->annexes = attached ? service.Identity().ComputerLine() + draft.attachments.join("\r\n") + "\r\n" : "";
    StoreSupportRequest(*m_accepted);
    // Emptied only after storing, so an exception from StoreSupportRequest does not lose the
    // number.
    return std::exchange(m_accepted, std::nullopt)->number;
}

QString TRequestSender::HalfSentNote() const
{
    if (!m_accepted)
        return {};
    return QString(
               "O texto chegou ao suporte, como pedido %1, mas os anexos não. Use \"Enviar\" de novo para enviar só "
               "os anexos. Se alterar o assunto ou o texto, segue um segundo pedido.")
        .arg(m_accepted->number);
}
