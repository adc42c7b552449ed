/*
 * Adds up the recycling taxes that an article refers to through its two tax columns, with or
 * without VAT.
 */
#include "masterdata/articles/recyclingtax.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/values/rounding.h"

long double GetArticleRecyclingTax(int articleId, bool withVAT)
{
    long double sum = 0;
    for (const TRow &tax : ReadRows("SELECT T.TXR_VALOR_UNIT, I.IVA_TAX"
                                    " FROM ARTIGOS A"
                                    " JOIN TAXAS_RECICL T ON T.TXR_ID = A.ART_ER_TXR_ID OR T.TXR_ID = A.ART_EV_TXR_ID"
                                    " LEFT JOIN IVAS I ON I.IVA_ID = T.TXR_IVA_ID"
                                    " WHERE A.ID_ARTIGO = :ARTIGO",
                                    {{"ARTIGO", articleId}})) {
        const long double value = tax.Number("TXR_VALOR_UNIT");
        // At 23 % and two decimals, two taxes of 0.11 give 0.14 each and 0.28 together, where
        // rounding the sum would give 0.27.
        sum += withVAT ? VarRound(value * (1 + tax.Number("IVA_TAX") / 100), Company().mask1) : value;
    }
    return sum;
}
