/*
 * Works the invoicing preferences dialog through its widgets and compares what is then stored, or
 * what the user is told, with what was chosen. The fixture puts user 1 in company 1 before each
 * test. Save lines up the confirmation it expects before it clicks, because the message has to
 * find its answer waiting. The tests share the preference rows as state, so a save made early in a
 * test shapes what later steps read and which names a message lists.
 */
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/users/users.h"
#include "masterdata/company/docposcfgdlg.h"
#include "tests/support/picture.h"
#include "tests/support/screentest.h"

#include <QTest>

class PreferencesTest : public ScreenTest
{
protected:
    PreferencesTest()
    {
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
    }

    void Save(TDocPosCfgDlg &form)
    {
        answers.Expect("Configuração guardada.");
        QTest::mouseClick(form.btOk, Qt::LeftButton);
    }
};

TEST_F(PreferencesTest, SavingKeepsWhatTheUserCannotChange)
{
    const int project = InsertRow("PROJECTOS", {{"PRJ_ID_EMPRESA", 1}, {"PRJ_CODIGO", "OBRA"}}, "PRJ_ID");
    // With all sellers inactive, the stored seller 1 is one who is no longer active, yet the
    // untouched save must keep him.
    ExecSQL("UPDATE VENDEDORES SET VND_ATIVO = 'N'");
    const TInvoicingPreferences stored{
        .sales = {.project = project, .priceList = 999, .seller = 1},
        .purchases = {.project = 998, .updatedPriceList = TPurchasePreferences::NoPriceList}};
    WritePreferences(1, stored);
    // PREF_AUX is set and read back by SQL, apart from the preferences structure, to prove that a
    // save leaves the column as it was.
    ExecSQL("UPDATE PREF_FACT SET PREF_AUX = 'fica'");
    TDocPosCfgDlg form;
    SavePicture(&form, "preferences");
    Save(form);
    EXPECT_EQ(ReadPreferences(1), stored);
    EXPECT_EQ(ReadValue("SELECT PREF_AUX FROM PREF_FACT WHERE CODIGO_UTILIZADOR = 1"), "fica");
    EXPECT_TRUE(form.isVisible());

    // Delete empties the seller, which is stored as 0. One step down moves the purchase price list
    // from NoPriceList to AllPriceLists.
    QTest::keyClick(form.FVendedor, Qt::Key_Delete);
    QTest::keyClick(form.Precario_For, Qt::Key_Down);
    Save(form);
    EXPECT_EQ(ReadPreferences(1).sales.seller, 0);
    EXPECT_EQ(ReadPreferences(1).purchases.updatedPriceList, TPurchasePreferences::AllPriceLists);
}

TEST_F(PreferencesTest, ASaveNamesWhoseSalesGoOnAsBefore)
{
    // Saves in a fresh dialog for the given user and returns the last message heard. Each call
    // leaves preferences behind for that user, and the later expectations build on this.
    const auto told = [this](int user) {
        TDocPosCfgDlg form;
        form.show();
        form.cbUtilizador->setCurrentIndex(form.cbUtilizador->findData(user));
        Save(form);
        return answers.Heard().last();
    };
    EXPECT_FALSE(told(AllUsers).contains("Têm")) << "nobody has any";
    EXPECT_FALSE(told(1).contains("Vale")) << "there is nobody else";
    const int rui = AddUser({.companyId = 1, .name = "Rui", .login = "rui"}, "x");
    AddUser({.companyId = 1, .name = "Ana", .login = "ana"}, "x");
    EXPECT_TRUE(
        told(rui).contains("Configuração guardada.\n\nVale só para este utilizador. Para os outros, escolha"
                           " \"<Todos>\", repita lá as alterações e guarde."));
    // User 1 and Rui got preferences of their own from the earlier calls. Ana was added but
    // nothing was saved for her, so she is not named.
    EXPECT_TRUE(told(AllUsers).contains("Têm preferências próprias, que contam primeiro: Rui, Supervisor"));
}

TEST_F(PreferencesTest, AUserWhoIsNotListedEditsEverybodys)
{
    SetCurrentUser(77);
    TDocPosCfgDlg form;
    form.show();
    EXPECT_EQ(form.cbUtilizador->currentText(), "<Todos>");
    form.chkImportExtra->click();
    form.Refer->button(int(TReferenceKind::Barcode))->click();
    answers.Expect("Mudar de utilizador sem guardar as alterações?");
    form.cbUtilizador->setCurrentIndex(1);
    EXPECT_EQ(form.cbUtilizador->currentText(), "<Todos>");
    Save(form);
    EXPECT_TRUE(InvoicingPreferences().importExtra);
    EXPECT_EQ(InvoicingPreferences().sales.reference, TReferenceKind::Barcode);
}
