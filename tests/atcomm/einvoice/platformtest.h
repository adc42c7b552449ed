/*
 * Runs platforms.py as a local HTTPS server in place of the signing and delivery platforms and
 * points the program's settings at it. The two sides share a temporary folder: Plan writes there
 * what should happen to the next calls, and Calls reads the log of those made.
 */
#pragma once

#include "atcomm/einvoice/platforms/platformsettings.h"
#include "platform/system/settings.h"
#include "tests/sales/business.h"
#include "tests/support/paths.h"

#include <QProcess>

inline QByteArray FileContent(const QString &fileName)
{
    // A missing file reads as empty, which is how Calls reports that nothing was called.
    QFile file(fileName);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

// The small business with accounts at the stand-ins of platforms.py.
class PlatformTest : public BusinessTest
{
protected:
    const TPlatformAccount saphetyAccount{"loja@exemplo.pt", "Entrega-2026"};
    const TPlatformAccount multicertAccount{"loja", "Assina-2026"};

    void SetUp() override
    {
        m_standIn.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        m_standIn.start("python3", {SourcePath("tests/atcomm/einvoice/platforms.py"), folder.path()});
        QString said;
        // Output may come in pieces, so it is gathered until the server is ready. If the process
        // ends early the wait fails, no address is found and the assertion below stops the test.
        while (!said.contains("Ready.") && m_standIn.waitForReadyRead(-1))
            said += m_standIn.readAll();
        address = QRegularExpression("https://\\S+").match(said).captured();
        ASSERT_NE(address, "");
        SetAddress(address);
        qputenv("SSL_CERT_FILE", QFile::encodeName(folder.filePath("certificate.pem")));
        SetPlatformCredentials(Platform::Saphety, saphetyAccount);
        SetPlatformCredentials(Platform::Multicert, multicertAccount);
    }
    ~PlatformTest() override
    {
        // The variable belongs to the whole process and would reach later tests. Waiting for the
        // server to end comes before the folder it uses is deleted.
        qunsetenv("SSL_CERT_FILE");
        m_standIn.kill();
        m_standIn.waitForFinished();
    }

    static void SetAddress(const QString &url)
    {
        for (const QString &platform : {Platform::Saphety, Platform::Multicert})
            EXPECT_TRUE(SetWorkstationSetting("Enderecos/" + platform, url));
    }
    // Such as "send cut".
    void Plan(const QByteArray &fates)
    {
        // Opening for writing empties the file, so a new plan replaces what is left of the last.
        QFile plan(folder.filePath("next"));
        ASSERT_TRUE(plan.open(QFile::WriteOnly));
        plan.write(fates + '\n');
    }
    // Since it was last asked, parted by "|".
    std::string Calls()
    {
        QByteArray calls = FileContent(folder.filePath("calls")).trimmed();
        QFile::remove(folder.filePath("calls"));
        return calls.replace('\n', '|').toStdString();
    }

    QTemporaryDir folder;
    QString address;

private:
    QProcess m_standIn;
};
