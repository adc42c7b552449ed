#include "tests/support/cupsserver.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QElapsedTimer>
#include <QTcpServer>

#include <cups/cups.h>

#include <csignal>
#include <sys/prctl.h>
#include <unistd.h>

CupsServer::CupsServer() : m_folder(QDir::temp().filePath("cups-XXXXXX"))
{
    QTcpServer free;
    free.listen(QHostAddress::LocalHost);
    const int port = free.serverPort();
    free.close();
    m_address = "127.0.0.1:" + QByteArray::number(port);
    WriteSettings(port);
    const QString program = QFile::exists("/usr/sbin/cupsd") ? "/usr/sbin/cupsd" : "cupsd";
    // A test that breaks off must not leave it behind.
    m_server.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
    m_server.start(program, {"-f", "-c", m_folder.filePath("cupsd.conf"), "-s", m_folder.filePath("cups-files.conf")});
    EXPECT_TRUE(m_server.waitForStarted()) << "cups-daemon is missing";
    cupsSetServer(m_address.constData());
    QElapsedTimer since;
    since.start();
    while (!AddPrinter()) {
        if (since.elapsed() > 20'000 || m_server.state() == QProcess::NotRunning) {
            ADD_FAILURE() << "the print server does not answer: " << cupsLastErrorString();
            return;
        }
        usleep(20'000);
    }
}

CupsServer::~CupsServer()
{
    m_server.terminate();
    m_server.waitForFinished();
    cupsSetServer(nullptr);
}

void CupsServer::WriteSettings(int port) const
{
    const auto write = [this](const char *name, const QByteArray &text) {
        QFile file(m_folder.filePath(name));
        file.open(QIODevice::WriteOnly);
        file.write(text);
    };
    const QByteArray folder = m_folder.path().toLocal8Bit();
    QByteArray files;
    for (const char *setting : {"ServerRoot", "RequestRoot", "CacheDir", "StateDir", "TempDir"})
        files += QByteArray(setting) + " " + folder + "\n";
    files +=
        "ErrorLog " + folder + "/error\nAccessLog " + folder + "/access\nPageLog " + folder + "/page\nFileDevice Yes\n";
    // The server refuses to print as root.
    if (geteuid() == 0) {
        files += "User nobody\nGroup nogroup\n";
        QFile::setPermissions(m_folder.path(), QFile::Permissions(0x7777));
    } else {
        files += "User " + QByteArray(cupsUser()) + "\n";
    }
    write("cups-files.conf", files);
    write("cupsd.conf", "Listen 127.0.0.1:" + QByteArray::number(port)
                            + "\nBrowsing Off\nDefaultAuthType None\nWebInterface No\nPreserveJobFiles Yes\n"
                            + "<Location />\nOrder allow,deny\nAllow all\n</Location>\n"
                            + "<Policy default>\n<Limit All>\nOrder allow,deny\nAllow all\n</Limit>\n</Policy>\n");
}

static QByteArray PrinterAddress()
{
    return QByteArray("ipp://localhost/printers/") + CupsServer::Printer;
}

bool CupsServer::AddPrinter() const
{
    ipp_t *request = ippNewRequest(IPP_OP_CUPS_ADD_MODIFY_PRINTER);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, PrinterAddress().constData());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    ippAddString(request, IPP_TAG_PRINTER, IPP_TAG_URI, "device-uri", nullptr, "file:///dev/null");
    ippAddInteger(request, IPP_TAG_PRINTER, IPP_TAG_ENUM, "printer-state", IPP_PSTATE_IDLE);
    ippAddBoolean(request, IPP_TAG_PRINTER, "printer-is-accepting-jobs", 1);
    ippDelete(cupsDoRequest(CUPS_HTTP_DEFAULT, request, "/admin/"));
    return cupsLastError() <= IPP_STATUS_OK_CONFLICTING;
}

CupsServer::TJob CupsServer::Job(int number) const
{
    TJob job;
    const QString name = QStringLiteral("d%1-001").arg(number, 5, 10, QChar('0'));
    QFile document(m_folder.filePath(name));
    EXPECT_TRUE(document.open(QIODevice::ReadOnly)) << "nothing was printed";
    job.document = document.readAll();

    ipp_t *request = ippNewRequest(IPP_OP_GET_JOB_ATTRIBUTES);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, PrinterAddress().constData());
    ippAddInteger(request, IPP_TAG_OPERATION, IPP_TAG_INTEGER, "job-id", number);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    ipp_t *answer = cupsDoRequest(CUPS_HTTP_DEFAULT, request, "/jobs");
    const auto text = [answer](const char *attribute) {
        ipp_attribute_t *found = ippFindAttribute(answer, attribute, IPP_TAG_ZERO);
        return found ? QString::fromUtf8(ippGetString(found, 0, nullptr)) : QString();
    };
    job.title = text("job-name");
    job.sides = text("sides");
    job.media = text("media");
    if (ipp_attribute_t *copies = ippFindAttribute(answer, "copies", IPP_TAG_INTEGER))
        job.copies = ippGetInteger(copies, 0);
    ippDelete(answer);
    return job;
}
