/*
 * Turns the user's choices in the document list into SQL, and counts and adds the documents a
 * month at a time. Conditions makes the WHERE part that the list, the totals and the index lookup
 * share, and expects the header table under the alias D. DocColumns ties each column's name to its
 * SQL expression, and both the list and the text search draw on it. A TDocScan looks numbers up
 * through indexes when it is made; each Step then moves its upper date limit further back, until
 * no document is left.
 */
#include "mainwindow/doclist.h"

#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "platform/database/database.h"
#include "platform/text/typed.h"
#include "screens/cards/lookupbox.h"

// TextCondition cuts what it looks for to this length.
static constexpr int LongestName = 100;
// The engine takes 1500 values in a list.
static constexpr int MostCodes = 1400;
// So long must documents be kept.
static constexpr int KeptYears = 12;

// Suppliers' documents hold the supplier's code alone.
static QString SupplierColumn(const QString &column)
{
    // Refers to D, so it fits only inside a statement that gives the header table this alias.
    return "(SELECT " + column + " FROM FORNECEDORES F WHERE F.CODIGO_FORNECEDOR = D.CODIGO_FORNECEDOR)";
}

// The engine walks its index from the newest document when it is asked for the first rows and nothing is joined.
// Otherwise it sorts all of them before it answers one.
QList<TConditionField> DocColumns(const TDocKind &kind)
{
    // A supplier order therefore has the clients' columns, such as CLIENTE_NOME, under the caption
    // "Fornecedor".
    const bool client = kind.KeptWithClients();
    const QString states = "SELECT CODIGO_ESTADO, DESCRICAO FROM ESTADOS WHERE CODIGO_ESTADO <> "
                           + QString::number(DocState::Inactive) + " ORDER BY 1";
    const QString situations = "SELECT SIT_ID, SIT_DESCR FROM SITUACOES WHERE SIT_ATIVO = 'S' AND SIT_ID_EMPRESA = "
                               + QString::number(Company().id) + " ORDER BY 2";
    // One string serves both the display and the choices of a condition, so that the two agree.
    const QString importWords = "S=Sim;P=Parcial;N=Não";
    // Each entry holds the column, what a condition may choose from, and the expression that
    // ListStatement names with AS. TextCondition and the page look columns up by these names, so a
    // renamed one must be changed there too.
    return {
        {{.name = "DATA_EMISSAO", .type = TFieldType::DateTime, .caption = "Data", .displayFormat = "dd-MM-yyyy"},
         {},
         "D.DATA_EMISSAO"},
        {{.name = "NUMERO",
          .type = TFieldType::Float,
          .caption = "Número",
          .displayFormat = DocNumberMask,
          .alignment = Qt::AlignLeft},
         {},
         "D.NUMERO"},
        {{.name = "NOME", .caption = kind.PartyCaption()}, {}, client ? "D.CLIENTE_NOME" : SupplierColumn("NOME")},
        {{.name = "DOC_NIF", .caption = "NIF"}, {}, client ? "D.CLIENTE_NIF" : SupplierColumn("CONTRIBUINTE")},
        {{.name = "DOC_REF", .caption = "Referência"}, {}, client ? "D.VOSSAREF" : "D.NOSSA_REFERENCIA"},
        {{.name = "DATA_VENCIMENTO",
          .type = TFieldType::DateTime,
          .caption = "Vencimento",
          .displayFormat = "dd-MM-yyyy",
          .mayLieAhead = true},
         {},
         "D.DATA_VENCIMENTO"},
        {{.name = "VALOR_TOTAL1", .type = TFieldType::Float, .caption = "Total", .displayFormat = Company().mask1},
         {},
         "D.VALOR_TOTAL1"},
        {{.name = "DESCRICAO", .caption = "Estado"},
         states,
         "(SELECT DESCRICAO FROM ESTADOS E WHERE E.CODIGO_ESTADO = D.CODIGO_ESTADO)"},
        {{.name = "SIT_DESCR", .caption = "Situação"},
         situations,
         QString("(SELECT SIT_DESCR FROM SITUACOES WHERE SIT_ID = D.%1)").arg(client ? "DCC_SIT_ID" : "DCF_SIT_ID")},
        {{.name = "IMPORTED", .caption = "Importado", .displayFormat = importWords, .visible = false},
         ChoicesOfWords(importWords),
         client ? "D.DCC_IMPORTED"
                : "IIF(EXISTS(SELECT 1 FROM DOC_DUMP_FORN L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                  " AND L.CODIGO_DOC_ASSOC <> 0), 'S', 'N')"},
    };
}

