/*
 * Loads, checks and stores the data that clients and suppliers share, without any window. A
 * TPartyKind supplies the table, key and column prefix, and PartyTexts ties each one-line text to
 * its column, size, control and caption. Reading, checking, writing and naming columns in errors
 * all walk that list, so a text added there reaches all of them. MovesDelivery must be asked
 * before WriteParty, because it compares the party with the record still stored.
 */
#include "masterdata/parties/party.h"

#include "certification/taxrules.h"
#include "frame/data/dataprotection.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "masterdata/cards/cardrules.h"

// The one object is built at the first call and shared by all callers. AddressTexts recognises
// clients by its address, so pass this reference on and never a copy, which would be treated as a
// supplier.
const TPartyKind &ClientKind()
{
    static const TPartyKind kind{"Cliente", "CLIENTES", "CODIGO_CLIENTE", "CLI", "CLI_CONTACTOS", "CC", 1};
    return kind;
}

const TPartyKind &SupplierKind()
{
    static const TPartyKind kind{"Fornecedor", "FORNECEDORES", "CODIGO_FORNECEDOR", "FORN", "FORN_CONTACTOS", "FC", 2};
    return kind;
}

// The two tables name the delivery columns differently and allow different lengths: a street may
// have 250 characters for a client but 100 for a supplier.
static QList<TPartyText> AddressTexts(const TPartyKind &kind, TPartyAddress &office, TPartyAddress &delivery)
{
    if (&kind == &ClientKind())
        return {{&office.street, "MORADA", 250, "FMorada", "Morada Sede"},
                {&office.locality, "LOCALIDADE", 150, "FLocalidade", "Localidade"},
                {&office.postalCode, "CODIGO_POSTAL", 50, "FCPostal", "Código Postal"},
                {&delivery.street, "MORADA_ENT", 250, "FMorada_Ent", "Morada Entr."},
                {&delivery.locality, "LOCAL_ENT", 150, "FLocalidade_Ent", "Localidade"},
                {&delivery.postalCode, "CPOSTAL_ENT", 50, "FCPostal_Ent", "Código Postal"}};
    return {{&office.street, "MORADA", 100, "FMorada", "Morada Sede"},
            {&office.locality, "LOCALIDADE", 50, "FLocalidade", "Localidade"},
            {&office.postalCode, "CODIGO_POSTAL", 30, "FCPostal", "Código Postal"},
            {&delivery.street, "LOCENTR_MORADA", 100, "FMorada_Ent", "Morada Local"},
            {&delivery.locality, "LOCENTR_LOCALIDADE", 50, "FLocalidade_Ent", "Localidade"},
            {&delivery.postalCode, "LOCENTR_CODIGO_POSTAL", 30, "FCPostal_Ent", "Código Postal"}};
}

// The entries point into the party that is passed in, so the list can both read and fill it, and
// must not outlive it.
QList<TPartyText> PartyTexts(const TPartyKind &kind, TParty &party)
{
    return QList<TPartyText>{{&party.name, "NOME", 100, "FNome", "Nome"},
                             {&party.taxNumber, "CONTRIBUINTE", 20, "FContribuinte", "NIF"},
                             {&party.phone, "TELEFONE", 20, "FTelefone", "Telefone"},
                             {&party.phone2, "TELEFONE2", 20, "FTelefone2", "Telefone 2"},
                             {&party.mobile, "TELEMOVEL", 20, "FTelem", "Telemóvel"},
                             {&party.fax, "FAX", 20, "FFax", "Fax"},
                             {&party.contact, "CONTACTO", 50, "FContacto", "Contacto"},
                             {&party.contactPhone, "CONT_TEL", 20, "FCTel", "Contacto telefone"},
                             {&party.contactMobile, "CONT_TELE", 20, "FCTele", "Contacto telemóvel"},
                             {&party.contactFax, "CONT_FAX", 20, "FCfax", "Contacto fax"},
                             {&party.email, "EMAIL", 100, "FEmail", "e-mail"},
                             {&party.webPage, "URL", 100, "FURL", "Página de Internet"},
                             {&party.iban, "NIB", 50, "FNIB", "IBAN/NIB"}}
           + AddressTexts(kind, party.office, party.delivery);
}

QString EmailToShow(const TParty &party)
{
    // The condition covers both tests before the question mark: an empty address is shown as
    // empty, and only an existing one without consent is replaced by the notice.
    return party.emailConsent || party.email.isEmpty() ? party.email : NoEmailConsent;
}

