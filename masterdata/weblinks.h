#pragma once

#include <QString>
#include <QUrl>

// A web page as people write it, with or without its scheme. Invalid for anything but http and https.
QUrl WebPageUrl(const QString &text);
// Places on the public web map.
QUrl MapSearchUrl(const QString &place);
QUrl MapRouteUrl(const QString &from, const QString &to);
// An address with its postal code, as one place.
QString MapPlace(const QString &address, const QString &postalCode);
