#include "tests/reports/smallbusiness.h"

using ListingFigures = SmallBusinessTest;

TEST_F(ListingFigures, AreThoseWorkedOutByHand)
{
    Trade();
    const TPeriod april = MonthPeriod(2026, 4);
    const auto upTo = [](int month, int day) { return TPeriod{{2026, month, day}, {2026, month, day}}; };
    const struct
    {
        const char *key;
        TPeriod period;  // none = as the listing opens
        QStringList fields;
        const char *rows;
    } cases[] = {
        {"DocumentosVencidos1",
         {},
         {"TDOC", "DATA_VENCIMENTO", "TOTDOC1", "TOTDIV1", "ESTDOC"},
         "Fatura 4/3 144.2 100 Parcial. liquidado; Fatura 31/3 11.3 11.3 Em aberto; "
         "Nota de Crédito 12/3 -12.3 -12.3 Em aberto"},
        {"DocumentosVencidos2",
         {},
         {"DESCRICAO", "TOTDOC1", "TOTDIV1", "VALIVA1"},
         "Fatura 126.8 100 16.8; Nota de Crédito -7.38 -7.38 -1.38"},
        {"DocumentosPendentes1",
         upTo(3, 9),
         {"TOTDOC1", "TOTDIV1", "ESTDOC"},
         "144.2 144.2 Em Aberto; 57.24 57.24 Em Aberto"},
        {"DocumentosPendentes1", upTo(3, 10), {"TOTDIV1", "ESTDOC"}, "100 Parcial. liquidado; 57.24 Em Aberto"},
        {"DocumentosPendentes1", March, {"TOTDIV1"}, "100; 57.24; 11.3; -12.3"},
        {"DocumentosPendentes1", upTo(4, 2), {"TOTDIV1"}, "100; 11.3; 12.3; -12.3"},
        {"DocumentosPendentes2", upTo(3, 9), {"TOTDIV1", "ESTDOC"}, "126.8 Em Aberto; 67.8 Em Aberto"},
        {"DocumentosPendentes2", March, {"TOTDIV1"}, "100; 67.8; -7.38"},
        {"DocumentosPendentes2", upTo(4, 2), {"TOTDIV1"}, "100; -7.38"},
        {"DocumentosAnulados1", {}, {"TDOC", "TOTDOC1", "DCC_DATA_ANUL", "DCC_ANUL_REASON"}, "Fatura 36.9 13/3 Engano"},
        {"DocumentosAnulados2", {}, {"DESCRICAO", "NOME", "VALOR_TOTAL1"}, "Fatura Armazéns do Norte 36.9"},
        {"Recibos1", March, {"TipRec", "CLIENTE_NOME", "DTDOCREF", "ValDocRefPag"}, "Recibo Padaria Central 4/3 44.2"},
        {"Recibos1", {}, {"DATA_EMISSAO", "TipDocRef", "ValDocRefPag"}, "2/4 Fatura 57.24"},
        {"Pagamentos1", March, {"TipRec", "NOME", "DTDOCREF", "ValDocRefPag"}, "Pagamento Armazéns do Norte 2/3 26.8"},
        {"Vendas1",
         March,
         {"DATA_EMISSAO", "TOTDOC_SIVA1", "VALIVA1", "TOTDOC1"},
         "6/3 48 9.24 57.24; 4/3 120 24.2 144.2; 31/3 10 1.3 11.3; 12/3 -10 -2.3 -12.3; 9/3 10 0.6 10.6"},
        {"Vendas1",
         {},
         {"DATA_EMISSAO", "nAnoEmi", "nMesVenc", "LOCALIDADE", "NAC_DESCR"},
         "1/4 2026 5 Coimbra Portugal"},
        {"VendasAgrupadas1",
         March,
         {"CLIENTE_NIF", "TOTDOC_SIVA1", "VALIVA1", "TOTDOC1"},
         "999999990 10 0.6 10.6; 245678905 48 9.24 57.24; 501964843 120 23.2 143.2"},
        {"VendasdeProdutos1",
         March,
         {"REFER", "QTD", "ValTotIliq", "ValTotSIVA"},
         "MARTELO 9 90 90; PAO 15 30 30; REPARACAO 1 30 30; VINHO 6 30 28"},
        {"Compras1",
         March,
         {"DATA_EMISSAO", "TOTDOC_SIVA1", "VALIVA1", "TOTDOC1"},
         "2/3 110 16.8 126.8; 5/3 60 7.8 67.8; 12/3 -6 -1.38 -7.38"},
        {"ComprasAgrupadas1",
         March,
         {"CONTRIBUINTE", "TOTDOC_SIVA1", "VALIVA1", "TOTDOC1"},
         "502011475 164 23.22 187.22"},
        {"ComprasAgrupadas1", april, {"TOTDOC1"}, ""},
        {"Encomendas1",
         {},
         {"CLIENTE_NOME", "REFERENCIA", "QUANTIDADE", "DCC_IMPORTED"},
         "Oficina do Largo MARTELO 7 Não"},
        {"Documentos1",
         {},
         {"DATA_EMISSAO", "TOTDOC1", "TOTDIV1", "TOTPAGO1", "VALDESC_TOTAL1"},
         "4/3 144.2 100 44.2 0; 6/3 57.24 0 57.24 2; 31/3 11.3 11.3 0 0; 1/4 12.3 12.3 0 0; 9/3 10.6 - - 0; "
         "16/3 11.3 - - 0; 12/3 -12.3 -12.3 0 0"},
        {"Documentos2",
         {},
         {"DATA_EMISSAO", "TOTDOC1", "TOTDIV1", "TOTPAGO1"},
         "2/3 126.8 100 26.8; 5/3 67.8 0 67.8; 12/3 -7.38 -7.38 0"},
        {"StockporArmazmLocalizao1", {}, {"REFERENCIA", "STOCK_EXISTENTE"}, "MARTELO 99; PAO 135; SELO 100; VINHO 112"},
        {"Artigosnomovimentados1", upTo(3, 31), {"REFERENCIA", "STOCK_EXISTENTE"}, "PAO 135; SELO 100"},
        {"Artigosnomovimentados1", upTo(4, 1), {"REFERENCIA"}, "PAO; SELO; VINHO"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.key + (' ' + DateText(c.period.to)).toStdString());
        EXPECT_EQ(TReadReport(c.key, c.period).Rows(c.fields), c.rows);
    }
}
