#include "frame/dialogs/selectionquery.h"

#include "frame/company/doctypes.h"
#include "frame/data/batchname.h"
#include "frame/data/rows.h"
#include "frame/data/sql.h"
#include "platform/text/text1252.h"
#include "platform/text/typed.h"

#include <QRegularExpression>

bool TSelectionQuery::ListsArticles() const
{
    return mode == SelMode::Articles || mode == SelMode::ArticlesBySupplier || mode == SelMode::ArticlesByBarcode
           || mode == SelMode::ArticlesByLot;
}

QStringList TSelectionQuery::SearchFields() const
{
    if (ListsArticles())
        return {"Referência", "Descrição", "Stock Lote", "Stock"};
    return ListsParties() ? QStringList{"Número", "Nome", "NIF"} : QStringList{"Número", "Fornecedor"};
}

bool TSelectionQuery::SearchesNumber() const
{
    return ListsArticles() ? field >= 2 : field == 0;
}

static QString ReferenceColumn(int mode)
{
    switch (mode) {
    case SelMode::ArticlesBySupplier: return "ARTIGOS.REFERENCIA_FORNECEDOR";
    case SelMode::ArticlesByBarcode: return "ARTIGOS.REFERENCIA_COD_BARRAS";
    case SelMode::ArticlesByLot: return "L.REFERENCIA_LOTE";
    default: return "ARTIGOS.REFERENCIA";
    }
}

// An article without an active lot stands where the article says, otherwise where its lot is.
QString TSelectionQuery::ArticleRows() const
{
    const QString company = QString::number(companyId);
    // Searched by lot, the reference column has the reference.
    const QString batch = mode == SelMode::ArticlesByLot ? "L.LOTE_ALL" : QString(BatchName) + " AS LOTE_ALL";
    QString sql = "SELECT " + ReferenceColumn(mode) + " AS REFERENCIA, ARTIGOS.DESCRICAO, " + batch + ","
                  + " L.LOTE_VAL8, L.LOTE_QTD, ARTIGOS.STOCK_EXISTENTE, ARMAZENS.DESCRICAO,"
                  + " LOCALIZACOES.DESCRICAO, ARTIGOS.ID_ARTIGO, L.ID_LOTES_DUMP, ARTIGOS.DESCRICAO_ABREVIADA";
    if (mode == SelMode::ArticlesByLot) {
        return sql + " FROM LOTES_DUMP L JOIN ARTIGOS ON ARTIGOS.ID_ARTIGO = L.ID_ARTIGO"
               + " LEFT JOIN LOCALIZACOES ON LOCALIZACOES.CODIGO_LOCALIZACAO = L.LOTE_LOCALIZACAO"
               + " LEFT JOIN ARMAZENS ON ARMAZENS.CODIGO_ARMAZEM = L.LOTE_ARMAZEM"
               + " WHERE ARTIGOS.ID_EMPRESA = " + company + " AND ARTIGOS.ACTIVO = 'S' AND L.ACTIVO = 'S'";
    }
    sql += " FROM ARTIGOS"
           + (ListsAllArticles() ? BatchesInOrder("ARTIGOS", true)
                                 : " LEFT JOIN LOTES_DUMP L ON L.ID_ARTIGO = ARTIGOS.ID_ARTIGO AND L.ACTIVO = 'S'")
           + " LEFT JOIN LOCALIZACOES ON LOCALIZACOES.CODIGO_LOCALIZACAO ="
           + " IIF(L.ID_LOTES_DUMP IS NULL, ARTIGOS.CODIGO_LOCALIZACAO, L.LOTE_LOCALIZACAO)"
           + " LEFT JOIN ARMAZENS ON ARMAZENS.CODIGO_ARMAZEM ="
           + " IIF(L.ID_LOTES_DUMP IS NULL, ARTIGOS.CODIGO_ARMAZEM, L.LOTE_ARMAZEM)"
           + " WHERE ARTIGOS.ID_EMPRESA = " + company + " AND ARTIGOS.ACTIVO = 'S'" + articleCondition;
    return simpleArticles ? sql + " AND ARTIGOS.TIPO_COMPOSTO < 3" : sql;
}

