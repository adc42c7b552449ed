/*
 * Issues, edits, imports and undoes sales documents and checks what is stored afterwards: number,
 * signature, seal, stock, client credit, serial numbers and the state of imported documents. Draft
 * builds a sale in memory, Issue expects it to be posted and returns its code, and Stored reads
 * the document back from the database. IssueSale is called directly where a refusal is expected.
 * The order of the calls matters within a test, since each issue takes the next number, changes
 * stock and credit and enters the chain of signatures.
 */
#include "certification/seal.h"
#include "masterdata/articles/batches.h"
#include "sales/salechecks.h"
#include "tests/certification/signaturecheck.h"
#include "tests/sales/business.h"

#include <gmock/gmock.h>

#include <QDirIterator>

using namespace ClientType;
using testing::HasSubstr;

class SalePosting : public BusinessTest
{
protected:
    // The sale must open: value() throws when there is none.
    TSale Edit(int code, bool isTemplate = false) { return OpenSale(code, TSaleMode::Edit, ask, isTemplate).value(); }
    static int Count(const QString &table) { return ReadValue("SELECT COUNT(*) FROM " + table).toInt(); }
    // "state import-state"
    static std::string Progress(int code)
    {
        // Reads the document anew at each call. As used below, "1 N" is an open document nothing
        // was taken from, "1 P" one that was taken in part, and "5 S" an order taken whole.
        return std::to_string(Stored(code).state) + ' ' + Stored(code).importState.toStdString();
    }
    // "serial available entry exit" of each passage.
    static QStringList Passages()
    {
        QStringList passages;
        for (const TRow &row : ReadRows("SELECT * FROM NUM_SERIE ORDER BY NS_ID")) {
            passages << row.Text("NS_NUM_SERIE") + ' ' + row.Text("NS_DISPONIVEL") + ' ' + row.Text("NS_DOC_ENT_CLI")
                            + ' ' + row.Text("NS_DOC_SAI_CLI");
        }
        return passages;
    }
};

TEST_F(SalePosting, EachTypeIsNumberedSignedSealedAndMovesWhatItShould)
{
    // Stock and credit are the changes that two hammers cause: 2 pieces, and 2 x 10 plus 23% VAT =
    // 24.6. Simplified invoices are settled at once and so leave the credit alone.
    const struct
    {
        TClientType type;
        TDocState state;
        double stock, credit;
    } cases[] = {
        {Invoice, DocState::Open, -2, 24.6},
        {DebitNote, DocState::Open, 0, 24.6},
        {CreditNote, DocState::Open, 2, -24.6},
        {Quote, DocState::Open, 0, 0},
        {ProForma, DocState::Open, 0, 0},
        {TransportGuide, DocState::Open, -2, 0},
        {DeliveryGuide, DocState::Open, -2, 0},
        {ReturnNote, DocState::Open, 2, 0},
        {InternalOut, DocState::Open, -2, 0},
        {InternalIn, DocState::Open, 2, 0},
        {Order, DocState::Open, 0, 0},
        {SimplifiedInvoice, DocState::Settled, -2, 0},
        {ConsignmentGuide, DocState::Open, 0, 0},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.type);
        // The cases share one database and add up, so each is measured against the values just
        // before it.
        const double stock = Stock(hammer), credit = CreditInUse(bakery);
        const TClientDoc doc = Stored(Issue(c.type, bakery, {{hammer, 2}}));
        // Year, series and a six-digit count make up the number. Each type counts for itself,
        // which is why every case is number 1 of its series.
        EXPECT_EQ(doc.issue.number, doc.series == 1 ? 2601000001 : 2602000001);
        EXPECT_EQ(doc.state, c.state);
        EXPECT_EQ(doc.settled.first, c.state == DocState::Settled ? 24.6 : 0);
        EXPECT_TRUE(doc.issue.atcud.endsWith("-000001"));
        EXPECT_FALSE(doc.issue.hash.isEmpty());
        EXPECT_EQ(CheckDocSeal(doc.code), SealState::Intact);
        EXPECT_EQ(Stock(hammer) - stock, c.stock);
        EXPECT_EQ(doc.lines.rows.at(0).movesStock, c.stock != 0);
        EXPECT_NEAR(CreditInUse(bakery) - credit, c.credit, 1e-9);
    }

    // Supplier orders are numbered with the full year and carry neither signature nor seal.
    const TClientDoc order = Stored(Issue(SupplierOrder, supplier, {{hammer, 2, 6}}));
    EXPECT_EQ(order.issue.number, 2026000001);
    EXPECT_EQ(order.name, "Armazéns do Norte");
    EXPECT_EQ(order.issue.hash, "");
    EXPECT_EQ(CheckDocSeal(order.code), SealState::Absent);
    EXPECT_EQ(Stored(Issue(SupplierOrder, supplier, {{hammer}})).issue.number, 2026000002);
}