// The documents whose code in the given column has one of the names with these words. The query answers codes and
// names.
static TCondition Named(const TField &column, const QString &text, const QString &codeColumn, const QString &query)
{
    // So few letters are rather the beginning of a client's name, unless they are a whole name here.
    constexpr int ShortestWord = 4;
    // For a state called "Liquidado", "Liq" finds nothing and "Liqu" finds it.
    const auto named =
        TTypedValue::Read(column, text, text.size() < ShortestWord ? TTypedValue::Equal : TTypedValue::Contains);
    QStringList codes;
    for (const TRow &row : ReadRows(query)) {
        if (named && named->Matches(row.At(1)))
            codes << row.At(0).toString();
    }
    // IN () is not valid SQL, so without a match the condition stays empty.
    return {codes.isEmpty() ? QString() : codeColumn + " IN (" + codes.join(',') + ')'};
}

// A search text is looked for in several columns, under the names that they have in these tables.
static TCondition TextCondition(const QString &text, const TDocKind &kind)
{
    const QList<TConditionField> columns = DocColumns(kind);
    // The name must be one of DocColumns, as the result of the search is used untested.
    const auto column = [&columns](const QString &name) {
        return *std::ranges::find_if(columns, [&name](const TConditionField &c) { return c.column.name == name; });
    };
    // Gives an empty condition when the text cannot be read as a value of that column. An origin
    // replaces the column's own expression where the test runs inside another table.
    const auto typed = [&column](const QString &name, const QString &sought, TTypedValue::Match match,
                                 const QString &origin = {}) {
        const TConditionField field = column(name);
        const auto value = TTypedValue::Read(field.column, sought.left(LongestName), match);
        return value ? value->Where(origin.isEmpty() ? field.origin : origin, name) : TCondition();
    };
    const bool client = kind.KeptWithClients();
    const bool hasDigits = std::ranges::any_of(text, [](QChar letter) { return letter.isDigit(); });
    // For purchases the name and tax number are tested on the columns of FORNECEDORES itself, so
    // that one subquery can hold both tests instead of a lookup for each document.
    TCondition any = typed("NOME", text, TTypedValue::Contains, client ? "" : "NOME");
    if (hasDigits)
        any.Or(typed("DOC_NIF", text, TTypedValue::Begins, client ? "" : "CONTRIBUINTE"));
    // Must stand between the tests on FORNECEDORES and those on D that follow. Only the SQL is
    // wrapped; the parameters collected so far remain.
    if (!client)
        any.sql = "D.CODIGO_FORNECEDOR IN (SELECT CODIGO_FORNECEDOR FROM FORNECEDORES WHERE " + any.sql + ')';
    any.Or(typed("DOC_REF", text, TTypedValue::Contains));
    any.Or(typed("NUMERO", text, TTypedValue::Equal));
    // Three digits may also be the euros of an amount.
    static const QRegularExpression shortNumber("^\\d{1,2}$"), cents("[.,]\\d{0,2}\\D*$");
    // "12" is not tried as an amount, "123" is. It becomes "123,", so that 123,45 begins with it
    // and 1234,00 does not. "12,5" already has cents and stays; "1.234" ends in three digits and
    // gets the comma.
    if (hasDigits && !shortNumber.match(text).hasMatch())
        any.Or(typed("VALOR_TOTAL1", text.contains(cents) ? text : text + ',', TTypedValue::Begins));
    // Whoever names a day or a month wants what was issued then, and its total.
    any.Or(typed("DATA_EMISSAO", text, TTypedValue::Contains));
    any.Or(Named(column("DESCRICAO").column, text, "D.CODIGO_ESTADO", "SELECT CODIGO_ESTADO, DESCRICAO FROM ESTADOS"));
    return any.Or(Named(column("SIT_DESCR").column, text, client ? "D.DCC_SIT_ID" : "D.DCF_SIT_ID",
                        "SELECT SIT_ID, SIT_DESCR FROM SITUACOES"));
}

static TCondition Conditions(const TDocListFilter &filter)
{
    TCondition where{"D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = :TIPO",
                     {{"EMPRESA", filter.company}, {"TIPO", filter.kind->docType}}};
    if (filter.from.isValid())
        where.And({"D.DATA_EMISSAO >= :DE", {{"DE", filter.from}}});
    if (filter.to.isValid())
        where.And({"D.DATA_EMISSAO <= :ATE", {{"ATE", filter.to}}});
    if (filter.state)
        where.And({"D.CODIGO_ESTADO = :ESTADO", {{"ESTADO", filter.state}}});
    if (!filter.text.isEmpty())
        where.And(TextCondition(filter.text, *filter.kind));
    return where.And(filter.condition);
}

