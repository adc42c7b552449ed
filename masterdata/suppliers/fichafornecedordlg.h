#pragma once

#include "masterdata/parties/partycard.h"
#include "masterdata/suppliers/supplier.h"

// The card on which a supplier is made, changed, consulted and printed.
class TFichaFornecedorDlg : public TPartyCard
{
    Q_OBJECT

public:
    explicit TFichaFornecedorDlg(const TCardRequest &request, QWidget *owner = nullptr);

    QComboBox *Tipo = Make<QComboBox>("Tipo");

protected:
    bool ShowRecord(int key) override;
    int SaveRecord() override;
    void PrintRecord() override;

private:
    void BuildLayout();
    TSupplier NextSupplier() const;

    TSupplier m_loaded;
};

// Shows the card and answers the code of the supplier that it saved last, 0 for none.
int ShowSupplierCard(const TCardRequest &request, QWidget *owner);
