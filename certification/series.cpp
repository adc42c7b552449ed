/*
 * Decides whether a document type needs a registered series, finds the registration that gives its
 * validation code, and stores new ones. RegistrationCondition is the shared rule of what counts as
 * registered, so the filter that offers series and the lookup for a single one agree.
 * RegisterSeries ties the rest together: it builds the request, runs the local checks, asks the
 * registrar it was given, and only then writes to SERIES_VAL. Most functions answer with a text
 * for the user, where an empty one means success. The last ones deal with the current company's
 * suspended series and its default one.
 */
#include "certification/series.h"

#include "certification/docstamp.h"
#include "certification/keys.h"
#include "certification/seriesregistrar.h"
#include "frame/data/adminlog.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"

bool ATCUDInForce(const QDate &date)
{
    return date >= QDate(2023, 1, 1);
}

bool DocTypeNeedsATCUD(int docType, const QDate &date)
{
    // A type without a series class needs no code, whatever the date.
    return ATCUDInForce(date) && SeriesClass(docType).has_value();
}

// Registrations from before the program was certified have no number, and go on to the end of their year: the tax
// authority takes no series twice.
static QString RegistrationCondition(int docType, int firstYear, int lastYear)
{
    return "SRSV_ESTADO = 'A' AND SRSV_CODIGO_TIPO = " + QString::number(docType) + " AND SRSV_ANO BETWEEN "
           + QString::number(firstYear) + " AND " + QString::number(lastYear) + " AND SRSV_NUM_SOFTWARE IN (0, "
           + QString::number(GetSoftwareCertNumber().toInt()) + ')';
}

QString RegisteredSeriesFilter(int docType, bool allowPrevYear, const QDate &issueDate)
{
    const int year = issueDate.year();
    // For a date in 2026 the years are 2025 to 2026 with allowPrevYear, and 2026 alone without it.
    // SRS_ID belongs to the enclosing query, which therefore has to read DOC_SERIES.
    return "(EXISTS(SELECT 1 FROM SERIES_VAL WHERE SRSV_SRS_ID = SRS_ID AND "
           + RegistrationCondition(docType, allowPrevYear ? year - 1 : year, year) + "))";
}

TSeriesRegistration FindSeriesRegistration(int docType, int seriesId, const QDate &date)
{
    // Id 0 with an empty problem means that the document can go ahead without a code. Callers have
    // to look at the problem to tell this from a failed lookup, which has id 0 too.
    if (!DocTypeNeedsATCUD(docType, date))
        return {};
    // The condition stands in the join and not in WHERE, so a series without a registration still
    // gives a row, with SRSV_ID null. No row at all means that the series itself does not exist,
    // which has its own message. Of several registrations the newest id wins.
    const auto series = TDatabase::Main().Row(
        "SELECT FIRST 1 SRS_CODIGO, SRSV_ID, SRSV_CODIGO FROM DOC_SERIES LEFT JOIN SERIES_VAL ON SRSV_SRS_ID = SRS_ID AND "
            + RegistrationCondition(docType, date.year(), date.year()) + " WHERE SRS_ID = :ID ORDER BY SRSV_ID DESC",
        {{"ID", seriesId}});
    if (!series)
        return {.problem = "Erro de configuração de série, contactar a Orvik. Impossível continuar."};
    if (!series->at(1).isNull())
        return {.id = series->at(1).toInt(), .code = series->at(2).toString()};
    return {.problem = "Sem registo AT para esta combinação de Série (" + series->first().toString() + "), Ano ("
                       + QString::number(date.year()) + ") e Tipo de documento (" + SeriesTypeName(docType) + ")."};
}

QString SeriesTypeName(int docType)
{
    const auto type = TDatabase::Main().Row(
        "SELECT DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO", {{"TIPO", docType}});
    return type ? type->first().toString() : QString::number(docType);
}

QString BuildATCUD(const TSeriesRegistration &registration, const QString &numberText)
{
    // What follows the first slash is the number within the series: with code ABCD1234, "FT
    // 2601/15" gives "ABCD1234-15".
    return registration.id == 0 ? "0" : registration.code + '-' + numberText.section('/', 1);
}