TEST_F(SalePosting, SignsTheTotalBeforeWithholdingAndStartsAgainEachYear)
{
    const TClientDoc first = Stored(Issue(Invoice, bakery, {{bread}}));
    const int fee = AddArticle("HON", "Honorários", 100, Normal, {{"RET_FONTE_CLI", 25}});
    ask.Expect("motivo de retenção", "irs");
    const TClientDoc second = Stored(Issue(Invoice, garage, {{fee}}));
    // 100 plus 23 of VAT, less 25 withheld. The signed text below has 123.00, the total before
    // withholding, and ends with the signature of the invoice before it, so that one must be
    // issued first.
    EXPECT_EQ(second.totals.total.first, 98);
    EXPECT_EQ(second.dueDate, QDate(2026, 4, 1));
    EXPECT_TRUE(VerifyDocHash("2026-03-02;2026-03-02T10:00:00;1 2601/000002;123.00;" + first.issue.hash,
                              second.issue.hash, second.issue.hashControl));

    SetDay({2027, 1, 4});
    const TClientDoc next = Stored(Issue(Invoice, bakery, {{bread}}));
    // The text ends in an empty signature because the first invoice of a year follows no other in
    // its series.
    EXPECT_TRUE(VerifyDocHash("2027-01-04;2027-01-04T10:00:00;1 2701/000001;2.12;", next.issue.hash, "1"));
}

TEST_F(SalePosting, WithoutAClientOrATotal)
{
    TSale typed = Draft(SimplifiedInvoice, 0, {{bread}});
    // Without a client the typed tax number is not kept: the ticket goes out to the final consumer
    // under the general number. A transport guide without a client keeps both fields empty
    // instead.
    typed.doc.taxNumber = "123456789";
    const TClientDoc ticket = Stored(Issue(typed));
    EXPECT_EQ(ticket.name + ' ' + ticket.taxNumber, "Consumidor final 999999990");
    const TClientDoc guide = Stored(Issue(TransportGuide, 0, {{bread}}));
    EXPECT_EQ(guide.name + guide.taxNumber, "");
    EXPECT_EQ(guide.transportStart, QDateTime({2026, 3, 2}, {11, 0}));

    // A credit note of 0 has nothing left to settle and is stored as settled. A quote of 0 stays
    // open, and its missing price is asked about first.
    EXPECT_EQ(Stored(Issue(CreditNote, bakery, {{bread, 1, 0}})).state, DocState::Settled);
    ask.Expect("não tem preço");
    EXPECT_EQ(Stored(Issue(Quote, bakery, {{bread, 1, 0}})).state, DocState::Open);
}

TEST_F(SalePosting, PricesWithVATAreStoredWithoutAndAddUpAgain)
{
    SetCompany({{"IVA_INC", true}});
    constexpr int Azores4 = 7;
    const int cheese = AddArticle("QUEIJO", "Queijo", 0.68, Azores4), tea = AddArticle("CHA", "Chá", 28.02, Azores4);
    const TClientDoc doc = Stored(Issue(Invoice, bakery, {{cheese, 3}, {tea, 2, {}, 25}, {hammer, 1, 12.3}}));
    // The stored lines have prices without VAT. Adding it back must give the stored totals to the
    // cent, so the net prices have to keep more decimals than are shown: 12.3 is stored as 10 and
    // opens as 12.3 again.
    EXPECT_EQ(SaleTotals(WithVAT(doc.lines)), doc.totals);
    EXPECT_NEAR(doc.lines.rows.at(2).price.first, 10, 1e-9);
    EXPECT_NEAR(OpenSale(doc.code, TSaleMode::Consult, ask)->doc.lines.rows.at(2).price.first, 12.3, 1e-9);
}

