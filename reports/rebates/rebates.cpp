/*
 * Describes the listings that turn a period's totals into rebates or commissions. An inner query
 * sums documents by client, supplier or salesman, the next level looks up the rate for that total
 * with the subquery from Earned, and the columns work out the amount. RebateListing sets the title
 * and parameters first and then has one of the two Describe functions fill in the rest, since the
 * commission one adds to the subtitle already there.
 */
#include "reports/rebates/rebates.h"

#include "documents/purchaseamounts.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"
#include "reports/analyses/linecolumns.h"
#include "reports/listing/listingchoices.h"

namespace {

// The total is compared as it is shown: a hair beside a bound is on it.
QString Earned(TRebateBasis basis, const QString &total)
{
    // With two decimals a total of 499.996 is compared as 500.00, so it reaches an interval that
    // starts at 500.
    const int decimals = MaskDecimals(basis == TRebateBasis::Value ? Company().mask1 : QuantityMask);
    // A zero limit is open on its side, and a row with both at zero is passed over. With 100 to
    // 500 at 3 and 500 to 0 at 5, a total of 500 fits both and earns 3, as the lower start sorts
    // first; 800 earns 5. A total of 50 fits neither and gives null, not zero.
    return QString(
               "(SELECT FIRST 1 I.RPL_VAL_RAP FROM RAPPEL_INTERV I"
               " WHERE I.ID_EMPRESA = :EMPRESA AND I.RPL_TIPO = :TIPO AND I.RPL_SUBTIPO = %1"
               " AND (I.RPL_VAL_MIN = 0 OR ROUND(%2, %3) >= I.RPL_VAL_MIN)"
               " AND (I.RPL_VAL_MAX = 0 OR ROUND(%2, %3) <= I.RPL_VAL_MAX)"
               " AND (I.RPL_VAL_MIN <> 0 OR I.RPL_VAL_MAX <> 0) ORDER BY I.RPL_VAL_MIN, I.RPL_ID)")
        .arg(QString::number(int(basis)), total, QString::number(decimals));
}

TListingColumn Percent(const QString &caption, const QString &field)
{
    return Col::Plain(caption, field, {}, 5).Formatted(RateMask);
}

void DescribeRebates(TListing &listing, bool ofSales)
{
    // Both sides give the same three names, ENTIDADE, QTD and VALSIVA, so the query around them
    // fits sales and purchases alike. Lines without an article count in the value but add 0 to the
    // quantity.
    const QString lines =
        ofSales ? "D.CODIGO_CLIENTE AS ENTIDADE, SUM(IIF(L.ID_ARTIGO > 0, " + SoldQuantity() + ", 0)) AS QTD, SUM("
                      + SoldValue() + ") AS VALSIVA FROM " + SaleLines + " WHERE " + IsSale()
                      + " AND D.DATA_EMISSAO BETWEEN :DE AND :ATE AND D.CODIGO_CLIENTE + 0 > 0"
                : "V.CODIGO_FORNECEDOR AS ENTIDADE, SUM(IIF(V.ID_ARTIGO > 0, V.QUANTIDADE, 0)) AS QTD,"
                  " SUM(V.LIQUIDO) AS VALSIVA FROM "
                      + Purchased::Lines() + " WHERE V.CODIGO_FORNECEDOR + 0 > 0 AND V.CODIGO_TIPO NOT IN "
                      + SQLList({SupplierType::InternalIn, SupplierType::InternalOut});
    // The levels are needed because a rate can be looked up only once the totals of S exist, and
    // filtered only once R has it. A party that fits no interval has null in both rates, which
    // fails the <> 0 test and leaves it out.
    listing.from = "(SELECT S.*, " + Earned(TRebateBasis::Value, "S.VALSIVA") + " AS RAPPERC, "
                   + Earned(TRebateBasis::Quantity, "S.QTD") + " AS RAPQT FROM (SELECT " + lines
                   + " GROUP BY 1) S) R LEFT JOIN "
                   + (ofSales ? "CLIENTES E ON E.CODIGO_CLIENTE" : "FORNECEDORES E ON E.CODIGO_FORNECEDOR")
                   + " = R.ENTIDADE WHERE R.RAPPERC <> 0 OR R.RAPQT <> 0";
    // The value rebate is a percentage: 1000 at 3 gives 30. RAPQT is already a quantity and is
    // shown as it is. A party listed for its quantity alone has a null RAPPERC, and so a null
    // RAPVAL.
    listing.columns = {
        Col::Hidden("COD_CLI", "R.ENTIDADE"),
        Col::Plain("NIF", "CONTRIBUINTE", "E.CONTRIBUINTE", 15),
        Col::Plain("Nome", "NOME", "E.NOME", 25).Stretched(),
        Col::Amount("Total s/IVA " + Company().symbol1, "VALSIVA"),
        Percent("Rappel %", "RAPPERC"),
        Col::Amount("Rappel " + Company().symbol1, "RAPVAL", "VALSIVA * RAPPERC / 100"),
        Col::Quantity("Quantidade", "QTD", {}, 8),
        Col::Quantity("Rappel Qtd.", "RAPQT", {}, 8),
        ofSales ? Col::Plain("Tipo de Cliente", "TIPENTID",
                             ValueIn("TIPOS_CLIENTE", "DESCRICAO", "CODIGO_TIPO", "E.TIPO"), 15)
                      .Picking(Choices::ClientTypes())
                : Col::Plain("Tipo de Fornec.", "TIPENTID", "E.TIPO", 15).Picking(Choices::SupplierTypes()),
    };
    listing.order = {"NOME"};
}

void DescribeCommissions(TListing &listing)
{
    // Invoices and their credit notes may leave a rounding error where nothing was sold.
    const auto sum = [](const char *column) { return "SUM(" + SignedSale(column) + ")"; };
    // These are SQL expressions and not numbers; they are repeated in full below because a column
    // alias cannot be used beside its own definition.
    const QString total = sum("D.VALOR_TOTAL1"), vat = sum("D.VALOR_IVA1"), received = sum("D.VALOR_LIQUIDADO1");
    // Takes from the money received its share of VAT: with a total of 123, VAT of 23 and 61.50
    // received, the VAT share is 11.50 and 50 remains. NULLIF turns a zero total into null, so
    // there is no division by zero. Documents without a salesman are gathered under 0.
    const QString sums = "SELECT COALESCE(D.CODIGO_VENDEDOR, 0) AS VENDEDOR, " + total + " AS TOTDOC1, " + total + " - "
                         + vat + " AS TOTDOC1_SIVA, " + received + " AS TOTREC1, " + sum("D.RET1") + " AS TOTRET1, "
                         + received + " - " + received + " * " + vat + " / NULLIF(" + total
                         + ", 0) AS TOTREC1_SIVA FROM DOC_CAB_CLI D WHERE " + IsSale()
                         + " AND D.DATA_EMISSAO BETWEEN :DE AND :ATE GROUP BY 1 HAVING ROUND(" + total + ", 6) <> 0";
    // The rate depends on what was received without VAT, not on what was invoiced. Unlike the
    // rebates, nothing is filtered by rate, so a salesman who fits no interval stays in the list,
    // and the LEFT JOINs keep those without a record or a zone.
    listing.from = "(SELECT S.*, " + Earned(TRebateBasis::Value, "S.TOTREC1_SIVA") + " AS COMISPERC FROM (" + sums
                   + ") S) R LEFT JOIN VENDEDORES V ON V.CODIGO_VENDEDOR = R.VENDEDOR"
                   + " LEFT JOIN ZONAS Z ON Z.CODIGO_ZONA = V.CODIGO_ZONA";
    // The commission is the rate on the amount received without VAT: 50 at 10 gives 5.
    listing.columns = {
        Col::Hidden("CODIGO_VENDEDOR", "R.VENDEDOR"),
        Col::Plain("Cód. Vend.", "VENDCOD", "V.CODIGO").Picking(Choices::SalesmanCodes()),
        Col::Plain("Vendedor", "VENDNOME", "COALESCE(V.DESCRICAO, '<Indefinido>')", 25)
            .Stretched()
            .Picking(Choices::Salesmen()),
        Col::Plain("Zona Vend.", "VENDZONA", "Z.DESCRICAO", 20).Stretched().Picking(Choices::Zones()),
        Col::Amount("Total c/IVA", "TOTDOC1"),
        Col::Amount("Total s/IVA", "TOTDOC1_SIVA"),
        Col::Amount("Receb.c/IVA", "TOTREC1"),
        Col::Amount("Receb.s/IVA", "TOTREC1_SIVA"),
        Percent("Comissão %", "COMISPERC"),
        Col::Amount("Comissão " + Company().symbol1, "COMISVAL", "TOTREC1_SIVA * COMISPERC / 100"),
        Col::Amount("Total Ret.", "TOTRET1"),
    };
    // Added to the period that RebateListing has already written, so it must not replace the text.
    listing.subTitle += " (os totais estão deduzidos da retenção)";
    listing.order = {"VENDNOME"};
    listing.shown = {"VENDNOME", "VENDZONA", "TOTDOC1_SIVA", "TOTRET1", "TOTREC1_SIVA", "COMISPERC", "COMISVAL"};
}

}  // namespace

QString RebateTitle(TRebate rebate)
{
    return rebate == TRebate::Sales       ? "Rappel de vendas"
           : rebate == TRebate::Purchases ? "Rappel de compras"
                                          : "Análise de Vendedores";
}

TListing RebateListing(TRebate rebate, const TPeriod &period)
{
    // TIPO is bound to the number of the enum, which Earned compares with RPL_TIPO, so changing
    // the enum's values would cut stored intervals off from their reports.
    TListing listing{.title = RebateTitle(rebate),
                     .subTitle = "Data de " + DateText(period.from) + " até " + DateText(period.to),
                     .table = "RAPPEL",
                     .params = {{"TIPO", rebate}, {"DE", period.from}, {"ATE", period.to}},
                     .landscape = false};
    if (rebate == TRebate::Commissions)
        DescribeCommissions(listing);
    else
        DescribeRebates(listing, rebate == TRebate::Sales);
    return listing;
}
