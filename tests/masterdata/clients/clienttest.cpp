/*
 * Runs clients through checking, saving, locking and deletion, and compares what comes back with
 * tables of cases. CheckClient works on the client it is given: it returns a refusal or, when the
 * user agrees, corrects that same object, so tests look at the client again afterwards. Questions
 * go through TSameAnswer, which makes a run with No show the refusals and a run with Yes the
 * corrections. Writing and loading, or plain SQL, then show what reached the database.
 */
#include "tests/masterdata/parties/partytest.h"

namespace {

// Gives one answer to every question and notes how the questions began.
struct TSameAnswer : TAsk
{
    explicit TSameAnswer(bool given) : answer(given) {}
    // A check is expected to ask or to refuse, so a plain message to the user fails the test.
    void Tell(const QString &, Tone) override { ADD_FAILURE(); }
    bool Confirm(const QString &question, Preset) override
    {
        asked << question;
        return answer;
    }
    std::optional<QString> Input(const QString &, const QString &, int) override { return {}; }

    bool answer;
    QStringList asked;
};

class Clients : public PartyTest
{
protected:
    // A client that the check accepts, so that a refusal can be put down to the one thing a case
    // spoils. The last digit of 501442600 is its check digit: the weighted sum is 122, which
    // leaves 1 when divided by 11, and that calls for 0.
    static TClient Good()
    {
        TClient client = NewClient();
        client.name = "Padaria Central";
        client.taxNumber = "501442600";
        return client;
    }
    // Moves both countries together, because an office country that differs from the client's is
    // refused. The delivery country stays as it was.
    static void MoveTo(TClient &client, const char *country)
    {
        client.country = client.officeCountry = Country(country);
    }
};

}  // namespace

