#pragma once

#include "certification/taxrules.h"
#include "documents/clientdoc.h"

// Receipts, compensations and RIC rectifications as values. Amounts are in currency 1 and never below zero: those of a
// credit note get their sign when they are added up.

constexpr bool IsSettlingDoc(TClientType type)
{
    return IsOneOf(type, {ClientType::Receipt, ClientType::Compensation, ClientType::CashVATRectification});
}

// A document as a receipt lists it.
struct TSettledDoc
{
    int code = 0;  // 0: the "Regularização" that balances a compensation of credit notes alone
    TClientType type = ClientType::None;
    QString typeName = {};
    qint64 number = 0;
    int series = 0;
    int seriesKind = 0;
    QDate issueDate = {};
    QDate dueDate = {};
    QString clientReference = {};
    long double total = 0;
    long double withholding = 0;  // of the whole document
    long double open = 0;         // before this receipt; once stored, only a rectification still knows it
    long double amount = 0;       // settled by this receipt; in a rectification the VAT that falls due
    bool rectified = false;       // before this receipt, which a stored one no longer knows

    static TSettledDoc Balancing() { return {.typeName = "Regularização"}; }
    int Sign() const { return type == ClientType::CreditNote ? -1 : 1; }
    // It was issued under the company's cash VAT, and has not left it by a rectification.
    bool OwesVATWhenPaid() const { return IsCashVATSeries(seriesKind) && !rectified; }
    // "Fatura 2601/000012"
    QString Name() const;
};

// A stored line. A plain receipt has one for each document; a receipt or compensation of cash-VAT documents one for
// each kind of VAT in it and a rectification one for each rate, of which only the first carries amount and withholding.
struct TReceiptLine
{
    TSettledDoc doc = {};                  // with the amount, and the open amount, that this line carries
    long double withholding = 0;           // this receipt's share
    std::optional<TLineVAT> vatKind = {};  // nothing on a plain line
    long double base = 0;
    long double vat = 0;
};

struct TReceipt
{
    TClientDoc header = {};  // without lines
    std::vector<TReceiptLine> lines = {};

    bool IsRectification() const { return header.type == ClientType::CashVATRectification; }
    // VAT falls due with it, so its lines have base and VAT by rate.
    bool DetailsVAT() const;
    // What the window and the print call its total: of a rectification, the VAT.
    long double ShownTotal() const;
    QString StateName() const;
    // The first line of each document.
    std::vector<TReceiptLine> DocLines() const;
};

// Where the user finds them all, with a button that cancels: of clients without a card there is no account to look in.
inline constexpr char ReceiptsMenu[] = "\"Mapas\\Clientes\\Recibos / Compensações\"";
inline constexpr char RectificationsMenu[] = "\"Mapas\\Clientes\\Retificações de RIC\"";

// "Recibo", "Compensação" or "Retificação de RIC".
QString ReceiptCaption(TClientType type);

// Nothing when there is no such document, or it is of another type.
std::optional<TReceipt> LoadReceipt(int code);
// For the work of a posting. The header gets its code.
void InsertReceipt(TReceipt &receipt);

// Invoices, debit and credit notes of the current company of which something is still owed, all of it proposed for
// settlement: credit notes first, then by due date. The condition knows the header as D.
std::vector<TSettledDoc> ReadOpenDocs(const QString &condition, TParams params);
// Nothing when it is no longer open.
std::optional<TSettledDoc> ReadOpenDoc(int code);
// Adds to what is settled of a document, or takes from it, and moves its state and its client's credit with it. For the
// work of a posting that has locked both.
void MoveSettled(int docCode, long double amount);
