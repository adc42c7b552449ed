#include "atcomm/authority/atsender.h"

#include "atcomm/authority/calllog.h"
#include "atcomm/authority/guiderequest.h"
#include "frame/values/period.h"
#include "platform/system/installation.h"
#include "platform/system/settings.h"

#include <QRegularExpression>
#include <QSslCertificate>

using Outlook = TATResult::Outlook;

static constexpr int ServiceError = -99;
static constexpr int RepeatedLogin = 12;

// The numbers by which its services refuse a user, a password, or the way in which they came.
static bool RefusesLogin(int code)
{
    return (code >= 1 && code <= 18) || code == 99;
}

TATResult FailedCall(const QString &reason, Outlook outlook)
{
    return {.message = "Erro de acesso à dll de envio. Tentar novamente. " + reason, .outlook = outlook};
}

static TATResult NotUnderstood()
{
    return FailedCall("O serviço da AT deu uma resposta que não se entende.", Outlook::Unanswered);
}

static TATResult Answered(int code, const QString &message)
{
    // It says nothing about the document, and stored as it is would close a guide for good.
    if (code == ServiceError)
        return FailedCall(message, Outlook::Unanswered);
    return {.code = code, .message = message, .outlook = RefusesLogin(code) ? Outlook::LoginRefused : Outlook::Open};
}

static TATResult ReadAnswer(const QByteArray &answer, const char *codeName, const char *messageName)
{
    const QStringList codes = ATAnswerTexts(answer, codeName);
    if (codes.isEmpty())
        return NotUnderstood();
    // Of several, the first that is not a success decides.
    int code = SendState::Registered;
    for (qsizetype i = 0; i < codes.size() && code == SendState::Registered; ++i) {
        bool isNumber = false;
        code = codes[i].toInt(&isNumber);
        if (!isNumber)
            return NotUnderstood();
    }
    return Answered(code, ATAnswerTexts(answer, messageName).join(' '));
}

static TATResult ReadTransportAnswer(const QByteArray &answer, const QByteArray &request)
{
    static const QRegularExpression possibleCode("^[!-~]{0,200}$");
    TATResult result = ReadAnswer(answer, "ReturnCode", "ReturnMessage");
    const QString code = ATAnswerTexts(answer, "ATDocCodeID").value(0);
    const QString number = ATAnswerTexts(answer, "DocumentNumber").value(0);
    const bool ofAnother = !number.isEmpty() && !ATAnswerTexts(request, "DocumentNumber").contains(number);
    // Only a guide that has its code can do without one.
    const bool lacksCode =
        result.code == SendState::Registered && code.isEmpty() && ATAnswerTexts(request, "ATDocCodeID").isEmpty();
    if (ofAnother || lacksCode || !possibleCode.match(code).hasMatch())
        return NotUnderstood();
    result.transportCode = code;
    return result;
}

QString valid_cert()
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    for (const char *name : {ATKeyFile::Authority, ATKeyFile::Client}) {
        const QString path = KeyFolder() + '/' + name;
        if (!QFile::exists(path))
            return NoATCertificate + path + "\r\rSem ele, os documentos são comunicados em ficheiro (via e-fatura).";
        const QSslCertificate certificate = QSslCertificate::fromPath(path).value(0);
        if (certificate.isNull())
            return "O certificado da AT não é válido:\r" + path;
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

QString TATSender::Unreachable() const
{
    try {
        m_connection.Reach();
        return {};
    } catch (const ETransferError &error) {
        const bool offline =
            error.GetKind() == ETransferError::NoConnection || error.GetKind() == ETransferError::TimedOut;
        return (offline ? "Erro de ligação à internet." : error.Text()) + "\r\rImpossível continuar.";
    }
}

TATResult TATSender::comunicar_doc_at(const QByteArray &request, const QString &logPath)
{
    // After a dropped connection the request is repeated with its login, which is good for one call only.
    TATResult result = Call(request, logPath);
    if (result.code == RepeatedLogin)
        result = Call(request, logPath);
    return result.code == RepeatedLogin ? FailedCall("A ligação foi interrompida.", Outlook::Unanswered) : result;
}

TATResult TATSender::Call(const QByteArray &request, const QString &logPath)
{
    WriteCallLog(logPath, "_pedido.xml", request);
    try {
        const QByteArray answer = m_connection.Call(request);
        WriteCallLog(logPath, "_resposta.xml", answer);
        return m_log == TSendLog::Transports ? ReadTransportAnswer(answer, request)
                                             : ReadAnswer(answer, "CodigoResposta", "Mensagem");
    } catch (const EATFault &fault) {
        WriteCallLog(logPath, "_erro.txt", fault.Text().simplified().toUtf8());
        // Whatever its number, a fault registers nothing and is not the last word.
        return fault.Code() > 0 ? Answered(fault.Code(), fault.Reason()) : FailedCall(fault.Text(), Outlook::Open);
    } catch (const ETransferError &error) {
        WriteCallLog(logPath, "_erro.txt", error.Text().simplified().toUtf8());
        // What follows its first line is for technicians, and in English.
        return FailedCall(error.Text().section('\r', 0, 0), Outlook::Unanswered);
    }
}
