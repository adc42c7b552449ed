/*
 * Carries one request to the tax authority and turns whatever comes back into a TATResult.
 * comunicar_doc_at makes the call and passes the answer to ReadAnswer, for guides by way of
 * ReadTransportAnswer, while a fault from the service goes to TurnedDown. An answer that makes no
 * sense and a failed transfer both end in FailedCall, whose outcome is unknown unless the caller
 * says otherwise. valid_cert and Unreachable are the checks to make before a run; they answer with
 * a text for the user, which is empty when there is no problem.
 */
#include "atcomm/authority/atsender.h"

#include "atcomm/authority/guiderequest.h"
#include "frame/values/period.h"
#include "platform/system/installation.h"
#include "platform/system/settings.h"

#include <QRegularExpression>
#include <QSslCertificate>

TATResult FailedCall(const QString &reason, TATOutcome outcome)
{
    // The code is not set, so it keeps its default of CallFailed.
    return {.outcome = outcome, .message = "Erro de acesso à dll de envio. Tentar novamente. " + reason};
}

static TATResult NotUnderstood()
{
    return FailedCall("O serviço da AT deu uma resposta que não se entende.");
}

// Of several statuses, the one that asks most of the user decides: an alert beside a success is no error.
static bool DecidesOver(TATOutcome one, TATOutcome other)
{
    // Registered weighs least, OnlyNoted more, and everything else most. Equal weights decide
    // nothing, so the first of them stays.
    const auto weight = [](TATOutcome outcome) {
        return outcome == TATOutcome::Registered ? 0 : outcome == TATOutcome::OnlyNoted ? 1 : 2;
    };
    return weight(one) > weight(other);
}

// Of a document that was registered. All other texts say that it went well.
static bool IsWarning(const QString &message)
{
    return !message.isEmpty() && !message.contains("sucesso");
}

// Codes and messages are paired by their position; a code without a message gets an empty one.
static TATResult ReadAnswer(TATOperation operation, const QByteArray &answer, const char *codeName,
                            const char *messageName)
{
    const QStringList codes = ATAnswerTexts(answer, codeName);
    const QStringList messages = ATAnswerTexts(answer, messageName);
    TATResult result;
    bool hasWarning = false;
    for (qsizetype i = 0; i < codes.size(); ++i) {
        bool isNumber = false;
        const int code = codes[i].toInt(&isNumber);
        // One code that is no number makes the whole answer unusable, even beside others that
        // could be read.
        if (!isNumber)
            return NotUnderstood();
        const TATOutcome outcome = OutcomeOf(operation, code, messages.value(i));
        hasWarning |= outcome == TATOutcome::Registered && IsWarning(messages.value(i));
        // The first status is taken as it is, later ones only if they weigh more: Registered
        // followed by OnlyNoted ends as OnlyNoted, and the reverse order does too. The result is
        // replaced as a whole, so message and warning are filled in after the loop.
        if (i == 0 || DecidesOver(outcome, result.outcome))
            result = {.code = code, .outcome = outcome};
    }
    result.message = messages.join(' ');
    // The warning is dropped when a status graver than OnlyNoted decides, as the document then
    // does not count as registered.
    result.hasWarning = hasWarning && !DecidesOver(result.outcome, TATOutcome::OnlyNoted);
    return codes.isEmpty() ? NotUnderstood() : result;
}

static TATResult ReadTransportAnswer(const QByteArray &answer, const QByteArray &request)
{
    // Up to 200 printable characters without spaces, the length that the request for a guide
    // allows for this code. An empty code passes here and is judged by lacksCode.
    static const QRegularExpression possibleCode("^[!-~]{0,200}$");
    TATResult result = ReadAnswer(TATOperation::SendTransport, answer, "ReturnCode", "ReturnMessage");
    const QString code = ATAnswerTexts(answer, "ATDocCodeID").value(0);
    const QString number = ATAnswerTexts(answer, "DocumentNumber").value(0);
    // An answer that names a document must name the one in the request, or the code of one guide
    // could be stored with another. An answer without a number is accepted.
    const bool ofAnother = !number.isEmpty() && !ATAnswerTexts(request, "DocumentNumber").contains(number);
    // Only a guide that has its code can do without one.
    const bool lacksCode =
        result.outcome == TATOutcome::Registered && code.isEmpty() && ATAnswerTexts(request, "ATDocCodeID").isEmpty();
    if (ofAnother || lacksCode || !possibleCode.match(code).hasMatch())
        return NotUnderstood();
    result.transportCode = code;
    return result;
}

