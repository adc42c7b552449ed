#pragma once

#include <QByteArray>
#include <QProcess>
#include <QTemporaryDir>

// A print server of the test's own on the loopback address, with one printer that keeps what it is sent and knows
// pages. As long as it lives, the program sees no other printers.
class CupsServer
{
public:
    static constexpr char Printer[] = "Escritorio";

    CupsServer();
    ~CupsServer();

    enum TState { Idle = 3, Paused = 5 };
    // A ticket printer gets everything as it is.
    bool AddPrinter(const char *name, bool forTickets = false, TState state = Idle) const;
    // As the server does by itself for a printer in the network. It takes nothing until that answers, or AddPrinter.
    // Newer servers return only then.
    void FindPrinter(const char *name, int port) const;

    struct TJob
    {
        QByteArray document;
        QString title;
        int copies = 0;
        QString sides;
        QString media;
    };
    // Waits until the printer has that many jobs and answers the last one.
    TJob Job(int number = 1) const;

private:
    void WriteSettings(int port) const;

    QTemporaryDir m_folder;
    QProcess m_server;
    QByteArray m_address;
};
