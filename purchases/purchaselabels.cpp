/*
 * Turns purchase lines into rows of the label queue, with prices read at that moment. QueueLabels
 * works out how many labels each line needs and has QueueLabel write one row for it, all within
 * one transaction. QueueLabel also works alone for a single article.
 */
#include "purchases/purchaselabels.h"

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/recyclingtax.h"
#include "purchases/purchaselines.h"

#include <cmath>

// What went back of a consignment stands beside its line in the invoice.
static long double QuantityKept(const TDocLine &line, const TDocLines &lines)
{
    long double kept = line.quantity;
    for (const TDocLine &other : lines.rows) {
        // Returned quantities are negative here, so 10 with a return of -3 keeps 7. The test for 0
        // stops an unsaved line from matching every line without a source.
        if (line.code != 0 && other.source.line == line.code)
            kept += other.quantity;
    }
    return VarRound(kept, LineDecimals);
}

// 0 where no number of labels fits.
static int LabelsFor(const TDocLine &line, const TDocLines &lines)
{
    const long double quantity = QuantityKept(line, lines);
    // The limits are tested before the cast to int, which is undefined for larger values. A
    // quantity of 2.5 gives no labels.
    const bool whole = quantity >= 1 && quantity <= std::numeric_limits<int>::max() && quantity == std::trunc(quantity);
    return line.article > 0 && whole ? int(quantity) : 0;
}

static long double LabelPrice(int article, const TRow &card, bool withVAT)
{
    const TCompany &company = Company();
    const long double factor = 1 + card.Number("IVA_TAX") / 100;
    long double price = VarRound(card.Number("PRECO_MOEDA1"), company.maskPr);
    // Without a price, the recycling taxes would pass for one.
    if (price == 0)
        return 0;
    // Converts only where the label and the price list differ: at 23 %, 12.30 with VAT becomes 10
    // without.
    if (withVAT != company.pricesIncludeVAT)
        price = withVAT ? price * factor : price / factor;
    return price + GetArticleRecyclingTax(article, withVAT);
}

std::optional<TParams> QueueLabel(int article, int quantity, const TLabelOptions &options, const QString &origin)
{
    // The plain join on the price list makes the result empty when the article has no price there,
    // while a missing VAT rate still gives a row.
    const auto card = ReadRow("SELECT A." + ReferenceColumn(options.reference)
                                  + " AS REFERENCIA, A.DESCRICAO_ABREVIADA, I.IVA_TAX, P.PRECO_MOEDA1 FROM ARTIGOS A"
                                  + " JOIN PRECARIOS P ON P.CODIGO_PRECO = A.ID_ARTIGO"
                                  + " LEFT JOIN IVAS I ON I.IVA_ID = A.ART_IVA_ID"
                                  + " WHERE A.ID_ARTIGO = :ARTIGO AND P.CODIGO_PRECARIO = :PRECARIO",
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
    // If a row fails with an exception, Commit is not reached and none of the rows stay.
    TTransaction transaction;
    for (const TDocLine &line : lines.rows) {
        const int labels = LabelsFor(line, lines);
        // Adds 1 for a row that was written, whatever its number of labels, and 0 where the
        // article has no price in the list.
        queued += labels > 0 && QueueLabel(line.article, labels, options, "EF");
    }
    transaction.Commit();
    return queued;
}
