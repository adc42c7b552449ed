/*
 * Keeps the integration settings, accounts and signing token as application properties whose names
 * end in the company number. The switches are stored for everybody, the accounts and the token
 * without that owner and enciphered. A new Multicert account also empties the stored token, which
 * belonged to the account before. Failed writes become EDatabaseError, so that a transaction is
 * left before its commit.
 */
#include "atcomm/einvoice/platforms/platformsettings.h"

#include "certification/storedsecret.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

static const QString Settings = "Settings_";
static const QString Account = "Auth_";
static const QString Token = "MulticertToken_";

static QString OfCompany(const QString &name)
{
    return name + QString::number(CurrentCompanyId());
}

static void Require(bool stored)
{
    if (!stored)
        throw EDatabaseError(EDatabaseError::Other, "Não foi possível gravar a configuração das integrações.");
}

static QString Encipher(const QString &secret)
{
    return EncipherSecret(secret, PassPhrase::Platforms);
}

static QString Decipher(const QString &stored)
{
    return DecipherSecret(stored, PassPhrase::Platforms);
}

// Gives lines such as "ST1=1", which callers look up whole. A switch that was never stored is
// found in no line and so counts as off.
static QStringList LoadSwitches(const QString &platform)
{
    return GetAppProp(OfCompany(platform + Settings), AppPropOwner::Everybody).prop1.remove('\r').split('\n');
}

static void SaveSwitches(const QString &platform, std::initializer_list<bool> switches)
{
    QStringList lines;
    // The number comes from the position: true, false, true is stored as ST1=1, ST2=0, ST3=1. The
    // order of the list is therefore part of the stored format, and a new switch must go at its
    // end.
    for (const bool on : switches)
        lines << QString("ST%1=%2").arg(lines.size() + 1).arg(int(on));
    Require(SetAppProp(OfCompany(platform + Settings), {lines.join("\r\n")}, AppPropOwner::Everybody));
}

TEInvoiceFlags LoadEInvoiceSettings()
{
    const QStringList saphety = LoadSwitches(Platform::Saphety);
    const QStringList multicert = LoadSwitches(Platform::Multicert);
    return {.saphety = saphety.contains("ST1=1"),
            .saphetyPdf = saphety.contains("ST2=1"),
            .saphetyXml = saphety.contains("ST3=1"),
            .multicert = multicert.contains("ST1=1"),
            .multicertDefault = multicert.contains("ST4=1")};
}

void SaveEInvoiceSettings(const TEInvoiceFlags &flags)
{
    // Fixed values that fill ST2 and ST3, so that multicertDefault lands on ST4, where
    // LoadEInvoiceSettings and PdfSigning look for it.
    constexpr bool SignsPdf = true;
    constexpr bool SignsXml = false;
    SaveSwitches(Platform::Saphety, {flags.saphety, flags.saphetyPdf, flags.saphetyXml});
    SaveSwitches(Platform::Multicert, {flags.multicert, SignsPdf, SignsXml, flags.multicertDefault});
}

TPdfSigning PdfSigning()
{
    // The preset counts only while the service itself is on; ST4=1 with ST1=0 still gives Off.
    const QStringList multicert = LoadSwitches(Platform::Multicert);
    return !multicert.contains("ST1=1")  ? TPdfSigning::Off
           : multicert.contains("ST4=1") ? TPdfSigning::Preset
                                         : TPdfSigning::Offered;
}

TPlatformAccount GetPlatformCredentials(const QString &platform)
{
    const TAppProps stored = GetAppProp(OfCompany(platform + Account));
    return {Decipher(stored.prop1), Decipher(stored.prop2)};
}

void SetPlatformCredentials(const QString &platform, const TPlatformAccount &account)
{
    // The comparison must come before the new account is stored. Saving the same account again
    // keeps its token.
    if (platform == Platform::Multicert && account != GetPlatformCredentials(platform))
        SaveSigningToken({});
    Require(SetAppProp(OfCompany(platform + Account), {Encipher(account.user), Encipher(account.password)}));
}

void MoveOldPlatformCredentials()
{
    const QString name = OfCompany("Saphety_");
    try {
        const TAppProps old = GetAppProp(name);
        // This is also how the property looks once it has been moved, so later starts end here.
        if (old.prop1.isEmpty() && old.prop2.isEmpty())
            return;
        // Storing the enciphered copy and emptying the old property belong together; otherwise a
        // failure between them could leave the account in both places.
        TTransaction transaction;
        SetPlatformCredentials(Platform::Saphety, {old.prop1, old.prop2});
        Require(SetAppProp(name, {}));
        transaction.Commit();
    } catch (const EDatabaseError &error) {
        qWarning("The older Saphety account was not moved: %s", error.what());
    }
}

void ClearPlatformCredentials()
{
    // The names lack the company number, so STARTING WITH finds those of every company, and no
    // owner is asked for. The token is deleted from two tables because its expiry is kept in
    // APP_PROPS and its text in APP_PROPS_HUGE.
    for (const QString &name : {Platform::Saphety + Account, Platform::Multicert + Account, Token})
        ExecSQL("DELETE FROM APP_PROPS WHERE PROPNAME STARTING WITH :NAME", {{"NAME", name}});
    ExecSQL("DELETE FROM APP_PROPS_HUGE WHERE PROPNAME STARTING WITH :NAME", {{"NAME", Token}});
}

TSigningToken LoadSigningToken()
{
    return {Decipher(GetAppPropHuge(OfCompany(Token))),
            QDateTime::fromString(GetAppProp(OfCompany(Token)).prop1, Qt::ISODate)};
}

void SaveSigningToken(const TSigningToken &token)
{
    // Token and expiry are stored apart and must change together, or an old token could be taken
    // for one that still lasts. An empty TSigningToken writes an empty date, which
    // LoadSigningToken reads back as invalid.
    TTransaction transaction;
    Require(SetAppPropHuge(OfCompany(Token), Encipher(token.token)));
    Require(SetAppProp(OfCompany(Token), {token.expires.toString(Qt::ISODate)}));
    // Older versions kept one for everybody, in the clear.
    ExecSQL("DELETE FROM APP_PROPS_HUGE WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME",
            {{"OWNER", AppPropOwner::Everybody}, {"NAME", OfCompany(Token)}});
    transaction.Commit();
}
