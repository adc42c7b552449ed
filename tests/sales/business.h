#pragma once

#include "certification/keys.h"
#include "certification/series.h"
#include "certification/seriesregistrar.h"
#include "documents/effects.h"
#include "frame/company/company.h"
#include "frame/links.h"
#include "frame/start/session.h"
#include "masterdata/articles/article.h"
#include "masterdata/clients/client.h"
#include "masterdata/suppliers/supplier.h"
#include "sales/articleline.h"
#include "sales/import/importedlines.h"
#include "sales/salelines.h"
#include "sales/saleposting.h"
#include "tests/sales/scriptedask.h"
#include "tests/support/screentest.h"

#include <QTemporaryDir>

// The small business of all tests that need documents, which it issues through the program's own routines:
//
//     const int invoice = Issue(ClientType::Invoice, bakery, {{hammer, 2}, {bread, 10, 0.25}});
//     SetDay({2026, 4, 1});
//     TSale note = Draft(ClientType::CreditNote, bakery, {});
//     TakeLines(note, invoice, {1});
//     Issue(note);
//
// It starts on 2 March 2026 at ten o'clock, by the server's clock, with the supervisor at work.
class BusinessTest : public ScreenTest
{
public:
    struct TItem
    {
        int article = 0;
        long double quantity = 1;
        std::optional<long double> price = {};  // instead of the price list's
        long double discount = 0;
        int batch = 0;
    };

    // Rows of IVAS.
    static constexpr int Reduced = 1, Intermediate = 2, Normal = 3, Exempt = 10, NotTaxed = 17;

protected:
    BusinessTest()
    {
        qputenv("MERCALO_DATA", dataFolder.path().toUtf8());
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
        LoadCompany(1);
        EXPECT_EQ(EnsureInstallationKeys(), "");
        spareSeries = AddSeries("02", SeriesKind::Normal);
        SetDay({2026, 3, 2});

        hammer = AddArticle("MARTELO", "Martelo de orelhas", 10, Normal, {{"REFERENCIA_COD_BARRAS", "5601234567892"}});
        bread = AddArticle("PAO", "Pão de mistura", 2, Reduced);
        wine = AddArticle("VINHO", "Vinho tinto", 5, Intermediate);
        repair = AddArticle("REPARACAO", "Reparação", 30, Normal, {{"MOVIMENTA_STOCK", false}, {"TIPO_ARTIGO", "S"}});
        bakery = AddClient("Padaria Central", "501964843");
        garage = AddClient("Oficina do Largo", "245678905", {{"CODIGO_COND_PAG", 2}});
        TSupplier card = NewSupplier();
        card.name = "Armazéns do Norte";
        card.taxNumber = "502011475";
        supplier = WriteSupplier(card);
    }
    ~BusinessTest() override
    {
        SetServerClock({});
        Links() = {};
        SetCurrentUser(0);
        qunsetenv("MERCALO_DATA");
    }

