/*
 * Fills a database of the present version, takes it back to an earlier one, converts it and
 * compares what arrives with what was there. A test issues its documents first, then lowers the
 * version with BecomeVersion or plain SQL, undoing by hand the columns and values that the
 * conversion has to work out, and calls Convert. Failures in the report stand for data that did
 * not arrive, notices for what the user has to know. Questions of the program are answered from
 * the scripted ask, so each expectation has to be set before the call that asks. The last test
 * needs no database and checks how exemption codes are read from free text.
 */
#include "backup/upgrade/steps/vatsteps.h"
#include "purchases/gathering.h"
#include "purchases/openlines.h"
#include "purchases/purchaseimport.h"
#include "purchases/purchaselines.h"
#include "purchases/purchaseposting.h"
#include "tests/backup/upgrade/olderdata.h"

#include <gmock/gmock.h>

using namespace ClientType;
using testing::HasSubstr;

class Conversion : public OlderDataTest
{
protected:
    // Zero stands for no problem, so that a test can compare the outcome as a plain number.
    int Problem()
    {
        const auto problem = CheckRestoredData(TDatabase::Main());
        return problem ? problem->code : 0;
    }
};

// Almost all rows are in one table, so a total that moved only from table to table would stand
// still. The total has to gain at least half of what the table's own percentage gains: if that
// goes from 10 to 90, the total must rise by 40 or more.
TEST_F(Conversion, ItsProgressDoesNotStandStillInALargeTable)
{
    Run(R"(
        SET TERM ^ ;
        EXECUTE BLOCK AS DECLARE I INT = 0; BEGIN
            WHILE (I < 100000) DO BEGIN
                INSERT INTO LOG_ADM (ID_EMPRESA, DESCRICAO) VALUES (1, 'Entrada');
                I = I + 1;
            END
        END^
        SET TERM ; ^)");
    // The conversion reads through a connection of its own to the same database, and the callback
    // gathers the figures while it runs.
    TDatabase older;
    older.Connect(database.Login());
    // How often there are news depends on the computer.
    QList<int> totals, ofTable;
    ConvertDataAfterUpgrade(older, converted, [&](const QString &, int total, int current) {
        // The ends are left out, because 0 and 100 come with any table, however small, and say
        // nothing of the progress within the large one.
        if (current > 0 && current < 100) {
            totals << total;
            ofTable << current;
        }
    });
    // This has to stop the test, since first() and last() below must not be called on empty lists,
    // and a single sample would compare a value with itself.
    ASSERT_GT(totals.size(), 1);
    EXPECT_GE(totals.last() - totals.first(), (ofTable.last() - ofTable.first()) / 2);
}

TEST_F(Conversion, PresentDataArriveAsTheyAre)
{
    Settle({{Issue(Invoice, garage, {{hammer, 3, 1.005}, {bread}}), 2}});
    Issue(Order, bakery, {{wine}});
    QByteArray everyByte;
    // The conversion to char wraps round after 256 values, so the picture holds each byte about
    // 273 times, zero included. At 70,000 bytes it is also longer than 65,535, the most that one
    // segment of a Firebird blob can hold.
    for (int i = 0; i < 70'000; ++i)
        everyByte += char(i);
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"FOTOGRAFIA", everyByte}, {"OBSERVACOES", "5 € – ação\r\n"}});
    // What a type does from now on says nothing of what its documents did.
    Run("UPDATE TIPOS_DOCUMENTO SET STOCK = 'N' WHERE ID_EMPRESA = 1;");
    // One text per table, with the rows in a fixed order so that two readings can be compared.
    // Sorting by 1, 2 requires that each table read here has at least two columns.
    const auto contents = [] {
        std::map<QString, std::string> all;
        for (const QString &table : TableNames(TDatabase::Main())) {
            if (!table.startsWith("CONFIG_IMPR") && table != "LOG_ADM")
                all[table] = Rows("* FROM " + table + " ORDER BY 1, 2");
        }
        // A step of 0 reads the generator without moving it, so taking the contents twice does not
        // make them differ.
        all["generator"] = Rows("GEN_ID(GEN_DOC_CAB_CLI, 0) FROM RDB$DATABASE");
        return all;
    };
    // Once the generator has moved on by itself, a conversion that set it from the highest
    // document code would no longer arrive at the same value.
    TDatabase::Main().NextValue("GEN_DOC_CAB_CLI", 5);
    const auto before = contents();
    const QSet<QString> structure = StructureOf(TDatabase::Main());
    const QMap<QString, QByteArray> code = CodeOf(TDatabase::Main());

    const TConversionReport report = Convert();
    EXPECT_EQ(Text(report.failures + report.notices), "");
    // Comparing inside EXPECT_TRUE keeps the rows, with the large picture among them, out of the
    // message, which names the table instead. A table that was not there before makes at() throw.
    for (const auto &[table, rows] : contents())
        EXPECT_TRUE(rows == before.at(table)) << table.toStdString();
    EXPECT_EQ(StructureOf(TDatabase::Main()), structure);
    EXPECT_EQ(CodeOf(TDatabase::Main()), code);
    EXPECT_EQ(Rows("MON$FORCED_WRITES FROM MON$DATABASE"), "1");

    TDatabase older;
    older.Connect(database.Login());
    // Reading the version alone would not be enough: after the conversion nothing is left to do,
    // yet one missing trigger makes the same database need it again.
    EXPECT_FALSE(NeedsConversion(older));
    older.Execute("DROP TRIGGER CLIENTES_AD");
    EXPECT_TRUE(NeedsConversion(older)) << "of the same version, but from before that trigger";
}

