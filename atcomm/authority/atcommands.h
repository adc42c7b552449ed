#pragma once

class QWidget;

// The two direct sendings to the tax authority, with their questions, progress and result.

// Invoices, working documents and receipts of the cash VAT regime of one month.
void ComunicarDocumentosAT(QWidget *owner);
// All transport documents, and cancellations of them, that it does not know yet.
void ComunicarDocumentosTransporteAT(QWidget *owner);
// After a cancellation. Says nothing unless the document is a guide that the tax authority still takes for valid.
void OfferToSendCancellation(int docCode, QWidget *owner);
