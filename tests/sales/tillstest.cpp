/*
 * Runs the test program again as separate processes, each playing a till on one Firebird server,
 * and checks that documents, stock and parked bills still add up after races and kills. The
 * disabled Till tests are the work of those processes, and the Tills fixture starts them by name
 * with their orders in an environment variable. A till repeats its round until a closing file
 * appears or its work runs out, and its exit code tells the parent whether an expectation failed
 * in it. The parent then reads the results from the same database.
 */
#include "certification/seal.h"
#include "frame/company/numbering.h"
#include "sales/import/saleimport.h"
#include "sales/pendingbills.h"
#include "tests/sales/business.h"
#include "tests/support/eventually.h"
#include "tests/support/firebirdserver.h"

#include <QProcess>
#include <QRandomGenerator>

// Several tills, each a process of its own, on a real server.

using namespace ClientType;

// Start joins four values with line ends under this name and OpenTill splits them again, so none
// of them may contain a line end. The Till tests cannot run without it.
static const char TillOrders[] = "TILL_ORDERS";

// Answers the server, its password, the file whose appearance ends the day, and a client.
static QStringList OpenTill()
{
    const QStringList orders = qEnvironmentVariable(TillOrders).split('\n');
    TDatabase::Main().Connect({.database = orders[0], .password = orders[1]});
    // The time stands still at the instant that OpensslAccepts writes into its text. A new process
    // has nothing of the parent's state, so clock, user and company are set again here.
    SetServerClock([] { return QDateTime({2026, 3, 2}, {12, 0}); });
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    return orders;
}

// Sells the same three articles to the same client, in an order of its own.
TEST(Till, DISABLED_Sells)
{
    const QStringList orders = OpenTill();
    TScriptedAsk ask;
    QRandomGenerator &dice = *QRandomGenerator::global();
    QStringList references{"MARTELO", "PAO", "VINHO"};
    // HasFailure ends the loop at the first failed expectation, so a till that went wrong reports
    // it at once instead of selling until the closing file.
    while (!QFile::exists(orders[2]) && !testing::Test::HasFailure()) {
        // About one document in four is a credit note, so two series of numbers grow side by side
        // and stock moves both ways.
        TSale sale = NewSale({dice.bounded(4) == 0 ? CreditNote : Invoice}, ask);
        Carrega_Cliente(sale, orders[3].toInt(), ask);
        std::ranges::shuffle(references, dice);
        // bounded(1, 4) leaves out its upper end, so 1, 2 or 3 units are sold.
        for (const QString &reference : references)
            InsertArticleLine(
                sale, {.key = FindSaleArticles(sale, reference).matches.at(0), .quantity = dice.bounded(1, 4)}, ask);
        EXPECT_EQ(Outcome(IssueSale(sale, ask)), "ok");
    }
}

// Invoices the only order, a unit of each article at a time.
TEST(Till, DISABLED_Imports)
{
    const QStringList orders = OpenTill();
    // Start does not pass the order's code, so it is looked up by its type. This holds while the
    // test issues a single document of that type.
    const int order = ReadValue("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE CODIGO_TIPO = 14").toInt();
    TScriptedAsk ask;
    while (!QFile::exists(orders[2]) && !testing::Test::HasFailure()) {
        TSale sale = NewSale({Invoice}, ask);
        ask.Expect("extra", TScriptedAsk::No);
        EXPECT_EQ(Outcome(ImportDocs(sale, Order, {order}, ask)), "ok");
        // A single line means that nothing of the order is left to invoice. The till then ends by
        // itself, without the closing file.
        if (sale.doc.lines.rows.size() == 1)
            return;
        // An article with 30 units left is cut to 1, and a line with quantity 0 stays at 0.
        for (TDocLine &line : sale.doc.lines.rows)
            line.quantity = std::min(line.quantity, 1.0L);
        // A verdict holds something only when the sale was refused. The other till may have
        // invoiced the same units since the import, so this one refusal is accepted and the next
        // round imports what is left. Another text fails the test.
        if (const TVerdict refusal = IssueSale(sale, ask))
            EXPECT_TRUE(refusal->text.startsWith("O documento importado (")) << refusal->text.toStdString();
    }
}

