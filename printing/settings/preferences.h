#pragma once

// What new sales and purchase documents start with. A company has one set for everybody, and each user may have his
// own on top of it. Keys are 0 for "none"; they may name a record that is inactive or gone.

// By which of an article's references lines are typed.
enum class TReferenceKind { Internal, Supplier, Barcode, Batch };

struct TSalesPreferences
{
    TReferenceKind reference = TReferenceKind::Internal;
    int project = 0;
    int priceList = 0;
    int seller = 0;
    int paymentTerm = 0;
    int paymentMode = 0;
    int shippingMode = 0;

    bool operator==(const TSalesPreferences &) const = default;
};

struct TPurchasePreferences
{
    static constexpr int NoPriceList = -1;
    static constexpr int AllPriceLists = -2;

    TReferenceKind reference = TReferenceKind::Internal;
    int project = 0;
    int updatedPriceList = 0;  // whose sale prices a purchase changes
    bool movesNoStock = false;
    int paymentTerm = 0;
    bool costPrice = false;
    int shippingMode = 0;

    bool operator==(const TPurchasePreferences &) const = default;
};

struct TInvoicingPreferences
{
    TSalesPreferences sales = {};
    TPurchasePreferences purchases = {};
    bool importExtra = false;  // an imported document brings its addresses and terms without a question

    bool operator==(const TInvoicingPreferences &) const = default;
};

// In force for the current user: the company's, with each of his own that is above 0 in their place. Lines cannot be
// typed by batch, so that reference reads as Internal.
TInvoicingPreferences InvoicingPreferences();

inline constexpr int AllUsers = 0;
// As they are stored for one user of the current company, or for AllUsers.
TInvoicingPreferences ReadPreferences(int user);
void WritePreferences(int user, const TInvoicingPreferences &preferences);
