#include "certification/seriesregistrar.h"

#include "certification/atconnection.h"
#include "certification/keys.h"
#include "platform/system/settings.h"

#include <QRegularExpression>
#include <QXmlStreamWriter>

static bool IsValidationCode(const QString &code)
{
    static const QRegularExpression form("^[A-Z0-9]{8,20}$");
    return form.match(code).hasMatch();
}

TRegistrationAnswer TManualRegistrar::Register(const TSeriesToRegister &)
{
    if (!IsValidationCode(m_code))
        return {.message = "O código de validação da AT tem pelo menos 8 letras e algarismos."};
    return {.validationCode = m_code};
}

TOnlineRegistrar::TOnlineRegistrar()
    : m_url(WorkstationSetting("AT/Series", "https://servicos.portaldasfinancas.gov.pt:422/SeriesWSService"))
{
}

// It refuses a series that it has, also where its first answer was lost. Whether that series is this one, only the user
// knows: another database may have registered it for documents of its own.
static const char *const IfRegistered =
    "\r\rSe a série já está registada na AT, copiar o seu código de validação do Portal das Finanças: em \"Séries de "
    "faturação\", \"Registar AT\", com \"Registar pela internet\" desmarcado.";

static QByteArray RequestOf(const TSeriesToRegister &series)
{
    QByteArray request;
    QXmlStreamWriter xml(&request);
    xml.writeNamespace("http://at.gov.pt/", "ns");
    xml.writeStartElement("http://at.gov.pt/", "registarSerie");
    xml.writeTextElement("serie", series.series);
    xml.writeTextElement("tipoSerie", series.recovery ? "R" : "N");
    xml.writeTextElement("classeDoc", series.docClass.classCode);
    xml.writeTextElement("tipoDoc", series.docClass.typeCode);
    xml.writeTextElement("numInicialSeq", QString::number(series.firstNumber));
    xml.writeTextElement("dataInicioPrevUtiliz", series.startDate.toString(Qt::ISODate));
    xml.writeTextElement("numCertSWFatur", GetSoftwareCertNumber());
    // Issued by an invoicing program.
    xml.writeTextElement("meioProcessamento", "PI");
    xml.writeEndElement();
    return request;
}

TRegistrationAnswer TOnlineRegistrar::Register(const TSeriesToRegister &series)
{
    const TATCredentials credentials = ObterCredenciaisAT();
    if (!credentials.problem.isEmpty())
        return {.message = credentials.problem};
    TRegistrationAnswer answer;
    try {
        const QByteArray answered = TATConnection(m_url, credentials).Call(RequestOf(series));
        answer = {.validationCode = ATAnswerTexts(answered, "codValidacaoSerie").value(0),
                  .message = ATAnswerTexts(answered, "msgResultOper").value(0)};
    } catch (const ETransferError &error) {
        return {.message = error.Text()};
    }
    if (!answer.validationCode.isEmpty() && !IsValidationCode(answer.validationCode))
        answer.validationCode.clear();
    if (answer.validationCode.isEmpty())
        answer.message =
            (answer.message.isEmpty() ? "A AT não deu um código de validação." : answer.message) + IfRegistered;
    return answer;
}