// The problems build on one another in a single database. Sound data give 0, a malformed exemption
// code 112, and customers who share a number 106.
TEST_F(Conversion, RefusesWhatIsInconsistentOrCannotBeChecked)
{
    BecomeVersion(190);
    Run("UPDATE IVAS SET IVA_CODE = 'NOR' WHERE IVA_ID <= 3;");
    EXPECT_EQ(Problem(), 0);
    // M7 lacks a digit, m07 has a small letter, X07 begins with another letter, and MA1 has a
    // letter in the place of a digit. A check that only looked for an M or for the length would
    // let some of them pass.
    for (const char *code : {"M7", "m07", "X07", "MA1", ""}) {
        UpdateRow("IVAS", {{"IVA_ID", Exempt}}, {{"IVA_TXT_IVAISE_COD", code}});
        EXPECT_EQ(Problem(), 112) << code;
    }
    // The last exemption code from the loop is still in place, so 106 also has to be found ahead
    // of 112.
    Run("UPDATE CLIENTES SET NUMERO = 1;");
    EXPECT_EQ(Problem(), 106);

    // A column that the stated version must have is missing, so the check cannot be made. That has
    // to come out as an exception and not as 0, which would pass for sound data.
    DropColumns("DOC_CAB_CLI", {"DCC_SRS_ID"});
    EXPECT_THROW(Problem(), EDatabaseError) << "that version had series";
    // With the lower version the same missing column is no longer asked for, and the check gets as
    // far as the shared customer numbers again.
    Run("UPDATE ZOR SET VERSAOBD = 130;");
    EXPECT_EQ(Problem(), 106);
}

