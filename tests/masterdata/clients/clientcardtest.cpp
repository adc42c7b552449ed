/*
 * Works through the client card and the lists around it with real key presses and clicks, then
 * reads the stored client and the data protection log. Some tests open the card from the list,
 * where handlers registered beforehand do the work; others create it directly, new or for a stored
 * client, and so can look at it after a save. SavedKey is 0 until the card has stored something,
 * which is how a refused save is told from a successful one. Changes made straight in the database
 * while a card is open play the part of another workstation.
 */
#include "frame/data/typedvalue.h"
#include "masterdata/clients/clientslist.h"
#include "masterdata/clients/deliveryplaces.h"
#include "masterdata/clients/fichaclientedlg.h"
#include "printing/preview/grlimpres.h"
#include "screens/cards/fieldeditor.h"
#include "screens/cards/grlfichaalter.h"
#include "screens/output/printedlist.h"
#include "tests/masterdata/parties/partytest.h"
#include "tests/support/picture.h"
#include "tests/support/typing.h"

#include <QAbstractItemView>

class ClientCard : public PartyTest
{
protected:
    // Returns the row with its columns, so that a test can compare it as a whole and also notice a
    // change in a column it does not name. The client must exist, as the result of the query is
    // used unchecked.
    static TParams RowOf(int code)
    {
        return ReadRow("SELECT * FROM CLIENTES WHERE CODIGO_CLIENTE = :CODE", {{"CODE", code}})->Columns();
    }
    void ExpectCard(const std::function<void(TFichaClienteDlg &)> &work)
    {
        ExpectWindow<TFichaClienteDlg>("Ficha de cliente", work);
    }
};

TEST_F(ClientCard, TwoAreMadeOneIsChangedAndOneDeletedFromTheList)
{
    ExpectWindow("Clientes", [&](TGrlEdicao &list) {
        ExpectCard([&](TFichaClienteDlg &card) {
            // Nothing can depend on a client that has not been stored yet.
            EXPECT_FALSE(card.btDependencias->isEnabled());
            // With this box ticked the card stays open after a save and is ready for the next
            // client.
            card.chkVarias->click();
            Type(card.FNome, "Padaria Central");
            // The prefix and the spaces are for the reader; the number is stored as 501442600.
            Type(card.FContribuinte, "PT 501 442 600");
            Type(card.FMorada, "Rua Direita, 1");
            Type(card.FEmail, "geral@padaria.pt");
            Type(card.DESCONTO, "2,5");
            card.rbSuspenso->click();
            // An e-mail address without consent may be stored, but the user has to confirm it.
            answers.Expect("não foi indicado o consentimento", "Sim");
            SavePicture(&card, "client-card");
            Click(card.btGuardar);

            // The card has been emptied for the second client: next number, no address, and a
            // credit without limit instead of the suspended one chosen before.
            EXPECT_EQ(card.FNumero->value(), 2);
            EXPECT_EQ(card.FMorada->text(), "");
            EXPECT_TRUE(card.rbSemLimite->isChecked());
            // Unticked again, so the next save closes the card and control returns to the list.
            card.chkVarias->click();
            Type(card.FNome, "Bodegas Ruiz");
            // The country prefix is dropped for a Spanish number too, even in small letters; the
            // list shows B12345678.
            Type(card.FContribuinte, "esB12345678");
            QTest::keyClicks(card.lstNacion, "Espanha");
            Click(card.btGuardar);
        });
        Click(list.btNovo);
        EXPECT_EQ(list.QueryEdicao->Value("CONTRIBUINTE"), "B12345678") << "the list stands on the new client";
        EXPECT_EQ(list.QueryEdicao->Value("NAC_DESCR_SEDE"), "Espanha");
        EXPECT_EQ(list.QueryEdicao->Value("EMAIL_CONS"), "");
        SavePicture(&list, "clients-list");
        answers.Expect("B12345678 - Bodegas Ruiz", "Sim");
        Click(list.btEliminar);

        // The deletion leaves the list on the first client. His address is stored but hidden until
        // the consent is given on the card.
        EXPECT_EQ(list.QueryEdicao->Value("EMAIL_CONS"), "<sem consentimento>");
        ExpectCard([&](TFichaClienteDlg &card) {
            card.chkConsMail->click();
            Click(card.btGuardar);
        });
        Click(list.btEditar);
        EXPECT_EQ(list.QueryEdicao->Value("EMAIL_CONS"), "geral@padaria.pt");
    });
    ShowClientsList(nullptr);

    const auto rows = ReadRows("SELECT * FROM CLIENTES");
    ASSERT_EQ(rows.size(), 1u);
    EXPECT_EQ(rows[0].Text("CONTRIBUINTE"), "501442600");
    EXPECT_EQ(rows[0].Text("MORADA_ENT"), "Rua Direita, 1");
    EXPECT_EQ(rows[0].Number("DESCONTO"), 2.5);
    // This is the suspended credit chosen on the card.
    EXPECT_EQ(rows[0].Int("SITUACAO_CREDITO"), 1);
    EXPECT_EQ(rows[0].Int("CLI_EDIT_USER_ID"), 1);
    // Giving the consent is logged on its own, after the edit that it was part of.
    EXPECT_EQ(ProtectionLog(), QStringList({"1 Ficha inserida Padaria Central", "1 Ficha inserida Bodegas Ruiz",
                                            "2 Ficha editada Padaria Central",
                                            "2 Consentimento \"Envio de e-mail\" atribuído Padaria Central"}));
}

