/*
 * Checks which of three electronic invoice entries the popup of the documents' list shows,
 * depending on the kind of document, the settings saved and the user's rights.
 */
#include "atcomm/einvoice/platforms/platformsettings.h"
#include "mainwindow/docbar.h"
#include "mainwindow/mainform.h"
#include "tests/sales/business.h"

#include <QMenu>

using DocPopup = BusinessTest;

TEST_F(DocPopup, OffersElectronicInvoicesByTypeServiceAndRight)
{
    TMainForm form;
    form.ShowForUser();
    // Answers one mark per entry, in the order of the names below: "x-x" means that the first and
    // third are visible.
    const auto offered = [&form](TDocGroup group, int docType) {
        form.findChild<TDocBar *>()->Select(&*std::ranges::find_if(
            DocKinds(), [=](const TDocKind &kind) { return kind.group == group && kind.docType == docType; }));
        auto *popup = form.findChild<QMenu *>("PopupMenu1");
        Q_EMIT popup->aboutToShow();
        std::string marks;
        for (const char *name : {"FaturaEletrnica1", "SaphetyPDF1", "SaphetyFaturaEletronica1"})
            marks += popup->findChild<QAction *>(name)->isVisible() ? 'x' : '-';
        return marks;
    };
    // With the service itself switched off, its PDF and XML settings have no effect.
    SaveEInvoiceSettings({.saphety = false, .saphetyPdf = true, .saphetyXml = true});
    EXPECT_EQ(offered(TDocGroup::Clients, ClientType::Invoice), "x--");
    SaveEInvoiceSettings({.saphety = true, .saphetyXml = true});
    EXPECT_EQ(offered(TDocGroup::Clients, ClientType::CreditNote), "x-x");
    EXPECT_EQ(offered(TDocGroup::Clients, ClientType::Quote), "---");
    EXPECT_EQ(offered(TDocGroup::Suppliers, SupplierType::Invoice), "---");
    // This row withholds a right: the settings are unchanged, yet the third entry is gone.
    InsertRow("USERSOUTROS", {{"UOUTCODUTILIZ", 1}, {"UOUTLUOUTID", 300}});
    EXPECT_EQ(offered(TDocGroup::Clients, ClientType::Invoice), "x--");
}