QString PartyDescription(const QString &name, const QString &taxNumber)
{
    // "Loja" with " 123 " gives "Loja (123)"; a number of blanks alone gives just "Loja".
    return taxNumber.trimmed().isEmpty() ? name : name + " (" + taxNumber.trimmed() + ")";
}

QString CountryCode(int country)
{
    return ReadValue("SELECT NAC_ABREV FROM LIVRO_NACION WHERE ID_NACION = :PAIS", {{"PAIS", country}}).toString();
}

int HomeCountry()
{
    return ReadValue(HomeCountryQuery).toInt();
}

bool IsTaxNumberWrong(const QString &taxNumber, int country)
{
    const QString typed = taxNumber.trimmed();
    // A number is wrong when NormalizeNIF turns it into the final consumer's. Somebody may also
    // type that number on purpose, so it is let through first. The cheap tests stand before
    // HomeCountry, which queries the database.
    return !typed.isEmpty() && typed != FinalConsumerNIF && country == HomeCountry()
           && NormalizeNIF(typed) == FinalConsumerNIF;
}

// Gaps are not filled: after 1, 2 and 5 comes 6. With no records MAX is NULL, which reads as 0 and
// gives 1. Nothing is reserved by asking, and CheckPartyNumber can tell whether the number has
// been taken since.
int NextPartyNumber(const TPartyKind &kind)
{
    const QString sql = "SELECT MAX(NUMERO) FROM " + kind.table + " WHERE ID_EMPRESA = :EMPRESA";
    return ReadValue(sql, {{"EMPRESA", CurrentCompanyId()}}).toInt() + 1;
}

void MakeCopy(const TPartyKind &kind, TParty &party)
{
    // Code 0 makes WriteParty insert a record instead of changing the one copied from.
    party.code = 0;
    party.number = NextPartyNumber(kind);
    // With the pseudonymised mark left on, LogCardAccess would skip the copy.
    party.emailConsent = party.pseudonymised = false;
    // A delivery address that only repeats the office's must follow the copy's own.
    if (party.delivery == party.office)
        party.delivery = {};
}

// When the record is not there, the party is left untouched and the answer is empty. Otherwise the
// whole row is returned too, so that a caller can take from it the columns that only its own kind
// has.
std::optional<TRow> ReadParty(const TPartyKind &kind, int code, TParty &party)
{
    const auto row = ReadRow("SELECT * FROM " + kind.table + " WHERE " + kind.key + " = :CODIGO", {{"CODIGO", code}});
    if (!row)
        return {};
    for (const TPartyText &text : PartyTexts(kind, party))
        *text.value = row->Text(text.column);
    party.code = code;
    party.number = row->Int("NUMERO");
    party.country = row->Int("ID_NACION");
    // The prefix makes this CLI_CONS_EMAIL for clients and FORN_CONS_EMAIL for suppliers.
    party.emailConsent = row->Flag(kind.prefix + "_CONS_EMAIL");
    party.paymentTerms = row->Int("CODIGO_COND_PAG");
    party.paymentMode = row->Int("CODIGO_MODO_PAG");
    party.shippingMode = row->Int("CODIGO_MODO_EXP");
    party.bank = row->Int("CODIGO_BANCO");
    party.discount = row->Number("DESCONTO");
    party.creditLimit = row->Number("LIMITE_CREDITO");
    party.active = row->Flag(kind.prefix + "_ATIVO");
    party.notes = row->Text("OBSERVACOES");
    party.pseudonymised = row->Flag(kind.prefix + "_PSEUDON");
    return row;
}

// Stops at the first refusal, which carries the control concerned. The party is not const because
// PartyTexts hands out pointers into it.
TVerdict CheckPartyTexts(const TPartyKind &kind, TParty &party)
{
    for (const TPartyText &text : PartyTexts(kind, party))
        if (const TVerdict refusal = CheckText(*text.value, text.size, text.caption, text.control))
            return refusal;
    return CheckText(party.notes, AnyTextSize, "Observações", "FObserv");
}

// Finds another record of the company with the same value. The party's own code is excluded, so
// saving it unchanged does not clash with itself. The column name becomes part of the statement
// and must be a fixed one; the value travels as a parameter.
static std::optional<TRow> OtherWith(const TPartyKind &kind, const TParty &party, const QString &column,
                                     const TSqlValue &value)
{
    return ReadRow("SELECT FIRST 1 NUMERO, NOME FROM " + kind.table + " WHERE ID_EMPRESA = :EMPRESA AND " + column
                       + " = :VALOR AND " + kind.key + " <> :CODIGO",
                   {{"EMPRESA", CurrentCompanyId()}, {"VALOR", value}, {"CODIGO", party.code}});
}

