/*
 * Finds the last document and the last line with which an article came in or went out. The public
 * functions choose the document side, FORN or CLI, the filter and the order; ReadLast runs the
 * query they build, first over the newest documents and then, if that finds nothing, over all.
 * Article id 0 or an article without matching lines yields an empty result.
 */
#include "masterdata/articles/lastmovements.h"

#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/values/rounding.h"

// The outer joins make the engine start from the article's lines, not from all documents of the company.
static QString LinesOfArticle(const QString &side)
{
    return QString(" FROM DOC_DUMP_%1 D LEFT JOIN DOC_CAB_%1 C ON C.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO").arg(side);
}

// The text in lines must already hold a WHERE clause, as a condition is appended with AND.
static std::optional<TRow> ReadLast(const QString &side, const QString &lines, const QString &order, int articleId)
{
    if (articleId == 0)
        return {};
    // What every customer buys has lines in hundreds of thousands of documents, the last of them in one of the newest.
    constexpr int Newest = 5000;
    // A step of 0 reads the generator without advancing it. At 120000 the first query takes codes
    // above 115000; at 1200 the limit is -3800 and holds nothing back.
    const int last = ReadValue("SELECT GEN_ID(GEN_DOC_CAB_" + side + ", 0) FROM RDB$DATABASE").toInt();
    const TParams params{{"ARTIGO", articleId}, {"ANULADO", DocState::Cancelled}, {"DEPOIS", last - Newest}};
    const auto row = ReadRow(lines + " AND D.CODIGO_DOCUMENTO > :DEPOIS ORDER BY " + order, params);
    return row ? row : ReadRow(lines + " ORDER BY " + order, params);
}

static TLastDocument DescribeDocument(const std::optional<TRow> &row)
{
    if (!row)
        return {};
    const QString type =
        ReadValue("SELECT DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO",
                  {{"TIPO", row->Int("CODIGO_TIPO")}})
            .toString();
    const QString taxNumber = row->Text("NIF");
    // Without a tax number the name stands alone, with no leading dash.
    return {(taxNumber.isEmpty() ? QString() : taxNumber + " - ") + row->Text("NOME"),
            QString("%1 %2 de %3")
                .arg(type, QString::number(row->Large("NUMERO")), row->Date("DATA_EMISSAO").toString("dd-MM-yyyy"))};
}

TLastDocument LastEntry(int articleId)
{
    using namespace SupplierType;
    // A line whose document header is not found counts as type 0. Documents of the same day are
    // ordered by their code.
    return DescribeDocument(
        ReadLast("FORN",
                 "SELECT FIRST 1 F.NOME, F.CONTRIBUINTE AS NIF, C.CODIGO_TIPO, C.NUMERO, C.DATA_EMISSAO"
                     + LinesOfArticle("FORN") + " LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = C.CODIGO_FORNECEDOR"
                     + " WHERE D.ID_ARTIGO = :ARTIGO AND COALESCE(C.CODIGO_TIPO, 0) IN "
                     + SQLList({Invoice, CashPurchase, DebitNote, DeliveryGuide, InternalIn, ConsignmentGuide}),
                 "C.DATA_EMISSAO DESC, C.CODIGO_DOCUMENTO DESC", articleId));
}

TLastDocument LastExit(int articleId)
{
    using namespace ClientType;
    // Name and tax number come from the document itself, while LastEntry takes them from the
    // supplier's record.
    return DescribeDocument(
        ReadLast("CLI",
                 "SELECT FIRST 1 C.CLIENTE_NOME AS NOME, C.CLIENTE_NIF AS NIF, C.CODIGO_TIPO, C.NUMERO, C.DATA_EMISSAO"
                     + LinesOfArticle("CLI") + " WHERE D.ID_ARTIGO = :ARTIGO AND COALESCE(C.CODIGO_TIPO, 0) IN "
                     + SQLList({Invoice, CashSale, DebitNote, TransportGuide, DeliveryGuide, InternalOut, SalesTicket,
                                SimplifiedInvoice}),
                 "C.DATA_EMISSAO DESC, C.DATA_REGISTO DESC", articleId));
}

static TLastLine ReadLastLine(const QString &side, int articleId, bool withVAT)
{
    // A line without a document state counts as cancelled and is left out. Within one document the
    // highest CODIGO_DUMP wins.
    const auto row = ReadLast(side,
                              "SELECT FIRST 1 D.QUANTIDADE, D.PRECO1, D.IVA" + LinesOfArticle(side)
                                  + " WHERE D.ID_ARTIGO = :ARTIGO AND COALESCE(C.CODIGO_ESTADO, :ANULADO) <> :ANULADO",
                              "D.CODIGO_DOCUMENTO DESC, D.CODIGO_DUMP DESC", articleId);
    if (!row)
        return {};
    const long double price = row->Number("PRECO1");
    // PRECO1 is taken as a price without VAT: 10 with 23 percent becomes 10 * 1.23 = 12.3, then
    // rounded by maskPr. When withVAT is false it is returned as read.
    return {row->Number("QUANTIDADE"),
            withVAT ? VarRound(price * (1 + row->Number("IVA") / 100), Company().maskPr) : price};
}

TLastLine LastPurchase(int articleId)
{
    return ReadLastLine("FORN", articleId, Company().purchasePricesIncludeVAT);
}

TLastLine LastSale(int articleId)
{
    return ReadLastLine("CLI", articleId, Company().pricesIncludeVAT);
}
