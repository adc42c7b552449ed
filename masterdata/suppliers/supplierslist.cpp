/*
 * Describes the suppliers' list once and opens it in three ways: for browsing, for picking one,
 * and for printing labels. Suppliers() gathers the columns, the card, the buttons, the reports and
 * the label fields into one TPartyList, and ShowPartyList does the rest. The description is built
 * anew at each opening, so it follows the current company and its currency settings.
 */
#include "masterdata/suppliers/supplierslist.h"

#include "frame/company/company.h"
#include "frame/links.h"
#include "frame/start/session.h"
#include "masterdata/parties/balances.h"
#include "masterdata/parties/partylist.h"
#include "masterdata/suppliers/fichafornecedordlg.h"
#include "platform/text/mask.h"

static QList<TCardColumn> SupplierColumns()
{
    // The type is free text without a table of its own, so the same column serves as code and as
    // description. ORDER BY 2 sorts by the second column, DESCR. The company's id is written into
    // the text because this query is passed on as a plain string, without parameters.
    const QString types =
        "SELECT DISTINCT TIPO AS COD, TIPO AS DESCR FROM FORNECEDORES WHERE TIPO > '' AND ID_EMPRESA = "
        + QString::number(CurrentCompanyId()) + " ORDER BY 2";
    // NUMERO is the number that people see; the key of a row is CODIGO_FORNECEDOR, further down
    // and read-only. The two must not be confused, as the card and PickSupplier work with the
    // code. The credit limit takes its caption and mask from the company: with the symbol "€" the
    // heading reads "Limite Credito €".
    return {
        {{"NUMERO", "Número", {}, 6}},
        {{"TIPO", "Tipo de Fornec.", {}, 15}, types},
        {{"NOME", "Nome", {}, 25}},
        {{"CONTRIBUINTE", "NIF", {}, 15}},
        {{"MORADA", "Morada", {}, 25}},
        {{"LOCALIDADE", "Localidade", {}, 25}},
        {{"CODIGO_POSTAL", "Código Postal", {}, 25}},
        {{"LOCENTR_MORADA", "Loc. Entr. Morada", {}, 25}},
        {{"LOCENTR_LOCALIDADE", "Loc. Entr. Localidade", {}, 25}},
        {{"LOCENTR_CODIGO_POSTAL", "Loc. Entr. Código Postal", {}, 25}},
        {{"TELEFONE", "Telefone"}},
        {{"TELEFONE2", "Telefone 2"}},
        {{"TELEMOVEL", "Telemóvel"}},
        {{"FAX", "Fax"}},
        {{"URL", "URL", {}, 25}},
        {{"CONTACTO", "Contacto", {}, 25}},
        {{"CONT_TEL", "Contacto telefone"}},
        {{"CONT_TELE", "Contacto telemóvel"}},
        {{"CONT_FAX", "Contacto fax"}},
        CountryColumn("NAC_DESCR", "País", 15),
        JoinedColumn("CDESCRICAO", "Condições Pagamento", "COND_PAG", "CNDP_ATIVO"),
        JoinedColumn("MDESCRICAO", "Modo Pagamento", "MODOPAG", "MDP_ATIVO"),
        JoinedColumn("EDESCRICAO", "Modo Expedição", "MODOEXP", "MDE_ATIVO"),
        {{"LIMITE_CREDITO", "Limite Credito " + Company().symbol1, {}, -1, Company().mask1}},
        {{"DESCONTO", "Desconto", {}, -1, RateMask}},
        {{"OBSERVACOES", "Observações"}},
        {{"FORN_ATIVO", "Ativo", {}, 6, YesNoWords}},
        {{"CODIGO_FORNECEDOR", "Código Int.", Fld::Key | Fld::ReadOnly, 6}},
        JoinedColumn("BDESCRICAO", "Banco", "BANCOS", "BNC_ATIVO"),
        {{"NIB", "IBAN/NIB", {}, 25}},
    };
}

