/*
 * Fills the table of functions returned by Links(), through which code elsewhere opens screens and
 * starts work without including their headers. Most entries take a function as it is; small
 * lambdas adapt those whose parameters differ from what the link offers. It has to run before
 * anything calls through a link, and a new link needs its line here.
 */
#include "mainwindow/linking.h"

#include "atcomm/authority/atcommands.h"
#include "atcomm/einvoice/platforms/multicert.h"
#include "atcomm/einvoice/platforms/platformsettings.h"
#include "atcomm/einvoice/screens/camposdocciusptdlg.h"
#include "certification/supervisorkeys.h"
#include "dormant/pos/pointofsale.h"
#include "dormant/print/fixedprint.h"
#include "frame/links.h"
#include "masterdata/articles/card/fichaartigodlg.h"
#include "masterdata/articles/lists/articleslist.h"
#include "masterdata/clients/fichaclientedlg.h"
#include "masterdata/suppliers/fichafornecedordlg.h"
#include "purchases/account/analiseforndlg.h"
#include "purchases/account/analiseforndlg2.h"
#include "purchases/purchaseimport.h"
#include "receivables/account/clientesccdlg.h"
#include "receivables/receipt/receiptposting.h"
#include "reports/reports.h"
#include "sales/lists/projects.h"
#include "sales/lists/seriallists.h"
#include "sales/worksheets/folhadeobradlg.h"
#include "support/directsupport.h"
#include "taxfiles/transport/sendlog.h"
#include "taxfiles/transport/transportscreen.h"

// One link serves the three kinds of card, and the kind picks the screen. The switch has no
// default: a new value of TCard needs a case here, or the call would do nothing.
static void ShowCard(TCard card, int key, QWidget *owner)
{
    switch (card) {
    case TCard::Client: ShowClientCard({.key = key}, owner); break;
    case TCard::Supplier: ShowSupplierCard({.key = key}, owner); break;
    case TCard::Article: ShowArticleCard({.key = key}, owner); break;
    }
}

void LinkSubsystems()
{
    // Has to come first: it empties the whole table, so a link set before it would be lost. The
    // assignments after it don't depend on each other.
    Links() = {};

    // Certification.
    Links().passwordKnown = ExchangeKeysWith;

    // Master data.
    Links().showCard = ShowCard;
    Links().showArticles = ShowArticlesListAt;

    // Sales.
    Links().showWorkSheet = ShowWorkSheet;
    Links().pickProject = PickProject;
    Links().showSerialHistory = ShowSerialHistory;

    // What is built and switched off.
    Links().sellAtPointOfSale = SellAtPointOfSale;
    Links().confirmPayment = ConfirmaPOS;
    Links().printFixed = PrintFixed;

    // Receipts and client accounts.
    Links().issueReceipt = SettleAtIssue;
    Links().showClientAccount = ShowClientAccount;

    // Purchases and supplier accounts.
    Links().showSupplierAccount = ShowSupplierAccount;
    Links().showSupplierPurchases = ShowSupplierPurchases;
    Links().restateOrder = RestateOrder;

    // Reports.
    Links().showArticleMovements = [](int article, QWidget *owner) {
        // The key is the name by which the report is found, so it must stay exactly as spelt. The
        // article's code travels in the field party, which here holds no client or supplier.
        ShowReport({.key = "MovimentaoArt", .party = article, .owner = owner});
    };
    Links().showArticleDocuments = [](int article, QWidget *owner) {
        ShowReport({.key = "DocumentosArt", .party = article, .owner = owner});
    };
    // Here the caller names the report, while the two links above have theirs fixed.
    Links().showPartyReport = [](const QString &report, int party, QWidget *owner) {
        ShowReport({.key = report, .party = party, .owner = owner});
    };

    // Electronic invoices.
    Links().editEInvoiceTexts = EditEInvoiceTexts;
    Links().pdfSigning = PdfSigning;
    Links().signPdf = SignPdf;
    Links().clearPlatformCredentials = ClearPlatformCredentials;

    // Support, backups, the tax authority and its files.
    Links().sendTemplatesForValidation = SendTemplatesForValidation;
    // The link offers only the owner, so the first argument is settled here for all who come
    // through it.
    Links().showTransportDocs = [](QWidget *owner) { ShowTransportDocs(true, owner); };
    Links().sendTransportDocs = ComunicarDocumentosTransporteAT;
    Links().showSendLog = ShowATSendLog;
}