bool IsSeriesRegistrationOnline()
{
    const QString name = "RegistoSeriesOnline";
    const auto row =
        TDatabase::Main().Row("SELECT PROP1 FROM APP_PROPS WHERE CODIGO_UTILIZADOR = 0 AND PROPNAME = :NAME",
                              {{"NAME", name + '_' + QString::number(CurrentCompanyId())}});
    // A row for the company, named for instance RegistoSeriesOnline_3, decides alone when there is
    // one, even if it says no. The setting for everybody counts only without it.
    return (row ? row->first().toString() : GetAppProp(name, AppPropOwner::Everybody).prop1) == "1";
}

QString RefuseTypeInSeries(int docType, int seriesId, int year)
{
    TQuery others;
    others.Open(
        "SELECT DISTINCT V.SRSV_CODIGO_TIPO, T.DESCRICAO FROM SERIES_VAL V"
        " JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = V.SRSV_CODIGO_TIPO"
        " WHERE V.SRSV_SRS_ID = :SERIE AND V.SRSV_ANO = :ANO AND V.SRSV_ESTADO = 'A' AND V.SRSV_CODIGO_TIPO <> :TIPO",
        {{"SERIE", seriesId}, {"ANO", year}, {"TIPO", docType}});
    const auto docClass = SeriesClass(docType);
    // The comparison needs the class of each type, which the database does not hold, so it is made
    // here and not in SQL. Types without a class never clash.
    for (; !others.Eof(); others.Next()) {
        const auto other = SeriesClass(others.Value(0).toInt());
        if (docClass && other && other->typeCode == docClass->typeCode)
            return "Para a AT, este tipo de documento é igual a \"" + others.Value(1).toString()
                   + "\", que já usa esta série. Criar outra série para ele.";
    }
    return {};
}

std::optional<TSeriesToRegister> SeriesToRegister(int docType, int seriesId, int year)
{
    const auto series =
        TDatabase::Main().Row("SELECT SRS_CODIGO, SRS_TIPO FROM DOC_SERIES WHERE SRS_ID = :ID", {{"ID", seriesId}});
    // A null SRS_TIPO becomes kind 0. The kind is passed on because the class of a document type
    // may depend on it.
    const int kind = series ? series->at(1).toInt() : 0;
    const auto docClass = SeriesClass(docType, kind);
    if (!series || !docClass)
        return {};
    const QDate firstDay(year, 1, 1);
    // Year 2026 and series "01" give "2601"; the padding keeps 2005 from becoming "5". Only the
    // last six digits of the next number are sent, so 26000015 would give 15. The start is never
    // in the past: for a coming year it is 1 January, otherwise today.
    return TSeriesToRegister{.series = QString::number(year % 100).rightJustified(2, '0') + series->at(0).toString(),
                             .docClass = *docClass,
                             .recovery = IsCopySeries(kind),
                             .firstNumber = int(NextDocNumber(docType, seriesId, firstDay).number % 1'000'000),
                             .startDate = std::max(firstDay, QDate::currentDate())};
}