TEST_F(SalePosting, ARefusalOrAFailureUsesNoNumberAndLeavesTheSale)
{
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ART_STK_NEG", false}});
    // Gives the date check a last document to compare with. Its one header and one line are the 2
    // rows counted after every case.
    Issue(Invoice, bakery, {{bread}});
    const QString key =
        QDirIterator(dataFolder.path(), {KeyFile::Signing}, QDir::Files, QDirIterator::Subdirectories).next();
    // Wraps a statement for later. Only the pointer is kept, which is enough for the string
    // literals used here, as they last as long as the program.
    const auto sql = [](const char *statement) { return [statement] { ExecSQL(statement); }; };
    const struct
    {
        const char *said;
        std::function<void()> spoil, mend;
    } cases[] = {
        {"Sem registo AT", sql("UPDATE SERIES_VAL SET SRSV_ESTADO = 'F'"),
         sql("UPDATE SERIES_VAL SET SRSV_ESTADO = 'A'")},
        {"rotura não permitida", sql("UPDATE ARTIGOS SET STOCK_EXISTENTE = STOCK_EXISTENTE - 99"),
         sql("UPDATE ARTIGOS SET STOCK_EXISTENTE = STOCK_EXISTENTE + 99")},
        {"Data de sistema mudou", [&] { SetDay({2026, 3, 3}); }, [&] { SetDay({2026, 3, 2}); }},
        {"último documento de 2026", sql("UPDATE DOC_CAB_CLI SET DATA_EMISSAO = DATA_EMISSAO + 1"),
         sql("UPDATE DOC_CAB_CLI SET DATA_EMISSAO = DATA_EMISSAO - 1")},
        {"chave", [&] { QFile::rename(key, key + '~'), ForgetKeys(); },
         [&] { QFile::rename(key + '~', key), ForgetKeys(); }},
        // After header, lines and stock are written.
        {"", sql("ALTER TABLE CLIENTES ADD CONSTRAINT CHEIO CHECK (CREDITO_ACTUAL < 10)"),
         sql("ALTER TABLE CLIENTES DROP CONSTRAINT CHEIO")},
    };
    TSale sale = Draft(Invoice, bakery, {{hammer, 1}, {hammer, 1}});
    // The checks that come before posting are passed once, with everything in order. The loop then
    // calls Posta alone, so each refusal must come from the posting itself.
    ASSERT_FALSE(Pre_Posta(sale, ask) || Confirma(sale, ask));
    const TClientDoc typed = sale.doc;
    for (const auto &c : cases) {
        SCOPED_TRACE(c.said);
        const auto reconnect = [&] { TDatabase::Main().Connect(database.Login()); };
        // Spoiling and mending each start on a connection made anew, not on the one that the
        // posting used.
        reconnect(), c.spoil();
        std::string outcome;
        try {
            outcome = Outcome(Posta(sale));
        } catch (const EDatabaseError &error) {
            outcome = error.what();
        }
        reconnect(), c.mend();
        EXPECT_NE(outcome, "ok");
        EXPECT_THAT(outcome, HasSubstr(c.said));
        EXPECT_TRUE(sale.IsNew() && sale.doc == typed);
        EXPECT_EQ(Count("DOC_CAB_CLI") + Count("DOC_DUMP_CLI"), 2);
        EXPECT_EQ(Stock(hammer), 100);
    }
    // The failed attempts used up no number: after the bread invoice, number 1, this one is number
    // 2.
    EXPECT_EQ(Stored(Issue(sale)).issue.number, 2601000002);
}

