/*
 * Builds the SQL expressions that say what each purchase document adds to the figures when later
 * documents gather the lines of earlier ones. Nothing is run here: the texts refer to a header D
 * of the caller's query, and most leave "#" in place for the caller to fill in. SumOf is the base
 * of the totals: it adds up a choice of lines by VAT rate, and the other functions subtract its
 * result from the stored amounts of D. Lines() does the same work line by line, as a table.
 */
#include "documents/purchaseamounts.h"

#include "documents/amounts.h"
#include "documents/chargedreturns.h"
#include "frame/company/doctypes.h"

using namespace SupplierType;

static const QString Charges = " IN " + SQLList(Invoicing);

// Of these lines, one row a rate, rounded as in a total.
static QString SumOf(const QString &lines, const QString &amount)
{
    // The sums are made in whole millionths before they are rounded to money, so that the remains
    // of binary fractions do not tip a half. Lines of 10 and 5 at 23% give 15000000 and 3450000. A
    // line without a rate goes with those at 0.
    const QString net = DiscountedPurchase("L.SUB_TOTAL#");
    const auto sum = [&net](const QString &rate) { return "ROUND(SUM(" + net + rate + ") * 1e6)"; };
    const QString vat = sum(" * COALESCE(L.IVA, 0) / 100");
    return "(SELECT " + amount + " FROM (SELECT " + RoundedPurchaseBase(sum(""), vat, '#') + " AS INCID, "
           + RoundedMillionths(vat, '#') + " AS IVA, SUM(" + net
           + " * COALESCE(L.RET, 0) / 100) AS RET FROM DOC_DUMP_FORN L" + lines + " GROUP BY COALESCE(L.IVA, 0)))";
}

static QString TotalOfSums()
{
    // VAT is rounded for each rate, but withholding only once, over the sum of all rates.
    return "SUM(INCID) + SUM(IVA) - " + RoundedMoney("SUM(RET)", '#');
}

// Of the lines that D charges again.
static QString ChargedBefore(const QString &amount)
{
    // L are lines of earlier documents that point to D, and O is the header they came from. The
    // condition on O also drops lines without a header, in spite of the left join.
    return SumOf(
        " LEFT JOIN DOC_CAB_FORN O ON O.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
        " WHERE L.CODIGO_DOC_ASSOC = D.CODIGO_DOCUMENTO AND O.CODIGO_TIPO + 0"
            + Charges,
        amount);
}

static QString ChargedTotalBefore()
{
    return ChargedBefore(TotalOfSums());
}

static QString NewlyCharged(const QString &amount, const QString &before)
{
    // If D comes to 300 and 120 of it was charged before, 180 counts here. No such lines give a
    // null sum, which is taken as 0.
    return SignedPurchase(amount + " - IIF(D.DOC_ASS = 'S', COALESCE(" + before + ", 0), 0)");
}

// One that only repeats what others have charged is no purchase.
QString Purchased::Counted()
{
    // Only currency 1 decides, whatever the caller puts for "#". A total of 300 of which 300 was
    // charged before leaves 0, and D drops out; without earlier charges the difference is null,
    // becomes 1, and D stays.
    return "D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO" + Charges + " AND D.CODIGO_ESTADO <> "
           + QString::number(DocState::Cancelled) + " AND (D.DOC_ASS <> 'S' OR COALESCE(ROUND(D.VALOR_TOTAL1 - "
           + ChargedTotalBefore().replace('#', '1') + ", 6), 1) <> 0)";
}

QString Purchased::Total()
{
    return NewlyCharged("D.VALOR_TOTAL#", ChargedTotalBefore());
}

QString Purchased::Base()
{
    // The stored total is after withholding, so the base is got back from it: 980 - 230 + 250 =
    // 1000.
    return NewlyCharged("D.VALOR_TOTAL# - D.VALOR_IVA# + D.VALOR_RET#", ChargedBefore("SUM(INCID)"));
}

QString Purchased::VAT()
{
    return NewlyCharged("D.VALOR_IVA#", ChargedBefore("SUM(IVA)"));
}

QString Purchased::Withholding()
{
    return NewlyCharged("D.VALOR_RET#", ChargedBefore(RoundedMoney("SUM(RET)", '#')));
}

// The lines of D with the document K that has gathered them. A guide that gathers an invoice leaves the debt where it
// is.
static const QString OwnLines =
    " LEFT JOIN DOC_CAB_FORN K ON K.CODIGO_DOCUMENTO = L.CODIGO_DOC_ASSOC"
    " WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND ";
