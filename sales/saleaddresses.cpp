#include "sales/saleaddresses.h"

#include "frame/start/session.h"
#include "masterdata/clients/client.h"

TAddress &ClientSideAddress(TSale &sale)
{
    return sale.IsInbound() ? sale.doc.loading : sale.doc.delivery;
}

TAddress &CompanySideAddress(TSale &sale)
{
    return sale.IsInbound() ? sale.doc.delivery : sale.doc.loading;
}

TAddress DeliveryAddress(const TClient &client)
{
    return {client.delivery.street, client.delivery.locality, client.delivery.postalCode,
            client.deliveryCountry != 0 ? client.deliveryCountry : client.country};
}

void UseClientAddress(TSale &sale)
{
    ClientSideAddress(sale) = DeliveryAddress(LoadClient(sale.doc.client).value_or(TClient()));
}

// The statement selects street, town, postal code and country.
static TAddress ReadAddress(const QString &sql, int key)
{
    const auto row = ReadRow(sql, {{"CHAVE", key}});
    if (!row)
        return {};
    return {row->At(0).toString(), row->At(1).toString(), row->At(2).toString(), row->At(3).toInt()};
}

void UseDeliveryPlace(TSale &sale, int place)
{
    ClientSideAddress(sale) = ReadAddress(
        "SELECT CLE_MORADA, CLE_LOCALIDADE, CLE_CODIGO_POSTAL, CLE_ID_NACION FROM CLI_LOCAIS_ENTREGA"
        " WHERE ID_CLI_LOCAIS_ENTREGA = :CHAVE",
        place);
}

void UseLoadingPlace(TSale &sale, int place)
{
    TAddress &address = CompanySideAddress(sale);
    if (place != 0) {
        address = ReadAddress(
            "SELECT ELC_MORADA, ELC_LOCALIDADE, ELC_CODIGO_POSTAL, ELC_ID_NACION FROM EMP_LOCAIS_CARGA"
            " WHERE ELC_ID = :CHAVE",
            place);
        return;
    }
    address = ReadAddress("SELECT MORADA2, LOCALIDADE2, COD_POSTAL2, (" + QString(HomeCountryQuery)
                              + ") FROM EMPRESA WHERE ID_EMPRESA = :CHAVE",
                          CurrentCompanyId());
}
