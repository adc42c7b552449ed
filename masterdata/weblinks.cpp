#include "masterdata/weblinks.h"

#include <QUrlQuery>

QUrl WebPageUrl(const QString &text)
{
    const QString address = text.trimmed();
    if (address.isEmpty())
        return {};
    const QUrl url(address.contains("://") ? address : "http://" + address, QUrl::StrictMode);
    const bool web = url.scheme() == "http" || url.scheme() == "https";
    return web && !url.host().isEmpty() ? url : QUrl();
}

static QUrl MapUrl(const std::vector<std::pair<const char *, QString>> &values)
{
    QString query;
    for (const auto &[name, value] : values)
        query += QString(name) + "=" + QUrl::toPercentEncoding(value) + "&";
    return QUrl::fromEncoded(("https://www.google.com/maps?" + query + "hl=pt-PT").toUtf8());
}

QUrl MapSearchUrl(const QString &place)
{
    return MapUrl({{"q", place}});
}

QUrl MapRouteUrl(const QString &from, const QString &to)
{
    return MapUrl({{"saddr", from}, {"daddr", to}});
}

QString MapPlace(const QString &address, const QString &postalCode)
{
    return (address.trimmed() + " " + postalCode.trimmed()).trimmed();
}
