#pragma once

#include "atcomm/einvoice/screens/saphetydlg.h"
#include "sales/print/saleprint.h"

// Sends the electronic invoice of a document through the delivery network and follows it.
class TFaturacaoEletronicaSaphetyDlg : public TSaphetyDlg
{
    Q_OBJECT

public:
    explicit TFaturacaoEletronicaSaphetyDlg(int docCode, QWidget *owner = nullptr);

private:
    TVerdict CheckRecipient() override;
    TDelivery::TSubmission Prepare() override;

    TNamedPDF m_pdf;  // kept for another attempt: a second export would be a "Segunda Via"
};
