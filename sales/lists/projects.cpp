/*
 * Keeps the company's projects, lets the user choose one, and shows the client and supplier
 * documents gathered in a project. SetUp prepares the same list for editing and for choosing, and
 * its extra button leads to ShowDocuments. There one statement unites the headers of sales and
 * purchases into rows of one shape, which are listed and which Summary adds up for the subtitle.
 * Sales count with a plus and purchases with a minus, in two currencies told apart by the endings
 * 1 and 2 of the column names.
 */
#include "sales/lists/projects.h"

#include "documents/amounts.h"
#include "documents/purchaseamounts.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/start/session.h"
#include "masterdata/cards/cardlist.h"
#include "masterdata/tables/listrecords.h"
#include "platform/text/mask.h"
#include "platform/text/typed.h"
#include "printing/preview/grlimpres.h"
#include "screens/list/listrows.h"

// In both currencies, with their signs: what charges nothing counts 0.
static QString ValueColumns(int sign, TCodes withoutValue, const QString &total, const QString &vat,
                            const QString &withheld, const QString &debt)
{
    // A factor of 0 silences the types in withoutValue, and the others get the sign: with sign -1
    // an amount of 100 becomes -100. The brackets around %1 let a whole sum be passed as one
    // amount.
    const QString value =
        "IIF(D.CODIGO_TIPO IN " + SQLList(withoutValue) + ", 0, " + QString::number(sign) + ") * (%1) + 0 AS ";
    // TOTDOC is the total as the document shows it, with neither sign nor factor. The value
    // without VAT adds back what was withheld: a total of 98 with VAT 23 and 25 withheld gives 98
    // - 23 + 25 = 100. Since vat follows a minus, it must be an expression that can be subtracted
    // as it stands.
    const QString columns = ", D.VALOR_TOTAL# AS TOTDOC#, " + value.arg(total) + "VALDOC#, " + value.arg(debt)
                            + "VALDIV#, " + value.arg(total + " - " + vat + " + " + withheld) + "VALSIVA#, "
                            + value.arg(vat) + "VALIVA#";
    // Each # stands for the number of the currency, in the column names as in the expressions
    // passed in. No expression may therefore contain a # for another purpose.
    return QString(columns).replace('#', '1') + QString(columns).replace('#', '2');
}

static QString SaleValues()
{
    using namespace ClientType;
    // These types are listed with their total but count 0 in the value, VAT and debt columns. The
    // orders to suppliers are among them, although DocumentsSQL shows them on the suppliers' side.
    return ValueColumns(1,
                        {Quote, ProForma, Order, TransportGuide, DeliveryGuide, ReturnNote, InternalOut, InternalIn,
                         ConsignmentGuide, WorkSheet, SupplierOrder},
                        SignedSale("D.VALOR_TOTAL#"), SignedSale("D.VALOR_IVA#"), SignedSale("D.RET#"),
                        SignedSale("D.VALOR_TOTAL# - D.VALOR_LIQUIDADO#"));
}

static QString PurchaseValues()
{
    using namespace SupplierType;
    // A guide stays in its project where the invoice that gathers it is in none.
    const QString listed = "K.PRJ_ID = D.PRJ_ID AND K.CODIGO_TIPO + 0 IN " + SQLList(Invoicing);
    // Purchases are negative, so the totals of the list set them against the sales. For the types
    // in Invoicing the debt is what has not been settled yet; for the others it is their own
    // total, asked for without the condition on the project.
    return ValueColumns(-1, {ReturnNote, InternalIn, InternalOut, ConsignmentGuide}, Purchased::OwnTotal(listed),
                        Purchased::OwnVAT(listed), Purchased::OwnWithholding(listed),
                        "IIF(D.CODIGO_TIPO IN " + SQLList(Invoicing) + ", "
                            + SignedPurchase("D.VALOR_TOTAL# - D.VALOR_LIQUIDADO#") + ", " + Purchased::OwnTotal()
                            + ")");
}

static QString DocumentsSQL(int project)
{
    // Serves both halves of the union, which is why each calls its header D. Cancelled documents
    // and those without a positive code are left out. The names of the types come from the rows
    // kept under company -1.
    const QString ofProject = QString(
                                  " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO"
                                  " WHERE D.PRJ_ID = %1 AND D.CODIGO_DOCUMENTO + 0 > 0 AND D.CODIGO_ESTADO <> %2")
                                  .arg(project)
                                  .arg(DocState::Cancelled);
    // The halves of a union are matched by position, and the names come from the first, so a
    // column added to one must be added at the same place in the other. Both words for TPMOV are
    // eight characters long, counting the blank after 'Fornec.'. The outer SELECT lets the
    // computed columns be used in conditions like those of a table.
    return "SELECT * FROM (SELECT IIF(D.CODIGO_TIPO = " + QString::number(ClientType::SupplierOrder)
           + ", 'Fornec. ', 'Clientes') AS TPMOV, T.DESCRICAO, D.NUMERO, D.DATA_EMISSAO,"
           + " D.CLIENTE_NIF AS NIF, D.CLIENTE_NOME AS NOME" + SaleValues() + " FROM DOC_CAB_CLI D" + ofProject
           + " UNION ALL SELECT 'Fornec. ', T.DESCRICAO, D.NUMERO, D.DATA_EMISSAO, F.CONTRIBUINTE, F.NOME"
           + PurchaseValues()
           + " FROM DOC_CAB_FORN D LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = D.CODIGO_FORNECEDOR" + ofProject
           + ") DOCSPROJ";
}

