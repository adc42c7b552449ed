#include "mainwindow/docbar.h"
#include "mainwindow/docpage.h"
#include "mainwindow/linking.h"
#include "mainwindow/mainform.h"
#include "tests/sales/business.h"

#include <QLineEdit>
#include <QTest>

using CancellingTest = BusinessTest;

TEST_F(CancellingTest, TheListOpensTheAccountAndCancelsAGuideThatWasCommunicated)
{
    const int guide = Issue(ClientType::DeliveryGuide, bakery, {{hammer, 4}});
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", guide}}, {{"EST_ENV_DIR", 0}, {"CODIGO_ESTADO", DocState::Closed}});
    LinkSubsystems();
    TMainForm form;
    form.ShowForUser();
    form.findChild<TDocBar *>()->Select(&*std::ranges::find_if(DocKinds(), [](const TDocKind &kind) {
        return kind.group == TDocGroup::Clients && kind.docType == ClientType::DeliveryGuide;
    }));
    TDocPage &page = *form.findChild<TDocPage *>();

    answers.Expect("Conta Corrente do Cliente: Padaria Central", "Fechar");
    form.ShowDocPartyAccount();

    answers.Expect("Guia de Remessa Nº 2601000001",
                   [](QWidget *box) { QTest::keyClicks(box->findChild<QLineEdit *>(), "Engano\r"); });
    page.BTAnular->click();
    EXPECT_EQ(page.SelectedDoc().state, DocState::Cancelled);
    EXPECT_FALSE(page.BTAnular->isEnabled());
    EXPECT_EQ(Stock(hammer), 100);
}