TEST_F(Conversion, TellsWhatDidNotArrive)
{
    BecomeVersion(205);
    // The older columns are made wide enough to take values that the present ones cannot hold.
    // Without its primary key MODOEXP accepts code 1 twice, and two units end up with the same
    // name.
    Run("ALTER TABLE CLIENTES ALTER TELEFONE TYPE VARCHAR(40);"
        "ALTER TABLE CLIENTES ALTER DESCONTO TYPE VARCHAR(24);"
        "ALTER TABLE CLIENTES ALTER CODIGO_BANCO TYPE VARCHAR(20);"
        "UPDATE CLIENTES SET TELEFONE = '239 000 000 ou 239 111 111', DESCONTO = '5 %', CODIGO_BANCO = 'Montepio';"
        "UPDATE UNIDADES SET UNIDADE = 'un' WHERE ID_UNIDADE = 2;"
        "ALTER TABLE MODOEXP DROP CONSTRAINT MODOEXP_PK;"
        "UPDATE MODOEXP SET CODIGO_MODO_EXP = 1 WHERE CODIGO_MODO_EXP = 2;");
    const TConversionReport report = Convert();
    // Both customers have each bad value, hence the counts of 2. Of the three rows in MODOEXP two
    // have code 1, and only one of these can arrive, so 1 of 3 is missing. The units lose no row:
    // there it is the unique index that fails.
    EXPECT_EQ(Text(report.failures),
              "Tabela CLIENTES: textos cortados em TELEFONE: 2.\n"
              "Tabela CLIENTES: valores inválidos, deixados de fora, em CODIGO_BANCO: 2.\n"
              "Tabela CLIENTES: valores inválidos, deixados de fora, em DESCONTO: 2.\n"
              "Tabela MODOEXP: faltam 1 de 3 registos. Já existe um registo com o mesmo valor. (CODIGO_MODO_EXP = 1)\n"
              "Índice UNIDADES_UQ1: Já existe um registo com o mesmo valor. (ID_EMPRESA = 1, UNIDADE = 'un')");
    // A value that cannot be read leaves its column at 0 in DESCONTO but at NULL in CODIGO_BANCO,
    // while the customer's row itself arrives.
    EXPECT_EQ(Rows("COUNT(*) FROM CLIENTES WHERE DESCONTO = 0 AND CODIGO_BANCO IS NULL"), "2");
    EXPECT_THAT(Rows("DESCRICAO FROM LOG_ADM WHERE CODIGO_CATEGORIA = 105"), HasSubstr("MODOEXP"));
    // The question has to quote the failures, and a No to it must make AcceptConversion return
    // false.
    ask.Expect("faltam 1 de 3", TScriptedAsk::No);
    EXPECT_FALSE(AcceptConversion(report, ask));

    // The index that failed stays in the database switched off. While two units are still called
    // 'un', refreshing the statistics must neither throw nor count it as active.
    const QString off = "COUNT(*) FROM RDB$INDICES WHERE RDB$INDEX_INACTIVE = 1";
    RefreshIndexStatistics();
    EXPECT_EQ(Rows(off), "1");
    // Without this row the refresh no longer knows that it has been done, which stands in for the
    // next day. Only then does it try the index again, now that the names differ.
    Run("UPDATE UNIDADES SET UNIDADE = 'outra' WHERE ID_UNIDADE = 2;"
        "DELETE FROM APP_PROPS WHERE PROPNAME = 'INDICES_MEDIDOS';");
    RefreshIndexStatistics();
    EXPECT_EQ(Rows(off), "0") << "on the day after the user has mended it";
}

// Four invoices that differ only in their seals go through one conversion. Renewing a seal without
// checking the earlier one first would make the forged invoice look intact.
TEST_F(Conversion, RenewsOnlySealsThatWereSound)
{
    const int unsealed = Issue(Invoice, bakery, {{hammer}});
    const int sound = Issue(Invoice, bakery, {{hammer}});
    const int forged = Issue(Invoice, bakery, {{hammer}});
    const int ofOlderRule = Issue(Invoice, bakery, {{hammer}});
    for (const int doc : {unsealed, sound, forged, ofOlderRule})
        TakeBack(doc, "UPDATE DOC_CAB_CLI SET DCC_MORADA_FAT = NULL, DCC_APP_VER = 88 WHERE CODIGO_DOCUMENTO = #;");
    // One invoice loses its seal, one has its total changed beneath a seal that stays, and one
    // gets a seal text that was not worked out from it. The remaining one is left alone and is the
    // only one to come out as Intact.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", unsealed}}, {{"DCC_CHK", {}}});
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", forged}}, {{"VALOR_TOTAL1", 1}});
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", ofOlderRule}}, {{"DCC_CHK", "c2VsbyBkZSBvdXRyYSByZWdyYQ=="}});
    Run("INSERT INTO APP_PROPS (CODIGO_UTILIZADOR, PROPNAME, PROP1) VALUES (0, 'LOG_TYPE', 'Y2lmcmFkbw==');");
    BecomeVersion(173);

    const TConversionReport report = Convert();
    EXPECT_EQ(Text(report.failures), "");
    EXPECT_EQ(CheckDocSeal(unsealed), SealState::Absent);
    // A document without a seal is told apart from one whose seal is broken, and does not fail the
    // verification.
    EXPECT_TRUE(VerifyDocSeal(unsealed, false));
    EXPECT_EQ(CheckDocSeal(sound), SealState::Intact);
    EXPECT_EQ(CheckDocSeal(forged), SealState::Broken);
    EXPECT_EQ(CheckDocSeal(ofOlderRule), SealState::KeyLost);
    // The forged invoice was the third to be issued. The full stop right after its number shows
    // that the list ends there, without the fourth, whose seal could not be checked.
    EXPECT_THAT(Text(report.notices), HasSubstr("impressos: Fatura 2601/000003."));
    // Sealing has to go on working for new invoices after the conversion, not just for those that
    // were converted.
    EXPECT_EQ(CheckDocSeal(Issue(Invoice, bakery, {{hammer}})), SealState::Intact);
}

