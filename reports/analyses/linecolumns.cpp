/*
 * Turns SQL expressions handed in by the caller into listing columns, and builds the condition
 * that picks sale documents. The arguments are statement text, not values, so each must make sense
 * under the aliases of the caller's FROM; IsSale itself relies on D.
 */
#include "reports/analyses/linecolumns.h"

#include "platform/text/mask.h"
#include "reports/listing/listingchoices.h"

TListingColumn LineCol::Family(const QString &family, int width)
{
    return Col::Plain("Família", "DESCRFAMILIA", ValueIn("FAMILIAS", "DESCRICAO", "CODIGO_FAMILIA", family), width)
        .Picking(Choices::Families());
}

TListingColumn LineCol::FamilyOfArticle(const QString &article, int width)
{
    // The alias A_ keeps the subselect from capturing an expression of the caller that uses A for
    // its own ARTIGOS.
    return Family("(SELECT A_.CODIGO_FAMILIA FROM ARTIGOS A_ WHERE A_.ID_ARTIGO = " + article + ")", width);
}

TListingColumns LineCol::Batch(const QString &batch, int propertiesWidth)
{
    const auto column = [&batch](const QString &caption, const QString &name, int width) {
        return Col::Plain(caption, name, ValueIn("LOTES_DUMP", name, "ID_LOTES_DUMP", batch), width);
    };
    return {column("Referência Lote", "REFERENCIA_LOTE", -1), column("Propried. Lote", "LOTE_ALL", propertiesWidth)};
}

TListingColumn LineCol::ArticleType(const QString &caption, const QString &article, int width)
{
    // NULLIF turns article 0 into null, so no row matches and COALESCE supplies 'Serviço'. An
    // article whose type has no ProdType description ends there too.
    return Col::Plain(caption, "PRODTYPEDESCR",
                      "COALESCE((SELECT P_.DES_DESCR FROM ARTIGOS A_"
                      " LEFT JOIN DESCRICOES P_ ON P_.DES_TIPO = 'ProdType' AND P_.DES_CODIGO = A_.TIPO_ARTIGO"
                      " WHERE A_.ID_ARTIGO = NULLIF("
                          + article + ", 0)), 'Serviço')",
                      width)
        .Picking(Choices::ArticleTypes());
}

TListingColumn LineCol::VATRate(const QString &rate)
{
    return Col::Plain("Tx.IVA", "IVA", rate, 6).Formatted(RateMask);
}

TListingColumn LineCol::WithholdingRate(const QString &rate)
{
    return Col::Plain("Tx.Ret.", "RET", rate, 5).Formatted(RateMask);
}

QString IsSale(const QString &types)
{
    return "D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN " + types + " AND D.CODIGO_ESTADO <> :ANULADO";
}
