#pragma once

#include "documents/print/docfields.h"
#include "purchases/purchase.h"

enum class TPurchaseField;

// "Fatura de Fornecedor"
QString PrintedPurchaseType(TSupplierType type);

// Answers the fields of a purchase template from its own copy of a stored document.
class TPurchaseFields : public TDocFields
{
public:
    TPurchaseFields(const TSupplierDoc &doc, TAsk &ask);

protected:
    QString Prepare(const TTemplateCall &call) override;
    int RowCount() const override { return int(m_doc.lines.rows.size()); }
    QString Text(const TTemplateCall &call, int row) override;
    QImage Picture(const TTemplateCall &call, int row) override;

private:
    void AddNotice(const TTemplate &printed);
    QString HeaderText(TPurchaseField field, int copyIndex) const;

    TSupplierDoc m_doc;
    TSupplier m_supplier;
};
