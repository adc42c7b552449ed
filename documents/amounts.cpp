/*
 * Composes SQL expressions for the value, quantity, cost and rounding of document lines; nothing
 * is executed here. The small pieces nest: SoldValue puts a sign around discounted amounts, and
 * SoldProfit subtracts SoldCost from it. The queries that use them must provide the aliases D, L
 * or A that the texts name.
 */
#include "documents/amounts.h"

#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/values/rounding.h"
#include "printing/settings/doctypeparams.h"

static QString Signed(const QString &amount, const QString &header, TCodes negativeTypes)
{
    return "IIF(" + header + ".CODIGO_TIPO IN " + SQLList(negativeTypes) + ", -1, 1) * (" + amount + ")";
}

QString SignedSale(const QString &amount, const QString &header)
{
    using namespace ClientType;
    return Signed(amount, header, {CreditNote, ReturnNote, InternalIn, CreditEntry});
}

QString SignedPurchase(const QString &amount, const QString &header)
{
    using namespace SupplierType;
    return Signed(amount, header, {CreditNote, ReturnNote, InternalOut});
}

QString Discounted(const QString &amount)
{
    // The discounts apply one after the other: 10% and 5% turn 100 into 90 and then 85.5. The
    // amount goes in without brackets, so a sum has to bring its own.
    return DiscountedPurchase(amount)
           + " * (1 - COALESCE(L.DESCONTO2, 0) / 100) * (1 - COALESCE(L.DESCONTO3, 0) / 100)";
}

QString DiscountedPurchase(const QString &amount)
{
    return amount + " * (1 - COALESCE(L.DESCONTO, 0) / 100)";
}

QString SellsSomething(const QString &line)
{
    return "(COALESCE(" + line + ".QUANTIDADE, 0) <> 0 AND " + line + ".PRECO1 IS NOT NULL)";
}

QString SoldValue(QChar currency)
{
    return SignedSale(Discounted(QString("L.SUB_TOTAL") + currency));
}

// A debit note of a type that moves no stock charges more for goods that were counted when they were sold, and the
// credit note that takes it back brings none.
static QString CountedQuantity()
{
    using namespace ClientType;
    if (DocTypeParams(DebitNote).movesStock)
        return "L.QUANTIDADE";
    // If the credit note refers to no document, the subquery gives NULL, the comparison fails and
    // the quantity counts.
    return QString(
               "IIF(D.CODIGO_TIPO = %1 OR (D.CODIGO_TIPO = %2 AND (SELECT N_.CODIGO_TIPO FROM DOC_CAB_CLI N_"
               " WHERE N_.CODIGO_DOCUMENTO = L.DOC_REF) = %1), 0, L.QUANTIDADE)")
        .arg(DebitNote)
        .arg(CreditNote);
}

QString SoldQuantity()
{
    return SignedSale(CountedQuantity());
}

QString SoldCost()
{
    return SignedSale("COALESCE(L.ULTIMO_PRECO_CUSTO1, 0) * " + CountedQuantity());
}

QString SoldProfit()
{
    // Not bracketed: whoever multiplies or negates it must add brackets.
    return SoldValue() + " - " + SoldCost();
}

QString RoundedMillionths(const QString &millionths, QChar currency)
{
    // Millionths hold no more than six decimals, and more would make the exponent in scale
    // negative.
    const int first = std::min(6, MaskDecimals(Company().mask1));
    const int second = std::min(6, MaskDecimals(Company().mask2));
    const auto scale = [&](int most, int sign) {
        const auto power = [&](int decimals) { return "1e" + QString::number(most + sign * decimals); };
        return first == second ? power(first)
                               : QString("IIF(%1 = 2, %2, %3)").arg(currency).arg(power(second), power(first));
    };
    // With two decimals 12345678 is divided by 1e4, rounded to 1235 and divided by 1e2: 12.35.
    // Powers written as 1e4 are floating point, so Firebird does not cut the quotient to a whole
    // number.
    return "ROUND((" + millionths + ") / " + scale(6, -1) + ") / " + scale(0, 1);
}

QString RoundedMoney(const QString &amount, QChar currency)
{
    // In a sum of binary fractions, noise would decide the half cents.
    return RoundedMillionths("ROUND((" + amount + ") * 1e6)", currency);
}

QString RoundedPurchaseBase(const QString &net, const QString &vat, QChar currency)
{
    const QString rounded = RoundedMillionths(net, currency);
    if (!Company().purchasePricesIncludeVAT)
        return rounded;
    // Only lines whose prices included VAT when they were written come to whole cents with it.
    const QString total = RoundedMillionths(net + " + " + vat, currency);
    // Net 10025000 and VAT 2005000 make 12.03, but rounded apart they give 10.03 and 2.01. So the
    // base becomes 12.03 - 2.01 = 10.02. The tolerance of 100 millionths absorbs what the sums
    // lost.
    return "IIF(ABS(" + net + " + " + vat + " - 1e6 * " + total + ") < 100, " + total + " - "
           + RoundedMillionths(vat, currency) + ", " + rounded + ")";
}

QString SaleBringsIn()
{
    using namespace ClientType;
    // Differs from the types in SignedSale: a CreditEntry is negative there but brings no goods
    // in, while the two composition types do.
    return "D.CODIGO_TIPO IN " + SQLList({CreditNote, ReturnNote, InternalIn, ComposedArticle, DecomposedComponents});
}

QString PurchaseBringsIn()
{
    using namespace SupplierType;
    return "D.CODIGO_TIPO NOT IN " + SQLList({CreditNote, ReturnNote, InternalOut});
}

QString UndistributedStock(const QString &held)
{
    // Without active batches the sum is NULL, which counts as 0, so the whole stock is
    // undistributed.
    return "ROUND(A.STOCK_EXISTENTE - COALESCE((SELECT SUM(" + held
           + ") FROM LOTES_DUMP L WHERE L.ID_ARTIGO = A.ID_ARTIGO AND L.ACTIVO = 'S'), 0), 6)";
}
