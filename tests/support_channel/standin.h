/*
 * Runs the support server as a Python child process and steers it through further runs of the same
 * script. The constructor returns once the server has printed its address, so tests can connect at
 * once. The two functions at the end write and read whole files.
 */
#pragma once

#include "tests/support/paths.h"

#include <gtest/gtest.h>

#include <QJsonArray>
#include <QJsonDocument>
#include <QProcess>

// The maker's support server, as standin.py plays it, for the installation with that data folder.
class TStandIn
{
public:
    explicit TStandIn(const QString &dataFolder, const QStringList &certificateAndKey = {})
        : m_command{SourcePath("tests/support_channel/standin.py"), dataFolder}
    {
        m_server.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        m_server.start(Python, m_command + QStringList{"serve"} + certificateAndKey);
        // Output may arrive in pieces, so it waits for a whole line. With no time limit, a failed
        // wait means that the process has ended.
        while (!m_server.canReadLine()) {
            if (!m_server.waitForReadyRead(-1))
                qFatal("The support server ended.");
        }
        address = QString(m_server.readLine()).section("ZorComServer=", 1).trimmed();
    }
    ~TStandIn() { Stop(); }

    // May be called before the destructor calls it again, as stopping a process that has ended
    // does nothing.
    void Stop()
    {
        m_server.kill();
        m_server.waitForFinished(-1);
    }
    // Waits for the command to finish. A failure is reported to the running test, but the output
    // is returned all the same.
    QByteArray Do(const QStringList &command) const
    {
        QProcess desk;
        desk.start(Python, m_command + command);
        desk.waitForFinished(-1);
        EXPECT_EQ(desk.exitCode(), 0) << desk.readAllStandardError().toStdString();
        return desk.readAllStandardOutput();
    }
    QJsonArray Requests() const { return QJsonDocument::fromJson(Do({"list"}))["requests"].toArray(); }
    std::string Calls() const
    {
        return QJsonDocument::fromJson(Do({"list"}))["calls"].toVariant().toStringList().join(' ').toStdString();
    }

    QUrl address;

private:
    static constexpr char Python[] = "/usr/bin/python3";

    QStringList m_command;
    QProcess m_server;
};

inline QString WriteFile(const QString &fileName, const QByteArray &content)
{
    QDir().mkpath(QFileInfo(fileName).path());
    QFile file(fileName);
    EXPECT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
    return fileName;
}

// A file that is missing reads as empty.
inline QByteArray ContentOf(const QString &fileName)
{
    QFile file(fileName);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}