TEST_F(Conversion, ReturnsNameTheirLinesAndLeaveTheRestOpen)
{
    const auto post = [this](TPurchase &purchase) {
        // The question comes with the first document of a type. That is why the second consignment
        // guide below is posted without this helper, and the return note with it.
        ask.Expect("primeiro documento", "1");
        EXPECT_EQ(Outcome(PostPurchase(purchase, ask)), "ok");
        return purchase.doc.code;
    };
    TPurchase consigned = NewPurchase(SupplierType::ConsignmentGuide);
    Carrega_Fornecedor(consigned, supplier);
    // Three lines have the same article, and two of them the same price as well, so neither is
    // enough to tell which line a return belongs to.
    for (const auto &[article, quantity, price] :
         {std::tuple{hammer, 4, 2}, {hammer, 6, 2}, {hammer, 7, 3}, {wine, 3, 2}}) {
        TDocLine line = Carrega_Artigo(consigned, {article, 0}).value();
        line.quantity = quantity;
        line.price.first = price;
        ASSERT_EQ(Outcome(PutPurchaseLine(consigned, int(consigned.doc.lines.rows.size()), line, ask)), "ok");
    }
    CalcTotais(consigned);
    // The copy is made before posting, which gives the purchase its code. Posted afterwards, it
    // becomes a second guide with the same lines but without returns.
    TPurchase other = consigned;
    const int guide = post(consigned);
    EXPECT_EQ(Outcome(PostPurchase(other, ask)), "ok");
    TPurchase back = NewPurchase(SupplierType::ReturnNote);
    Carrega_Fornecedor(back, supplier);
    ImportConsignment(back, guide);
    // The imported goods begin at row 1, so these rows are the three hammer lines. Of 4, 6 and 7
    // go back 3, 5 and 1, which leaves 1, 1 and 6, with the 3 bottles untouched.
    for (const auto &[row, quantity] : {std::pair{1, 3}, {2, 5}, {3, 1}}) {
        TDocLine line = back.doc.lines.rows.at(size_t(row));
        line.quantity = quantity;
        ASSERT_EQ(Outcome(PutPurchaseLine(back, row, line, ask)), "ok");
    }
    CalcTotais(back);
    post(back);
    const auto left = [guide] {
        QStringList quantities;
        for (const TOpenLine &line : OpenLines(guide))
            quantities << QString::number(double(line.Left()));
        return quantities.join(' ').toStdString();
    };
    EXPECT_EQ(left(), "1 1 6 3");

    BecomeVersion(206);
    // All supplier documents are closed and the column that ties a return to its line is dropped.
    // The conversion has to find these ties again, or left() would give other quantities, and
    // reopen only the guide that has returns.
    Run("UPDATE DOC_CAB_FORN SET CODIGO_ESTADO = 5;");
    DropColumns("DOC_DUMP_FORN", {"DOC_REF_DUMP"});
    EXPECT_EQ(Text(Convert().failures), "");
    EXPECT_EQ(left(), "1 1 6 3");
    EXPECT_EQ(LoadSupplierDocHeader(guide)->state, DocState::Open);
    EXPECT_EQ(LoadSupplierDocHeader(other.doc.code)->state, DocState::Closed) << "by its user";
}

