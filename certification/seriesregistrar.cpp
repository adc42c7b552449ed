/*
 * Gets a validation code for a series, either by checking one that the user typed or by calling
 * the tax authority's web service. Online, Register guards the call: it gives up at once after an
 * earlier stop, fetches the credentials and turns exceptions into messages. Ask sends the request
 * and judges the answer, and goes on to LookUp when the series was registered before. Two members
 * carry state between calls: m_held, what the last lookup found, and m_stopped, which once set
 * ends all further calls of this object.
 */
#include "certification/seriesregistrar.h"

#include "certification/atconnection.h"
#include "certification/calllog.h"
#include "certification/keys.h"
#include "platform/system/settings.h"

#include <QRegularExpression>
#include <QXmlStreamWriter>

// The whole text must be 8 to 20 capitals or digits: ABCD1234 passes, ABC-1234 does not. Codes
// from the service are put to the same test as typed ones.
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

static QByteArray Request(const char *operation, std::initializer_list<std::pair<const char *, QString>> values)
{
    static const char *const SeriesSpace = "http://at.gov.pt/";
    QByteArray request;
    QXmlStreamWriter xml(&request);
    // Declared before the element is opened, the prefix lands on the operation's own element. The
    // values are written without a namespace, in the order of the list, and the writer escapes
    // them.
    xml.writeNamespace(SeriesSpace, "ns");
    xml.writeStartElement(SeriesSpace, operation);
    for (const auto &[name, value] : values)
        xml.writeTextElement(name, value);
    xml.writeEndElement();
    return request;
}

// A series is known by its name and by the kind of its documents.
static QByteArray QueryFor(const TSeriesToRegister &series)
{
    return Request(
        "consultarSeries",
        {{"serie", series.series}, {"classeDoc", series.docClass.classCode}, {"tipoDoc", series.docClass.typeCode}});
}

static QString LogPath(const char *question, const TSeriesToRegister &series)
{
    // The path is empty when calls are not logged. The question at its end keeps the lookup of a
    // series apart from its registration.
    return LogsATCalls() ? CallLogPath(TATOperation::RegisterSeries,
                                       series.series + '_' + series.docClass.typeCode + '_' + question)
                         : QString();
}

static std::optional<THeldSeries> ReadHeldSeries(const QByteArray &answer)
{
    // Finished and cancelled ones are found too.
    const qsizetype active = ATAnswerTexts(answer, "estado").indexOf("A");
    const auto text = [&](const char *name) { return ATAnswerTexts(answer, name).value(active); };
    if (active < 0 || !IsValidationCode(text("codValidacaoSerie")))
        return {};
    return THeldSeries{.code = text("codValidacaoSerie"),
                       .firstNumber = text("numInicialSeq").toInt(),
                       .registered = QDate::fromString(text("dataRegisto"), Qt::ISODate),
                       .program = text("numCertSWFatur")};
}

static QByteArray RequestOf(const TSeriesToRegister &series)
{
    const QString invoicingProgram = "PI";
    return Request("registarSerie", {{"serie", series.series},
                                     {"tipoSerie", series.recovery ? "R" : "N"},
                                     {"classeDoc", series.docClass.classCode},
                                     {"tipoDoc", series.docClass.typeCode},
                                     {"numInicialSeq", QString::number(series.firstNumber)},
                                     {"dataInicioPrevUtiliz", series.startDate.toString(Qt::ISODate)},
                                     {"numCertSWFatur", GetSoftwareCertNumber()},
                                     {"meioProcessamento", invoicingProgram}});
}

// How it went, in its own words.
struct TSeriesAnswer
{
    explicit TSeriesAnswer(const QByteArray &answer)
        : number(ATAnswerTexts(answer, "codResultOper").value(0).toInt())
        , message(ATAnswerTexts(answer, "msgResultOper").value(0))
        , outcome(OutcomeOf(TATOperation::RegisterSeries, number, message))
    {
    }