TEST_F(Clients, RefusalsNameTheirField)
{
    // Takes number 1 and a tax number for two of the cases to collide with. "PT 500 000 000" has
    // to match it despite the prefix and the spaces.
    AddClient("Outro", "500000000");
    const struct
    {
        const char *name;
        std::function<void(TClient &)> spoil;
        const char *said;
        const char *control;
    } cases[] = {
        {"no country", [](TClient &c) { c.country = 0; }, "País de cliente inválido.", "lstNacion"},
        {"office abroad", [](TClient &c) { c.officeCountry = Country("ES"); }, "não pode ser diferente",
         "lstNacionSede"},
        {"no delivery country", [](TClient &c) { c.deliveryCountry = 0; }, "Entrega / Descarga", "lstNacion_Ent"},
        {"wrong check digit", [](TClient &c) { c.taxNumber = "501442601"; }, "\"NIF\" incorreto.", "FContribuinte"},
        {"no tax number at home", [](TClient &c) { c.taxNumber = ""; }, "Consumidor final", "FContribuinte"},
        {"no tax number abroad", [](TClient &c) { MoveTo(c, "ES"), c.taxNumber = ""; }, "\"NIF\" é obrigatório.",
         "FContribuinte"},
        {"number taken", [](TClient &c) { c.number = 1; }, "O número de Cliente \"1\" já", "FNumero"},
        {"tax number taken", [](TClient &c) { c.taxNumber = "PT 500 000 000"; },
         "deseja continuar?\r\rCliente 1: Outro", "FContribuinte"},
        {"blank name", [](TClient &c) { c.name = " "; }, "\"Nome\" é obrigatório.", "FNome"},
        {"no consent", [](TClient &c) { c.email = "a@b.pt"; }, "consentimento", "chkConsMail"},
        {"cash VAT abroad", [](TClient &c) { MoveTo(c, "ES"), c.cashVAT = true; }, "IVA de caixa", "FContribuinte"},
        {"too long", [](TClient &c) { c.phone = QString(21, '9'); }, "\"Telefone\" não pode ter mais de 20",
         "FTelefone"},
        {"other alphabet", [](TClient &c) { c.office.locality = "Łódź"; }, "\"Localidade\" não pode conter",
         "FLocalidade"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // A new client for each case, otherwise the faults would add up and an earlier one could
        // be refused first.
        TClient client = Good();
        c.spoil(client);
        TSameAnswer no(false);
        const TVerdict refusal = CheckClient(client, {}, no);
        ASSERT_TRUE(refusal);
        EXPECT_EQ(refusal->control, c.control);
        // What the user reads may stand in the refusal or in a question that was answered No, so
        // both are searched as one text.
        const QString said = refusal->text + no.asked.join(' ');
        EXPECT_TRUE(said.contains(c.said)) << qPrintable(said);
    }
}

TEST_F(Clients, WhatTheUserAgreesToIsPutRight)
{
    AddClient("Primeiro");
    // Makes 9 the highest number, so the new client, whose number 1 is taken, moves on to 10. It
    // also holds 999999990 already, the number the new client ends up with.
    AddClient("Nono", "999999990", {{"NUMERO", 9}});
    TClient client = Good();
    client.number = 1;
    client.name.clear();
    client.taxNumber = "123456789";
    client.discount = 150;
    client.cashVAT = true;
    client.office = {"Rua Direita, 1", "Viseu", "3500-001"};
    // Only the locality is given. The street is filled in from the office and the locality kept,
    // so an address is completed field by field.
    client.delivery.locality = "Tondela";
    TSameAnswer yes(true);
    ASSERT_FALSE(CheckClient(client, {}, yes));
    EXPECT_EQ(yes.asked.size(), 3) << "final consumers share their tax number without a question";

    // Reading the client back proves that the corrections were made in the object and stored, such
    // as the discount of 150 cut to 100.
    const TClient stored = LoadClient(WriteClient(client)).value();
    EXPECT_EQ(stored.number, 10);
    EXPECT_EQ(stored.taxNumber, "999999990");
    EXPECT_EQ(stored.discount, 100);
    EXPECT_FALSE(stored.cashVAT);
    EXPECT_EQ(stored.delivery.street, "Rua Direita, 1");
    EXPECT_EQ(stored.delivery.locality, "Tondela");
}

// The client and its office are French. A proposed PT gives way to FR when the delivery address is
// empty or equals that of the office, but stays with an address in Viseu. ES stays even with the
// office's address.
TEST_F(Clients, GoodsGoToTheCountryOfTheirAddress)
{
    const TPartyAddress lyon{"12 rue Mercière", "Lyon", "69002"};
    const struct
    {
        const char *name;
        TPartyAddress delivery;
        const char *proposed;
        const char *stored;
    } cases[] = {
        {"no address of its own", {}, "PT", "FR"},
        {"that of the head office, whose country was put right", lyon, "PT", "FR"},
        {"a country that somebody chose", lyon, "ES", "ES"},
        {"a shop in Portugal", {"Rua Direita, 1", "Viseu", "3500-001"}, "PT", "PT"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TClient client = Good();
        MoveTo(client, "FR");
        client.office = lyon;
        client.delivery = c.delivery;
        client.deliveryCountry = Country(c.proposed);
        TSameAnswer yes(true);
        ASSERT_FALSE(CheckClient(client, {}, yes));
        EXPECT_EQ(client.deliveryCountry, Country(c.stored));
    }
}

// A document of a locking type fixes what it identified the client by. With a valid tax number
// that is the number and the countries, unless these differ; for a final consumer it is the name
// and office, while the number stays open.
TEST_F(Clients, CertifiedDocumentsLockTheIdentity)
{
    const struct
    {
        const char *name;
        const char *taxNumber;
        int docType;
        const char *officeCountry;
        bool taxNumberLocked, nameLocked, countriesLocked;
    } cases[] = {
        {"an invoice", "501442600", 1, "PT", true, false, true},
        {"countries that differ can be mended", "501442600", 16, "ES", true, false, false},
        {"a final consumer may get a number", "999999990", 1, "PT", false, true, false},
        {"an invalid number counts as none", "123456789", 96, "PT", false, true, false},
        {"a receipt", "501442600", 13, "PT", false, false, false},
        {"an order to the supplier of the same code", "501442600", 24, "PT", false, false, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const int code = AddClient(c.name, c.taxNumber, {{"CLI_ID_NACION_SEDE", Country(c.officeCountry)}});
        // The client's code doubles as the document number, which keeps the numbers of the cases
        // apart.
        InsertRow("DOC_CAB_CLI",
                  {{"ID_EMPRESA", 1}, {"CODIGO_TIPO", c.docType}, {"CODIGO_CLIENTE", code}, {"NUMERO", code}});
        TClient client = LoadClient(code).value();
        const TClientLocks locks = PrepareClientEdit(client);
        EXPECT_EQ(locks.taxNumber, c.taxNumberLocked);
        EXPECT_EQ(locks.nameAndOffice, c.nameLocked);
        EXPECT_EQ(locks.countries, c.countriesLocked);
    }
}

TEST_F(Clients, TakeTheirDetailsAlongWhenDeleted)
{
    const int ana = AddClient("Ana");
    const int rui = AddClient("Rui");
    AddSupplier("Silva");
    // Clients and suppliers must share their codes here. Otherwise a deletion that took the other
    // kind's details along would go unnoticed.
    ASSERT_EQ(AddSupplier("Sousa"), rui);
    for (const int code : {ana, rui}) {
        InsertRow("CLI_CONTACTOS", {{"CODIGO_CLIENTE", code}});
        InsertRow("CLI_LOCAIS_ENTREGA", {{"CODIGO_CLIENTE", code}, {"CLE_CODIGO", "A"}});
        InsertRow("FORN_CONTACTOS", {{"CODIGO_FORNECEDOR", code}});
        for (const char *group : {"TabCLIENTES", "TabFORNECEDORES"})
            InsertRow("ANNEXES", {{"ID_EMPRESA", 1}, {"ANX_REL_GROUP", group}, {"ANX_REL_ID", code}});
    }
    DeleteRow("CLIENTES", {{"CODIGO_CLIENTE", ana}});
    DeleteRow("FORNECEDORES", {{"CODIGO_FORNECEDOR", rui}});
    // A sum of codes shows both mistakes at once. With codes 1 and 2, and 2 to be left, a
    // forgotten row gives 3 and a lost one 0.
    const std::pair<const char *, int> left[] = {
        {"SELECT SUM(CODIGO_CLIENTE) FROM CLI_CONTACTOS", rui},
        {"SELECT SUM(CODIGO_CLIENTE) FROM CLI_LOCAIS_ENTREGA", rui},
        {"SELECT SUM(ANX_REL_ID) FROM ANNEXES WHERE ANX_REL_GROUP = 'TabCLIENTES'", rui},
        {"SELECT SUM(CODIGO_FORNECEDOR) FROM FORN_CONTACTOS", ana},
        {"SELECT SUM(ANX_REL_ID) FROM ANNEXES WHERE ANX_REL_GROUP = 'TabFORNECEDORES'", ana}};
    for (const auto &[sql, owner] : left)
        EXPECT_EQ(ReadValue(sql).toInt(), owner) << sql;
}

TEST_F(Clients, TextSizesAreThoseOfTheColumns)
{
    for (const TPartyKind *kind : {&ClientKind(), &SupplierKind()}) {
        TQuery table;
        table.Open("SELECT * FROM " + kind->table);
        TParty party;
        // The party is empty because just the sizes matter. A limit above the column's would let
        // through text that does not fit, and a lower one would refuse text that does.
        for (const TPartyText &text : PartyTexts(*kind, party))
            EXPECT_EQ(text.size, table.FieldByName(text.column).size) << text.column;
    }
}
