#include "documents/pendingdocs.h"

#include "documents/amounts.h"
#include "documents/chargedreturns.h"
#include "frame/company/doctypes.h"

static const QString Cancelled = QString::number(DocState::Cancelled);

QString ReceivedAfter(const QString &day)
{
    return "SELECT L.DOC_ASS, L.SUB_TOTAL1 FROM DOC_CAB_CLI R"
           " LEFT JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = R.CODIGO_DOCUMENTO"
           " WHERE R.ID_EMPRESA = :EMPRESA AND R.CODIGO_TIPO IN "
           + SQLList(ClientType::Receipts) + " AND R.DATA_EMISSAO > " + day + " AND R.CODIGO_ESTADO <> " + Cancelled
           + " AND L.SUB_TOTAL1 <> 0";
}

static QString PaidAfter(const QString &day)
{
    return "SELECT COALESCE(G.RA_DOC_ASS, R.DOC_REF), COALESCE(G.RA_VALOR_LIQUIDADO1, R.VALOR_TOTAL1) FROM DOC_CAB_FORN R"
           " LEFT JOIN RECIBOS_AGRUP_FORN G ON G.RA_CODIGO_DOCUMENTO = R.DOC_REF AND G.RA_ID_EMPRESA = R.ID_EMPRESA"
           " WHERE R.ID_EMPRESA = :EMPRESA AND R.CODIGO_TIPO IN "
           + SQLList({SupplierType::Payment}) + " AND R.DATA_EMISSAO > " + day + " AND R.CODIGO_ESTADO <> " + Cancelled;
}

// Of the type of a purchase K that charges lines of earlier ones. A guide that gathers an invoice leaves the debt where
// it is.
static const QString Charges = " IN " + SQLList(SupplierType::Invoicing);

// With VAT, from the sums of one rate.
static QString RoundedRate(const QString &net, const QString &vat, QChar currency = '1')
{
    const auto millionths = [](const QString &amount) { return "ROUND(" + amount + " * 1e6)"; };
    return RoundedPurchaseBase(millionths(net), millionths(vat), currency) + " + "
           + RoundedMillionths(millionths(vat), currency);
}

// What others charge today less what they charged then. A closed document went over whole, also the cents by which the
// supplier's total differs from its lines; of the others the lines count as in a total, rounded rate by rate. The
// joins are left ones because the engine would otherwise begin with the lines of all years.
static QString ChargedElsewhereAfter(const QString &day)
{
    const QString net = DiscountedPurchase("L.SUB_TOTAL1");
    const QString withheld = net + " * COALESCE(L.RET, 0) / 100";
    const auto before = [&day](const QString &amount) {
        return "IIF(K.DATA_EMISSAO > " + day + ", 0, " + amount + ")";
    };
    const auto total = [](const QString &sums) {
        return "SUM(" + RoundedRate(sums, sums + " * IVA / 100") + ") - " + RoundedMoney("SUM(" + sums + "_RET)");
    };
    const QString docs =
        "SELECT DISTINCT L.CODIGO_DOCUMENTO AS DOC FROM DOC_CAB_FORN K"
        " LEFT JOIN DOC_DUMP_FORN L ON L.CODIGO_DOC_ASSOC = K.CODIGO_DOCUMENTO"
        " WHERE K.ID_EMPRESA = :EMPRESA AND K.DOC_ASS = 'S' AND K.DATA_EMISSAO > "
        + day + " AND K.CODIGO_TIPO" + Charges;
    const QString sums = "SUM(" + net + ") AS AGORA, SUM(" + withheld + ") AS AGORA_RET, SUM(" + before(net)
                         + ") AS ANTES, SUM(" + before(withheld) + ") AS ANTES_RET";
    const QString lines =
        "SELECT D.CODIGO_DOCUMENTO AS DOC, D.CODIGO_ESTADO AS ESTADO, D.VALOR_TOTAL1 AS TOTAL,"
        " COALESCE(L.IVA, 0) AS IVA, "
        + sums + " FROM (" + docs + ") G LEFT JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = G.DOC"
        + " LEFT JOIN DOC_DUMP_FORN L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
        + " LEFT JOIN DOC_CAB_FORN K ON K.CODIGO_DOCUMENTO = L.CODIGO_DOC_ASSOC WHERE K.CODIGO_TIPO + 0" + Charges
        + " GROUP BY 1, 2, 3, 4";
    return "SELECT DOC, IIF(MAX(ESTADO) = " + QString::number(DocState::Closed) + ", MAX(TOTAL), " + total("AGORA")
           + ") - (" + total("ANTES") + ") FROM (" + lines + ") GROUP BY DOC";
}

QString PurchasesSettledAfter(const QString &day)
{
    return PaidAfter(day) + " UNION ALL " + ChargedElsewhereAfter(day);
}

QString OwedTypes(const QString &table)
{
    return SQLList(table == "DOC_CAB_FORN" ? SupplierType::Owed : ClientType::Owed);
}

QString PendingDocs(const QString &table, const QString &settledLater)
{
    return "(SELECT DOC, SUM(VALOR) AS DEPOIS FROM (SELECT CODIGO_DOCUMENTO AS DOC, 0 AS VALOR FROM " + table
           + " D WHERE ID_EMPRESA = :EMPRESA AND CODIGO_ESTADO IN " + SQLList(DocState::Unsettled)
           + " AND CODIGO_TIPO IN " + OwedTypes(table) + ByStatePlan(table) + " UNION ALL " + settledLater
           + ") GROUP BY DOC) P LEFT JOIN " + table + " D ON D.CODIGO_DOCUMENTO = P.DOC";
}

