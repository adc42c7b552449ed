#pragma once

#include "platform/network/transfer.h"

#include <QByteArray>
#include <QUrl>

// The codings in which texts and files travel to the maker's server and back.

// Something from outside that cannot be read or is beyond all measure.
class EUnreadable : public ETransferError
{
public:
    explicit EUnreadable(const QString &text) : ETransferError(Other, text) {}
};

// Characters outside the alphabet count as absent, and so does an incomplete last group.
QByteArray Base64DecodeString(const QByteArray &text);

// A zlib stream, packed as tightly as it gets.
QByteArray ZCompressStream(const QByteArray &data);
// Raises EUnreadable for a damaged stream, and for one that holds more than the largest number of bytes.
QByteArray ZDecompressStream(const QByteArray &stream, qint64 largest);

// What a setting names: https, unless it says http. Invalid for anything else.
QUrl ServerAddress(const QString &text);
// Scheme, host and port.
QUrl GetUrlBase(const QUrl &url);
// False for a server on this computer.
bool NeedsNetwork(const QUrl &url);

// The call as the part "json" and, when it exists, the file as the part "ficheiro".
QByteArray BuildMultipartRequest(const QByteArray &json, const QString &fileName);
bool IsMultipart(const QByteArray &body);
// Empty when the body has no such part. A file is the last part.
QByteArray GetMultipartText(const QByteArray &body, const QByteArray &partName);
QByteArray GetMultipartFile(const QByteArray &body, const QByteArray &partName);
