#include "reports/vat/vatrows.h"

#include "documents/amounts.h"
#include "documents/chargedreturns.h"
#include "frame/company/doctypes.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"

// Lines are added up as whole millionths: in a sum of binary fractions, noise would decide the half cents.

// The text once for each of base, VAT and withholding, whose names stand for "#".
static QString ForEachAmount(const QString &text)
{
    QStringList all;
    for (const char *amount : {"INCID", "IVA", "RET"})
        all << QString(text).replace('#', amount);
    return all.join(", ");
}

static QString IsIn(const TPeriod &period, const QString &header)
{
    return QString("%1.DATA_EMISSAO >= %2 AND %1.DATA_EMISSAO < %3")
        .arg(header, SQLDate(period.from), SQLDate(period.to.addDays(1)));
}

static QString IssuedIn(const TPeriod &period, const QString &types, const QString &header = "D")
{
    return QString("%1.ID_EMPRESA = %2 AND %1.CODIGO_TIPO IN %3 AND %1.CODIGO_ESTADO <> %4 AND ")
               .arg(header)
               .arg(CurrentCompanyId())
               .arg(types)
               .arg(DocState::Cancelled)
           + IsIn(period, header);
}

static QString IsCashVAT()
{
    using namespace ClientType;
    return "D.CODIGO_SUBTIPO IN " + SQLList(SeriesKind::OfCashVAT) + " AND D.CODIGO_TIPO + 0 IN "
           + SQLList(ClientType::Owed);
}

// For each document, rate and article type: the amounts as SOMA_..., and with those of the types before it as ATE_...
// The headers are D.
static QString SalesSums(const QString &headers, const QString &condition)
{
    using namespace ClientType;
    const QString base =
        "ROUND(L.SUB_TOTAL1 * (100 - COALESCE(L.DESCONTO, 0)) * (100 - COALESCE(L.DESCONTO2, 0))"
        " * (100 - COALESCE(L.DESCONTO3, 0)))";
    const QString sums =
        QString(
            "SELECT D.CODIGO_DOCUMENTO AS DOC, COALESCE(L.IVA, 0) AS TAXA, COALESCE(A.TIPO_ARTIGO, 'S') AS TIPO,"
            " D.CODIGO_TIPO AS TP_DOC, IIF(%1, 1, 0) AS CAIXA, C.ID_NACION AS PAIS,"
            " SUM(%2) AS SOMA_INCID, SUM(ROUND(%2 * COALESCE(L.IVA, 0) / 100)) AS SOMA_IVA,"
            " SUM(IIF(L.RET <> 0, ROUND(%2 * L.RET / 100), 0)) AS SOMA_RET"
            " FROM %3 LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = D.CODIGO_CLIENTE"
            " LEFT JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
            " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO AND L.ID_ARTIGO > 0"
            " WHERE %4 AND L.SUB_TOTAL1 <> 0 GROUP BY 1, 2, 3, 4, 5, 6")
            .arg(IsCashVAT(), base, headers, condition);
    return "SELECT DOC, TAXA, TIPO, TP_DOC, CAIXA, PAIS, "
           + ForEachAmount("SOMA_#, SUM(SOMA_#) OVER (PARTITION BY DOC, TAXA ORDER BY TIPO) AS ATE_#") + " FROM ("
           + sums + ")";
}

// What an article type adds to the rounded sum of its rate, so that the types of a rate add up to the document's own
// figure. The share is a factor, or nothing for the whole.
static QString PartOfRate(const QString &share = {})
{
    const auto rounded = [&share](const QString &sum) {
        return RoundedMillionths(share.isEmpty() ? sum : "ROUND((" + sum + ") * " + share + ")");
    };
    return QString("IIF(S.TP_DOC = %1, -1, 1) * (").arg(ClientType::CreditNote) + rounded("S.ATE_#") + " - "
           + rounded("S.ATE_# - S.SOMA_#") + ")";
}

// Summed before anything is named: sorting the texts of a year takes seconds.
static QString IssuedRows(const TPeriod &period)
{
    const QString sum = "SUM(" + PartOfRate() + ")";
    return "SELECT S.TP_DOC, S.PAIS, S.CAIXA, S.TIPO, S.TAXA, "
           + ForEachAmount("IIF(S.CAIXA = 0, " + sum + ", 0) AS TOT#, IIF(S.CAIXA = 1, " + sum + ", 0) AS TOT#CX")
           + " FROM (" + SalesSums("DOC_CAB_CLI D", IssuedIn(period, SQLList(ClientType::Invoicing)))
           + ") S GROUP BY 1, 2, 3, 4, 5";
}