static QString Summary(const TListRows &project)
{
    // A sum without GROUP BY answers one row even when the project has no documents, so value()
    // has a row to take. Purchases are negative in the statement and are turned round for the
    // text: -80 is shown as 80.
    const TRow sums = ReadRow(
                          "SELECT SUM(IIF(TPMOV = 'Clientes', VALSIVA1, 0)) AS VENDAS,"
                          " SUM(IIF(TPMOV = 'Clientes', 0, -VALSIVA1)) AS COMPRAS FROM ("
                          + DocumentsSQL(project.Value("PRJ_ID").toInt()) + ')')
                          .value();
    const QString &mask = Company().mask1;
    return "Projeto: " + project.Value("PRJ_CODIGO").toString() + " - " + project.Value("PRJ_DESCR_ABREV").toString()
           + "\nSem IVA: vendas " + FormatMask(mask, sums.Number("VENDAS")) + ", compras "
           + FormatMask(mask, sums.Number("COMPRAS"));
}

static void ShowDocuments(TGrlEdicao &projects)
{
    const TListRows &project = *projects.QueryEdicao;
    if (project.IsEmpty())
        return;
    // The order of these columns is fixed by position: the layout and the totals below refer to
    // them by number, counted from 1.
    QList<TCardColumn> columns{{{"TPMOV", "Movim.", {}, 8}},
                               {{"DESCRICAO", "Tipo Docum.", {}, 16}},
                               {{"NUMERO", "Número", {}, 11, DocNumberMask}},
                               {{"DATA_EMISSAO", "Data Emis.", {}, 10}},
                               {{"NIF", "NIF", {}, 11}},
                               {{"NOME", "Nome", Fld::Stretch, 25}}};
    const TCompany &company = Company();
    const std::pair<QString, QString> values[] = {{"TOTDOC", "Tot.Docum. "},
                                                  {"VALDOC", "Val.Docum. "},
                                                  {"VALSIVA", "Val.s/IVA "},
                                                  {"VALIVA", "Val.IVA "},
                                                  {"VALDIV", "Val.Dívida "}};
    // After the six columns above, each amount takes two places: TOTDOC 7 and 8, VALDOC 9 and 10,
    // VALSIVA 11 and 12, VALIVA 13 and 14, VALDIV 15 and 16. Odd places are the first currency,
    // even ones the second.
    for (const auto &[name, caption] : values) {
        columns.append(TCardColumn{{name + '1', caption + CurrencySymbol(company.mask1), {}, 12, company.mask1}});
        // With a single currency the column is kept out of the grid but still added, so that the
        // places of those after it do not change.
        columns.append(TCardColumn{{name + '2', caption + CurrencySymbol(company.mask2),
                                    company.twoCurrencies ? Fld::Flags() : Fld::NotInGrid, 12, company.mask2}});
    }

    // Declared before the list and so destroyed after it: the usual orientation returns once the
    // list is gone.
    const TLandscapeLists landscape;
    TGrlEdicao list(&projects);
    SetUpCardList(list,
                  {.table = "DOCSPROJ",
                   .layoutColumns = {1, 2, 3, 4, 5, 6, 7, 9, 11, 13, 15},
                   .sql = DocumentsSQL(project.Value("PRJ_ID").toInt()),
                   .title = "Documentos do projeto",
                   .subTitle = Summary(project),
                   .flags = Cfg::ViewOnly | Cfg::KeepOpen,
                   .breakFlags = "1"},
                  columns, "TPMOV, DESCRICAO, NUMERO");
    // Leaves out 7 and 8, the totals as printed on the documents: they carry no sign, and a sum
    // over sales and purchases would mean nothing.
    const QList<int> sums{9, 11, 13, 15};
    list.SetEditTotals(sums, company.twoCurrencies ? QList<int>{9, 10, 11, 12, 13, 14, 15, 16} : sums);
    list.ShowModal();
}

static int ValidateProject(TGrlEdicao &list, const QString &table, QVariantList &values)
{
    constexpr int Code = 1, Start = 3, End = 4;
    // A date that was just typed is still a text.
    const auto date = [&values](int position) {
        // The text is tried first, and only when ReadDate cannot read it is the value converted as
        // a date.
        return ReadDate(values[position].toString()).value_or(values[position].toDateTime()).date();
    };
    if (date(End).isValid() && date(End) < date(Start)) {
        TWindowAsk().Tell("A \"Data Fim\" não pode ser anterior à \"Data Inicio\".");
        return End + 1;
    }
    values[Code] = values[Code].toString().trimmed();
    // The checks common to all such records come last, and their answer is passed on.
    return ValidateListRecord(list, table, values);
}

