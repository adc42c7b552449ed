#pragma once

#include <QStringList>

// What the conditions of a listing offer for a column: the active rows of the company's tables.
namespace Choices {

// Types by a condition on TIPOS_DOCUMENTO, under the names that all companies share or under the company's own.
QString DefaultTypes(const QString &condition);
QString CompanyTypes(const QString &condition);
// By a condition on ESTADOS; empty = all.
QString States(const QString &condition = {});
// Of a column that computes its texts.
QString Words(const QStringList &words);

QString Clients();
QString ClientTypes();
QString SupplierTypes();
QString Suppliers();
QString Salesmen();
QString SalesmanCodes();
QString Zones();
QString Users();
QString Countries();

QString Projects();
QString Situations();
QString PaymentTerms();
QString PaymentModes();
QString ShippingModes();
QString Banks();
QString SeriesCodes();
QString SeriesDescriptions();

QString Families();
QString ArticleTypes();
QString RecyclingTaxTypes();
QString Units();
QString Warehouses();
QString Locations();

}  // namespace Choices
