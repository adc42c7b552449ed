#pragma once

#include <QString>
#include <QUrl>

// Pages outside the program. Where the map, the picture search, the tax authority's portal and VIES are is a setting of
// the workstation.

// A web page as people write it, with or without its scheme. Invalid for anything but http and https.
QUrl WebPageUrl(const QString &text);
// Places on the public web map.
inline constexpr char MapHint[] = "Obter percurso no mapa (Google maps)";
QUrl MapSearchUrl(const QString &place);
QUrl MapRouteUrl(const QString &from, const QString &to);
// An address with its postal code, as one place.
QString MapPlace(const QString &address, const QString &postalCode);
// The way from the current company to a place; the place itself when the company has no address.
QUrl RouteFromCompanyUrl(const QString &address, const QString &postalCode);

// Pictures of something on the web.
QUrl PictureSearchUrl(const QString &words);
// Where a company manages its users at the tax authority.
QUrl TaxPortalUsersUrl();
// A page of its e-invoice portal.
QUrl InvoicePortalUrl(const QString &path);
QUrl ViesUrl();