// Issues whatever bill waits in the first slot.
TEST(Till, DISABLED_Resumes)
{
    const QStringList orders = OpenTill();
    TScriptedAsk ask;
    while (!QFile::exists(orders[2]) && !testing::Test::HasFailure()) {
        TSale sale = NewSale({Invoice}, ask);
        const TBillSlot slot = ReadBillSlots(Invoice)[0];
        // The other till may have emptied the slot after it was read. The swap is then refused and
        // the loop looks again, so only the till whose swap succeeded issues the bill. The sale
        // given in exchange is blank, which leaves the slot empty.
        if (slot.bill != 0 && !SwapPendingBill(sale, slot, ask))
            EXPECT_EQ(Outcome(IssueSale(sale, ask)), "ok");
    }
}

// Always holds one bill, and changes it for a parked one.
TEST(Till, DISABLED_Swaps)
{
    const QStringList orders = OpenTill();
    TScriptedAsk ask;
    TSale sale = NewSale({Invoice}, ask);
    Carrega_Cliente(sale, orders[3].toInt(), ask);
    // The process id marks the bill as this till's, which lets the parent count bills by their
    // distinct references.
    sale.doc.clientReference = QString::number(QCoreApplication::applicationPid());
    for (const char *reference : {"MARTELO", "PAO"})
        InsertArticleLine(sale, {.key = FindSaleArticles(sale, reference).matches.at(0)}, ask);
    // The outcome of a swap is not looked at, because another till may change the slot between the
    // reading and the swap.
    while (!QFile::exists(orders[2]))
        SwapPendingBill(sale, ReadBillSlots(Invoice)[QRandomGenerator::global()->bounded(3)], ask);
}

// Puts a copy of the test database on a server that several processes can reach, and starts, kills
// and awaits the tills that work on it.
class Tills : public BusinessTest
{
protected:
    Tills()
    {
        // Set before the copy, so that the tills find this stock on the server.
        ExecSQL("UPDATE ARTIGOS SET STOCK_EXISTENTE = :STOCK", {{"STOCK", FirstStock}});
        // The file is copied while this process has no connection to it, since an open database
        // may have changes that are not yet in the file.
        TDatabase::Main().Disconnect();
        EXPECT_TRUE(QFile::copy(database.Path(), server.FilePath("dados.fdb")));
        TDatabase::Main().Connect(server.Login());
    }
    // The body of a destructor runs before the members are destroyed, so the connection closes
    // while the server still exists.
    ~Tills() override { TDatabase::Main().Disconnect(); }

