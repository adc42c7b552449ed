/*
 * Ties the menu keys of the stock reports to what they open. Two builders describe listings as
 * data: SQL after FROM, columns, order and totals. BatchControl lists batches with their expiry,
 * and StockAnalysis sets stock against its limits and the open orders that OpenOrders sums up.
 * Both also serve alerts: a request with alertDays narrows what they show. The other keys open
 * dialogs.
 */
#include "reports/stock/stockreports.h"

#include "frame/company/doctypes.h"
#include "platform/text/mask.h"
#include "reports/imports/controloimportdlg.h"
#include "reports/labels/barrasdlg.h"
#include "reports/labels/maildlg.h"
#include "reports/listing/listingchoices.h"
#include "reports/rebates/rappeldlg.h"
#include "reports/stock/inventarioglobaldlg_s.h"
#include "reports/stock/mapas_precariodlg.h"
#include "reports/stock/mapastocklocalc6dlg.h"

namespace {

// To be appended after a FROM that already names ARTIGOS as A. Articles without a supplier stay in
// the list. SupplierDetails reads its alias F, so a listing with those columns needs this join.
const char *const UsualSupplier = " LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = A.CODIGO_FORNECEDOR";

TListingColumns SupplierDetails()
{
    return {Col::Plain("NIF", "CONTRIBUINTE", "F.CONTRIBUINTE", 15),
            Col::Plain("Tipo de Fornec.", "TIPO", "F.TIPO", 15).Picking(Choices::SupplierTypes())};
}

// For the alert, the batches that it counted: those whose last day is so many days ahead.
TListing BatchControl(const TReportRequest &request)
{
    constexpr double AnyQuantity = 0.000001;
    TListingColumn expiry{"Dt.Validade", "DT_VALID", "L.LOTE_VAL8", 10, Fld::Ahead};
    TListingColumn quantity = Col::Plain("Quantidade", "LOTE_QTD").Formatted(QuantityMask);
    // The alert asks for one day, not for a span: 30 days ahead of 1 March is 31 March, and a
    // batch that ends on the 30th is left out. Without an alert the expiry is free, and the lower
    // limit of 0.000001 keeps out batches that are empty or below zero. An alert sets no such
    // limit.
    if (request.alertDays)
        expiry.from = expiry.to = ServerNow().date().addDays(*request.alertDays);
    else
        quantity.from = FormatMask("0.######", AnyQuantity);
    // The inner join keeps to articles that have batches. DESCRICAO and ACTIVO stand in more than
    // one of the joined tables, so their columns must name the alias. The list opens with active
    // batches, by the preset on ACTIVO. Expiry and quantity are copied into the columns here, so
    // their limits have to be set before.
    return {.title = "Controlo de Lotes",
            .table = "LOTES_DUMP",
            .from = QString("ARTIGOS A JOIN LOTES_DUMP L ON L.ID_ARTIGO = A.ID_ARTIGO") + UsualSupplier
                    + " LEFT JOIN LOCALIZACOES C ON C.CODIGO_LOCALIZACAO = L.LOTE_LOCALIZACAO"
                    + " LEFT JOIN ARMAZENS R ON R.CODIGO_ARMAZEM = L.LOTE_ARMAZEM"
                    + " WHERE A.ID_EMPRESA = :EMPRESA AND A.ACTIVO = 'S'",
            .columns = {Col::Plain("Referência", "REFERENCIA", {}, 20),
                        Col::Plain("Refer.Fornecedor", "REFERENCIA_FORNECEDOR", {}, 20),
                        Col::Plain("Refer.Cód.Barras", "REFERENCIA_COD_BARRAS", {}, 20),
                        Col::Plain("Referênc.lote", "REFERENCIA_LOTE", {}, 20),
                        Col::Plain("Descrição", "DESCRICAO", "A.DESCRICAO", 30),
                        Col::Plain("Descrição Lote", "LOTE_ALL", {}, 30),
                        Col::Plain("Armazém", "ARM_DESCR", "R.DESCRICAO", 30).Picking(Choices::Warehouses()),
                        Col::Plain("Localização", "LOC_DESCR", "C.DESCRICAO", 30).Picking(Choices::Locations()),
                        Col::Plain("Fornecedor", "FORN_NOME", "F.NOME", 30), expiry, quantity,
                        Col::Plain("Data Lote", "DT_LOTE", "L.LOTE_VAL7", 10),
                        Col::Plain("Ativo", "ACTIVO", "L.ACTIVO").Formatted(YesNoWords).Between("S", "S"),
                        SupplierDetails(), Col::Key("ID_LOTES_DUMP")},
            .order = {"REFERENCIA"},
            .shown = {"REFERENCIA", "REFERENCIA_COD_BARRAS", "REFERENCIA_LOTE", "DESCRICAO", "LOTE_ALL", "DT_VALID",
                      "LOTE_QTD", "ARM_DESCR", "LOC_DESCR", "FORN_NOME"}};
}

// Articles and what is still to come and to go of each: nothing by an order that was received or delivered, though it
// may have been opened again. Summed in one union: a join to the sums would work them out
// again for every article.
QString OpenOrders(const QString &articles)
{
    // The placeholder in columns decides on which side the quantity counts: "%1, 0" is still to
    // come, "0, %1" still to go. Both kinds of order lie in the client tables and differ by type.
    // MAXVALUE stops a line at 0: 12 taken of 10 ordered must not lessen another order by 2. IS
    // DISTINCT FROM also keeps orders whose DCC_IMPORTED is null, which <> would drop.
    const auto ordered = [](TClientType type, const QString &columns) {
        return " UNION ALL SELECT L.ID_ARTIGO, " + columns.arg("MAXVALUE(L.QUANTIDADE - L.QUANT_IMPORT, 0)")
               + QString(
                     " FROM DOC_CAB_CLI D LEFT JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                     " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_ESTADO = %1 AND D.CODIGO_TIPO = %2"
                     " AND D.DCC_IMPORTED IS DISTINCT FROM 'S'")
                     .arg(DocState::Open)
                     .arg(type);
    };
    // The first SELECT gives each chosen article a row of zeros, so that one without orders is
    // listed too. The condition in articles does not reach the order lines, which may bring in
    // other articles; the caller must filter again.
    return "(SELECT ARTIGO, SUM(A_VIR) AS ENC_FORNEC, SUM(A_SAIR) AS ENC_CLIENTES FROM ("
           "SELECT A.ID_ARTIGO, 0, 0 FROM ARTIGOS A WHERE "
           + articles + ordered(ClientType::SupplierOrder, "%1, 0") + ordered(ClientType::Order, "0, %1")
           + ") U (ARTIGO, A_VIR, A_SAIR) GROUP BY 1) E";
}

TListing StockAnalysis(const TReportRequest &request)
{
    // The key decides first. For the other key, alertDays counts by being there; the number of
    // days is not used.
    const bool negative = request.key == "Anlisedestocknegativo1";
    const bool belowMinimum = !negative && request.alertDays;
    // Used twice, in OpenOrders and in the outer WHERE, so it may name no table but A. Stock equal
    // to the minimum is not below it.
    const QString articles = QString("A.ID_EMPRESA = :EMPRESA AND A.ACTIVO = 'S' AND A.MOVIMENTA_STOCK = 'S'")
                             + (negative       ? " AND A.STOCK_EXISTENTE < 0"
                                : belowMinimum ? " AND A.STOCK_EXISTENTE < A.STOCK_MINIMO"
                                               : "");
    const auto quantity = [](const char *caption, const char *field, const char *source = "") {
        return Col::Quantity(caption, field, source, 11);
    };
    // EM_FALTA is what remains to be ordered: minimum 10, clients' orders 5, stock 8 and
    // suppliers' orders 4 give 10 + 5 - 8 - 4 = 3, and never less than 0. The minimum and the
    // maximum get no total.
    return {.title = negative ? "Análise de stock negativo" : "Análise de stock",
            .subTitle = belowMinimum ? "Stock abaixo do mínimo" : "",
            .table = "ANALISE_STOCK",
            .from = OpenOrders(articles) + " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = E.ARTIGO" + UsualSupplier
                    + " LEFT JOIN FAMILIAS M ON M.CODIGO_FAMILIA = A.CODIGO_FAMILIA WHERE " + articles,
            .columns = {Col::Plain("Referência", "REFERENCIA", {}, 13),
                        Col::Plain("Descrição", "DESCRICAO", "A.DESCRICAO", 30).Stretched(),
                        quantity("Em Falta", "EM_FALTA",
                                 "MAXVALUE(STOCK_MINIMO + ENC_CLIENTES - STOCK_EXISTENTE - ENC_FORNEC, 0)"),
                        quantity("Stock Exist.", "STOCK_EXISTENTE"), quantity("Stock Max.", "STOCK_MAXIMO"),
                        quantity("Stock Mín.", "STOCK_MINIMO"), quantity("Enc. Fornec.", "ENC_FORNEC"),
                        quantity("Enc.Clientes", "ENC_CLIENTES"),
                        Col::Plain("Família", "FAMILIA", "M.DESCRICAO", 25).Picking(Choices::Families()),
                        Col::Plain("Fornecedor", "FORN_NOME", "F.NOME", 30), SupplierDetails()},
            .order = {"REFERENCIA"},
            .shown = {"REFERENCIA", "DESCRICAO", "EM_FALTA", "STOCK_EXISTENTE", "STOCK_MAXIMO", "STOCK_MINIMO",
                      "ENC_FORNEC", "ENC_CLIENTES"},
            .totals = {"EM_FALTA", "STOCK_EXISTENTE", "ENC_FORNEC", "ENC_CLIENTES"}};
}

}  // namespace

TReportEntries StockReports()
{
    // StockAnalysis compares request.key with the second of its keys, so that text must be the
    // same in both places; a difference would quietly give the full analysis. The rebate entries
    // share a dialog and differ by the TRebate they pass.
    return {{{"ControlodeLotes1"}, BatchControl},
            {{"Anlisedestock1", "Anlisedestocknegativo1"}, StockAnalysis},
            FormReport<TMapaStockLocalC6DLG>("Inventrop1"),
            FormReport<TInventarioGlobalDlg_S>("Distribuiodestock1"),
            FormReport<TMapas_precariodlg>("Precrio1"),
            FormReport<TBarrasDlg>("Standard1"),
            FormReport<TMailDlg>("Standard2"),
            FormReport<TControloImportDlg>("ControlodeImportaes1"),
            FormReport<TRappelDlg>("RappeldeVendas1", TRebate::Sales),
            FormReport<TRappelDlg>("RappeldeCompras1", TRebate::Purchases),
            FormReport<TRappelDlg>("AnlisedeVendedores1", TRebate::Commissions)};
}
