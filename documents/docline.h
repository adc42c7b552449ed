#pragma once

#include <QStringList>

#include <array>
#include <optional>
#include <vector>

// The lines of sales and purchases, as values.

// An amount in both currencies. Both are stored; loading derives neither.
struct TMoney
{
    long double first = 0;
    long double second = 0;

    TMoney operator+(const TMoney &other) const { return {first + other.first, second + other.second}; }
    TMoney operator-(const TMoney &other) const { return {first - other.first, second - other.second}; }
    TMoney operator*(long double factor) const { return {first * factor, second * factor}; }
    TMoney operator/(long double divisor) const { return {first / divisor, second / divisor}; }
    TMoney &operator+=(const TMoney &other) { return *this = *this + other; }
    bool operator==(const TMoney &) const = default;
};

struct TLineVAT
{
    long double rate = 0;  // percent
    QString exemption = {};
    QString exemptionCode = {};
    QString region = {};

    long double Factor() const { return 1 + rate / 100; }
    bool operator==(const TLineVAT &) const = default;
};

// What a line without VAT would charge with it.
struct TTaxedPrice
{
    TLineVAT vat = {};
    long double price = 0;

    bool operator==(const TTaxedPrice &) const = default;
};

// Where a line was taken from.
struct TLineSource
{
    static constexpr int Labour = -1;
    static constexpr int Copied = -2;  // of the line that names the paper of which those below are a copy

    int associated = 0;    // DOC_ASS: a client document, or minus a work sheet
    int doc = 0;           // DOC_REF: the document or work sheet whose quantity it takes
    int line = 0;          // DOC_REF_DUMP: the line there, Labour or Copied; 0 when it only names its source
    long double open = 0;  // what the source still had when it was taken; stored with pending bills only
    long double over = 0;  // of labour: charged beyond that, so not taken from the work sheet

    bool IsWorkSheet() const { return associated < 0; }
    bool operator==(const TLineSource &) const = default;
};

// What a line is to the others of its document.
enum class TLineKind {
    Own,
    Tax,        // a recycling tax of an article
    Component,  // of a composition, or the blank line that ends it
    Note        // says what an article is made of
};

// Ties the lines of a document together while it is in memory, wherever they stand in it.
struct TLineTie
{
    int id = 0;            // of a line that others belong to
    int parent = 0;        // the id of the line that this one belongs to
    bool isTitle = false;  // of a composition, whose components have its id as their parent
    // Of a component: how much of it is in one composition. Of an imported title: its number before it held only parts.
    long double each = 0;
    // Of a component: what the user gave for so many compositions, where that does not divide.
    long double own = 0, ownUnits = 0;

    // The same lines get other numbers each time they are loaded.
    bool operator==(const TLineTie &) const { return true; }
};

struct TDocLine
{
    int code = 0;  // 0 until it is stored
    int article = 0;
    int batch = 0;
    QString reference = {};
    QString description = {};
    QString shortDescription = {};
    QString unit = {};
    long double quantity = 0;  // 0: a line of text
    TMoney price = {};
    TMoney subTotal = {};                       // price x quantity, before discounts
    std::array<long double, 3> discounts = {};  // percent, one after the other
    TLineVAT vat = {};
    long double withholding = 0;  // percent
    QString withholdingCode = {};
    TMoney cost = {};
    bool movesStock = false;
    TLineKind kind = TLineKind::Own;
    int ecoTax = 0;  // of a recycling tax: TAXAS_RECICL.TXR_ID
    TLineTie tie = {};
    TLineSource source = {};
    long double imported = 0;  // taken into later documents
    int collectedBy = 0;       // CODIGO_DOC_ASSOC
    QString reason = {};       // of a debit note
    QStringList serials = {};
    std::optional<TTaxedPrice> taxed = {};  // of one whose price is without VAT; stored with pending bills only
    std::optional<TLineVAT> exempted = {};  // its VAT before the document was declared exempt; so is this

    // A remark, or a title that sells nothing but its components: its quantity is how many of them there are.
    bool IsText() const { return quantity == 0 || (tie.isTitle && price.first == 0); }
    // A price and what goes with it. Goods have them even without a quantity, which may be a slip, until they are
    // stored.
    bool HasTerms() const { return !IsText() || article != 0 || price.first != 0; }
    // Nothing was typed there. The line that ends a composition is blank on purpose.
    bool IsBlank() const { return kind == TLineKind::Own && HasNoText(); }
    bool HasNoText() const { return (reference + description).trimmed().isEmpty(); }
    bool IsEcoTax() const { return kind == TLineKind::Tax; }
    bool BelongsTo(const TDocLine &other) const { return tie.parent != 0 && tie.parent == other.tie.id; }
    // Whether it enters the totals.
    bool Counts() const { return !IsText() && !IsBlank(); }
    bool operator==(const TDocLine &) const = default;
};

// What the arithmetic of a document needs to know of its company.
struct TPricing
{
    long double exchangeRate = 1;  // currency 2 = currency 1 x rate
    int decimals1 = 2;
    int decimals2 = 2;
    int priceDecimals = 2;
    bool includesVAT = false;  // in the prices and subtotals of the lines
    bool inEither = false;     // a price may have been typed in currency 2, and counts as it was typed

    TMoney InBoth(long double amount) const { return {amount, amount * exchangeRate}; }
    TMoney Rounded(const TMoney &amount) const;
    bool operator==(const TPricing &) const = default;
};
// Of the current company's new documents.
TPricing CompanyPricing();

struct TDocLines
{
    std::vector<TDocLine> rows = {};
    TPricing pricing = {};

    bool operator==(const TDocLines &) const = default;
};

// Lines are stored, and load, without VAT. These two alone convert; lines that are so already stay as they are.
TDocLines WithVAT(TDocLines lines);
TDocLines WithoutVAT(TDocLines lines);
