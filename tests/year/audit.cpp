/*
 * Audits the books in the database and returns a sentence for each rule that is broken, so an
 * empty list means that nothing was found. Most rules are SQL text that selects the offending
 * keys: small builders put the queries together from shared fragments, and AuditBooks runs them in
 * turn. Printed totals and signatures need C++ code for each row, so they have functions of their
 * own. The fragments fit together by table alias, D for the document examined and L for its lines,
 * and a query that uses them must keep those names.
 */
#include "tests/year/audit.h"

#include "certification/seal.h"
#include "certification/signature.h"
#include "documents/clientdoc.h"
#include "tests/certification/signaturecheck.h"

namespace {

// The name states what ought to be true, because Note puts "not so for" after it. The query's
// first column must be the key, as that is what gets reported.
struct TRule
{
    const char *name;
    QString offenders;  // selects the keys of the rows that break it
};

const QString SaleTypes = "(1, 3, 4, 5, 6, 7, 8, 9, 10, 11, 14, 16, 24, 96)";
// The discounts apply one after another: 100 less 10% and then 5% is 85.50, not 85.
const QString SaleNet = "L.SUB_TOTAL1 * (1 - L.DESCONTO / 100) * (1 - L.DESCONTO2 / 100) * (1 - L.DESCONTO3 / 100)";
// Takes in lines of other documents that point to this one through CODIGO_DOC_ASSOC, which is how
// a gathering gets its lines.
const QString PurchaseLines =
    " FROM DOC_DUMP_FORN L WHERE L.QUANTIDADE <> 0 AND (L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
    " OR L.CODIGO_DOC_ASSOC = D.CODIGO_DOCUMENTO)";
const QString SaleLines = " FROM DOC_DUMP_CLI L WHERE L.QUANTIDADE <> 0 AND L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO";

// Whether the amount is not that of the lines, rounded once for each rate. A sum that ends in half a cent is held in
// binary, a hair to either side.
QString Differs(const QString &amount, const QString &centsOfLine, const QString &lines)
{
    // Adds 0.5 and cuts off to round the cents of a rate, with the hair moving the edge. A sum of
    // 12.5 cents gives 12 with the lower hair and 13 with the upper, so both 0.12 and 0.13 pass;
    // 12.3 gives 12 either way. A document without lines is expected to come to 0.
    const auto sum = [&](const char *hair) {
        return "COALESCE((SELECT SUM(CENTS) / 100 FROM (SELECT FLOOR(SUM(" + centsOfLine + ") + 0.5 " + hair
               + ") AS CENTS" + lines + " GROUP BY L.IVA)), 0)";
    };
    return amount + " NOT BETWEEN " + sum("- 0.001") + " - 1e-6 AND " + sum("+ 0.001") + " + 1e-6";
}

// A gathering has no lines of its own, and returned goods count against it, at the price at which they came. Where
// prices have VAT they come to whole cents with it.
QString PurchaseNet(bool pricesHaveVAT)
{
    // Takes a net price to what is charged, with VAT and discount. The amount is rounded to cents
    // there and divided by the same factor to come back: 0.81 at 23% is 0.9963, charged as 1.00,
    // which is 0.813008 net. The inner ROUND removes binary noise before FLOOR can cut a cent off.
    const QString factor = "((1 + G.IVA / 100) * (1 - G.DESCONTO / 100))";
    const QString price = "G.PRECO1 * L.QUANTIDADE";
    const QString charged =
        pricesHaveVAT ? "FLOOR(ROUND(" + price + " * " + factor + " * 100, 6) + 0.5) / 100 / " + factor : price;
    // The price of the line referred to, G, counts only if the line came in through
    // CODIGO_DOC_ASSOC and the two prices differ; otherwise the line's own subtotal stands. The
    // sign is -1 when just one of the two documents, the line's own and the one examined, is of
    // type 4, 9 or 22. A document's own lines therefore keep their sign.
    return "COALESCE((SELECT " + charged + " FROM DOC_DUMP_FORN G WHERE G.CODIGO_DUMP = L.DOC_REF_DUMP"
           + " AND L.CODIGO_DOC_ASSOC = D.CODIGO_DOCUMENTO AND ABS(G.PRECO1 - L.PRECO1) > 1e-6), L.SUB_TOTAL1)"
           + " * (1 - L.DESCONTO / 100) * (SELECT IIF((O.CODIGO_TIPO IN (4, 9, 22)) = (D.CODIGO_TIPO IN (4, 9, 22)), 1, -1)"
           + " FROM DOC_CAB_FORN O WHERE O.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO)";
}

// The document does not tell whether prices had VAT on its day.
QString PurchasesThatDiffer(const QString &amount, const QString &centsOfNet)
{
    QString purchases =
        "SELECT D.CODIGO_DOCUMENTO FROM DOC_CAB_FORN D WHERE D.CODIGO_TIPO <> 90 AND D.CODIGO_ESTADO <> 6";
    // Joined with AND, so a purchase is reported only if its amount fits neither way of reading
    // the prices.
    for (const bool pricesHaveVAT : {false, true})
        purchases += " AND " + Differs(amount, PurchaseNet(pricesHaveVAT) + centsOfNet, PurchaseLines);
    return purchases;
}

QList<TRule> TotalRules()
{
    // Ends in AND, so that each rule adds just its condition. Unlike the purchases, cancelled
    // sales are checked too. Differs wants cents: a net amount is multiplied by 100, while VAT is
    // net times the rate, since the two hundreds cancel out: 10.00 at 23% is 230 cents.
    const QString sales = "SELECT D.CODIGO_DOCUMENTO FROM DOC_CAB_CLI D WHERE D.CODIGO_TIPO IN " + SaleTypes + " AND ";
    return {
        {"A sale's net amount is that of its lines",
         sales + Differs("D.VALOR_ILIQUIDO1 - D.VALOR_DESCONTO1", SaleNet + " * 100", SaleLines)},
        {"A sale's VAT is that of its rates", sales + Differs("D.VALOR_IVA1", SaleNet + " * L.IVA", SaleLines)},
        {"A sale's total is its net amount and VAT, less withholding",
         sales + "ABS(D.VALOR_ILIQUIDO1 - D.VALOR_DESCONTO1 + D.VALOR_IVA1 - D.RET1 - D.VALOR_TOTAL1) > 1e-6"},
        {"A purchase's VAT is that of its rates", PurchasesThatDiffer("D.VALOR_IVA1", " * L.IVA")},
        {"A purchase's total is its lines and their VAT, less withholding",
         PurchasesThatDiffer("D.VALOR_TOTAL1 + D.VALOR_RET1 - D.VALOR_IVA1", " * 100")},
    };
}

QList<TRule> AccountRules()
{
    // PAGO is what the receipts in force, types 13 and 89, say they settled of the document.
    // Adding 0 to a column leaves its value alone but makes it an expression, which an ordinary
    // index on that column does not serve.
    const QString owed =
        "(SELECT D.*, COALESCE((SELECT SUM(L.SUB_TOTAL1) FROM DOC_DUMP_CLI L"
        " JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
        " WHERE L.DOC_ASS = D.CODIGO_DOCUMENTO AND R.CODIGO_TIPO + 0 IN (13, 89) AND R.CODIGO_ESTADO <> 6), 0) AS PAGO"
        " FROM DOC_CAB_CLI D WHERE D.CODIGO_TIPO IN (1, 3, 4))";
    // A purchase may be paid directly, by a type 90 document that refers to it, or as a share of a
    // joint payment, so both sums are added. Purchases with lines gathered into another document
    // are left out.
    const QString bought =
        "(SELECT D.*, COALESCE((SELECT SUM(P.VALOR_TOTAL1) FROM DOC_CAB_FORN P"
        " WHERE P.DOC_REF = D.CODIGO_DOCUMENTO AND P.CODIGO_TIPO + 0 = 90), 0)"
        " + COALESCE((SELECT SUM(RA_VALOR_LIQUIDADO1) FROM RECIBOS_AGRUP_FORN WHERE RA_DOC_ASS = D.CODIGO_DOCUMENTO), 0) AS PAGO"
        " FROM DOC_CAB_FORN D WHERE D.CODIGO_TIPO IN (1, 3, 4) AND NOT EXISTS (SELECT 1 FROM DOC_DUMP_FORN L"
        " WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND L.CODIGO_DOC_ASSOC + 0 <> 0))";
    // Works on either of the two sets above, as both offer PAGO. For a total of 100, nothing paid
    // requires state 1, 40 paid state 4 and 100 paid state 3; a total of 0 requires state 3 at
    // once. A cancelled document must have nothing paid.
    const QString unsettled =
        " WHERE IIF(CODIGO_ESTADO = 6, PAGO > 0, ABS(VALOR_LIQUIDADO1 - PAGO) > 1e-6 OR PAGO > VALOR_TOTAL1 + 1e-6"
        " OR CODIGO_ESTADO <> CASE WHEN PAGO > VALOR_TOTAL1 - 1e-6 THEN 3 WHEN PAGO > 0 THEN 4 ELSE 1 END)";
    // Settlement lines hold positive amounts, so the sign comes from the type of the settled
    // document, with type 4 counting against the rest. A joint payment has a negative DOC_REF,
    // which is also the key of its shares in RECIBOS_AGRUP_FORN. A client without open documents
    // is expected to owe 0.
    return {
        {"A sale is settled by as much as its receipts say", "SELECT CODIGO_DOCUMENTO FROM " + owed + unsettled},
        {"A receipt's total is what it settles, less the credit notes that it takes",
         "SELECT R.CODIGO_DOCUMENTO FROM DOC_CAB_CLI R WHERE R.CODIGO_TIPO = 13 AND 1e-6 < ABS(R.VALOR_TOTAL1"
         " - COALESCE((SELECT SUM(IIF(D.CODIGO_TIPO = 4, -1, 1) * L.SUB_TOTAL1) FROM DOC_DUMP_CLI L"
         " JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = L.DOC_ASS WHERE L.CODIGO_DOCUMENTO = R.CODIGO_DOCUMENTO), 0))"},
        {"A purchase is settled by as much as its payments say", "SELECT CODIGO_DOCUMENTO FROM " + bought + unsettled},
        {"A payment of several purchases is their sum",
         "SELECT P.CODIGO_DOCUMENTO FROM DOC_CAB_FORN P WHERE P.CODIGO_TIPO = 90 AND P.DOC_REF < 0 AND 1e-6 < ABS(P.VALOR_TOTAL1"
         " - COALESCE((SELECT SUM(RA_VALOR_LIQUIDADO1) FROM RECIBOS_AGRUP_FORN WHERE RA_CODIGO_DOCUMENTO = P.DOC_REF), 0))"},
        {"A client's credit in use is what he owes",
         "SELECT C.CODIGO_CLIENTE FROM CLIENTES C WHERE 1e-4 < ABS(C.CREDITO_ACTUAL - COALESCE((SELECT"
         " SUM(IIF(D.CODIGO_TIPO = 4, -1, 1) * (D.VALOR_TOTAL1 - D.VALOR_LIQUIDADO1)) FROM DOC_CAB_CLI D"
         " WHERE D.CODIGO_CLIENTE = C.CODIGO_CLIENTE AND D.CODIGO_TIPO + 0 IN (1, 3, 4) AND D.CODIGO_ESTADO <> 6), 0))"},
    };
}

QList<TRule> CashVATRules()
{
    // Stops at IN so that the caller can add the list of types, and needs a D with
    // CODIGO_DOCUMENTO around it. In these lines PRECO1 holds the VAT accounted for at the line's
    // rate.
    const QString settling =
        " FROM DOC_DUMP_CLI P JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = P.CODIGO_DOCUMENTO"
        " WHERE P.DOC_ASS = D.CODIGO_DOCUMENTO AND R.CODIGO_ESTADO <> 6 AND R.CODIGO_TIPO + 0 IN ";
    // In the first rule the grouped subquery is named D again, so that the same fragment can refer
    // to it. Documents settled in part are checked only if they have a rectification, type 40.
    // With 23.00 of VAT expected, 22.98 passes and 22.97 does not. In the last rule, a line
    // without a document, where DOC_ASS is 0, marks money paid back and exempts the compensation.
    return {
        // Credit notes, rounded one by one, may take a cent or two beyond it.
        {"The VAT of each rate of a cash-VAT document that is settled or rectified is accounted for, once",
         "SELECT DISTINCT CODIGO_DOCUMENTO FROM (SELECT D.CODIGO_DOCUMENTO, L.IVA, SUM(" + SaleNet
             + " * L.IVA / 100) AS VALOR"
             + " FROM DOC_CAB_CLI D JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
             + " WHERE D.CODIGO_TIPO IN (1, 3, 4) AND D.CODIGO_SUBTIPO = 2 AND D.CODIGO_ESTADO <> 6 AND D.VALOR_TOTAL1 > 0 AND L.IVA > 0"
             + " AND (D.CODIGO_ESTADO = 3 OR EXISTS (SELECT 1" + settling + "(40))) GROUP BY 1, 2) D"
             + " WHERE 0.026 < ABS(D.VALOR - COALESCE((SELECT SUM(P.PRECO1)" + settling
             + "(13, 40, 89) AND P.IVA = D.IVA), 0))"},
        {"No rectification stands on a cancelled document",
         "SELECT D.CODIGO_DOCUMENTO FROM DOC_CAB_CLI D WHERE D.CODIGO_ESTADO = 6 AND EXISTS (SELECT 1" + settling
             + "(40))"},
        {"A compensation that pays nothing back takes as much VAT from its invoices as from its credit notes",
         "SELECT R.CODIGO_DOCUMENTO FROM DOC_CAB_CLI R JOIN DOC_DUMP_CLI P ON P.CODIGO_DOCUMENTO = R.CODIGO_DOCUMENTO"
         " JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = P.DOC_ASS WHERE R.CODIGO_TIPO = 89 AND NOT EXISTS (SELECT 1"
         " FROM DOC_DUMP_CLI B WHERE B.CODIGO_DOCUMENTO = R.CODIGO_DOCUMENTO AND B.DOC_ASS + 0 = 0)"
         " GROUP BY R.CODIGO_DOCUMENTO, P.IVA HAVING ABS(SUM(IIF(D.CODIGO_TIPO = 4, -1, 1) * P.PRECO1)) > 1e-6"},
    };
}

QList<TRule> StockRules()
{
    // Purchases bring goods in and sales take them out, except for the listed types, which do the
    // reverse. Cancelled documents and lines that do not move stock are left out.
    const QString moved =
        "SELECT L.ID_ARTIGO, L.CODIGO_LOTE, IIF(D.CODIGO_TIPO IN (4, 9, 22), -1, 1) * L.QUANTIDADE AS QTD"
        " FROM DOC_DUMP_FORN L JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
        " WHERE D.CODIGO_ESTADO <> 6 AND L.MOVIMENTA_STOCK = 'S'"
        " UNION ALL SELECT L.ID_ARTIGO, L.CODIGO_LOTE, IIF(D.CODIGO_TIPO IN (4, 9, 11, 31, 34), 1, -1) * L.QUANTIDADE"
        " FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
        " WHERE D.CODIGO_ESTADO <> 6 AND L.MOVIMENTA_STOCK = 'S'";
    // Adds the stock held as a negative movement, so that the sum must be 0: 10 in, 3 out and 7
    // held give 10 - 3 - 7. UNION ALL matches columns by position, so held must supply article,
    // batch and quantity in that order, with 0 for the key not in use. Keys of 0 are skipped.
    const auto differs = [&moved](const QString &key, const QString &held) {
        return "SELECT " + key + " FROM (" + moved + " UNION ALL " + held + ") WHERE " + key + " > 0 GROUP BY 1"
               + " HAVING ABS(SUM(QTD)) > 1e-4";
    };
    // In the last rule AND binds before OR: the limit set by the line's own quantity holds for
    // type 24 as well, while the comparison with the lines that took from it does not.
    return {
        {"An article's stock is what its lines have moved",
         differs("ID_ARTIGO", "SELECT ID_ARTIGO, 0, -STOCK_EXISTENTE FROM ARTIGOS")},
        {"A batch holds what its lines have moved",
         differs("CODIGO_LOTE", "SELECT 0, ID_LOTES_DUMP, -LOTE_QTD FROM LOTES_DUMP")},
        {"A unit is in stock at most once",
         "SELECT MIN(NS_ID) FROM NUM_SERIE WHERE NS_DISPONIVEL = 'S' GROUP BY NS_ID_ARTIGO, NS_NUM_SERIE HAVING COUNT(*) > 1"},
        {"What is noted as taken from a line was taken, and was there",
         "SELECT S.CODIGO_DOCUMENTO FROM DOC_DUMP_CLI S JOIN DOC_CAB_CLI O ON O.CODIGO_DOCUMENTO = S.CODIGO_DOCUMENTO"
         " WHERE S.QUANT_IMPORT > ABS(S.QUANTIDADE) + 1e-6"
         " OR O.CODIGO_TIPO <> 24 AND 1e-6 < ABS(S.QUANT_IMPORT - COALESCE((SELECT SUM(L.QUANTIDADE) FROM DOC_DUMP_CLI L"
         " JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO WHERE L.DOC_ASS = S.CODIGO_DOCUMENTO"
         " AND L.DOC_REF_DUMP = S.CODIGO_DUMP AND D.CODIGO_ESTADO <> 6), 0))"},
    };
}

QList<TRule> WholenessRules()
{
    // The side completes the names of both tables, so lines are looked up among the headers of
    // their own kind. It reports keys of lines, not of documents.
    const auto strays = [](const QString &side) {
        return "SELECT L.CODIGO_DUMP FROM DOC_DUMP_" + side + " L WHERE NOT EXISTS (SELECT 1 FROM DOC_CAB_" + side
               + " D WHERE D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO)";
    };
    return {{"A sale's line has its document", strays("CLI")}, {"A purchase's line has its document", strays("FORN")}};
}

// Among distinct numbers counted from 1, the highest equals the count unless one is missing: 1, 2
// and 4 are three numbers with a highest of 4. Twins show up because COUNT(DISTINCT) falls short.
// A faulty series is reported by its lowest document key.
const TRule NumberRule{
    "The numbers of a series begin with 1 and have neither gaps nor twins",
    "SELECT MIN(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI GROUP BY ID_EMPRESA, CODIGO_TIPO, FLOOR(NUMERO / 1000000)"
    " HAVING COUNT(*) <> COUNT(DISTINCT NUMERO) OR COUNT(*) <> MAX(NUMERO - FLOOR(NUMERO / 1000000) * 1000000)"};

// Gives the full count but names at most five keys. The rule's text goes in first, so it must not
// contain a percent sign followed by a digit, which the later arg calls would take for a place to
// fill.
void Note(QStringList &findings, const char *rule, const QStringList &offenders)
{
    constexpr int Named = 5;
    if (!offenders.isEmpty())
        findings << QString("%1: not so for %2, such as %3")
                        .arg(rule)
                        .arg(offenders.size())
                        .arg(offenders.mid(0, Named).join(", "));
}

}  // namespace