// A closed list gets the letters of an accent's two keys alone.
TEST_F(ClientCard, TheTypedCountryIsChosenWithAndWithoutItsAccents)
{
    TFichaClienteDlg card({TCardMode::New});
    card.show();
    TKeyCombo *list = card.lstNacion;
    // Makes sure that the countries were loaded, since with an empty list the loop would check
    // nothing.
    ASSERT_GT(list->count(), 200);
    for (int i = 0; i < list->count(); ++i) {
        for (const QString &typed : {list->itemText(i), FoldedText(list->itemText(i))}) {
            // Each round starts from the same country, so the choice must come from the typed
            // letters and not from the round before.
            list->SetKey(Portugal);
            list->setFocus();
            TypeAtPace(&card, typed + '\n', 100, 60);
            EXPECT_EQ(list->currentText(), list->itemText(i)) << qPrintable(typed);
        }
    }
}

TEST_F(ClientCard, AListIsLedByLettersAtAnyPaceOpenAndClosed)
{
    TFichaClienteDlg card({TCardMode::New});
    card.show();
    // Repeating a letter steps through the entries that begin with it: "cc" gives the second,
    // "ccc" the third. Other letters add up to a word, however slowly they come, as long as an
    // entry matches. When none does, the pause decides: "cn" typed quickly stays on the first
    // entry with C, while after 650 ms the N starts a new search and finds "N/A".
    const struct
    {
        TKeyCombo *list;
        const char *typed;
        quint64 pause;
        const char *chosen;
    } cases[] = {
        {card.MODO_PAG, "cc", 90, "Cartão débito"},
        {card.MODO_PAG, "cc", 650, "Cartão débito"},
        {card.MODO_PAG, "ccc", 450, "Cheque"},
        {card.MODO_PAG, "cch", 120, "Cheque"},
        {card.MODO_PAG, "ch", 1300, "Cheque"},
        {card.MODO_PAG, "cn", 120, "Cartão crédito"},
        {card.MODO_PAG, "cn", 650, "N/A"},
        {card.lstNacion, "costa rica", 100, "Costa Rica"},
        {card.lstNacion, "austria", 100, "Áustria"},
        {card.lstNacion, "austria", 600, "Áustria"},
        {card.lstNacion, "sao tome", 100, "São Tomé e Príncipe"},
        {card.lstNacion, "coreia do n", 600, "Coreia do Norte"},
        {card.lstNacion, "sao tome", 600, "São Tomé e Príncipe"},
    };
    for (const auto &c : cases) {
        for (const bool open : {false, true}) {
            SCOPED_TRACE(testing::Message() << c.typed << " each " << c.pause << " ms, open: " << open);
            int heard = 0;
            // The signal must report the key that is finally chosen, both with the list open and
            // with it closed.
            const auto connection = QObject::connect(c.list, &TKeyCombo::KeyChosen, [&heard](int key) { heard = key; });
            // Starting from the last entry forces the search to go round to the beginning of the
            // list.
            c.list->setCurrentIndex(c.list->count() - 1);
            c.list->setFocus();
            if (open)
                c.list->showPopup();
            TypeAtPace(&card, c.typed, c.pause, 60);
            // At once, while the last letter may still be of a scan.
            QTest::keyClick(open ? static_cast<QWidget *>(c.list->view()) : c.list, Qt::Key_Return);
            EXPECT_EQ(c.list->currentText(), c.chosen);
            EXPECT_EQ(heard, c.list->Key());
            // The connection writes to a variable of this round, so it must not outlive it.
            QObject::disconnect(connection);
        }
    }
}

