/*
 * Decides what a text from outside may open, and starts other programs. OpenAddress hands on only
 * what AddressOf returns as valid: a mail message, a web address with a host, a folder, or a file
 * that IsProgram does not recognise. StartProgram and RunProgram share the test in CanRun; the
 * first leaves the program to itself, the second waits for its exit code. IsOnline stands apart
 * and judges the network connection.
 */
#include "platform/system/shell.h"

#include "platform/system/mail.h"

#include <QDesktopServices>
#include <QEventLoop>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QNetworkInformation>
#include <QNetworkInterface>
#include <QProcess>
#include <QRegularExpression>
#include <QUrlQuery>

// By name and content, not by the permission to run: on many drives every file has that.
static bool IsProgram(const QFileInfo &file)
{
    // A type also counts when it descends from one in the list; the endings below are a second
    // test, whatever the type says.
    const QMimeType type = QMimeDatabase().mimeTypeForFile(file);
    for (const char *program :
         {"application/x-executable", "application/x-sharedlib", "application/x-desktop",
          "application/x-ms-dos-executable", "application/x-msdownload", "application/x-msi", "application/x-bat",
          "application/x-ms-shortcut", "application/x-java-archive", "application/x-java-jnlp-file",
          "application/javascript", "application/vnd.debian.binary-package",
          "application/vnd.microsoft.portable-executable", "application/x-rpm", "text/vbscript"}) {
        if (type.inherits(program))
            return true;
    }
    static const QStringList endings{"exe", "com", "scr", "pif", "cmd", "ps1", "hta", "wsf", "msix", "reg", "action"};
    return endings.contains(file.suffix().toLower());
}

static QUrl FileAddress(const QString &path)
{
    const QFileInfo file(path);
    // Relative paths and files that do not exist give an invalid address too.
    return file.isAbsolute() && (file.isDir() || (file.isFile() && !IsProgram(file))) ? QUrl::fromLocalFile(path)
                                                                                      : QUrl();
}

// Some mail programs attach the file that a query names.
static QUrl MessageTo(const QString &recipients, const QUrlQuery &query = {})
{
    QUrl url = MailUrl(recipients);
    if (!url.isValid())
        return {};
    QUrlQuery kept;
    // Everything but these three is dropped. Values stay encoded: in "subject=A%26B" a decoded "&"
    // would end the subject after "A".
    for (const char *name : {"subject", "body", "cc"}) {
        if (query.hasQueryItem(name))
            kept.addQueryItem(name, query.queryItemValue(name, QUrl::FullyEncoded));
    }
    if (!kept.isEmpty())
        url.setQuery(kept);
    return url;
}

QUrl AddressOf(const QString &text)
{
    // A scheme needs two characters or more, so the drive letter in "C:\x" is not taken for one
    // and the text is treated as a path.
    static const QRegularExpression scheme("^([a-z][a-z0-9+.-]+):", QRegularExpression::CaseInsensitiveOption);
    const QString address = text.trimmed();
    // The whole text must be one address; a sentence that merely contains one goes on to the tests
    // below.
    if (MailAddresses(address) == QStringList{address})
        return MessageTo(address);
    if (address.startsWith("www.", Qt::CaseInsensitive))
        return AddressOf("http://" + address);
    const QString found = scheme.match(address).captured(1).toLower();
    if (found.isEmpty())
        return FileAddress(address);
    const QUrl url(address);
    if (found == "file")
        return FileAddress(url.toLocalFile());
    if (found == "mailto")
        return MessageTo(url.path(), QUrlQuery(url));
    // Any other scheme gives an invalid address, and so does "localhost:8080", where "localhost"
    // is read as the scheme.
    return (found == "http" || found == "https") && !url.host().isEmpty() ? url : QUrl();
}

bool OpenAddress(const QString &text)
{
    const QUrl url = AddressOf(text);
    return url.isValid() && QDesktopServices::openUrl(url);
}

static bool CanRun(const QString &program)
{
    // A bare name is refused, so the search path never decides which program runs.
    const QFileInfo file(program);
    return file.isAbsolute() && file.isFile() && file.isExecutable();
}

bool StartProgram(const QString &program, const QStringList &arguments, const QString &folder)
{
    return CanRun(program) && QProcess::startDetached(program, arguments, folder);
}

std::optional<int> RunProgram(const QString &program, const QStringList &arguments, const QString &folder)
{
    if (!CanRun(program))
        return {};
    QProcess process;
    process.setWorkingDirectory(folder);
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    // Events are still handled during the wait, so the caller's windows stay alive and its code
    // can be entered again.
    QEventLoop wait;
    QObject::connect(&process, &QProcess::finished, &wait, &QEventLoop::quit);
    QObject::connect(&process, &QProcess::errorOccurred, &wait, &QEventLoop::quit);
    process.start(program, arguments);
    // A failed start may be reported before the loop runs; waiting then would never end.
    if (process.state() != QProcess::NotRunning)
        wait.exec();
    // UnknownError is the value when no error occurred. A program that could not start or crashed
    // gives no result, while an exit code other than 0 is returned as it is.
    if (process.error() != QProcess::UnknownError || process.exitStatus() != QProcess::NormalExit)
        return {};
    return process.exitCode();
}

bool IsOnline()
{
    if (QNetworkInformation::loadBackendByFeatures(QNetworkInformation::Feature::Reachability)) {
        const auto reachability = QNetworkInformation::instance()->reachability();
        // Anything but a plain "disconnected" counts, even a network without a way to the
        // internet. If Qt cannot tell, a running interface with an address is enough, apart from
        // the loopback.
        if (reachability != QNetworkInformation::Reachability::Unknown)
            return reachability != QNetworkInformation::Reachability::Disconnected;
    }
    const auto interfaces = QNetworkInterface::allInterfaces();
    return std::any_of(interfaces.begin(), interfaces.end(), [](const QNetworkInterface &card) {
        return card.flags().testFlag(QNetworkInterface::IsRunning)
               && !card.flags().testFlag(QNetworkInterface::IsLoopBack) && !card.addressEntries().isEmpty();
    });
}
