#pragma once

#include <QStringList>

// Blanks at either end belong to no password or answer, wherever it is set or asked for. Older user cards have stored
// some with them, which still open. So an entry is tried without them, then as it was typed.
QStringList ReadingsOf(const QString &entry);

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

// A supervisor's also guards the keys in every backup, whose thief has all the time to guess it.
bool IsShortForSupervisor(const QString &password);
inline constexpr char ShortPasswordHint[] = "Curta";
inline constexpr char ShortPasswordQuestion[] =
    "A password de um supervisor também guarda, em todas as cópias de segurança, as chaves com que os documentos são"
    " assinados. Esta tem menos de 8 caracteres: quem ficar com uma cópia depressa a descobre.\r\r"
    "Manter esta password?";
