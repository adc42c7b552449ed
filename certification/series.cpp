#include "certification/series.h"

#include "certification/keys.h"
#include "certification/taxrules.h"
#include "frame/appprops.h"
#include "frame/session.h"
#include "frame/sql.h"

bool ATCUDInForce(const QDate &date)
{
    return date >= QDate(2023, 1, 1);
}

bool DocTypeNeedsATCUD(int docType, const QDate &date)
{
    return ATCUDInForce(date) && SeriesClass(docType).has_value();
}

static QString RegistrationCondition(int docType, int firstYear, int lastYear)
{
    return "SRSV_ESTADO = 'A' AND SRSV_CODIGO_TIPO = " + QString::number(docType) + " AND SRSV_ANO BETWEEN "
           + QString::number(firstYear) + " AND " + QString::number(lastYear)
           + " AND SRSV_NUM_SOFTWARE = " + QString::number(GetSoftwareCertNumber().toInt());
}

QString RegisteredSeriesFilter(int docType, bool allowPrevYear, const QDate &issueDate)
{
    const int year = issueDate.year();
    return "(EXISTS(SELECT 1 FROM SERIES_VAL WHERE SRSV_SRS_ID = SRS_ID AND "
           + RegistrationCondition(docType, allowPrevYear ? year - 1 : year, year) + "))";
}

TSeriesRegistration FindSeriesRegistration(int docType, int seriesId, const QDate &date)
{
    if (!DocTypeNeedsATCUD(docType, date))
        return {};
    TDatabase &database = TDatabase::Main();
    const auto series = database.Row("SELECT SRS_CODIGO FROM DOC_SERIES WHERE SRS_ID = :ID", {{"ID", seriesId}});
    if (!series)
        return {.problem = "Erro de configuração de série, contactar a Orvik. Impossível continuar."};
    const auto registration = database.Row("SELECT FIRST 1 SRSV_ID FROM SERIES_VAL WHERE SRSV_SRS_ID = " + QString::number(seriesId)
                                           + " AND " + RegistrationCondition(docType, date.year(), date.year())
                                           + " ORDER BY SRSV_ID DESC");
    if (registration)
        return {.id = registration->first().toInt()};
    const auto type = database.Row("SELECT DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO",
                                   {{"TIPO", docType}});
    return {.problem = "Sem registo AT para esta combinação de Série (" + series->first().toString() + "), Ano ("
                       + QString::number(date.year()) + ") e Tipo de documento ("
                       + (type ? type->first().toString() : QString::number(docType)) + ")."};
}

QString BuildATCUD(int registrationId, const QString &numberText)
{
    if (registrationId == 0)
        return "0";
    const auto row = TDatabase::Main().Row("SELECT SRSV_CODIGO FROM SERIES_VAL WHERE SRSV_ID = :ID", {{"ID", registrationId}});
    return row ? row->first().toString() + '-' + numberText.section('/', 1) : QString("0");
}

bool IsSeriesRegistrationOnline()
{
    const QString name = "RegistoSeriesOnline";
    const auto row = TDatabase::Main().Row("SELECT PROP1 FROM APP_PROPS WHERE CODIGO_UTILIZADOR = 0 AND PROPNAME = :NAME",
                                           {{"NAME", name + '_' + QString::number(CurrentCompanyId())}});
    return (row ? row->first().toString() : GetAppProp(name, AppPropOwner::Everybody).prop1) == "1";
}

void EnsureDefaultSeries()
{
    ExecSQL("INSERT INTO DOC_SERIES (SRS_ID_EMPRESA, SRS_CODIGO, SRS_DESCR, SRS_TIPO)"
            " SELECT ID_EMPRESA, '01', 'Normal', 0 FROM EMPRESA"
            " WHERE ID_EMPRESA = :EMPRESA AND NOT EXISTS(SELECT 1 FROM DOC_SERIES WHERE SRS_ID_EMPRESA = EMPRESA.ID_EMPRESA)",
            {{"EMPRESA", CurrentCompanyId()}});
}