TEST_F(ClientCard, ACopyKeepsTheTermsButNotTheConsent)
{
    TFichaClienteDlg card({TCardMode::New});
    card.show();
    card.chkVarias->click();
    // Together with the box before it, this keeps the card open with its contents, so the second
    // client begins as a copy of the first.
    card.chkLimpar->click();
    Type(card.FNome, "Padaria Central");
    Type(card.FContribuinte, "501442600");
    Type(card.FMorada, "Rua A");
    Type(card.DESCONTO, "5");
    card.chkConsMail->click();
    Click(card.btGuardar);

    Type(card.FContribuinte, "500000000");
    Type(card.FMorada, "Rua B");
    Type(card.FTelefone, "239 000 000 / 239 000 001");
    // A number that is too long is refused but stays in the field as typed; it is not cut to the
    // 20 characters that fit.
    answers.Expect("\"Telefone\" não pode ter mais de 20 caracteres.");
    Click(card.btGuardar);
    EXPECT_EQ(card.FTelefone->text(), "239 000 000 / 239 000 001");
    Type(card.FTelefone, "");
    Click(card.btGuardar);
    // SavedKey now belongs to the second client. He has the discount of the first, but the
    // delivery address follows his own street and the consent has to be given anew.
    const TClient copy = LoadClient(card.SavedKey()).value();
    EXPECT_EQ(copy.number, 2);
    EXPECT_EQ(copy.discount, 5);
    EXPECT_EQ(copy.delivery.street, "Rua B");
    EXPECT_FALSE(copy.emailConsent);
}