TEST_F(SalePosting, WhatWasDeletedWhileItWasTypedIsNamed)
{
    const int ruined = AddArticle("VELA", "Vela de cera", 3), advice = AddArticle("CONS", "Consulta", 40);
    // An article that moves no stock has to be looked up as well, since no stock update would
    // notice its absence.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", advice}}, {{"MOVIMENTA_STOCK", false}});
    const int ana = AddClient("Ana Prates"), rui = AddClient("Rui Vaz");
    const int mode =
        InsertRow("MODOPAG", {{"ID_EMPRESA", 1}, {"CODIGO", "NU"}, {"DESCRICAO", "Vales"}}, "CODIGO_MODO_PAG");
    const struct
    {
        TClientType type;
        int client, article;
        const char *table, *keyColumn;
        int key;
        const char *said, *control;
    } cases[] = {
        {Invoice, ana, hammer, "CLIENTES", "CODIGO_CLIENTE", ana, "O cliente \"Ana Prates\" já não existe.",
         "btnEntidade"},
        {Quote, rui, hammer, "CLIENTES", "CODIGO_CLIENTE", rui, "O cliente \"Rui Vaz\" já não existe.", "btnEntidade"},
        {SimplifiedInvoice, 0, ruined, "ARTIGOS", "ID_ARTIGO", ruined, "O artigo \"Vela de cera\" já não existe.",
         "DBGridDump"},
        {Order, bakery, advice, "ARTIGOS", "ID_ARTIGO", advice, "O artigo \"Consulta\" já não existe.", "DBGridDump"},
        {Invoice, bakery, hammer, "MODOPAG", "CODIGO_MODO_PAG", mode, "O modo de pagamento escolhido já não existe.",
         "MODO_PAG"},
        {SupplierOrder, supplier, hammer, "FORNECEDORES", "CODIGO_FORNECEDOR", supplier,
         "O fornecedor \"Armazéns do Norte\" já não existe.", "btnEntidade"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.said);
        // The bread in front is never deleted. The missing article is thus the second line, row 1,
        // and the refusal must point there; for a client, supplier or payment mode the row is -1.
        TSale sale = Draft(c.type, c.client, {{bread}, {c.article}});
        if (c.key == mode)
            sale.doc.paymentMode = mode;
        // Deleted after the draft is complete, as if from another till while the user was typing.
        DeleteRow(c.table, {{c.keyColumn, c.key}});
        const TVerdict refusal = IssueSale(sale, ask);
        EXPECT_THAT(Outcome(refusal), HasSubstr(c.said));
        EXPECT_EQ(refusal.value_or(TRefusal()).control, c.control);
        EXPECT_EQ(refusal.value_or(TRefusal()).row, c.control == QString("DBGridDump") ? 1 : -1);
        EXPECT_TRUE(sale.IsNew());
    }
    EXPECT_EQ(Count("DOC_CAB_CLI"), 0);
    EXPECT_EQ(Stock(bread), 100);
}

TEST_F(SalePosting, WhatIsDeletedAtTheLastMomentIsNamedToo)
{
    const int candle = AddArticle("VELA", "Vela de cera", 3), ana = AddClient("Ana Prates");
    for (const auto &[table, keyColumn, key, said] :
         {std::tuple("ARTIGOS", "ID_ARTIGO", candle, "O artigo \"Vela de cera\" já não existe."),
          std::tuple("CLIENTES", "CODIGO_CLIENTE", ana, "O cliente \"Ana Prates\" já não existe.")}) {
        TSale sale = Draft(Invoice, key == ana ? ana : bakery, {{key == candle ? candle : bread}});
        // The posting is the second to ask for the time, once it has looked whether all is there.
        SetServerClock([&, asked = 0]() mutable {
            if (++asked == 2) {
                TDatabase other;
                other.Connect(TDatabase::Main().Login());
                other.Execute(QString("DELETE FROM %1 WHERE %2 = %3").arg(table, keyColumn).arg(key));
            }
            return QDateTime({2026, 3, 2}, {12, 0});
        });
        EXPECT_THAT(Outcome(IssueSale(sale, ask)), HasSubstr(said));
    }
    EXPECT_EQ(Count("DOC_CAB_CLI"), 0);
    EXPECT_EQ(Stock(bread), 100);
}

TEST_F(SalePosting, AnInvoiceWhoseClientIsGoneFromOlderDataStillGetsItsNote)
{
    const int invoice = Issue(Invoice, bakery, {{hammer, 2}});
    TSale note = Draft(CreditNote, bakery, {});
    // One of the two hammers is returned. Client and article are deleted afterwards, yet the note
    // is issued, whereas a new sale would be refused: what it corrects exists already.
    TakeLines(note, invoice, {1});
    DeleteRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}});
    DeleteRow("ARTIGOS", {{"ID_ARTIGO", hammer}});
    Issue(note);
}

