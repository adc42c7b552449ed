/*
 * Keeps a default loading place for each company and workstation, and shows the company's places
 * in a list for editing or picking. The default is an application property whose name carries the
 * company and the machine. Reading and writing it both pass through ExistingLoadingPlace, so the
 * id of a deleted place turns into 0 on either way. The list is described as data by
 * LoadingPlaces, and ShowLoadingPlaces adds the caller's options before it opens.
 */
#include "masterdata/company/loadingplaces.h"

#include "frame/company/company.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/forms/glyphs.h"
#include "frame/start/session.h"
#include "masterdata/tables/referencetables.h"
#include "masterdata/weblinks.h"
#include "screens/list/listrows.h"

#include <QApplication>
#include <QLabel>
#include <QSysInfo>

int ExistingLoadingPlace(int id)
{
    // 0 stands for no place, so the query is spared.
    if (id == 0)
        return 0;
    const auto row = TDatabase::Main().Row("SELECT ELC_ID FROM EMP_LOCAIS_CARGA WHERE ELC_ID = :ID", {{"ID", id}});
    return row ? row->first().toInt() : 0;
}

// Company 3 on a machine called PC7 gives EndCargaEmp_3_PC7. A renamed machine looks for another
// name and so starts without a default.
static QString DefaultPlaceSetting()
{
    return "EndCargaEmp_" + QString::number(CurrentCompanyId()) + "_" + QSysInfo::machineHostName();
}

int GetDefaultLoadingPlace()
{
    // An empty or non-numeric text converts to 0, which ExistingLoadingPlace answers without a
    // query.
    return ExistingLoadingPlace(GetAppProp(DefaultPlaceSetting(), AppPropOwner::Everybody).prop1.toInt());
}

bool SetDefaultLoadingPlace(int id)
{
    // An id that no longer exists is stored as "0", which amounts to clearing the default.
    return SetAppProp(DefaultPlaceSetting(), {.prop1 = QString::number(ExistingLoadingPlace(id))},
                      AppPropOwner::Everybody);
}

static TReferenceTable LoadingPlaces()
{
    const QString countries = "SELECT ID_NACION, NAC_DESCR FROM LIVRO_NACION ORDER BY NAC_DESCR";
    const auto text = [](const char *field, const char *caption, int width = 30, Fld::Flags flags = {}) {
        return TReferenceColumn{{.fieldName = field, .caption = caption, .flags = flags, .width = width}};
    };
    // The country takes two columns: ELC_ID_NACION is edited through the lookup and kept out of
    // the grid, while NAC_DESCR comes from the join and appears only in the grid. The LEFT JOIN
    // keeps places without a country in the list.
    return {.table = "EMP_LOCAIS_CARGA",
            .prefix = "ELC",
            .menuItem = "Configuraodaempresa1",
            .title = "Dependências",
            .key = "ELC_ID",
            .orderBy = "ELC_CODIGO",
            .columns = {text("ELC_CODIGO", "Código", -1, Fld::Required | Fld::Unique),
                        text("ELC_NOME", "Nome", 30, Fld::Stretch),
                        text("ELC_MORADA", "Morada"),
                        text("ELC_LOCALIDADE", "Localidade"),
                        text("ELC_CODIGO_POSTAL", "Código Postal"),
                        {{.fieldName = "ELC_ID_NACION", .caption = "País", .flags = Fld::NotInGrid},
                         {.defaultValue = GetFldVal("LIVRO_NACION", "NAC_ABREV = 'PT'", "ID_NACION"),
                          .lookup = countries,
                          .keyField = "ID_NACION",
                          .displayField = "NAC_DESCR"},
                         false},
                        text("NAC_DESCR", "País", 15, Fld::OnlyInGrid),
                        text("ELC_CONTACTO", "Contacto"),
                        text("ELC_CONT_TEL", "Telef. Contacto", -1),
                        text("ELC_CONT_TELEM", "Telem. Contacto", -1)},
            .companyColumn = "ELC_ID_EMPRESA",
            .activeCaption = "",
            .joinedColumns = ", LIVRO_NACION.NAC_DESCR",
            .joins = " LEFT JOIN LIVRO_NACION ON LIVRO_NACION.ID_NACION = EMP_LOCAIS_CARGA.ELC_ID_NACION"};
}

int ShowLoadingPlaces(const TLoadingPlacesOptions &options)
{
    TGrlEdicao list(QApplication::activeWindow());
    Cfg::Flags flags = Cfg::KeepOpen;
    flags.setFlag(Cfg::Select, options.select);
    if (!options.allowEdit)
        flags |= Cfg::ViewOnly;
    SetUpCompanyList(list, LoadingPlaces(), flags);
    list.lb2Cab->setText("Empresa: " + Company().name);
    list.lb2Cab->show();
    // Evaluated at each call, so the route button and the final answer both get the row that is
    // current at that moment.
    const auto current = [&list] { return list.QueryEdicao->Value("ELC_ID").toInt(); };
    if (options.onRoute)
        list.SetAuxButton({.index = 1,
                           .caption = "Perc&urso",
                           .onClick = [&] { options.onRoute(current()); },
                           .glyph = ResGlyph("map"),
                           .hint = MapHint,
                           .needsRow = true});
    return list.ShowModal() == mrOk ? current() : 0;
}
