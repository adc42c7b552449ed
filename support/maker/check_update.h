#pragma once

#include <QUrl>

#include <functional>
#include <optional>

class QWidget;

// What the maker announces as the program's latest version.
struct TLatestVersion
{
    QString lastVersion;
    QUrl fileUpd;  // these two are secure web addresses, or empty
    QUrl urlVideo;
};

// Reads the announcement from the maker's update site: the setting Enderecos/Atualizacoes, an https address.
class Tcheck_update
{
public:
    // Asked while the windows are kept alive; false gives the check up.
    using TStillWanted = std::function<bool()>;

    explicit Tcheck_update(const QString &userAgent, TStillWanted stillWanted = [] { return true; });

    // There is a site, and a way that may lead to it.
    bool Online() const;
    // Nothing when the site cannot be asked or names no version. It tells nobody.
    std::optional<TLatestVersion> CheckVersion(const QString &productCode) const;

private:
    QString m_userAgent;
    TStillWanted m_stillWanted;
    QUrl m_site;
};

// Offers a newer version, whose file the browser then fetches: the program itself runs nothing that it was sent. The
// window stays usable meanwhile, and hiding it ends the check.
void OfferNewVersion(QWidget *window);
