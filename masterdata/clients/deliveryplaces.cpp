/*
 * Lets the user view, edit or pick the delivery places of one client. DeliveryPlaces describes the
 * table, EditDeliveryPlaces sets up a modal list from it for the given client, and the optional
 * route button hands the current place to PercDepend. The caller gets the key of the place, or 0.
 */
#include "masterdata/clients/deliveryplaces.h"

#include "frame/data/rows.h"
#include "frame/dialogs/showaddress.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "masterdata/parties/partydetails.h"
#include "masterdata/weblinks.h"
#include "screens/list/listrows.h"

static TPartyDetails DeliveryPlaces()
{
    const QString countries = "SELECT ID_NACION AS COD, NAC_DESCR AS DESCR FROM LIVRO_NACION ORDER BY NAC_DESCR";
    // The country appears twice on purpose: CLE_ID_NACION is the stored key and is kept out of the
    // grid, while NAC_DESCR comes from the join and is shown only there. The LEFT JOIN keeps
    // places that have no country.
    return {.table = "CLI_LOCAIS_ENTREGA",
            .prefix = "CLE",
            .title = "Dependências",
            .columns = {{{"CLE_CODIGO", "Código", Fld::Required | Fld::Unique}},
                        {{"CLE_NOME", "Nome", Fld::Stretch, 30}},
                        {{"CLE_MORADA", "Morada", {}, 30}},
                        {{"CLE_LOCALIDADE", "Localidade", {}, 30}},
                        {{"CLE_CODIGO_POSTAL", "Código Postal", {}, 30}},
                        {{"CLE_ID_NACION", "País", Fld::NotInGrid}, countries},
                        {{"NAC_DESCR", "País", Fld::OnlyInGrid, 15}, countries},
                        {{"CLE_CONTACTO", "Contacto", {}, 30}},
                        {{"CLE_CONT_TEL", "Telef. Contacto"}},
                        {{"CLE_CONT_TELE", "Telem. Contacto"}}},
            .joinedColumns = ", LIVRO_NACION.NAC_DESCR",
            .joins = " LEFT JOIN LIVRO_NACION ON LIVRO_NACION.ID_NACION = CLI_LOCAIS_ENTREGA.CLE_ID_NACION",
            .ownerFlags = Fld::Unique};
}

static void PercDepend(TGrlEdicao &list)
{
    const TListRows &place = *list.QueryEdicao;
    if (place.IsEmpty())
        return;
    const QString address = place.Value("CLE_MORADA").toString();
    // A postal code alone is not enough for a route; an address of blanks counts as missing.
    if (address.trimmed().isEmpty())
        ShowGrlMessage("Indicar \"Morada\", para pesquisar.", GrlKind::Warning, gbOk, {.owner = &list});
    else
        ShowAddress(RouteFromCompanyUrl(address, place.Value("CLE_CODIGO_POSTAL").toString()), &list);
}

int EditDeliveryPlaces(int client, const QString &description, const TDeliveryPlacesOptions &options)
{
    Cfg::Flags flags = options.allowEdit ? Cfg::Flags() : Cfg::ViewOnly;
    flags.setFlag(Cfg::Select, options.pick);
    TGrlEdicao list(options.owner);
    SetUpPartyDetails(list, ClientKind(), client, description, DeliveryPlaces(), flags);
    // A new place starts with the client's fiscal country, ID_NACION, and not with that of its
    // delivery address.
    SetFieldDefault(
        list, "CLE_ID_NACION",
        ReadValue("SELECT ID_NACION FROM CLIENTES WHERE CODIGO_CLIENTE = :CLIENTE", {{"CLIENTE", client}}).toInt());
    if (options.showRoute)
        list.SetAuxButton({1, "Perc&urso", [&list] { PercDepend(list); }, ResGlyph("map"), MapHint, true});
    // The key is read from the row that is current when the window closes; closing it in any way
    // other than mrOk gives 0.
    return ShowPersonalData(list, ClientKind()) == mrOk ? list.QueryEdicao->Value("ID_CLI_LOCAIS_ENTREGA").toInt() : 0;
}