TEST_F(ClientCard, GoodsGoToTheNewAddressOfAClientWhoMoves)
{
    const TPartyAddress old{"Rua da Fonte, 8", "Tomar", "2300-100"}, own{"Cais 4", "Sines", "7520-200"};
    using TTyped = std::vector<std::pair<const char *, const char *>>;
    // The client's own address is the old one in each case, while the stored delivery address
    // varies. A question is due when that was the same as the old address and was not edited
    // itself; a null answer stands for cases where none may appear. Fields that were not typed
    // keep their value, so a new street and town still go with the postal code 2300-100.
    const struct
    {
        const char *name;
        TPartyAddress stored;
        TTyped typed;
        const char *answer;
        TPartyAddress delivery;
    } cases[] = {
        {"both",
         old,
         {{"FMorada", "Av. Nova, 2"}, {"FLocalidade", "Ourém"}},
         "Sim",
         {"Av. Nova, 2", "Ourém", "2300-100"}},
        {"unread", old, {{"FMorada", "Av. Nova, 2"}}, "", {"Av. Nova, 2", "Tomar", "2300-100"}},
        {"the office alone", old, {{"FCPostal", "2300-999"}}, "Não", old},
        {"one of its own", own, {{"FMorada", "Av. Nova, 2"}}, nullptr, own},
        {"typed with it",
         old,
         {{"FMorada", "Av. Nova, 2"}, {"FMorada_Ent", "Cais 9"}},
         nullptr,
         {"Cais 9", "Tomar", "2300-100"}},
        {"none yet", {}, {{"FMorada", "Av. Nova, 2"}}, nullptr, {"Av. Nova, 2", "Tomar", "2300-100"}},
        {"another thing", old, {{"FTelefone", "249000000"}}, nullptr, old},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const int code = AddClient("Ana", "999999990",
                                   {{"MORADA", old.street},
                                    {"LOCALIDADE", old.locality},
                                    {"CODIGO_POSTAL", old.postalCode},
                                    {"MORADA_ENT", c.stored.street},
                                    {"LOCAL_ENT", c.stored.locality},
                                    {"CPOSTAL_ENT", c.stored.postalCode}});
        TFichaClienteDlg card({TCardMode::Edit, code});
        card.show();
        for (const auto &[field, text] : c.typed)
            Type(card.findChild<QLineEdit *>(field), text);
        // Cancelling the question must stop the save and put the cursor on the delivery address.
        // The second click then asks the same question again and gets the real answer.
        if (c.answer) {
            answers.Expect("O local de entrega / descarga ainda é a morada antiga. Mudá-lo também?", "Cancelar");
            Click(card.btGuardar);
            EXPECT_EQ(card.focusWidget(), card.FMorada_Ent);
            answers.Expect("O local de entrega / descarga ainda é a morada antiga. Mudá-lo também?", c.answer);
        }
        Click(card.btGuardar);
        ASSERT_EQ(card.SavedKey(), code);
        const TPartyAddress delivery = LoadClient(code)->delivery;
        EXPECT_TRUE(delivery == c.delivery) << qPrintable(delivery.street + ", " + delivery.locality);
    }
}

TEST_F(ClientCard, AnInvoiceIssuedMeanwhileFixesTheIdentity)
{
    // Which field is fixed depends on the client: with a tax number of his own it is the number,
    // with 999999990 it is the name.
    const struct
    {
        const char *taxNumber, *control, *typed, *said;
    } cases[] = {
        {"501442600", "FContribuinte", "500000000", "\"NIF\" não pode ser alterado"},
        {"999999990", "FNome", "Outra", "não podem ser alterados"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.control);
        const int code = AddClient("Ana", c.taxNumber);
        TFichaClienteDlg card({TCardMode::Edit, code});
        card.show();
        Type(card.findChild<QLineEdit *>(c.control), c.typed);
        // The invoice arrives after the card was opened and filled in, so the card must look for
        // invoices when it saves and not rely on what it found at the start.
        InsertRow("DOC_CAB_CLI", {{"ID_EMPRESA", 1}, {"CODIGO_TIPO", 1}, {"CODIGO_CLIENTE", code}, {"NUMERO", code}});
        answers.Expect(c.said);
        Click(card.btGuardar);
        EXPECT_EQ(card.SavedKey(), 0);
    }
}

TEST_F(ClientCard, ATypedLimitLimitsTheCredit)
{
    TFichaClienteDlg card({TCardMode::New});
    card.show();
    ASSERT_TRUE(card.rbSemLimite->isChecked());
    Type(card.FLCredito, "500");
    // Moving the focus away ends the input, and only then does the choice of credit follow the
    // limit.
    card.FNome->setFocus();
    EXPECT_TRUE(card.rbConcedido->isChecked());
    // A limit of 0 takes back the choice that the 500 had made.
    Type(card.FLCredito, "0");
    card.FNome->setFocus();
    EXPECT_TRUE(card.rbSemLimite->isChecked()) << "it was the wrong client";
    card.rbSuspenso->click();
    Type(card.FLCredito, "600");
    card.FNome->setFocus();
    EXPECT_TRUE(card.rbSuspenso->isChecked()) << "a suspended credit stays so";
}

