#include "mainwindow/doclist.h"

#include "frame/data/rows.h"
#include "frame/company/numbering.h"
#include "frame/company/doctypes.h"
#include "platform/database/database.h"
#include "platform/text/text1252.h"
#include "platform/text/typed.h"

static constexpr int LongestTaxNumber = 20;
static constexpr int LongestName = 100;
// The engine takes 1500 values in a list.
static constexpr int MostCodes = 1400;
// So long must documents be kept.
static constexpr int KeptYears = 12;

static QString Compact(const QString &text)
{
    return QString(text).remove(' ').toUpper().left(LongestTaxNumber);
}

// In print it follows "NIF" and the letters of its country.
static QString TaxNumberIn(const QString &text)
{
    static const QRegularExpression printed("^(?:NIF:?)?(?:[A-Z]{2})?([A-Z]?\\d{6}.*)$");
    const auto match = printed.match(Compact(text));
    return match.hasMatch() ? match.captured(1) : Compact(text);
}

// A document's number is typed whole or by its end.
static std::optional<qint64> DocNumberIn(const QString &text)
{
    bool isNumber = false;
    const qint64 digits = Compact(text).toLongLong(&isNumber);
    return isNumber ? digits : ReadDocNumber(text);
}

// Case and accents do not count, nor blanks in a number.
static TDocSelect TextCondition(const QString &text, bool client)
{
    const QString party = "%1 COLLATE WIN_PTBR CONTAINING :TEXTO OR %2 STARTING WITH :SEGUIDO OR %2 STARTING WITH :NIF";
    TDocSelect match{
        client ? party.arg("D.CLIENTE_NOME", "D.CLIENTE_NIF") + " OR D.VOSSAREF COLLATE WIN_PTBR CONTAINING :TEXTO"
               : "D.NOSSA_REFERENCIA COLLATE WIN_PTBR CONTAINING :TEXTO OR D.CODIGO_FORNECEDOR IN"
                 " (SELECT CODIGO_FORNECEDOR FROM FORNECEDORES WHERE "
                     + party.arg("NOME", "CONTRIBUINTE") + ")",
        {{"TEXTO", text.left(LongestName)}, {"SEGUIDO", Compact(text)}, {"NIF", TaxNumberIn(text)}}};
    if (const auto number = DocNumberIn(text)) {
        match.sql += " OR D.NUMERO = :NUMERO OR MOD(D.NUMERO, 1000000) = :NUMERO";
        match.params["NUMERO"] = *number;
    }
    return match;
}

static TDocSelect Conditions(const TDocListFilter &filter)
{
    TDocSelect where{"D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = :TIPO",
                     {{"EMPRESA", filter.company}, {"TIPO", filter.kind->docType}}};
    const auto add = [&where](const QString &condition, const QString &param, const QVariant &value) {
        where.sql += " AND " + condition;
        where.params[param] = value;
    };
    if (filter.from.isValid())
        add("D.DATA_EMISSAO >= :DE", "DE", filter.from);
    if (filter.to.isValid())
        add("D.DATA_EMISSAO <= :ATE", "ATE", filter.to);
    if (filter.state)
        add("D.CODIGO_ESTADO = :ESTADO", "ESTADO", filter.state);
    if (!filter.text.isEmpty()) {
        const TDocSelect match = TextCondition(StorableText(filter.text), filter.kind->KeptWithClients());
        where.sql += " AND (" + match.sql + ")";
        where.params.insert(match.params);
    }
    if (!filter.condition.IsEmpty()) {
        where.sql += " AND (" + filter.condition.sql + ")";
        where.params.insert(filter.condition.params);
    }
    return where;
}

// Suppliers' documents hold the supplier's code alone.
static QString SupplierColumn(const QString &column)
{
    return "(SELECT " + column + " FROM FORNECEDORES F WHERE F.CODIGO_FORNECEDOR = D.CODIGO_FORNECEDOR)";
}

