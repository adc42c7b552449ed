#pragma once

#include "documents/amounts.h"
#include "documents/pendingdocs.h"
#include "reports/listing/listingcolumn.h"

// The columns that listings of documents share. They know the header as D. What stands in other tables is looked up, so
// a listing needs no join for them.

// The types of DOC_CAB_CLI that listings of documents show: neither receipts nor orders.
inline constexpr char ListedClientTypes[] =
    "((CODIGO_TIPO < 40 AND CODIGO_TIPO NOT IN (13, 14, 24)) OR CODIGO_TIPO IN (92, 93, 96))";
// "(1, 2, 4)": the company's types that meet a condition on TIPOS_DOCUMENTO. Spelt out, they let the engine go straight
// to the days of a period.
QString TypesWhere(const QString &condition);
// Those of the listed types that count as sales.
QString SaleTypes();
// The purchases that charge or credit something.
QString PurchaseTypes();

// Expressions.
QString DefaultTypeName(const QString &type = "D.CODIGO_TIPO");
QString CompanyTypeName();
QString StateName();
QString UserName(const QString &code);
QString OfClient(const QString &column);
QString OfSupplier(const QString &column, const QString &code = "D.CODIGO_FORNECEDOR");

// Of both kinds of header.
namespace DocCol {

TListingColumn Number(const QString &caption = "Número");
TListingColumn Issued(const QString &caption = "Dt.Emissão");
TListingColumn Due(const QString &caption = "Dt.Vencim.");
TListingColumn Key();
TListingColumns Project();
TListingColumn Situation(const QString &code, int width = 15);
TListingColumn PaymentTerms();
TListingColumn PaymentMode(const QString &caption, const QString &field, int width);
TListingColumn ShippingMode();
// The three above.
TListingColumns Terms();
TListingColumn Remarks();

}  // namespace DocCol

// Of DOC_CAB_CLI.
namespace SaleCol {

TListingColumn Client(int width = 40);
TListingColumn TaxNumber(int width = 15);
TListingColumn Reference(const QString &caption = "Referência");
TListingColumn ClientType();
TListingColumn Registered(const QString &caption = "Dt.Registo");
TListingColumns Series();
TListingColumn Imported();
// Street, town, postal code and country.
TListingColumns ClientAddress();
TListingColumns DeliveryAddress();
TListingColumns InvoicingAddress();
TListingColumns LoadingAddress();
TListingColumns AllAddresses();
// Telephones, and the e-mail address of a client who has consented to its use.
TListingColumns Contacts();
// Of the registration, the issue and the due date.
TListingColumns YearsAndMonths();
// User and terminal.
TListingColumns Issuer();

}  // namespace SaleCol

// Of DOC_CAB_FORN.
namespace PurchaseCol {

TListingColumn Supplier(int width = 40);
TListingColumn TaxNumber();
TListingColumn Reference();
TListingColumn SupplierType(const QString &code = "D.CODIGO_FORNECEDOR");
TListingColumn Registered();
// Bank and description.
TListingColumns PaymentDetails();
// Moment, user and terminal.
TListingColumns Issuer();

}  // namespace PurchaseCol

// Of the article A.
namespace ArticleCol {

// The supplier's and the barcode.
TListingColumns OtherReferences();
TListingColumn Family(int width = 20);

}  // namespace ArticleCol
