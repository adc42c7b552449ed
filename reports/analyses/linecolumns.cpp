#include "reports/analyses/linecolumns.h"

#include "reports/listing/listingchoices.h"

static constexpr char RateMask[] = "##0.##%";

TListingColumn LineCol::Family(const QString &family, int width)
{
    return Col::Plain("Família", "DESCRFAMILIA", ValueIn("FAMILIAS", "DESCRICAO", "CODIGO_FAMILIA", family), width)
        .Picking(Choices::Families());
}

TListingColumn LineCol::FamilyOfArticle(const QString &article, int width)
{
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

TListingColumn LineCol::TypeName(const QString &caption, const QString &field, int width)
{
    return Col::Plain(caption, field,
                      ValueIn("TIPOS_DOCUMENTO", "DESCRICAO", "CODIGO_TIPO", "D.CODIGO_TIPO AND V_.ID_EMPRESA = -1"),
                      width);
}

TListingColumn LineCol::State(const QString &field, int width)
{
    return Col::Plain("Estado", field, ValueIn("ESTADOS", "DESCRICAO", "CODIGO_ESTADO", "D.CODIGO_ESTADO"), width);
}

TListingColumns LineCol::Series()
{
    const auto column = [](const QString &caption, const QString &name, int width) {
        return Col::Plain(caption, name, ValueIn("DOC_SERIES", name, "SRS_ID", "D.DCC_SRS_ID"), width);
    };
    return {column("Série", "SRS_CODIGO", 2).Picking(Choices::SeriesCodes()),
            column("Série descrição", "SRS_DESCR", 15).Picking(Choices::SeriesDescriptions())};
}

TListingColumn LineCol::Situation(const QString &situation)
{
    return Col::Plain("Situação", "SITDESCR", ValueIn("SITUACOES", "SIT_DESCR", "SIT_ID", situation), 15)
        .Picking(Choices::Situations());
}

TListingColumn LineCol::ClientType(const QString &type)
{
    return Col::Plain("Tipo de Cliente", "TIPCLIENTE", ValueIn("TIPOS_CLIENTE", "DESCRICAO", "CODIGO_TIPO", type), 15)
        .Picking(Choices::ClientTypes());
}

TListingColumn LineCol::SupplierType(const QString &field)
{
    return Col::Plain("Tipo de Fornec.", field, "F.TIPO", 15).Picking(Choices::SupplierTypes());
}

QString OfClient(const QString &column)
{
    return "(SELECT C_." + column + " FROM CLIENTES C_ WHERE C_.CODIGO_CLIENTE = D.CODIGO_CLIENTE)";
}
