/*
 * Gives article tests a signed-in user, a loaded company and short ways to create the rows they
 * need. AddArticle and Change go through the program's own SaveArticle, while SetColumns writes to
 * the table past it, so a test can choose between a regular save and a bare change of columns. The
 * other helpers insert directly and mostly return the new key for use in later rows.
 */
#pragma once

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "masterdata/articles/article.h"
#include "tests/support/screentest.h"

// A company whose articles are made by the program's own routines.
class ArticleTest : public ScreenTest
{
protected:
    static constexpr int NormalVAT = 3;  // 23 %

    void SetUp() override
    {
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
        SetCompany({{"TAXA_IVA", NormalVAT}});
    }
    void TearDown() override { SetCurrentUser(0); }

    // The row is written before the company is loaded again, so the session works with the new
    // columns; a test calls this before opening the card that should see them.
    static void SetCompany(const TParams &columns)
    {
        UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}}, columns);
        LoadCompany(1);
    }

    // The callback runs after the defaults are set and may replace them, the description included.
    // Returns the id of the saved article.
    static int AddArticle(const QString &reference, const std::function<void(TArticle &)> &fill = {})
    {
        TArticle article = NewArticle();
        article.reference = reference;
        article.description = "Artigo " + reference;
        if (fill)
            fill(article);
        return SaveArticle(article);
    }
    static void Change(int id, const std::function<void(TArticle &)> &change)
    {
        // The loaded state is kept beside the edited copy, and SaveArticle gets both, so it can
        // tell what the callback changed.
        const TArticle loaded = LoadArticle(id).value();
        TArticle article = loaded;
        change(article);
        SaveArticle(article, loaded);
    }
    // As another part of the program, or another workstation, would.
    static void SetColumns(int id, const TParams &columns) { UpdateRow("ARTIGOS", {{"ID_ARTIGO", id}}, columns); }
    static TRow Stored(int id)
    {
        return ReadRow("SELECT * FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", id}}).value();
    }
    static double Price(int id, int priceList = 1) { return LoadArticlePrice(id, priceList).value().price1; }

    static int AddPriceList(const QString &name)
    {
        return InsertRow("PRECARIO", {{"ID_EMPRESA", 1}, {"PRECO_DESCRICAO", name}}, "ID_PRECO");
    }
    static int AddMarginType(const std::map<int, TMargin> &byPriceList)
    {
        const int id = InsertRow("MARGEM", {{"ID_EMPRESA", 1}, {"DESCRICAO", "Retalho"}}, "ID_MARGEM");
        // The rows per price list are updated, not inserted, so a list has to be added before the
        // margin type that prices it. A list missing from the map gets no margin here.
        for (const auto &[priceList, margin] : byPriceList)
            UpdateRow("MARGENS", {{"ID_MARGEM", id}, {"ID_PRECARIO", priceList}},
                      {{"VALOR", margin.amount}, {"PERCENTAGEN", margin.percent}});
        return id;
    }
    static int AddRecyclingTax(const QString &kind, double value, int vatId)
    {
        // Kind and value make up the code, so "A" with 0.5 gives "A0.5", and repeating both
        // repeats the code.
        const QString code = kind + QString::number(value);
        return InsertRow("TAXAS_RECICL",
                         {{"TXR_ID_EMPRESA", 1},
                          {"TXR_TTXR_ID", kind},
                          {"TXR_CODIGO", code},
                          {"TXR_DESCR", "Taxa " + code},
                          {"TXR_VALOR_UNIT", value},
                          {"TXR_IVA_ID", vatId}},
                         "TXR_ID");
    }
    static int AddBatchType(const QString &name)
    {
        return InsertRow("LOTES_CAB", {{"ID_EMPRESA", 1}, {"DESC_LOTES", name}}, "ID_LOTES");
    }
    // Selling and buying come later in the order of the folders, so a document of one line is written here.
    static void AddDocument(const QString &side, const TParams &header, TParams line)
    {
        TParams columns{{"ID_EMPRESA", 1}, {"CODIGO_TIPO", 1}, {"CODIGO_ESTADO", 1}};
        // The header comes after the defaults and replaces them where both name a column, as with
        // a type of 5 for a quote.
        columns.Add(header);
        // The header row goes in first because the line needs its key. A side of "CLI" writes to
        // DOC_CAB_CLI and DOC_DUMP_CLI.
        line.Set("CODIGO_DOCUMENTO", InsertRow("DOC_CAB_" + side, columns, "CODIGO_DOCUMENTO"));
        InsertRow("DOC_DUMP_" + side, line);
    }
};
