/*
 * Works out the stock of each article at the end of a day and writes it to an XML file.
 * StockByArticle starts from the present stock and undoes what has moved since that day;
 * StockAtDateStatement adds the article's details and value. HasStockAt and WriteStockFile run
 * that statement with the same least quantity, so they agree on whether there is any stock. The
 * queries built here need the parameter EMPRESA.
 */
#include "taxfiles/stock/stockfile.h"

#include "certification/taxrules.h"
#include "certification/text.h"
#include "documents/amounts.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "platform/files/outputfile.h"
#include "taxfiles/xmllines.h"

// A condition on a header D and its line L. A stored line says itself whether it moved stock.
static QString MovedAfter(const QDate &day)
{
    // Documents of the day itself are not undone, so the result is the stock when the day ends.
    return "D.ID_EMPRESA = :EMPRESA AND D.CODIGO_ESTADO <> " + QString::number(DocState::Cancelled)
           + " AND D.DATA_EMISSAO > " + SQLDate(day) + " AND L.MOVIMENTA_STOCK = 'S' AND L.ID_ARTIGO > 0";
}

// What has moved is added up once, rather than sought article by article. The types only lead the engine to the index
// of their dates.
static QString StockByArticle(const QDate &day)
{
    // The signs are turned round, because movements are undone: with 10 in stock now, 3 sold and 5
    // bought since, the day ended with 10 + 3 - 5 = 8. UNION ALL matters, since a plain UNION
    // would drop equal rows, such as two sales of 3 of the same article.
    const QString moved = MovedAfter(day);
    return "SELECT ID_ARTIGO, ROUND(SUM(QTD), 6) AS STOCK FROM ("
           "SELECT ID_ARTIGO, STOCK_EXISTENTE AS QTD FROM ARTIGOS WHERE ID_EMPRESA = :EMPRESA"
           " UNION ALL SELECT L.ID_ARTIGO, IIF("
           + SaleBringsIn() + ", -L.QUANTIDADE, L.QUANTIDADE) FROM TIPOS_DOCUMENTO T"
           + " JOIN DOC_CAB_CLI D ON D.CODIGO_TIPO = T.CODIGO_TIPO + 0"
           + " JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO WHERE T.ID_EMPRESA = -1 AND " + moved
           + " UNION ALL SELECT L.ID_ARTIGO, IIF(" + PurchaseBringsIn() + ", -L.QUANTIDADE, L.QUANTIDADE)"
           + " FROM DOC_CAB_FORN D JOIN DOC_DUMP_FORN L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO WHERE D.CTRLSTOCK = 'S'"
           + " AND " + moved + ") GROUP BY ID_ARTIGO";
}

QString StockAtDateStatement(const QDate &day)
{
    // The unit cost is rounded before it is multiplied, so that the value agrees with the cost
    // shown beside it; a missing cost counts as 0.
    const QString cost = QString("ROUND(COALESCE(A.ULTIMO_PRECO_CUSTO1, 0), %1)").arg(MaskDecimals(Company().maskPr));
    // Ends inside the WHERE, so that callers can add a condition or an ORDER BY. The LEFT JOINs
    // keep articles without a supplier, family or warehouse, but an article that no longer exists
    // fails the WHERE.
    return "SELECT S.ID_ARTIGO, A.CODIGO_ARTIGO, A.REFERENCIA, A.REFERENCIA_FORNECEDOR, A.REFERENCIA_COD_BARRAS, A.DESCRICAO_ABREVIADA,"
           " A.CAT_ARTIGO, C.DES_DESCR AS PRODCATDESCR, A.DESCRICAO AS PRODUCTDESCRIPTION, S.STOCK AS CLOSINGSTOCKQUANTITY,"
           " COALESCE(U.UNIDADE, 'Un') AS UNITOFMEASURE, I.IVA_TAX AS IVA_DEFEITO, A.ACTIVO, F.DESCRICAO AS FDESCRICAO, P.NOME,"
           " W.DESCRICAO AS ADESCRICAO, L.DESCRICAO AS LDESCRICAO, S.STOCK * "
           + cost + " AS CLOSINGSTOCKVALUE, " + cost + " AS ULTIMO_PRECO_CUSTO1, P.CONTRIBUINTE, P.TIPO FROM ("
           + StockByArticle(day) + ") S LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = S.ID_ARTIGO"
           + " LEFT JOIN FORNECEDORES P ON P.CODIGO_FORNECEDOR = A.CODIGO_FORNECEDOR"
           + " LEFT JOIN FAMILIAS F ON F.CODIGO_FAMILIA = A.CODIGO_FAMILIA"
           + " LEFT JOIN ARMAZENS W ON W.CODIGO_ARMAZEM = A.CODIGO_ARMAZEM"
           + " LEFT JOIN LOCALIZACOES L ON L.CODIGO_LOCALIZACAO = A.CODIGO_LOCALIZACAO"
           + " LEFT JOIN IVAS I ON I.IVA_ID = A.ART_IVA_ID"
           + " LEFT JOIN DESCRICOES C ON C.DES_TIPO = 'ProdCat' AND C.DES_CODIGO = A.CAT_ARTIGO"
           + " LEFT JOIN UNIDADES U ON U.ID_UNIDADE = A.CODIGO_UNIDADE"
           + " WHERE A.TIPO_ARTIGO = 'P' AND A.MOVIMENTA_STOCK = 'S'";
}