TEST_F(SalePosting, ACommitThatWasNeverConfirmedIsNotRepeated)
{
    TSale sale = Draft(Invoice, bakery, {{hammer}});
    // The copy is issued while the original knows only what it tried to store, as after a lost
    // answer from the server. Issuing the original must find that document and return its code
    // without posting again.
    TSale committed = sale;
    ASSERT_FALSE(IssueSale(committed, ask));
    sale.unconfirmed = committed.doc;
    ask.Expect("tentativa anterior, tal como estava então, com o nº 2601/000001");
    EXPECT_EQ(Issue(sale), committed.doc.code);
    EXPECT_EQ(Count("DOC_CAB_CLI"), 1);

    // The stored document no longer matches the attempt, so it counts as somebody else's and the
    // sale gets a number of its own.
    sale.unconfirmed->issue.workstation = "outro posto";
    EXPECT_EQ(Stored(Issue(sale)).issue.number, 2601000002);
}

TEST_F(SalePosting, SettlesAtIssueOrSaysThatItDidNot)
{
    std::vector<int> asked;
    TVerdict refusal;
    // The receipt may be asked for only once the invoice is committed. Were it still within the
    // transaction, a refused receipt could take the invoice down with it.
    Links().issueReceipt = [&](int code, TAsk &) {
        EXPECT_FALSE(TDatabase::Main().InTransaction());
        asked.push_back(code);
        return refusal;
    };
    const auto issue = [&](long double price) {
        TSale sale = Draft(Invoice, bakery, {{hammer, 1, price}});
        sale.settleAtIssue = true;
        return Issue(sale);
    };
    const int settled = issue(10);
    ask.Expect("não tem preço");
    // An invoice of 0 has nothing to receive, so the link is not called and this code is missing
    // from the list below.
    issue(0);
    // The lambda reads this variable by reference, so the change takes effect from the next
    // invoice. That one stays issued and open, and the user is told.
    refusal = TRefusal{};
    ask.Expect("A fatura nº 2601/000003 foi emitida, mas não ficou liquidada.");
    const int open = issue(10);
    EXPECT_EQ(asked, (std::vector{settled, open}));
}

TEST_F(SalePosting, UndoingTakesBackWhatWasReallyMoved)
{
    AssignBatchType(wine, InsertRow("LOTES_CAB", {{"ID_EMPRESA", 1}, {"DESC_LOTES", "Colheita"}}, "ID_LOTES"));
    const int batch = ReadValue("SELECT MAX(ID_LOTES_DUMP) FROM LOTES_DUMP").toInt();
    // The active flag followed by the quantity: "S0" is an active batch with nothing left.
    const auto inBatch = [] {
        return ReadValue("SELECT ACTIVO || CAST(LOTE_QTD AS INTEGER) FROM LOTES_DUMP").toString();
    };
    ExecSQL("UPDATE LOTES_DUMP SET LOTE_QTD = 5");
    const int guide =
        Issue(DeliveryGuide, bakery, {{.article = wine, .quantity = 5, .batch = batch}, {bread, 0.1}, {repair}});
    const int consigned = Issue(ConsignmentGuide, bakery, {{bread, 0.2}});
    EXPECT_EQ(inBatch(), "S0");
    // Only the 0.1 of the guide has left. The 0.2 on consignment and the repair move no stock.
    EXPECT_EQ(Stock(bread), 99.9);
    EXPECT_EQ(Stock(repair), 100);

    SetBatchActive(batch, false);
    // Turns the stock setting of each type round after the issue. Undoing must go by what the
    // lines recorded: by the present setting the guide would give nothing back and the consignment
    // would add 0.2 that never left. The batch was closed meanwhile and is opened again by what
    // returns to it.
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET STOCK = IIF(STOCK = 'S', 'N', 'S')");
    Undo(guide);
    Undo(consigned);
    EXPECT_EQ(inBatch(), "S5");
    EXPECT_EQ(Stock(wine), 100);
    EXPECT_EQ(Stock(bread), 100);
}