QList<TConditionField> DocConditionFields(const TDocKind &kind)
{
    const bool client = kind.KeptWithClients();
    return {
        {.name = "DATA_EMISSAO", .caption = "Data", .type = TFieldType::Date, .origin = "D.DATA_EMISSAO"},
        {.name = "DATA_VENCIMENTO", .caption = "Vencimento", .type = TFieldType::Date, .origin = "D.DATA_VENCIMENTO"},
        {.name = "NUMERO", .caption = "Número", .type = TFieldType::Float, .origin = "D.NUMERO"},
        {.name = "NOME", .caption = kind.PartyCaption(), .origin = client ? "D.CLIENTE_NOME" : SupplierColumn("NOME")},
        {.name = "DOC_NIF", .caption = "NIF", .origin = client ? "D.CLIENTE_NIF" : SupplierColumn("CONTRIBUINTE")},
        {.name = "DOC_REF", .caption = "Referência", .origin = client ? "D.VOSSAREF" : "D.NOSSA_REFERENCIA"},
        {.name = "VALOR_TOTAL1", .caption = "Total", .type = TFieldType::Float, .origin = "D.VALOR_TOTAL1"},
    };
}

static TDocSelect ListStatement(const TDocKind &kind, TDocSelect list)
{
    const bool client = kind.KeptWithClients();
    // The engine walks its index from the newest document when it is asked for the first rows and nothing is joined.
    // Otherwise it sorts all of them before it answers one.
    const QString party = client ? "D.CLIENTE_NOME AS NOME, D.CLIENTE_NIF AS DOC_NIF, D.VOSSAREF AS DOC_REF"
                                 : SupplierColumn("NOME") + " AS NOME, " + SupplierColumn("CONTRIBUINTE")
                                       + " AS DOC_NIF, D.NOSSA_REFERENCIA AS DOC_REF";
    const QString links =
        client ? "D.CODIGO_CLIENTE, D.DCC_IMPORTED AS IMPORTED FROM DOC_CAB_CLI D"
               : "D.CODIGO_FORNECEDOR AS CODIGO_CLIENTE,"
                 " IIF(EXISTS(SELECT 1 FROM DOC_DUMP_FORN L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                 " AND L.CODIGO_DOC_ASSOC <> 0), 'S', 'N') AS IMPORTED FROM DOC_CAB_FORN D";
    list.sql = "SELECT FIRST 2147483647 D.DATA_EMISSAO, D.NUMERO, " + party + ", D.DATA_VENCIMENTO, D.VALOR_TOTAL1,"
               " (SELECT DESCRICAO FROM ESTADOS E WHERE E.CODIGO_ESTADO = D.CODIGO_ESTADO) AS DESCRICAO,"
               " (SELECT SIT_DESCR FROM SITUACOES WHERE SIT_ID = " + QString(client ? "D.DCC_SIT_ID" : "D.DCF_SIT_ID")
        + ") AS SIT_DESCR, D.CODIGO_DOCUMENTO, D.CODIGO_ESTADO, " + links + " WHERE " + list.sql
        + " ORDER BY D.DATA_EMISSAO DESC, D.NUMERO DESC";
    return list;
}

TDocSelect DocListStatement(const TDocListFilter &filter)
{
    return ListStatement(*filter.kind, Conditions(filter));
}

TDocSelect DocListStatement(const TDocKind &kind, const QSet<int> &codes)
{
    QStringList list{"0"};
    for (const int code : codes)
        list << QString::number(code);
    return ListStatement(kind, {"D.CODIGO_DOCUMENTO IN (" + list.join(',') + ")", {}});
}

static QString Headers(const TDocKind &kind)
{
    return kind.KeptWithClients() ? "DOC_CAB_CLI" : "DOC_CAB_FORN";
}

static TDocSelect Select(const QString &what, const TDocListFilter &filter)
{
    TDocSelect select = Conditions(filter);
    select.sql = "SELECT " + what + " FROM " + Headers(*filter.kind) + " D WHERE " + select.sql;
    return select;
}

