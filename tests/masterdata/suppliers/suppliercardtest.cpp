/*
 * Takes suppliers through their list and card: making, copying, changing, picking and deleting
 * them, with the questions asked on the way. Expected windows and messages are set up in the order
 * in which they will appear, and the click that follows sets them off. Results are read from the
 * database or from the loaded supplier, so the tests cover what was stored as well as what was
 * shown.
 */
#include "masterdata/suppliers/fichafornecedordlg.h"
#include "masterdata/suppliers/supplierslist.h"
#include "masterdata/tables/listrecords.h"
#include "tests/masterdata/parties/partytest.h"
#include "tests/support/picture.h"

class SupplierCard : public PartyTest
{
protected:
    void ExpectCard(const std::function<void(TFichaFornecedorDlg &)> &work)
    {
        ExpectWindow<TFichaFornecedorDlg>("Ficha de fornecedor", work);
    }
};

TEST_F(SupplierCard, TwoAreMadeOneIsChangedAndPicked)
{
    ExpectWindow("Fornecedores", [&](TGrlEdicao &list) {
        // The card opens only at the click on btNovo further down. Until then this work just
        // waits.
        ExpectCard([&](TFichaFornecedorDlg &card) {
            // Ticked, this keeps the card open after a save for the next supplier. It is clicked
            // again before the second save, which then closes the card.
            card.chkVarias->click();
            Type(card.Tipo->lineEdit(), "Ferragens");
            Type(card.FContribuinte, "123");
            Type(card.FLocalidade, "Águeda");
            // Going on with the wrong number leads to the next check, where the missing name stops
            // the save and takes the focus. The number is asked about again on the next try.
            answers.Expect("\"NIF\" incorreto.", "Sim");
            answers.Expect("\"Nome\" é obrigatório.");
            Click(card.btGuardar);
            EXPECT_EQ(card.focusWidget(), card.FNome);
            Type(card.FNome, "Parafusos do Vouga");
            SavePicture(&card, "supplier-card");
            answers.Expect("\"NIF\" incorreto.", "Sim");
            Click(card.btGuardar);

            // The saved card has been emptied, and the type typed in by hand is now among the
            // choices.
            EXPECT_EQ(card.Tipo->currentText(), "");
            EXPECT_EQ(card.Tipo->itemText(0), "Ferragens");
            card.chkVarias->click();
            card.FNumero->setValue(1);
            Type(card.FNome, "Tintas Beira");
            Type(card.FContribuinte, "123");
            // Number 1 belongs to the first supplier. Saying yes saves the card under the next
            // free number, 2, as the list shows afterwards.
            answers.Expect("O número de Fornecedor \"1\" já se encontra atribuído", "Sim");
            answers.Expect("\"NIF\" incorreto.", "Sim");
            answers.Expect("O NIF \"123\" já se encontra atribuído", "Sim");
            Click(card.btGuardar);
        });
        Click(list.btNovo);
        // The list stands on the supplier just made, so the deletion below removes that one and
        // leaves the first to be edited and picked.
        EXPECT_EQ(list.QueryEdicao->Value("NUMERO"), 2);
        answers.Expect("Confirma Eliminar", "Sim");
        Click(list.btEliminar);

        ExpectCard([&](TFichaFornecedorDlg &card) {
            Type(card.FEmail, "vendas@vouga.pt");
            // The decimal comma is read as such: the stored limit is 1500.5.
            Type(card.FLCredito, "1500,5");
            Click(card.btGuardar);
        });
        Click(list.btEditar);
        Click(list.btSelec);
    });
    // PickSupplier opens the list, so all the work above runs inside this call, which returns the
    // key of the row picked.
    const auto picked = LoadSupplier(PickSupplier(nullptr));
    ASSERT_TRUE(picked);
    EXPECT_EQ(picked->type, "Ferragens");
    EXPECT_EQ(picked->taxNumber, "123");
    // Only the main locality was typed. The place of delivery took it over.
    EXPECT_EQ(picked->delivery.locality, "Águeda");
    EXPECT_EQ(picked->creditLimit, 1500.5);
    EXPECT_EQ(picked->country, Portugal);
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM FORNECEDORES"), 1);
}

