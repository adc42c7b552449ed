/*
 * Builds the query for what to order from a supplier, and puts the chosen articles into the order.
 * The order being written may differ from what is stored of it, so the query leaves out the stored
 * one by its code and counts the lines in memory instead, which QuantityIn turns into an SQL
 * expression.
 */
#include "sales/import/orderproposal.h"

#include "frame/start/session.h"
#include "sales/articleline.h"

// An expression over ID_ARTIGO.
static QString QuantityIn(const TDocLines &lines)
{
    constexpr int MostCases = 200;  // the engine takes 255
    std::map<int, long double> quantities;
    // Summed by article first, because DECODE stops at its first match: a second line of the same
    // article would not count.
    for (const TDocLine &line : lines.rows)
        quantities[line.article] += line.quantity - line.imported;
    QStringList cases;
    // Each entry is a whole pair of article and quantity, so cutting the list below cannot part
    // them. The number format does not depend on the locale.
    for (const auto &[article, quantity] : quantities)
        cases << QString::number(article) + ", " + QString::number(double(quantity), 'e', 14);
    // Starts from 0 so that an order without lines still gives a valid expression. 450 articles
    // make three DECODEs; an article is found in one of them and gets 0 from the others.
    QString sum = "0";
    for (qsizetype first = 0; first < cases.size(); first += MostCases)
        sum += " + DECODE(ID_ARTIGO, " + cases.mid(first, MostCases).join(", ") + ", 0)";
    return sum;
}

// With a maximum of 20, a stock of 5, 8 open for clients and 10 from suppliers, QT2ENC is 20 + 8 -
// 5 - 10 = 13. The UNION adds a row for each article of the supplier, so that those without open
// orders are looked at too. Each arg() fills the lowest number still free, so the arguments must
// stay in the order of their numbers.
QString MissingArticlesSQL(const TClientDoc &order)
{
    // The few open orders are read once, rather than every article's long history of lines. What was delivered of an
    // order has left the stock already. One that was received brings nothing more, though its user opened it again.
    return QString(
               "SELECT * FROM (SELECT A.ID_ARTIGO, A.REFERENCIA, A.DESCRICAO, A.STOCK_EXISTENTE, A.STOCK_MINIMO,"
               " A.STOCK_MAXIMO, A.STOCK_EXISTENTE - COALESCE(A.STOCK_MINIMO, 0) AS QTDISP, E.QTENCCLI, E.QTENCFOR,"
               " ROUND(COALESCE(NULLIF(A.STOCK_MAXIMO, 0), A.STOCK_MINIMO, 0)"
               "  + E.QTENCCLI - A.STOCK_EXISTENTE - E.QTENCFOR, 6) AS QT2ENC"
               " FROM (SELECT ID_ARTIGO, SUM(IIF(TIPO = %3, ABERTO, 0)) AS QTENCCLI,"
               "  SUM(IIF(TIPO = %4, ABERTO, 0)) AS QTENCFOR"
               "  FROM (SELECT L.ID_ARTIGO, D.CODIGO_TIPO AS TIPO, L.QUANTIDADE - L.QUANT_IMPORT AS ABERTO"
               "   FROM DOC_CAB_CLI D JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO + 0"
               "   WHERE D.ID_EMPRESA = %1 AND D.CODIGO_ESTADO = %5 AND D.CODIGO_TIPO IN (%3, %4)"
               "   AND D.CODIGO_DOCUMENTO <> %6 AND D.DCC_IMPORTED IS DISTINCT FROM 'S'"
               "   UNION ALL SELECT ID_ARTIGO, %4, %7 FROM ARTIGOS WHERE ID_EMPRESA = %1 AND CODIGO_FORNECEDOR = %2)"
               "  GROUP BY ID_ARTIGO) E"
               " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = E.ID_ARTIGO"
               " WHERE A.CODIGO_FORNECEDOR + 0 = %2) WHERE QT2ENC > 0")
        .arg(CurrentCompanyId())
        .arg(order.client)
        .arg(int(ClientType::Order))
        .arg(int(ClientType::SupplierOrder))
        .arg(int(DocState::Open))
        .arg(order.code)
        .arg(QuantityIn(order.lines));
}

// An empty verdict means that all lines went in. The proposals after a refusal are not tried.
TVerdict AddProposedLines(TSale &order, const std::vector<TProposedLine> &lines, TLineAsk &ask)
{
    for (const auto &[article, quantity] : lines) {
        if (const TVerdict refusal = InsertArticleLine(order, {.key = {article}, .quantity = quantity}, ask).refusal)
            return refusal;
    }
    return {};
}
