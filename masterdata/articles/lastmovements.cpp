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

static TLastDocument ReadLastDocument(const QString &sql, int articleId)
{
    const auto row = articleId == 0 ? std::nullopt : ReadRow(sql, {{"ARTIGO", articleId}});
    if (!row)
        return {};
    const QString type =
        ReadValue("SELECT DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO",
                  {{"TIPO", row->Int("CODIGO_TIPO")}})
            .toString();
    const QString taxNumber = row->Text("NIF");
    return {(taxNumber.isEmpty() ? QString() : taxNumber + " - ") + row->Text("NOME"),
            QString("%1 %2 de %3")
                .arg(type, QString::number(row->Large("NUMERO")), row->Date("DATA_EMISSAO").toString("dd-MM-yyyy"))};
}

TLastDocument LastEntry(int articleId)
{
    using namespace SupplierType;
    return ReadLastDocument(
        "SELECT FIRST 1 F.NOME, F.CONTRIBUINTE AS NIF, C.CODIGO_TIPO, C.NUMERO, C.DATA_EMISSAO" + LinesOfArticle("FORN")
            + " LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = C.CODIGO_FORNECEDOR"
              " WHERE D.ID_ARTIGO = :ARTIGO AND COALESCE(C.CODIGO_TIPO, 0) IN "
            + SQLList({Invoice, CashPurchase, DebitNote, DeliveryGuide, InternalIn, ConsignmentGuide})
            + " ORDER BY C.DATA_EMISSAO DESC, C.CODIGO_DOCUMENTO DESC",
        articleId);
}

TLastDocument LastExit(int articleId)
{
    using namespace ClientType;
    return ReadLastDocument(
        "SELECT FIRST 1 C.CLIENTE_NOME AS NOME, C.CLIENTE_NIF AS NIF, C.CODIGO_TIPO, C.NUMERO, C.DATA_EMISSAO"
            + LinesOfArticle("CLI") + " WHERE D.ID_ARTIGO = :ARTIGO AND COALESCE(C.CODIGO_TIPO, 0) IN "
            + SQLList({Invoice, CashSale, DebitNote, TransportGuide, DeliveryGuide, InternalOut, SalesTicket,
                       SimplifiedInvoice})
            + " ORDER BY C.DATA_EMISSAO DESC, C.DATA_REGISTO DESC",
        articleId);
}

static TLastLine ReadLastLine(const QString &side, int articleId, bool withVAT)
{
    if (articleId == 0)
        return {};
    const auto row = ReadRow("SELECT FIRST 1 D.QUANTIDADE, D.PRECO1, D.IVA" + LinesOfArticle(side)
                                 + " WHERE D.ID_ARTIGO = :ARTIGO AND COALESCE(C.CODIGO_ESTADO, :ANULADO) <> :ANULADO"
                                   " ORDER BY D.CODIGO_DOCUMENTO DESC, D.CODIGO_DUMP DESC",
                             {{"ARTIGO", articleId}, {"ANULADO", DocState::Cancelled}});
    if (!row)
        return {};
    const long double price = row->Number("PRECO1");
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
