/*
 * Speaks with the communication server: compressed JSON over HTTP, within a session that GenKeys
 * opens and DelKeys closes. A call opens the session if needed, builds its text with the client's
 * key, posts it, and reads the answer with the server's key. PostRequest sees to it that the
 * server was found online, and Exchange puts the time limit and the watcher on each transfer. The
 * session number and both keys are set and dropped together, so a number other than NoSession
 * means that the keys are there.
 */
#include "support/protocol/zorcom.h"

#include "platform/system/installation.h"
#include "platform/system/shell.h"
#include "platform/text/text1252.h"
#include "support/protocol/zorcomaux.h"

#include <QElapsedTimer>
#include <QJsonDocument>

static constexpr qint64 LargestAnswer = 64 << 20;
static constexpr int PassPhraseLength = 30;
static const char *const Packed = "application/gzip";
static const char *const InMaintenance = "Servidor de Comunicações em manutenção por favor tente mais tarde.";

[[noreturn]] static void Fail(const QString &text)
{
    throw ETransferError(ETransferError::Other, text.isEmpty() ? "O servidor recusou a comunicação." : text);
}

static QByteArray JsonText(const QJsonObject &message)
{
    return QJsonDocument(message).toJson(QJsonDocument::Compact);
}

// Times under one second count as a full second, which keeps the first readings from leaping.
// 25600 bytes in 2000 ms give "12,50 Kb/s".
static QString RateText(qint64 bytes, qint64 milliseconds)
{
    const double rate = double(bytes) / 1024 / std::max(1.0, double(milliseconds) / 1000);
    return QString::number(rate, 'f', 2).replace('.', ',') + " Kb/s";
}

Tzorcom::Tzorcom(const QUrl &serverUrl, TWatcher watcher, int timeoutSeconds)
    : m_serverUrl(serverUrl), m_watcher(std::move(watcher)), m_timeoutSeconds(timeoutSeconds)
{
}

Tzorcom::~Tzorcom()
{
    // Nobody waits for a courtesy.
    m_timeoutSeconds = 2;
    // The watcher may refer to a window that is already gone, so it must not be called from here
    // on.
    m_watcher = {};
    try {
        // Does nothing when no session is open. A transfer error is caught and logged because an
        // exception that leaves a destructor ends the program.
        DelKeys();
    } catch (const ETransferError &error) {
        qInfo("The session with the maker's server stays open: %s", error.what());
    }
}

// Sends one request under two limits: the transport's time-out, and a total that grows with the
// bytes moved. With 30 seconds and a body of 200000 bytes, the total is 30 + 200000 / 2000 = 130
// seconds before anything has arrived, and each further 2000 bytes add one.
THttpAnswer Tzorcom::Exchange(THttpRequest request)
{
    // A server that lets its answer drip would never meet the time-out for silence.
    constexpr int SlowestBytesPerSecond = 2000;
    request.timeoutSeconds = m_timeoutSeconds;
    QElapsedTimer clock;
    clock.start();
    bool overdue = false;
    const auto watch = [&](qint64 done, qint64 total) {
        overdue = clock.elapsed() / 1000 > m_timeoutSeconds + (request.body.size() + done) / SlowestBytesPerSecond;
        const int percent = total > 0 ? qRound(100.0 * double(done) / double(total)) : 0;
        return !overdue && (!m_watcher || m_watcher(percent, done > 0 ? RateText(done, clock.elapsed()) : QString()));
    };
    try {
        return SendHttp(request, watch);
    } catch (const ETransferError &) {
        // Both the limit and the user end a transfer by the same false answer; this flag tells
        // them apart, so that a late server is not reported as a cancellation.
        if (overdue)
            throw ETransferError(ETransferError::TimedOut, "O servidor não respondeu a tempo.");
        throw;
    }
}

// Asks for a small status file at the root of the server's host. The body must be exactly
// "ONLINE"; another text with status 200 means maintenance, while another status or a failed
// transfer leaves the state Offline.
bool Tzorcom::CheckServerOnline()
{
    m_state = State::Offline;
    m_obstacle.clear();
    if (!m_serverUrl.isValid() || (NeedsNetwork(m_serverUrl) && !IsOnline()))
        return false;
    try {
        const THttpAnswer answer =
            Exchange({.url = GetUrlBase(m_serverUrl).resolved(QUrl("/cgiserver.txt")), .largestAnswer = 1 << 20});
        if (answer.status == 200)
            m_state = answer.body == "ONLINE" ? State::Online : State::Maintenance;
        if (m_state == State::Maintenance)
            m_obstacle = InMaintenance;
    } catch (const ETransferError &error) {
        // Passed on, so that the user's wish to stop does not look like a server that is offline.
        if (error.GetKind() == ETransferError::Cancelled)
            throw;
        if (error.GetKind() == ETransferError::Certificate)
            m_obstacle = error.Text().section('\r', 0, 0);
    }
    return m_state == State::Online;
}