// The number itself or, of the end of one, what it is in each series and year.
static QStringList WholeNumbers(qint64 typed, int company)
{
    QStringList numbers{QString::number(typed)};
    if (typed >= NumbersInSeries || typed <= 0)
        return numbers;
    const auto series =
        ReadRows("SELECT SRS_CODIGO FROM DOC_SERIES WHERE SRS_ID_EMPRESA = :EMPRESA", {{"EMPRESA", company}});
    const int thisYear = ServerNow().date().year();
    for (int year = thisYear - KeptYears; year <= thisYear; ++year) {
        numbers << QString::number(year * NumbersInSeries + typed);
        for (const TRow &row : series)
            numbers << QString::number((year % 100 * 100 + row.At(0).toInt()) * NumbersInSeries + typed);
    }
    return numbers;
}

// What indexes answer of a search, however old it is: the documents of that number, and those of whoever has that tax
// number now. The outer joins tell the engine where to begin.
static QSet<int> FoundByIndex(const TDocListFilter &filter)
{
    const QString headers = Headers(*filter.kind);
    const bool client = filter.kind->KeptWithClients();
    QStringList candidates{
        QString("SELECT H.CODIGO_DOCUMENTO FROM %1 P LEFT JOIN %2 H ON H.%3 = P.%3"
                " WHERE P.ID_EMPRESA = :EMPRESA AND P.CONTRIBUINTE IN (:SEGUIDO, :NIF)")
            .arg(client ? "CLIENTES" : "FORNECEDORES", headers, client ? "CODIGO_CLIENTE" : "CODIGO_FORNECEDOR")};
    if (const auto number = DocNumberIn(filter.text))
        candidates << "SELECT CODIGO_DOCUMENTO FROM " + headers
                          + " WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO AND NUMERO IN ("
                          + WholeNumbers(*number, filter.company).join(',') + ")";
    const TDocSelect where = Conditions(filter);
    QSet<int> codes;
    TDatabase::Main().Rows("SELECT D.CODIGO_DOCUMENTO FROM (" + candidates.join(" UNION ALL ") + ") K LEFT JOIN "
                               + headers + " D ON D.CODIGO_DOCUMENTO = K.CODIGO_DOCUMENTO WHERE " + where.sql,
                           where.params, [&codes](const auto &, const QVariantList &row) {
                               codes << row.first().toInt();
                               return codes.size() <= MostCodes;
                           });
    return codes;
}

TDocScan::TDocScan(const TDocListFilter &filter) : m_rest(filter)
{
    if (std::ranges::any_of(filter.text, [](QChar letter) { return letter.isDigit(); }))
        m_codes = FoundByIndex(filter);
}

bool TDocScan::Step()
{
    // Asked without the user's conditions, so that the index answers at once.
    TDocSelect newest = Select("FIRST 1 D.DATA_EMISSAO",
                               {.kind = m_rest.kind, .company = m_rest.company, .from = m_rest.from, .to = m_rest.to});
    newest.sql += " AND D.DATA_EMISSAO IS NOT NULL ORDER BY D.DATA_EMISSAO DESC, D.NUMERO DESC";
    const auto day = TDatabase::Main().Row(newest.sql, newest.params);
    if (!day)
        return false;
    TDocListFilter month = m_rest;
    month.to = day->first().toDate();
    month.from = std::max(month.to.addMonths(-1), m_rest.from);
    const TDocSelect totals =
        Select(QString("COUNT(*), SUM(IIF(D.CODIGO_ESTADO = %1, 0, D.VALOR_TOTAL1))").arg(DocState::Cancelled)
                   + (Codes() ? ", LIST(D.CODIGO_DOCUMENTO)" : ""),
               month);
    const auto row = TDatabase::Main().Row(totals.sql, totals.params);
    m_count += row->at(0).toLongLong();
    m_sum += row->at(1).toDouble();
    for (const QString &code : row->value(2).toString().split(',', Qt::SkipEmptyParts))
        m_codes << code.toInt();
    m_rest.to = month.from.addDays(-1);
    return true;
}

std::optional<QSet<int>> TDocScan::Codes() const
{
    return m_rest.text.isEmpty() || m_codes.size() > MostCodes ? std::nullopt : std::optional(m_codes);
}