// May change the party: when the user agrees, it gets the next number, so the columns to write
// must be collected after this check. A refusal has no text, because the user has just answered
// the question, and names only the control.
TVerdict CheckPartyNumber(const TPartyKind &kind, TParty &party, TAsk &ask)
{
    if (!OtherWith(kind, party, "NUMERO", party.number))
        return {};
    if (!ask.Confirm(
            QString("O número de %1 \"%2\" já se encontra atribuído, deseja avançar para o próximo disponível?")
                .arg(kind.noun)
                .arg(party.number)))
        return TRefusal{{}, "FNumero"};
    party.number = NextPartyNumber(kind);
    return {};
}

TVerdict CheckSharedTaxNumber(const TPartyKind &kind, const TParty &party, TAsk &ask)
{
    // Parties without a tax number are not compared, or they would all clash with each other.
    const auto other =
        party.taxNumber.isEmpty() ? std::nullopt : OtherWith(kind, party, "CONTRIBUINTE", party.taxNumber);
    // The question is asked only when another record was found, and No is preset.
    if (!other
        || ask.Confirm(QString("O NIF \"%1\" já se encontra atribuído, deseja continuar?\r\r%2 %3: %4")
                           .arg(party.taxNumber, kind.noun, other->Text("NUMERO"), other->Text("NOME")),
                       TAsk::Preset::No))
        return {};
    return TRefusal{{}, "FContribuinte"};
}

TVerdict CheckEmailConsent(const TParty &party, TAsk &ask)
{
    // Asked only for a new party; later edits of a stored one pass without the question.
    if (party.code == 0 && !party.email.trimmed().isEmpty() && !party.emailConsent
        && !ask.Confirm("Foi indicado \"e-mail\" mas não foi indicado o consentimento para o seu uso.\r\r"
                        "Deseja continuar?"))
        return TRefusal{{}, "chkConsMail"};
    return {};
}

// Fills each blank part on its own. A delivery with only the locality "Porto", completed from "Rua
// A", "Lisboa", "1000", becomes "Rua A", "Porto", "1000".
static TPartyAddress Completed(TPartyAddress second, const TPartyAddress &first)
{
    for (QString TPartyAddress::*part : {&TPartyAddress::street, &TPartyAddress::locality, &TPartyAddress::postalCode})
        if ((second.*part).trimmed().isEmpty())
            second.*part = first.*part;
    return second;
}

bool StaysBehind(const TPartyAddress &second, const TPartyAddress &first, const TPartyAddress &storedSecond,
                 const TPartyAddress &storedFirst)
{
    // Suppose both addresses were stored as "Rua A" and the office is now "Rua B". A delivery
    // still at "Rua A" stays behind. One that was typed anew fails the second test, and a blank
    // one fails the last, since completing it gives the new office anyway.
    return storedSecond == storedFirst && second == storedSecond && Completed(second, first) != first;
}

std::optional<bool> MovesDelivery(const TPartyKind &kind, const TParty &party, TAsk &ask)
{
    // For a new party nothing is read and both stored addresses stay empty. StaysBehind is then
    // false whatever was typed, so no question appears.
    TParty stored;
    ReadParty(kind, party.code, stored);
    if (!StaysBehind(party.delivery, party.office, stored.delivery, stored.office))
        return false;
    // Yes and no come back as true and false. The party is const here, so moving the delivery is
    // left to the caller.
    return ask.ConfirmOrCancel("O local de entrega / descarga ainda é a morada antiga. Mudá-lo também?");
}

void CompleteDelivery(TParty &party)
{
    // A blank delivery is thus stored as a copy of the office, which is the state that StaysBehind
    // and MakeCopy look for later.
    party.delivery = Completed(party.delivery, party.office);
}

std::optional<int> KeyOrNull(int key)
{
    // NULL says that nothing is chosen, where a 0 would be a reference to a row.
    return key == 0 ? std::nullopt : std::optional(key);
}

// Takes the party by value because PartyTexts needs one it may modify, while the caller's stays as
// it is. The key, the company and the user columns are not included; WriteParty deals with them.
TParams PartyColumns(const TPartyKind &kind, TParty party)
{
    TParams columns{{"NUMERO", party.number},
                    {"ID_NACION", party.country},
                    {"CODIGO_COND_PAG", KeyOrNull(party.paymentTerms)},
                    {"CODIGO_MODO_PAG", KeyOrNull(party.paymentMode)},
                    {"CODIGO_MODO_EXP", KeyOrNull(party.shippingMode)},
                    {"CODIGO_BANCO", KeyOrNull(party.bank)},
                    {"DESCONTO", party.discount},
                    {"LIMITE_CREDITO", party.creditLimit},
                    {"OBSERVACOES", party.notes},
                    {kind.prefix + "_ATIVO", party.active},
                    {kind.prefix + "_CONS_EMAIL", party.emailConsent}};
    for (const TPartyText &text : PartyTexts(kind, party))
        columns.Set(text.column, *text.value);
    return columns;
}

