/*
 * Builds the columns of a listing from short calls. A Col function makes a column with the mask
 * and flags of its kind, and each modifier returns a changed copy, so calls can be chained and the
 * column they start from stays as it was. TListingColumns joins single columns and groups into one
 * flat list, in the order written. ValueIn gives a source for a value that another table keeps.
 */
#include "reports/listing/listingcolumn.h"

#include "frame/company/company.h"
#include "frame/company/numbering.h"

static constexpr int DocNumberWidth = 11;

TListingColumn TListingColumn::Stretched() const
{
    TListingColumn column = *this;
    column.flags |= Fld::Stretch;
    return column;
}

TListingColumn TListingColumn::Formatted(const QString &mask) const
{
    TListingColumn column = *this;
    column.format = mask;
    return column;
}

TListingColumn TListingColumn::Picking(const QString &select) const
{
    TListingColumn column = *this;
    column.choices = select;
    return column;
}

TListingColumn TListingColumn::Between(const QVariant &first, const QVariant &last) const
{
    TListingColumn column = *this;
    column.from = first;
    column.to = last;
    return column;
}

TListingColumn TListingColumn::Summable() const
{
    TListingColumn column = *this;
    column.summable = true;
    return column;
}

// A single column in the braces first becomes a group of one, so {a, {b, c}, d} ends as a, b, c,
// d.
TListingColumns::TListingColumns(std::initializer_list<TListingColumns> groups)
{
    for (const TListingColumns &group : groups)
        Add(group);
}

TListingColumn Col::Plain(const QString &caption, const QString &field, const QString &source, int width)
{
    return {caption, field, source, width};
}

TListingColumn Col::DocNumber(const QString &caption, const QString &field, const QString &source)
{
    return Plain(caption, field, source, DocNumberWidth).Formatted(DocNumberMask);
}

TListingColumn Col::Hidden(const QString &field, const QString &source)
{
    return {.caption = {}, .field = field, .source = source, .flags = Fld::Hidden};
}

TListingColumn Col::Key(const QString &field, const QString &source)
{
    return {.caption = {}, .field = field, .source = source, .flags = Fld::Hidden | Fld::Key};
}

TListingColumn Col::Quantity(const QString &caption, const QString &field, const QString &source, int width)
{
    return Plain(caption, field, source, width).Formatted(QuantityMask).Summable();
}

TListingColumn Col::Amount(const QString &caption, const QString &field, const QString &source, int width)
{
    return Plain(caption, field, source, width).Formatted(Company().mask1).Summable();
}

// A field "VALOR#" gives VALOR1 and, with two currencies, VALOR2 as well. Amount has already set
// the mask of currency 1, so the Formatted that follows it must come last. Trimming drops the
// blank that an empty symbol would leave after the caption.
TListingColumns Col::Amounts(const QString &caption, const QString &field, const QString &source)
{
    const auto in = [&](QChar currency, const QString &symbol, const QString &mask) {
        return Amount((caption + symbol).trimmed(), QString(field).replace('#', currency),
                      QString(source).replace('#', currency))
            .Formatted(mask);
    };
    const TCompany &company = Company();
    TListingColumns columns = in('1', company.symbol1, company.mask1);
    if (company.twoCurrencies)
        columns.Add(in('2', company.symbol2, company.mask2));
    return columns;
}

QString ValueIn(const QString &table, const QString &column, const QString &key, const QString &value)
{
    // The value is itself SQL, such as L.ID_ARTIGO, and goes in unquoted. The key must find at
    // most one row, or the database rejects the subselect; with no row the result is null.
    return QString("(SELECT V_.%2 FROM %1 V_ WHERE V_.%3 = %4)").arg(table, column, key, value);
}
