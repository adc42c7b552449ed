/*
 * Makes one call of each operation of the support service and reads the values in its answers. The
 * public methods differ in function name, field list and values of their own. CallSupportMethod
 * adds the identity, sends the fields and tells the user when communication fails. The readers at
 * the end turn the text of single answer fields into dates, numbers, bytes and lists.
 */
#include "support/requests/supportservice.h"

#include "platform/text/text1252.h"
#include "support/productcode.h"
#include "support/protocol/zorcomaux.h"

static const char *const Service = "SERVICO_ONLINE";

static const QStringList AboutRequest{"SUP_REQUEST_ID", "SUP_APP_VER_PC", "SUP_APP_COD"};
static const QStringList AboutCustomer{"SUP_COD_CLIENTE", "SUP_N_SERIE", "SUP_APP_COD", "SUP_APP_VER_PC"};

static QHash<QString, QString> Numbered(int number)
{
    return {{"SUP_REQUEST_ID", QString::number(number)}};
}

// Only a reference to ask is kept, so it has to outlive the service.
TSupportService::TSupportService(const TSupportIdentity &identity, TAsk &ask, Tzorcom::TWatcher watcher)
    : m_identity(identity), m_ask(ask), m_connection(identity.server, std::move(watcher))
{
}

TMethodAnswer TSupportService::CallSupportMethod(const QString &function, const QStringList &fields,
                                                 QHash<QString, QString> values, const QString &fileName)
{
    // insert replaces equal keys, so the identity would win over a value passed in under one of
    // these four names.
    values.insert({{"SUP_COD_CLIENTE", m_identity.customerCode},
                   {"SUP_N_SERIE", m_identity.serialNumber},
                   {"SUP_APP_COD", ProductCode},
                   {"SUP_APP_VER_PC", m_identity.versionText + " (" + m_identity.computerName + ")"}});
    ToData data;
    // Only listed fields go out, in the order of the list: AskReply sends no SUP_N_SERIE although
    // values holds it. A listed field without a value goes as an empty text.
    for (const QString &field : fields)
        data.append({field, values[field]});
    const TMethodAnswer answer = fileName.isEmpty()
                                     ? m_connection.CallMethod(data, Service, function)
                                     : m_connection.CallMethodSendFile(data, fileName, Service, function);
    if (!answer.Ok() && !answer.Refused())
        m_ask.Tell("Erro de comunicação. Tentar novamente.", TAsk::Tone::Error);
    return answer;
}

TMethodAnswer TSupportService::AskLimit()
{
    return CallSupportMethod("PREPEDIDO", {"SUP_COD_CLIENTE", "SUP_APP_VER_PC", "SUP_APP_COD"});
}

TMethodAnswer TSupportService::SendRequest(int operation, const QString &subject, const QByteArray &description)
{
    // The description is a stream of bytes, and base64 carries it unchanged through a text field.
    return CallSupportMethod("PEDIDO",
                             {"SUP_N_SERIE", "SUP_COD_CLIENTE", "SUP_APP_COD", "SUP_APP_VER_PC", "SUP_OS_INFO",
                              "SUP_OPER_TYPE", "SUP_SUBJECT", "SUP_DESCR"},
                             {{"SUP_OS_INFO", SystemInformation()},
                              {"SUP_OPER_TYPE", QString::number(operation)},
                              {"SUP_SUBJECT", subject},
                              {"SUP_DESCR", QString::fromLatin1(description.toBase64())}});
}

TMethodAnswer TSupportService::SendAttachments(int number, const QString &archive)
{
    return CallSupportMethod("SNDPEDANX", AboutRequest, Numbered(number), archive);
}

TMethodAnswer TSupportService::AskReply(int number)
{
    return CallSupportMethod("RESPOSTA", AboutRequest, Numbered(number));
}

TMethodAnswer TSupportService::FetchAttachments(int number)
{
    return CallSupportMethod("GETPEDANX", AboutRequest, Numbered(number));
}

TMethodAnswer TSupportService::ListRequests()
{
    return CallSupportMethod("GETLSTPEDIDOS", AboutCustomer);
}

TMethodAnswer TSupportService::FetchRequest(int number)
{
    return CallSupportMethod("GETPEDIDO", {"SUP_REQUEST_ID", "SUP_COD_CLIENTE", "SUP_APP_VER_PC", "SUP_APP_COD"},
                             Numbered(number));
}

TMethodAnswer TSupportService::ListStates()
{
    return CallSupportMethod("GETLSTPEDSTATUS", AboutCustomer);
}

QDateTime ReadSupportDate(const QString &text)
{
    // A part that is missing or no number takes its usual value: "05032024" gives 5 March 2024 at
    // 00:00:00, and an empty text gives 1 January 1900.
    const auto part = [&text](int from, int length, int usual) {
        bool number = false;
        const int value = text.mid(from, length).toInt(&number);
        return number ? value : usual;
    };
    const QDate day(part(4, 4, 1900), part(2, 2, 1), part(0, 2, 1));
    const QTime time(part(8, 2, 0), part(10, 2, 0), part(12, 2, 0));
    // Numbers that make no date are not replaced: "31022024" is refused. A minus sign in the
    // year's place could give a year before 1, which QDate accepts, hence the extra test.
    if (!day.isValid() || day.year() < 1 || !time.isValid())
        throw EUnreadable("O servidor enviou uma data inválida.");
    return {day, time};
}

std::optional<int> ReadRequestNumber(const QString &text)
{
    // toInt answers 0 for text and for overflow, so the one comparison covers those as well as 0
    // and negative numbers.
    const int number = text.toInt();
    return number > 0 ? std::optional(number) : std::nullopt;
}

QByteArray ReadSupportDocument(const QString &text)
{
    return Base64DecodeString(text.toLatin1());
}

QStringList ReadSupportList(const QString &text)
{
    constexpr int MostLines = 10'000;
    // Pairs are replaced before single returns. The other way round, each "\r\n" would become two
    // breaks and count twice towards the limit.
    const QString list = FromAnsi(Base64DecodeString(text.toLatin1())).replace("\r\n", "\n").replace('\r', '\n');
    if (list.count('\n') > MostLines)
        throw EUnreadable("A resposta do servidor é demasiado grande.");
    QStringList lines;
    for (const QString &line : list.split('\n')) {
        if (!line.trimmed().isEmpty())
            lines << line.trimmed();
    }
    // Done after trimming, so lines that differ only in outer spaces become one; the first keeps
    // its place.
    lines.removeDuplicates();
    return lines;
}