static QString CaptionOf(const TPartyKind &kind, const QString &column)
{
    // Serves only to obtain the list; its values are not looked at.
    TParty any;
    for (const TPartyText &text : PartyTexts(kind, any))
        if (column == text.column)
            return text.caption;
    // Holds columns beyond those of PartyColumns too, as the kinds can add their own before
    // writing. A column found in neither place is named by itself.
    static const QHash<QString, QString> captions{{"NUMERO", "Número"},
                                                  {"TIPO", "Tipo"},
                                                  {"ID_NACION", "País"},
                                                  {"CLI_ID_NACION_SEDE", "País Sede"},
                                                  {"CLI_ID_NACION_ENT", "País Entrega"},
                                                  {"CODIGO_COND_PAG", "Cond. de pagam."},
                                                  {"CODIGO_MODO_PAG", "Modo de pagam."},
                                                  {"CODIGO_MODO_EXP", "Modo de exped."},
                                                  {"CODIGO_PRECARIO", "Preçário"},
                                                  {"CODIGO_VENDEDOR", "Vendedor"},
                                                  {"CODIGO_BANCO", "Banco"},
                                                  {"DESCONTO", "Desconto habitual"},
                                                  {"LIMITE_CREDITO", "Limite de crédito"},
                                                  {"SITUACAO_CREDITO", "Situação de crédito"},
                                                  {"OBSERVACOES", "Observações"}};
    return captions.value(column, column);
}

// For a stored record, before must hold the values as they were loaded, since the comparison with
// after decides which columns are written. For a new one it is not used.
int WriteParty(const TPartyKind &kind, int code, const TParams &before, TParams after)
{
    const QString editor = kind.prefix + "_EDIT_USER_ID";
    if (code == 0) {
        // A new record names its creator and has 0 as its editor until the first change.
        after.Add({{"ID_EMPRESA", CurrentCompanyId()}, {kind.prefix + "_NEW_USER_ID", CurrentUserCode()}, {editor, 0}});
        return InsertRow(kind.table, after, kind.key);
    }
    const TParams key{{kind.key, code}};
    // The changed columns and the editor's mark are written in one transaction, so neither is
    // committed without the other.
    TTransaction transaction;
    // The editor is recorded only when WriteChangedFields reports a change, so saving without
    // changes keeps the previous one.
    if (WriteChangedFields(kind.table, key, before, after,
                           [&kind](const QString &column) { return CaptionOf(kind, column); }))
        UpdateRow(kind.table, key, {{editor, CurrentUserCode()}});
    transaction.Commit();
    return code;
}

void LogCardAccess(const TPartyKind &kind, const TParty &party, TPartyAccess access, const QString &text)
{
    // Follows the order of TPartyAccess, which starts at 1, hence the - 1 below: Printed is 4 and
    // takes the fourth text, "Ficha impressa". A new access needs its text at the same place.
    static const char *const usual[] = {
        "Ficha inserida",     "Ficha editada", "Ficha consultada", "Ficha impressa", "Ficha exportada na impressão",
        "Registos exportados"};
    if (party.pseudonymised)
        return;
    LogDataProtection({.logType = int(access),
                       .description = text.isEmpty() ? usual[int(access) - 1] : text,
                       .entityId = party.code,
                       .entityType = kind.entityType,
                       .entityNif = party.taxNumber,
                       .entityName = party.name,
                       .state = 1});
}

// The saved party must already carry the code that WriteParty answered, because the log entry
// refers to it. For a new party, before is one with code 0; if its consent is off and the saved
// one's is on, two entries are written, the insertion and the consent.
void LogPartySaved(const TPartyKind &kind, const TParty &saved, const TParty &before)
{
    const TPartyAccess access = before.code == 0 ? TPartyAccess::Inserted : TPartyAccess::Edited;
    LogCardAccess(kind, saved, access);
    if (saved.emailConsent != before.emailConsent)
        LogCardAccess(kind, saved, access,
                      QString("Consentimento \"Envio de e-mail\" ") + (saved.emailConsent ? "atribuído" : "retirado"));
}
