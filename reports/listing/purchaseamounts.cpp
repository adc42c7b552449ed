/*
 * Writes the SQL that counts a purchased line once, though its own document and a later one may
 * both charge it. A gathered line stays with its document and points to the later one through
 * CODIGO_DOC_ASSOC. The header amounts take such lines off D, while Lines hands them over to the
 * document that charges them.
 */
#include "reports/listing/purchaseamounts.h"

#include "frame/company/doctypes.h"
#include "frame/data/sql.h"
#include "reports/listing/doccolumns.h"

using namespace SupplierType;

static const QString VATShare = "COALESCE(L.IVA, 0) / 100";
static const QString WithheldShare = "COALESCE(L.RET, 0) / 100";

// An amount of D, less the share of those of its lines that a later purchase has gathered. The share is a factor of a
// line's net value.
static QString NotGathered(const QString &amount, const QString &share)
{
    // A SUM over no lines is null and would blank the whole amount, hence the COALESCE. With a
    // total of 123 and one gathered line of net 40 at 23% VAT, 40 * 1.23 = 49.20 goes off and
    // 73.80 stays. The "+ 0" keeps Firebird from using an index on that column, so the lines are
    // sought by their document.
    return SignedPurchase(
        amount + " - COALESCE((SELECT ROUND(SUM(" + DiscountedPurchase("L.SUB_TOTAL#") + " * (" + share
        + ")), 2) FROM DOC_DUMP_FORN L LEFT JOIN DOC_CAB_FORN K ON K.CODIGO_DOCUMENTO = L.CODIGO_DOC_ASSOC"
          " WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND L.CODIGO_DOC_ASSOC + 0 > 0 AND K.CODIGO_TIPO + 0 IN "
        + PurchaseTypes() + "), 0)");
}

// A purchase is closed when another has gathered all of it.
QString Purchased::Counted()
{
    return "D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN " + PurchaseTypes() + " AND D.CODIGO_ESTADO NOT IN "
           + SQLList({DocState::Closed, DocState::Cancelled});
}

QString Purchased::Total()
{
    return NotGathered("D.VALOR_TOTAL#", "1 + " + VATShare + " - " + WithheldShare);
}

QString Purchased::Base()
{
    // The total includes VAT and has the withholding taken off: 100 + 23 - 25 = 98. Undoing both,
    // 98 - 23 + 25, gives the base of 100, and a gathered line then counts with its bare net
    // value.
    return NotGathered("D.VALOR_TOTAL# - D.VALOR_IVA# + D.VALOR_RET#", "1");
}

QString Purchased::VAT()
{
    return NotGathered("D.VALOR_IVA#", VATShare);
}

QString Purchased::Withholding()
{
    return NotGathered("D.VALOR_RET#", WithheldShare);
}

// A guide charges nothing: neither are its own lines purchases, nor does it take those of another.
QString Purchased::Lines()
{
    const QString guides = SQLList({DeliveryGuide, ReturnNote, ConsignmentGuide});
    const auto lines = [](const QString &payer, const QString &tables, const QString &condition) {
        return "SELECT " + payer + ".CODIGO_FORNECEDOR, " + payer + ".CODIGO_TIPO, L.CODIGO_DUMP, L.ID_ARTIGO, "
               + SignedPurchase("L.QUANTIDADE") + ", " + SignedPurchase(DiscountedPurchase("L.SUB_TOTAL1")) + " FROM "
               + tables + " WHERE " + payer + ".ID_EMPRESA = :EMPRESA AND " + payer
               + ".DATA_EMISSAO BETWEEN :DE AND :ATE AND " + payer + ".CODIGO_ESTADO <> :ANULADO AND " + payer
               + ".CODIGO_TIPO NOT IN " + SQLList({DeliveryGuide, ReturnNote, Payment, ConsignmentGuide}) + " AND "
               + condition;
    };
    // The first half gives D its own lines that were not gathered, or only by a guide; the second
    // gives K the lines that it gathered. Ten units on a guide that is later invoiced thus count
    // once, under the invoice's supplier, type and date. Both halves must keep the column order of
    // the list after V.
    return "("
           + lines("D", "DOC_CAB_FORN D JOIN DOC_DUMP_FORN L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO",
                   "(L.CODIGO_DOC_ASSOC + 0 = 0 OR EXISTS(SELECT 1 FROM DOC_CAB_FORN K"
                   " WHERE K.CODIGO_DOCUMENTO = L.CODIGO_DOC_ASSOC AND K.CODIGO_TIPO + 0 IN "
                       + guides + "))")
           + " UNION ALL "
           + lines("K",
                   "DOC_CAB_FORN K JOIN DOC_DUMP_FORN L ON L.CODIGO_DOC_ASSOC = K.CODIGO_DOCUMENTO"
                   " LEFT JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO",
                   "L.CODIGO_DOC_ASSOC > 0")
           + ") V (CODIGO_FORNECEDOR, CODIGO_TIPO, CODIGO_DUMP, ID_ARTIGO, QUANTIDADE, LIQUIDO)";
}
