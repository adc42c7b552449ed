/*
 * Works out the values that are reported of a document from its stored fields, so that files, web
 * services and the QR code agree. Most functions choose the best source that is filled in and fall
 * back on another. BuyerTaxId needs a fixed order: first the number, then its country, and only
 * then the form that the number takes in that country. OriginOf reads the document that a line
 * came from.
 */
#include "documents/reported.h"

#include "certification/sending.h"
#include "certification/taxrules.h"
#include "documents/print/printtexts.h"
#include "frame/start/session.h"
#include "frame/values/period.h"
#include "platform/text/moment.h"

#include <QRegularExpression>

std::optional<TATOutcome> SendingOutcome(const TClientDoc &doc)
{
    // No state means never sent, which differs from a state with an empty log, passed on as 0.
    if (!doc.sendState)
        return {};
    return OutcomeInRun(doc.type, doc.issueDate, *doc.sendState, doc.sendLog.value_or(0));
}

QString DeclaredVATRemark(const QString &verb, const QDate &day)
{
    // The server's clock decides. For a day in March the text stays empty up to the 31st and
    // appears from 1 April.
    if (MonthOf(day).to >= ServerNow().date())
        return {};
    return "\r\rO seu IVA " + verb + ' ' + day.toString("MM-yyyy")
           + ": se já o declarou, essa declaração tem de ser corrigida.";
}

QDateTime EntryMoment(const TClientDoc &doc)
{
    return doc.issue.registered.isValid() ? doc.issue.registered : MomentOf(doc.issueDate);
}

QDateTime MovementStart(const TClientDoc &doc)
{
    // Falls back twice: to the moment of registration, then to the day of issue. TaxPointDate
    // skips the moment of registration, which may be on another day.
    return doc.transportStart.isValid() ? doc.transportStart : EntryMoment(doc);
}

QDate TaxPointDate(const TClientDoc &doc)
{
    return doc.transportStart.isValid() ? doc.transportStart.date() : doc.issueDate;
}

long double GrossTotal(const TClientDoc &doc)
{
    return doc.totals.total.first + doc.ExemptDiscounts().first + doc.totals.withholding.first;
}

QString VehicleOf(const TClientDoc &doc)
{
    // Older data hold the empty mask of the field.
    return doc.vehicle == "________" ? QString() : doc.vehicle;
}

QString SaftPostalCode(const QString &text)
{
    static const QRegularExpression noDigit("^[^1-9]+|[^0-9]");
    // Drops everything before the first digit from 1 to 9, then all else that is no digit, and
    // fills up or cuts to seven: "P-4400" becomes "4400-000", and an empty text "0000-000".
    return QString(text).remove(noDigit).leftJustified(7, '0', true).insert(4, '-');
}

int CardCountry(const TClientDoc &doc)
{
    return doc.type == ClientType::SupplierOrder
               ? Lookup("ID_NACION", "FORNECEDORES", "CODIGO_FORNECEDOR", doc.client).toInt()
               : Lookup("ID_NACION", "CLIENTES", "CODIGO_CLIENTE", doc.client).toInt();
}

static QString TaxCountry(const TClientDoc &doc, const QString &number)
{
    const auto codeOf = [](int country) {
        return country == 0 ? QString()
                            : LookupText("NAC_ABREV", "LIVRO_NACION", "ID_NACION", country).trimmed().toUpper();
    };
    // Nobody gave this number, so the client's card, which may change, has no say in what was printed.
    if (number == FinalConsumerNIF) {
        const QString billed = codeOf(doc.billing.country);
        return billed.isEmpty() ? "PT" : billed;
    }
    // The country kept with the document goes before that of the card, which is read only when
    // none was kept. A foreign one settles the matter; Portugal or nothing leads on to the check
    // of the number and the billing address.
    const QString own = codeOf(doc.taxCountry != 0 ? doc.taxCountry : CardCountry(doc));
    if (!own.isEmpty() && own != "PT")
        return own;
    // Older data have foreigners whom only their address tells.
    const QString billed = NormalizeNIF(number) == number ? QString() : codeOf(doc.billing.country);
    // A number that NormalizeNIF leaves unchanged counts as Portuguese, and the address is not
    // asked.
    return billed.isEmpty() ? "PT" : billed;
}

TBuyerTaxId BuyerTaxId(const TClientDoc &doc)
{
    const QString stored = doc.taxNumber.trimmed().isEmpty() ? FinalConsumerNIF : doc.taxNumber.trimmed();
    const QString country = TaxCountry(doc, stored);
    // If nothing is left of the number, the final consumer's takes its place, but the country
    // found for it stays.
    const QString number = NormalizeNIF(stored, country);
    return {country, number.isEmpty() ? FinalConsumerNIF : number};
}

int OriginCode(const TDocLine &line, bool ofWorkingDoc)
{
    // Work sheets are not reported, and their codes would be taken for those of other documents.
    if (line.source.IsWorkSheet())
        return 0;
    return ofWorkingDoc ? line.source.doc : line.source.associated;
}

std::optional<TOrigin> OriginOf(int code, bool asReproduced)
{
    if (code <= 0)
        return {};
    const auto row =
        ReadRow("SELECT CODIGO_TIPO, NUMERO, DATA_EMISSAO, HASHCONTROL FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC",
                {{"DOC", code}});
    if (!row)
        return {};
    // What follows the first hyphen is the reference of the document copied: "1-FTM A/15" gives
    // "FTM A/15". Without a hyphen it is empty, and the document goes by its own number.
    const QString reproduced = asReproduced ? row->Text("HASHCONTROL").trimmed().section('-', 1).left(40) : QString();
    const TClientDoc id{.type = TClientType(row->Int("CODIGO_TIPO")), .issue = {.number = row->Large("NUMERO")}};
    return TOrigin{reproduced.isEmpty() ? DocIdText(id) : reproduced, row->Date("DATA_EMISSAO")};
}
