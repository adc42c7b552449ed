#pragma once

#include "frame/ask.h"

#include <functional>

class QWidget;
class TDocumentoSaidaDlg;
struct TClientDoc;
struct TDocPrintRequest;
struct TEInvoiceTexts;
struct TSale;
enum class TSendLog;

// Calls against the order of the folders: what an earlier one needs of a later one, over keys and plain values, but for
// what is dormant. The main window fills them when the program starts (mainwindow/linking.cpp). A link that is empty is
// not offered.

enum class TCard { Client, Supplier, Article };
enum class TPdfSigning { Off, Offered, Preset };

struct TLinks
{
    // Certification.
    // A user's password was just found right or stored: the installation's keys travel under those of supervisors.
    std::function<void(int userCode, const QString &password)> passwordKnown;

    // Master data.
    // Shows the record with this key, read-only, and waits.
    std::function<void(TCard card, int key, QWidget *owner)> showCard;
    // The list of articles, on this one.
    std::function<void(int article)> showArticles;

    // Sales.
    // The card of a work sheet, 0 for a new one. Answers the code of the sheet that it saved, 0 for none.
    std::function<int(int sheet, bool readOnly, QWidget *owner)> showWorkSheet;
    // Answers the PRJ_ID that the user chose, 0 for none.
    std::function<int(QWidget *owner)> pickProject;
    // Every passage of one unit through the stock.
    std::function<void(int article, const QString &serialNumber, QWidget *owner)> showSerialHistory;

    // What is built and switched off.
    // Sells a new document on a point-of-sale screen; false when that is off, and the form shall show itself.
    std::function<bool(TDocumentoSaidaDlg &form, QWidget *owner)> sellAtPointOfSale;
    // The payment step of an issue; true when there is none.
    std::function<bool(const TSale &sale, QWidget *owner)> confirmPayment;
    // Prints without a template: whether that succeeded, or nothing when the document is one for the templates.
    std::function<std::optional<bool>(const TClientDoc &doc, const TDocPrintRequest &request, TAsk &ask)> printFixed;

    // Receipts and client accounts.
    std::function<void(int client, QWidget *owner)> showClientAccount;
    // Settles all of an issued document without a window. The caller tells a refusal.
    std::function<TVerdict(int docCode, TAsk &ask)> issueReceipt;

    // Purchases and supplier accounts.
    std::function<void(int supplier, QWidget *owner)> showSupplierAccount;
    // What was bought from a supplier, by article.
    std::function<void(int supplier, QWidget *owner)> showSupplierPurchases;
    // Notes anew what has come of an order whose lines were changed, in the open transaction.
    std::function<void(int order)> restateOrder;

    // Reports.
    // The movements of one article, and the documents that name it.
    std::function<void(int article, QWidget *owner)> showArticleMovements;
    std::function<void(int article, QWidget *owner)> showArticleDocuments;
    // A report about one client or supplier, by its key: "Consignaes2:Clientes", "Consignaes1:Fornec" ...
    std::function<void(const QString &report, int party, QWidget *owner)> showPartyReport;

    // Support, backups, the tax authority and its files.
    // Lets the user choose among the templates that are not validated, and sends them to the maker.
    std::function<void(QWidget *owner)> sendTemplatesForValidation;
    // The guides and their codes, for the form that has just issued one and will print it itself.
    std::function<void(QWidget *owner)> showTransportDocs;
    // Sends the pending guides to the tax authority's web service.
    std::function<void(QWidget *owner)> sendTransportDocs;
    // The sendings of one kind, with their errors.
    std::function<void(TSendLog log, QWidget *owner)> showSendLog;
    // Whether the company has a service that signs exported PDF files, and uses it unless told otherwise.
    std::function<TPdfSigning()> pdfSigning;
    // What a buyer asks for on an electronic invoice. True when the user changed it.
    std::function<bool(TEInvoiceTexts &texts, bool editable, QWidget *owner)> editEInvoiceTexts;
    // Lost keys are being replaced: deletes, in the open transaction, what was enciphered under PassPhrase::Platforms.
    std::function<void()> clearPlatformCredentials;
    // Signs the file in place; false with the service's reason.
    std::function<bool(const QString &fileName, const QString &reference, QString &error)> signPdf;
};

TLinks &Links();