// Of the documents that something has settled in the period, each line of any receipt, compensation or rectification,
// with the sums of its document and rate, and as QUOTA_... the share that it has of them. Withholding goes with the
// base.
static QString SettledSums(const TPeriod &period)
{
    using namespace ClientType;
    const QString settling = SQLList({Receipt, Compensation, CashVATRectification});
    const QString settledNow =
        "(SELECT DISTINCT P.DOC_ASS + 0 AS DOC FROM DOC_CAB_CLI R"
        " JOIN DOC_DUMP_CLI P ON P.CODIGO_DOCUMENTO = R.CODIGO_DOCUMENTO WHERE "
        + IssuedIn(period, settling, "R") + " AND (R.CODIGO_SUBTIPO <> " + QString::number(SeriesKind::Normal)
        + " OR R.CODIGO_TIPO + 0 <> " + QString::number(Receipt)
        + ") AND P.IVA IS NOT NULL) N JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = N.DOC";
    const QString ofRate =
        "SELECT S.*, SUM(SOMA_INCID) OVER (PARTITION BY DOC, TAXA) AS TAXA_INCID,"
        " SUM(SOMA_IVA) OVER (PARTITION BY DOC, TAXA) AS TAXA_IVA FROM ("
        + SalesSums(settledNow, IsCashVAT()) + ") S";
    return QString(
               "SELECT S.*, R.CODIGO_TIPO AS TP_RECIBO, P.CODIGO_DUMP AS ORDEM, P.ULTIMO_PRECO_CUSTO1 AS PAGO,"
               " IIF(%5, 1, 0) AS AGORA,"
               " %1 AS QUOTA_INCID, %1 AS QUOTA_RET, COALESCE(P.PRECO1 * 1e6 / NULLIF(S.TAXA_IVA, 0), 0) AS QUOTA_IVA"
               " FROM (%2) S LEFT JOIN DOC_DUMP_CLI P ON P.DOC_ASS = S.DOC"
               " LEFT JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = P.CODIGO_DOCUMENTO"
               " WHERE ABS(P.IVA - S.TAXA) < 0.005 AND R.CODIGO_ESTADO <> %3 AND R.CODIGO_TIPO + 0 IN %4")
        .arg("COALESCE(P.ULTIMO_PRECO_CUSTO1 * 1e6 / NULLIF(S.TAXA_INCID, 0), 0)", ofRate,
             QString::number(DocState::Cancelled), settling, IsIn(period, "R"));
}

// What the receipts themselves say of each rate, spread over its article types. The one that completes a rate takes
// what the rounding of the others has left.
static QString FallenDueRows(const TPeriod &period)
{
    const QString shares = "SELECT S.TP_RECIBO AS TP_DOC, S.PAIS, S.ORDEM, S.PAGO, S.AGORA, S.DOC, S.TIPO, S.TAXA, "
                           + RoundedMillionths("S.TAXA_INCID") + " AS A_PAGAR, "
                           + ForEachAmount(PartOfRate() + " AS TODO_#, " + PartOfRate("S.QUOTA_#") + " AS PARTE_#")
                           + " FROM (" + SettledSums(period) + ") S";
    const QString soFar = " OVER (PARTITION BY DOC, TAXA, TIPO ORDER BY ORDEM)";
    const QString due = "SELECT TP_DOC, PAIS, AGORA, TIPO, TAXA, "
                        + ForEachAmount("PARTE_# + IIF(PAGO <> 0 AND ABS(SUM(PAGO)" + soFar
                                        + " - A_PAGAR) < 1e-6, TODO_# - SUM(PARTE_#)" + soFar + ", 0) AS DEVIDO_#")
                        + " FROM (" + shares + ")";
    return "SELECT TP_DOC, PAIS, 1, TIPO, TAXA, " + ForEachAmount("DEVIDO_#, -DEVIDO_#") + " FROM (" + due
           + ") WHERE AGORA = 1";
}

