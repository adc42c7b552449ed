#pragma once

#include "atcomm/einvoice/screens/saphetydlg.h"
#include "documents/print/docprint.h"

#include <QLineEdit>

// Has the delivery network send the PDF file of a document by e-mail, at first and later to further addresses.
class TEnviarPDFSaphetyDlg : public TSaphetyDlg
{
    Q_OBJECT

public:
    explicit TEnviarPDFSaphetyDlg(int docCode, QWidget *owner = nullptr);

    QLabel *lblEmail = Make<QLabel>("lblEmail", "Emails para onde enviar");
    QLineEdit *edEmails = Make<QLineEdit>("edEmails");

private:
    TVerdict CheckRecipient() override;
    TDelivery::TSubmission Prepare() override;
    TVerdict Resend() override;
    void ShowState() override;
    void SetWorking(bool working) override;

    TExportedDoc m_pdf;  // kept for another attempt: a second export would be a "Segunda Via"
};
