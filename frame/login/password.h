#pragma once

#include <QString>

// Passwords and recovery answers are stored as a slow salted hash, so that nobody can read or try them out in a copy of
// the database. An empty secret is stored as an empty text.
QString HashSecret(const QString &secret);
bool IsHashed(const QString &stored);
// No secret stored matches only an empty entry. Databases from before the hash still hold secrets in clear.
bool SecretMatches(const QString &entry, const QString &stored);

constexpr int MaxPasswordLength = 30;
