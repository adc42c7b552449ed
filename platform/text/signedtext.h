#pragma once

#include <QByteArray>

// Whether the owner of the key has signed this text (Ed25519). Both the public key, of 32 bytes, and the signature come
// from outside: anything may stand in them.
bool IsSignedText(const QByteArray &publicKey, const QByteArray &text, const QByteArray &signature);