// Charges has to stay above this, since the statics of a file are set up in the order they are
// written.
static const QString IsTaken = "(L.CODIGO_DOC_ASSOC + 0 > 0 AND (D.CODIGO_TIPO + 0 NOT IN " + SQLList(Owed)
                               + " OR K.CODIGO_TIPO + 0" + Charges + "))";

static QString LessTaken(const QString &amount, const QString &taken, const QString &listed = "TRUE")
{
    // OwnLines ends in "AND", so a condition has to follow it. The default TRUE lets every later
    // document K count.
    return SignedPurchase(amount + " - COALESCE(" + SumOf(OwnLines + IsTaken + " AND " + listed, taken) + ", 0)");
}

QString Purchased::HasOwn()
{
    const QString lines = "EXISTS(SELECT 1 FROM DOC_DUMP_FORN L" + OwnLines;
    // True if no line was taken, which holds for a document without lines too, or if a line with a
    // quantity is left. Lines of quantity 0 that stay behind do not keep D in the list.
    return "(NOT " + lines + IsTaken + ") OR " + lines + "L.QUANTIDADE <> 0 AND NOT " + IsTaken + "))";
}

QString Purchased::OwnTotal(const QString &listed)
{
    return LessTaken("D.VALOR_TOTAL#", TotalOfSums(), listed);
}

QString Purchased::OwnSettled()
{
    // Takes off the same sum as OwnTotal, so the difference of the two stays what is open on D: a
    // total of 300, with 120 settled and 120 taken, gives 180 and 0.
    return LessTaken("D.VALOR_LIQUIDADO#", TotalOfSums());
}

QString Purchased::OwnVAT(const QString &listed)
{
    return LessTaken("D.VALOR_IVA#", "SUM(IVA)", listed);
}

QString Purchased::OwnWithholding(const QString &listed)
{
    return LessTaken("D.VALOR_RET#", RoundedMoney("SUM(RET)", '#'), listed);
}

// Of two documents that have a line, the one with the greater weight counts for it, and of equal ones the first.
static QString Weight(const QString &header)
{
    return "CASE WHEN " + header + ".CODIGO_TIPO + 0" + Charges + " THEN 2 WHEN " + header + ".CODIGO_TIPO + 0 IN "
           + SQLList({InternalIn, InternalOut}) + " THEN 1 ELSE 0 END";
}

QString Purchased::Lines()
{
    // Strictly greater, so that between equals the line stays with D: an invoice takes over the
    // line of an internal document, but not that of another invoice.
    const QString goesOver = Weight("K") + " > " + Weight("D");
    const auto lines = [](const QString &counting, const QString &tables, const QString &condition) {
        // The columns are named by position at the end of the query, so their order has to match
        // there. The caller also binds :ANULADO.
        return "SELECT " + counting + ".CODIGO_FORNECEDOR, " + counting + ".CODIGO_TIPO, L.CODIGO_DUMP, L.ID_ARTIGO, "
               + SignedPurchase("L.QUANTIDADE") + ", " + SignedPurchase(DiscountedPurchase("L.SUB_TOTAL1")) + " FROM "
               + tables + " WHERE " + counting + ".ID_EMPRESA = :EMPRESA AND " + counting
               + ".DATA_EMISSAO BETWEEN :DE AND :ATE AND " + counting + ".CODIGO_ESTADO <> :ANULADO AND " + counting
               + ".CODIGO_TIPO NOT IN " + SQLList({DeliveryGuide, ReturnNote, Payment, ConsignmentGuide}) + " AND "
               + condition;
    };
    // The two halves have opposite conditions, so a line comes out of one of them only; a change
    // to one needs its counterpart in the other. A line whose gathering document no longer exists
    // stays with D.
    return "("
           + lines("D", "DOC_CAB_FORN D JOIN DOC_DUMP_FORN L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO",
                   "(L.CODIGO_DOC_ASSOC + 0 = 0 OR NOT EXISTS(SELECT 1 FROM DOC_CAB_FORN K"
                   " WHERE K.CODIGO_DOCUMENTO = L.CODIGO_DOC_ASSOC AND "
                       + goesOver + "))")
           + " UNION ALL "
           // A left join, or the engine would begin with the gathered lines of all years.
           + lines("K",
                   "DOC_CAB_FORN K LEFT JOIN " + ChargedPurchaseLines()
                       + " L ON L.CODIGO_DOC_ASSOC = K.CODIGO_DOCUMENTO"
                       + " LEFT JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO",
                   "L.CODIGO_DOC_ASSOC > 0 AND " + goesOver)
           + ") V (CODIGO_FORNECEDOR, CODIGO_TIPO, CODIGO_DUMP, ID_ARTIGO, QUANTIDADE, LIQUIDO)";
}