TEST_F(SupplierCard, ACopyIsMadeAndThenSavedUntouched)
{
    TFichaFornecedorDlg card({TCardMode::New});
    card.show();
    card.chkVarias->click();
    // Unticked, the fields keep their contents after a save. The second supplier gets the type
    // "Tintas" although only the name is typed again.
    card.chkLimpar->click();
    Type(card.Tipo->lineEdit(), "Tintas");
    for (const char *name : {"Tintas Beira", "Tintas Minho"}) {
        Type(card.FNome, name);
        Click(card.btGuardar);
    }
    const TParams key{{"CODIGO_FORNECEDOR", card.SavedKey()}};
    // Values that a card could easily alter by reading and writing them back: more decimals than
    // usual, a bank set only by its code, and a null that must not become an empty text.
    UpdateRow("FORNECEDORES", key, {{"DESCONTO", 1.23456}, {"CODIGO_BANCO", 77}, {"FAX", {}}});
    const auto row = [&key] {
        return ReadRow("SELECT * FROM FORNECEDORES WHERE CODIGO_FORNECEDOR = :CODIGO_FORNECEDOR", key)->Columns();
    };
    const TParams before = row();
    EXPECT_EQ(before["NUMERO"], 2);
    EXPECT_EQ(before["TIPO"], "Tintas");

    TFichaFornecedorDlg again({TCardMode::Edit, card.SavedKey()});
    again.show();
    Click(again.btGuardar);
    EXPECT_EQ(again.SavedKey(), card.SavedKey());
    // The whole row is compared, so a column changed by an untouched save would show here.
    EXPECT_EQ(row(), before);
}

TEST_F(SupplierCard, GoodsGoBackToTheNewAddressOfASupplierWhoMoves)
{
    TFichaFornecedorDlg card({TCardMode::New});
    card.show();
    Type(card.FNome, "Tintas Beira");
    Type(card.FMorada, "Rua do Forno, 3");
    Click(card.btGuardar);
    TFichaFornecedorDlg again({TCardMode::Edit, card.SavedKey()});
    again.show();
    Type(again.FMorada, "Zona Industrial, lote 7");
    // The place of delivery still equals the street from the first save, which is what brings up
    // the question when the street changes.
    answers.Expect("O local de entrega / descarga ainda é a morada antiga. Mudá-lo também?");
    Click(again.btGuardar);
    EXPECT_EQ(LoadSupplier(card.SavedKey())->delivery.street, "Zona Industrial, lote 7");
}

TEST_F(SupplierCard, PseudonymisedIsOnlyShown)
{
    // A name of 100 characters shows that the note added behind it is not cut off by the field.
    const QString name(100, 'X');
    TFichaFornecedorDlg card({TCardMode::Edit, AddSupplier(name, {{"FORN_PSEUDON", true}})});
    card.show();
    EXPECT_EQ(card.FNome->text(), name + " (pseudonimizado)");
    EXPECT_TRUE(card.FNome->isReadOnly());
    EXPECT_FALSE(card.Tipo->isEnabled());
    EXPECT_TRUE(card.btGuardar->isHidden());
    Click(card.btFechar);
    // Just looking at the card leaves no entry in the log.
    EXPECT_EQ(ProtectionLog(), QStringList());
}

TEST_F(SupplierCard, OneWithAnOrderIsNotDeleted)
{
    const int code = AddSupplier("Parafusos do Vouga");
    // The document sits in the table of client documents, yet CODIGO_CLIENTE holds the code of the
    // supplier here. The check for use has to tell the two apart by the type of the document.
    InsertRow("DOC_CAB_CLI", {{"ID_EMPRESA", 1}, {"CODIGO_TIPO", 24}, {"CODIGO_CLIENTE", code}});
    ExpectWindow("Fornecedores", [&](TGrlEdicao &list) {
        answers.Expect("Confirma Eliminar", "Sim");
        // The user has already said yes when the refusal comes, and the supplier stays.
        answers.Expect("Em uso noutra tabela.");
        Click(list.btEliminar);
    });
    ShowSuppliersList(nullptr);
    EXPECT_TRUE(LoadSupplier(code));
    EXPECT_FALSE(IsRecordInUse("CLIENTES", code)) << "the client of the same code has no part in it";
}