QByteArray Tzorcom::PostRequest(const QByteArray &body)
{
    // Once the server was found online it is not asked again before each request. Otherwise the
    // check runs first, and its obstacle, if there is one, becomes the error's text.
    if (m_state != State::Online && !CheckServerOnline()) {
        throw ETransferError(ETransferError::NoConnection,
                             m_obstacle.isEmpty()
                                 ? "Sem ligação ao Servidor de Comunicações. Verificar ligação á Internet."
                                 : m_obstacle);
    }
    const THttpAnswer answer =
        Exchange({.url = m_serverUrl,
                  .method = "POST",
                  .headers = {{"Content-Type", Packed}, {"Content-Encoding", "gzip"}, {"Accept-Encoding", "gzip"}},
                  .body = ZCompressStream(body),
                  .largestAnswer = LargestAnswer});
    if (!answer.Ok())
        Fail(QString("O servidor respondeu com o erro %1.").arg(answer.status));
    // What the server also declares as its encoding, the transport has unpacked already.
    const bool unpacked =
        !answer.Header("Content-Encoding").isEmpty() && (answer.body.startsWith('{') || IsMultipart(answer.body));
    // Unpacks when the type says gzip and the body is not yet readable. The transport's work is
    // recognised by a Content-Encoding header together with a body that starts with "{" or is
    // multipart. The unpacked text has the same limit of 64 MiB as the transfer, since a small
    // archive can expand to a huge one.
    return answer.Header("Content-Type").startsWith(Packed) && !unpacked ? ZDecompressStream(answer.body, LargestAnswer)
                                                                         : answer.body;
}

// Exchanges pass phrases: ours goes out, the server's comes back in FP_SERVER, and the session
// number arrives enciphered under the latter. With a session already open it returns at once, so
// each call may begin with it.
void Tzorcom::GenKeys()
{
    if (m_sessionId != NoSession)
        return;
    const QByteArray clientKey = RandomPassPhrase(PassPhraseLength);
    const QJsonObject answer = ParseAnswer(
        PostRequest(JsonText({{"METHOD", QJsonObject{{"METHOD", EncryptValue({}, "GENKEYS")}}},
                              {"P_CLIENTE", QJsonObject{{"P_CLIENTE", EncryptValue({}, FromAnsi(clientKey))}}}})));
    if (const TMethodResult result = DecodeMethodResult(answer); !result.Ok())
        Fail(result.msg);

    // Without a pass phrase nothing would be enciphered.
    const QByteArray serverKey = Base64DecodeString(answer["GENKEYS"]["FP_SERVER"].toString().toLatin1());
    bool number = false;
    const int sessionId = DecryptValue(serverKey, answer["GENKEYS"]["ID_SESSAO"]).toInt(&number);
    // Tested before the members are set, so a failed attempt leaves no session and the next call
    // starts afresh. NoSession is refused as a number because it would mark the new session as
    // closed.
    if (serverKey.isEmpty() || !number || sessionId == NoSession)
        Fail("O servidor não abriu uma sessão segura.");
    m_sessionId = sessionId;
    m_clientKey = clientKey;
    m_serverKey = serverKey;
}

void Tzorcom::DelKeys()
{
    if (m_sessionId == NoSession)
        return;
    // The session is forgotten before the server is told. Even if the request fails, the next call
    // opens a new session instead of using a half-closed one.
    const QString sessionId = QString::number(std::exchange(m_sessionId, NoSession));
    m_clientKey.clear();
    m_serverKey.clear();
    const TMethodResult result = DecodeMethodResult(
        ParseAnswer(PostRequest(JsonText({{"METHOD", QJsonObject{{"METHOD", EncryptValue({}, "DELKEYS")}}},
                                          {"ID_SESSAO", QJsonObject{{"ID_SESSAO", EncryptValue({}, sessionId)}}}}))));
    if (!result.Ok())
        Fail(result.msg);
}

QByteArray Tzorcom::CallText(const ToData &data, const QString &method, const QString &function)
{
    // Must come first, because the key and the session number used below are set by it.
    GenKeys();
    return JsonText(
        {{"Records", BuildJson(data, m_clientKey)}, {"METHOD", BuildMethodCall(m_sessionId, method, function)}});
}

// A multipart answer carries its JSON as Base64 in the part "json", next to the file in
// "ficheiro". A refusal is not raised here: callers of CallMethod have to look at Ok and Refused
// themselves.
TMethodAnswer Tzorcom::ReadAnswer(const QByteArray &text) const
{
    const QByteArray json = IsMultipart(text) ? Base64DecodeString(GetMultipartText(text, "json")) : text;
    TMethodAnswer answer = DecodeJson(ParseAnswer(json), m_serverKey);
    answer.file = GetMultipartFile(text, "ficheiro");
    return answer;
}

TMethodAnswer Tzorcom::CallMethod(const ToData &data, const QString &method, const QString &function)
{
    return ReadAnswer(PostRequest(CallText(data, method, function)));
}

TMethodAnswer Tzorcom::CallMethodSendFile(const ToData &data, const QString &fileName, const QString &method,
                                          const QString &function)
{
    return ReadAnswer(PostRequest(BuildMultipartRequest(CallText(data, method, function), fileName)));
}

std::unique_ptr<TCClientDataSet> Tzorcom::SelectDataSet(const QString &table, const QString &fields,
                                                        const QString &where, const QString &order)
{
    // The query is enciphered with the client's key before anything is posted, so the session has
    // to exist by now.
    GenKeys();
    const QJsonObject select{{"TABLE", EncryptValue(m_clientKey, table)},
                             {"FIELDS", EncryptValue(m_clientKey, fields)},
                             {"WHERE", EncryptValue(m_clientKey, where)},
                             {"ORDER", EncryptValue(m_clientKey, order)}};
    const QJsonObject answer = ParseAnswer(
        PostRequest(JsonText({{"SELECT", select}, {"METHOD", BuildMethodCall(m_sessionId, "DATASET", "SELECT")}})));
    const TMethodResult result = DecodeMethodResult(answer);
    // Unlike CallMethod, a refusal raises here, since a data set has no place for the server's
    // message. An answer that is neither OK nor ERROR gives null, which the caller must expect.
    if (result.Refused())
        Fail(result.msg);
    return result.Ok() ? GetDataSet(answer, m_serverKey) : nullptr;
}
