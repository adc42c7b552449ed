/*
 * Runs a cupsd process in a temporary folder and talks to it over IPP. The constructor picks a
 * port, writes the settings, starts the process, points the CUPS library and later child processes
 * at it, and repeats AddPrinter until the first printer is accepted. Job polls ReadJob until a job
 * is completed, then takes the document from the server's folder and the other values from its
 * answer. The requests go to the library's default server, so they depend on the address set in
 * the constructor.
 */
#include "tests/support/cupsserver.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QElapsedTimer>
#include <QTcpServer>
#include <QTest>

#include <cups/cups.h>

#include <csignal>
#include <sys/prctl.h>
#include <unistd.h>

// As little as a description of a printer can say.
static const char PagePrinter[] = R"ppd(*PPD-Adobe: "4.3"
*FormatVersion: "4.3"
*FileVersion: "1.0"
*LanguageVersion: English
*LanguageEncoding: ISOLatin1
*PCFileName: "PAGES.PPD"
*Product: "(Pages)"
*Manufacturer: "Test"
*ModelName: "Pages"
*ShortNickName: "Pages"
*NickName: "Pages"
*PSVersion: "(3010.000) 0"
*cupsFilter: "application/pdf 0 -"
*OpenUI *PageSize: PickOne
*DefaultPageSize: A4
*PageSize A4: "<</PageSize[595 842]>>setpagedevice"
*CloseUI: *PageSize
*OpenUI *PageRegion: PickOne
*DefaultPageRegion: A4
*PageRegion A4: "<</PageSize[595 842]>>setpagedevice"
*CloseUI: *PageRegion
*DefaultImageableArea: A4
*ImageableArea A4: "9 41 586 833"
*DefaultPaperDimension: A4
*PaperDimension A4: "595 842"
)ppd";

CupsServer::CupsServer() : m_folder(QDir::temp().filePath("cups-XXXXXX"))
{
    QTcpServer free;
    // Without a port given, the system chooses a free one. The socket has to be closed again
    // before the server can listen there.
    free.listen(QHostAddress::LocalHost);
    const int port = free.serverPort();
    free.close();
    m_address = "127.0.0.1:" + QByteArray::number(port);
    WriteSettings(port);
    const QString program = QFile::exists("/usr/sbin/cupsd") ? "/usr/sbin/cupsd" : "cupsd";
    // A test that breaks off must not leave it behind.
    m_server.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
    // With -f the server stays in the foreground, so m_server is the server itself and terminate
    // reaches it.
    m_server.start(program, {"-f", "-c", m_folder.filePath("cupsd.conf"), "-s", m_folder.filePath("cups-files.conf")});
    EXPECT_TRUE(m_server.waitForStarted()) << "cups-daemon is missing";
    // For this process, and for those that hand over the paper.
    cupsSetServer(m_address.constData());
    qputenv("CUPS_SERVER", m_address);
    QElapsedTimer since;
    since.start();
    // Adding the printer is also the test of whether the server answers yet. The limit below is in
    // milliseconds and the pause in microseconds, so this asks about every 20 ms for up to 20
    // seconds, or until the process ends.
    while (!AddPrinter(Printer)) {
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
    // Null takes the address back out of the library, so that it no longer points at the server
    // that has just ended.
    cupsSetServer(nullptr);
    qunsetenv("CUPS_SERVER");
}

void CupsServer::WriteSettings(int port) const
{
    const auto write = [this](const char *name, const QByteArray &text) {
        QFile file(m_folder.filePath(name));
        file.open(QIODevice::WriteOnly);
        file.write(text);
    };
    write("pages.ppd", PagePrinter);
    // The server puts the documents here, by RequestRoot below, and Job reads them from here.
    QDir(m_folder.path()).mkdir("jobs");
    const QByteArray folder = m_folder.path().toLocal8Bit();
    QByteArray files;
    // Everything the server writes is kept inside the temporary folder, so it needs no rights in
    // the system's own folders.
    for (const char *setting : {"ServerRoot", "CacheDir", "StateDir", "TempDir"})
        files += QByteArray(setting) + " " + folder + "\n";
    files += "RequestRoot " + folder + "/jobs\n";
    // FileDevice lets the server accept the file address that AddPrinter gives as the device.
    files +=
        "ErrorLog " + folder + "/error\nAccessLog " + folder + "/access\nPageLog " + folder + "/page\nFileDevice Yes\n";
    // The server refuses to print as root.
    if (geteuid() == 0) {
        files += "User nobody\nGroup nogroup\n";
        // A temporary folder is open to its owner alone, and the user nobody could not get into
        // it.
        QFile::setPermissions(m_folder.path(), QFile::Permissions(0x7777));
    } else {
        files += "User " + QByteArray(cupsUser()) + "\n";
    }
    write("cups-files.conf", files);
    // PreserveJobFiles keeps a document after its job is completed, which is when Job reads it.
    // The open policy lets AddPrinter make its administrative request without a password.
    write("cupsd.conf", "Listen 127.0.0.1:" + QByteArray::number(port)
                            + "\nBrowsing Off\nDefaultAuthType None\nWebInterface No\nPreserveJobFiles Yes\n"
                            + "<Location />\nOrder allow,deny\nAllow all\n</Location>\n"
                            + "<Policy default>\n<Limit All>\nOrder allow,deny\nAllow all\n</Limit>\n</Policy>\n");
}

static QByteArray AddressOf(const char *printer)
{
    // The address only names the printer. The connection goes to the library's default server, so
    // no port is needed here.
    return QByteArray("ipp://localhost/printers/") + printer;
}

// Adds the printer, or changes the one that already has this name. Its device is /dev/null, so the
// output vanishes and only the server's copy of the document remains. The values of TState are
// those of IPP, where 3 is idle and 5 is stopped, and go into the request as they are.
bool CupsServer::AddPrinter(const char *name, bool forTickets, TState state) const
{
    ipp_t *request = ippNewRequest(IPP_OP_CUPS_ADD_MODIFY_PRINTER);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, AddressOf(name).constData());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    ippAddString(request, IPP_TAG_PRINTER, IPP_TAG_URI, "device-uri", nullptr, "file:///dev/null");
    ippAddInteger(request, IPP_TAG_PRINTER, IPP_TAG_ENUM, "printer-state", state);
    ippAddBoolean(request, IPP_TAG_PRINTER, "printer-is-accepting-jobs", 1);
    const QByteArray description = m_folder.filePath("pages.ppd").toLocal8Bit();
    // The call frees the request itself; only the answer is left to delete. A null file name sends
    // no description, which makes the printer a ticket printer.
    ippDelete(cupsDoFileRequest(CUPS_HTTP_DEFAULT, request, "/admin/", forTickets ? nullptr : description.constData()));
    // The successful statuses come first in the enumeration, up to this one, which includes
    // ignored and conflicting attributes.
    return cupsLastError() <= IPP_STATUS_OK_CONFLICTING;
}