int CountInternalDocsAfter(const QDate &day)
{
    // DISTINCT, because the join gives a row for each line: a document with four moved lines
    // counts once. condition follows IN, so it must begin with the list.
    const auto count = [&day](const char *docs, const char *lines, const QString &condition) {
        return ReadValue(QString("SELECT COUNT(DISTINCT D.CODIGO_DOCUMENTO) FROM %1 D"
                                 " JOIN %2 L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO WHERE D.CODIGO_TIPO IN ")
                                 .arg(docs, lines)
                             + condition + " AND " + MovedAfter(day),
                         {{"EMPRESA", CurrentCompanyId()}})
            .toInt();
    };
    return count("DOC_CAB_CLI", "DOC_DUMP_CLI", SQLList({ClientType::InternalIn, ClientType::InternalOut}))
           + count("DOC_CAB_FORN", "DOC_DUMP_FORN",
                   SQLList({SupplierType::InternalIn, SupplierType::InternalOut}) + " AND D.CTRLSTOCK = 'S'");
}

// The file has five decimals.
static constexpr double LeastStock = 0.000005;

bool HasStockAt(const QDate &day)
{
    return RowExists(StockAtDateStatement(day) + " AND S.STOCK >= :MINIMO",
                     {{"EMPRESA", CurrentCompanyId()}, {"MINIMO", LeastStock}});
}

QString StockFileName(const QDate &day)
{
    return "Inventario_" + day.toString("yyyyMMdd") + "_NIF" + NormalizeNIF(Company().taxNumber) + ".xml";
}

static void WriteStock(TXmlLines &xml, const TRow &product)
{
    const auto ascii = [&xml](const char *name, const QString &text, int longest) {
        xml.Value(name, FormatXMLText(text, longest, 1, true));
    };
    const QString category = product.Text("CAT_ARTIGO");
    const QString barcode = product.Text("REFERENCIA_COD_BARRAS").trimmed();
    xml.Element("ns:Stock", [&] {
        // Any other category, an empty one included, is written as M.
        xml.Value("ns:ProductCategory", QStringList{"P", "A", "S", "T"}.contains(category) ? category : "M");
        xml.Value("ns:ProductCode", product.Text("ID_ARTIGO"));
        ascii("ns:ProductDescription", product.Text("PRODUCTDESCRIPTION"), 200);
        ascii("ns:ProductNumberCode", barcode.isEmpty() ? product.Text("ID_ARTIGO") : barcode, 60);
        xml.Decimal("ns:ClosingStockQuantity", VarRound(product.Number("CLOSINGSTOCKQUANTITY"), 5));
        ascii("ns:UnitOfMeasure", product.Text("UNITOFMEASURE"), 20);
    });
}

std::optional<int> WriteStockFile(const QDate &day, const QString &fileName, const std::function<bool(int)> &progress)
{
    TOutputFile file(fileName);
    const TSnapshot snapshot;
    std::vector<TRow> products =
        ReadRows(StockAtDateStatement(day) + " ORDER BY S.ID_ARTIGO", {{"EMPRESA", CurrentCompanyId()}});
    // Takes out zero and negative stock as well as quantities below half of the fifth decimal.
    // This must come before the header, as NoStock is told from what remains.
    const auto leftOut = std::erase_if(
        products, [](const TRow &product) { return product.Number("CLOSINGSTOCKQUANTITY") < LeastStock; });
    TXmlLines xml(file, TXmlLines::Utf8, 1);
    xml.Line("<?xml version=\"1.0\" encoding=\"UTF-8\" ?>");
    // The root is opened by hand, so the last line must close it; Element does both for the
    // others.
    xml.Line(
        "<ns:StockFile xmlns:doc=\"urn:schemas-basda-org:schema-extensions:documentation\" xmlns:ns=\"urn:StockFile:PT_1_02\""
        " xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\">");
    xml.Element("ns:StockHeader", [&] {
        xml.Value("ns:FileVersion", "1_02");
        xml.Value("ns:TaxRegistrationNumber", NormalizeNIF(Company().taxNumber));
        xml.Value("ns:FiscalYear", day.year());
        xml.Date("ns:EndDate", day);
        xml.Value("ns:NoStock", products.empty() ? "true" : "false");
    });
    for (size_t i = 0; i < products.size(); ++i) {
        WriteStock(xml, products[i]);
        // Three products report 33, 66 and 100. A false answer leaves before Commit with an empty
        // result, which differs from 0, the answer when nothing was left out.
        if (progress && !progress(int((i + 1) * 100 / products.size())))
            return {};
    }
    xml.Line("</ns:StockFile>");
    // Flush comes before Commit so that the end of the XML is in the file that is committed.
    xml.Flush();
    file.Commit();
    return int(leftOut);
}
