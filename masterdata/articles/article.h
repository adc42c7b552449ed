#pragma once

#include "masterdata/articles/articleprices.h"

#include <QByteArray>

// An article as a value, without a window (its checks are in articlechecks.h):
//
//     TArticle article = NewArticle();
//     article.reference = "CAFE";
//     article.description = "Café moído";
//     article.prices[0].price1 = 2.5;
//     const int id = SaveArticle(article);

// The numbers are stored.
enum class TComposite {
    No,
    BeforeSale,         // assembled into stock; documents do not print what it consists of
    BeforeSalePrinted,  // the same, and they do
    AtSale,             // a document line brings the components; its prices are their sums
    ChoiceGroup,        // the sale picks one of the listed articles
};
// The last two kinds only stand for their components.
inline bool HasOwnStock(TComposite kind)
{
    return kind < TComposite::AtSale;
}
QString CompositeCaption(TComposite kind);

// Codes of the lists 'ProdType' and 'ProdCat'. Only products have a category.
inline constexpr char ProductType[] = "P";
inline constexpr char ServiceType[] = "S";
inline constexpr char GoodsCategory[] = "M";

// Keys of other tables are 0 for none.
struct TArticle
{
    static constexpr int ReferenceSize = 30;
    static constexpr int ShortDescriptionSize = 30;
    static constexpr int DescriptionSize = 255;

    int id = 0;  // 0 = not stored yet
    int number = 0;
    QString reference;
    QString supplierReference;
    QString barcode;
    QString description;
    QString shortDescription;
    QString type = ProductType;
    QString category = GoodsCategory;
    bool active = true;
    bool inWebCatalogue = true;
    QString notes;
    QByteArray picture;

    int familyId = 0;
    int manufacturerId = 0;
    int modelId = 0;
    int supplierId = 0;
    int deliveryDays = 0;
    int warehouseId = 0;
    int locationId = 0;

    int unitId = 0;
    int secondUnitId = 0;
    double unitsInSecondUnit = 0;
    double stock = 0;  // moved by documents; a save never writes it
    double minimumStock = 0;
    double maximumStock = 0;
    bool movesStock = true;
    bool negativeStockAllowed = true;
    bool hasBatches = false;
    bool hasSerialNumbers = false;
    bool weighed = false;
    bool hasWarranty = false;
    int warrantyMonths = 0;
    TComposite composite = TComposite::No;

    int vatId = 0;
    double clientWithholding = 0;  // percent, as the next two
    double supplierWithholding = 0;
    double maximumDiscount = 100;
    int ecoREEEId = 0;  // the two recycling taxes
    int ecoValorId = 0;
    bool producer = false;  // documents add no recycling taxes

    double cost1 = 0;  // of the last purchase, without VAT
    double cost2 = 0;
    double commercialMargin = 0;
    int marginId = 0;
    bool pricedByMargin = false;
    bool multiplePrices = false;  // a document line offers all price lists
    bool onClearance = false;
    bool inCampaign = false;
    QList<TArticlePrice> prices;  // one for each price list, by their names

    bool operator==(const TArticle &) const = default;
};

// With the next number, the company's VAT rate and a price of 0 in each price list.
TArticle NewArticle();
int NextArticleNumber();
// Nothing when the company has no such article.
std::optional<TArticle> LoadArticle(int id);

// Either description stands in for the other when that is empty.
void CompleteDescriptions(TArticle &article);
// Writes, all or nothing, what differs from the article as it was loaded, and answers its id. Prices then follow the
// margin, and composites their components. EDatabaseError::RecordChanged when somebody else changed the same value
// meanwhile, or deleted the article.
int SaveArticle(TArticle article, const TArticle &loaded = {});

// What is sold under a description keeps it.
bool IsOnClientDocument(int articleId);
// Sums of quantities leave rests such as 1e-16.
bool IsZeroQuantity(double quantity);
