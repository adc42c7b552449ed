#pragma once

#include "platform/database/database.h"

#include <QProcess>
#include <QTemporaryDir>

// A Firebird server of a test's own on the loopback address, for what happens between several workstations. It has
// its own users and folder, and ends with the object or with the test's process.
class TFirebirdServer
{
public:
    TFirebirdServer();
    ~TFirebirdServer();
    TFirebirdServer(const TFirebirdServer &) = delete;
    TFirebirdServer &operator=(const TFirebirdServer &) = delete;

    // How a workstation opens a database file of the server's folder.
    TDatabaseLogin Login(const QString &fileName = "dados.fdb") const;
    QString FilePath(const QString &fileName) const { return m_folder.filePath(fileName); }
    int Port() const { return m_port; }
    // Ends the server at once, as a power cut would.
    void Kill();
    // Starts it again at the same address, with the same users and databases.
    void Restart();
    qint64 ProcessId() const { return m_server.processId(); }

private:
    void Prepare();
    void Start();

    QTemporaryDir m_folder;
    QProcess m_server;
    int m_port = 0;
};