QString VistaIVAVendas(const TPeriod &period)
{
    const QString type = "COALESCE(T.DES_DESCR, 'Serviço')";
    return "SELECT V.TP_DOC, V.PAIS, TRIM(TRAILING FROM IIF(V.CAIXA = 1, ' (RIC)', '')) AS DOC_RIC, " + type
           + " AS TP_ART_DESCR, V.TAXA AS PERCIVA, CAST(V.TAXA AS INTEGER) || '% (' || LEFT(" + type
           + ", 7) || ')' AS TXIVA, " + ForEachAmount("V.TOT#, V.TOT#CX") + " FROM (" + IssuedRows(period)
           + " UNION ALL " + FallenDueRows(period)
           + ") V LEFT JOIN DESCRICOES T ON T.DES_TIPO = 'ProdType' AND T.DES_CODIGO = V.TIPO";
}

// For each document and rate, of its own lines and of those that it has gathered. ANTES marks what a gathered document
// has charged already.
static QString PurchaseLines(const TPeriod &period)
{
    const QString charging = SQLList(SupplierType::Invoicing);
    const auto linesOf = [&](const QString &link, const QString &before, const QString &condition) {
        return QString(
                   "SELECT D.CODIGO_DOCUMENTO AS DOC_ID, L.IVA AS TXIVA, %1 AS INCID, %6 AS ANTES"
                   " FROM DOC_CAB_FORN D LEFT JOIN %5 L ON L.%2 = D.CODIGO_DOCUMENTO"
                   " LEFT JOIN DOC_CAB_FORN O ON O.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
                   " WHERE %3 AND L.IVA IS NOT NULL AND L.QUANTIDADE <> 0%4")
            .arg(SignedPurchase("ROUND(L.SUB_TOTAL1 * (100 - COALESCE(L.DESCONTO, 0)) * 1e4)", "O"), link,
                 IssuedIn(period, charging), condition, ChargedPurchaseLines(), before);
    };
    return linesOf("CODIGO_DOCUMENTO", "0", "") + " UNION ALL "
           + linesOf("CODIGO_DOC_ASSOC", "IIF(O.CODIGO_TIPO + 0 IN " + charging + ", 1, 0)", " AND D.DOC_ASS = 'S'");
}

// The sums of a rate as its document rounds them, of the lines that the factor leaves.
static QString PurchaseBase(const QString &factor = "1")
{
    const QString base = "INCID * " + factor;
    return RoundedPurchaseBase("SUM(" + base + ")", "SUM(ROUND(" + base + " * TXIVA / 100))");
}

static QString PurchaseVAT(const QString &factor = "1")
{
    return RoundedMillionths("SUM(ROUND(INCID * " + factor + " * TXIVA / 100))");
}

QString BuildPurchaseVatView(const TPeriod &period)
{
    // VAT is declared where it is first charged, whatever gathers the purchase later. That one's own is the rest of
    // what it says.
    return "SELECT DOC_ID, TXIVA, " + PurchaseBase() + " - (" + PurchaseBase("ANTES") + ") AS TOTINCID, "
           + PurchaseVAT() + " - " + PurchaseVAT("ANTES") + " AS TOTIVA FROM (" + PurchaseLines(period)
           + ") GROUP BY 1, 2 HAVING MIN(ANTES) = 0";
}

QString PurchaseTotalsBesideLines(const TPeriod &period)
{
    // Of all lines at once, as the document's own total is rounded.
    return "SELECT DOC, ROUND(SUM(IVA), 6) AS IVA, ROUND(SUM(INCID), 6) AS INCID FROM (SELECT D.CODIGO_DOCUMENTO AS DOC, "
           + SignedPurchase("D.VALOR_IVA1") + " AS IVA, "
           + SignedPurchase("D.VALOR_TOTAL1 - D.VALOR_IVA1 + D.VALOR_RET1") + " AS INCID FROM DOC_CAB_FORN D WHERE "
           + IssuedIn(period, SQLList(SupplierType::Invoicing)) + " UNION ALL SELECT DOC_ID, -(" + PurchaseVAT()
           + "), -(" + PurchaseBase() + ") FROM (" + PurchaseLines(period)
           + ") GROUP BY DOC_ID, TXIVA) GROUP BY 1 HAVING ROUND(SUM(IVA), 6) <> 0 OR ROUND(SUM(INCID), 6) <> 0 ORDER BY 1";
}
