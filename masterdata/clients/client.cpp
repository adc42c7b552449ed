/*
 * Loads, checks and saves clients, adding their own columns to what the party functions handle for
 * the common part. An edit starts with LoadClient and PrepareClientEdit, which normalizes the tax
 * number and finds what issued documents lock. Before the save, CheckLockedIdentity looks at the
 * locks again and CheckClient validates, asks and completes the client in place. WriteClient then
 * turns the loaded and the edited client into columns, so CheckClient has to come before it for
 * the completed values to be stored.
 */
#include "masterdata/clients/client.h"

#include "certification/taxrules.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"

TClient NewClient()
{
    TClient client;
    client.number = NextPartyNumber(ClientKind());
    client.country = client.officeCountry = client.deliveryCountry = HomeCountry();
    return client;
}

std::optional<TClient> LoadClient(int code)
{
    TClient client;
    const auto row = ReadParty(ClientKind(), code, client);
    if (!row)
        return {};
    client.officeCountry = row->Int("CLI_ID_NACION_SEDE");
    client.deliveryCountry = row->Int("CLI_ID_NACION_ENT");
    client.type = row->Int("TIPO");
    client.priceList = row->Int("CODIGO_PRECARIO");
    client.salesman = row->Int("CODIGO_VENDEDOR");
    // The column holds the enumerator's position, so the order of TCreditState must stay as it is:
    // 0 is Granted and 4 is Unlimited.
    client.creditState = TCreditState(row->Int("SITUACAO_CREDITO"));
    client.cashVAT = row->Flag("CLI_IVA_CX");
    client.creditInUse = row->Number("CREDITO_ACTUAL");
    return client;
}

static bool HasCertifiedDocs(int client)
{
    using namespace ClientType;
    // Only documents of these types lock a client; a type added to the program has no effect on
    // the locks until it is listed here.
    const QString types =
        SQLList({Invoice, CashSale, DebitNote, CreditNote, Quote, ProForma, TransportGuide, DeliveryGuide, ReturnNote,
                 InternalOut, InternalIn, SalesTicket, Order, SimplifiedInvoice, ConsignmentGuide});
    // "+ 0" keeps the search on the client's few documents instead of all of these types.
    return RowExists("SELECT 1 FROM DOC_CAB_CLI WHERE CODIGO_CLIENTE = :CLIENTE AND CODIGO_TIPO + 0 IN " + types,
                     {{"CLIENTE", client}});
}

TClientLocks PrepareClientEdit(TClient &client)
{
    if (client.country == 0)
        client.country = HomeCountry();
    // This comes before the comparison with FinalConsumerNIF below, which would miss a number
    // stored in another form.
    client.taxNumber = NormalizeNIF(client.taxNumber, CountryCode(client.country));
    if (!HasCertifiedDocs(client.code))
        return {};
    const bool finalConsumer = client.taxNumber == FinalConsumerNIF;
    // A final consumer may still be given a real tax number, but name and office are fixed; for
    // other clients it is the other way round. Countries are locked only if they agree, because
    // CheckCountries refuses a pair that differs and the user must be able to correct it.
    return {.taxNumber = !finalConsumer,
            .nameAndOffice = finalConsumer,
            .countries = !finalConsumer && client.country == client.officeCountry};
}

TVerdict CheckLockedIdentity(const TClient &client, TClient loaded)
{
    // A client that was not stored before has nothing to protect. The loaded one is passed by
    // value because PrepareClientEdit changes it.
    if (loaded.code == 0)
        return {};
    const TClientLocks locks = PrepareClientEdit(loaded);
    // The stored number is tried under the country now chosen. If normalizing would alter it
    // there, the lock on the number is lifted, since the old one could not be kept anyway.
    const bool stillValid = NormalizeNIF(loaded.taxNumber, CountryCode(client.country)) == loaded.taxNumber;
    if (locks.taxNumber && stillValid && client.taxNumber != loaded.taxNumber)
        return TRefusal{"\"NIF\" não pode ser alterado: o cliente já tem documentos emitidos.", "FContribuinte"};
    // Name and office are held only while the number remains that of the final consumer; entering
    // a real one frees them in the same save.
    if (locks.nameAndOffice && client.taxNumber == FinalConsumerNIF
        && (client.name != loaded.name || client.office != loaded.office))
        return TRefusal{"\"Nome\" e \"Morada Sede\" não podem ser alterados: o cliente já tem documentos emitidos.",
                        "FNome"};
    return {};
}

static TVerdict CheckCountries(const TClient &client)
{
    if (CountryCode(client.country).isEmpty())
        return TRefusal{"País de cliente inválido.", "lstNacion"};
    if (CountryCode(client.officeCountry).isEmpty())
        return TRefusal{"País de \"Sede\" inválido.", "lstNacionSede"};
    // The delivery country is not compared, so goods may go to another country than that of the
    // head office.
    if (client.country != client.officeCountry)
        return TRefusal{"País de \"Sede\" não pode ser diferente de país de cliente.", "lstNacionSede"};
    if (CountryCode(client.deliveryCountry).isEmpty())
        return TRefusal{"País de \"Local de Entrega / Descarga\" inválido.", "lstNacion_Ent"};
    return {};
}

