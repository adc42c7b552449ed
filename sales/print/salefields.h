#pragma once

#include "documents/clientdoc.h"
#include "documents/print/docfields.h"
#include "frame/data/rows.h"

enum class TSalesField;

// Answers the fields of a sales template from its own copy of a stored document.
class TSaleFields : public TDocFields
{
public:
    TSaleFields(const TClientDoc &doc, TAsk &ask);

protected:
    QString Prepare(const TTemplateCall &call) override;
    int RowCount() const override { return int(m_rows.size()); }
    QString Text(const TTemplateCall &call, int row) override;
    QImage Picture(const TTemplateCall &call, int row) override;

private:
    // Each group knows its own fields, and answers nothing for the others.
    std::optional<QString> PartyText(TSalesField field) const;
    std::optional<QString> HeaderText(TSalesField field, int copyIndex) const;
    std::optional<QString> TotalText(TSalesField field) const;
    std::optional<QString> LineText(TSalesField field, const TDocLine &line) const;

    bool IsLeftOut(TSalesField field) const;
    bool IsSupplierOrder() const { return m_doc.type == ClientType::SupplierOrder; }
    // A guide for the company's own goods.
    bool HasNoAddressee() const;
    QString TaxNumberText() const;
    QString IssuerCountry() const;
    QString ExemptionsText() const;
    void NoteReasons();
    void NoteExemptions(const TTemplate &printed);
    QString PartyColumn(const QString &column) const;
    std::optional<TRow> SettlingReceipt() const;

    TClientDoc m_doc;
    std::optional<TRow> m_names;  // of what it holds the keys
    TPricing m_shownPricing;

    // Of the run.
    bool m_asSigned = false;
    bool m_countryBeforeTaxNumber = false;
    QStringList m_exemptions;                // lettered by their places
    std::vector<TDocLine> m_rows;            // as the customer sees them, and the note of the exemptions
    std::vector<long double> m_runningSums;  // of their printed amounts, up to and with each
};