// All four hammers went back and were credited, so no goods are left to wait for. The guide must
// open all the same, because the credit took off an amount that no invoice has charged yet, and
// the notice has to name it.
TEST_F(Conversion, AGuideWhoseReturnedGoodsWereCreditedWaitsForItsInvoice)
{
    // Unlike in the test before, the purchase is taken by value. The caller's object stays as it
    // was, and the code is known only from the result.
    const auto post = [this](TPurchase purchase) {
        CalcTotais(purchase);
        ask.Expect("primeiro documento", "1");
        EXPECT_EQ(Outcome(PostPurchase(purchase, ask)), "ok");
        return purchase.doc.code;
    };
    const auto blank = [this](TSupplierType type) {
        TPurchase purchase = NewPurchase(type);
        Carrega_Fornecedor(purchase, supplier);
        return purchase;
    };
    TPurchase consigned = blank(SupplierType::ConsignmentGuide);
    TDocLine line = Carrega_Artigo(consigned, {hammer, 0}).value();
    line.quantity = 4;
    line.price.first = 2;
    ASSERT_EQ(Outcome(PutPurchaseLine(consigned, 0, line, ask)), "ok");
    const int guide = post(consigned);
    TPurchase back = blank(SupplierType::ReturnNote);
    ImportConsignment(back, guide);
    line = back.doc.lines.rows.at(1);
    line.quantity = 4;
    ASSERT_EQ(Outcome(PutPurchaseLine(back, 1, line, ask)), "ok");
    const int note = post(back);
    TPurchase credit = blank(SupplierType::CreditNote);
    GatherDoc(credit, note);
    post(credit);

    Run("UPDATE DOC_CAB_FORN SET CODIGO_ESTADO = 5 WHERE CODIGO_DOCUMENTO = " + QString::number(guide) + ";");
    BecomeVersion(209);
    const TConversionReport report = Convert();
    EXPECT_EQ(Text(report.failures), "");
    EXPECT_THAT(Text(report.notices), HasSubstr("para que a fatura a cobre: Guia de Consignação nº 2026/000001."));
    EXPECT_EQ(LoadSupplierDocHeader(guide)->state, DocState::Open);
}

// The counterpart of the two tests before: nothing was returned on these guides, so state 5 gives
// no reason to open them, whichever of the two types they are.
TEST_F(Conversion, GuidesThatTheBusinessHasClosedStayClosed)
{
    for (const TSupplierType type : {SupplierType::ConsignmentGuide, SupplierType::DeliveryGuide}) {
        TPurchase guide = NewPurchase(type);
        Carrega_Fornecedor(guide, supplier);
        TDocLine line = Carrega_Artigo(guide, {hammer, 0}).value();
        line.quantity = 3;
        line.price.first = 7;
        ASSERT_EQ(Outcome(PutPurchaseLine(guide, 0, line, ask)), "ok");
        CalcTotais(guide);
        ask.Expect("primeiro documento", "1");
        ASSERT_EQ(Outcome(PostPurchase(guide, ask)), "ok");
    }
    Run("UPDATE DOC_CAB_FORN SET CODIGO_ESTADO = 5;");
    BecomeVersion(205);
    EXPECT_EQ(Text(Convert().failures), "");
    EXPECT_EQ(Rows("CODIGO_ESTADO FROM DOC_CAB_FORN"), "5; 5");
}

