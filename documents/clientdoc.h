#pragma once

#include "documents/totals.h"
#include "frame/ask.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"

// A row of DOC_CAB_CLI with its lines, as a value: sales documents, supplier orders, and the headers of receipts and
// account entries. It holds keys, not descriptions.

// The twin tables in which one may lie.
enum class TDocTables { Issued, Subscriptions, PendingBills };
// "", "_AV" or "_TMP".
QString TableSuffix(TDocTables tables);

struct TAddress
{
    QString street = {};
    QString town = {};
    QString postalCode = {};
    int country = 0;  // LIVRO_NACION.ID_NACION

    bool operator==(const TAddress &) const = default;
};

// What a document gets when it is issued, once and for all.
struct TIssue
{
    qint64 number = 0;  // of a subscription: the code of its period
    QDateTime registered = {};
    QDateTime moment = {};  // the issue date with the time of registration
    int user = 0;
    QString workstation = {};
    int programVersion = 0;
    int registration = 0;  // SERIES_VAL.SRSV_ID
    QString atcud = {};
    QString hash = {};
    QString hashControl = {};

    bool operator==(const TIssue &) const = default;
};

// What buyers ask for on electronic invoices: DOC_CAB_CLI_EXTRA.
struct TEInvoiceTexts
{
    QString commitment = {};
    QString frameworkAgreement = {};
    QString contract = {};
    QString purchaseOrder = {};
    QString buyerCode = {};
    QString unloadingDate = {};  // dd-MM-yyyy

    bool operator==(const TEInvoiceTexts &) const = default;
};

struct TCheque
{
    QString bank = {};
    QString number = {};  // with other modes of payment: a description
    QDate date = {};

    bool operator==(const TCheque &) const = default;
};

struct TExemptDiscount
{
    long double percent = 0;
    TMoney amount = {};

    bool operator==(const TExemptDiscount &) const = default;
};

// Who did something to a document, and when; nobody when the moment is invalid.
struct TDeed
{
    std::optional<int> user = {};
    QDateTime moment = {};

    bool operator==(const TDeed &) const = default;
};

struct TClientDoc
{
    TDocTables tables = TDocTables::Issued;
    int code = 0;  // 0 until it is stored
    int company = 0;
    TClientType type = ClientType::None;
    TDocState state = DocState::Open;
    int series = 0;
    int seriesKind = 0;
    QDate issueDate = {};
    QDate dueDate = {};
    TIssue issue = {};

    int client = 0;  // 0: the final consumer; of a supplier order the supplier
    QString name = {};
    QString taxNumber = {};
    int taxCountry = 0;  // that of the client's card at the issue; 0 in older data
    TAddress billing = {};
    TAddress delivery = {};
    TAddress loading = {};

    int project = 0;
    int salesman = 0;
    int paymentTerm = 0;
    int paymentMode = 0;
    int shippingMode = 0;
    TCheque cheque = {};
    QString clientReference = {};
    QString notes = {};
    QString vehicle = {};
    QDateTime transportStart = {};
    QString transportCode = {};  // given by the tax authority
    TEInvoiceTexts eInvoice = {};

    TDocLines lines = {};  // their pricing has the document's exchange rate
    TDocTotals totals = {};
    std::array<TExemptDiscount, 3> exemptDiscounts = {};
    int splitParts = 1;
    long double splitPartValue = 0;
    std::optional<int> table = {};  // of a pending bill: its slot
    long double change = 0;

    TMoney settled = {};
    QString importState = "N";          // into later documents: "N" nothing, "P" partly, "S" all
    std::optional<int> sendState = {};  // EST_ENV_DIR
    std::optional<int> sendLog = {};    // LOG_ENV_DIR; alone, it tells of a file that awaits its answer
    int associated = 0;                 // DOC_ASS
    bool printed = false;
    bool pseudonymised = false;
    TDeed edited = {};
    TDeed cancelled = {};
    QString cancelReason = {};
    QDateTime subscriptionCreated = {};
    QDate subscriptionEnd = {};

    TMoney ExemptDiscounts() const;
    // To the tax authority, with or without success.
    bool WasSent() const { return sendState || sendLog > 0; }
    bool operator==(const TClientDoc &) const = default;
};

// With lines, which are without VAT, and serial numbers. Nothing is computed anew.
std::optional<TClientDoc> LoadClientDoc(int code, TDocTables tables = TDocTables::Issued);
// The same without lines.
std::optional<TClientDoc> LoadClientDocHeader(int code, TDocTables tables = TDocTables::Issued);
// Whether a document is there that a posting was committing when the connection broke.
bool WasCommitted(const TClientDoc &written);
// Issued documents without lines, one at a time. The condition may end in ORDER BY and knows the header as D.
void ForEachClientDocHeader(const QString &condition, const TParams &params,
                            const std::function<void(const TClientDoc &)> &visit);

// The writers serve the work of a posting. They store lines without VAT and leave serial numbers to their own routines.

// Notes in the document by whom, where and when it is issued.
void NoteIssuer(TClientDoc &doc, const QDateTime &now);
// That, and its number, ATCUD and signature, by its type, series, date and totals. copyOf: see CopiedReference.
[[nodiscard]] TVerdict StampClientDoc(TClientDoc &doc, const QString &copyOf, const QDateTime &now);
// Header and lines; the document and its lines get their codes.
void InsertClientDoc(TClientDoc &doc);
// The header's columns that differ.
void UpdateClientDocHeader(const TClientDoc &stored, const TClientDoc &doc);
// Stored lines keep their codes, and so their places before new ones.
void ReplaceClientDocLines(TClientDoc &doc);
