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
// pulled. A long statement is no silence: the server's system answers for it. Answers the socket of the newest one.
int EndSilentConnections(const QString &database);

// A server that has ended a connection says so once. Now and then it leaves what is asked after that without an answer,
// and the program would wait for ever. So the connection that is in use is then cut from this side too.
void UseConnection(int socket);
void CutUsedConnection();
