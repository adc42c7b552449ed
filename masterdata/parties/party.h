#pragma once

#include "frame/ask.h"

#include <QList>

class TParams;
class TRow;

// What clients and suppliers have in common, without a window.

// The names under which one of the two is kept.
struct TPartyKind
{
    QString noun;  // "Cliente"
    QString table;
    QString key;
    QString prefix;  // of the columns that the two name apart
    QString contactsTable;
    QString contactsPrefix;
    int entityType;  // in the data-protection log
};
const TPartyKind &ClientKind();
const TPartyKind &SupplierKind();

struct TPartyAddress
{
    QString street = {};
    QString locality = {};
    QString postalCode = {};

    bool operator==(const TPartyAddress &) const = default;
};

// Keys of other tables are 0 for none.
struct TParty
{
    int code = 0;  // 0 = not stored yet
    int number = 0;
    QString name;
    QString taxNumber;
    int country = 0;
    TPartyAddress office;
    TPartyAddress delivery;
    QString phone, phone2, mobile, fax;
    QString contact, contactPhone, contactMobile, contactFax;
    QString email;
    bool emailConsent = false;
    QString webPage;
    int paymentTerms = 0;
    int paymentMode = 0;
    int shippingMode = 0;
    int bank = 0;
    QString iban;
    long double discount = 0;  // percent
    long double creditLimit = 0;
    bool active = true;
    QString notes;
    bool pseudonymised = false;  // by the data-protection program; never written here
};

// A one-line text of the record: where it is stored and where it is typed.
struct TPartyText
{
    QString *value;
    const char *column;
    int size;
    const char *control;
    const char *caption;
};
QList<TPartyText> PartyTexts(const TPartyKind &kind, TParty &party);

inline constexpr char NoEmailConsent[] = "<sem consentimento>";
// The address as lists and prints may show it.
QString EmailToShow(const TParty &party);
// "Nome (NIF)"
QString PartyDescription(const QString &name, const QString &taxNumber);

// Only Portuguese numbers can be told by their check digit. An empty one is not wrong.
bool IsTaxNumberWrong(const QString &taxNumber, int country);
// Two letters; empty for a country that is not there.
QString CountryCode(int country);
inline constexpr char HomeCountryQuery[] =
    "SELECT ID_NACION FROM LIVRO_NACION WHERE ID_EMPRESA = 0 AND NAC_ABREV = 'PT'";
int HomeCountry();
int NextPartyNumber(const TPartyKind &kind);
// Turns a stored record into a new one like it. A consent is personal and is not copied.
void MakeCopy(const TPartyKind &kind, TParty &party);

// The steps from which clients and suppliers put their loading, checking and writing together.
std::optional<TRow> ReadParty(const TPartyKind &kind, int code, TParty &party);
TVerdict CheckPartyTexts(const TPartyKind &kind, TParty &party);
TVerdict CheckPartyNumber(const TPartyKind &kind, TParty &party, TAsk &ask);
TVerdict CheckSharedTaxNumber(const TPartyKind &kind, const TParty &party, TAsk &ask);
TVerdict CheckEmailConsent(const TParty &party, TAsk &ask);
// Whether the second address is still the copy that an earlier save made of the first one, which has moved since.
bool StaysBehind(const TPartyAddress &second, const TPartyAddress &first, const TPartyAddress &storedSecond,
                 const TPartyAddress &storedFirst);
// Asks whether a delivery address that stays behind goes with the office. Nothing when the user gives up.
std::optional<bool> MovesDelivery(const TPartyKind &kind, const TParty &party, TAsk &ask);
// What is empty is the office's.
void CompleteDelivery(TParty &party);
TParams PartyColumns(const TPartyKind &kind, TParty party);
std::optional<int> KeyOrNull(int key);
// Inserts the record, or for a code changes the columns that differ. Answers the code. When somebody else has changed
// one of them meanwhile, the error names it.
int WriteParty(const TPartyKind &kind, int code, const TParams &before, TParams after);

// The data-protection log.
enum class TPartyAccess { Inserted = 1, Edited, Consulted, Printed, PrintExported, ListExported };
// Without a text, that of the access itself. What was pseudonymised is nobody's data and is not logged.
void LogCardAccess(const TPartyKind &kind, const TParty &party, TPartyAccess access, const QString &text = {});
// The save, and a consent that was given or withdrawn by it.
void LogPartySaved(const TPartyKind &kind, const TParty &saved, const TParty &before);
