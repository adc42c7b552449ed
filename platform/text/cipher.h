#pragma once

#include <QByteArray>
#include <QString>

// Text enciphered under a pass phrase, as Base64: Twofish, keyed by the phrase's SHA-512 digest. The same text looks
// different each time. It hides a text but does not protect it from changes.
QString EncryptStr(const QString &text, const QString &passPhrase);
// Raises EDatabaseError for a text that EncryptStr cannot have written. A wrong pass phrase gives a wrong text.
QString DecryptStr(const QString &text, const QString &passPhrase);

// Twofish in CBC mode. The vector is the enciphered zero block, and an incomplete last block keeps its length.
QByteArray TwofishEncrypt(const QByteArray &key, QByteArray data);
QByteArray TwofishDecrypt(const QByteArray &key, QByteArray data);