TEST_F(ClientCard, AWrongTaxNumberIsMarkedAndSurvivesEnter)
{
    TFichaClienteDlg card({TCardMode::New});
    card.show();
    Type(card.FContribuinte, "501442601");
    // Enter marks the field and asks nothing. The message comes with the save, and after it the
    // wrong number is still there to be corrected.
    QTest::keyClick(card.FContribuinte, Qt::Key_Return);
    EXPECT_TRUE(card.FContribuinte->property("refused").toBool());
    answers.Expect("\"NIF\" incorreto.", [](QWidget *question) { QTest::keyClick(question, Qt::Key_Return); });
    Click(card.btGuardar);
    EXPECT_EQ(card.SavedKey(), 0);
    EXPECT_EQ(card.FContribuinte->text(), "501442601");
}

TEST_F(ClientCard, EnterLeadsThroughTheFieldsToTheSaveAndEscAsksOnlyAboutNewInput)
{
    TFichaClienteDlg card({TCardMode::New});
    card.show();
    // The card must stay open after the save, so that Esc can be tried on it.
    card.chkVarias->click();
    Type(card.FContribuinte, "501442600");
    Type(card.FNome, "Ana");
    QWidgetList visited;
    // The limit of 50 fields ends the loop if the focus goes round in circles and never reaches
    // the save button.
    while (card.SavedKey() == 0 && visited.size() < 50) {
        visited << card.focusWidget();
        QTest::keyClick(card.focusWidget(), Qt::Key_Return);
    }
    ASSERT_NE(card.SavedKey(), 0);
    qsizetype before = -1;
    for (QWidget *field : QWidgetList{card.FNome, card.FContribuinte, card.FMorada, card.FEmail, card.FNIB})
        EXPECT_LT(std::exchange(before, visited.indexOf(field)), visited.indexOf(field));
    // Nothing was typed after the save, so the card closes without a question.
    QTest::keyClick(&card, Qt::Key_Escape);
    EXPECT_FALSE(card.isVisible());
}

TEST_F(ClientCard, SavedUntouchedLeavesTheRowAsItWas)
{
    ExecSQL("UPDATE VENDEDORES SET VND_ATIVO = 'N'");
    // These are values that a card could easily alter by showing and reading them back: double and
    // outer spaces, a null phone, more decimals than are displayed, a credit state outside its
    // choices and a non-breaking space.
    const int code = AddClient(" Café  Avenida ", "501442600",
                               {{"CODIGO_VENDEDOR", 1},
                                {"CODIGO_BANCO", 77},
                                {"TELEFONE", {}},
                                {"DESCONTO", 12.34567},
                                {"LIMITE_CREDITO", 1000.005},
                                {"SITUACAO_CREDITO", 9},
                                {"OBSERVACOES", "um\r\ndois\u00a0três"}});
    const TParams before = RowOf(code);
    TFichaClienteDlg card({TCardMode::Edit, code});
    card.show();
    EXPECT_EQ(card.FVendedor->currentText(), "Geral") << "out of use, but his";
    Click(card.btGuardar);
    EXPECT_EQ(card.SavedKey(), code);
    // The whole row is compared, so a save without changes must not even record who edited the
    // client.
    EXPECT_EQ(RowOf(code), before);
}

TEST_F(ClientCard, ChoicesGoByKeyAndCanBeEmptied)
{
    for (const int salesman : {2, 3})
        InsertRow("VENDEDORES", {{"CODIGO_VENDEDOR", salesman},
                                 {"ID_EMPRESA", 1},
                                 {"CODIGO", QString::number(salesman)},
                                 {"DESCRICAO", "Silva"}});
    const int code = AddClient("Café Avenida", "501442600", {{"CODIGO_VENDEDOR", 2}, {"CODIGO_COND_PAG", 2}});
    TFichaClienteDlg card({TCardMode::Edit, code});
    card.show();
    QTest::keyClick(card.FVendedor, Qt::Key_Down);
    QTest::keyClick(card.COND_PAG, Qt::Key_Delete);
    Click(card.btGuardar);
    // One step down leads from salesman 2 to 3. The emptied payment term is stored as null and not
    // as 0.
    EXPECT_EQ(RowOf(code)["CODIGO_VENDEDOR"], 3);
    EXPECT_TRUE(RowOf(code)["CODIGO_COND_PAG"].isNull());
}

