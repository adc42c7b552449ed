/*
 * Keeps the descriptions of the company's small tables as data and turns one of them into a
 * working list window. ReferenceTables and ArticleTables build the descriptions anew at every
 * call, since the current company, its currency formats and today's date are written into them,
 * and Find picks one by table name. SetUpCompanyList sets the common columns around the table's
 * own, composes the SQL and gives the list its settings, then its fields, then its callbacks.
 * ShowReferenceTable and PickReference run this chain and show the window; the VAT rates join it
 * at SetUpCompanyList with a description of their own.
 */
#include "masterdata/tables/referencetables.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "masterdata/cards/cardlist.h"
#include "masterdata/tables/listrecords.h"
#include "masterdata/tables/vatrates.h"
#include "printing/preview/grlimpres.h"
#include "screens/list/listrows.h"

namespace {

// Unique is not judged column by column: SetUpCompanyList adds the company to the columns that
// bear it, and together they form one combination. Two companies may thus both have a record
// "Norte", one company may not have it twice.
constexpr Fld::Flags UniqueName = Fld::Stretch | Fld::Required | Fld::Unique;
constexpr Fld::Flags UniqueCode = Fld::Required | Fld::Unique;

// A column that names a record of another table: the card offers the company's active ones, the grid shows the name.
QList<TReferenceColumn> Link(const QString &column, const QString &nameColumn, const QString &caption,
                             const QString &choices, Fld::Flags flags = {}, const TEdTabLookUpFnc &onPick = {})
{
    // One link takes two columns. The first holds the stored key, is edited through the pick list
    // and starts at 0, no record. The second exists in the grid alone and shows the name, so the
    // table's joinedColumns must deliver a column called nameColumn; without that join the grid
    // has nothing to show. Flags such as Unique go to the stored key, not to the name.
    return {{{.fieldName = column, .caption = caption, .flags = flags | Fld::NotInGrid},
             {.defaultValue = 0, .lookup = choices, .keyField = "COD", .displayField = "DESCR", .onPick = onPick},
             false},
            {{.fieldName = nameColumn, .caption = caption, .flags = Fld::OnlyInGrid, .width = 25},
             {.lookup = choices, .keyField = "COD", .displayField = "DESCR"}}};
}

// The active records of a table of the company, as a pick list.
QString Choices(const QString &key, const QString &name, const QString &table, const QString &active,
                const QString &companyColumn = "ID_EMPRESA")
{
    // The company's number becomes part of the text, so the result holds for the company current
    // at the call and must not be kept across a change of company. ORDER BY 2 sorts by DESCR, the
    // second column. The mark passed as active is the other table's prefix with _ATIVO, such as
    // ARM_ATIVO for ARMAZENS.
    return "SELECT " + key + " AS COD, " + name + " AS DESCR FROM " + table + " WHERE " + companyColumn + " = "
           + QString::number(CurrentCompanyId()) + " AND " + active + " = 'S' ORDER BY 2";
}

QString CodeList(const QString &type)
{
    // Codes are told apart by type alone, with no condition on the company, unlike the lists made
    // by Choices.
    return "SELECT DES_CODIGO AS COD, DES_DESCR AS DESCR FROM DESCRICOES WHERE DES_TIPO = '" + type + "' ORDER BY 2";
}

// Opens the list of zones from within the card of a salesperson, so one list window can stand
// above another.
bool PickZone(TGrlEdicao &, const QString &, const QString &, QVariant &value)
{
    // PickReference answers 0 when nothing was chosen; the value then stays as it was instead of
    // being cleared.
    if (const int zone = PickReference("ZONAS"))
        value = zone;
    // The answer is true whether or not a zone was chosen.
    return true;
}

TReferenceColumn Name(const QString &column = "DESCRICAO", const QString &caption = "Descrição",
                      Fld::Flags flags = UniqueName)
{
    // A caller that passes its own flags replaces UniqueName as a whole. Name("DESCRICAO",
    // "Descrição", Fld::Stretch) is therefore neither required nor unique, which suits the tables
    // where Code() already identifies the record.
    return {{.fieldName = column, .caption = caption, .flags = flags, .width = 30}};
}

TReferenceColumn Code()
{
    return {{.fieldName = "CODIGO", .caption = "Código", .flags = UniqueCode}};
}

TReferenceColumn Detail(const QString &column, const QString &caption, bool shownAtFirst = false)
{
    // No flags, so the column is optional and may repeat. Unless the caller says otherwise it
    // stays out of the first layout of the grid, which keeps tables with many such columns, like
    // FABRICANTES, readable.
    return {{.fieldName = column, .caption = caption}, {}, shownAtFirst};
}

// Pick tells whether the list is opened for choosing a record; it changes nothing but the type
// column of MODOPAG. As the whole set is built to find a single table, the choices, company
// settings and server time below are read at every call, whichever table is wanted.
std::vector<TReferenceTable> ReferenceTables(bool pick)
{
    const QString manufacturers = Choices("FAB_ID", "FAB_DESCRICAO", "FABRICANTES", "FAB_ATIVO", "FAB_ID_EMPRESA");
    // The type is chosen when a mode is made. Where one is picked, older modes that lack it can be given one.
    const Fld::Flags typeOfMode = Fld::NotInGrid | Fld::Required | (pick ? Fld::Flags() : Fld::NotInEdit);
    // Values follow the order of the members of TReferenceTable, and those left off at the end
    // keep their defaults: SITUACOES names its own company column and still gets the caption
    // "Ativa". A table with joins must therefore spell out company column and caption first. An
    // empty caption means there is no active mark. An empty key, as for EMP_VEICULOS, means there
    // is no separate key column, and one of the table's own columns bears Fld::Key instead.
    return {
        {"COND_PAG",
         "CNDP",
         "Condiesdepagamento1",
         "Condições de pagamento",
         "CODIGO_COND_PAG",
         "DESCRICAO",
         {Name(), Detail("DIAS", "N.º Dias", true)}},
        {"ARMAZENS",
         "ARM",
         "Armazns1",
         "Armazéns",
         "CODIGO_ARMAZEM",
         "CODIGO",
         {Code(), Name("DESCRICAO", "Descrição", Fld::Stretch)}},
        {"MODOPAG",
         "MDP",
         "ModosdePagamento1",
         "Modos de Pagamento",
         "CODIGO_MODO_PAG",
         "DESCRICAO",
         {Name(),
          {{.fieldName = "CODIGO", .caption = "Tipo", .flags = typeOfMode},
           {.lookup = CodeList("ModoPag"), .keyField = "COD", .displayField = "DESCR"},
           false},
          {{.fieldName = "TIPOMODPAG", .caption = "Tipo", .flags = Fld::OnlyInGrid, .width = 20},
           {.lookup = CodeList("ModoPag"), .keyField = "COD", .displayField = "DESCR"}}},
         "ID_EMPRESA",
         "Ativa",
         ", DESCRICOES.DES_DESCR AS TIPOMODPAG",
         " LEFT JOIN DESCRICOES ON DESCRICOES.DES_TIPO = 'ModoPag' AND DESCRICOES.DES_CODIGO = MODOPAG.CODIGO"},
        {"MODOEXP", "MDE", "Modosdeexpedio1", "Modos de Expedição", "CODIGO_MODO_EXP", "DESCRICAO", {Name()}},
        {"FAMILIAS",
         "FAM",
         "Famliasdeartigos1",
         "Famílias de Artigos",
         "CODIGO_FAMILIA",
         "CODIGO",
         {Code(), Name("DESCRICAO", "Descrição", Fld::Stretch)}},
        {"TIPOS_CLIENTE",
         "TPC",
         "TiposdeCliente1",
         "Tipos de Cliente",
         "CODIGO_TIPO",
         "DESCRICAO",
         {Name("DESCRICAO", "Descrição", Fld::Stretch | Fld::Unique)},
         "ID_EMPRESA",
         "Ativo"},
        {"BANCOS",
         "BNC",
         "Bancos1",
         "Bancos",
         "CODIGO_BANCO",
         "CODIGO",
         {Code(),
          Name("DESCRICAO", "Designação", Fld::Stretch),
          {{.fieldName = "N_CONTA", .caption = "IBAN/NIB", .width = 25}}}},
        {"VENDEDORES", "VND", "Vendedores1", "Vendedores", "CODIGO_VENDEDOR", "DESCRICAO",
         QList<TReferenceColumn>{Code(), Name("DESCRICAO", "Nome", Fld::Stretch)}
             + Link("CODIGO_ZONA", "ZDESC", "Zona", Choices("CODIGO_ZONA", "DESCRICAO", "ZONAS", "ZON_ATIVO"), {},
                    PickZone),
         "ID_EMPRESA", "Ativo", ", ZONAS.DESCRICAO AS ZDESC",
         " LEFT JOIN ZONAS ON ZONAS.CODIGO_ZONA = VENDEDORES.CODIGO_ZONA"},
        {"ZONAS", "ZON", "Zonas1", "Zonas", "CODIGO_ZONA", "DESCRICAO", {Name("DESCRICAO", "Zona")}},
        {"LOCALIZACOES", "LOC", "Localizaes1", "Localização em Armazém", "CODIGO_LOCALIZACAO", "DESCRICAO",
         QList<TReferenceColumn>{Name("DESCRICAO", "Localização")}
             + Link("CODIGO_ARMAZEM", "ADESC", "Armazém",
                    Choices("CODIGO_ARMAZEM", "DESCRICAO", "ARMAZENS", "ARM_ATIVO"), Fld::Unique),
         "ID_EMPRESA", "Ativa", ", ARMAZENS.DESCRICAO AS ADESC",
         " LEFT JOIN ARMAZENS ON ARMAZENS.CODIGO_ARMAZEM = LOCALIZACOES.CODIGO_ARMAZEM"},
        {"UNIDADES",
         "UND",
         "Unidades1",
         "Unidades de Movimentação",
         "ID_UNIDADE",
         "UNIDADE",
         {{{.fieldName = "UNIDADE", .caption = "Unidade", .flags = UniqueCode}},
          Name("UNIDADE_DESCRICAO", "Descrição", Fld::Stretch)}},
        {"FABRICANTES",
         "FAB",
         "Fabricantes1",
         "Fabricantes",
         "FAB_ID",
         "FAB_DESCRICAO",
         {Name("FAB_DESCRICAO"),
          Detail("FAB_TEL", "Telefone", true),
          Detail("FAB_TELEM", "Telemóvel", true),
          Detail("FAB_FAX", "Fax", true),
          {{.fieldName = "FAB_EMAIL", .caption = "e-mail", .width = 20}},
          {{.fieldName = "FAB_URL", .caption = "Pág.Internet", .width = 20}},
          Detail("FAB_CONT1_NOME", "Cont.1: Nome"),
          Detail("FAB_CONT1_TEL", "Cont.1: Telef."),
          Detail("FAB_CONT1_TELEM", "Cont.1: Telem."),
          Detail("FAB_CONT1_FAX", "Cont.1: Fax"),
          Detail("FAB_CONT2_NOME", "Cont.2: Nome"),
          Detail("FAB_CONT2_TEL", "Cont.2: Telef."),
          Detail("FAB_CONT2_TELEM", "Cont.2: Telem."),
          Detail("FAB_CONT2_FAX", "Cont.2: Fax"),
          {{.fieldName = "FAB_OUTROS", .caption = "Outras Informações", .flags = Fld::FilePath, .width = 25},
           {},
           false}},
         "FAB_ID_EMPRESA"},
        {"MODELOS", "MOD", "Modelos1", "Modelos", "MOD_ID", "FAB_DESCRICAO",
         Link("MOD_FAB_ID", "FAB_DESCRICAO", "Fabricante", manufacturers, UniqueCode)
             + QList<TReferenceColumn>{Name("MOD_DESCRICAO")},
         "MOD_ID_EMPRESA", "Ativa", ", FABRICANTES.FAB_DESCRICAO",
         " LEFT JOIN FABRICANTES ON FABRICANTES.FAB_ID = MODELOS.MOD_FAB_ID"},
        {"PUBLIC_TECNICAS", "PBT", "PublicaesTcnicas2", "Publicações Técnicas", "ID_PUBLIC_TECNICAS", "DESCRICAO",
         QList<TReferenceColumn>{Code(), Name("DESCRICAO", "Descrição", Fld::Stretch)}
             + Link("FAB_ID", "FAB_DESCRICAO", "Fabricante", manufacturers)
             + QList<TReferenceColumn>{{{.fieldName = "LOCALIZACAO",
                                         .caption = "Localização",
                                         .flags = Fld::FilePath,
                                         .width = 50}}},
         "ID_EMPRESA", "Ativa", ", FABRICANTES.FAB_DESCRICAO",
         " LEFT JOIN FABRICANTES ON FABRICANTES.FAB_ID = PUBLIC_TECNICAS.FAB_ID"},
        {"SITUACOES", "SIT", "Situacoes1", "Situações", "SIT_ID", "SIT_DESCR", {Name("SIT_DESCR")}, "SIT_ID_EMPRESA"},
        {"DOC_DESCRICOES",
         "DD",
         "Descriesparafacturao1",
         "Descrições para faturação",
         "DD_ID",
         "DD_DESCRICAO",
         {Name("DD_DESCRICAO")},
         "ID_EMPRESA",
         ""},
        {"MOVIMENTOS", "MOV", "Movimentos1", "Movimentos de caixa", "MOV_ID", "MOV_DATA",
         QList<TReferenceColumn>{
             {{.fieldName = "MOV_DATA", .caption = "Data", .flags = Fld::Required},
              {.defaultValue = ServerNow().date()}},
             Name("MOV_DESCRICAO", "Descrição", Fld::Stretch | Fld::Required),
             {{.fieldName = "MOV_TIPO", .caption = "Movimento", .flags = Fld::Required | Fld::NotInGrid},
              {.defaultValue = "E",
               .lookup = "SELECT 'E' AS COD, 'Entrada' AS DESCR FROM RDB$DATABASE UNION ALL"
                         " SELECT 'S', 'Saída' FROM RDB$DATABASE",
               .keyField = "COD",
               .displayField = "DESCR"},
              false},
             {{.fieldName = "MOVDESC", .caption = "Movimento", .flags = Fld::OnlyInGrid, .width = 10}},
             {{.fieldName = "MOV_VALOR1",
               .caption = "Valor",
               .flags = Fld::Required,
               .width = 12,
               .displayFormat = Company().mask1}},
             {{.fieldName = "MOV_VALOR2",
               .caption = "Valor " + Company().symbol2,
               .flags = Company().twoCurrencies ? Fld::Flags() : Fld::Hidden,
               .width = 12,
               .displayFormat = Company().mask2}}}
             + Link("CODIGO_MODO_PAG", "MPDESC", "Modo de pagamento",
                    Choices("CODIGO_MODO_PAG", "DESCRICAO", "MODOPAG", "MDP_ATIVO"))
             + QList<TReferenceColumn>{Detail("MOV_REFERENCIA", "Referência", true),
                                       Detail("MOV_OBSERV", "Observações")},
         "ID_EMPRESA", "",
         ", IIF(MOVIMENTOS.MOV_TIPO = 'S', 'Saída', 'Entrada') AS MOVDESC, MODOPAG.DESCRICAO AS MPDESC",
         " LEFT JOIN MODOPAG ON MODOPAG.CODIGO_MODO_PAG = MOVIMENTOS.CODIGO_MODO_PAG"},
        {"EMP_VEICULOS",
         "EVC",
         "Configuraodaempresa1",
         "Viaturas",
         "",
         "EVC_MATRICULA",
         {{{.fieldName = "EVC_MATRICULA", .caption = "Matrícula", .flags = Fld::UpperCase | Fld::Key | UniqueCode}},
          Name("EVC_DESCRICAO", "Descrição", Fld::Stretch)},
         "EVC_ID_EMPRESA",
         ""},
    };
}

// Stands apart from its neighbours because its kind and its VAT rate each need two columns, one
// for the card and one for the grid, that share the same events.
TReferenceTable RecyclingTaxTable()
{
    const TEditFldEvents kinds{.lookup = CodeList("TTXR"), .keyField = "COD", .displayField = "DESCR"};
    // A new record starts with the company's usual VAT rate. The choices and the TXIVA column
    // below are made from the same VatRateText, so the card and the grid word a rate alike.
    const TEditFldEvents rates{
        .defaultValue = Company().vatId, .lookup = VatRateChoices(), .keyField = "COD", .displayField = "DESCR"};
    // DES_DESCR and TXIVA are not columns of TAXAS_RECICL: they come from the joins, and
    // VatRateText names IVAS itself, so that join has to stay as long as TXIVA does. Both are left
    // joins, so a record whose kind or rate is not found still appears, with that cell empty.
    return {.table = "TAXAS_RECICL",
            .prefix = "TXR",
            .menuItem = "Taxasdereciclagem1",
            .title = "Taxas de reciclagem",
            .key = "TXR_ID",
            .orderBy = "DES_DESCR, TXR_CODIGO",
            .columns = {{{"DES_DESCR", "Tipo", Fld::OnlyInGrid, 10}, kinds},
                        {{"TXR_TTXR_ID", "Tipo", Fld::NotInGrid | Fld::Required}, kinds},
                        {{"TXR_CODIGO", "Código", UniqueCode}},
                        Name("TXR_DESCR", "Descrição", Fld::Stretch | Fld::Required),
                        {{"TXR_VALOR_UNIT", "Val.Unit.", {}, 12, Company().mask1}},
                        {{"TXR_IVA_ID", "Taxa IVA", Fld::NotInGrid}, rates},
                        {{"TXIVA", "Taxa IVA", Fld::OnlyInGrid, 10}, rates}},
            .companyColumn = "TXR_ID_EMPRESA",
            .joinedColumns = QString(", DESCRICOES.DES_DESCR, ") + VatRateText + " AS TXIVA",
            .joins =
                " LEFT JOIN DESCRICOES ON DESCRICOES.DES_TIPO = 'TTXR' AND DESCRICOES.DES_CODIGO = TXR_TTXR_ID"
                " LEFT JOIN IVAS ON IVAS.IVA_ID = TXR_IVA_ID"};
}

// Kept apart from ReferenceTables because nothing here depends on pick; Find searches both.
std::vector<TReferenceTable> ArticleTables()
{
    return {
        {"PRECARIO",
         "PRC",
         "Prerio2",
         "Preçário",
         "ID_PRECO",
         "PRECO_DESCRICAO",
         {Name("PRECO_DESCRICAO")},
         "ID_EMPRESA",
         ""},
        {"MARGEM", "MRG", "DescriodeMargens1", "Tipos de Margem", "ID_MARGEM", "DESCRICAO", {Name()}},
        {"LOTES_CAB", "LTC", "TiposdeLote1", "Tipos de Lote", "ID_LOTES", "DESC_LOTES", {Name("DESC_LOTES")}},
        RecyclingTaxTable(),
    };
}

// Answers a copy, which the caller may keep and change after the sets built here are gone.
TReferenceTable Find(const QString &table, bool pick)
{
    // Both sets are complete before the search begins, even when the first already holds the
    // table.
    for (const std::vector<TReferenceTable> &tables : {ReferenceTables(pick), ArticleTables()}) {
        // The comparison is exact, including case, and the first match wins, so a table name must
        // occur once over both sets.
        if (const auto found = std::ranges::find(tables, table, &TReferenceTable::table); found != tables.end())
            return *found;
    }
    // An unknown name is a mistake in the program, not of the user: qFatal ends the program, which
    // is why no value is returned after it.
    qFatal("There is no reference table %s.", qPrintable(table));
}

}  // namespace

