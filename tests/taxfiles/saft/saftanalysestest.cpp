/*
 * Checks the March figures of the SAF-T summary and of the analysis windows against a few
 * documents issued into a test database. Each test issues its documents first and then asks for
 * the text, the rows or a window. Handlers queued in answers deal with the windows, so they have
 * to be queued before ShowSaftAnalysis, in the order in which the windows open.
 */
#include "printing/preview/grlimpres.h"
#include "receivables/cancel.h"
#include "taxfiles/saft/saftanalyses.h"
#include "taxfiles/saft/saftsummary.h"
#include "tests/sales/business.h"
#include "tests/support/eventually.h"
#include "tests/taxfiles/shownlist.h"

#include <QLabel>

using namespace ClientType;
using SaftAnalysesTest = BusinessTest;

static const TPeriod March = MonthPeriod(2026, 3);

TEST_F(SaftAnalysesTest, AllAgreeOnWhatWasSold)
{
    const int invoice = Issue(Invoice, bakery, {{hammer, 10, {}, 10}, {bread, 5}});
    TSale note = Draft(CreditNote, bakery, {});
    // Of the invoice's 90 for hammers and 10 for bread, one hammer at its discounted price of 9
    // goes back: 9,00 of debit, or 11.07 with VAT.
    TakeLines(note, invoice, {1});
    Issue(note);
    TSale named = Draft(SimplifiedInvoice, 0, {{wine, 4}});
    named.doc.name = "Rui D'Ávila";
    named.doc.taxNumber = "502011475";
    Issue(named);
    Issue(Quote, bakery, {{wine}});
    // Counts as the one cancelled document of the four, but adds nothing to the amounts.
    EXPECT_EQ(Outcome(PostCancellation(Issue(Invoice, garage, {{hammer}}), TSentTransports::Cancelled, "Engano")),
              "ok");
    SetDay({2026, 4, 1});
    Issue(Invoice, garage, {{hammer}});

    const QString summary = SaftSummary(March);
    for (const char *line : {"documentos: 4 (1 anulados)", "crédito: 120,00", "débito.: 9,00", "artigos...: 5"})
        EXPECT_TRUE(summary.contains(line)) << line << '\n' << qPrintable(summary);

    // The values stand in text order, 100 before 20. The ABC lists take the credit note off: 120 -
    // 9 = 111 in total, 100 - 9 = 91 for the bakery and 90 - 9 = 81 for the hammers.
    const std::tuple<TSaftAnalysis, const char *, const char *, TColumnTexts> lists[] = {
        {TSaftAnalysis::Clients,
         "de clientes",
         "120,00",
         {{"NCRED", {"0", "0", "100", "20"}}, {"NDEB", {"0", "0", "0", "9"}}}},
        {TSaftAnalysis::Articles, "de artigos", "120,00", {{"NCRED", {"0", "0", "10", "20", "90"}}}},
        {TSaftAnalysis::Documents,
         "de documentos",
         "120,00",
         {{"VTOTI_CRE", {"0", "100", "20"}}, {"VTOT_DEB", {"0", "0", "11.07"}}}},
        {TSaftAnalysis::ClientsABC, "/ cliente", "111,00", {{"VALOR", {"0", "0", "20", "91"}}}},
        {TSaftAnalysis::ArticlesABC, "/ artigo", "111,00", {{"VALOR", {"0", "0", "10", "20", "81"}}}},
    };
    for (const auto &[analysis, title, total, columns] : lists) {
        answers.Expect(title, [&](QWidget *window) {
            Sees(columns)(window);
            ASSERT_EVENTUALLY(window->findChild<QLabel *>("lbTotais")->text().contains(total));
        });
        ShowSaftAnalysis(analysis, March, nullptr);
    }
}

