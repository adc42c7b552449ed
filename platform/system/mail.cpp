#include "platform/system/mail.h"

#include <QDesktopServices>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QUrl>

// Some mail programs end at once, others with their last window: what still runs after a while has opened.
static bool RunOpener(const QString &program, const QStringList &arguments)
{
    // On a busy machine it takes seconds to find out that there is no mail program. Only its end tells: a window that
    // comes or goes meanwhile may be any other.
    constexpr int Patience = 15'000;
    auto *opener = new QProcess(qApp);
    opener->setStandardErrorFile(QProcess::nullDevice());
    opener->setStandardOutputFile(QProcess::nullDevice());
    opener->start(program, arguments);
    QEventLoop wait;
    QObject::connect(opener, &QProcess::finished, &wait, &QEventLoop::quit);
    QObject::connect(opener, &QProcess::errorOccurred, &wait, &QEventLoop::quit);
    QTimer::singleShot(Patience, &wait, &QEventLoop::quit);
    if (opener->state() != QProcess::NotRunning)
        wait.exec();
    if (opener->state() == QProcess::Running) {
        opener->setParent(nullptr);  // the mail program outlives this one
        QObject::connect(opener, &QProcess::finished, opener, &QObject::deleteLater);
        return true;
    }
    const bool opened = opener->error() == QProcess::UnknownError && opener->exitCode() == 0;
    delete opener;
    return opened;
}

QStringList MailAddresses(const QString &text)
{
    static const QRegularExpression address(
        R"((?:^|[\s;,<(])([\w.!#$*+/=^`{|}~][\w.!#$*+/=^`{|}~-]*@[\w-]+(?:\.[\w-]+)+)(?=\.?(?:$|[\s;,>)])))",
        QRegularExpression::UseUnicodePropertiesOption);
    QStringList addresses;
    for (const QRegularExpressionMatch &found : address.globalMatch(text))
        addresses << found.captured(1);
    return addresses;
}

QUrl MailUrl(const QString &text)
{
    const QStringList addresses = MailAddresses(text);
    return addresses.isEmpty() ? QUrl()
                               : QUrl::fromEncoded("mailto:" + QUrl::toPercentEncoding(addresses.join(','), "@,"));
}

bool ComposeMail(const TMail &mail)
{
    const QStringList to = MailAddresses(mail.to.join(';'));
    const QString opener = QStandardPaths::findExecutable("xdg-email");
    if (!opener.isEmpty()) {
        QStringList arguments{"--utf8"};
        // It refuses an option without a text.
        for (const auto &[option, text] : {std::pair{"--subject", mail.subject}, {"--body", mail.text}}) {
            if (!text.isEmpty())
                arguments << option << text;
        }
        for (const QString &file : mail.files)
            arguments << "--attach" << file;
        return RunOpener(opener, arguments + to);
    }
    if (!mail.files.isEmpty())
        return false;
    const auto encoded = [](const QString &text) { return QString::fromLatin1(QUrl::toPercentEncoding(text, "@,")); };
    return QDesktopServices::openUrl(
        QUrl("mailto:" + encoded(to.join(',')) + "?subject=" + encoded(mail.subject) + "&body=" + encoded(mail.text)));
}