TEST_F(Conversion, TheRestOfAnOrderThatWasOpenedAgainIsOnItsWay)
{
    const auto receive = [this](int order, long double quantity) {
        TPurchase purchase = NewPurchase(SupplierType::DeliveryGuide);
        Carrega_Fornecedor(purchase, supplier);
        ImportOrder(purchase, order);
        TDocLine line = purchase.doc.lines.rows.at(1);
        line.quantity = quantity;
        EXPECT_EQ(Outcome(PutPurchaseLine(purchase, 1, line, ask)), "ok");
        CalcTotais(purchase);
        // Receiving fewer than the eight ordered brings up a question about the rest, receiving
        // all of them does not.
        if (quantity < 8)
            ask.Expect("falte receber");
        // This has to be looked up before posting, since afterwards the table is no longer empty
        // and the question would be missed.
        if (!RowExists("SELECT 1 FROM DOC_CAB_FORN"))
            ask.Expect("primeiro documento", "1");
        EXPECT_EQ(Outcome(PostPurchase(purchase, ask)), "ok");
    };
    // Of eight hammers each: what has come, how an older version left the order, and what becomes of it.
    const struct
    {
        // The texts hold the state and DCC_IMPORTED, and after the conversion also QUANT_IMPORT.
        // With 3 of 8 received, an order left as 1 S becomes 1 P 3, still open for the other five.
        // Closed and cancelled orders keep what they had, with 0 as the quantity.
        const char *story;
        long double received;
        const char *left, *converted;
    } orders[] = {
        {"received in part and opened again", 3, "1 S", "1 P 3"},
        {"received whole and opened again", 8, "1 S", "1 S 8"},
        {"received in part", 5, "5 S", "5 S 0"},
        {"cancelled", 0, "6 S", "6 S 0"},
        {"closed by hand", 0, "5 N", "5 N 0"},
        {"still to come", 0, "1 N", "1 N 0"},
    };
    std::vector<int> codes;
    for (const auto &order : orders) {
        codes.push_back(Issue(SupplierOrder, supplier, {{hammer, 8, 4}}));
        if (order.received > 0)
            receive(codes.back(), order.received);
        const QStringList left = QString(order.left).split(' ');
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", codes.back()}},
                  {{"CODIGO_ESTADO", left[0].toInt()}, {"DCC_IMPORTED", left[1]}});
    }
    // With the quantities set to zero, what was received can only be worked out from the delivery
    // guides that imported the order.
    Run("ALTER TABLE DOC_DUMP_CLI DROP QUANT_MO_EXTRA; UPDATE DOC_DUMP_CLI SET QUANT_IMPORT = 0;"
        " UPDATE ZOR SET VERSAOBD = 214;");
    const TConversionReport report = Convert();
    EXPECT_EQ(Text(report.failures), "");
    // Only the first order was opened again with goods still to come, and the list ends after its
    // number. The one received whole is not named.
    EXPECT_THAT(Text(report.notices), HasSubstr("fecham-se em \"Estado\": 2026/000001."));
    for (size_t i = 0; i < codes.size(); ++i) {
        EXPECT_EQ(OfDoc(codes[i], "CODIGO_ESTADO, DCC_IMPORTED") + ' ' + OfLines(codes[i], "QUANT_IMPORT"),
                  orders[i].converted)
            << orders[i].story;
    }
}

TEST_F(Conversion, ComposedGoodsCountInTheStockFileAgain)
{
    Run("INSERT INTO DOC_CAB_CLI (CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, NUMERO, DATA_EMISSAO, CODIGO_ESTADO)"
        " VALUES (900, 1, "
        + QString::number(ClientType::ComposedArticle) + ", 1, '2026-01-05', 5);"
        + "INSERT INTO DOC_DUMP_CLI (CODIGO_DOCUMENTO, ID_ARTIGO, QUANTIDADE, MOVIMENTA_STOCK)"
        + " SELECT 900, ID_ARTIGO, 2, 'N' FROM ARTIGOS WHERE REFERENCIA IN ('MARTELO', 'REPARACAO') ORDER BY REFERENCIA;");
    // Both lines were written with N. After the conversion the one for MARTELO has to count in the
    // stock, while the one for REPARACAO stays out of it. The lines are inserted by reference,
    // which gives the order of the result.
    BecomeVersion(208);
    EXPECT_EQ(Text(Convert().failures), "");
    EXPECT_EQ(Rows("MOVIMENTA_STOCK FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = 900 ORDER BY CODIGO_DUMP"), "S; N");
}