TEST_F(SalePosting, ImportsCloseTheirSourceAndUndoingOpensIt)
{
    const int order = Issue(Order, bakery, {{hammer, 0.3}, {bread, 4}});
    const auto take = [&](int source, const std::vector<long double> &quantities, TClientType type = Invoice) {
        TSale sale = Draft(type, bakery, {});
        TakeLines(sale, source, quantities);
        return sale;
    };
    // Taken while the order was untouched and issued after the first import. The 0.1 would still
    // fit into the 0.2 that is left, but the order has changed since it was read.
    const TSale late = take(order, {0.1}, SimplifiedInvoice);
    const int first = Issue(take(order, {0.1, 4}));
    EXPECT_EQ(Progress(order), "1 P");

    // Takes the remaining 0.2 twice in one sale. Each import fits alone; only their sum of 0.4 is
    // too much.
    TSale twice = take(order, {0.2});
    TakeLines(twice, order, {0.2});
    for (TSale sale : {late, twice}) {
        EXPECT_EQ(
            Outcome(IssueSale(sale, ask)),
            "O documento importado (Encomenda de Clientes nº 2601000001) foi alterado, durante a emissão deste"
            " documento, pelo que não pode continuar a ser importado neste.\r\rApague as linhas que vieram dele, ou cancele este documento.");
    }

    const int second = Issue(take(order, {0.2}));
    // 0.1 and 0.2 do not add up to exactly 0.3 in binary, and the order must close nevertheless.
    EXPECT_EQ(Progress(order), "5 S");
    EXPECT_EQ(Stock(hammer), 99.7);
    Issue(take(second, {}, CreditNote));
    EXPECT_EQ(Progress(second), "1 S");

    Undo(second);
    EXPECT_EQ(Progress(order), "1 P");
    Undo(first);
    EXPECT_EQ(Progress(order), "1 N");
    // State and import state change after the issue, so the seal must not depend on them.
    EXPECT_EQ(CheckDocSeal(order), SealState::Intact);

    TSale guide = Edit(Issue(DeliveryGuide, bakery, {{wine}}));
    guide.doc.transportCode = " abc123 ";
    ask.Expect("ABC123");
    Issue(guide);
    Undo(Issue(take(guide.doc.code, {})));
    // The guide stays in state 5 when the invoice made from it is undone, whereas the order above
    // went back to 1. Only its import state is reset.
    EXPECT_EQ(Progress(guide.doc.code), "5 N");

    TSale ofCancelled = take(order, {});
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = 6 WHERE CODIGO_TIPO = 14");
    EXPECT_THAT(Outcome(IssueSale(ofCancelled, ask)), HasSubstr("foi alterado"));
}

TEST_F(SalePosting, ImportsOfAWorkSheetCountItsLabour)
{
    const int sheet = InsertRow("OBRAS",
                                {{"ID_EMPRESA", 1},
                                 {"NUMERO", 2026000001},
                                 {"CODIGO_CLIENTE", bakery},
                                 {"SITUACAO", "Fechada"},
                                 {"MAO_OBRA", true},
                                 {"QUANTIDADE_MO", 2},
                                 {"VALOR", 15}},
                                "CODIGO_FOLHA_OBRA");
    const int part = InsertRow("OBRAS_REGISTOS", {{"ID_EMPRESA", 1}, {"CODIGO_FOLHA_OBRA", sheet}, {"QUANTIDADE", 3}},
                               "CODIGO_LINHA_OBRA");
    const auto take = [&](int line, long double quantity) {
        TSale sale = Draft(Invoice, bakery, {{repair, quantity}});
        // A work sheet is told from a sales document by its negative code. Labour has no row among
        // the sheet's parts and is named by the constant Labour in place of a line code.
        sale.doc.lines.rows[0].source = {-sheet, sheet, line, quantity};
        return sale;
    };
    const auto state = [] { return ReadValue("SELECT SITUACAO FROM OBRAS").toString(); };
    const int parts = Issue(take(part, 3));
    EXPECT_EQ(state(), "Parcial.import.");
    const int labour = Issue(take(TLineSource::Labour, 2));
    EXPECT_EQ(state(), "Importado");
    TSale again = take(TLineSource::Labour, 2);
    EXPECT_THAT(Outcome(IssueSale(again, ask)), HasSubstr("(Folha de Obra nº 2026000001)"));
    Undo(parts);
    // Labour is still invoiced, so the sheet is imported in part. It returns to "Fechada" once
    // both invoices are undone.
    EXPECT_EQ(state(), "Parcial.import.");
    Undo(labour);
    EXPECT_EQ(state(), "Fechada");
}

TEST_F(SalePosting, ADebitNoteNamesItsInvoiceOnEveryLine)
{
    TSale note = Draft(DebitNote, bakery, {{repair}});
    note.referencedDoc = Issue(Invoice, bakery, {{hammer}});
    note.emissionReason = "Portes";
    const TDocLine line = Stored(Issue(note)).lines.rows.at(0);
    // The line names the invoice alone, without a line or quantity of it, and the invoice
    // therefore still counts as not imported.
    EXPECT_EQ(line.source, TLineSource{note.referencedDoc});
    EXPECT_EQ(line.reason, "Portes");
    EXPECT_EQ(Progress(note.referencedDoc), "1 N");
}

