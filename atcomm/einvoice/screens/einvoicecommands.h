#pragma once

class QWidget;

// What the main window offers of electronic invoicing.

// For the client documents of a type, to the current user.
struct TEInvoiceOffer
{
    bool exportXml = false;
    bool sendPdf = false;
    bool sendXml = false;
};
TEInvoiceOffer EInvoiceOffer(int docType);

// To a file that the user chooses.
void ExportEInvoice(int docCode, QWidget *owner);
void ShowEInvoiceDelivery(int docCode, QWidget *owner);
void ShowPdfDelivery(int docCode, QWidget *owner);
void ShowPlatformSettings(QWidget *owner);
