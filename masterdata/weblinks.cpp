/*
 * Builds the web addresses the program opens or calls: a typed page, maps, picture search and
 * public portals. The fixed services take their base from BaseAddress, so a workstation setting
 * can replace it, and text from users is percent-encoded before it enters a query.
 */
#include "masterdata/weblinks.h"

#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/system/settings.h"

#include <QRegularExpression>

static QString BaseAddress(const QString &name, const QString &usual)
{
    const QString address = WorkstationSetting("Enderecos/" + name, usual).trimmed();
    // The paths added by the callers begin with a slash, so one at the end is removed to avoid a
    // double one.
    return address.endsWith('/') ? address.chopped(1) : address;
}

// An empty address means the text cannot be opened as a web page.
QUrl WebPageUrl(const QString &text)
{
    const QString address = text.trimmed();
    if (address.isEmpty())
        return {};
    static const QRegularExpression scheme("^[A-Za-z]+://");
    const QUrl url(address.contains(scheme) ? address : "http://" + address, QUrl::StrictMode);
    const bool web = url.scheme() == "http" || url.scheme() == "https";
    return web && !url.host().isEmpty() ? url : QUrl();
}

static QUrl MapUrl(const std::vector<std::pair<const char *, QString>> &values)
{
    QString query;
    // Each value ends with "&", so hl can follow directly: "Rua A" gives "q=Rua%20A&hl=pt-PT".
    // Encoding keeps an "&" within an address from starting a new value.
    for (const auto &[name, value] : values)
        query += QString(name) + "=" + QUrl::toPercentEncoding(value) + "&";
    return QUrl(BaseAddress("Mapa", "https://www.google.com") + "/maps?" + query + "hl=pt-PT");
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
    // The outer trim removes the space left over when either part is empty.
    return (address.trimmed() + " " + postalCode.trimmed()).trimmed();
}

QUrl RouteFromCompanyUrl(const QString &address, const QString &postalCode)
{
    const QString to = MapPlace(address, postalCode);
    const auto company = ReadRow("SELECT MORADA, COD_POSTAL FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA",
                                 {{"EMPRESA", CurrentCompanyId()}});
    // Without a company address there is no starting point, so the place is merely searched for.
    if (!company || company->Text("MORADA").trimmed().isEmpty())
        return MapSearchUrl(to);
    return MapRouteUrl(MapPlace(company->Text("MORADA"), company->Text("COD_POSTAL")), to);
}

QUrl PictureSearchUrl(const QString &words)
{
    return QUrl(BaseAddress("Imagens", "https://www.google.com")
                + "/search?tbm=isch&q=" + QUrl::toPercentEncoding(words));
}

QUrl InvoicePortalUrl(const QString &path)
{
    // The path is added unchanged and must begin with a slash.
    return QUrl(BaseAddress("PortalFaturas", "https://faturas.portaldasfinancas.gov.pt") + path);
}

QUrl TaxPortalUsersUrl()
{
    return QUrl(BaseAddress("PortalFinancas", "https://www.acesso.gov.pt")
                + "/gestaoDeUtilizadores/consulta?partID=PFAP");
}

QUrl ViesUrl()
{
    return QUrl(BaseAddress("VIES", "https://ec.europa.eu/taxation_customs/vies/rest-api") + "/check-vat-number");
}
