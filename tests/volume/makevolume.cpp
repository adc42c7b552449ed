// Makes a database with years of a busy shop, for benchmarks: makevolume [--audit] PATH [DOCUMENTS]
// With --audit it ends with 1 when the books do not add up. The documents are neither signed nor sealed.

#include "shop.h"

#include "frame/company/doctypes.h"
#include "platform/database/createdatabase.h"
#include "platform/database/query.h"
#include "platform/text/mask.h"
#include "tests/year/audit.h"

#include <iostream>

// Bound at start-up but connected only in main, after CreateDatabase. The functions below use it
// and must not run before that.
static TDatabase &database = TDatabase::Main();

// Ends the line of the step before with its time and begins a line for the next one. The first
// call has no time to print, and a last call is needed to show the time of the last real step.
static void Step(const char *what)
{
    static QElapsedTimer timer;
    if (timer.isValid())
        std::printf(" %.1f s\n", double(timer.elapsed()) / 1000);
    std::printf("%-12s", what);
    // The name has no line break behind it, so without the flush it could stay in the buffer until
    // the step is over.
    std::fflush(stdout);
    timer.start();
}

// Rows of all tables share a transaction until there are many. All rows of a TTable have the same columns.
static std::unique_ptr<TTransaction> transaction;

// Does nothing when no rows are waiting. Afterwards the pointer is empty, and the next TTable::Add
// begins a new transaction. Each writer calls this at its end, since its last rows seldom fall on
// a full batch.
static void CommitRows()
{
    if (transaction)
        transaction->Commit();
    transaction.reset();
}

// Inserts rows given as maps from column to value. The statement is built from the first row and
// kept, so rows with other columns need a TTable of their own, even for the same database table.
class TTable
{
public:
    explicit TTable(const QString &name) : m_name(name) {}

