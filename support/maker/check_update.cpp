/*
 * Asks an https site for an XML announcement of the latest version and, when that is newer, offers
 * the user its download. OfferNewVersion drives the work: it builds a Tcheck_update, asks a few
 * times with pauses between, then shows a message. CheckVersion turns a failed transfer into an
 * empty result instead of raising, which is what lets the loop simply try again. The same "wanted"
 * test serves the loop, the running transfer and the moment before the message, since the window
 * can go away while events are processed.
 */
#include "support/maker/check_update.h"

#include "frame/forms/grlmessage.h"
#include "frame/values/text.h"
#include "platform/network/http.h"
#include "platform/system/settings.h"
#include "platform/system/shell.h"
#include "support/productcode.h"
#include "support/protocol/zorcomaux.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QRegularExpression>
#include <QTimer>
#include <QXmlStreamReader>

static constexpr int Tries = 3;
static constexpr int PauseMs = 500;
static constexpr qint64 LargestAnnouncement = 64 << 10;

static bool IsSecure(const QUrl &url)
{
    return url.isValid() && url.scheme() == "https" && !url.host().isEmpty();
}

// The texts below <dados>, by their names. None when the document is not whole.
static QHash<QString, QString> ReadAnnouncement(const QByteArray &document)
{
    QHash<QString, QString> values;
    QXmlStreamReader xml(document);
    xml.readNextStartElement();
    while (xml.readNextStartElement()) {
        if (xml.name() != u"dados") {
            xml.skipCurrentElement();
            continue;
        }
        while (xml.readNextStartElement()) {
            const QString name = xml.name().toString();
            // A name that comes twice keeps its last text, because insert replaces the earlier
            // one.
            values.insert(name, xml.readElementText(QXmlStreamReader::SkipChildElements).trimmed());
        }
    }
    return xml.hasError() ? QHash<QString, QString>() : values;
}

Tcheck_update::Tcheck_update(const QString &userAgent, TStillWanted stillWanted)
    : m_userAgent(userAgent)
    , m_stillWanted(std::move(stillWanted))
    , m_site(WorkstationSetting("Enderecos/Atualizacoes").trimmed())
{
    // Without the closing slash, resolving would replace the last part of the path: "/upd" with
    // "K.xml" gives "/K.xml", but "/upd/" gives "/upd/K.xml". An empty setting ends up with
    // neither scheme nor host, so Online answers false.
    if (!m_site.path().endsWith('/'))
        m_site.setPath(m_site.path() + '/');
}

bool Tcheck_update::Online() const
{
    return IsSecure(m_site) && (!NeedsNetwork(m_site) || IsOnline());
}

std::optional<TLatestVersion> Tcheck_update::CheckVersion(const QString &productCode) const
{
    const QUrl address = m_site.resolved(QUrl(productCode + ".xml"));
    if (!IsSecure(address))
        return {};
    THttpAnswer answer;
    try {
        answer = SendHttp(
            {.url = address, .headers = {{"User-Agent", m_userAgent.toUtf8()}}, .largestAnswer = LargestAnnouncement},
            [this](qint64, qint64) { return m_stillWanted(); });
    } catch (const ETransferError &) {
        return {};
    }
    const QHash<QString, QString> values = ReadAnnouncement(answer.body);
    // It is shown to the user, so it cannot be any text.
    static const QRegularExpression version(R"(\A\d{1,9}(\.\d{1,9}){0,5}\z)");
    // One to six numbers of at most nine digits pass, so each fits an int: "4.12.0" does, "4.12b"
    // and an empty text do not.
    if (answer.status != 200 || !version.match(values["ultima_versao"]).hasMatch())
        return {};
    const auto secureAddress = [&](const char *name) {
        // A relative address counts from the announcement's own. The text must be tested for
        // emptiness as well, since an empty one resolves to the announcement itself, which would
        // pass as secure.
        const QUrl url = address.resolved(QUrl(values[name]));
        return !values[name].isEmpty() && IsSecure(url) ? url : QUrl();
    };
    return TLatestVersion{values["ultima_versao"], secureAddress("file_upd"), secureAddress("url_video")};
}

static void Pause()
{
    // A local event loop, unlike a sleep, keeps the windows painting and answering during the
    // wait.
    QEventLoop loop;
    QTimer::singleShot(PauseMs, &loop, &QEventLoop::quit);
    loop.exec();
}

void OfferNewVersion(QWidget *window)
{
    const QString ownVersion = QCoreApplication::applicationVersion();
    // The QPointer turns null if the window is destroyed while events run, so the test never
    // touches a dead widget.
    const auto wanted = [shown = QPointer(window)] { return shown && shown->isVisible(); };
    const Tcheck_update check(ownVersion + " - " + QCoreApplication::applicationName(), wanted);
    std::optional<TLatestVersion> latest;
    // The pause comes before the second and third attempts, so a failed last one adds no delay.
    for (int attempt = 0; attempt < Tries && !latest && wanted() && check.Online(); ++attempt) {
        if (attempt > 0)
            Pause();
        latest = check.CheckVersion(ProductCode);
    }
    if (!latest || !wanted() || CompareVersions(ownVersion, latest->lastVersion) <= 0)
        return;

    const QString news = "Existe uma nova versão (" + latest->lastVersion + ").\r\r";
    if (latest->fileUpd.isEmpty()) {
        ShowGrlMessage(news + "Contactar os serviços da Orvik para a obter.", GrlKind::Information);
        return;
    }
    // It comes unasked, between two keys of the user's.
    if (ShowGrlMessage(news + "Atualizar agora?", GrlKind::Confirmation, gbYes | gbNo | gbEnterNo) != mrYes)
        return;
    const QString file = latest->fileUpd.toString(QUrl::FullyEncoded);
    if (!OpenAddress(file))
        ShowGrlMessage("Não foi possível abrir o endereço da atualização:\r" + file, GrlKind::Error);
}