TEST_F(ClientCard, WorkOfAnotherWorkstationIsNotUndone)
{
    const int code = AddClient("Café Avenida", "501442600");
    TFichaClienteDlg card({TCardMode::Edit, code});
    card.show();
    // Written while the card is open: the phone is about to be changed on both sides, fax and
    // credit only here.
    ExecSQL("UPDATE CLIENTES SET CREDITO_ACTUAL = 50, FAX = '222', TELEFONE = '111'");
    Type(card.FTelefone, "333");
    Type(card.FContacto, "Dona Rosa");
    // One field in conflict stops the whole save, so the contact is not stored either. What the
    // user typed stays on the card.
    answers.Expect("Outro utilizador alterou entretanto \"Telefone\".");
    Click(card.btGuardar);
    ASSERT_TRUE(card.isVisible());
    EXPECT_EQ(card.FTelefone->text(), "333");
    EXPECT_EQ(LoadClient(code)->contact, "");

    // An empty phone is what the card was opened with, so it no longer counts as a change. The
    // other user's 111 remains, and the contact can be saved.
    Type(card.FTelefone, "");
    Click(card.btGuardar);
    const TClient stored = LoadClient(code).value();
    EXPECT_EQ(stored.contact, "Dona Rosa");
    EXPECT_EQ(stored.phone + stored.fax, "111222");
    EXPECT_EQ(stored.creditInUse, 50);
}

TEST_F(ClientCard, WalksTheListAndLogsEachClientShownOrPrinted)
{
    AddClient("Ana", "501442600",
              {{"MORADA", "Avenida dos Combatentes da Grande Guerra, 1234, 5º Esquerdo, Edifício Mondego"},
               {"EMAIL", "ana@exemplo.pt"},
               {"OBSERVACOES", "Entregas só de manhã.\nLigar antes."}});
    // A pseudonymised client and an inactive one stand between the two ordinary ones. The first is
    // shown with restrictions, the second is skipped when leafing through.
    AddClient("X17", "999999990", {{"CLI_PSEUDON", true}});
    AddClient("Inativo", "999999990", {{"CLI_ATIVO", false}});
    AddClient("Rui");
    const QTemporaryDir folder;
    // Exports a preview to a file named after its title. The folder and its files disappear at the
    // end of the test.
    const auto save = [&](TGrlImpres &preview) {
        ExpectWindow<TGrlExport>("Exportar", [&](TGrlExport &dialog) {
            dialog.eFicheiro->setText(folder.filePath(preview.windowTitle()));
            Click(dialog.btExportar);
        });
        Click(preview.tbExport);
    };
    ExpectWindow("Clientes", [&](TGrlEdicao &list) {
        ExpectCard([&](TFichaClienteDlg &card) {
            // The card shows the first client and is read-only; here the button that otherwise
            // saves opens the print preview.
            EXPECT_FALSE(card.btRegAnt->isEnabled());
            EXPECT_TRUE(card.FNome->isReadOnly());
            SavePicture(&card, "client-card-consult");
            ExpectWindow<TGrlImpres>("Ficha de Cliente", [&](TGrlImpres &preview) {
                SavePicture(&preview, "client-card-print");
                save(preview);
            });
            Click(card.btGuardar);
            Click(card.btRegSeg);
            EXPECT_EQ(card.FNome->text(), "X17 (pseudonimizado)");
            // A pseudonymised client can be looked at but not printed. The button must come back
            // with the next client.
            EXPECT_TRUE(card.btGuardar->isHidden());
            Click(card.btRegSeg);
            EXPECT_FALSE(card.btGuardar->isHidden());
            EXPECT_FALSE(card.btUltReg->isEnabled());
        });
        Click(list.btFicha);
        ExpectWindow<TGrlImpres>("Clientes", save);
        PrintList(list);
    });
    ShowClientsList(nullptr);
    // Viewing, printing and exporting the card are logged one by one. The pseudonymised client
    // leaves no entry, and the exported list gets a single one for its several clients.
    EXPECT_EQ(ProtectionLog(),
              QStringList({"3 Ficha consultada Ana", "4 Ficha impressa Ana", "5 Ficha exportada na impressão Ana",
                           "3 Ficha consultada Rui", "6 Registos exportados <Vários>"}));
}

