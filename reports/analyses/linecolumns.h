#pragma once

#include "reports/listing/listingcolumn.h"

// Columns that the listings of document lines share, each from the expression that gives its key or value.
namespace LineCol {

TListingColumn Family(const QString &family, int width = 25);
TListingColumn FamilyOfArticle(const QString &article, int width = 25);
// Its reference and its properties.
TListingColumns Batch(const QString &batch, int propertiesWidth = 30);
// A line without an article is a service.
TListingColumn ArticleType(const QString &caption, const QString &article, int width);

TListingColumn VATRate(const QString &rate);
TListingColumn WithholdingRate(const QString &rate);

// Of the header D.
TListingColumn TypeName(const QString &caption, const QString &field, int width);
TListingColumn State(const QString &field, int width = 15);
TListingColumns Series();
TListingColumn Situation(const QString &situation);

TListingColumn ClientType(const QString &type);
// Of the supplier F.
TListingColumn SupplierType(const QString &field = "TIPO");

}  // namespace LineCol

// A column of the card of the client of the header D.
QString OfClient(const QString &column);
