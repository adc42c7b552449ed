#include "reports/rankings/rankings.h"

#include "certification/taxrules.h"
#include "frame/company/doctypes.h"
#include "frame/start/session.h"
#include "platform/text/text1252.h"
#include "reports/listing/purchaseamounts.h"

static const QString SelectBest = QString("SELECT FIRST %1 ").arg(RankedParties);

static TParams PeriodParams(const TPeriod &period)
{
    return {{"EMPRESA", CurrentCompanyId()}, {"DE", period.from}, {"ATE", period.to.addDays(1)}};
}

TRanking BestClients(const TPeriod &period)
{
    using namespace ClientType;
    const QString sign = "IIF(CODIGO_TIPO IN " + SQLList({CreditNote, CreditEntry}) + ", -1, 1)";
    TParams params = PeriodParams(period);
    params.Add({{"ANULADO", DocState::Cancelled}, {"CONSUMIDOR", FinalConsumerNIF}});
    return {SelectBest + "'(' || CLIENTE_NIF || ') ' || COALESCE(MIN(CLIENTE_NOME), '') AS LEGENDA, SUM(" + sign
                + " * VALOR_TOTAL1) AS VALOR, SUM(" + sign
                + " * VALOR_TOTAL2) AS T2 FROM DOC_CAB_CLI"
                  " WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO IN "
                + SQLList(
                    {Invoice, CashSale, DebitNote, CreditNote, SalesTicket, SimplifiedInvoice, DebitEntry, CreditEntry})
                + " AND DATA_EMISSAO >= :DE AND DATA_EMISSAO < :ATE AND CODIGO_ESTADO <> :ANULADO"
                  " AND CLIENTE_NIF <> '' AND CLIENTE_NIF <> :CONSUMIDOR"
                  " GROUP BY CLIENTE_NIF ORDER BY 2 DESC, 1",
            params};
}

TRanking BestSuppliers(const TPeriod &period, const TSupplierRankingFilter &filter)
{
    constexpr int LongestType = 255;
    const QString value = filter.withVAT ? Purchased::Total() : Purchased::Base();
    const auto sumIn = [&value](QChar currency) {
        return "ROUND(SUM(" + QString(value).replace('#', currency) + "), 6)";
    };
    TParams params = PeriodParams(period);

    QString sql =
        SelectBest + "F.NUMERO, '(' || COALESCE(F.CONTRIBUINTE, '') || ') ' || F.NOME AS LEGENDA, F.TIPO, " + sumIn('1')
        + " AS VALOR, " + sumIn('2')
        + " AS T2 FROM DOC_CAB_FORN D LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = D.CODIGO_FORNECEDOR WHERE "
        + Purchased::Counted() + " AND D.DATA_EMISSAO >= :DE AND D.DATA_EMISSAO < :ATE";
    if (!filter.supplierType.trimmed().isEmpty()) {
        sql += QString(" AND F.TIPO COLLATE WIN_PTBR = CAST(:TIPO AS VARCHAR(%1))").arg(LongestType);
        params.Set("TIPO", StorableText(filter.supplierType.trimmed().left(LongestType)));
    }
    sql += " GROUP BY F.NUMERO, F.CONTRIBUINTE, F.NOME, F.TIPO";
    if (filter.least != 0) {
        sql += " HAVING " + sumIn('1') + " >= :MINIMO";
        params.Set("MINIMO", filter.least);
    }
    if (filter.most != 0) {
        sql += (filter.least != 0 ? " AND " : " HAVING ") + sumIn('1') + " <= :MAXIMO";
        params.Set("MAXIMO", filter.most);
    }
    return {sql + " ORDER BY 4 DESC, 1", params};
}

TRanking MostProfitableArticles(const TPeriod &period)
{
    return {
        "SELECT FIRST 10 A.DESCRICAO_ABREVIADA AS DESCRICAO, SUM(V.VALOR) AS VALOR"
        " FROM (SELECT ID_ARTIGO, SUM(VALOR) AS VALOR FROM LSTTOPART"
        "  WHERE ID_EMPRESA = :EMPRESA AND DATA >= :DE AND DATA < :ATE AND VALOR IS NOT NULL GROUP BY 1) V"
        " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = V.ID_ARTIGO"
        " WHERE A.MOVIMENTA_STOCK = 'S' AND A.ACTIVO = 'S'"
        " GROUP BY 1 ORDER BY 2 DESC, 1",
        PeriodParams(period)};
}

TRanking ArticlesSold(const TPeriod &period, bool byQuantity)
{
    return {QString("SELECT A.REFERENCIA, A.DESCRICAO, V.QTD, U.UNIDADE, V.VALOR"
                    " FROM (SELECT ID_ART, SUM(QTD_REAL) AS QTD, SUM(SUBTOT_C_DES1) AS VALOR FROM LSTVALDUMPCLI"
                    "  WHERE ID_EMPR = :EMPRESA AND DT_EMIS >= :DE AND DT_EMIS < :ATE AND ID_ART + 0 > 0 AND QTD <> 0"
                    "  GROUP BY 1) V"
                    " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = V.ID_ART"
                    " LEFT JOIN UNIDADES U ON U.ID_UNIDADE = A.CODIGO_UNIDADE"
                    " ORDER BY V.%1 DESC, A.REFERENCIA")
                .arg(byQuantity ? "QTD" : "VALOR"),
            PeriodParams(period)};
}