static TCondition ListStatement(const TDocKind &kind, TCondition list)
{
    QStringList columns;
    for (const TConditionField &column : DocColumns(kind))
        columns << column.origin + " AS " + column.column.name;
    // The supplier's code goes out under the client's name, so that the page reads the party of
    // either table from CODIGO_CLIENTE.
    const QString party = kind.KeptWithClients() ? "D.CODIGO_CLIENTE FROM DOC_CAB_CLI D"
                                                 : "D.CODIGO_FORNECEDOR AS CODIGO_CLIENTE FROM DOC_CAB_FORN D";
    // FIRST with the largest 32-bit integer cuts nothing off. It makes this a request for first
    // rows, which the engine answers from its index instead of sorting everything.
    list.sql = "SELECT FIRST 2147483647 " + columns.join(", ") + ", D.CODIGO_DOCUMENTO, D.CODIGO_ESTADO, " + party
               + " WHERE " + list.sql + " ORDER BY D.DATA_EMISSAO DESC, D.NUMERO DESC";
    return list;
}

TCondition DocListStatement(const TDocListFilter &filter)
{
    return ListStatement(*filter.kind, Conditions(filter));
}

TCondition DocListStatement(const TDocKind &kind, const QSet<int> &codes)
{
    // The 0 keeps the list valid when no code was found. It counts on no document having code 0,
    // which the page too takes for none.
    QStringList list{"0"};
    for (const int code : codes)
        list << QString::number(code);
    return ListStatement(kind, {"D.CODIGO_DOCUMENTO IN (" + list.join(',') + ")"});
}

static QString Headers(const TDocKind &kind)
{
    return kind.KeptWithClients() ? "DOC_CAB_CLI" : "DOC_CAB_FORN";
}

static TCondition Select(const QString &what, const TDocListFilter &filter)
{
    TCondition select = Conditions(filter);
    select.sql = "SELECT " + what + " FROM " + Headers(*filter.kind) + " D WHERE " + select.sql;
    return select;
}

// The number itself or, of the end of one, what it is in each series and year.
static QStringList WholeNumbers(qint64 typed, int company)
{
    QStringList numbers{QString::number(typed)};
    // A number this large already carries its year or series, and zero or less is not the end of
    // one.
    if (typed >= NumbersInSeries || typed <= 0)
        return numbers;
    const auto series =
        ReadRows("SELECT SRS_CODIGO FROM DOC_SERIES WHERE SRS_ID_EMPRESA = :EMPRESA", {{"EMPRESA", company}});
    // Both ends count, so thirteen years are tried. With five series that makes 1 + 13 × 6 = 79
    // numbers.
    const int thisYear = ServerNow().date().year();
    for (int year = thisYear - KeptYears; year <= thisYear; ++year) {
        // For 15 typed, the year 2024 and series 3, this gives 2024 × NumbersInSeries + 15, and
        // the line with the series gives (24 × 100 + 3) = 2403 × NumbersInSeries + 15.
        numbers << QString::number(year * NumbersInSeries + typed);
        for (const TRow &row : series)
            numbers << QString::number((year % 100 * 100 + row.At(0).toInt()) * NumbersInSeries + typed);
    }
    return numbers;
}

static std::optional<qint64> NumberIn(const QString &text)
{
    bool isNumber = false;
    // "12 345" is read as 12345. What is not made of digits and spaces is left to ReadDocNumber.
    const qint64 digits = QString(text).remove(' ').toLongLong(&isNumber);
    return isNumber ? std::optional(digits) : ReadDocNumber(text);
}