    void Add(const QVariantMap &row)
    {
        // Counts the rows of all TTable objects together, just as they share the transaction.
        // Every 50,000th row commits, whichever table it belongs to.
        static int count = 0;
        if (m_sql.isEmpty()) {
            // The map gives its keys sorted, and both the columns and the parameters are made from
            // this one list, so they agree in order.
            const QStringList columns = row.keys();
            m_sql = "INSERT INTO " + m_name + " (" + columns.join(", ") + ") VALUES (:" + columns.join(", :") + ")";
        }
        if (!transaction)
            transaction = std::make_unique<TTransaction>(database);
        database.Execute(m_sql, row);
        if (++count % 50'000 == 0)
            CommitRows();
    }

private:
    QString m_name;
    QString m_sql;
};

// Triggers and indexes of these tables rest while they are filled.
static void SetActive(bool active)
{
    // While the triggers rest, a row holds only what its map carries and the column defaults. Call
    // this with true again after the last row of these tables.
    const QString tables = "('DOC_CAB_CLI', 'DOC_DUMP_CLI', 'DOC_CAB_FORN', 'DOC_DUMP_FORN')";
    const auto alter = [&](const QString &what, const QString &names) {
        TQuery query(database);
        query.Open(names + " ORDER BY 1");
        // The names are collected and the query is closed before the first ALTER, so no open
        // cursor reads the system tables while they change. They come padded with blanks, hence
        // trimmed.
        QStringList all;
        for (; !query.Eof(); query.Next())
            all << query.Value(0).toString().trimmed();
        query.Close();
        for (const QString &name : all)
            database.Execute("ALTER " + what + ' ' + name + (active ? " ACTIVE" : " INACTIVE"));
    };
    alter("TRIGGER",
          "SELECT RDB$TRIGGER_NAME FROM RDB$TRIGGERS WHERE RDB$SYSTEM_FLAG = 0 AND RDB$RELATION_NAME IN " + tables);
    // Firebird does not let an index be switched off while it serves a primary, foreign or unique
    // key, so those are left out. Switching the others on again builds them anew in one go.
    alter("INDEX",
          "SELECT RDB$INDEX_NAME FROM RDB$INDICES I WHERE RDB$RELATION_NAME IN " + tables
              + " AND NOT EXISTS(SELECT 1 FROM RDB$RELATION_CONSTRAINTS C WHERE C.RDB$INDEX_NAME = I.RDB$INDEX_NAME)");
}

// Makes a nine-digit number whose last digit is the check digit. For number 1 the digits are
// 50000001, the sum is 5 * 9 + 1 * 2 = 47, 47 % 11 = 3, and 11 - 3 = 8 gives 500000018. The number
// must stay below 50,000,000 to keep eight digits in front.
static QString Nif(int number)
{
    const QString digits = QString::number(50'000'000 + number);
    int sum = 0;
    for (int i = 0; i < 8; ++i)
        sum += digits[i].digitValue() * (9 - i);
    const int check = 11 - sum % 11;
    // A check of 10 or 11 becomes 0. Number 0 would give 500000000, which is the company's own
    // number in WriteSeries; clients begin at 1.
    return digits + QString::number(check >= 10 ? 0 : check);
}

// Takes the index from 0, not the client's NUMERO, which is one higher. Index 12 gives "Maria
// Santos 12" and 13 gives "João Santos & Filhos 13, Lda.". The 90 pairs of names repeat, so the
// index keeps each name unique. A negative index is not allowed.
static QString ClientName(int client)
{
    static const char *const first[] = {"Ana",    "Rui",    "Maria", "João",  "Inês",
                                        "Carlos", "Teresa", "Nuno",  "Sofia", "António"};
    static const char *const last[] = {"Silva", "Santos", "Ferreira",  "Pereira", "Conceição",
                                       "Costa", "Araújo", "Gonçalves", "Simões"};
    const QString name = QString(first[client % 10]) + ' ' + last[client / 10 % 9];
    return client % 3 == 0 ? name + ' ' + QString::number(client)
                           : name + " & Filhos " + QString::number(client) + ", Lda.";
}

// Also counts from 0: article 12 is a "Martelo" again, but with "ref. 13".
static QString ArticleName(int article)
{
    static const char *const things[] = {"Martelo",   "Chave de fendas", "Parafuso", "Tinta plástica",
                                         "Berbequim", "Serra",           "Lâmpada",  "Torneira",
                                         "Fechadura", "Cabo elétrico",   "Luva",     "Escada"};
    return QString(things[article % 12]) + " ref. " + QString::number(article + 1);
}

static QString Reference(int article)
{
    return "ART" + QString::number(article + 1).rightJustified(6, '0');
}

// Series are registered from 2023 on, each type for each year.
static constexpr int FirstRegistered = 2023;
// The position in this list goes into the registration's id, so all callers must see the same
// order.
static constexpr int RegisteredTypes[] = {1, 4, 5, 8, 13, 14, 16};

// Gives 0 for years without registration, and otherwise seven ids a year: type 13 in 2024 has
// index 4, so 1 * 7 + 4 + 1 = 12. The type must be in the list, as an unlisted one would get the
// id of the next year's first type.
static int RegistrationId(int type, int year)
{
    const auto index =
        std::find(std::begin(RegisteredTypes), std::end(RegisteredTypes), type) - std::begin(RegisteredTypes);
    return year < FirstRegistered ? 0 : (year - FirstRegistered) * int(std::size(RegisteredTypes)) + int(index) + 1;
}

// Pads to two digits but does not cut: 1 gives AAJFF801 and 12 gives AAJFF812.
static QString ValidationCode(int registration)
{
    return "AAJFF8" + QString::number(registration).rightJustified(2, '0');
}

static void WriteSeries()
{
    database.Execute(
        "UPDATE EMPRESA SET NOME = 'Ferragens do Mondego, Lda.', CONTRIBUINTE = '500000000', ESP_FISCAL = 1");
    // No id is given here, while the registrations of type 16 below point to series 2. This row
    // has to become that one.
    database.Execute("INSERT INTO DOC_SERIES (SRS_ID_EMPRESA, SRS_CODIGO, SRS_DESCR) VALUES (1, '02', 'Balcão')");
    for (int year = FirstRegistered; year <= TShop::LastYear + 1; ++year) {
        for (const int type : RegisteredTypes)
            database.Execute(
                "INSERT INTO SERIES_VAL (SRSV_ID, SRSV_SRS_ID, SRSV_CODIGO_TIPO, SRSV_ANO, SRSV_CODIGO)"
                " VALUES (:ID, :SERIE, :TIPO, :ANO, :CODIGO)",
                {{"ID", RegistrationId(type, year)},
                 {"SERIE", type == 16 ? 2 : 1},
                 {"TIPO", type},
                 {"ANO", year},
                 {"CODIGO", ValidationCode(RegistrationId(type, year))}});
    }
    // The ids above were given by hand, so the generator is moved past them. Seven a year stay
    // within 100 up to 2036.
    database.Execute("SET GENERATOR GEN_SERIES_VAL TO 100");
}

// Writes clients with NUMERO one above their index, which is how WriteHeaders refers to them.
static void WriteClients(const TShop &shop)
{
    TTable table("CLIENTES");
    for (size_t i = 0; i < shop.clients.size(); ++i) {
        const int number = int(i) + 1;
        table.Add({{"ID_EMPRESA", 1},
                   {"NUMERO", number},
                   {"NOME", ClientName(int(i))},
                   {"CONTRIBUINTE", Nif(number)},
                   {"ID_NACION", 182},
                   {"CLI_ID_NACION_SEDE", 182},
                   {"MORADA", "Rua Direita, " + QString::number(number)},
                   {"LOCALIDADE", "Coimbra"},
                   {"CODIGO_POSTAL", "3000-389 Coimbra"},
                   {"TELEFONE", QString::number(239'000'000 + number)},
                   {"TIPO", 1},
                   {"CODIGO_PRECARIO", 1},
                   {"CODIGO_VENDEDOR", 1},
                   {"CREDITO_ACTUAL", double(RoundDecimal(shop.clients[i].owes, 2))}});
    }
    CommitRows();
}

// Any rate other than 6 and 13 falls to 3.
static int VatId(int rate)
{
    return rate == 6 ? 1 : rate == 13 ? 2 : 3;
}

static void WriteArticles(const TShop &shop)
{
    for (int i = 1; i <= 40; ++i)
        database.Execute("INSERT INTO FAMILIAS (ID_EMPRESA, CODIGO, DESCRICAO) VALUES (1, :CODIGO, :NOME)",
                         {{"CODIGO", QString::number(i)}, {"NOME", "Família " + QString::number(i)}});
    TTable table("ARTIGOS");
    // The code is the index plus one, as the document lines expect. Families go round after 40
    // articles, so articles 0 and 40 share family 1. The stock is written as its final figure,
    // before any document line exists.
    for (size_t i = 0; i < shop.articles.size(); ++i) {
        const TShop::Article &article = shop.articles[i];
        table.Add({{"ID_EMPRESA", 1},
                   {"CODIGO_ARTIGO", int(i) + 1},
                   {"DESCRICAO_ABREVIADA", ArticleName(int(i)).left(30)},
                   {"REFERENCIA", Reference(int(i))},
                   {"DESCRICAO", ArticleName(int(i))},
                   {"REFERENCIA_COD_BARRAS", QString::number(5'600'000'000'000 + qint64(i))},
                   {"CODIGO_UNIDADE", 1},
                   {"CODIGO_FAMILIA", int(i) % 40 + 1},
                   {"CODIGO_ARMAZEM", 1},
                   {"ART_IVA_ID", VatId(article.vatRate)},
                   {"ULTIMO_PRECO_CUSTO1", article.cost},
                   {"STOCK_EXISTENTE", article.bought - article.sold}});
    }
    // The articles are committed before their prices are set. The UPDATE adds no rows: it relies
    // on PRECARIOS already having one for each article, and changes nothing where there is none.
    CommitRows();
    for (size_t i = 0; i < shop.articles.size(); ++i)
        database.Execute(
            "UPDATE PRECARIOS SET PRECO_MOEDA1 = :PRECO WHERE CODIGO_PRECO = :ARTIGO AND CODIGO_PRECARIO = 1",
            {{"PRECO", shop.articles[i].price}, {"ARTIGO", int(i) + 1}});
}

static void WriteHeaders(const TShop &shop)
{
    TTable table("DOC_CAB_CLI");
    // As long as signatures are; nobody can verify them.
    const QString hash = QString(171, 'x') + '=';
    for (size_t i = 0; i < shop.docs.size(); ++i) {
        const TShop::Doc &doc = shop.docs[i];
        // A negative index means a sale without a known client: it gets the general name and
        // number and no address, and for -1 the client code becomes 0.
        const bool known = doc.client >= 0;
        const int registration = RegistrationId(doc.type, doc.moment.date().year());
        // Keeps the last six digits of the number, so 2024000015 gives 000015. With registration
        // 12 the ATCUD becomes AAJFF812-000015; without a registration it is just 0.
        const QString sequence = QString::number(doc.number % 1'000'000).rightJustified(6, '0');
        table.Add({{"CODIGO_DOCUMENTO", int(i) + 1},
                   {"ID_EMPRESA", 1},
                   {"CODIGO_TIPO", doc.type},
                   {"NUMERO", doc.number},
                   {"CLIENTE_NOME", known ? ClientName(doc.client) : QString("Consumidor final")},
                   {"CLIENTE_NIF", known ? Nif(doc.client + 1) : QString("999999990")},
                   {"CODIGO_CLIENTE", doc.client + 1},
                   {"DATA_EMISSAO", doc.moment.date()},
                   {"DATA_VENCIMENTO", doc.moment.date().addDays(doc.type == 1 ? 30 : 0)},
                   {"DATA_REGISTO", doc.moment},
                   {"DCC_DATA_HORA_EMIS", doc.moment},
                   {"CODIGO_VENDEDOR", 1},
                   {"CODIGO_UTILIZADOR", 1},
                   {"VALOR_ILIQUIDO1", doc.gross},
                   {"VALOR_DESCONTO1", doc.discount},
                   {"VALOR_IVA1", doc.vat},
                   {"VALOR_TOTAL1", doc.total},
                   {"VALOR_LIQUIDADO1", doc.settled},
                   {"CODIGO_ESTADO", doc.state},
                   {"DCC_MORADA_FAT", known ? "Rua Direita, " + QString::number(doc.client + 1) : QString()},
                   {"DCC_LOCAL_FAT", known ? "Coimbra" : ""},
                   {"DCC_CPOSTAL_FAT", known ? "3000-389 Coimbra" : ""},
                   {"DCC_ID_NACION_FAT", 182},
                   {"DCC_SRS_ID", doc.series},
                   {"DCC_SRSV_ID", registration},
                   {"ATCUD", registration == 0 ? QString("0") : ValidationCode(registration) + '-' + sequence},
                   {"HASH", doc.type == 13 ? QString("") : hash},
                   {"HASHCONTROL", doc.type == 13 ? "" : "1"},
                   {"DCC_PRINTED", 1}});
    }
    CommitRows();
    // The codes were given as index plus one, so the next document made by the program follows the
    // last one here.
    database.Execute("SET GENERATOR GEN_DOC_CAB_CLI TO " + QString::number(shop.docs.size()));
}

static void WriteLines(const TShop &shop)
{
    // Two objects for one table, because lines of type 13 have other columns than lines with
    // goods.
    TTable goods("DOC_DUMP_CLI");
    TTable settled("DOC_DUMP_CLI");
    int code = 0;
    for (size_t i = 0; i < shop.docs.size(); ++i) {
        const TShop::Doc &doc = shop.docs[i];
        for (size_t l = doc.firstLine; l < doc.firstLine + doc.lineCount; ++l) {
            const TShop::Line &line = shop.lines[l];
            const int document = int(i) + 1;
            // Counts on through both kinds of line, so that the codes stay unique in the table
            // they share.
            ++code;
            // In these documents line.article goes into DOC_ASS and not into ID_ARTIGO. The loop
            // must go on before shop.articles is read with it.
            if (doc.type == 13) {
                settled.Add({{"CODIGO_DUMP", code},
                             {"CODIGO_DOCUMENTO", document},
                             {"SUB_TOTAL1", line.amount},
                             {"DOC_ASS", line.article + 1}});
                continue;
            }
            const TShop::Article &article = shop.articles[size_t(line.article)];
            const QString name = ArticleName(line.article);
            goods.Add({{"CODIGO_DUMP", code},
                       {"CODIGO_DOCUMENTO", document},
                       {"ID_ARTIGO", line.article + 1},
                       {"REFERENCIA", Reference(line.article)},
                       {"DESCRICAO", name},
                       {"DESC_ABV", name},
                       {"QUANTIDADE", line.quantity},
                       {"UNIDADE", "un"},
                       {"PRECO1", article.price},
                       {"SUB_TOTAL1", line.amount},
                       {"DESCONTO", line.discount},
                       {"IVA", article.vatRate},
                       {"IVA_REGION", "PT"},
                       {"ULTIMO_PRECO_CUSTO1", article.cost},
                       {"MOVIMENTA_STOCK", doc.MovesStock() ? "S" : "N"}});
        }
    }
    CommitRows();
    database.Execute("SET GENERATOR GEN_DOC_DUMP_CLI TO " + QString::number(code));
}

static void WriteSuppliers()
{
    TTable table("FORNECEDORES");
    // Starting above 900,000 keeps the suppliers' tax numbers apart from those of the clients,
    // which count up from 1.
    for (int i = 1; i <= TShop::Suppliers; ++i)
        table.Add({{"ID_EMPRESA", 1},
                   {"NUMERO", i},
                   {"NOME", "Fornecedor " + QString::number(i) + ", SA"},
                   {"CONTRIBUINTE", Nif(900'000 + i)}});
    CommitRows();
}

static void WritePurchaseLines(const TShop &shop)
{
    TTable table("DOC_DUMP_FORN");
    int code = 0;
    for (size_t i = 0; i < shop.purchases.size(); ++i) {
        for (const TShop::Line &line : shop.purchases[i].lines) {
            const TShop::Article &article = shop.articles[size_t(line.article)];
            // The document code is the purchase's index plus one. This holds because
            // WritePurchaseHeaders numbers all invoices from 1 before it numbers any payment.
            table.Add({{"CODIGO_DUMP", ++code},
                       {"CODIGO_DOCUMENTO", int(i) + 1},
                       {"ID_ARTIGO", line.article + 1},
                       {"REFERENCIA", Reference(line.article)},
                       {"DESC_ABV", ArticleName(line.article).left(30)},
                       {"DESCRICAO", ArticleName(line.article)},
                       {"QUANTIDADE", line.quantity},
                       {"UNIDADE", "un"},
                       {"PRECO1", article.cost},
                       {"IVA", article.vatRate},
                       {"SUB_TOTAL1", line.amount},
                       {"MOVIMENTA_STOCK", "S"}});
        }
    }
    CommitRows();
    database.Execute("SET GENERATOR GEN_DOC_DUMP_FORN TO " + QString::number(code));
}

// All purchases, and after them their payments.
static void WritePurchaseHeaders(const TShop &shop)
{
    int code = 0;
    // Numbers start again for each type and year: the first invoice of 2024 is 2024000001, and so
    // is the first payment of that year.
    std::map<std::pair<int, int>, int> sequences;
    // Each call uses up a code and a number, so call it exactly once for each row that is written.
    const auto header = [&](int type, const TShop::Purchase &purchase, QDate date) {
        return QVariantMap{{"CODIGO_DOCUMENTO", ++code},
                           {"ID_EMPRESA", 1},
                           {"CODIGO_TIPO", type},
                           {"NUMERO", date.year() * 1'000'000LL + ++sequences[{type, date.year()}]},
                           {"CODIGO_FORNECEDOR", purchase.supplier + 1},
                           {"DATA_REGISTO", date},
                           {"DATA_EMISSAO", date},
                           {"DATA_VENCIMENTO", purchase.due},
                           {"CODIGO_VENDEDOR", 1},
                           {"VALOR_TOTAL1", purchase.total}};
    };
    TTable invoices("DOC_CAB_FORN");
    for (const TShop::Purchase &purchase : shop.purchases) {
        QVariantMap row = header(SupplierType::Invoice, purchase, purchase.date);
        row.insert({{"VALOR_IVA1", purchase.vat},
                    {"VALOR_LIQUIDADO1", purchase.paid ? purchase.total : 0.0},
                    {"CODIGO_ESTADO", purchase.paid ? DocState::Settled : DocState::Open}});
        invoices.Add(row);
    }
    TTable payments("DOC_CAB_FORN");
    // A second loop, so that invoices have the codes 1 to n. With three purchases, of which the
    // first and third are paid, the payments get codes 4 and 5 and refer to documents 1 and 3.
    for (size_t i = 0; i < shop.purchases.size(); ++i) {
        const TShop::Purchase &purchase = shop.purchases[i];
        if (!purchase.paid)
            continue;
        // A payment is dated on the day the purchase fell due, and that day's year also decides
        // its number.
        QVariantMap row = header(SupplierType::Payment, purchase, purchase.due);
        row.insert({{"DOC_REF", int(i) + 1}, {"CODIGO_ESTADO", DocState::Closed}});
        payments.Add(row);
    }
    CommitRows();
    database.Execute("SET GENERATOR GEN_DOC_CAB_FORN TO " + QString::number(code));
}

// Firebird does not keep an index's selectivity up to date as rows come in, and its optimizer
// relies on it. Key indexes were never rebuilt by SetActive, so they would still have the figures
// of empty tables.
static void SetStatistics()
{
    TQuery indexes(database);
    indexes.Open("SELECT RDB$INDEX_NAME FROM RDB$INDICES WHERE RDB$SYSTEM_FLAG = 0");
    QStringList names;
    for (; !indexes.Eof(); indexes.Next())
        names << indexes.Value(0).toString().trimmed();
    indexes.Close();
    for (const QString &name : names)
        database.Execute("SET STATISTICS INDEX " + name);
}

static void WriteShop(const TShop &shop)
{
    WriteSeries();
    Step("clients");
    WriteClients(shop);
    WriteSuppliers();
    Step("articles");
    WriteArticles(shop);
    // Comes after the last writer that fills other tables, and before the first document. Each
    // writer has committed by then, so no rows are waiting while triggers and indexes are altered.
    SetActive(false);
    Step("headers");
    WriteHeaders(shop);
    Step("lines");
    WriteLines(shop);
    Step("purchases");
    WritePurchaseHeaders(shop);
    WritePurchaseLines(shop);
    Step("indexes");
    SetActive(true);
    // Only after the indexes are active again, so that the figures describe the full tables.
    SetStatistics();
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    QStringList arguments = QCoreApplication::arguments();
    // The switch is taken out wherever it stands, so the path is always argument 1 and the count
    // argument 2.
    const bool audited = arguments.removeOne("--audit");
    // Text that is no number gives 0 and so leads to the usage message, as does a missing path.
    const int docCount = arguments.value(2, "500000").toInt();
    if (arguments.size() < 2 || docCount <= 0) {
        std::cerr << "makevolume [--audit] PATH [DOCUMENTS]\n";
        return 1;
    }
    // Collects what the audit finds as well as a database error. Any entry makes the program end
    // with 1, with or without --audit.
    QStringList findings;
    try {
        const TDatabaseLogin login{.database = QFileInfo(arguments[1]).absoluteFilePath()};
        Step("shop");
        // The whole shop is reckoned in memory before the database is created. The first two sizes
        // follow the documents within limits: 10,000 give 100 and 400, 1,000 are lifted to 50 and
        // 100, and 500,000 just reach 5,000 and 20,000.
        const TShop shop(std::clamp(docCount / 100, 50, 5'000), std::clamp(docCount / 25, 100, 20'000), docCount);
        Step("database");
        CreateDatabase(login);
        database.Connect(login);
        WriteShop(shop);
        if (audited) {
            Step("audit");
            // Reads the books through the open connection, so it has to come after the last commit
            // and before Disconnect.
            findings = AuditBooks();
        }
        database.Disconnect();
        // Prints the time of the last step. No line break follows the word, so the counts below
        // appear on the same line.
        Step("done");
        std::printf("%zu documents, %zu lines, %zu purchases\n", shop.docs.size(), shop.lines.size(),
                    shop.purchases.size());
    } catch (const EDatabaseError &error) {
        findings << error.Text() + " (" + error.Detail() + ')';
    }
    for (const QString &finding : findings)
        std::cerr << qPrintable(finding) << '\n';
    return findings.isEmpty() ? 0 : 1;
}