static QString Of(const char *column, int supplier)
{
    return supplier > 0 ? QString(" AND %1 = %2").arg(column).arg(supplier) : QString();
}

QString TSelectionQuery::Rows() const
{
    const QString company = QString::number(companyId);
    if (ListsArticles())
        return ArticleRows();
    switch (mode) {
    case SelMode::Clients:
        return "SELECT NUMERO, NOME, CONTRIBUINTE, CODIGO_CLIENTE FROM CLIENTES"
               " WHERE ID_EMPRESA = "
               + company + " AND CLI_ATIVO = 'S'";
    case SelMode::Suppliers:
        return "SELECT NUMERO, NOME, CONTRIBUINTE, CODIGO_FORNECEDOR, MORADA, LOCALIDADE, CODIGO_POSTAL"
               " FROM FORNECEDORES WHERE ID_EMPRESA = "
               + company + " AND FORN_ATIVO = 'S'";
    case SelMode::SupplierOrders:
        // They are kept among the clients' documents. Joined, the table of states would keep the database from using
        // its order of these; asked for the first rows, it walks down the newest instead of sorting all.
        return "SELECT FIRST 2147483647 DOC_CAB_CLI.NUMERO, DOC_CAB_CLI.DATA_EMISSAO, DOC_CAB_CLI.VALOR_TOTAL1,"
               " DOC_CAB_CLI.CLIENTE_NOME, (SELECT DESCRICAO FROM ESTADOS"
               " WHERE ESTADOS.CODIGO_ESTADO = DOC_CAB_CLI.CODIGO_ESTADO) AS DESCRICAO,"
               " DOC_CAB_CLI.CODIGO_DOCUMENTO, DOC_CAB_CLI.VOSSAREF FROM DOC_CAB_CLI"
               " WHERE DOC_CAB_CLI.ID_EMPRESA = "
               + company + " AND DOC_CAB_CLI.CODIGO_TIPO = " + QString::number(ClientType::SupplierOrder)
               + " AND DOC_CAB_CLI.CODIGO_ESTADO <> " + QString::number(DocState::Cancelled)
               + " AND DOC_CAB_CLI.DCC_IMPORTED <> 'S'" + Of("DOC_CAB_CLI.CODIGO_CLIENTE", supplier);
    default:
        return "SELECT DOC_CAB_FORN.NUMERO, DOC_CAB_FORN.DATA_VENCIMENTO, DOC_CAB_FORN.VALOR_TOTAL1, FORNECEDORES.NOME,"
               " DOC_CAB_FORN.CODIGO_DOCUMENTO, DOC_CAB_FORN.NOSSA_REFERENCIA AS VOSSAREF FROM DOC_CAB_FORN"
               " LEFT JOIN FORNECEDORES ON FORNECEDORES.CODIGO_FORNECEDOR = DOC_CAB_FORN.CODIGO_FORNECEDOR"
               " WHERE DOC_CAB_FORN.ID_EMPRESA = "
               + company + " AND DOC_CAB_FORN.CODIGO_TIPO = " + QString::number(documentType)
               + " AND DOC_CAB_FORN.CODIGO_ESTADO NOT IN " + SQLList({DocState::Closed, DocState::Cancelled})
               + Of("DOC_CAB_FORN.CODIGO_FORNECEDOR", supplier);
    }
}

QString TSelectionQuery::NumberCondition() const
{
    const auto value = ReadNumber(number);
    // "0" and an empty box search for nothing.
    if (number.trimmed().isEmpty() || value == 0)
        return {};
    const char *const column = ListsParties() ? "NUMERO" : field == 2 ? "L.LOTE_QTD" : "ARTIGOS.STOCK_EXISTENTE";
    return value ? QString(" AND %1 = %2").arg(column, SQLFloat(*value)) : " AND 1 = 0";
}

// A character that the database cannot hold may stand there as any other one.
static QString Storable(const QString &text)
{
    // Longer than every column that is searched, and still short enough for the key of an index.
    constexpr int Longest = 300;
    return StorableText(text.left(Longest), '_');
}

