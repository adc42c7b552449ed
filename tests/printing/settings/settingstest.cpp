/*
 * Checks how printing and invoicing settings are stored, combined and edited. Preferences go
 * through the database, workstation settings through a temporary data directory that the fixture
 * sets up, and the dialog is driven by real clicks on its save button. The tests then read the
 * settings back with the same functions that other code calls, not from the dialog.
 */
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/system/settings.h"
#include "printing/settings/paramdocdlg.h"
#include "printing/settings/preferences.h"
#include "printing/settings/printsettings.h"
#include "tests/support/picture.h"
#include "tests/support/screentest.h"

#include <QTest>

class PrintSettingsTest : public ScreenTest
{
protected:
    PrintSettingsTest()
    {
        // The member directory exists by now, since members are built before the constructor's
        // body runs. The destructor clears the variable before the directory is removed, so no
        // later test is pointed at a path that is gone.
        qputenv("MERCALO_DATA", data.path().toUtf8());
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
    }
    ~PrintSettingsTest() override { qunsetenv("MERCALO_DATA"); }

    // The type serves as document code too, so each type gets one document, with an article in its
    // lines.
    static void IssueWithArticle(int type)
    {
        ExecSQL(
            "INSERT INTO DOC_CAB_CLI (CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, NUMERO, DATA_EMISSAO)"
            " VALUES (:TYPE, 1, :TYPE, 2501000001, '2025-01-02')",
            {{"TYPE", type}});
        InsertRow("DOC_DUMP_CLI", {{"CODIGO_DOCUMENTO", type}, {"ID_ARTIGO", 5}});
    }

    QTemporaryDir data;
};

TEST_F(PrintSettingsTest, AUserOverridesOnlyWhatHeHasChosen)
{
    // With no row at all, the built-in defaults have to apply.
    ExecSQL("DELETE FROM PREF_FACT");
    EXPECT_EQ(InvoicingPreferences(), TInvoicingPreferences());
    WritePreferences(AllUsers,
                     {.sales = {.reference = TReferenceKind::Barcode, .project = 3, .seller = 4, .paymentTerm = 5},
                      .purchases = {.updatedPriceList = TPurchasePreferences::AllPriceLists, .costPrice = true},
                      .importExtra = true});
    EXPECT_EQ(InvoicingPreferences(), ReadPreferences(AllUsers));

    // The user sets a seller, so 7 replaces 4, while the project, the payment term and the price
    // list still come from the row for all users. importExtra and the purchase reference are left
    // out of the expected value and so have to equal the defaults of a new TInvoicingPreferences.
    WritePreferences(1,
                     {.sales = {.seller = 7}, .purchases = {.reference = TReferenceKind::Batch, .movesNoStock = true}});
    const TInvoicingPreferences expected{
        .sales = {.reference = TReferenceKind::Barcode, .project = 3, .seller = 7, .paymentTerm = 5},
        .purchases = {
            .updatedPriceList = TPurchasePreferences::AllPriceLists, .movesNoStock = true, .costPrice = true}};
    EXPECT_EQ(InvoicingPreferences(), expected);
}

TEST_F(PrintSettingsTest, LayoutsWithoutSignatureAreNeitherOfferedNorInForce)
{
    // Empty, unknown and non-numeric values all have to fall back to Templates.
    for (const char *stored : {"", "0", "1", "5", "6", "seis", "70"}) {
        ASSERT_TRUE(SetWorkstationSetting("ModeloFactura", stored));
        EXPECT_EQ(PrintSettings().model, TPrintModel::Templates) << stored;
    }
    for (const auto mode : {TParamDocDlg::Mode::Full, TParamDocDlg::Mode::Reduced}) {
        // Set again in each round, because the first one leaves "7" behind. The second entry of
        // the list is stored as "7", so a position in the list is not the stored value.
        ASSERT_TRUE(SetWorkstationSetting("ModeloFactura", "2"));
        ASSERT_TRUE(SetWorkstationSetting("ImpressoraT", "Balcão"));
        TParamDocDlg form(mode);
        form.show();
        ASSERT_EQ(form.ModeloFactura->count(), 2);
        form.ModeloFactura->setCurrentIndex(1);
        SavePicture(&form, mode == TParamDocDlg::Mode::Full ? "paramdoc" : "paramdoc-reduced");
        QTest::mouseClick(form.FSel, Qt::LeftButton);
        EXPECT_EQ(WorkstationSetting("ModeloFactura"), "7");
        // The dialog must hand back the ticket printer it found, in its reduced form too.
        EXPECT_EQ(PrintSettings().ticketPrinter, "Balcão");
    }
}

TEST_F(PrintSettingsTest, TheStockRuleOfATypeInUseStays)
{
    IssueWithArticle(7);
    TParamDocDlg form;
    form.show();
    EXPECT_FALSE(FindComponent(&form, "STOCK1"));
    EXPECT_FALSE(FindComponent<QCheckBox>(&form, "STOCK7")->isEnabled());
    FindComponent<QSpinBox>(&form, "COPIAS7")->setValue(3);
    auto *stock = FindComponent<QCheckBox>(&form, "STOCK8");
    stock->setChecked(false);

    // The document appears after the dialog was opened, when the box for type 8 was still free to
    // change. The rule therefore has to be checked again on saving.
    IssueWithArticle(8);
    answers.Expect("já tem documentos com artigos");
    QTest::mouseClick(form.FSel, Qt::LeftButton);
    EXPECT_TRUE(DocTypeParams(8).movesStock);
    // A refusal holds back the whole form: the copies of type 7 are not stored either, although
    // nothing is wrong with them.
    EXPECT_NE(DocTypeParams(7).copies, 3);

    stock->setChecked(true);
    QTest::mouseClick(form.FSel, Qt::LeftButton);
    EXPECT_EQ(DocTypeParams(7).copies, 3);
    EXPECT_FALSE(form.isVisible());
}