    void Start(QProcess &till, const QString &work) const
    {
        // setProcessEnvironment replaces the whole environment, so the variable is added to a copy
        // of the present one.
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(
            TillOrders,
            QStringList{server.Login().database, server.Login().password, closingTime, QString::number(bakery)}.join(
                '\n'));
        till.setProcessEnvironment(environment);
        till.setProcessChannelMode(QProcess::MergedChannels);
        // The child is this same program with a filter for one test. Its name begins with
        // DISABLED_, so the first flag is needed to run it.
        till.start(QCoreApplication::applicationFilePath(),
                   {"--gtest_also_run_disabled_tests", "--gtest_filter=Till.DISABLED_" + work});
    }
    // Once it has a transaction that writes, and a random moment later.
    void StartAndKill(const QString &work) const
    {
        QProcess doomed;
        Start(doomed, work);
        const QDeadlineTimer patience(std::chrono::minutes(2));
        // The server's monitoring tables show whether the child's process has a transaction that
        // is not read only. Waiting 5 ms for the child's end is the pause between two looks, and
        // it also fails the test if the till ends by itself.
        while (
            !RowExists("SELECT 1 FROM MON$ATTACHMENTS A"
                       " JOIN MON$TRANSACTIONS T ON T.MON$ATTACHMENT_ID = A.MON$ATTACHMENT_ID"
                       " WHERE A.MON$REMOTE_PID = :PID AND T.MON$READ_ONLY = 0",
                       {{"PID", doomed.processId()}}))
            ASSERT_FALSE(patience.hasExpired() || doomed.waitForFinished(5)) << doomed.readAll().toStdString();
        // False means that the till is still running after 0 to 79 ms, as it should be. The
        // varying delay lets the kills fall on different steps of the work.
        ASSERT_FALSE(doomed.waitForFinished(QRandomGenerator::global()->bounded(80))) << doomed.readAll().toStdString();
        doomed.kill();
        doomed.waitForFinished();
    }
    // A failed ASSERT leaves this method only, and the calling test goes on. The exit code of a
    // gtest program is not 0 when a test failed, which carries the till's failures over to the
    // parent.
    static void AwaitEnd(QProcess &till)
    {
        ASSERT_TRUE(till.waitForFinished(120'000));
        EXPECT_EQ(till.exitCode(), 0) << till.readAll().toStdString();
    }
    // Documents of every type count, an order as well as its invoices.
    static int Issued() { return ReadValue("SELECT COUNT(*) FROM DOC_CAB_CLI").toInt(); }

    QString Write(const QString &name, const QByteArray &bytes) const
    {
        QFile file(dataFolder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
        return file.fileName();
    }
    // By a text that is put together here, as an inspector would.
    bool OpensslAccepts(const TClientDoc &doc, const QString &previousHash) const
    {
        // The fields are joined by semicolons: date, time, type and number, total, and the hash of
        // the document before. 2601000001 becomes 2601/000001, and the total has two decimals. One
        // differing character makes the signature fail.
        const QString text = QString("2026-03-02;2026-03-02T12:00:00;%1 %2;%3;%4")
                                 .arg(int(doc.type))
                                 .arg(QString::number(doc.issue.number).insert(4, '/'))
                                 .arg(double(doc.totals.total.first), 0, 'f', 2)
                                 .arg(previousHash);
        // The signature is stored as base64 and openssl reads raw bytes, hence the decoding. If
        // openssl cannot be started the answer is false.
        QProcess openssl;
        openssl.start("openssl", {"dgst", "-sha1", "-prverify", dataFolder.filePath("chaves/assinatura.pem"),
                                  "-signature", Write("assinatura", QByteArray::fromBase64(doc.issue.hash.toLatin1())),
                                  Write("texto", text.toLatin1())});
        return openssl.waitForFinished() && openssl.readAll().contains("Verified OK");
    }

    static constexpr int FirstStock = 1'000'000;
    TFirebirdServer server;
    // The tests create it with Write("fechar"), so both names must stay the same.
    const QString closingTime = dataFolder.filePath("fechar");
};

TEST_F(Tills, OneThatIsKilledAgainAndAgainHarmsNobody)
{
    constexpr int Kills = 6;
    std::array<QProcess, 2> steady;
    for (QProcess &till : steady)
        Start(till, "Sells");
    for (int kill = 0; kill < Kills; ++kill)
        StartAndKill("Sells");
    // Sales have to go on after the last kill. A lock that outlived its till would keep this count
    // from growing.
    const int beforeClosing = Issued();
    ASSERT_EVENTUALLY(Issued() > beforeClosing);
    Write("fechar", {});
    for (QProcess &till : steady)
        AwaitEnd(till);

    std::map<int, TIssue> last;
    std::map<int, long double> sold;
    long double owed = 0;
    // In the order of the numbers, each document comes after the one whose hash it continues.
    ForEachClientDocHeader("1 = 1 ORDER BY D.NUMERO", {}, [&](const TClientDoc &header) {
        const TClientDoc doc = LoadClientDoc(header.code).value();
        SCOPED_TRACE(FormatDocNumber(doc.issue.number).toStdString());
        // Stores this issue as the last of its type and takes out the one before, so invoices and
        // credit notes are followed as separate chains.
        const TIssue previous = std::exchange(last[doc.type], doc.issue);
        // The first of a type must be 2601000000 + 1, and later ones follow without a gap, so a
        // killed till may leave no hole.
        EXPECT_EQ(doc.issue.number, std::max(previous.number, 2601000000LL) + 1);
        EXPECT_TRUE(OpensslAccepts(doc, previous.hash));
        EXPECT_EQ(CheckDocSeal(doc.code), SealState::Intact);
        EXPECT_EQ(doc.lines.rows.size(), 3);
        const int sign = doc.type == CreditNote ? -1 : 1;
        owed += sign * doc.totals.total.first;
        for (const TDocLine &line : doc.lines.rows)
            sold[line.article] += sign * line.quantity;
    });
    // Counted over the whole table, because lines without a header would not show up in the loop
    // above.
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM DOC_DUMP_CLI").toInt(), 3 * Issued());
    EXPECT_NEAR(CreditInUse(bakery), owed, 1e-6);
    for (const int article : {hammer, bread, wine})
        EXPECT_EQ(Stock(article), FirstStock - sold[article]);
    RecordProperty("documents", Issued());
}

TEST_F(Tills, ALostServerLeavesTheSaleForAnotherTry)
{
    TSale sale = Draft(Invoice, bakery, {{hammer}});
    // The posting is the second to ask for the time: it holds its locks by then.
    SetServerClock([this, asked = 0]() mutable {
        // Only the second call kills. The calls of the later attempt count on from there and leave
        // the restarted server alone.
        if (++asked == 2)
            server.Kill();
        return QDateTime({2026, 3, 2}, {12, 0});
    });
    EXPECT_TRUE(IssueSale(sale, ask).value().text.startsWith("Erro ao guardar o documento."));
    server.Restart();
    // The same sale is issued again and gets the first number, so the lost attempt used up neither
    // a number nor stock.
    EXPECT_EQ(Stored(Issue(sale)).issue.number, 2601000001);
    EXPECT_EQ(Stock(hammer), FirstStock - 1);
}

TEST_F(Tills, NoQuantityOfAnOrderIsInvoicedTwice)
{
    constexpr int Units = 30;
    const int order = Issue(Order, bakery, {{hammer, Units}, {bread, Units}});
    // Whatever this till committed before it died counts towards the total, and the rest must
    // still be free for the other two.
    StartAndKill("Imports");
    std::array<QProcess, 2> tills;
    for (QProcess &till : tills)
        Start(till, "Imports");
    for (QProcess &till : tills)
        AwaitEnd(till);

    // The order itself and 30 invoices, each with one hammer and one bread.
    EXPECT_EQ(Issued(), 1 + Units);
    EXPECT_EQ(Stored(order).state, DocState::Closed);
    for (const int article : {hammer, bread})
        EXPECT_EQ(Stock(article), FirstStock - Units);
}

TEST_F(Tills, ABillThatTwoTillsWantIsIssuedOnce)
{
    constexpr int Bills = 15;
    std::array<QProcess, 2> tills;
    for (QProcess &till : tills)
        Start(till, "Resumes");
    for (int bill = 1; bill <= Bills; ++bill) {
        TSale sale = Draft(Invoice, bakery, {{hammer, 1.0L * bill}});
        ASSERT_EQ(Outcome(SwapPendingBill(sale, ReadBillSlots(Invoice)[0], ask)), "ok");
        // The next bill may be parked only when the slot is empty, or the swap would hand back the
        // one still waiting.
        ASSERT_EVENTUALLY(ReadBillSlots(Invoice)[0].bill == 0);
    }
    // A till looks for the file only between two rounds, so a bill that it has already taken is
    // still issued.
    Write("fechar", {});
    for (QProcess &till : tills)
        AwaitEnd(till);

    EXPECT_EQ(Issued(), Bills);
    // The bills hold 1 to 15 hammers, 15 * 16 / 2 = 120 together. A bill issued twice in place of
    // another would keep the count right but not this sum.
    EXPECT_EQ(Stock(hammer), FirstStock - Bills * (Bills + 1) / 2);
}

TEST_F(Tills, ATillThatIsKilledWhileItSwapsLosesNoBill)
{
    for (const TBillSlot &slot : ReadBillSlots(Invoice)) {
        TSale sale = Draft(Invoice, bakery, {{hammer}, {bread}});
        // These table numbers are negative, so the references start with a minus sign and cannot
        // be taken for a process id.
        sale.doc.clientReference = QString::number(slot.table);
        ASSERT_EQ(Outcome(SwapPendingBill(sale, slot, ask)), "ok");
    }
    QProcess steady;
    Start(steady, "Swaps");
    for (int kill = 0; kill < 3; ++kill)
        StartAndKill("Swaps");
    Write("fechar", {});
    AwaitEnd(steady);

    for (const TBillSlot &slot : ReadBillSlots(Invoice)) {
        EXPECT_GT(slot.bill, 0);
        EXPECT_EQ(slot.lines, 2);
    }
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM DOC_CAB_CLI_TMP WHERE VOSSAREF STARTING WITH '-'").toInt(), 3);
    // How many tills got to store a bill of their own depends on when they were killed, so the
    // number is read and not fixed. Two lines for each reference rule out doubled and half-written
    // bills.
    const int bills = ReadValue("SELECT COUNT(DISTINCT VOSSAREF) FROM DOC_CAB_CLI_TMP").toInt();
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM DOC_DUMP_CLI_TMP").toInt(), 2 * bills);
}