static void SetUp(TGrlEdicao &list, Cfg::Flags flags)
{
    // The state takes two columns with the same choices: its code, which is edited but not shown
    // in the grid, and its description from the joined table, which is shown but not edited.
    const QString states = "SELECT CODIGO_ESTADO AS COD, DESCRICAO AS DESCR FROM ESTADOS ORDER BY 2";
    const QList<TCardColumn> columns{{{"PRJ_ID", {}, Fld::Key | Fld::Hidden | Fld::ReadOnly}},
                                     {{"PRJ_ID_EMPRESA", {}, Fld::Hidden | Fld::Unique}},
                                     {{"PRJ_CODIGO", "Código", Fld::UpperCase | Fld::Required | Fld::Unique}},
                                     {{"PRJ_DESCR_ABREV", "Descr.Abrev.", Fld::Stretch, 25}},
                                     {{"PRJ_DATA_INI", "Data Inicio", {}, 10}},
                                     {{"PRJ_DATA_FIM", "Data Fim", Fld::Ahead, 10}},
                                     {{"PRJ_DESCR", "Descrição", {}, 25}},
                                     {{"PRJ_VALOR_PROP", "Valor Proposta", {}, 12, Company().mask1}},
                                     {{"PRJ_VALOR_ORCAM", "Valor Orcam.", {}, 12, Company().mask1}},
                                     {{"PRJ_CODIGO_ESTADO", "Estado", Fld::NotInGrid}, states},
                                     {{"DESCRICAO", "Estado", Fld::OnlyInGrid, 12}, states},
                                     {{"PRJ_ATIVO", "Ativo", Fld::NotInNew, 1, YesNoWords}}};
    // The caller's flags decide between editing and choosing; all else is the same for both. The
    // columns from AuditColumns go at the end, so that the numbers used in the layout and the
    // totals stay right.
    SetUpCardList(list,
                  {.table = "PROJECTOS",
                   .layoutColumns = {3, 4, 5, 6, 7, 8, 9, 11, 12},
                   .sql = "SELECT PROJECTOS.*, ESTADOS.DESCRICAO" + AuditNames()
                          + " FROM PROJECTOS LEFT JOIN ESTADOS ON ESTADOS.CODIGO_ESTADO = PROJECTOS.PRJ_CODIGO_ESTADO"
                          + AuditJoins("PROJECTOS", "PRJ")
                          + " WHERE PROJECTOS.PRJ_ID_EMPRESA = " + QString::number(CurrentCompanyId()),
                   .title = "Projetos",
                   .flags = flags | Cfg::KeepOpen},
                  columns + AuditColumns("PRJ"), "-PRJ_DATA_INI");
    // What a new project starts with. The company is hidden and the active mark is not asked for a
    // new record, so these two would otherwise stay empty.
    const QHash<QString, QVariant> defaults{{"PRJ_ID_EMPRESA", CurrentCompanyId()},
                                            {"PRJ_CODIGO_ESTADO", DocState::Open},
                                            {"PRJ_ATIVO", "S"},
                                            {"PRJ_NEW_USER_ID", CurrentUserCode()}};
    // Goes over all fields: one that is not in the table of defaults gets an empty value.
    for (TEditField &field : list.EditFields)
        field.defaultValue = defaults.value(field.name);
    // The list opens on the active projects.
    list.SetEditFldCond("PRJ_ATIVO", "S", "S");
    list.SetEditTotals({8, 9}, {8, 9});
    list.SetEditEvents({.onDelete = CheckListRecordInUse,
                        .onValidate = ValidateProject,
                        .findHint = "Localizar pelo código ou descrição",
                        .findWithin = {"PRJ_CODIGO", "PRJ_DESCR_ABREV", "PRJ_DESCR"}});
    // The handler holds a reference to the list, which works because both callers keep it alive
    // until ShowModal() returns.
    list.SetAuxButton({.index = 1,
                       .caption = "Documentos",
                       .onClick = [&list] { ShowDocuments(list); },
                       .glyph = ResGlyph("documents"),
                       .needsRow = true});
}

void ShowProjectos(QWidget *owner)
{
    TGrlEdicao list(owner);
    SetUp(list, {});
    list.ShowModal();
}

// ViewOnly keeps the user from changing projects while he chooses one. Closing the list in another
// way than by choosing answers 0.
int PickProject(QWidget *owner)
{
    TGrlEdicao list(owner);
    SetUp(list, Cfg::Select | Cfg::ViewOnly);
    return list.ShowModal() == mrOk ? list.QueryEdicao->Value("PRJ_ID").toInt() : 0;
}
