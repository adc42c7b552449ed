/*
 * Works out stock for paper: the balance of goods on consignment, a query for stock by warehouse
 * and place, and the printed listing itself. PrintStockListing reads the given articles row by
 * row, adds the consignment balance where the listing asks for it, and copies the result to a data
 * set of its own, which it previews as a placed table. StockByPlace is a piece of SQL for other
 * queries and takes no part in that print.
 */
#include "reports/stock/stocklistings.h"

#include "documents/amounts.h"
#include "documents/pendingdocs.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/data/shownsum.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/batches.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/mask.h"

std::map<int, long double> ConsignmentBalance()
{
    // One side of the balance, by article. Of 10 sent to a client with 4 in QUANT_IMPORT, 6
    // remain. The supplier side passes its quantity with a minus.
    const auto open = [](const char *side, int guide, const QString &quantity) {
        return QString(
                   "SELECT L.ID_ARTIGO, SUM(%2) AS QTD FROM DOC_CAB_%1 D"
                   " LEFT JOIN DOC_DUMP_%1 L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                   " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = %3 AND D.CODIGO_ESTADO = :ESTADO"
                   " AND L.MOVIMENTA_STOCK = 'S' GROUP BY 1")
            .arg(side, quantity, QString::number(guide));
    };
    // A guide stays open while only a part of it is invoiced or has gone back.
    std::map<int, long double> consigned;
    // An article may come once from each side, so the rows are added up: 6 with clients and 2 of
    // suppliers give 4. An article without open guides has no entry.
    ForEachRow(open("CLI", ClientType::ConsignmentGuide, "L.QUANTIDADE - L.QUANT_IMPORT") + " UNION ALL "
                   + open("FORN", SupplierType::ConsignmentGuide, "-" + ConsignedStock()),
               {{"EMPRESA", CurrentCompanyId()}, {"ESTADO", DocState::Open}},
               [&consigned](const TRow &row) { consigned[row.Int("ID_ARTIGO")] += row.Number("QTD"); });
    return consigned;
}

QString StockByPlace()
{
    // The two halves match by position, and the names come from the first. The second half gives
    // the undistributed stock of articles with batches, with 0 for the codes of place and batch.
    // No company is chosen here: whoever reads S can filter on ID_EMPRESA.
    return "(SELECT ID_EMPRESA, ID_ARTIGO, REFERENCIA, DESCRICAO, STOCK_EXISTENTE, ARMAZEM, LOCALIZACAO,"
           " COALESCE((SELECT "
           + QString(BatchName) + " FROM LOTES_DUMP L WHERE L.ID_LOTES_DUMP = V.ID_LOTES_DUMP), '') AS DESCRICAO_LOTE,"
           + " QTD_LOTE, CODIGO_LOCALIZACAO, CODIGO_ARMAZEM, ID_LOTES_DUMP FROM LSTARMAZEMLOCAL V"
           + " UNION ALL SELECT A.ID_EMPRESA, A.ID_ARTIGO, A.REFERENCIA, A.DESCRICAO, " + UndistributedStock()
           + ", R.DESCRICAO, C.DESCRICAO, 'Por distribuir', NULL, 0, 0, 0 FROM ARTIGOS A"
           + " LEFT JOIN ARMAZENS R ON R.CODIGO_ARMAZEM = A.CODIGO_ARMAZEM"
           + " LEFT JOIN LOCALIZACOES C ON C.CODIGO_LOCALIZACAO = A.CODIGO_LOCALIZACAO"
           + " WHERE A.ACTIVO = 'S' AND A.LOTE = 'S' AND A.ID_ARTIGO > 0 AND " + UndistributedStock() + " <> 0) S";
}

void PrintStockListing(TStockListing listing, const QString &title, TDataSet &articles)
{
    const TWaitCursor wait;
    const QString &valueMask = Company().maskPr;
    auto consigned = listing == TStockListing::WithConsigned ? ConsignmentBalance() : std::map<int, long double>();
    TMemoryDataSet rows({{"REFERENCIA"},
                         {"DESCRICAO"},
                         {.name = "STOCK", .type = TFieldType::Float, .displayFormat = StockMask},
                         {.name = "VALOR", .type = TFieldType::Float, .displayFormat = valueMask},
                         {"LDESCRICAO"},
                         {"ADESCRICAO"}});
    long double total = 0;
    for (int row = 0, count = articles.RecordCount(); row < count; ++row) {
        const auto of = [&](const char *field) { return articles.ValueAt(row, articles.FieldIndex(field)); };
        // The map gives 0 for an article that it lacks, so the other listings, whose map is empty,
        // keep the plain stock.
        const double stock = of("STOCK_EXISTENTE").toDouble() + double(consigned[of("ID_ARTIGO").toInt()]);
        const long double value = VarRound(of("ULTIMO_PRECO_CUSTO1"), valueMask) * stock;
        // The total adds the values as ShownAmount gives them for the mask of the column, not the
        // raw products, so that it goes with the printed lines.
        total += ShownAmount(double(value), valueMask);
        rows.AppendRow({of("REFERENCIA"), of("DESCRICAO"), stock, double(value), of("LDESCRICAO"), of("ADESCRICAO")});
    }

    TPlacedTable table{.title = title,
                       .ruled = listing == TStockListing::ForCounting,
                       .columns = {{"REFERENCIA", "Referência", 0, 27},
                                   {"DESCRICAO", "Descrição", 28, 64},
                                   {"STOCK", "Stock exist.", 93, 19},
                                   {"LDESCRICAO", "Localização", 139, 25},
                                   {"ADESCRICAO", "Armazém", 165, 25}}};
    if (listing == TStockListing::ForCounting) {
        // An empty field leaves the space from 117 to 136 mm free for the pen, between the stock
        // and the place.
        table.columns << TPlacedColumn{{}, "Inventário", 117, 19};
    } else if (listing != TStockListing::Existing) {
        // The rows hold VALOR in any case; it is printed, with its total, just for the valued
        // listings.
        table.columns << TPlacedColumn{"VALOR", "Valor", 113, 23};
        table.totalField = "VALOR";
        table.total = FormatMask(valueMask, total);
    }
    PreviewPlacedTable(table, rows);
}
