#include "documents/chargedreturns.h"

#include "documents/amounts.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"

#include <QStringList>

static QString HasOtherTerms()
{
    // Where prices include VAT, one comes back with the noise of having had its own.
    return "(ABS(R.PRECO1 - G.PRECO1) > 1e-6 OR R.DESCONTO <> G.DESCONTO OR R.IVA <> G.IVA"
           " OR COALESCE(R.RET, 0) <> COALESCE(G.RET, 0))";
}

// Before version 211 the note's own line held what was charged for it, and what a purchase has charged stays.
static QString WasChargedAsWritten()
{
    return "EXISTS(SELECT 1 FROM DOC_CAB_FORN K WHERE K.CODIGO_DOCUMENTO = R.CODIGO_DOC_ASSOC AND K.DCF_APP_VER < 211"
           " AND K.CODIGO_TIPO + 0 IN "
           + SQLList(SupplierType::Invoicing) + ")";
}

// Of R and the consigned line G that it names.
static QString IsRepriced()
{
    return "G.CODIGO_DUMP = R.DOC_REF_DUMP AND G.QUANTIDADE <> 0 AND R.QUANTIDADE <> 0 AND " + HasOtherTerms()
           + " AND NOT " + WasChargedAsWritten();
}

// Like Faz_Total: with VAT in the prices a line charges whole cents.
static QString SubtotalAtConsignedPrice()
{
    const QString ofPrice = "ROUND(G.PRECO1 * R.QUANTIDADE, 6)";
    const QString factor = "((1 + COALESCE(G.IVA, 0) / 100) * (1 - COALESCE(G.DESCONTO, 0) / 100))";
    const QString charged = Company().purchasePricesIncludeVAT
                                ? "COALESCE(" + RoundedMoney("G.PRECO1 * R.QUANTIDADE * " + factor) + " / NULLIF("
                                      + factor + ", 0), " + ofPrice + ")"
                                : ofPrice;
    return "COALESCE(ROUND(" + charged + " * G.PRECO# / NULLIF(G.PRECO1, 0), 6), 0)";
}

QString ChargedPurchaseLines()
{
    const auto either = [](const QString &column, const QString &consigned) {
        return "IIF(G.CODIGO_DUMP IS NULL, R." + column + ", " + consigned + ") AS " + column;
    };
    QStringList columns{"R.CODIGO_DUMP", "R.CODIGO_DOCUMENTO", "R.CODIGO_DOC_ASSOC", "R.DOC_REF_DUMP", "R.ID_ARTIGO",
                        "R.CODIGO_LOTE", "R.DD_TXR_ID",        "R.REFERENCIA",       "R.DESC_ABV",     "R.DESCRICAO",
                        "R.QUANTIDADE",  "R.UNIDADE",          "R.MOVIMENTA_STOCK"};
    for (const char *column : {"PRECO1", "PRECO2", "DESCONTO", "IVA", "RET"})
        columns << either(column, QString("G.") + column);
    for (const QChar currency : {'1', '2'})
        columns << either(QString("SUB_TOTAL") + currency, SubtotalAtConsignedPrice().replace('#', currency));
    return "(SELECT " + columns.join(", ") + " FROM DOC_DUMP_FORN R LEFT JOIN DOC_DUMP_FORN G ON " + IsRepriced() + ")";
}

QString ChargedReturn()
{
    return "ROUND(IIF(" + HasOtherTerms() + ", " + SubtotalAtConsignedPrice()
           + ", R.SUB_TOTAL#) * (1 - COALESCE(G.DESCONTO, 0) / 100), 6)";
}

QString HasRepricedReturns()
{
    return "EXISTS(SELECT 1 FROM DOC_DUMP_FORN R JOIN DOC_DUMP_FORN G ON " + IsRepriced()
           + " WHERE R.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO)";
}
