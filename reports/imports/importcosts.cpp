/*
 * Stores the import expenses of an order as client documents and works out what its goods cost
 * once those expenses are spread over them. ImportExpenses sums what AddImportExpense has stored;
 * LandedCosts divides that sum over the lines and, with the stock from StocksBeforeDelivery,
 * proposes the next cost of each article. The proposal changes nothing until it is handed to
 * ApplyLandedCosts. Whatever writes goes through RunPosting, which is told beforehand what to
 * lock.
 */
#include "reports/imports/importcosts.h"

#include "documents/clientdoc.h"
#include "documents/posting.h"
#include "frame/start/session.h"
#include "purchases/costprices.h"

TVerdict AddImportExpense(int order, const QString &description, long double amount)
{
    // Refused before a posting is opened. A negative amount passes and lowers the sum that
    // ImportExpenses returns.
    if (amount == 0)
        return TRefusal{"Valor a Liquidar tem que ser positivo ou negativo", "FValor"};
    constexpr TClientType type = ClientType::ImportExpense;
    // The numbering of this type is named among the locks because the next number is read below as
    // the highest plus one; two postings side by side could otherwise arrive at the same number.
    return RunPosting({.numbering = {type}}, [&](const QDateTime &now) {
        TClientDoc doc{.type = type, .state = DocState::Closed, .issueDate = now.date(), .dueDate = now.date()};
        // The pricing has to be in place first: InBoth on the next line uses it to give the amount
        // in both currencies.
        doc.lines.pricing = CompanyPricing();
        doc.totals.total = doc.lines.pricing.InBoth(amount);
        // With no lines to carry a text, the description travels in the cheque number. The order
        // goes in as the associated document, by which ImportExpenses finds the expense again.
        doc.cheque.number = description;
        doc.associated = order;
        NoteIssuer(doc, now);
        // Over no rows MAX is NULL, which converts to 0, so the first expense of a company gets
        // number 1.
        doc.issue.number =
            ReadValue("SELECT MAX(NUMERO) FROM DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO",
                      {{"EMPRESA", CurrentCompanyId()}, {"TIPO", type}})
                .toLongLong()
            + 1;
        InsertClientDoc(doc);
        return TVerdict();
    });
}

TVerdict DeleteImportExpense(int expense)
{
    return RunPosting({.clientDocs = {expense}}, [expense](const QDateTime &) {
        // The type in the condition keeps a number that belongs to another kind of client document
        // from deleting it.
        ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC AND CODIGO_TIPO = :TIPO",
                {{"DOC", expense}, {"TIPO", ClientType::ImportExpense}});
        return TVerdict();
    });
}

TMoney ImportExpenses(int order)
{
    // An aggregate without GROUP BY yields one row even when nothing matches, so value() has a row
    // to take; the sums in it are then NULL.
    const TRow sums = ReadRow(
                          "SELECT SUM(VALOR_TOTAL1) AS TOTAL1, SUM(VALOR_TOTAL2) AS TOTAL2 FROM DOC_CAB_CLI"
                          " WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO AND DOC_ASS = :ENCOMENDA",
                          {{"EMPRESA", CurrentCompanyId()}, {"TIPO", ClientType::ImportExpense}, {"ENCOMENDA", order}})
                          .value();
    return {sums.Number("TOTAL1"), sums.Number("TOTAL2")};
}

// By article. The goods of the order must not weigh in a second time once they have come.
static std::map<int, long double> StocksBeforeDelivery(int order)
{
    // Takes the stock kept in CUSTOS_ANTERIORES, less the quantities whose lines did not move
    // stock themselves, or else today's stock less the whole delivered quantity. With 50 in stock
    // today, 20 of them from this order and nothing kept, the result is 30. Articles not yet
    // delivered are absent from the map.
    std::map<int, long double> stocks;
    for (const TRow &row :
         ReadRows("SELECT L.ID_ARTIGO, COALESCE(MAX(C.STOCK) - SUM(IIF(L.MOVIMENTA_STOCK = 'S', 0, L.QUANTIDADE)),"
                  " MAX(A.STOCK_EXISTENTE) - SUM(L.QUANTIDADE)) AS STOCK FROM DOC_CAB_FORN D"
                  " JOIN DOC_DUMP_FORN L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND "
                      + GivesCost() + " JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO"
                      + " LEFT JOIN CUSTOS_ANTERIORES C ON C.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                      + " AND C.ID_ARTIGO = L.ID_ARTIGO"
                      + " WHERE D.DOC_REF = :ENCOMENDA AND D.CODIGO_TIPO <> :PAGAMENTO AND D.CODIGO_ESTADO <> :ANULADO"
                      + " GROUP BY L.ID_ARTIGO",
                  {{"ENCOMENDA", -order}, {"PAGAMENTO", SupplierType::Payment}, {"ANULADO", DocState::Cancelled}}))
        stocks[row.Int("ID_ARTIGO")] = row.Number("STOCK");
    return stocks;
}