QString ByStatePlan(const QString &table)
{
    return " PLAN (D INDEX (" + table + "_OPEN))";
}

// Conditions on the returns N of a consignment.
static QString ReturnsOf(const QString &guide)
{
    return "N.DOC_REF = " + guide + " AND N.CODIGO_TIPO + 0 = " + QString::number(SupplierType::ReturnNote)
           + " AND N.CODIGO_ESTADO <> " + Cancelled;
}

static QString WhileOpen(const QString &amount)
{
    return "IIF(D.CODIGO_ESTADO = " + QString::number(DocState::Open) + ", " + amount + ", 0)";
}

// Conditions on a line L and on a returned line R: no other document than the gatherer charges it.
static QString IsFree(const QString &gatherer)
{
    return "L.CODIGO_DOC_ASSOC + 0 IN (0, " + gatherer + ")";
}

static QString ComesOff(const QString &gatherer)
{
    return "NOT EXISTS(SELECT 1 FROM DOC_CAB_FORN K WHERE K.CODIGO_DOCUMENTO = R.CODIGO_DOC_ASSOC"
           " AND K.CODIGO_DOCUMENTO <> "
           + gatherer + " AND K.CODIGO_TIPO + 0" + Charges + ")";
}

// Of line L, a sum over the returned lines R that meet the condition. G is L again.
static QString SumOfReturns(const QString &amount, const QString &condition)
{
    return "COALESCE((SELECT SUM(" + amount + ") FROM DOC_CAB_FORN N"
           + " JOIN DOC_DUMP_FORN R ON R.CODIGO_DOCUMENTO = N.CODIGO_DOCUMENTO"
           + " JOIN DOC_DUMP_FORN G ON G.CODIGO_DUMP = R.DOC_REF_DUMP WHERE " + ReturnsOf("L.CODIGO_DOCUMENTO")
           + " AND R.QUANTIDADE <> 0 AND R.DOC_REF_DUMP = L.CODIGO_DUMP" + condition + "), 0)";
}

QString ConsignedStock()
{
    return WhileOpen("IIF(" + IsFree("0") + ", L.QUANTIDADE - " + SumOfReturns("R.QUANTIDADE", "") + ", 0)");
}

QString QuantityToInvoice(const QString &gatherer)
{
    return "IIF(" + IsFree(gatherer) + ", L.QUANTIDADE - " + SumOfReturns("R.QUANTIDADE", " AND " + ComesOff(gatherer))
           + ", 0)";
}

// After the discount and without VAT.
static QString NetOfLine()
{
    return "ROUND(" + DiscountedPurchase("L.SUB_TOTAL#") + ", 6)";
}

QString OpenQuantityToInvoice()
{
    return WhileOpen(QuantityToInvoice());
}

QString OpenLineToInvoice(QChar currency)
{
    const QString net = "IIF(" + IsFree("0") + ", " + NetOfLine() + " - "
                        + SumOfReturns(ChargedReturn(), " AND " + ComesOff("0")) + ", 0)";
    return WhileOpen(net + " * (100 + COALESCE(L.IVA, 0) - COALESCE(L.RET, 0)) / 100").replace('#', currency);
}

QString AmountToInvoice(QChar currency, const QString &gatherer)
{
    const QString lines = "SELECT L.IVA, L.RET, " + NetOfLine() + " AS LIQUIDO FROM " + ChargedPurchaseLines()
                          + " L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND " + IsFree(gatherer);
    const QString returns = "SELECT L.IVA, L.RET, -" + ChargedReturn() + " FROM DOC_CAB_FORN N"
                            + " JOIN DOC_DUMP_FORN R ON R.CODIGO_DOCUMENTO = N.CODIGO_DOCUMENTO"
                            + " JOIN DOC_DUMP_FORN G ON G.CODIGO_DUMP = R.DOC_REF_DUMP"
                            + " JOIN DOC_DUMP_FORN L ON L.CODIGO_DUMP = R.DOC_REF_DUMP WHERE "
                            + ReturnsOf("D.CODIGO_DOCUMENTO") + " AND R.QUANTIDADE <> 0 AND " + IsFree(gatherer)
                            + " AND " + ComesOff(gatherer);
    // Each amount to the millionth, as the invoice adds them up.
    const QString byRate =
        "SELECT SUM(LIQUIDO) AS LIQUIDO, SUM(ROUND(LIQUIDO * COALESCE(IVA, 0) / 100, 6)) AS IVA,"
        " SUM(ROUND(LIQUIDO * COALESCE(RET, 0) / 100, 6)) AS RET FROM ("
        + lines + " UNION ALL " + returns + ") GROUP BY COALESCE(IVA, 0)";
    QString total = "COALESCE((SELECT SUM(" + RoundedRate("LIQUIDO", "IVA", '#') + ") - "
                    + RoundedMoney("SUM(RET)", '#') + " FROM (" + byRate + ")), D.VALOR_TOTAL#)";
    return total.replace('#', currency);
}

QString OpenAmountToInvoice(QChar currency)
{
    return WhileOpen(AmountToInvoice(currency));
}