TEST_F(SalePosting, SerialNumbersComeInLeaveAndReturn)
{
    const int drill = AddArticle("BERBEQUIM", "Berbequim", 80, Normal, {{"NUMS_SERIE", true}});
    const auto issue = [&](TClientType type, const QString &serials) {
        ask.Expect("Números de série", serials);
        TSale sale = Draft(type, bakery, {});
        InsertArticleLine(sale, {.key = {drill}}, ask);
        return Issue(sale);
    };
    const int in = issue(InternalIn, "A1");
    const int sold = issue(Invoice, "A1,B2");
    const int returned = issue(CreditNote, "A1");
    // The passages below name documents by these codes, so the test stops here if they differ.
    ASSERT_EQ(std::vector({in, sold, returned}), std::vector({1, 2, 3}));
    EXPECT_EQ(Stored(sold).lines.rows.at(0).serials, QStringList({"A1", "B2"}));
    // A1 came in with 1 and left with 2. B2 was sold without a recorded entry, hence 0. The return
    // starts a new passage for A1 and does not reopen the old one.
    EXPECT_EQ(Passages(), QStringList({"A1 N 1 2", "B2 N 0 2", "A1 S 3 0"}));
    EXPECT_EQ(Stock(drill), 100);
    Undo(returned);
    // The last document is undone first. Undoing the sale frees A1 again and removes B2, which was
    // known only through that sale.
    Undo(sold);
    EXPECT_EQ(Passages(), QStringList{"A1 S 1 0"});
}

TEST_F(SalePosting, AnEditNeverTouchesWhatWasSigned)
{
    const TClientDoc issued = Stored(Issue(Invoice, bakery, {{hammer, 2}}));
    SetDay({2026, 3, 9});
    // Both copies are read before either is saved. The second is therefore outdated once the first
    // is stored, and it is refused below.
    TSale sale = Edit(issued.code), elsewhere = sale;
    EXPECT_FALSE(sale.LinesEditable());
    sale.doc.notes = "Entregar à tarde";
    sale.doc.delivery.town = "Lousã";
    // Client and line are changed in memory in spite of the lock. Issuing must store the notes and
    // the place of delivery and leave out these two.
    sale.doc.client = garage;
    DeleteSaleLine(sale, 0);
    Issue(sale);

    TClientDoc expected = issued;
    expected.notes = "Entregar à tarde";
    expected.delivery.town = "Lousã";
    expected.edited = {1, QDateTime({2026, 3, 9}, {10, 0})};
    EXPECT_TRUE(Stored(issued.code) == expected);
    EXPECT_EQ(CheckDocSeal(issued.code), SealState::Intact);
    EXPECT_EQ(Stock(hammer), 98);
    EXPECT_EQ(CreditInUse(bakery), 24.6);
    EXPECT_THAT(Outcome(IssueSale(elsewhere, ask)), HasSubstr("alterado noutro posto"));

    ExecSQL("UPDATE DOC_DUMP_CLI SET QUANTIDADE = 1");
    TSale forged = Edit(issued.code);
    EXPECT_TRUE(forged.frozen && forged.mode == TSaleMode::Consult);
    // Puts the mode back by force, to show that the issue compares the document with its seal and
    // does not rely on how it was opened.
    forged.mode = TSaleMode::Edit;
    EXPECT_THAT(Outcome(IssueSale(forged, ask)), HasSubstr("diferente do original"));
    EXPECT_EQ(CheckDocSeal(issued.code), SealState::Broken);
}

TEST_F(SalePosting, AnEditedSupplierOrderKeepsItsNumberAndLineCodes)
{
    // Makes supplier orders move stock as well, so that the edit has stock to take back and move
    // again.
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET STOCK = 'S'");
    const TClientDoc issued = Stored(Issue(SupplierOrder, supplier, {{bread, 1, 1}, {hammer, 60, 6}}));
    TSale sale = Edit(issued.code);
    DeleteSaleLine(sale, 0);
    InsertArticleLine(sale, {.key = {hammer}, .quantity = 30}, ask);
    const TClientDoc edited = Stored(Issue(sale));
    EXPECT_EQ(edited.issue, issued.issue);
    ASSERT_EQ(edited.lines.rows.size(), 2);
    EXPECT_EQ(edited.lines.rows[0].code, issued.lines.rows[1].code);
    // 60 at 6 plus 23% VAT; the 30 added hammers bring nothing to the total. They do count in
    // stock: 100 - 60 - 30 = 10, while the deleted bread is back at 100.
    EXPECT_EQ(edited.totals.total.first, 442.8);
    EXPECT_EQ(Stock(bread), 100);
    EXPECT_EQ(Stock(hammer), 10);
}

