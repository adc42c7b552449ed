/*
 * Builds the SQL text and the parameters of the rankings without running them; a window hands both
 * to its grid. PeriodParams and InPeriod belong together, as the names bound in one are the
 * placeholders of the other. The functions then add their own sums, grouping and order, and the
 * supplier ranking also adds conditions for the filters that are set.
 */
#include "reports/rankings/rankings.h"

#include "certification/taxrules.h"
#include "documents/purchaseamounts.h"
#include "frame/company/doctypes.h"
#include "frame/start/session.h"
#include "platform/text/text1252.h"
#include "reports/analyses/linecolumns.h"

static const QString SelectBest = QString("SELECT FIRST %1 ").arg(RankedParties);

static TParams PeriodParams(const TPeriod &period)
{
    // ATE is the day after the period and is compared with <, so a document issued at 15:30 on the
    // last day still counts: a period that ends on 31 March binds 1 April.
    return {{"EMPRESA", CurrentCompanyId()},
            {"ANULADO", DocState::Cancelled},
            {"DE", period.from},
            {"ATE", period.to.addDays(1)}};
}

static constexpr char InPeriod[] = " AND D.DATA_EMISSAO >= :DE AND D.DATA_EMISSAO < :ATE";

// Groups by tax number alone, so a number used under several names gives one row, with the name
// that sorts first. Equal values are ordered by LEGENDA.
TRanking BestClients(const TPeriod &period)
{
    using namespace ClientType;
    TParams params = PeriodParams(period);
    params.Set("CONSUMIDOR", FinalConsumerNIF);
    return {SelectBest + "'(' || D.CLIENTE_NIF || ') ' || COALESCE(MIN(D.CLIENTE_NOME), '') AS LEGENDA, SUM("
                + SignedSale("D.VALOR_TOTAL1") + ") AS VALOR, SUM(" + SignedSale("D.VALOR_TOTAL2")
                + ") AS T2 FROM DOC_CAB_CLI D WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN "
                + SQLList(
                    {Invoice, CashSale, DebitNote, CreditNote, SalesTicket, SimplifiedInvoice, DebitEntry, CreditEntry})
                + InPeriod + " AND D.CODIGO_ESTADO <> :ANULADO AND D.CLIENTE_NIF <> '' AND D.CLIENTE_NIF <> :CONSUMIDOR"
                + " GROUP BY D.CLIENTE_NIF ORDER BY 2 DESC, 1",
            params};
}

TRanking BestSuppliers(const TPeriod &period, const TSupplierRankingFilter &filter)
{
    constexpr int LongestType = 255;
    const QString value = filter.withVAT ? Purchased::Total() : Purchased::Base();
    // The amount expression has # where the currency number goes. The copy is needed because
    // replace changes its own string, and value serves both currencies. Rounding to 6 places keeps
    // a tiny floating-point remainder from putting a total on the wrong side of a limit.
    const auto sumIn = [&value](QChar currency) {
        return "ROUND(SUM(" + QString(value).replace('#', currency) + "), 6)";
    };
    TParams params = PeriodParams(period);

    QString sql =
        SelectBest + "F.NUMERO, '(' || COALESCE(F.CONTRIBUINTE, '') || ') ' || F.NOME AS LEGENDA, F.TIPO, " + sumIn('1')
        + " AS VALOR, " + sumIn('2')
        + " AS T2 FROM DOC_CAB_FORN D LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = D.CODIGO_FORNECEDOR WHERE "
        + Purchased::Counted() + InPeriod;
    // A blank type adds no condition. The text is cut to the length of the CAST, so a longer one
    // cannot overflow it.
    if (!filter.supplierType.trimmed().isEmpty()) {
        sql += QString(" AND F.TIPO COLLATE WIN_PTBR = CAST(:TIPO AS VARCHAR(%1))").arg(LongestType);
        params.Set("TIPO", StorableText(filter.supplierType.trimmed().left(LongestType)));
    }
    sql += " GROUP BY F.NUMERO, F.CONTRIBUINTE, F.NOME, F.TIPO";
    if (filter.least != 0) {
        sql += " HAVING " + sumIn('1') + " >= :MINIMO";
        params.Set("MINIMO", filter.least);
    }
    // Whichever limit comes first opens the HAVING and a second one joins it with AND. A least of
    // 100 and a most of 500 give one HAVING with both, while a most alone opens its own.
    if (filter.most != 0) {
        sql += (filter.least != 0 ? " AND " : " HAVING ") + sumIn('1') + " <= :MAXIMO";
        params.Set("MAXIMO", filter.most);
    }
    return {sql + " ORDER BY 4 DESC, 1", params};
}

TRanking MostProfitableArticles(const TPeriod &period)
{
    // Profit is summed by article and then again by short description, which is what merges
    // articles that share one. The conditions on A also drop lines whose article is not found,
    // despite the LEFT JOIN.
    return {
        "SELECT FIRST 10 A.DESCRICAO_ABREVIADA AS DESCRICAO, SUM(V.VALOR) AS VALOR"
        " FROM (SELECT L.ID_ARTIGO, SUM("
            + SoldProfit() + ") AS VALOR FROM " + SaleLines + " WHERE " + IsSale() + InPeriod
            + " AND L.QUANTIDADE IS NOT NULL GROUP BY 1) V LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = V.ID_ARTIGO"
            + " WHERE A.MOVIMENTA_STOCK = 'S' AND A.ACTIVO = 'S' GROUP BY 1 ORDER BY 2 DESC, 1",
        PeriodParams(period)};
}

TRanking ArticlesSold(const TPeriod &period, bool byQuantity)
{
    // The third argument brings its own WHERE, which is why the template goes on with AND. The
    // arguments are put in together, so a percent sign inside one is not taken for a placeholder.
    // Adding 0 to ID_ARTIGO keeps Firebird from using an index for that condition.
    return {QString("SELECT A.REFERENCIA, A.DESCRICAO, V.QTD, U.UNIDADE, V.VALOR"
                    " FROM (SELECT L.ID_ARTIGO, SUM(%1) AS QTD, SUM(%2) AS VALOR FROM %3"
                    " AND L.ID_ARTIGO + 0 > 0 AND L.QUANTIDADE <> 0 GROUP BY 1) V"
                    " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = V.ID_ARTIGO"
                    " LEFT JOIN UNIDADES U ON U.ID_UNIDADE = A.CODIGO_UNIDADE"
                    " ORDER BY V.%4 DESC, A.REFERENCIA")
                .arg(SoldQuantity(), SoldValue(), SaleLines + (" WHERE " + IsSale()) + InPeriod,
                     QString(byQuantity ? "QTD" : "VALOR")),
            PeriodParams(period)};
}
