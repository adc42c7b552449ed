#pragma once

#include "reports/listing/doccolumns.h"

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

}  // namespace LineCol

// The headers D and lines L of the clients' documents.
inline constexpr char SaleLines[] = "DOC_CAB_CLI D JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO";
// The header D is the company's, of one of these types, and not cancelled.
QString IsSale(const QString &types = SaleTypes());