    // The order matters: members are initialised as they are declared, and the outcome is worked
    // out from the number and the message.
    int number;
    QString message;
    TATOutcome outcome;
};

QString TOnlineRegistrar::Stopped(const TSeriesAnswer &answer)
{
    // The advice is stored as well as returned, so the next Register answers with it and makes no
    // call.
    if (StopsEveryCall(answer.outcome))
        m_stopped = AccessAdvice(TATOperation::RegisterSeries, answer.outcome, answer.message);
    return m_stopped;
}

QString TOnlineRegistrar::LookUp(const TSeriesToRegister &series, TATConnection &service)
{
    // Also when nothing was found.
    constexpr int Searched = 2002;
    // Uses the connection that Ask opened. Whatever was found replaces m_held, even when that is
    // nothing, and an active series with a valid code needs no further text.
    const QByteArray found = service.Call(QueryFor(series), LogPath("consulta", series));
    m_held = ReadHeldSeries(found);
    if (m_held)
        return {};
    const TSeriesAnswer answer(found);
    // The search itself worked but showed no active series with a valid code, so trying again
    // would not help. Any other number leaves it open what the authority has, hence the advice to
    // keep the same series.
    if (answer.number == Searched)
        return "Já não está ativa na AT: criar uma série com outro código.";
    const QString stopped = Stopped(answer);
    return "A AT não disse agora que código lhe deu: tentar de novo mais tarde, com a mesma série.\r\r"
           + (stopped.isEmpty() ? answer.message : stopped);
}

TRegistrationAnswer TOnlineRegistrar::Ask(const TSeriesToRegister &series, const TATCredentials &credentials)
{
    TATConnection service(m_url, credentials);
    const QByteArray answer = service.Call(RequestOf(series), LogPath("registo", series));
    const QString code = ATAnswerTexts(answer, "codValidacaoSerie").value(0);
    // A valid code settles it, whatever result number comes with it. The reply is read only when
    // there is none.
    if (IsValidationCode(code))
        return {.validationCode = code};
    const TSeriesAnswer reply(answer);
    // Comes before the other cases: with the access refused, a lookup would be one more failed
    // try.
    if (const QString stopped = Stopped(reply); !stopped.isEmpty())
        return {.message = stopped};
    // LookUp returns nothing when it found the series, and trimming then removes the line breaks
    // left at the end.
    if (reply.outcome == TATOutcome::RegisteredBefore)
        return {.message = (reply.message + "\r\r" + LookUp(series, service)).trimmed()};
    // The authority's own fault, not the series'.
    constexpr int TechnicalError = 5000;
    if (reply.number == TechnicalError)
        return {.message = reply.message + "\r\rTentar de novo mais tarde."};
    return {.message = reply.message.isEmpty() ? "A AT não deu um código de validação." : reply.message};
}

TRegistrationAnswer TOnlineRegistrar::Register(const TSeriesToRegister &series)
{
    // Cleared before any early return, so that a call that is refused at once does not leave the
    // series of an earlier one in Held().
    m_held.reset();
    if (!m_stopped.isEmpty())
        return {.message = m_stopped};
    // A problem with the credentials does not set m_stopped, as no call was made; the next series
    // looks for them again.
    const TATCredentials credentials = ObterCredenciaisAT();
    if (!credentials.problem.isEmpty())
        return {.message = credentials.problem};
    // Covers the lookup as well as the registration. A fault that concerns only this series is
    // returned and the next one may still ask, while a failed transfer always stops the object,
    // since each new try could take the whole waiting time.
    try {
        return Ask(series, credentials);
    } catch (const EATFault &fault) {
        const TATOutcome outcome = OutcomeOf(TATOperation::RegisterSeries, fault.Fault());
        if (!StopsEveryCall(outcome))
            return {.message = fault.Text()};
        m_stopped = AccessAdvice(TATOperation::RegisterSeries, outcome, fault.Fault().text);
    } catch (const ETransferError &error) {
        m_stopped = error.Text();
    }
    return {.message = m_stopped};
}
