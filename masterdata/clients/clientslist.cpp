/*
 * Describes the clients to the general party list, which shows them either for browsing or for
 * printing labels. Clients() puts together the extra joins, the grid columns, the label fields,
 * the card and the account buttons, and both entry points pass that same description with a
 * different mode. The parts are tied by column names: what the joins select under an alias is what
 * the grid and the label fields look up. The description is built at each opening, so company id,
 * currency symbol and masks are those of the company current at that moment.
 */
#include "masterdata/clients/clientslist.h"

#include "frame/company/company.h"
#include "frame/links.h"
#include "frame/start/session.h"
#include "masterdata/clients/fichaclientedlg.h"
#include "masterdata/parties/balances.h"
#include "masterdata/parties/partylist.h"
#include "platform/text/mask.h"

static QList<TCardColumn> ClientColumns()
{
    // Code and text are both the description because the grid column PRECO_DESCRICAO holds the
    // text, not the key of the price list. ORDER BY 2 sorts by the second selected column, DESCR.
    const QString priceLists =
        "SELECT PRECO_DESCRICAO AS COD, PRECO_DESCRICAO AS DESCR FROM PRECARIO WHERE ID_EMPRESA = "
        + QString::number(CurrentCompanyId()) + " ORDER BY 2";
    // The names must match columns or aliases of the query. TIPOS_CLIENTEDESCRICAO, VDESCRICAO,
    // NAC_DESCR_SEDE and NAC_DESCR_ENT, for example, exist only through the joins in Clients(), so
    // renaming an alias there means renaming it here and in the label fields that use it.
    return {
        {{"NUMERO", "Número", {}, 6}},
        {{"NOME", "Nome", Fld::Stretch, 40}},
        {{"CONTRIBUINTE", "NIF", {}, 15}},
        {{"MORADA", "Morada", {}, 25}},
        {{"LOCALIDADE", "Localidade", {}, 25}},
        {{"CODIGO_POSTAL", "Código Postal", {}, 25}},
        {{"MORADA_ENT", "Morada entr./descarga", {}, 25}},
        {{"LOCAL_ENT", "Localidade entr./descarga", {}, 25}},
        {{"CPOSTAL_ENT", "Cód.Postal entr./descarga", {}, 25}},
        {{"TELEFONE", "Telefone", {}, 10}},
        {{"TELEFONE2", "Telefone 2", {}, 10}},
        {{"TELEMOVEL", "Telemóvel", {}, 10}},
        {{"FAX", "Fax", {}, 10}},
        {{"URL", "Página Internet", {}, 25}},
        {{"CONTACTO", "Contacto", {}, 25}},
        {{"CONT_TEL", "Contacto telefone", {}, 10}},
        {{"CONT_TELE", "Contacto telemóvel", {}, 10}},
        {{"CONT_FAX", "Contacto fax", {}, 10}},
        CountryColumn("NAC_DESCR", "País", 20),
        JoinedColumn("TIPOS_CLIENTEDESCRICAO", "Tipo de Cliente", "TIPOS_CLIENTE", "TPC_ATIVO", 15),
        {{"LIMITE_CREDITO", "Lim.Crédito " + Company().symbol1, {}, 15, Company().mask1}},
        {{"NIB", "IBAN/NIB", {}, 25}},
        {{"DESCONTO", "Desconto", {}, 5, RateMask}},
        {{"OBSERVACOES", "Observações", {}, 25}},
        {{"PRECO_DESCRICAO", "Preçário", Fld::ReadOnly, 15}, priceLists},
        JoinedColumn("EDESCRICAO", "Modo de expedição", "MODOEXP", "MDE_ATIVO"),
        JoinedColumn("CDESCRICAO", "Condições Pagamento", "COND_PAG", "CNDP_ATIVO"),
        JoinedColumn("BDESCRICAO", "Banco", "BANCOS", "BNC_ATIVO"),
        JoinedColumn("VDESCRICAO", "Vendedor", "VENDEDORES", "VND_ATIVO"),
        JoinedColumn("MDESCRICAO", "Modo de Pagamento", "MODOPAG", "MDP_ATIVO"),
        {{"CODIGO_CLIENTE", "Código Int.", Fld::Key | Fld::ReadOnly, 6}},
        {{"CLI_IVA_CX", "IVA de Caixa", {}, 6, YesNoWords}},
        {{"CLI_ATIVO", "Ativo", {}, 6, YesNoWords}},
        CountryColumn("NAC_DESCR_SEDE", "País Sede", 20),
        CountryColumn("NAC_DESCR_ENT", "País Entrega", 20),
    };
}

