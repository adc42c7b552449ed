#pragma once

#include "documents/print/docfields.h"
#include "documents/print/printtexts.h"
#include "receivables/receipt/receipt.h"

enum class TReceiptField;

// Answers the fields of a template from its own copy of a stored receipt, compensation or RIC rectification.
class TReceiptFields : public TDocFields
{
public:
    TReceiptFields(const TReceipt &receipt, TAsk &ask);

protected:
    QString Prepare(const TTemplateCall &call) override;
    int RowCount() const override { return int(m_rows.size()); }
    QString Text(const TTemplateCall &call, int row) override;
    QImage Picture(const TTemplateCall &call, int row) override;

private:
    // Each group knows its own fields, and answers nothing for the others.
    std::optional<QString> PartyText(TReceiptField field) const;
    std::optional<QString> HeaderText(TReceiptField field, int copyIndex) const;
    std::optional<QString> VATText(TReceiptField field) const;

    TReceipt m_receipt;
    std::vector<TReceiptLine> m_rows;
    std::vector<TVATRow> m_vatRows;
};

QString BuildQRCodeContentATReceipt(const TReceipt &receipt);