    // Moves the server's clock, and has a series registered for every type in that year: series 1, "01", or the spare
    // one for the types that the tax authority cannot tell from another.
    void SetDay(const QDate &day, const QTime &time = {10, 0})
    {
        SetServerClock([now = QDateTime(day, time)] { return now; });
        if (!ATCUDInForce(day) || !m_registeredYears.insert(day.year()).second)
            return;
        for (const TRow &row : ReadRows("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 ORDER BY 1")) {
            const int type = row.Int("CODIGO_TIPO");
            if (SeriesClass(type))
                Register(RefuseTypeInSeries(type, 1, day.year()).isEmpty() ? 1 : spareSeries, type, day.year());
        }
    }
    static int AddSeries(const QString &code, int kind)
    {
        return InsertRow("DOC_SERIES", {{"SRS_ID_EMPRESA", 1}, {"SRS_CODIGO", code}, {"SRS_TIPO", kind}}, "SRS_ID");
    }
    static void Register(int series, int type, int year = 2026)
    {
        TManualRegistrar registrar(QString::asprintf("JF%02dT%02dS%d", year % 100 + 20, type + 20, series + 1)
                                       .replace('0', 'X')
                                       .replace('1', 'Y'));
        EXPECT_EQ(RegisterSeries(registrar, series, type, year), "");
    }
    // Such as {{"IVA_INC", true}}.
    static void SetCompany(const TParams &columns)
    {
        UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}}, columns);
        LoadCompany(1);
    }

    // With a stock of 100 and no cost. The columns are set afterwards.
    static int AddArticle(const QString &reference, const QString &description, double price, int vat = Normal,
                          const TParams &columns = {})
    {
        TArticle article = NewArticle();
        article.reference = reference;
        article.description = description;
        article.unitId = 1;
        article.vatId = vat;
        article.prices[0].SetPrice1(price, Company().exchangeRate);
        const int id = SaveArticle(article);
        TParams changes{{"STOCK_EXISTENTE", 100}};
        changes.Add(columns);
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", id}}, changes);
        return id;
    }
    static int AddPriceList(const QString &name)
    {
        return InsertRow("PRECARIO", {{"ID_EMPRESA", 1}, {"PRECO_DESCRICAO", name}}, "ID_PRECO");
    }
    static int AddComposite(const QString &name, TComposite kind, const std::vector<std::pair<int, double>> &components)
    {
        const int id = AddArticle(name.toUpper(), name, 7, Normal, {{"TIPO_COMPOSTO", kind}});
        for (const auto &[article, quantity] : components)
            AddComponent(id, article, quantity);
        return id;
    }
    static void AddComponent(int composite, int article, double quantity)
    {
        InsertRow(
            "COMPOSTO",
            {{"ID_EMPRESA", 1}, {"CODIGO_REFERENTE", composite}, {"ID_ARTIGO", article}, {"QUANTIDADE", quantity}});
    }
    // The kind is "ER" or "EV".
    static void AddEcoTax(int article, const QString &kind, const QString &code, double value)
    {
        const int tax = InsertRow("TAXAS_RECICL",
                                  {{"TXR_ID_EMPRESA", 1},
                                   {"TXR_TTXR_ID", kind},
                                   {"TXR_CODIGO", code},
                                   {"TXR_DESCR", code},
                                   {"TXR_VALOR_UNIT", value},
                                   {"TXR_IVA_ID", Normal}},
                                  "TXR_ID");
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}}, {{"ART_" + kind + "_TXR_ID", tax}});
    }
    // In Coimbra, without a credit limit.
    static int AddClient(const QString &name, const QString &taxNumber = FinalConsumerNIF, const TParams &columns = {})
    {
        TClient client = NewClient();
        client.name = name;
        client.taxNumber = taxNumber;
        client.office = client.delivery = {"Rua Direita, " + QString::number(client.number), "Coimbra", "3000-140"};
        const int code = WriteClient(client);
        if (!columns.isEmpty())
            UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", code}}, columns);
        return code;
    }

    // A sale that is ready to be issued. Client 0 is the final consumer.
    TSale Draft(TClientType type, int client, const std::vector<TItem> &items, const TNewSale &how = {})
    {
        TSale sale = NewSale({type, how.recoveryDate, how.isTemplate}, ask);
        if (client != 0)
            Carrega_Cliente(sale, client, ask);
        for (const TItem &item : items) {
            const TInsertedLine inserted =
                InsertArticleLine(sale, {.key = {item.article, item.batch}, .quantity = item.quantity}, ask);
            EXPECT_EQ(Outcome(inserted.refusal), "ok");
            if (!item.price && item.discount == 0)
                continue;
            TDocLine line = sale.doc.lines.rows.at(inserted.row);
            line.price.first = item.price.value_or(line.price.first);
            line.discounts[0] = item.discount;
            EXPECT_EQ(Outcome(PutSaleLine(sale, inserted.row, line, ask)), "ok");
        }
        return sale;
    }
    // Imports the first open lines of a document with these quantities, or all that is open in it: the lines alone,
    // without the questions and the line that names their source.
    void TakeLines(TSale &sale, int source, const std::vector<long double> &quantities = {})
    {
        const TSourceDoc from = LoadSourceDoc(Stored(source).type, source).value();
        QList<int> chosen;
        for (const TDocLine &line : from.doc.lines.rows) {
            if (line.quantity > line.imported && chosen.size() < std::ssize(quantities))
                chosen << line.code;
        }
        int row = int(sale.doc.lines.rows.size());
        EXPECT_EQ(Outcome(Importa_Linhas(sale, from, chosen, ask)), "ok");
        for (const long double quantity : quantities) {
            TDocLine line = sale.doc.lines.rows.at(row);
            line.quantity = quantity;
            EXPECT_EQ(Outcome(PutSaleLine(sale, row, line, ask)), "ok");
            row += quantity != 0;
        }
    }

    // These answer the document's code.
    int Issue(TSale sale)
    {
        EXPECT_EQ(Outcome(IssueSale(sale, ask)), "ok");
        return sale.doc.code;
    }
    int Issue(TClientType type, int client, const std::vector<TItem> &items)
    {
        return Issue(Draft(type, client, items));
    }
    // What a cancellation does to everything but the document itself.
    static void Undo(int code)
    {
        TPostingLocks locks;
        AddLocks(locks, Stored(code));
        EXPECT_FALSE(RunPosting(locks, [code](const QDateTime &) {
            UndoEffects(Stored(code));
            return TVerdict();
        }));
    }

    static TClientDoc Stored(int code) { return LoadClientDoc(code).value(); }
    static double Stock(int article) { return LoadArticle(article).value().stock; }
    static double CreditInUse(int client) { return double(LoadClient(client).value().creditInUse); }

    QTemporaryDir dataFolder;
    TScriptedAsk ask;
    int spareSeries = 0;
    int hammer = 0;  // 10.00 at 23 %, with a barcode
    int bread = 0;   // 2.00 at 6 %
    int wine = 0;    // 5.00 at 13 %
    int repair = 0;  // 30.00 at 23 %, a service without stock
    int bakery = 0;  // pays at once
    int garage = 0;  // pays in 30 days
    int supplier = 0;

private:
    std::set<int> m_registeredYears;
};
