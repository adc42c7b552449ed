// Posts purchases of 500 lines in a copy of a database on a server, alone and while two tills sell the same articles:
// purchasebench DATABASE. It is one of makevolume, or a name that does not exist for a young database.

#include "purchases/costprices.h"
#include "purchases/purchaselines.h"
#include "purchases/purchaseposting.h"
#include "tests/benchmarks/benchbusiness.h"
#include "tests/support/firebirdserver.h"

#include <iostream>

namespace {

constexpr int Rounds = 10;

// The fixed order gives the till processes and the posting process the same articles, so that
// sales and purchases meet on the same rows.
std::vector<TRow> Articles()
{
    return ReadRows(
        "SELECT FIRST 500 ID_ARTIGO FROM ARTIGOS WHERE ID_EMPRESA = 1 AND ACTIVO = 'S' AND MOVIMENTA_STOCK = 'S'"
        " AND ART_STK_NEG = 'S' AND TIPO_COMPOSTO = 0 ORDER BY ID_ARTIGO");
}

// Sells ten times a second until its input is closed, and says so after each sale.
int RunTill(const TDatabaseLogin &login)
{
    TDatabase::Main().Connect(login);
    StartWork();
    // The process number as seed makes the two tills draw different articles; with a common seed
    // both would sell the same sequence.
    dice.seed(unsigned(QCoreApplication::applicationPid()));
    const auto articles = Articles();
    const int client = ReadValue("SELECT MIN(CODIGO_CLIENTE) FROM CLIENTES WHERE ID_EMPRESA = 1").toInt();
    QTimer customers;
    QObject::connect(&customers, &QTimer::timeout, [&] {
        TSale sale = NewSale({}, ask);
        Carrega_Cliente(sale, client, ask);
        for (int line = 0; line < 5; ++line)
            InsertArticleLine(sale, {.key = {AnyOf(articles).Int("ID_ARTIGO")}}, ask);
        if (const TVerdict refusal = IssueSale(sale, ask))
            qFatal("%s", qPrintable(refusal->text));
        // One byte a sale, flushed at once: the parent takes the first as the sign that this till
        // sells and counts them at the end, so nothing else may go to standard output here.
        std::cout << '.' << std::flush;
    });
    customers.start(100);
    // The end of input also makes the descriptor readable, so the parent stops the till by closing
    // its write channel; the till then leaves its event loop and disconnects.
    QSocketNotifier input(0, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, qApp, &QCoreApplication::quit);
    const int result = QCoreApplication::exec();
    TDatabase::Main().Disconnect();
    return result;
}

void Require(const TVerdict &refusal)
{
    if (refusal)
        qFatal("%s", qPrintable(refusal->text));
}

void MeasurePosting(int supplier)
{
    TPurchase typed = NewPurchase(SupplierType::Invoice);
    Carrega_Fornecedor(typed, supplier);
    for (const TRow &article : Articles()) {
        TDocLine line = Carrega_Artigo(typed, {article.Int("ID_ARTIGO")}).value();
        line.quantity = 24;
        // Prices from 0.25 to 19.25 in steps of one: a draw of 27 gives 0.25 + 7 = 7.25.
        line.price.first = 0.25L + dice() % 20;
        Require(PutPurchaseLine(typed, int(typed.doc.lines.rows.size()), line, ask));
    }
    CalcTotais(typed);
    std::printf("%zu lines\n", typed.doc.lines.rows.size());
    // Each round gets a purchase of its own. The three passes go over the same objects in turn:
    // posting comes first, saving again finds them posted, and cancelling needs the code each one
    // has after that.
    std::vector<TPurchase> purchases(Rounds, typed);
    Measure("  Post", Rounds, [&](int i) { Require(PostPurchase(purchases[size_t(i)], ask)); });
    Measure("  Save it again", Rounds, [&](int i) { Require(PostPurchase(purchases[size_t(i)], ask)); });
    Measure("  Cancel", Rounds, [&](int i) { Require(CancelPurchase(purchases[size_t(i)].doc.code)); });
}

// The first purchase of an article that has been bought thousands of times since. Those are written directly.
void MeasureOldCancellation(int supplier, TCostMethod method)
{
    constexpr int Later = 5000;
    UpdateRow("EMPRESA", {{"ID_EMPRESA", CurrentCompanyId()}}, {{"TIPO_PRECO_CUSTO", method}});
    // The method's number picks the article, so that the second run doesn't start on one that
    // already carries the 5,000 purchases of the first.
    const int article = Articles().at(size_t(method)).Int("ID_ARTIGO");
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}}, {{"ULTIMO_PRECO_CUSTO1", 3}, {"STOCK_EXISTENTE", 10}});
    TPurchase purchase = NewPurchase(SupplierType::Invoice);
    Carrega_Fornecedor(purchase, supplier);
    TDocLine line = Carrega_Artigo(purchase, {article}).value();
    line.quantity = 24;
    line.price.first = 4;
    Require(PutPurchaseLine(purchase, 0, line, ask));
    CalcTotais(purchase);
    Require(PostPurchase(purchase, ask));

    TTransaction transaction;
    // Reads back what posting made of the cost of 3 and the stock of 10, because the history
    // written below has to go on from there.
    const TRow stored = ReadRow("SELECT ULTIMO_PRECO_CUSTO1, STOCK_EXISTENTE FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO",
                                {{"ARTIGO", article}})
                            .value();
    long double cost = stored.Number("ULTIMO_PRECO_CUSTO1");
    long double stock = stored.Number("STOCK_EXISTENTE");
    for (int i = 1; i <= Later; ++i) {
        // Each method gets a million of its own above the purchase's code, which keeps the two
        // runs apart: with purchase 7, method 1 and i = 1 the code is 7 + 2,000,000 + 1 =
        // 2,000,008.
        const int doc = purchase.doc.code + 1'000'000 * (1 + int(method)) + i;
        const long double price = 4 + i % 3;
        InsertRow("DOC_DUMP_FORN", {{"CODIGO_DUMP", doc},
                                    {"CODIGO_DOCUMENTO", doc},
                                    {"ID_ARTIGO", article},
                                    {"QUANTIDADE", 1},
                                    {"PRECO1", price},
                                    {"MOVIMENTA_STOCK", "S"}});
        // Stores the cost and stock from before this purchase, so it has to come ahead of the next
        // statement, which moves both on. With 34 in stock, CostAfter gets 34 and the next row
        // stores 35.
        InsertRow(
            "CUSTOS_ANTERIORES",
            {{"CODIGO_DOCUMENTO", doc}, {"ID_ARTIGO", article}, {"ORDEM", doc}, {"CUSTO", cost}, {"STOCK", stock}});
        cost = CostAfter(method, stock++, cost, 1, price);
    }
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}}, {{"ULTIMO_PRECO_CUSTO1", cost}, {"STOCK_EXISTENTE", stock}});
    transaction.Commit();
    std::printf("%d purchases later, costs by method %d\n", Later, int(method));
    Measure("  Cancel", 1, [&](int) { Require(CancelPurchase(purchase.doc.code)); });
}

}  // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    if (argc < 2) {
        std::cerr << "purchasebench DATABASE\n";
        return 1;
    }
    // Three arguments mean that this process was started below as a till. It branches off before
    // the temporary folder and server are made, since it sells on its parent's server.
    if (argc == 4)
        return RunTill({.database = argv[1], .user = argv[2], .password = argv[3]});
    const QTemporaryDir folder;
    const TFirebirdServer server;
    const TDatabaseLogin login = server.Login();
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    if (const QString problem = Open(QFile::decodeName(argv[1]), server.FilePath("dados.fdb")); !problem.isEmpty()) {
        std::cerr << problem.toStdString() << '\n';
        return 1;
    }
    TDatabase::Main().Disconnect();
    TDatabase::Main().Connect(login);
    TSupplier card = NewSupplier();
    card.name = "Armazém";
    const int supplier = WriteSupplier(card);
    MeasurePosting(supplier);
    for (const TCostMethod method : {TCostMethod::Last, TCostMethod::Weighted})
        MeasureOldCancellation(supplier, method);

    std::array<QProcess, 2> tills;
    for (QProcess &till : tills) {
        till.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        till.start(QCoreApplication::applicationFilePath(), {login.database, login.user, login.password});
        // Waits for the first sale, so that the measuring starts with both tills at work.
        if (!till.waitForReadyRead(60'000))
            qFatal("A till does not sell.");
    }
    std::printf("While two tills sell: ");
    MeasurePosting(supplier);
    for (QProcess &till : tills) {
        till.closeWriteChannel();
        till.waitForFinished();
        std::printf("A till made %lld sales.\n", qint64(till.readAll().size()));
    }
    TDatabase::Main().Disconnect();
    return 0;
}