QStringList AuditBooks()
{
    QStringList findings;
    for (const TRule &rule :
         WholenessRules() + TotalRules() + AccountRules() + CashVATRules() + StockRules() + QList{NumberRule}) {
        QStringList offenders;
        ForEachRow(rule.offenders, {}, [&offenders](const TRow &row) { offenders << row.At(0).toString(); });
        Note(findings, rule.name, offenders);
    }
    return findings;
}

QStringList AuditPrintedTotals(bool (*pricesHaveVATOn)(const QDate &))
{
    // In cents. A price comes back with its VAT only a hair beside the one that was typed.
    const QString read =
        "SIGN(L.PRECO1) * FLOOR(ROUND(ABS(L.PRECO1) * (1 + L.IVA / 100) * L.QUANTIDADE, 6) * (1 - L.DESCONTO / 100)"
        " * (1 - L.DESCONTO2 / 100) * (1 - L.DESCONTO3 / 100) * 100 + 0.5 + 1e-6)";
    QStringList offenders;
    ForEachRow(
        "SELECT D.CODIGO_DOCUMENTO, D.DATA_REGISTO FROM DOC_CAB_CLI D WHERE D.CODIGO_TIPO IN (1, 3, 4, 16)"
        " AND ABS((D.VALOR_TOTAL1 + D.RET1) * 100 - (SELECT SUM("
            + read + ")" + SaleLines + ")) > 1e-4 ORDER BY 1",
        {}, [&](const TRow &row) {
            // The caller's function decides by date, which SQL cannot ask, so the query selects
            // the date as well and the rows are filtered here.
            if (pricesHaveVATOn(row.Date("DATA_REGISTO")))
                offenders << row.At(0).toString();
        });
    QStringList findings;
    Note(findings, "With VAT in the prices, the total is the sum of the lines as printed", offenders);
    return findings;
}

