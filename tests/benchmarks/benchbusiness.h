/*
 * Prepares a disposable database in which sales can be written and issued, and holds the helpers
 * that time such work. Open copies a database or has a young one made, connects to the copy, sets
 * the user and the company through StartWork and registers the series that cannot be used yet. It
 * has to return an empty text before sales are written. The helpers share one ask, which answers
 * without a user, and one dice for the random choices.
 */
#pragma once

#include "certification/keys.h"
#include "certification/lastdocs.h"
#include "certification/series.h"
#include "certification/seriesregistrar.h"
#include "frame/company/company.h"
#include "frame/start/session.h"
#include "masterdata/clients/client.h"
#include "platform/database/createdatabase.h"
#include "sales/articleline.h"
#include "sales/saleposting.h"

#include <ctime>
#include <random>

// A copy of a database in which documents can be issued, for the benchmarks that do.

// Somebody who agrees to everything.
class TYesAsk : public TLineAsk, public TIssueAsk
{
public:
    void Tell(const QString &, Tone) override {}
    bool Confirm(const QString &, Preset) override { return true; }
    std::optional<QString> Input(const QString &, const QString &, int) override { return {}; }
    bool Authorise(const QString &) override { return true; }
    // Takes the company's own rate, so LoadCompany must have run before a line asks for one.
    int ChooseVATRate(long double) override { return Company().vatId; }
    // An empty answer here and in the next two means that nothing was chosen.
    std::optional<long double> ChoosePrice(int) override { return {}; }
    std::optional<TArticleKey> ChooseAlternative(const std::vector<TArticleKey> &) override { return {}; }
    QStringList ChooseSerialNumbers(const TDocLine &) override { return {}; }
    Answer AskYesOrCancel(const QString &, bool) override { return Answer::No; }
    bool AcceptWarnings(const QString &) override { return true; }
};

inline TYesAsk ask;
// The seed is fixed, so on the same data each run draws the same articles and clients and the
// figures can be compared.
inline std::mt19937 dice(1);

// Leaves the main connection open on the new database; Open closes it before it goes on.
inline void MakeYoungDatabase(const QString &path)
{
    CreateDatabase({.database = path});
    TDatabase::Main().Connect({.database = path});
    SetCurrentCompanyId(1);
    TTransaction transaction;
    UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}}, {{"CONTRIBUINTE", "500000000"}, {"ESP_FISCAL", 1}});
    for (int i = 1; i <= 20'000; ++i) {
        const QString number = QString::number(i);
        // The barcode has 13 digits and differs for each article: number 7 gives 5600000000007.
        // ART_IVA_ID goes round 1 to 3, so article 1 gets 2, article 2 gets 3 and article 3 gets
        // 1.
        InsertRow("ARTIGOS", {{"ID_EMPRESA", 1},
                              {"CODIGO_ARTIGO", i},
                              {"REFERENCIA", "A" + number},
                              {"REFERENCIA_COD_BARRAS", "560" + number.rightJustified(10, '0')},
                              {"DESCRICAO", "Artigo " + number},
                              {"DESCRICAO_ABREVIADA", "Artigo " + number},
                              {"ART_IVA_ID", 1 + i % 3}});
    }
    // Spreads the prices from 0.37 to 49.37: a CODIGO_PRECO of 50 gives 0.37 and 99 gives 49.37.
    // Only rows that exist by now are priced.
    ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 0.37 + MOD(CODIGO_PRECO, 50)");
    for (int i = 1; i <= 500; ++i) {
        TClient client = NewClient();
        client.name = "Cliente " + QString::number(i);
        WriteClient(client);
    }
    transaction.Commit();
}

// Needs the main database connected. The answer is empty on success; a problem with the keys is
// handed back, and the last documents are then not accepted.
inline QString StartWork()
{
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    const QString problem = EnsureInstallationKeys();
    // The volume's documents were written past the program.
    if (problem.isEmpty())
        AcceptLastDocs();
    return problem;
}

// Answers an empty text when the copy is ready, otherwise what went wrong. The original is only
// read, and when it does not exist a young database is made under the copy's name. QFile::copy
// does not overwrite, so the copy must not exist yet.
inline QString Open(const QString &original, const QString &copy)
{
    if (!QFile::exists(original))
        MakeYoungDatabase(copy);
    else if (!QFile::copy(original, copy))
        return "The database cannot be copied.";
    // The copy itself is on the disk before anything is timed.
    QProcess::execute("sync", {copy});
    // After MakeYoungDatabase the main connection is still open on this file. Forced writes are
    // set between two connections, and they make the engine write its pages through to the disk,
    // so the timed commits pay for it.
    TDatabase::Main().Disconnect();
    TDatabase::SetForcedWrites({.database = copy}, true);
    TDatabase::Main().Connect({.database = copy});
    // Rows that have the value already are left out, which spares writing new versions of them.
    ExecSQL("UPDATE CLIENTES SET SITUACAO_CREDITO = 4 WHERE SITUACAO_CREDITO <> 4");
    if (const QString problem = StartWork(); !problem.isEmpty())
        return problem;
    const QDate today = ServerNow().date();
    // With more than one to choose from, a new sale looks for the one that was used last.
    for (const TRow &row : ReadRows("SELECT SRS_ID FROM DOC_SERIES WHERE SRS_ID_EMPRESA = 1 AND SRS_TIPO = 0")) {
        const int series = row.Int("SRS_ID");
        // Each series gets a code of its own: series 0 is registered with JFBENCHX1, series 4 with
        // JFBENCHX5.
        TManualRegistrar registrar("JFBENCHX" + QString::number(series + 1));
        // No problem means that the series can be used today, so a registration that came with the
        // copy is kept.
        if (FindSeriesRegistration(ClientType::Invoice, series, today).problem.isEmpty())
            continue;
        if (const QString problem = RegisterSeries(registrar, series, ClientType::Invoice, today.year());
            !problem.isEmpty())
            return problem;
    }
    return {};
}

// Answers how many a second.
template <class Work>
double Measure(const char *what, int count, Work work)
{
    QElapsedTimer timer;
    timer.start();
    const std::clock_t started = std::clock();
    for (int i = 0; i < count; ++i)
        work(i);
    // The loop is timed as a whole and then divided, so count must not be 0. For example, 20 calls
    // in 50 ms are 2.5 ms each, and the answer is 1000 / 2.5 = 400 a second.
    const double each = double(timer.nsecsElapsed()) / 1e6 / count;
    std::printf("%-34s %8.3f ms each, %8.3f of the processor\n", what, each,
                1e3 * double(std::clock() - started) / CLOCKS_PER_SEC / count);
    return 1e3 / each;
}

// The rows must not be empty, as their number is the divisor. The answer refers into them and is
// valid only as long as they are.
inline const TRow &AnyOf(const std::vector<TRow> &rows)
{
    return rows[dice() % rows.size()];
}

// Takes the first match, so the code must belong to an article under the referenceKind the sale
// has at that moment.
inline void Scan(TSale &sale, const QString &code)
{
    InsertArticleLine(sale, {.key = FindSaleArticles(sale, code).matches.at(0)}, ask);
}