// Both files must be there, be readable and be valid today. The first problem found is the one
// reported.
QString valid_cert()
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    for (const char *name : {ATKeyFile::Authority, ATKeyFile::Client}) {
        const QString path = KeyFolder() + '/' + name;
        if (!QFile::exists(path))
            return NoATCertificate + path + "\r\rSem ele, os documentos são comunicados em ficheiro (via e-fatura).";
        // Only the first certificate in the file counts; if there is none, the null one leads to
        // the message below.
        const QSslCertificate certificate = QSslCertificate::fromPath(path).value(0);
        if (certificate.isNull())
            return "O certificado da AT não é válido:\r" + path;
        // A certificate that is not valid yet points to a wrong clock on this computer, so the
        // message speaks of the date.
        if (now < certificate.effectiveDate())
            return "Data do computador inválida ou aplicação desatualizada.\r\rImpossível continuar.";
        if (now > certificate.expiryDate())
            return "Aplicação desatualizada.\r\rImpossível continuar.\r\rEste certificado de acesso à AT caducou em "
                   + DateText(certificate.expiryDate().date()) + ":\r" + path;
    }
    return {};
}

static QUrl ServiceAddress(TSendLog log)
{
    const QString host = "https://servicos.portaldasfinancas.gov.pt";
    return QUrl(log == TSendLog::Transports
                    ? WorkstationSetting("AT/Transportes", host + ":401/sgdtws/documentosTransporte")
                    : WorkstationSetting("AT/Faturas", host + ":423/fatcorews/ws/"));
}

TATSender::TATSender(TSendLog log, const TATCredentials &credentials)
    : m_log(log), m_connection(ServiceAddress(log), credentials, log == TSendLog::Transports ? TransportSpace : "")
{
}

// Only transfer errors become a text; other exceptions pass through to the caller.
QString TATSender::Unreachable() const
{
    try {
        m_connection.Reach();
        return {};
    } catch (const ETransferError &error) {
        // No connection and a timeout look the same to the user. Other kinds keep their own text,
        // which says more.
        const bool offline =
            error.GetKind() == ETransferError::NoConnection || error.GetKind() == ETransferError::TimedOut;
        return (offline ? "Erro de ligação à internet." : error.Text()) + "\r\rImpossível continuar.";
    }
}

static TATResult TurnedDown(TATOperation operation, const TATFault &fault)
{
    const TATOutcome outcome = OutcomeOf(operation, fault);
    // A fault that OutcomeOf cannot place is treated like a failed call, with the general advice
    // to try again.
    if (outcome == TATOutcome::Unknown)
        return FailedCall(fault.text);
    // An error of the login goes before the code of the fault. A code that is not a number, such
    // as "Client", becomes 0, and CallFailed is stored in its place.
    const int number = fault.loginError > 0 ? fault.loginError : fault.code.toInt();
    return {.code = number > 0 ? number : SendState::CallFailed, .outcome = outcome, .message = fault.text};
}

// A fault or a failed transfer comes back as a result, not as an exception, so a run can deal with
// it like an answer. Other exceptions leave this method.
TATResult TATSender::comunicar_doc_at(TATOperation operation, const QByteArray &request, const QString &logPath)
{
    try {
        const QByteArray answer = m_connection.Call(request, logPath);
        return operation == TATOperation::SendTransport ? ReadTransportAnswer(answer, request)
                                                        : ReadAnswer(operation, answer, "CodigoResposta", "Mensagem");
    } catch (const EATFault &fault) {
        return TurnedDown(operation, fault.Fault());
    } catch (const ETransferError &error) {
        // What follows its first line is for technicians, and in English.
        return FailedCall(error.Text().section('\r', 0, 0));
    }
}
