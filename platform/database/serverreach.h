#pragma once

#include <QString>

// What the Firebird client leaves to the system, whose patience freezes the windows for minutes.

inline constexpr const char *ServerSilent =
    "O servidor da base de dados não responde. Verificar se está ligado e se há rede.";

// How long a server may take to answer a client that calls. The system of one that hangs still takes the call.
inline constexpr int AnswerSeconds = 10;

// A server that cannot be reached raises EDatabaseError within seconds.
void RequireServer(const QString &database);
// Its computer answers that no server runs there any more.
bool HasServerEnded(const QString &database);
// From now on the connections to this server break soon after it has vanished without a word, as when a cable is
// pulled. A long statement is no silence: the server's system answers for it.
void EndSilentConnections(const QString &database);
