/*
 * Writes article prices into a price list and sets or clears the marks that go with them.
 * AddToSheet, RemoveFromSheet and CorrectSheetPrice check their input and then hand a change for
 * one article to ChangeArticles, which runs it in postings of at most 100 articles. The origin
 * decides the path: when it is CostPrice, prices are written but no mark is touched.
 */
#include "purchases/campaigns/pricesheet.h"

#include "documents/posting.h"
#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/forms/progress.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/articleprices.h"

// So many articles at a time are kept from the tills.
static constexpr qsizetype ArticlesPerPosting = 100;

// Each group is a posting of its own, so 250 articles go as 100, 100 and 50. A refusal or a cancel
// ends the loop, and nothing here takes back the groups already done.
static TVerdict ChangeArticles(const QList<int> &articles, const std::function<void(int article)> &change)
{
    std::optional<TProgress> progress;
    if (articles.size() > 5 * ArticlesPerPosting)
        progress.emplace("Total:", QString(), TProgress::CanCancel);
    for (qsizetype done = 0; done < articles.size(); done += ArticlesPerPosting) {
        if (progress) {
            // With 600 articles the steps are 0, 16, 33, 50, 66 and 83 percent.
            progress->Step(int(done * 100 / articles.size()));
            // The refusal carries no text, which lets the caller tell a cancel from a refusal it
            // has to show.
            if (progress->Cancelled())
                return TRefusal{};
        }
        const QList<int> some = articles.mid(done, ArticlesPerPosting);
        const auto changeThem = [&](const QDateTime &) {
            std::ranges::for_each(some, change);
            return TVerdict();
        };
        if (const TVerdict refusal = RunPosting({.articles = {some.begin(), some.end()}}, changeThem))
            return refusal;
    }
    return {};
}

// The row is made where older data lack it.
static void WritePrice(const TPriceSheet &sheet, int article, long double price)
{
    // The row is found by article and price list alone; the company is written but not compared.
    ExecSQL(
        "UPDATE OR INSERT INTO PRECARIOS"
        " (ID_EMPRESA, CODIGO_PRECO, CODIGO_PRECARIO, PRECO_DESCRICAO, PRECO_MOEDA1, PRECO_MOEDA2)"
        " VALUES (:EMPRESA, :ARTIGO, :PRECARIO, (SELECT PRECO_DESCRICAO FROM PRECARIO WHERE ID_PRECO = :PRECARIO),"
        " :PRECO1, :PRECO2)"
        " MATCHING (CODIGO_PRECO, CODIGO_PRECARIO)",
        {{"EMPRESA", CurrentCompanyId()},
         {"ARTIGO", article},
         {"PRECARIO", sheet.target},
         {"PRECO1", price},
         {"PRECO2", price * Company().exchangeRate}});
    UpdateCompositePrices(article);
}

static void Calcula_Preco(const TPriceSheet &sheet, int article, long double discount)
{
    const auto row = ReadRow(
        "SELECT A.ULTIMO_PRECO_CUSTO1, A.ARTIGO_SALDO, A.ARTIGO_CAMPANHA, P.PRECO_MOEDA1"
        " FROM ARTIGOS A"
        " LEFT JOIN PRECARIOS P ON P.CODIGO_PRECO = A.ID_ARTIGO AND P.CODIGO_PRECARIO = :PRECARIO"
        " WHERE A.ID_ARTIGO = :ARTIGO",
        {{"ARTIGO", article}, {"PRECARIO", sheet.origin}});
    if (!row || (sheet.MarksArticles() && (row->Flag("ARTIGO_SALDO") || row->Flag("ARTIGO_CAMPANHA"))))
        return;
    const long double base = row->Number(sheet.MarksArticles() ? "PRECO_MOEDA1" : "ULTIMO_PRECO_CUSTO1");
    // A base of 80 with a discount of 25 gives 60; a discount of -25 gives 100.
    WritePrice(sheet, article, base - base * discount / 100);
    if (sheet.MarksArticles())
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}},
                  {{sheet.MarkColumn(), true}, {sheet.ListColumn(), sheet.target}});
}

TVerdict AddToSheet(const TPriceSheet &sheet, const QList<int> &articles, long double discount)
{
    // CostPrice is -1 and so counts as a chosen origin; 0 alone means that nothing was chosen.
    if (sheet.origin == 0 || sheet.target == 0)
        return TRefusal{"Tem de escolher o Preço de Origem e o Preço de Destino para Poder Calcular.",
                        sheet.origin == 0 ? "PRECARIO" : "PRECARIOS"};
    if (discount > 100)
        return TRefusal{"O desconto não pode ser superior a 100%.", "DESCONTO"};
    return ChangeArticles(articles, [&](int article) { Calcula_Preco(sheet, article, discount); });
}

TVerdict RemoveFromSheet(const TPriceSheet &sheet, const QList<int> &articles)
{
    if (!sheet.MarksArticles())
        return {};
    return ChangeArticles(articles, [&](int article) {
        // The list column keeps its old value, so membership has to be read from the mark as well
        // as the list.
        ExecSQL("UPDATE ARTIGOS SET " + sheet.MarkColumn() + " = 'N' WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", article}});
    });
}

TVerdict CorrectSheetPrice(const TPriceSheet &sheet, int article, long double price)
{
    constexpr int TypedDecimals = 4;
    if (price < 0)
        return TRefusal{"O preço não pode ser negativo."};
    return ChangeArticles({article}, [&](int) { WritePrice(sheet, article, VarRound(price, TypedDecimals)); });
}
