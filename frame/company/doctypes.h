#pragma once

#include <QString>

#include <algorithm>
#include <initializer_list>

// The codes of TIPOS_DOCUMENTO and ESTADOS by name, and the lists of types that rules share. Client and supplier types
// are two enums: the same code moves stock in opposite directions.

using TCodes = std::initializer_list<int>;

// What DOC_CAB_CLI holds.
namespace ClientType {
enum Code : int {
    None = 0,
    Invoice = 1,
    CashSale = 2,  // no longer issued
    DebitNote = 3,
    CreditNote = 4,
    Quote = 5,
    ProForma = 6,
    TransportGuide = 7,
    DeliveryGuide = 8,
    ReturnNote = 9,
    InternalOut = 10,
    InternalIn = 11,
    SalesTicket = 12,  // no longer issued
    Receipt = 13,
    Order = 14,
    SimplifiedInvoice = 16,
    InvoiceReceipt = 17,  // never issued here
    SupplierOrder = 24,
    ComposedArticle = 31,
    ComposedComponents = 32,
    DecomposedArticle = 33,
    DecomposedComponents = 34,
    CashVATRectification = 40,
    Compensation = 89,
    OldReceipt = 91,
    DebitEntry = 92,
    CreditEntry = 93,
    ImportExpense = 95,
    ConsignmentGuide = 96,
    WorkSheet = 97,  // numbered like a document, kept in OBRAS
};

// Accompany goods on their way, and are announced to the tax authority.
inline constexpr TCodes Guides{TransportGuide, DeliveryGuide, ReturnNote, ConsignmentGuide};
// Charge or credit a sale.
inline constexpr TCodes Invoicing{Invoice, CashSale, DebitNote, CreditNote, SalesTicket, SimplifiedInvoice};
// Stay open in the client's account until they are settled.
inline constexpr TCodes Owed{Invoice, DebitNote, CreditNote};
// Settle those.
inline constexpr TCodes Receipts{Receipt, Compensation};
// Stand in the account by their amount alone.
inline constexpr TCodes WithoutLines{DebitEntry, CreditEntry, ImportExpense};
// Whoever looks for changed documents takes the others' seals for granted.
inline constexpr TCodes Unsealed{SupplierOrder,     ComposedArticle,      ComposedComponents,
                                 DecomposedArticle, DecomposedComponents, OldReceipt,
                                 DebitEntry,        CreditEntry,          ImportExpense};
}  // namespace ClientType
using TClientType = ClientType::Code;

// What DOC_CAB_FORN holds.
namespace SupplierType {
enum Code : int {
    None = 0,
    Invoice = 1,
    CashPurchase = 2,
    DebitNote = 3,
    CreditNote = 4,
    DeliveryGuide = 8,
    ReturnNote = 9,
    InvoiceReceipt = 17,  // never issued here
    InternalIn = 21,
    InternalOut = 22,
    Payment = 90,
    ConsignmentGuide = 96,
};

// Charge or credit a purchase.
inline constexpr TCodes Invoicing{Invoice, CashPurchase, DebitNote, CreditNote, InvoiceReceipt};
// Stay open in the supplier's account until they are paid.
inline constexpr TCodes Owed{Invoice, DebitNote, CreditNote};
}  // namespace SupplierType
using TSupplierType = SupplierType::Code;

namespace DocState {
enum Code : int {
    Inactive = 0,  // subscription templates only
    Open = 1,
    Settled = 3,
    PartlySettled = 4,
    Closed = 5,
    Cancelled = 6,
};

inline constexpr TCodes Unsettled{Open, PartlySettled};
}  // namespace DocState
using TDocState = DocState::Code;

// DOC_SERIES.SRS_TIPO, and CODIGO_SUBTIPO of the documents of a series.
namespace SeriesKind {
enum Code : int {
    Normal = 0,
    SpecialVAT = 1,
    CashVAT = 2,
    Copy = 100,
    ManualCopy = 101,
    CashVATCopy = 102,
    ManualCashVATCopy = 103,
};

// The VAT of their documents waits for the payment.
inline constexpr TCodes OfCashVAT{CashVAT, CashVATCopy, ManualCashVATCopy};
}  // namespace SeriesKind

constexpr bool IsOneOf(int code, TCodes codes)
{
    return std::ranges::find(codes, code) != codes.end();
}

// "(1, 3, 4)", to follow IN.
inline QString SQLList(TCodes codes)
{
    QString list;
    for (const int code : codes)
        list += (list.isEmpty() ? "" : ", ") + QString::number(code);
    return '(' + list + ')';
}

constexpr bool BringsGoodsIn(TClientType type)
{
    using namespace ClientType;
    return IsOneOf(type, {CreditNote, ReturnNote, InternalIn});
}

constexpr bool BringsGoodsIn(TSupplierType type)
{
    using namespace SupplierType;
    return !IsOneOf(type, {CreditNote, ReturnNote, InternalOut});
}

constexpr bool IsTransportDoc(TClientType type)
{
    return IsOneOf(type, ClientType::Guides);
}

// By any attempt, whatever the tax authority answers. A consignment stays open until the user closes it, as its goods
// are still out.
constexpr bool ClosesWhenCommunicated(TClientType type)
{
    return IsTransportDoc(type) && type != ClientType::ConsignmentGuide;
}

constexpr bool IsInvoicingDoc(TClientType type)
{
    return IsOneOf(type, ClientType::Invoicing);
}

constexpr bool IsSettledAtIssue(TClientType type)
{
    using namespace ClientType;
    return IsOneOf(type, {CashSale, SalesTicket, SimplifiedInvoice, InvoiceReceipt});
}

constexpr bool IsOwedDoc(TClientType type)
{
    return IsOneOf(type, ClientType::Owed);
}

// Its documents reproduce others that were issued by hand or lost.
constexpr bool IsCopySeries(int seriesKind)
{
    return seriesKind >= SeriesKind::Copy && seriesKind <= SeriesKind::ManualCashVATCopy;
}
