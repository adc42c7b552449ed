/*
 * Asks the European VAT register about a tax number over HTTP and turns its JSON answer into a
 * name and a split address. LookUpCompany is the path with a user: it normalises the number,
 * checks the country, asks through AskRegister and returns only what the user has confirmed.
 * vies_CheckVat sends the request without asking or telling anything and reports trouble by
 * throwing, which AskRegister turns into messages.
 */
#include "masterdata/parties/vies.h"

#include "certification/taxrules.h"
#include "frame/forms/progress.h"
#include "masterdata/weblinks.h"
#include "platform/network/http.h"
#include "platform/system/shell.h"
#include "platform/text/foreign.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

QString ViesCountry(const QString &countryCode)
{
    static const QStringList members =
        QString("AT BE BG CY CZ DE DK EE EL ES FI FR HR HU IE IT LT LU LV MT NL PL PT RO SE SI SK XI").split(' ');
    // Greece goes in as GR and comes out as EL; EL itself is accepted too. The comparison is
    // case-sensitive, so "pt" gives an empty string.
    const QString code = countryCode == "GR" ? "EL" : countryCode;
    return members.contains(code) ? code : QString();
}

static QString Told(const QJsonValue &value)
{
    // A missing value or one that is not a string becomes empty here, just as the "---"
    // placeholder does.
    const QString text = value.toString().trimmed();
    return text == "---" ? QString() : text;
}

// The address comes as the lines of an envelope. The last has postal code and town; Portugal puts the locality on the
// line before it.
static TPartyAddress SplitAddress(const QString &envelope, const QString &country)
{
    // Group 1 is the postal code, group 2 the town, which may be missing. "1000-001 LISBOA" gives
    // "1000-001" and "LISBOA"; "1012AB AMSTERDAM" gives "1012AB" and "AMSTERDAM".
    static const QRegularExpression lastLine(R"(^((?:[A-Z]{1,2}-)?\d{2,6}(?:[- ]\d{2,3})?(?:[A-Z]{2})?)(?: (.+))?$)");
    QStringList lines;
    for (const QString &line : envelope.split('\n'))
        if (!line.trimmed().isEmpty())
            lines << ForeignLine(line).simplified();
    TPartyAddress address;
    // With no lines, value(-1) yields an empty string instead of reading out of range. A single
    // line is kept as the street even if it looks like a postal code.
    if (const auto match = lastLine.match(lines.value(lines.size() - 1)); lines.size() > 1 && match.hasMatch()) {
        lines.removeLast();
        address.postalCode = match.captured(1);
        // "RUA A 1", "BAIRRO B", "1000-001 LISBOA" gives the locality "BAIRRO B" and the street
        // "RUA A 1". With only one line left above the code, that line stays the street and the
        // locality is "LISBOA".
        address.locality = country == "PT" && lines.size() > 1 ? lines.takeLast() : match.captured(2);
    }
    address.street = lines.join(", ");
    return address;
}

TviesResponse vies_CheckVat(const QString &viesCountry, const QString &vatNumber, const TTransferProgress &progress,
                            int timeoutSeconds)
{
    const QJsonObject question{{"countryCode", viesCountry}, {"vatNumber", vatNumber}};
    const THttpAnswer answer =
        SendHttp({.url = ViesUrl(),
                  .method = "POST",
                  .headers = {{"Content-Type", "application/json"}, {"Accept", "application/json"}},
                  .body = QJsonDocument(question).toJson(QJsonDocument::Compact),
                  .timeoutSeconds = timeoutSeconds},
                 progress);
    const QJsonDocument said = ReadForeignJson(answer.body);
    // An answer without errorWrappers leads through undefined values to an empty string, which
    // means no failure.
    const QString failure = said["errorWrappers"][0]["error"].toString();
    // Must come before the general test below, which would throw. The empty response has Valid
    // false, so the caller treats the number as unregistered.
    if (failure == "INVALID_INPUT")
        return {};
    if (!failure.isEmpty() || answer.status == 429 || answer.status == 503)
        throw ETransferError(ETransferError::Other, "O serviço VIES está ocupado ou indisponível.");
    // toBool would read a missing "valid" as false, and a garbled answer would pass for an
    // unregistered company.
    if (!answer.Ok() || !said["valid"].isBool())
        throw ETransferError(ETransferError::Other, "O serviço VIES deu uma resposta inesperada.");
    return {.Valid = said["valid"].toBool(),
            .VatNumber = said["vatNumber"].toString(vatNumber),
            .Name = ForeignLine(Told(said["name"])).simplified(),
            .Address = SplitAddress(Told(said["address"]), viesCountry)};
}

static std::optional<TviesResponse> AskRegister(const QString &viesCountry, QString number, TAsk &ask)
{
    try {
        TProgress progress("A pesquisar o NIF no VIES...", {}, TProgress::CanCancel);
        // Works on a copy, so the caller's number keeps its punctuation: "123.456-78" is sent as
        // "12345678".
        number.removeIf([](QChar c) { return c.isSpace() || c == '.' || c == '-'; });
        return vies_CheckVat(viesCountry, number, [&progress](qint64, qint64) {
            progress.Step(0);
            return !progress.Cancelled();
        });
    } catch (const ETransferError &error) {
        const bool unreachable = error.GetKind() == ETransferError::NoConnection;
        // The progress object is destroyed before this handler runs, so it is gone when a message
        // appears. Cancelling stays silent, as the user did it himself.
        const QString reason =
            unreachable ? "O serviço VIES não responde. Verificar a ligação à internet." : error.Text();
        if (unreachable && !IsOnline())
            ask.Tell("Não foi detetada ligação à internet.");
        else if (error.GetKind() != ETransferError::Cancelled)
            ask.Tell("Erro ao efetuar a pesquisa.\r" + reason + "\r\rTentar novamente.", TAsk::Tone::Error);
        return {};
    }
}

std::optional<TviesResponse> LookUpCompany(QString &taxNumber, const QString &countryCode, TAsk &ask)
{
    const QString country = countryCode.isEmpty() ? "PT" : countryCode;
    const QString number = NormalizeNIF(taxNumber, country);
    if (number.isEmpty() || (number == FinalConsumerNIF && country == "PT")) {
        ask.Tell("\"NIF\" inválido para pesquisar.");
        return {};
    }
    // Handed back before the country is checked or the register asked, so the normal form stays
    // even when the search fails or the user declines.
    taxNumber = number;
    if (ViesCountry(country).isEmpty()) {
        ask.Tell("“Pais\" não suportado na pesquisa.");
        return {};
    }
    const auto found = AskRegister(ViesCountry(country), number, ask);
    if (!found)
        return {};
    if (!found->Valid) {
        ask.Tell("\"NIF\" não foi identificado como empresa.");
        return {};
    }
    const TPartyAddress &address = found->Address;
    // A name or a street alone is enough to go on to the confirmation.
    if (found->Name.isEmpty() && address.street.isEmpty()) {
        ask.Tell("O \"NIF\" " + found->VatNumber + " é válido, mas este país não divulga o nome nem a morada.",
                 TAsk::Tone::Information);
        return {};
    }
    const bool confirmed =
        ask.Confirm("Confirma os dados indicados para o \"NIF\" " + found->VatNumber + ":\r\r• Nome:\r" + found->Name
                    + "\r\r• Morada:\r" + address.street + "\r\r• Localidade:\r" + address.locality
                    + "\r\r• Código Postal:\r" + address.postalCode);
    return confirmed ? found : std::nullopt;
}