TEST_F(SaftAnalysesTest, TheSummarySaysHowManyLinesAreTextThatTheFileLeavesOut)
{
    TSale sale = Draft(Invoice, bakery, {{hammer}});
    const int kit = AddComposite("Cesto", TComposite::AtSale, {{bread, 2}, {wine, 1}});
    ASSERT_GE(InsertArticleLine(sale, {.key = {kit}, .quantity = 3}, ask).row, 0);
    Issue(sale);
    const QString summary = SaftSummary(March);
    // The title, and the blank line below the components.
    EXPECT_TRUE(summary.contains("linh. doc.: 5 (0 anuladas); 2 de texto")) << qPrintable(summary);
}

TEST_F(SaftAnalysesTest, ASummaryThatCannotBeReadIsNotShownWithZeros)
{
    const int invoice = Issue(Invoice, bakery, {{hammer}});
    // A discount of minus 900 percent makes ten times 1e308, more than a double can hold, so the
    // query fails.
    UpdateRow("DOC_DUMP_CLI", {{"CODIGO_DOCUMENTO", invoice}}, {{"SUB_TOTAL1", 1e308}, {"DESCONTO", -900}});
    EXPECT_THROW(SaftSummary(March), EDatabaseError);
}

TEST_F(SaftAnalysesTest, EachRowOpensItsOwnDocuments)
{
    Issue(Invoice, bakery, {{hammer, 3}, {bread, 5}});
    Issue(Invoice, garage, {{hammer, 2}});
    // The invoice outlives its client: its 20 must still show among the hammer's documents.
    ExecSQL("DELETE FROM CLIENTES WHERE CODIGO_CLIENTE = :CLIENTE", {{"CLIENTE", garage}});
    // Both buyers have one tax number, so only the name tells them apart: the first one's
    // documents must show 20, not 25 with the other's bottle.
    for (const auto &[name, bottles] : {std::pair{"Rui D'Ávila", 4}, {"Ana", 1}}) {
        TSale named = Draft(SimplifiedInvoice, 0, {{wine, double(bottles)}});
        named.doc.name = name;
        named.doc.taxNumber = "502011475";
        Issue(named);
    }
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", Issue(SimplifiedInvoice, 0, {{wine, 3}})}}, {{"CLIENTE_NOME", ""}});

    for (const auto &[name, base] : {std::pair{"Rui D'Ávila", "20"}, {"Desconhecido", "15"}}) {
        answers.Expect("de clientes", OpensDetail("NOME", name));
        answers.Expect("Documentos do cliente", Sees({{"VTOTI_CRE", {base}}}));
        ShowSaftAnalysis(TSaftAnalysis::Clients, March, nullptr);
    }
    answers.Expect("de clientes", OpensDetail("CODIGO_CLIENTE", bakery));
    answers.Expect("Documentos do cliente", OpensDetail("CODIGO_CLIENTE", bakery));
    answers.Expect("Detalhe", [](QWidget *window) {
        EXPECT_EQ(GrlImpres->GrlPrinterSet(QPageLayout::Portrait), QPageLayout::Portrait);
        Sees({{"VALLIN", {"10", "30"}}})(window);
    });
    ShowSaftAnalysis(TSaftAnalysis::Clients, March, nullptr);
    answers.Expect("de artigos", OpensDetail("ID_ARTIGO", hammer));
    answers.Expect("Documentos do artigo", Sees({{"VALCRE", {"20", "30"}}}));
    ShowSaftAnalysis(TSaftAnalysis::Articles, March, nullptr);
}

TEST_F(SaftAnalysesTest, ClassesFollowTheShares)
{
    // They add up to 1000. By falling value, 500 and 300 reach 80 percent and are A, 100 reaches
    // 90 and is B, 60 and 40 are C; the last three letters belong to rows after these five.
    for (const int value : {60, 500, 40, 300, 100})
        Issue(Invoice, AddClient(QString::number(value)), {{repair, 1, value}});
    QString classes;
    for (const TRow &row :
         ReadRows(SaftAnalysisStatement(TSaftAnalysis::ClientsABC, March) + " ORDER BY VALOR DESC", {{"EMPRESA", 1}}))
        classes += row.Text("ABC");
    EXPECT_EQ(classes, "AABCCBBB");
}