QString NamesOf(const QString &table, const QString &name, const QString &condition, const QString &companyColumn)
{
    // COD and DESCR are both the name, so a condition compares the text shown rather than a key,
    // and DISTINCT folds equal names into one line. The condition may not be empty, as AND follows
    // it directly. All texts go into one call of arg, which fills the places in a single pass: a
    // "%1" inside the condition, as in a LIKE, stays untouched.
    return QString("SELECT DISTINCT %2 AS COD, %2 AS DESCR FROM %1 WHERE %3 AND %4 = %5 ORDER BY 2")
        .arg(table, name, condition, companyColumn, QString::number(CurrentCompanyId()));
}

// Expects a fresh list and leaves it ready for ShowModal. The order of the columns gathered here
// matters, because the first layout and the sorting refer to them by position.
void SetUpCompanyList(TGrlEdicao &list, const TReferenceTable &description, Cfg::Flags flags, const QString &condition)
{
    // The names are bound by position, not by name. A member added to TReferenceTable stops the
    // compilation here, but two texts swapped there would be swapped here without a word.
    const auto &[table, prefix, menuItem, title, key, orderBy, own, companyColumn, activeCaption, joinedColumns,
                 joins] = description;
    const QString company = QString::number(CurrentCompanyId());
    const QString user = QString::number(CurrentUserCode());
    const Fld::Flags readOnly = Fld::OnlyInGrid;

    // What may not repeat may not within the company; the company alone repeats in every record.
    const bool hasUnique =
        std::ranges::any_of(own, [](const TReferenceColumn &c) { return c.field.flags.testFlag(Fld::Unique); });
    // A table without unique columns must not mark the company either: the company would then be
    // the whole combination, and a second record would already count as a repetition.
    const Fld::Flags ofCompany = Fld::Hidden | Fld::Key | (hasUnique ? Fld::Unique : Fld::Flags());

    // The company is hidden from the user and reaches new records through its default value.
    QList<TReferenceColumn> columns{
        {{.fieldName = companyColumn, .caption = companyColumn, .flags = ofCompany}, {.defaultValue = company}, false}};
    // The record's own key is read with the row but cannot be typed. PickReference later takes its
    // answer from this column.
    if (!key.isEmpty())
        columns << TReferenceColumn{
            {.fieldName = key, .caption = key, .flags = Fld::Hidden | Fld::ReadOnly}, {}, false};
    columns << own;
    // A new record is not asked for the mark and begins as "S"; it can be withdrawn when the
    // record is edited. Choices looks for the same "S", so a record without it is no longer
    // offered in other tables' cards.
    if (!activeCaption.isEmpty())
        columns << TReferenceColumn{{.fieldName = prefix + "_ATIVO",
                                     .caption = activeCaption,
                                     .flags = Fld::NotInNew,
                                     .width = 6,
                                     .displayFormat = YesNoWords},
                                    {.defaultValue = "S"}};
    // The creator's number is filled by default with the current user. The editor's number has no
    // default, so a new record does not claim to have been edited. The names and dates are for
    // reading and have to be switched on in the grid by the user.
    columns
        << TReferenceColumn{{.fieldName = prefix + "_NEW_USER_ID", .flags = Fld::Hidden}, {.defaultValue = user}, false}
        << TReferenceColumn{{.fieldName = "USER_NEW_NOME", .caption = "Criado por", .flags = readOnly, .width = 15},
                            {},
                            false}
        << TReferenceColumn{{.fieldName = prefix + "_NEW_DATE", .caption = "Criado em", .flags = readOnly, .width = 14},
                            {},
                            false}
        << TReferenceColumn{{.fieldName = prefix + "_EDIT_USER_ID", .flags = Fld::Hidden}, {}, false}
        << TReferenceColumn{{.fieldName = "USER_EDIT_NOME", .caption = "Editado por", .flags = readOnly, .width = 15},
                            {},
                            false}
        << TReferenceColumn{
               {.fieldName = prefix + "_EDIT_DATE", .caption = "Editado em", .flags = readOnly, .width = 14},
               {},
               false};

    TEditCfg cfg{.table = table, .title = title, .flags = flags};
    cfg.logo = QPixmap::fromImage(Company().logo);
    cfg.headerText = Company().name;
    // The company column is written with its table, since a joined table may have one of the same
    // name: VENDEDORES and ZONAS both use ID_EMPRESA. The condition is appended as it is after the
    // company's number, so it must bring its own " AND", as in " AND IVAS.IVA_TAX = 0".
    cfg.sql = "SELECT " + table + ".*" + joinedColumns + AuditNames() + " FROM " + table + joins
              + AuditJoins(table, prefix) + " WHERE " + table + "." + companyColumn + " = " + company + condition;
    // Positions count from 1 and include the hidden columns. For TAXAS_RECICL the company is 1,
    // the key 2, DES_DESCR 3, TXR_TTXR_ID 4 and TXR_CODIGO 5.
    for (int i = 0; i < columns.size(); ++i) {
        // A column kept out of the grid is passed over even if shownAtFirst was left at true.
        // TAXAS_RECICL thus begins with 3, 5, 6, 7, 9 and 10, the last being its active mark.
        if (columns[i].shownAtFirst && !(columns[i].field.flags & Fld::NotInGrid))
            cfg.layoutColumns << i + 1;
        // The numbers are gathered in the order of the columns, not of orderBy, so a text "B, A"
        // would still sort by A first. Here "DES_DESCR, TXR_CODIGO" gives 3 and 5. The names must
        // be parted by a comma and one space, or they are not recognised.
        if (orderBy.split(", ").contains(columns[i].field.fieldName))
            cfg.orderFields << i + 1;
    }
    list.SetEditCfg(cfg);
    // The calls for events and condition name no column, so they have to follow the SetEditFld of
    // the column they belong to.
    for (const TReferenceColumn &column : std::as_const(columns)) {
        list.SetEditFld(column.field);
        list.SetEditFldEvents(column.events);
        if (!activeCaption.isEmpty() && column.field.fieldName == prefix + "_ATIVO")
            list.SetEditFldCond(-1, "S", "S");
    }
    // One pair of callbacks serves every table set up here; a description has no place for checks
    // of its own.
    list.SetEditEvents({.onDelete = CheckListRecordInUse, .onValidate = ValidateListRecord});
}