std::optional<std::vector<TLandedCost>> LandedCosts(int order)
{
    const auto header = LoadClientDocHeader(order);
    // The value in currency 1 is the divisor of the first share, so an order without one yields no
    // result instead of a division by zero.
    if (!header || header->totals.gross.first == 0)
        return {};
    const TMoney expenses = ImportExpenses(order);
    const TMoney &value = header->totals.gross;
    // Expense per unit of order value. Expenses of 200 on an order of 1000 give 0.2; a line of 10
    // at 50, with a subtotal of 500, then lands at 50 + 0.2 * 500 / 10 = 60.
    const long double share1 = expenses.first / value.first;
    // A small order may round to nothing in the second currency.
    const long double share2 = value.second == 0 ? share1 : expenses.second / value.second;
    const TCostMethod method = CompanyCostMethod();

    std::vector<TLandedCost> costs;
    const auto stocks = StocksBeforeDelivery(order);
    // Lines with quantity 0 are left out because the quantity divides below. The left join keeps
    // lines that have no article in ARTIGOS.
    for (const TRow &line : ReadRows("SELECT L.*, A.STOCK_EXISTENTE, A.ULTIMO_PRECO_CUSTO1 AS CUSTO_ATUAL"
                                     " FROM DOC_DUMP_CLI L"
                                     " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO"
                                     " WHERE L.CODIGO_DOCUMENTO = :DOC AND L.QUANTIDADE <> 0"
                                     " ORDER BY L.DESCRICAO COLLATE WIN_PTBR, L.CODIGO_DUMP",
                                     {{"DOC", order}})) {
        // An article that has arrived is weighed with its stock before delivery, one that has not
        // with its present stock.
        const auto delivered = stocks.find(line.Int("ID_ARTIGO"));
        const long double stock = delivered != stocks.end() ? delivered->second : line.Number("STOCK_EXISTENTE");
        const long double quantity = line.Number("QUANTIDADE");
        const TMoney landed{line.Number("PRECO1") + share1 * line.Number("SUB_TOTAL1") / quantity,
                            line.Number("PRECO2") + share2 * line.Number("SUB_TOTAL2") / quantity};
        // Not today's cost, which may have these goods in it already, or an earlier spreading of the same expenses.
        const TMoney ordered{line.Number("ULTIMO_PRECO_CUSTO1"), line.Number("ULTIMO_PRECO_CUSTO2")};
        const auto costAfter = [&](long double cost, long double price) {
            // What goes back, or costs nothing, leaves no average to take.
            return price <= 0 || quantity < 0 ? price : CostAfter(method, stock, cost, quantity, price);
        };
        costs.push_back({.article = line.Int("ID_ARTIGO"),
                         .reference = line.Text("REFERENCIA"),
                         .description = line.Text("DESCRICAO"),
                         .price = {line.Number("PRECO1"), line.Number("PRECO2")},
                         .landed = landed.first,
                         .orderedCost = ordered.first,
                         .presentCost = line.Number("CUSTO_ATUAL"),
                         .cost = {costAfter(ordered.first, landed.first), costAfter(ordered.second, landed.second)}});
    }
    return costs;
}

TVerdict ApplyLandedCosts(const std::vector<TLandedCost> &costs)
{
    // The articles are gathered before the posting starts, so that their locks are requested
    // together and not one by one between updates.
    TPostingLocks locks;
    for (const TLandedCost &line : costs)
        locks.articles.insert(line.article);
    return RunPosting(locks, [&costs](const QDateTime &) {
        for (const TLandedCost &line : costs) {
            // Lines without an article and costs that are zero or negative leave the article as it
            // is. The test looks at currency 1, and both currencies are then written together.
            if (line.article > 0 && line.cost.first > 0)
                UpdateRow("ARTIGOS", {{"ID_ARTIGO", line.article}},
                          {{"ULTIMO_PRECO_CUSTO1", line.cost.first}, {"ULTIMO_PRECO_CUSTO2", line.cost.second}});
        }
        return TVerdict();
    });
}
