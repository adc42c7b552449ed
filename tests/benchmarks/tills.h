#pragma once

#include "tests/support/firebirdserver.h"

#include <QCoreApplication>
#include <QProcess>

// A benchmark that starts itself once more for each till, beside a server of its own.

inline constexpr char TillVariable[] = "TILLS_DATABASE";

inline int Argument(int position, int usual)
{
    return QCoreApplication::arguments().value(position, QString::number(usual)).toInt();
}

inline bool IsTill()
{
    return qEnvironmentVariableIsSet(TillVariable);
}

// Answers its number, from 0.
inline int ConnectTill()
{
    const QStringList till = qEnvironmentVariable(TillVariable).split('\n');
    TDatabase::Main().Connect({.database = till[0], .password = till[1]});
    return till[2].toInt();
}

// As many as the first argument says. Answers how many have failed.
inline int RunTills(const TFirebirdServer &server)
{
    std::vector<QProcess> tills(Argument(1, 3));
    for (int number = 0; QProcess & till : tills) {
        const QStringList login{server.Login().database, server.Login().password, QString::number(number++)};
        qputenv(TillVariable, login.join('\n').toUtf8());
        till.setProcessChannelMode(QProcess::ForwardedChannels);
        till.start(QCoreApplication::applicationFilePath(), QCoreApplication::arguments().mid(1));
    }
    int failed = 0;
    for (QProcess &till : tills)
        failed += !till.waitForFinished(-1) || till.exitStatus() != QProcess::NormalExit || till.exitCode() != 0;
    return failed;
}
