#pragma once

#include <QByteArray>

// One block of 16 bytes under a key of up to 32.
QByteArray SerpentEncryptBlock(const QByteArray &key, const QByteArray &block);

// The cipher of the maker's server: Serpent with 8-bit feedback, keyed by the SHA-1 digest of the pass phrase, written
// as Base64. An empty pass phrase leaves the text as it is.
QByteArray SerpentEncryptString(const QByteArray &passPhrase, const QByteArray &text);
QByteArray SerpentDecryptString(const QByteArray &passPhrase, const QByteArray &text);
