/*
 * Registers itself with QDesktopServices for the listed schemes, so that opening such an address
 * calls Open, which only notes it as text. The destructor takes the handlers out again.
 */
#pragma once

#include <QDesktopServices>
#include <QUrl>

// Stands for the system's web browser while it lives.
class TBrowser : public QObject
{
    Q_OBJECT

public:
    TBrowser()
    {
        for (const char *scheme : Schemes)
            QDesktopServices::setUrlHandler(scheme, this, "Open");
    }
    ~TBrowser() override
    {
        for (const char *scheme : Schemes)
            QDesktopServices::unsetUrlHandler(scheme);
    }

    QStringList opened;

public Q_SLOTS:
    void Open(const QUrl &url) { opened << url.toString(); }

private:
    static constexpr const char *Schemes[] = {"http", "https", "file", "mailto", "smb"};
};
