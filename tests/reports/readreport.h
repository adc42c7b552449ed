#pragma once

#include "reports/reports.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

#include <cmath>
#include <stdexcept>

// A listing in its window, with all questions answered:
//
//     const TReadReport sales("Vendas1", March);
//     EXPECT_EQ(sales.Rows({"CLIENTE_NOME", "TOTDOC1"}), "Oficina do Largo 57.24; Padaria Central 144.2");
//     EXPECT_EQ(sales.Total("VALIVA1"), 33.44);
//
// The period answers the report's question, whose one date is its end, and replaces the dates of its conditions.
class TReadReport
{
public:
    explicit TReadReport(const QString &key, const TPeriod &period = {})
        : TReadReport(TReportRequest{.key = key, .period = period})
    {
    }
    explicit TReadReport(const TReportRequest &request) : TReadReport(ListingOf(request), request.period) {}
    explicit TReadReport(TListing listing, const TPeriod &period = {})
    {
        listing.askFirst = false;
        for (TListingColumn &column : listing.columns) {
            if (period.to.isValid() && column.from.typeId() == QMetaType::QDate)
                column.from = period.from;
            if (period.to.isValid() && column.to.typeId() == QMetaType::QDate)
                column.to = period.to;
        }
        window = MakeListing(listing);
        window->show();
    }

    // "a b; c d" for two rows of two fields, in the listing's order. Numbers are rounded to four decimals and have no
    // trailing zeros, dates read "31/3", a null is "-".
    std::string Rows(const QStringList &fields) const { return RowsOf(*window, fields); }
    static std::string RowsOf(TGrlEdicao &list, const QStringList &fields)
    {
        QStringList lines;
        TListRows &rows = *list.QueryEdicao;
        for (rows.First(); !rows.Eof(); rows.Next()) {
            QStringList cells;
            for (const QString &field : fields)
                cells << CellText(rows.Value(field));
            lines << cells.join(' ');
        }
        return lines.join("; ").toStdString();
    }
    int Count() const { return window->QueryEdicao->RecordCount(); }
    // To four decimals.
    double Total(const QString &field) const
    {
        for (int number = 1; number <= window->EditFields.size(); ++number) {
            if (window->EditField(number).name == field.toUpper())
                return Rounded(window->Totals({number}).first().toDouble());
        }
        throw std::logic_error("The listing has no column " + field.toStdString());
    }

    std::unique_ptr<TGrlEdicao> window;

private:
    static TListing ListingOf(TReportRequest request)
    {
        const TReportEntry *report = FindReport(request.key);
        if (!report || !report->listing)
            throw std::logic_error("No listing has the key " + request.key.toStdString());
        if (request.alertDays && report->question)
            report->question(request);
        return report->listing(request);
    }
    static double Rounded(double value) { return std::round(value * 1e4) / 1e4 + 0.0; }
    static QString CellText(const QVariant &value)
    {
        if (value.isNull())
            return "-";
        if (value.typeId() == QMetaType::QDate || value.typeId() == QMetaType::QDateTime)
            return value.toDate().toString("d/M");
        return value.typeId() == QMetaType::Double ? QString::number(Rounded(value.toDouble()), 'g', 14)
                                                   : value.toString().trimmed();
    }
};