// Capitals and accents make no difference: who types "jose" finds "José".
static QString NameBegins(const QString &column, const QString &text)
{
    return " AND " + column + " COLLATE WIN_PTBR LIKE " + SQLStr(Storable(text).replace('*', '%') + '%');
}

static QString HasWords(const QString &column, const QString &text)
{
    QString words;
    for (const QString &word : Storable(text).simplified().split(' '))
        words += NameBegins(column, '*' + word);
    return words;
}

static QString Begins(const QString &column, const QString &text)
{
    return "UPPER(" + column + ") LIKE " + SQLStr(Storable(text).toUpper().replace('*', '%') + '%');
}

static QString CodeBegins(const QString &column, const QString &text)
{
    return " AND " + Begins(column, text);
}

QString TSelectionQuery::TextCondition() const
{
    if (text.trimmed().isEmpty())
        return {};
    if (ListsArticles() && (match == OtherNames || match == Words)) {
        if (field == 0 && std::ranges::all_of(text, [](QChar c) { return c.isDigit(); }))
            return CodeBegins("ARTIGOS.REFERENCIA_COD_BARRAS", text);
        return match == Words ? HasWords("ARTIGOS.DESCRICAO", text) : NameBegins("ARTIGOS.DESCRICAO", '*' + text);
    }
    if (ListsArticles() && field == 0)
        return match == Whole
                   ? " AND UPPER(" + ReferenceColumn(mode) + ") = " + SQLStr(Storable(text).trimmed().toUpper())
                   : CodeBegins(ReferenceColumn(mode), text);
    if (ListsArticles())
        return NameBegins("ARTIGOS.DESCRICAO", text);
    return field == 1 ? NameBegins("NOME", text) : CodeBegins("CONTRIBUINTE", text);
}

// Whichever field is chosen, the user types what he knows of the client.
QString TSelectionQuery::OtherPartyCondition() const
{
    const QString typed = Storable(SearchesNumber() ? number : text).simplified();
    if (match == TaxNumber) {
        static const QRegularExpression besideDigits("^PT|[ .]", QRegularExpression::CaseInsensitiveOption);
        const QString column = "REPLACE(REPLACE(CONTRIBUINTE, ' ', ''), 'PT', '')";
        const QString whole = QString(typed).remove(besideDigits);
        const QString digits = ReadTaxNumber(QString(typed).remove('.')).value_or(whole);
        if (digits.isEmpty())
            return CodeBegins(column, typed);
        // Abroad the letters may be a part of it.
        return digits == whole ? CodeBegins(column, whole)
                               : " AND (" + Begins(column, digits) + " OR " + Begins(column, whole) + ')';
    }
    bool isNumber = false;
    if (const int partyNumber = typed.toInt(&isNumber); isNumber)
        return " AND NUMERO = " + QString::number(partyNumber);
    return HasWords("NOME", typed);
}

QString TSelectionQuery::SearchCondition() const
{
    const bool otherwise = ListsParties() && (match == OtherNames || match == TaxNumber);
    return otherwise ? OtherPartyCondition() : SearchesNumber() ? NumberCondition() : TextCondition();
}

bool TSelectionQuery::ListsAllArticles() const
{
    return ListsArticles() && (SearchCondition() + articleCondition).isEmpty();
}

QString TSelectionQuery::SQL() const
{
    if (!ListsMasterData())
        return Rows() + " ORDER BY " + (order.isEmpty() ? "2 DESC, 1 DESC" : order);
    return Rows() + SearchCondition() + " ORDER BY " + (order.isEmpty() ? "1" : order)
           + (ListsArticles() && !ListsAllArticles() ? QString(", ") + BatchOrder : QString());
}

bool TSelectionQuery::HasArticle(const QString &code) const
{
    return std::ranges::any_of(std::array{SelMode::Articles, SelMode::ArticlesByBarcode}, [&](int referenceMode) {
        TSelectionQuery whole = *this;
        whole.mode = referenceMode;
        whole.field = 0;
        whole.text = code;
        whole.match = Whole;
        return RowExists(whole.SQL());
    });
}
