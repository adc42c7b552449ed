#pragma once

#include <QString>
#include <QUrl>

// Where the maker's support is, and who calls it. The address, the customer code and the serial number are the keys
// ZorComServer, CodCliente and NSerie under [Contact] in the file Contact.inf of the data folder.
struct TSupportIdentity
{
    QUrl server;
    QString noServer;  // without one: what the user has to set, and where
    QString customerCode;
    QString serialNumber;
    QString versionText;
    QString computerName;

    // Begins the list of a request's attachments, and the place of an answer's.
    QString ComputerLine() const { return "Computador: " + computerName + "\r\n"; }
};

TSupportIdentity ReadSupportIdentity();

// System, virtual machine and database engine, in one line.
QString SystemInformation();