static QList<TLabelField> SupplierLabelFields()
{
    // Each row written out here has a number of its own, from 1 to 27 without a gap, and the rows
    // do not follow that order: 23 to 25 stand between 4 and 5. Moving a row must not change its
    // number, and a new one must not repeat a number in use. The fields CDESCRICAO, MDESCRICAO,
    // EDESCRICAO and NAC_DESCR hold descriptions that the list also shows as columns.
    return {
        {1, "Condições de Pagamento", "C", 50, "CDESCRICAO"},
        {2, "Código Postal", "C", 50, "CODIGO_POSTAL"},
        PostalLineLabelField(),
        {3, "Código Postal entrega/descarga", "C", 50, "LOCENTR_CODIGO_POSTAL"},
        {4, "Contacto", "C", 50, "CONTACTO"},
        {23, "Contacto telefone", "C", 20, "CONT_TEL"},
        {24, "Contacto telemóvel", "C", 20, "CONT_TELE"},
        {25, "Contacto fax", "C", 20, "CONT_FAX"},
        {5, "Desconto", "N", 4, "DESCONTO", "0.###%"},
        {6, "E-Mail", "C", 100, "EMAIL_CONS"},
        {7, "Fax", "C", 15, "FAX"},
        {21, "Limite de Crédito", "N", 15, "LIMITE_CREDITO", Company().mask1},
        {8, "Localidade", "C", 150, "LOCALIDADE"},
        {9, "Localidade entrega/descarga", "C", 150, "LOCENTR_LOCALIDADE"},
        {10, "Modo de Expedição", "C", 50, "EDESCRICAO"},
        {11, "Modo de Pagamento", "C", 50, "MDESCRICAO"},
        {12, "Morada", "C", 250, "MORADA"},
        {13, "Morada entrega/descarga", "C", 250, "LOCENTR_MORADA"},
        {26, "País", "C", 20, "NAC_DESCR"},
        {14, "Nome", "C", 100, "NOME"},
        {15, "Número", "N", 10, "NUMERO"},
        {16, "NIF", "C", 15, "CONTRIBUINTE"},
        {22, "Observações", "C", 150, "OBSERVACOES"},
        {17, "Telefone", "C", 15, "TELEFONE"},
        {27, "Telefone 2", "C", 15, "TELEFONE2"},
        {18, "Telemóvel", "C", 15, "TELEMOVEL"},
        {19, "Tipo", "C", 30, "TIPO"},
        {20, "Página Internet", "C", 100, "URL"},
    };
}

static TPartyList Suppliers()
{
    // Named initialisers must stand in the order in which TPartyList declares its members.
    // Purchases and account are reached through Links(), so neither window has to be included
    // here. The balances button ignores the key of the row, since ShowSupplierBalances takes only
    // the owner window.
    return {.kind = SupplierKind(),
            .title = "Fornecedores",
            .joinedColumns = {},
            .joins = {},
            .columns = SupplierColumns(),
            .shownForLabels = {},
            .showCard = ShowSupplierCard,
            .buttons = {{"Anal&isar", Links().showSupplierPurchases},
                        {"Con&ta Corr.", ChangingDocs(Links().showSupplierAccount)},
                        {"Saldos", [](int, QWidget *owner) { ShowSupplierBalances(owner); }}},
            .consignmentsReport = "Consignaes1:Fornec",
            .consignedArticlesReport = "ArtigosConsignadosdeFornecedores1:Fornec",
            .labels = {2, "Mailing de Fornecedores", SupplierLabelFields()}};
}

void ShowSuppliersList(QWidget *owner)
{
    // Browsing, picking and labels differ only in the mode; a change in Suppliers() reaches all
    // three.
    ShowPartyList(Suppliers(), TPartyListMode::Browse, owner);
}

int PickSupplier(QWidget *owner)
{
    // The result is the supplier's internal code, not the number shown in the first column.
    return ShowPartyList(Suppliers(), TPartyListMode::Pick, owner);
}

void ShowSuppliersMailing(QWidget *owner)
{
    // The label fields in Suppliers() are described for this mode, though the other two receive
    // them as well.
    ShowPartyList(Suppliers(), TPartyListMode::Labels, owner);
}