// What indexes answer of a search, however old it is: the documents of that number, and those of whoever has that tax
// number now. The outer joins tell the engine where to begin.
static QSet<int> FoundByIndex(const TDocListFilter &filter)
{
    const QString headers = Headers(*filter.kind);
    const bool client = filter.kind->KeptWithClients();
    // A candidate from the lookups counts only if it meets all of these as well, the search text
    // included.
    TCondition where = Conditions(filter);
    // The tax number is sought in two forms, as typed without spaces and as ReadTaxNumber gives
    // it. If that reads none, both are the same.
    const QString digits = QString(filter.text).remove(' ').toUpper();
    where.params["SEGUIDO"] = digits;
    where.params["NIF"] = ReadTaxNumber(filter.text).value_or(digits);
    QStringList candidates{
        QString("SELECT H.CODIGO_DOCUMENTO FROM %1 P LEFT JOIN %2 H ON H.%3 = P.%3"
                " WHERE P.ID_EMPRESA = :EMPRESA AND P.CONTRIBUINTE IN (:SEGUIDO, :NIF)")
            .arg(client ? "CLIENTES" : "FORNECEDORES", headers, client ? "CODIGO_CLIENTE" : "CODIGO_FORNECEDOR")};
    if (const auto number = NumberIn(filter.text))
        candidates << "SELECT CODIGO_DOCUMENTO FROM " + headers
                          + " WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO AND NUMERO IN ("
                          + WholeNumbers(*number, filter.company).join(',') + ")";
    QSet<int> codes;
    // Both lookups may bring the same document, which the set keeps once. Candidates without a
    // header drop out, because the conditions ask about D.
    TDatabase::Main().Rows("SELECT D.CODIGO_DOCUMENTO FROM (" + candidates.join(" UNION ALL ") + ") K LEFT JOIN "
                               + headers + " D ON D.CODIGO_DOCUMENTO = K.CODIGO_DOCUMENTO WHERE " + where.sql,
                           where.params, [&codes](const auto &, const QVariantList &row) {
                               codes << row.first().toInt();
                               // Reading ends at the 1401st different code, one more than allowed,
                               // by which UnlessSoMany knows that there were too many.
                               return codes.size() <= MostCodes;
                           });
    return codes;
}

static std::optional<QSet<int>> UnlessSoMany(const QSet<int> &codes)
{
    return codes.size() > MostCodes ? std::nullopt : std::optional(codes);
}

TDocScan::TDocScan(const TDocListFilter &filter) : m_rest(filter)
{
    if (filter.text.isEmpty())
        return;
    // An empty set says that a search has found nothing yet; no value says that there is no
    // search, or that it found too many.
    m_codes.emplace();
    if (std::ranges::any_of(filter.text, [](QChar letter) { return letter.isDigit(); }))
        m_codes = UnlessSoMany(FoundByIndex(filter));
    // Worked out once for all months.
    m_rest.condition.And(TextCondition(filter.text, *filter.kind));
    // The text is part of the condition now. Left here, Conditions would work it out again at
    // every step.
    m_rest.text.clear();
}

// Takes the month that ends on the newest date left, not the calendar's next one, so years without
// documents cost no steps.
bool TDocScan::Step()
{
    // Asked without the user's conditions, so that the index answers at once.
    TCondition newest = Select("FIRST 1 D.DATA_EMISSAO",
                               {.kind = m_rest.kind, .company = m_rest.company, .from = m_rest.from, .to = m_rest.to});
    newest.sql += " AND D.DATA_EMISSAO IS NOT NULL ORDER BY D.DATA_EMISSAO DESC, D.NUMERO DESC";
    const auto day = TDatabase::Main().Row(newest.sql, newest.params);
    if (!day)
        return false;
    TDocListFilter month = m_rest;
    month.to = day->first().toDate();
    // An unset lower limit is an invalid date, which sorts before all others, so the month stays
    // whole. With a newest date of 15 March and a lower limit of 1 March, the month starts on 1
    // March.
    month.from = std::max(month.to.addMonths(-1), m_rest.from);
    // NULLIF makes a cancelled state null, which COUNT passes over: of 10 documents with 2
    // cancelled, 10 and 8 come back. In the sum the cancelled ones weigh 0.
    const TCondition totals = Select(
        QString("COUNT(*), SUM(IIF(D.CODIGO_ESTADO = %1, 0, D.VALOR_TOTAL1)), COUNT(NULLIF(D.CODIGO_ESTADO, %1))")
                .arg(DocState::Cancelled)
            + (m_codes ? ", LIST(D.CODIGO_DOCUMENTO)" : ""),
        month);
    const auto row = TDatabase::Main().Row(totals.sql, totals.params);
    m_count += row->at(0).toLongLong();
    m_sum += row->at(1).toDouble();
    m_cancelled += row->at(0).toLongLong() - row->at(2).toLongLong();
    if (m_codes) {
        // Documents that the index lookup found come again in their month, and the set holds them
        // once. Past the limit m_codes loses its value, and later steps no longer ask for the
        // list.
        QSet<int> codes = *m_codes;
        for (const QString &code : row->at(3).toString().split(',', Qt::SkipEmptyParts))
            codes << code.toInt();
        m_codes = UnlessSoMany(codes);
    }
    // Both limits belong to the range, so the next one ends the day before: a month from 15
    // February leaves 14 February.
    m_rest.to = month.from.addDays(-1);
    return true;
}