void CupsServer::FindPrinter(const char *name, int port) const
{
    ipp_t *request = ippNewRequest(IPP_OP_CUPS_CREATE_LOCAL_PRINTER);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, "ipp://localhost/");
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    ippAddString(request, IPP_TAG_PRINTER, IPP_TAG_NAME, "printer-name", nullptr, name);
    // The port is that of the printer to be found, not of this server: 8631 gives a device on port
    // 8631 with the path /ipp/print.
    ippAddString(request, IPP_TAG_PRINTER, IPP_TAG_URI, "device-uri", nullptr,
                 ("ipp://127.0.0.1:" + QByteArray::number(port) + "/ipp/print").constData());
    ippDelete(cupsDoRequest(CUPS_HTTP_DEFAULT, request, "/"));
}

// Null until there is such a job and all of it has arrived.
static ipp_t *ReadJob(int number)
{
    ipp_t *request = ippNewRequest(IPP_OP_GET_JOB_ATTRIBUTES);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr,
                 AddressOf(CupsServer::Printer).constData());
    ippAddInteger(request, IPP_TAG_OPERATION, IPP_TAG_INTEGER, "job-id", number);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    ipp_t *answer = cupsDoRequest(CUPS_HTTP_DEFAULT, request, "/jobs");
    // A failed request can leave the answer null; finding an attribute in it then gives null, and
    // deleting it does nothing.
    ipp_attribute_t *state = ippFindAttribute(answer, "job-state", IPP_TAG_ENUM);
    // The caller takes over the answer and must delete it. A cancelled or aborted job never gets
    // here, so waiting for one runs into the time limit.
    if (state && ippGetInteger(state, 0) == IPP_JSTATE_COMPLETED)
        return answer;
    ippDelete(answer);
    return nullptr;
}

CupsServer::TJob CupsServer::Job(int number) const
{
    ipp_t *answer = nullptr;
    // Events are handled between the polls, so work that the program does in its event loop can go
    // on meanwhile.
    if (!QTest::qWaitFor([&] { return (answer = ReadJob(number)) != nullptr; }, 30'000)) {
        ADD_FAILURE() << "nothing was printed";
        return {};
    }
    TJob job;
    // The name holds the job number in five digits and the number of the document: job 7 gives
    // d00007-001. Only the first document of a job is read.
    QFile document(m_folder.filePath(QStringLiteral("jobs/d%1-001").arg(number, 5, 10, QChar('0'))));
    EXPECT_TRUE(document.open(QIODevice::ReadOnly));
    job.document = document.readAll();
    // The strings belong to the answer, so they are copied into the job before it is deleted. A
    // missing attribute gives a null string, and missing copies leave 0.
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
