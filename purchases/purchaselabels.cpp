#include "purchases/purchaselabels.h"

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/recyclingtax.h"
#include "purchases/purchaselines.h"

#include <cmath>

static bool HasWholeUnits(const TDocLine &line)
{
    return line.article > 0 && line.quantity >= 1 && line.quantity <= std::numeric_limits<int>::max()
           && line.quantity == std::trunc(line.quantity);
}

static long double LabelPrice(int article, const TRow &card, bool withVAT)
{
    const TCompany &company = Company();
    const long double factor = 1 + card.Number("IVA_TAX") / 100;
    long double price = VarRound(card.Number("PRECO_MOEDA1"), company.maskPr);
    // Without a price, the recycling taxes would pass for one.
    if (price == 0)
        return 0;
    if (withVAT != company.pricesIncludeVAT)
        price = withVAT ? price * factor : price / factor;
    return price + GetArticleRecyclingTax(article, withVAT);
}

std::optional<TParams> QueueLabel(int article, int quantity, const TLabelOptions &options, const QString &origin)
{
    const auto card = ReadRow("SELECT A." + ReferenceColumn(options.reference)
                                  + " AS REFERENCIA, A.DESCRICAO_ABREVIADA, I.IVA_TAX, P.PRECO_MOEDA1 FROM ARTIGOS A"
                                    " JOIN PRECARIOS P ON P.CODIGO_PRECO = A.ID_ARTIGO"
                                    " LEFT JOIN IVAS I ON I.IVA_ID = A.ART_IVA_ID"
                                    " WHERE A.ID_ARTIGO = :ARTIGO AND P.CODIGO_PRECARIO = :PRECARIO",
                              {{"ARTIGO", article}, {"PRECARIO", options.priceList}});
    if (!card)
        return {};
    const TCompany &company = Company();
    const long double price = LabelPrice(article, *card, options.withVAT);
    TParams label{{"REFERENCIA", card->Text("REFERENCIA")},
                  {"DESCRICAO", card->Text("DESCRICAO_ABREVIADA").left(LabelDescriptionSize)},
                  {"PRECO1", VarRound(price, company.maskPr)},
                  {"PRECO2", VarRound(price * company.exchangeRate, company.mask2)},
                  {"QTD", quantity},
                  {"DATA", ServerNow().date()},
                  {"ORIGEM", origin},
                  {"ID_EMPRESA", CurrentCompanyId()},
                  {"ID_USER", CurrentUserCode()}};
    label.Set("ID", InsertRow("AUX_BARRAS", label, "ID"));
    return label;
}

int QueueLabels(const TDocLines &lines, const TLabelOptions &options)
{
    int queued = 0;
    TTransaction transaction;
    for (const TDocLine &line : lines.rows)
        queued += HasWholeUnits(line) && QueueLabel(line.article, int(line.quantity), options, "EF");
    transaction.Commit();
    return queued;
}