TEST_F(Conversion, CostsKnowTheOrderInWhichPurchasesChangedThem)
{
    // The purchase is a copy, so the same blank can be saved several times, each time as a new
    // document, while an opened one is saved as a correction.
    const auto save = [this](TPurchase purchase, const std::vector<TItem> &items) {
        for (const TItem &item : items) {
            TDocLine line = Carrega_Artigo(purchase, {item.article, 0}).value();
            line.quantity = item.quantity;
            line.price.first = item.price.value();
            EXPECT_EQ(Outcome(PutPurchaseLine(purchase, int(purchase.doc.lines.rows.size()), line, ask)), "ok");
        }
        CalcTotais(purchase);
        if (!RowExists("SELECT 1 FROM DOC_CAB_FORN"))
            ask.Expect("primeiro documento", "1");
        EXPECT_EQ(Outcome(PostPurchase(purchase, ask)), "ok");
        return purchase.doc.code;
    };
    TPurchase blank = NewPurchase(SupplierType::Invoice);
    Carrega_Fornecedor(blank, supplier);
    const int port = AddArticle("PORTO", "Porto", 10, Normal, {{"STOCK_EXISTENTE", 0}, {"ULTIMO_PRECO_CUSTO1", 0}});
    // 6, then 8 with the late one, then 6.50. The last correction rewrites lines that had been there.
    const int first = save(blank, {{hammer, 1, 3}});
    const int second = save(blank, {{port, 10, 6}});
    save(OpenPurchase(first).value(), {{port, 5, 12}});
    save(blank, {{port, 5, 2}});
    save(OpenPurchase(second).value(), {{bread, 1, 1}});
    const auto cost = [port] { return LoadArticle(port)->cost1; };
    EXPECT_NEAR(cost(), 6.5, 1e-9);

    // Firebird does not drop a column that an index still uses, so the index goes first.
    Run("DROP INDEX CUSTOS_ANTERIORES_IDX1; ALTER TABLE CUSTOS_ANTERIORES DROP ORDEM; UPDATE ZOR SET VERSAOBD = 207;");
    EXPECT_EQ(Text(Convert().failures), "");
    // Without the 5 at 12 there remain 10 at 6 and 5 at 2, thus 70 / 15. Once the second invoice
    // is cancelled too, only the price of 2 is left.
    EXPECT_EQ(Outcome(CancelPurchase(first)), "ok");
    EXPECT_NEAR(cost(), 70 / 15.0, 1e-9);
    EXPECT_EQ(Outcome(CancelPurchase(second)), "ok");
    EXPECT_NEAR(cost(), 2, 1e-9);
}

TEST_F(Conversion, Version186HadStatesOfItsOwn)
{
    const int order = Issue(Order, bakery, {{hammer}});
    const int cancelled = Issue(Order, bakery, {{hammer}});
    const int invoice = Issue(Invoice, garage, {{hammer}});
    TakeBack(cancelled, "UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = 6 WHERE CODIGO_DOCUMENTO = #;");
    TakeBack(invoice, "UPDATE DOC_DUMP_CLI SET DOC_ASS = -1 WHERE CODIGO_DOCUMENTO = #;");
    for (const int number : {1, 2}) {
        InsertRow("OBRAS", {{"ID_EMPRESA", 1},
                            {"NUMERO", number},
                            {"CODIGO_CLIENTE", garage},
                            {"SITUACAO", "Anulada"},
                            {"SITUACAO_ANTERIOR", "Anulada"}});
    }
    // The mark is set on all three documents, but only the order is closed by it: the cancelled
    // one stays at 6 and the invoice at 1, which read together give 561.
    Run("UPDATE DOC_CAB_CLI SET DCC_IMPORTED = 'S';");
    BecomeVersion(186);
    EXPECT_EQ(Text(Convert().failures), "");
    EXPECT_EQ(OfDoc(order, "CODIGO_ESTADO") + OfDoc(cancelled, "CODIGO_ESTADO") + OfDoc(invoice, "CODIGO_ESTADO"),
              "561");
    // The two works were entered alike but for their number, and still have to end in different
    // states. Joined to a NULL the text would be NULL, so neither column may be left without a
    // value.
    EXPECT_EQ(Rows("SITUACAO || SITUACAO_ANTERIOR FROM OBRAS ORDER BY NUMERO"), "Importado; Fechada");
}

TEST(ExemptionCodes, TheEarlierReferenceWins)
{
    // The number of the article is not enough: 14 gives M16 with the RITI and M05 with the CIVA.
    // Small letters and blanks around the slash must not matter, and a text without a known
    // reference falls to M99.
    const std::pair<const char *, const char *> cases[] = {
        {"Artigo 9.º do CIVA", "M07"}, {"riti, art. 14", "M16"}, {"Art. 14 CIVA", "M05"}, {"Lei 15 / 2009", "M03"},
        {"DL 21/2007", "M08"},         {"Art. 53", "M10"},       {"Isento", "M99"},       {"", "M99"}};
    for (const auto &[text, code] : cases)
        EXPECT_EQ(Upgrade::ExemptionCodeFromReference(text), code) << text;
}
