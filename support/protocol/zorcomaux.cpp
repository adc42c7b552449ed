/*
 * Turns texts and files into the forms in which they cross the network, and back: base64, zlib
 * streams and multipart bodies. It also puts server addresses into shape. BuildMultipartRequest
 * begins a body with its own boundary line, and PartBehind takes the boundary back from that first
 * line, so the readers need no header. Bad input ends in two ways: the zlib reader raises
 * EUnreadable, while the other readers answer something shortened or empty.
 */
#include "support/protocol/zorcomaux.h"

#include "platform/text/text1252.h"

#include <QDateTime>
#include <QFileInfo>
#include <QHostAddress>
#include <QMimeDatabase>
#include <QScopeGuard>

#define ZLIB_CONST
#include <zlib.h>

static bool IsBase64(char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '+' || c == '/'
           || c == '=';
}

QByteArray Base64DecodeString(const QByteArray &text)
{
    QByteArray valid = text;
    valid.removeIf([](char c) { return !IsBase64(c); });
    // Ten characters of the alphabet without padding keep eight, which decode to six bytes.
    valid.chop(valid.size() % 4);
    return QByteArray::fromBase64(valid);
}

QByteArray ZCompressStream(const QByteArray &data)
{
    // The worst case for this length, so the buffer always suffices. compress2 then sets size to
    // the length used, and truncate cuts off the uninitialised rest.
    uLongf size = compressBound(uLong(data.size()));
    QByteArray stream(qsizetype(size), Qt::Uninitialized);
    if (compress2(reinterpret_cast<Bytef *>(stream.data()), &size, reinterpret_cast<const Bytef *>(data.constData()),
                  uLong(data.size()), Z_BEST_COMPRESSION)
        != Z_OK)
        throw std::bad_alloc();
    stream.truncate(qsizetype(size));
    return stream;
}

QByteArray ZDecompressStream(const QByteArray &stream, qint64 largest)
{
    // inflate reports an error when it gets no input, so without this an empty stream would count
    // as damaged.
    if (stream.isEmpty())
        return {};
    z_stream state{.next_in = reinterpret_cast<const Bytef *>(stream.constData()), .avail_in = uInt(stream.size())};
    if (inflateInit(&state) != Z_OK)
        throw std::bad_alloc();
    const auto end = qScopeGuard([&state] { inflateEnd(&state); });

    QByteArray data;
    std::vector<Bytef> piece(64 * 1024);
    for (int outcome = Z_OK; outcome != Z_STREAM_END;) {
        state.next_out = piece.data();
        state.avail_out = uInt(piece.size());
        outcome = inflate(&state, Z_NO_FLUSH);
        // A stream cut short ends here too: once its input is used up, inflate answers
        // Z_BUF_ERROR, so the loop cannot run on for ever.
        if (outcome != Z_OK && outcome != Z_STREAM_END)
            throw EUnreadable("Os dados recebidos estão danificados.");
        data.append(reinterpret_cast<const char *>(piece.data()), qsizetype(piece.size() - state.avail_out));
        // Checked after each piece of 65536 bytes, so a small stream that swells passes the limit
        // by one piece at most.
        if (data.size() > largest)
            throw EUnreadable("Os dados recebidos são demasiado grandes.");
    }
    return data;
}

QUrl ServerAddress(const QString &text)
{
    const QString address = text.trimmed();
    // Without the prefix, "servidor:8080" would parse with "servidor" as its scheme.
    const QUrl url(address.contains("://") ? address : "https://" + address);
    return (url.scheme() == "https" || url.scheme() == "http") && !url.host().isEmpty() ? url : QUrl();
}

QUrl GetUrlBase(const QUrl &url)
{
    return url.adjusted(QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment);
}

bool NeedsNetwork(const QUrl &url)
{
    // A name that is no IP address gives a null QHostAddress, which is not loopback. So a name
    // other than localhost needs the network, and none is looked up.
    return url.host() != "localhost" && !QHostAddress(url.host()).isLoopback();
}

static QByteArray FilePart(const QString &fileName)
{
    QFile file(fileName);
    if (!file.open(QFile::ReadOnly))
        throw ETransferError(ETransferError::NotFound, "Não foi possível ler o ficheiro:\r" + fileName);
    QByteArray name = ToAnsi(fileName, '_');
    // A quote or line break would end the filename field too early.
    name.removeIf([](char c) { return c == '"' || c == '\r' || c == '\n'; });
    const QString type = QMimeDatabase().mimeTypeForFile(fileName, QMimeDatabase::MatchExtension).name();
    return "Content-Disposition: form-data; name=\"ficheiro\"; filename=\"" + name
           + "\"\r\nContent-Type: " + type.toLatin1() + "\r\n\r\n" + file.readAll() + "\r\n";
}

QByteArray BuildMultipartRequest(const QByteArray &json, const QString &fileName)
{
    // With the two dashes of the line below, a body starts with ten, and IsMultipart asks for
    // five. The json goes as base64, which has no dash, so the boundary cannot occur in it.
    const QByteArray boundary = "--------" + QDateTime::currentDateTime().toString("MMddyyHHmmsszzz").toLatin1();
    const QByteArray line = "--" + boundary;
    QByteArray body = line + "\r\nContent-Disposition: form-data; name=\"json\"\r\n\r\n" + json.toBase64() + "\r\n";
    if (QFileInfo(fileName).isFile())
        body += line + "\r\n" + FilePart(fileName);
    return body + line + "--\r\n";
}

bool IsMultipart(const QByteArray &body)
{
    return body.startsWith("-----");
}

// What follows the marks, found in their order, up to the boundary line with that ending.
static QByteArray PartBehind(const QByteArray &body, const QByteArrayList &marks, const char *ending)
{
    // The standard allows 70 characters. A search for a very long one would take for ever.
    constexpr int LongestLine = 100;
    qsizetype start = body.left(LongestLine).indexOf("\r\n");
    if (!IsMultipart(body) || start < 0)
        return {};
    const QByteArray line = body.left(start);
    for (const QByteArray &mark : marks) {
        start = body.indexOf(mark, start);
        if (start < 0)
            return {};
        start += mark.size();
    }
    // An empty ending stops at the next boundary line; "--\r\n" stops only at the closing one.
    const qsizetype end = body.indexOf("\r\n" + line + ending, start);
    return end < 0 ? QByteArray() : body.mid(start, end - start);
}

QByteArray GetMultipartText(const QByteArray &body, const QByteArray &partName)
{
    return PartBehind(body, {"name=\"" + partName + "\"\r\n\r\n"}, "");
}

QByteArray GetMultipartFile(const QByteArray &body, const QByteArray &partName)
{
    // The "; " demands a further field behind the name, such as filename. The other marks lead
    // past it to the blank line where the content begins.
    return PartBehind(body, {"form-data; name=\"" + partName + "\"; ", "Content-Type: ", "\r\n\r\n"}, "--\r\n");
}