TEST_F(SalePosting, ATemplateMovesNothingAndIsInvoicedOncePerPeriod)
{
    TSale draft = Draft(Invoice, garage, {{hammer, 500}}, {.isTemplate = true});
    SetIssueDate(draft, {2026, 2, 15});
    SetDay({2026, 3, 3});
    TSale edit = Edit(Issue(draft), true);
    // In a template this number is the period in months: the invoice below moves the date from 15
    // February to 15 May.
    edit.doc.issue.number = 3;
    InsertArticleLine(edit, {.key = {repair}}, ask);
    const int code = Issue(edit);
    const auto stored = [code] { return LoadClientDoc(code, TDocTables::Subscriptions).value(); };
    EXPECT_EQ(stored().lines.rows.size(), 2);
    // The line records that its article moves stock, for the invoices to come, although the
    // template itself takes none of the 500 hammers.
    EXPECT_TRUE(stored().lines.rows[0].movesStock);
    EXPECT_EQ(stored().series, 1);
    EXPECT_EQ(Count("DOC_CAB_CLI"), 0);
    EXPECT_EQ(Stock(hammer) + CreditInUse(garage), 100);

    TSale invoice = Draft(Invoice, garage, {{repair}});
    invoice.subscription = code;
    invoice.subscriptionDate = {2026, 2, 15};
    Issue(invoice);
    EXPECT_EQ(stored().issueDate, QDate(2026, 5, 15));
    // The template's date has moved on, so the date this sale was made for no longer matches and
    // the same period cannot be invoiced again.
    EXPECT_THAT(Outcome(IssueSale(invoice, ask)), HasSubstr("já foi processada"));
}

TEST_F(SalePosting, AProposedStartOfTransportNeverPrecedesTheIssue)
{
    const QDate day(2026, 3, 2);
    // Sales are drafted at 10:00. An empty typed time leaves the proposed start, which is 11:00
    // for a guide; at 11:30 that has passed and becomes 12:30.
    const struct
    {
        const char *name;
        TClientType type;
        QTime typed, issued, start;
    } cases[] = {
        {"an invoice leaves when it is issued", Invoice, {}, {10, 5}, {10, 5}},
        {"a guide keeps the hour that was shown", TransportGuide, {}, {10, 5}, {11, 0}},
        {"unless that has gone by", TransportGuide, {}, {11, 30}, {12, 30}},
        {"the user's own time stands", Invoice, {9, 0}, {10, 5}, {9, 0}},
    };
    for (const auto &c : cases) {
        SetDay(day);
        TSale sale = Draft(c.type, bakery, {{hammer}});
        if (c.typed.isValid())
            sale.doc.transportStart.setTime(c.typed);
        SetDay(day, c.issued);
        EXPECT_EQ(Stored(Issue(sale)).transportStart, QDateTime(day, c.start)) << c.name;
    }
}

TEST_F(SalePosting, PreparesNothingAnewForAnotherNumberOfLines)
{
    const auto prepared = [] {
        // Returns the highest id among the prepared statements. Its own text contains MON$ and is
        // left out, as it would otherwise count itself.
        return ReadValue("SELECT MAX(MON$STATEMENT_ID) FROM MON$STATEMENTS WHERE MON$SQL_TEXT NOT CONTAINING 'MON$'")
            .toLongLong();
    };
    // The first two issues prepare the statements that posting needs. The third has three lines
    // and may add none, which would fail if the text of a statement depended on the number of
    // lines.
    for (int i = 0; i < 2; ++i)
        Issue(SimplifiedInvoice, bakery, {{hammer, 1}});
    const qint64 before = prepared();
    Issue(SimplifiedInvoice, bakery, {{hammer, 1}, {bread, 2}, {wine, 1}});
    EXPECT_EQ(prepared(), before);
}