TEST_F(ClientCard, DeliveryPlacesBelongToTheirClient)
{
    const int ana = AddClient("Ana", "B1", {{"ID_NACION", Country("ES")}});
    // Another client already has a place with the code A. This must not keep Ana from using the
    // same code.
    InsertRow("CLI_LOCAIS_ENTREGA", {{"CODIGO_CLIENTE", AddClient("Rui")}, {"CLE_CODIGO", "A"}});
    const auto addPlace = [&](TGrlEdicao &list, bool refused) {
        ExpectWindow<TGrlFichaAlter>("[Novo]", [&, refused](TGrlFichaAlter &card) {
            card.Editor("CLE_CODIGO")->SetValue("A");
            if (refused)
                answers.Expect("Chave Duplicada");
            // A duplicate code leaves the card open with its input, so it has to be closed
            // separately and the loss confirmed.
            Click(card.btGuardar);
            if (refused) {
                answers.Expect("Sair sem guardar", "Sim");
                Click(card.btFech);
            }
        });
        Click(list.btNovo);
    };
    ExpectWindow("Cliente: Ana (B1)", [&](TGrlEdicao &list) {
        EXPECT_TRUE(list.QueryEdicao->IsEmpty());
        EXPECT_TRUE(list.btReDef1->isHidden());
        addPlace(list, false);
        addPlace(list, true);
        Click(list.btSelec);
    });
    // The key of the selected place comes back, and its row has taken over the client and his
    // country without their being typed.
    const int picked = EditDeliveryPlaces(ana, PartyDescription("Ana", "B1"), {.pick = true});
    const auto place = ReadRow("SELECT * FROM CLI_LOCAIS_ENTREGA WHERE ID_CLI_LOCAIS_ENTREGA = :ID", {{"ID", picked}});
    ASSERT_TRUE(place);
    EXPECT_EQ(place->Int("CODIGO_CLIENTE"), ana);
    EXPECT_EQ(place->Int("CLE_ID_NACION"), Country("ES"));
    EXPECT_EQ(place->Int("CLE_NEW_USER_ID"), 1);

    // The list is closed without a selection, which gives 0.
    ExpectWindow("Dependências", [](TGrlEdicao &) {});
    EXPECT_EQ(EditDeliveryPlaces(ana, "Ana", {.pick = true}), 0);
}

TEST_F(ClientCard, DeletingAContactSparesItsTwin)
{
    const int code = AddClient("Ana");
    // The two contacts differ in nothing but their key, so a deletion by name would remove both.
    for (int twin = 0; twin < 2; ++twin)
        InsertRow("CLI_CONTACTOS", {{"CODIGO_CLIENTE", code}, {"CC_NOME", "Armazém"}});
    TFichaClienteDlg card({TCardMode::Edit, code});
    card.show();
    ExpectWindow("Contactos", [&](TGrlEdicao &list) {
        answers.Expect("Confirma Eliminar", "Sim");
        Click(list.btEliminar);
    });
    Click(card.btContactos);
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM CLI_CONTACTOS"), 1);
    Click(card.btFechar);
    // Work on the contacts is no edit of the client: opening the card is the single entry.
    EXPECT_EQ(ProtectionLog(), QStringList{"3 Ficha consultada Ana"});
}