static TVerdict CheckTaxNumber(TClient &client, const QString &country, TAsk &ask)
{
    const QString normal = NormalizeNIF(client.taxNumber, country);
    // Yes throws away what was typed.
    const TAsk::Preset preset = client.taxNumber.trimmed().isEmpty() ? TAsk::Preset::Yes : TAsk::Preset::No;
    // The question comes up only if normalizing replaced the entry with the final consumer's
    // number. With an empty field nothing is lost and Yes is the preset; with something typed it
    // is No. A typed FinalConsumerNIF passes without a question.
    if (country == "PT" && normal == FinalConsumerNIF && client.taxNumber.trimmed() != FinalConsumerNIF
        && !ask.Confirm("\"NIF\" incorreto.\r\rUtilizar o NIF de \"Consumidor final\"?", preset))
        return TRefusal{{}, "FContribuinte"};
    client.taxNumber = normal;
    return {};
}

static TVerdict CheckIdentity(const TClient &client, const TClientLocks &locks, TAsk &ask)
{
    // Many clients may share the final consumer's number, and such a client needs no name, so the
    // checks below are skipped.
    if (client.taxNumber == FinalConsumerNIF)
        return {};
    // A locked number cannot be changed by the user, so neither sharing nor absence is held
    // against it.
    if (!locks.taxNumber) {
        if (const TVerdict refusal = CheckSharedTaxNumber(ClientKind(), client, ask))
            return refusal;
    }
    if (!locks.nameAndOffice && client.name.trimmed().isEmpty())
        return TRefusal{"\"Nome\" é obrigatório.", "FNome"};
    if (!locks.taxNumber && client.taxNumber.isEmpty())
        return TRefusal{"\"NIF\" é obrigatório.", "FContribuinte"};
    return {};
}

static TVerdict CheckCashVAT(TClient &client, const QString &country, TAsk &ask)
{
    if (!client.cashVAT || (country == "PT" && client.taxNumber != FinalConsumerNIF))
        return {};
    if (!ask.Confirm("A opção \"Regime de IVA de caixa\" só pode ser ativada para NIF português válido.\r\r"
                     "Deseja continuar?"))
        return TRefusal{{}, "FContribuinte"};
    // Confirming does not keep the option: the save goes on with it switched off.
    client.cashVAT = false;
    return {};
}

TVerdict CheckClient(TClient &client, const TClientLocks &locks, TAsk &ask)
{
    if (const TVerdict refusal = CheckPartyTexts(ClientKind(), client))
        return refusal;
    // The countries come before the tax number because its rules depend on the country code, which
    // is known to be present after this check.
    if (const TVerdict refusal = CheckCountries(client))
        return refusal;
    const QString country = CountryCode(client.country);
    if (const TVerdict refusal = CheckTaxNumber(client, country, ask))
        return refusal;
    // Out-of-range discounts are corrected without a message: -5 becomes 0 and 120 becomes 100.
    client.discount = std::clamp(client.discount, 0.0L, 100.0L);
    if (const TVerdict refusal = CheckPartyNumber(ClientKind(), client, ask))
        return refusal;
    if (const TVerdict refusal = CheckIdentity(client, locks, ask))
        return refusal;
    if (const TVerdict refusal = CheckEmailConsent(client, ask))
        return refusal;
    if (const TVerdict refusal = CheckCashVAT(client, country, ask))
        return refusal;
    // There are three outcomes: no answer stops the save at the delivery address, true copies the
    // office address and its country, false leaves the delivery as entered.
    const auto moves = MovesDelivery(ClientKind(), client, ask);
    if (!moves)
        return TRefusal{{}, "FMorada_Ent"};
    if (*moves) {
        client.delivery = client.office;
        client.deliveryCountry = client.officeCountry;
    }
    CompleteDelivery(client);
    // Where a new client's goods go until somebody says otherwise.
    if (client.delivery == client.office && client.deliveryCountry == HomeCountry())
        client.deliveryCountry = client.officeCountry;
    return {};
}

static TParams ClientColumns(const TClient &client)
{
    TParams columns = PartyColumns(ClientKind(), client);
    // The credit in use is left out, so saving a card cannot overwrite it. KeyOrNull is for the
    // optional references, where 0 means that none was chosen.
    columns.Add({{"CLI_ID_NACION_SEDE", client.officeCountry},
                 {"CLI_ID_NACION_ENT", client.deliveryCountry},
                 {"TIPO", KeyOrNull(client.type)},
                 {"CODIGO_PRECARIO", KeyOrNull(client.priceList)},
                 {"CODIGO_VENDEDOR", KeyOrNull(client.salesman)},
                 {"SITUACAO_CREDITO", client.creditState},
                 {"CLI_IVA_CX", client.cashVAT}});
    return columns;
}

int WriteClient(const TClient &client, const TClient &loaded)
{
    // Both clients go through the same conversion, so their columns can be compared one by one.
    return WriteParty(ClientKind(), client.code, ClientColumns(loaded), ClientColumns(client));
}