// The order here is free, but the ids are not: stored templates find a field by its number, so
// changing or reusing one would make existing templates print something else.
static QList<TLabelField> ClientLabelFields()
{
    // PostalLineLabelField brings an id of its own, which a new field must avoid as well as those
    // written here. The two numeric fields with a mask are formatted as numbers; the others,
    // NUMERO included, are printed as plain text. EMAIL_CONS is not among the grid columns above,
    // so it depends on the query alone.
    return {
        {1, "Banco", "C", 30, "BDESCRICAO"},
        {2, "Condições de Pagamento", "C", 50, "CDESCRICAO"},
        {3, "Código Postal", "C", 50, "CODIGO_POSTAL"},
        PostalLineLabelField(),
        {4, "Código Postal entrega/descarga", "C", 50, "CPOSTAL_ENT"},
        {5, "Contacto", "C", 50, "CONTACTO"},
        {6, "Contacto telefone", "C", 20, "CONT_TEL"},
        {7, "Contacto telemóvel", "C", 20, "CONT_TELE"},
        {31, "Contacto fax", "C", 20, "CONT_FAX"},
        {8, "NIF", "C", 15, "CONTRIBUINTE"},
        {9, "Desconto", "N", 4, "DESCONTO", "0.###%"},
        {10, "E-Mail", "C", 100, "EMAIL_CONS"},
        {12, "Fax", "C", 20, "FAX"},
        {13, "Limite de Crédito", "N", 15, "LIMITE_CREDITO", Company().mask1},
        {14, "Localidade", "C", 150, "LOCALIDADE"},
        {15, "Localidade entrega/descarga", "C", 150, "LOCAL_ENT"},
        {16, "Modo de Expedição", "C", 50, "EDESCRICAO"},
        {17, "Modo de Pagamento", "C", 50, "MDESCRICAO"},
        {18, "Morada", "C", 250, "MORADA"},
        {19, "Morada entrega/descarga", "C", 250, "MORADA_ENT"},
        {32, "País", "C", 20, "NAC_DESCR"},
        {20, "IBAN/NIB", "C", 30, "NIB"},
        {21, "Nome", "C", 100, "NOME"},
        {22, "Número", "N", 10, "NUMERO"},
        {23, "Observações", "C", 100, "OBSERVACOES"},
        {24, "Página Internet", "C", 100, "URL"},
        {25, "Preçário", "C", 30, "PRECO_DESCRICAO"},
        {26, "Telefone", "C", 20, "TELEFONE"},
        {29, "Telefone 2", "C", 20, "TELEFONE2"},
        {30, "Telemóvel", "C", 20, "TELEMOVEL"},
        {27, "Tipo de Cliente", "C", 50, "TIPOS_CLIENTEDESCRICAO"},
        {28, "Vendedor", "C", 50, "VDESCRICAO"},
    };
}

// Built anew for each call and not kept in a static, because the columns and label fields contain
// values of the current company.
static TPartyList Clients()
{
    // The joins are LEFT joins so that a client without a type, salesman, price list or country
    // still appears, with those columns empty. LIVRO_NACION is joined here twice, as SEDE for the
    // head office and ENT for delivery; without the two aliases their NAC_DESCR could not be told
    // apart from each other or from the one shown as "País".
    return {.kind = ClientKind(),
            .title = "Clientes",
            .joinedColumns =
                ", TIPOS_CLIENTE.DESCRICAO AS TIPOS_CLIENTEDESCRICAO, VENDEDORES.DESCRICAO AS VDESCRICAO,"
                " PRECARIO.PRECO_DESCRICAO, SEDE.NAC_DESCR AS NAC_DESCR_SEDE, ENT.NAC_DESCR AS NAC_DESCR_ENT",
            .joins =
                " LEFT JOIN TIPOS_CLIENTE ON TIPOS_CLIENTE.CODIGO_TIPO = CLIENTES.TIPO"
                " LEFT JOIN VENDEDORES ON VENDEDORES.CODIGO_VENDEDOR = CLIENTES.CODIGO_VENDEDOR"
                " LEFT JOIN PRECARIO ON PRECARIO.ID_PRECO = CLIENTES.CODIGO_PRECARIO"
                " LEFT JOIN LIVRO_NACION SEDE ON SEDE.ID_NACION = CLIENTES.CLI_ID_NACION_SEDE"
                " LEFT JOIN LIVRO_NACION ENT ON ENT.ID_NACION = CLIENTES.CLI_ID_NACION_ENT",
            .columns = ClientColumns(),
            .shownForLabels = {"NUM_ETIQS", "CODIGO_CLIENTE", "NUMERO", "CONTRIBUINTE", "NOME"},
            .showCard = ShowClientCard,
            .buttons = {{"Con&ta Corr.", ChangingDocs(Links().showClientAccount)}, {"Saldos", ShowClientBalances}},
            .consignmentsReport = "Consignaes2:Clientes",
            .consignedArticlesReport = "ArtigosConsignadosdeClientes1:Clientes",
            .labels = {1, "Mailing de Clientes", ClientLabelFields()}};
}

void ShowClientsList(QWidget *owner)
{
    ShowPartyList(Clients(), TPartyListMode::Browse, owner);
}

void ShowClientsMailing(QWidget *owner)
{
    // Labels mode differs from browsing only in this argument, so a change to Clients() affects
    // both windows.
    ShowPartyList(Clients(), TPartyListMode::Labels, owner);
}
