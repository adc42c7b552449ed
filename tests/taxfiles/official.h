#pragma once

#include "tests/support/paths.h"

#include <gtest/gtest.h>

#include <QFileInfo>
#include <QProcess>

// The authorities' schemas are not part of the project: they lie beside it, or where MERCALO_OFFICIAL says.
inline QString OfficialFile(const QString &name)
{
    return qEnvironmentVariable("MERCALO_OFFICIAL", SourcePath("../shared/official")) + '/' + name;
}

#define SKIP_WITHOUT_OFFICIAL(name)             \
    if (!QFileInfo::exists(OfficialFile(name))) \
    GTEST_SKIP() << qPrintable(OfficialFile(name)) << " is not there."

// What a judging tool says when it fails; empty when it accepts.
inline std::string Complaints(const QString &program, const QStringList &arguments)
{
    QProcess tool;
    tool.setProcessChannelMode(QProcess::MergedChannels);
    tool.start(program, arguments);
    const bool accepted =
        tool.waitForFinished(240'000) && tool.exitStatus() == QProcess::NormalExit && tool.exitCode() == 0;
    return accepted ? std::string() : (program + ": " + tool.readAll().right(3000)).toStdString();
}