QString RegisterSeries(ISeriesRegistrar &registrar, int seriesId, int docType, int year)
{
    const auto request = SeriesToRegister(docType, seriesId, year);
    if (!request)
        return "Erro de configuração de série, contactar a Orvik. Impossível continuar.";
    // The checks that need only the database come first, so that nothing is registered at the tax
    // authority that could not be stored here. January 1 stands for the whole year, as the lookup
    // uses only the year once the type needs a code.
    if (FindSeriesRegistration(docType, seriesId, QDate(year, 1, 1)).id > 0)
        return "A série já está registada para este tipo de documento e ano.";
    if (const QString refusal = RefuseTypeInSeries(docType, seriesId, year); !refusal.isEmpty())
        return refusal;

    // Asked before the transaction begins, so that waiting for the service does not hold it open.
    const TRegistrationAnswer answer = registrar.Register(*request);
    if (answer.validationCode.isEmpty())
        return answer.message;
    const TParams same{{"SERIE", seriesId}, {"TIPO", docType}, {"ANO", year}};
    const QString sameSeries = "SRSV_SRS_ID = :SERIE AND SRSV_CODIGO_TIPO = :TIPO AND SRSV_ANO = :ANO";
    TParams others = same;
    others.Set("CODIGO", answer.validationCode);
    // The same code may come back for the same series, type and year, and passes. For any other
    // combination it is refused, because two documents with the same number would get one ATCUD.
    if (TDatabase::Main().Row("SELECT 1 FROM SERIES_VAL WHERE SRSV_CODIGO = :CODIGO AND NOT (" + sameSeries + ')',
                              others))
        return "O código de validação " + answer.validationCode + " já pertence a outro registo.";
    // Taking the old registration out of force and adding the new one belong together: with only
    // the first done, the series could issue nothing.
    TTransaction transaction;
    // What is left in force is of another program, and only one may be.
    ExecSQL("UPDATE SERIES_VAL SET SRSV_ESTADO = 'N' WHERE SRSV_ESTADO = 'A' AND " + sameSeries, same);
    // SRSV_ESTADO is not in the list, so its value comes from the database. The lookups here find
    // only rows where it is 'A'.
    ExecSQL(
        "INSERT INTO SERIES_VAL (SRSV_SRS_ID, SRSV_CODIGO_TIPO, SRSV_ANO, SRSV_NUM_SOFTWARE, SRSV_CODIGO, SRSV_DATA,"
        " SRSV_NUM_INI, SRSV_USER_ID) VALUES (:SERIE, :TIPO, :ANO, :CERTIFICADO, :CODIGO, :DATA, :PRIMEIRO, :UTILIZADOR)",
        {{"SERIE", seriesId},
         {"TIPO", docType},
         {"ANO", year},
         {"CERTIFICADO", GetSoftwareCertNumber().toInt()},
         {"CODIGO", answer.validationCode},
         {"DATA", QDate::currentDate()},
         {"PRIMEIRO", request->firstNumber},
         {"UTILIZADOR", CurrentUserCode()}});
    AdminLog(
        LogCategory::Series, 0,
        "Série " + request->series + ' ' + request->docClass.typeCode + " registada na AT: " + answer.validationCode);
    transaction.Commit();
    return {};
}

static QStringList SuspendedSeries()
{
    QStringList codes;
    // The comma expression adds the code and then returns true for every row.
    TDatabase::Main().Rows(
        "SELECT SRS_CODIGO FROM DOC_SERIES WHERE SRS_ID_EMPRESA = :EMPRESA"
        " AND SRS_ACTIVO = :SUSPENSA ORDER BY SRS_CODIGO",
        {{"EMPRESA", CurrentCompanyId()}, {"SUSPENSA", SeriesState::Suspended}},
        [&codes](const auto &, const QVariantList &row) { return codes << row[0].toString(), true; });
    return codes;
}

bool HasSuspendedSeries()
{
    return !SuspendedSeries().isEmpty();
}

QString SuspendedSeriesText()
{
    const QStringList codes = SuspendedSeries();
    if (codes.isEmpty())
        return {};
    const bool one = codes.size() == 1;
    return (one ? "A série " + codes.first() + " está suspensa" : "As séries " + codes.join(", ") + " estão suspensas")
           + ", porque se perderam documentos e nenhum número se pode repetir.\r\r"
           + "Um supervisor tem de decidir o que fazer com " + (one ? "ela" : "elas")
           + ". A pergunta é-lhe feita ao entrar no programa: se já entrou, tem de sair e voltar a entrar.";
}

void EnsureDefaultSeries()
{
    // Spares the usual case a write. The INSERT tests again by itself, and as it selects from
    // EMPRESA, it adds nothing for a company that has no row there.
    if (RowExists("SELECT 1 FROM DOC_SERIES WHERE SRS_ID_EMPRESA = :EMPRESA", {{"EMPRESA", CurrentCompanyId()}}))
        return;
    ExecSQL(
        "INSERT INTO DOC_SERIES (SRS_ID_EMPRESA, SRS_CODIGO, SRS_DESCR, SRS_TIPO)"
        " SELECT ID_EMPRESA, '01', 'Normal', 0 FROM EMPRESA"
        " WHERE ID_EMPRESA = :EMPRESA AND NOT EXISTS(SELECT 1 FROM DOC_SERIES WHERE SRS_ID_EMPRESA = EMPRESA.ID_EMPRESA)",
        {{"EMPRESA", CurrentCompanyId()}});
}
