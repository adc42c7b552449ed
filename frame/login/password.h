#pragma once

#include <QString>

// Passwords and recovery answers are stored as a slow salted hash, so that nobody can read or try them out in a copy of
// the database. An empty secret is stored as an empty text.
QString HashSecret(const QString &secret);
bool IsHashed(const QString &stored);
// No secret stored matches only an empty entry. Databases from before the hash still hold secrets in clear.
bool SecretMatches(const QString &entry, const QString &stored);

// A key of 32 bytes that is as slow to get from a password. The recipe, its cost and salt, is no secret.
struct TPasswordKey
{
    QString recipe = {};
    QByteArray key = {};
};
TPasswordKey NewPasswordKey(const QString &password);
// Empty for a recipe that is none.
QByteArray PasswordKey(const QString &password, const QString &recipe);

constexpr int MaxPasswordLength = 30;
