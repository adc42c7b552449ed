#pragma once

#include <QTemporaryDir>

class QSslServer;

// A certificate for 127.0.0.1 that nobody vouches for, until a test says so.
class TTestCertificate
{
public:
    TTestCertificate();
    ~TTestCertificate();

    QString CertificateFile() const { return m_folder.filePath("certificate.pem"); }
    QString KeyFile() const { return m_folder.filePath("key.pem"); }
    // The program's transfers, and those of processes that it starts, trust it and no other while the object lives.
    void Trust();
    // For a TWebServer, which takes it over.
    QSslServer *NewServer() const;

private:
    QTemporaryDir m_folder;
    bool m_trusted = false;
};