void ShowReferenceTable(const QString &table)
{
    // Nothing is read from the window after it closes, unlike in PickReference, where the list is
    // a local object because the chosen row is still needed.
    auto *list = new TGrlEdicao(QApplication::activeWindow());
    SetUpCompanyList(*list, Find(table, false));
    if (table == "EMP_VEICULOS") {
        list->lb2Cab->setText("Empresa: " + Company().name);
        list->lb2Cab->show();
    }
    // Created before the window is shown and destroyed when this function returns, so it is in
    // force for the whole time the list is open. The optional lets it exist for one table without
    // a second branch around ShowModal.
    std::optional<TLandscapeLists> landscape;
    if (table == "PUBLIC_TECNICAS")
        landscape.emplace();
    list->ShowModal();
}

// Suits a table with a key column, as the answer is read from it.
int PickReference(const QString &table)
{
    const TReferenceTable description = Find(table, true);
    TGrlEdicao list(QApplication::activeWindow());
    // KeepOpen goes with the last line, which reads the chosen row after ShowModal has returned.
    Cfg::Flags flags = Cfg::Select | Cfg::KeepOpen;
    // Zones alone ask for the right to their menu entry: without it they are only chosen.
    if (table == "ZONAS" && TMainWindow::Current() && !MenuItemEnabled(description.menuItem))
        flags |= Cfg::ViewOnly;
    SetUpCompanyList(list, description, flags);
    // A window closed in any way other than by choosing gives 0, which callers such as PickZone
    // take as "no change".
    return list.ShowModal() == mrOk ? list.QueryEdicao->Value(description.key).toInt() : 0;
}
