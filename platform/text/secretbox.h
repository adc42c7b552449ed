#pragma once

#include <QByteArray>

#include <optional>

// A secret under a key of 32 bytes, hidden and protected from changes: AES-256-GCM with a random nonce.
QByteArray LockSecret(const QByteArray &key, const QByteArray &secret);
// Nothing under another key, and when the box was changed.
std::optional<QByteArray> UnlockSecret(const QByteArray &key, const QByteArray &box);
