#pragma once

#include "documents/clientdoc.h"
#include "documents/serieschoice.h"
#include "printing/settings/preferences.h"

#include <array>
#include <map>
#include <memory>

// A sales document, supplier order or subscription template while it is written, changed or looked at:
//
//     TSale sale = NewSale({.type = ClientType::Invoice}, ask);
//     Carrega_Cliente(sale, client, ask);
//     InsertArticleLine(sale, {.key = {article}}, ask);
//     if (const TVerdict refusal = IssueSale(sale, ask))
//         ...

inline constexpr char FinalConsumerName[] = "Consumidor final";

enum class TSaleMode { New, Consult, Edit };

struct TSaleCredit
{
    enum Control { None, Limited, Blocked };

    Control control = None;  // what an invoice has to pass
    QString text = {};       // empty for a supplier and without a client
    bool textInRed = false;
    bool amountsInRed = false;
    bool showsAmounts = false;
    long double limit = 0;
    long double inUse = 0;
};

// What the card of the client or supplier says that the document does not keep.
struct TSaleClient
{
    int number = 0;
    QString kind = {};
    long double discount = 0;    // the first discount of new lines
    bool hasHeadOffice = false;  // without one, a typed address is also the billing address
    TSaleCredit credit = {};
};

struct TRepeatedDiscount
{
    bool repeated = false;    // new lines start with it
    long double percent = 0;  // of the line that was checked last
};

struct TSale
{
    TSaleMode mode = TSaleMode::New;
    // Its lines hold prices as they are typed: with VAT where the company keeps them so.
    TClientDoc doc;
    TClientDoc loaded;  // as it is stored; empty for a new one
    // A pseudonymised document, or one whose seal fails, is neither changed nor printed.
    bool frozen = false;

    QDate WorkDay;       // when work on it began: the year of its number
    QDate recoveryDate;  // of the handwritten document that is being entered; else invalid

    // What the program proposed. While the document has the same, the user has named none.
    QDateTime proposedStart;  // of transport
    int proposedMode = 0;     // of payment

    TSaleClient client;
    TSeriesChoice series;  // while ChoosesSeries
    TReferenceKind referenceKind = TReferenceKind::Internal;
    int priceList = 0;
    std::optional<TLineVAT> exemption;  // of a document whose new lines are all exempt
    std::array<TRepeatedDiscount, 3> discounts = {};
    bool settleAtIssue = false;
    bool mayChangePrices = false;  // and discounts and VAT, and delete lines, without a supervisor

    // An import was made; there is no second one.
    bool imported = false;
    // The lines of documents of which compositions were taken, by code. They do not change any more.
    std::map<int, std::shared_ptr<const TDocLines>> compositions;
    // Of a debit note: the invoice that its lines refer to. Of credit notes too: why it is issued.
    int referencedDoc = 0;
    QString emissionReason;

    // The template that this invoice comes from, and its processing date, which the posting moves on.
    int subscription = 0;
    QDate subscriptionDate;

    // The stored copy of the pending bill that it was resumed from. Only the sale that ends that copy is issued.
    int resumedBill = 0;

    // What a posting was committing when the connection broke. It may be stored.
    std::optional<TClientDoc> unconfirmed;

    TClientType Type() const { return doc.type; }
    bool IsNew() const { return mode == TSaleMode::New; }
    bool IsTemplate() const { return doc.tables == TDocTables::Subscriptions; }
    bool IsSupplierOrder() const { return Type() == ClientType::SupplierOrder; }
    // The goods travel to the company: the client's address is where they are loaded.
    bool IsInbound() const { return BringsGoodsIn(Type()) || IsSupplierOrder(); }
    // Its lines name the units that leave or come back, by their serial numbers.
    bool FollowsUnits() const
    {
        return !IsTemplate() && !IsOneOf(Type(), {ClientType::Quote, ClientType::Order, ClientType::SupplierOrder});
    }
    bool InRecovery() const { return recoveryDate.isValid(); }
    QDate DocDate() const { return InRecovery() ? recoveryDate : WorkDay; }
    bool ChoosesSeries() const { return IsTemplate() || (IsNew() && !IsSupplierOrder()); }
    bool OffersSettlement() const { return IsNew() && Type() == ClientType::Invoice && !IsTemplate() && !InRecovery(); }
    // The client, the lines and the exchange rate of what was signed or communicated stay as they are.
    bool LinesEditable() const;
};

struct TNewSale
{
    TClientType type = ClientType::Invoice;
    QDate recoveryDate = {};
    bool isTemplate = false;
};
// With the day's dates, the company's loading address, the preferences and the proposed series.
TSale NewSale(const TNewSale &what, TAsk &ask);
// Nothing when there is no such document. One that is frozen opens for consulting only.
std::optional<TSale> OpenSale(int code, TSaleMode mode, TAsk &ask, bool isTemplate = false);

// The reference kind, project, price list, seller and terms that the preferences name, where these are still in use.
void LoadDefaults(TSale &sale);
// Each of the keys replaces the sale's own, if the company still uses its record.
void ApplyTerms(TSale &sale, const TSalesPreferences &keys);
// The defaults, then the client (of a supplier order the supplier) with its addresses, terms and credit. 0 = none.
void Carrega_Cliente(TSale &sale, int code, TAsk &ask);
// The client's credit as it is now, for the sale's type.
void RefreshCredit(TSale &sale);
// The series that suit the sale today, with the proposed one.
void LoadSaleSeries(TSale &sale, TAsk &ask);

// Gives the due date too, except where that is a date of delivery. 0 = none.
void SetPaymentTerm(TSale &sale, int term);
// A date of the user's own, never before the issue date; it takes the payment term's place.
void SetDueDate(TSale &sale, const QDate &date);
// The loading date and the due date follow. For templates, and when the day changes.
void SetIssueDate(TSale &sale, const QDate &date);
// An hour from now for a guide, which has yet to be announced and printed; now for other documents.
void ProposeTransportStart(TSale &sale, const QDateTime &now);
// Whether the payment mode has a bank and a date.
bool NamesCheque(const QString &description);