QStringList AuditSignatures()
{
    QStringList unsealed, unchained;
    // Holds the last signature seen for each type and series, the series being the number without
    // its last six digits.
    std::map<std::pair<int, qint64>, QString> lastOfSeries;
    // The order by key matters: each signature is checked against the one before it in its series.
    ForEachClientDocHeader("D.CODIGO_TIPO NOT IN (24, 31, 32, 33, 34, 92, 93, 95) ORDER BY D.CODIGO_DOCUMENTO", {},
                           [&](const TClientDoc &doc) {
                               if (CheckDocSeal(doc.code) != SealState::Intact)
                                   unsealed << QString::number(doc.code);
                               // Comes after the seal check, so types that are not signed still
                               // have their seals checked.
                               if (!IsSignedDocType(doc.type))
                                   return;
                               // A reference into the map, so the assignment at the end updates
                               // the series. The first document of a series finds an empty string
                               // here.
                               QString &previous = lastOfSeries[{doc.type, doc.issue.number / 1'000'000}];
                               const QString text =
                                   SignatureText({doc.type, doc.issue.number, doc.issueDate, doc.issue.registered,
                                                  doc.totals.total.first + doc.totals.withholding.first, previous});
                               if (!VerifyDocHash(text, doc.issue.hash, doc.issue.hashControl))
                                   unchained << QString::number(doc.code);
                               // Must follow the check, which needs the earlier value. It keeps
                               // the stored hash even if the check failed, so the next document is
                               // judged against what the books really hold.
                               previous = doc.issue.hash;
                           });
    QStringList findings;
    Note(findings, "A document is as it was sealed", unsealed);
    Note(findings, "A document is signed with the one before it", unchained);
    return findings;
}
