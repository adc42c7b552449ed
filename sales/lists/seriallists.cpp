/*
 * Lists the serial numbers of goods: their histories, a table to correct them, a report, and
 * checks of quantities and duplicates. A row of NUM_SERIE is one unit and can name four documents,
 * those by which it came in or went out, with a client or with a supplier. Passages describes
 * these four ways, and the statements and columns are built from it. HistorySQL makes a row of
 * each passage, while UnitsSQL sets the four side by side in the row of the unit. The public
 * functions describe their list in a TSerialList, and Show opens it.
 */
#include "sales/lists/seriallists.h"

#include "frame/ask.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "masterdata/cards/cardlist.h"
#include "printing/preview/grlimpres.h"
#include "sales/dialogs/serialhistory.h"

namespace {

// One of the four ways in which a row of NUM_SERIE names a document.
struct TPassage
{
    // May have 15 characters at most, because HistorySQL casts it to that length. "Entrada
    // Cliente" uses them all.
    QString movement;
    // Begins the headings of the passage's three columns in DocColumns, as in "Ent.Cli.Doc.".
    QString caption;
    bool entry;
    bool ofClient;
    QString types;  // that a condition offers

    // An entry from a client gives N.NS_DOC_ENT_CLI, an exit to a supplier N.NS_DOC_SAI_FOR. The
    // table must be called N in each statement that uses it.
    QString Column() const { return QString("N.NS_DOC_") + (entry ? "ENT" : "SAI") + (ofClient ? "_CLI" : "_FOR"); }
    // For the names of tables, which say FORN where the columns of NUM_SERIE say FOR.
    QString Side() const { return ofClient ? "CLI" : "FORN"; }
    // Its header as D and its type as T, each followed by the suffix.
    QString DocJoins(const QString &suffix) const
    {
        // The suffix keeps several passages apart in one statement: with 2 the header is D2 and
        // its type T2, with none they are D and T. These are left joins, so a unit without such a
        // document stays, with empty columns.
        return QString(
                   " LEFT JOIN DOC_CAB_%1 D%2 ON D%2.CODIGO_DOCUMENTO = %3"
                   " LEFT JOIN TIPOS_DOCUMENTO T%2 ON T%2.ID_EMPRESA = -1 AND T%2.CODIGO_TIPO = D%2.CODIGO_TIPO")
            .arg(Side(), suffix, Column());
    }
};

// The order counts: UnitsSQL and DocColumns number the passages from 1 as they stand here, so the
// supplier's entry is number 2 in both.
const TPassage Passages[] = {
    {"Entrada Cliente", "Ent.Cli.", true, true, "(4, 9, 11)"},
    {"Entrada Fornec.", "Ent.For.", true, false, "(1, 2, 8, 21, 96)"},
    {"Saída Cliente", "Sai.Cli.", false, true, "(1, 2, 6, 7, 8, 10, 12, 16, 96)"},
    {"Saída Fornec.", "Sai.For.", false, false, "(4, 9, 22)"},
};

const TCardColumn Key{{"NS_ID", {}, Fld::Key | Fld::Hidden}};
const TCardColumn Serial{{"NS_NUM_SERIE", "Nº de Série", Fld::UpperCase, 15}};
const TCardColumn Available{{"NS_DISPONIVEL", "Disp.", {}, -1, YesNoWords}};
const TCardColumn Reference{{"REFERENCIA", "Referência", Fld::OnlyInGrid, 15}};
const TCardColumn Description{{"DESCRICAO_ABREVIADA", "Descrição", Fld::OnlyInGrid | Fld::Stretch, 20}};

QString CompanyId()
{
    return QString::number(CurrentCompanyId());
}

// The types come from the rows of company -1, the same that DocJoins joins. The condition is tied
// on with AND, so an OR inside it needs brackets of its own.
QString TypeChoices(const QString &condition)
{
    return "SELECT CODIGO_TIPO AS COD, DESCRICAO AS DESCR FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND " + condition
           + " ORDER BY 2";
}

// What tells one list from another. The callers fill it with designated initialisers, which C++
// accepts only in the order of declaration, so moving a member here breaks them.
struct TSerialList
{
    QString title;
    QString subTitle = {};
    QString sql;
    // A list that states its own flags replaces both of these and does not add to them. KeepOpen
    // is added by Show.
    Cfg::Flags flags = Cfg::ViewOnly | Cfg::AskFirst;
    QList<TCardColumn> columns;
    QString orderBy;
    QString breaks = {};
    QStringList shownAtFirst = {};
    bool intervals = false;  // its conditions open with a from and a to
    TEditEvents events = {};
};

// The common end of all lists here. It returns when the user closes the list, so an orientation
// set by the caller holds for as long as the list is open.
void Show(const TSerialList &what, QWidget *owner)
{
    TGrlEdicao list(owner);
    SetUpCardList(list,
                  {.table = "NUM_SERIE",
                   .sql = what.sql,
                   .title = what.title,
                   .subTitle = what.subTitle,
                   .flags = what.flags | Cfg::KeepOpen,
                   .breakFlags = what.breaks},
                  what.columns, what.orderBy, what.shownAtFirst);
    list.SetEditCond({}, {}, true, what.intervals, false);
    list.SetEditEvents(what.events);
    list.ShowModal();
}

// The condition speaks of NUM_SERIE as N and begins with AND, or is empty. It goes into each of
// the four branches, so that each reads only the units asked for.
QString HistorySQL(const QString &condition)
{
    QStringList branches;
    for (const TPassage &passage : Passages) {
        const QString party = passage.ofClient ? "CLIENTES P ON P.CODIGO_CLIENTE = D.CODIGO_CLIENTE"
                                               : "FORNECEDORES P ON P.CODIGO_FORNECEDOR = D.CODIGO_FORNECEDOR";
        // A branch takes the units that have a document of its passage. A unit bought from a
        // supplier and sold to a client thus gives two rows, and one that no document names gives
        // none. The cast gives the four texts one type for the union. Client documents carry the
        // name in their header, while a supplier's is read from the card. The document's line is
        // joined for its batch.
        branches << "SELECT N.NS_NUM_SERIE, N.NS_ID, CAST('" + passage.movement + "' AS VARCHAR(15)) AS TPMOV,"
                        + " T.DESCRICAO AS TPDOC, D.NUMERO AS NUMDOC, D.DATA_EMISSAO, P.NUMERO AS NUMENT, "
                        + (passage.ofClient ? "D.CLIENTE_NOME" : "P.NOME")
                        + " AS NOMEENT, N.NS_ID_ARTIGO, L.CODIGO_LOTE FROM NUM_SERIE N" + passage.DocJoins({})
                        + " LEFT JOIN " + party + " LEFT JOIN DOC_DUMP_" + passage.Side()
                        + " L ON L.CODIGO_DOCUMENTO + 0 = " + passage.Column() + " AND L.CODIGO_DUMP = N.NS_DOC_"
                        + (passage.entry ? "ENT" : "SAI") + "_LIN WHERE " + passage.Column()
                        + " + 0 > 0 AND N.NS_ID_EMPRESA = " + CompanyId() + condition;
    }
    // Article and batch are joined once, around the union, and not in each branch. Left joins keep
    // the passages of units without a batch.
    return "SELECT M.NS_NUM_SERIE, M.NS_ID, M.TPMOV, M.TPDOC, M.NUMDOC, M.DATA_EMISSAO, M.NUMENT, M.NOMEENT,"
           " A.REFERENCIA, A.DESCRICAO_ABREVIADA, A.DESCRICAO, B.REFERENCIA_LOTE, B.LOTE_ALL"
           " FROM ("
           + branches.join(" UNION ALL ") + ") M LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = M.NS_ID_ARTIGO"
           + " LEFT JOIN LOTES_DUMP B ON B.ID_LOTES_DUMP = M.CODIGO_LOTE";
}

// A unit's entry and its exit share a row of NUM_SERIE, so NS_ID is no key here.
QList<TCardColumn> HistoryColumns()
{
    using namespace ClientType;
    // The document types offered for a condition: those below SupplierOrder and the consignment
    // guide, without the four listed. The brackets keep the OR together when TypeChoices puts its
    // own condition in front.
    const QString withGoods = QString("CODIGO_TIPO NOT IN %1 AND (CODIGO_TIPO < %2 OR CODIGO_TIPO = %3)")
                                  .arg(SQLList({DebitNote, Quote, Receipt, Order}))
                                  .arg(SupplierOrder)
                                  .arg(ConsignmentGuide);
    return {{{"NS_ID", "Ordem", {}, 6}},
            {{"TPMOV", "Tipo Movimento", {}, 15}},
            {{"TPDOC", "Tipo Documento", {}, 16}, TypeChoices(withGoods)},
            {{"NUMDOC", "Nº Docum.", {}, 11, DocNumberMask}},
            {{"DATA_EMISSAO", "Data", {}, 10}},
            {{"NUMENT", "Nº Entid.", {}, 10}},
            {{"NOMEENT", "Nome Entidade", Fld::Stretch, 25}}};
}

// Each row with its article and its four documents.
QString UnitsSQL(const QString &moreColumns = {}, const QString &moreJoins = {})
{
    QString columns, joins;
    // Each passage gets the number of its place in Passages: the supplier's entry answers TPDOC2,
    // NUM2 and DT2. DocColumns counts in the same way, and the two must stay in step.
    for (int i = 1; const TPassage &passage : Passages) {
        columns += QString(", T%1.DESCRICAO AS TPDOC%1, D%1.NUMERO AS NUM%1, D%1.DATA_EMISSAO AS DT%1").arg(i);
        // The counter moves on here, at its last use in the round, after the columns have taken
        // the same number.
        joins += passage.DocJoins(QString::number(i++));
    }
    // moreColumns must begin with a comma, and moreJoins may refer to the article as A. The
    // statement ends inside its WHERE, so callers can append further conditions with AND.
    return "SELECT N.NS_ID, N.NS_NUM_SERIE, A.REFERENCIA, A.DESCRICAO_ABREVIADA, N.NS_DISPONIVEL" + columns
           + moreColumns + " FROM NUM_SERIE N LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = N.NS_ID_ARTIGO" + joins + moreJoins
           + " WHERE N.NS_ID_EMPRESA = " + CompanyId();
}

QList<TCardColumn> DocColumns()
{
    QList<TCardColumn> columns;
    for (int i = 1; const TPassage &passage : Passages) {
        const QString n = QString::number(i++);
        // Choices are limited to the types that can occur in this passage, so the user is not
        // offered, say, a client's type for an entry from a supplier.
        columns.append({{"TPDOC" + n, passage.caption + "Doc.", Fld::OnlyInGrid, 12},
                        TypeChoices("CODIGO_TIPO IN " + passage.types)});
        columns.append(TCardColumn{{"NUM" + n, passage.caption + "Nº", Fld::OnlyInGrid, 11, DocNumberMask}});
        columns.append(TCardColumn{{"DT" + n, passage.caption + "Dt.", Fld::OnlyInGrid, 10}});
    }
    return columns;
}

// Answers 0 to accept the record, or the place of the field at fault, counted from 1. It relies on
// the list having the key first and the serial number second.
int ValidateSerial(TGrlEdicao &list, const QString &, QVariantList &values)
{
    constexpr int AtSerial = 2;
    const auto refuse = [&list](const QString &why) {
        TWindowAsk(&list).Tell(why, TAsk::Tone::Error);
        return AtSerial;
    };
    // Looks at the number as stored, not as typed. A unit that went out with a number can no
    // longer be changed, but one that went out without can still be given its number.
    if (RowExists("SELECT 1 FROM NUM_SERIE WHERE NS_ID = :ID AND NS_DOC_SAI_LIN <> 0 AND NS_NUM_SERIE <> ''",
                  {{"ID", values[0]}}))
        return refuse("Não é permitido editar um “Nr. de Série” já utilizado.");
    QVariant &serial = values[AtSerial - 1];
    // serial refers to the element of values, so the cleaned text replaces the typed one in the
    // record. The check for emptiness follows, so that a text of which nothing is left is refused
    // too.
    serial = CleanSerialNumber(serial.toString());
    return serial.toString().isEmpty() ? refuse("“Nr. de Série” não pode ser vazio.") : 0;
}

// Describes the report on the units for two callers: ShowSerialReport uses it whole,
// ShowDocSerials narrows it to one document.
TSerialList ReportList()
{
    // The statement answers the description of a place and not its code, so the choices give the
    // description as the value too. With the code there, a condition would compare a number with a
    // name.
    const auto place = [](const QString &field, const QString &caption, const QString &table, const QString &active) {
        return TCardColumn{{field, caption, {}, 25},
                           "SELECT DESCRICAO AS COD, DESCRICAO AS DESCR FROM " + table
                               + " WHERE ID_EMPRESA = " + CompanyId() + " AND " + active + " = 'S' ORDER BY 2"};
    };
    const QList<TCardColumn> ofArticle{{{"REFERENCIA_FORNECEDOR", "Ref.Fornecedor"}},
                                       {{"REFERENCIA_COD_BARRAS", "Ref.Cód.Barras", {}, 15}},
                                       {{"UNIDADE", "Unidade"}},
                                       place("DESCRLOC", "Localização", "LOCALIZACOES", "LOC_ATIVO"),
                                       place("DESCRARM", "Armazém", "ARMAZENS", "ARM_ATIVO"),
                                       place("DESCRFAM", "Família", "FAMILIAS", "FAM_ATIVO")};
    // The condition on A.ACTIVO also drops units whose article is not found, because the left join
    // leaves it NULL there. It is the last condition, and ShowDocSerials adds its own behind it.
    return {.title = "Números de Série ",  // Layouts are kept by title, and these are not those of the table.
            .sql = UnitsSQL(", A.REFERENCIA_FORNECEDOR, A.REFERENCIA_COD_BARRAS, U.UNIDADE, L.DESCRICAO AS DESCRLOC,"
                            " W.DESCRICAO AS DESCRARM, F.DESCRICAO AS DESCRFAM",
                            " LEFT JOIN UNIDADES U ON U.ID_UNIDADE = A.CODIGO_UNIDADE"
                            " LEFT JOIN LOCALIZACOES L ON L.CODIGO_LOCALIZACAO = A.CODIGO_LOCALIZACAO"
                            " LEFT JOIN ARMAZENS W ON W.CODIGO_ARMAZEM = A.CODIGO_ARMAZEM"
                            " LEFT JOIN FAMILIAS F ON F.CODIGO_FAMILIA = A.CODIGO_FAMILIA")
                   + " AND A.ACTIVO = 'S'",
            .columns = QList{Key, Reference, Description, Serial, Available} + DocColumns() + ofArticle,
            .orderBy = "REFERENCIA, DESCRICAO_ABREVIADA, NS_NUM_SERIE",
            .breaks = "11",
            .shownAtFirst = {"REFERENCIA", "DESCRICAO_ABREVIADA", "NS_NUM_SERIE"}};
}

// Begins with WHERE and must directly follow the joins. It limits both checks to the company's
// active articles that are kept by serial number.
QString OfSerialArticles()
{
    return " WHERE A.ID_EMPRESA = " + CompanyId() + " AND A.ACTIVO = 'S' AND A.NUMS_SERIE = 'S'";
}

}  // namespace

void ShowSerialHistories(QWidget *owner)
{
    QList<TCardColumn> columns = HistoryColumns();
    // Goes right after NS_ID. The history of a single unit has no such column, since its subtitle
    // already gives the number.
    columns.insert(1, Serial);
    columns += QList<TCardColumn>{Reference,
                                  {{"DESCRICAO_ABREVIADA", "Descrição Abrev.", Fld::Stretch, 25}},
                                  {{"DESCRICAO", "Descrição", Fld::Stretch, 25}},
                                  {{"REFERENCIA_LOTE", "Referência Lote"}},
                                  {{"LOTE_ALL", "Propried. Lote", {}, 25}}};
    const TLandscapeLists landscape;
    // NS_ID keeps the passages of one unit together, and TPMOV then puts its entry above its exit,
    // as "Entrada" sorts before "Saída".
    Show({.title = "Números de Série - Histórico",
          .sql = HistorySQL({}),
          .columns = columns,
          .orderBy = "NS_NUM_SERIE, REFERENCIA, DESCRICAO, NS_ID, TPMOV",
          .breaks = "111",
          .shownAtFirst = {"NS_NUM_SERIE", "REFERENCIA", "DESCRICAO", "TPMOV", "TPDOC", "NUMDOC", "DATA_EMISSAO",
                           "NOMEENT"}},
         owner);
}

void ShowSerialHistory(int article, const QString &serialNumber, QWidget *owner)
{
    // The reference is read for the subtitle. The history itself is narrowed by article and number
    // together, since two articles may bear the same number.
    const QVariant reference =
        ReadValue("SELECT REFERENCIA FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", article}});
    // Under a title of its own: the saved layouts of the whole history name other fields.
    Show({.title = "Número de Série - Histórico",
          .subTitle = serialNumber + " - Ref.: " + reference.toString(),
          .sql = HistorySQL(" AND N.NS_ID_ARTIGO = " + QString::number(article)
                            + " AND N.NS_NUM_SERIE = " + SQLStr(serialNumber)),
          .flags = Cfg::ViewOnly,
          .columns = HistoryColumns(),
          .orderBy = "NS_ID, TPMOV",
          .shownAtFirst = {"TPMOV", "TPDOC", "NUMDOC", "DATA_EMISSAO", "NOMEENT"}},
         owner);
}

void EditSerialTable(QWidget *owner)
{
    const TLandscapeLists landscape;
    // Rows can be changed but neither added nor deleted. Key and Serial must stay the first two
    // columns, because ValidateSerial finds them by their place.
    Show({.title = "Números de Série",
          .sql = UnitsSQL(),
          .flags = Cfg::NoNew | Cfg::NoDelete | Cfg::AskFirst,
          .columns = QList{Key, Serial, Reference, Description, Available} + DocColumns(),
          .orderBy = "NS_NUM_SERIE",
          .events = {.onValidate = ValidateSerial}},
         owner);
}

void ShowSerialReport(QWidget *owner)
{
    Show(ReportList(), owner);
}

void ShowDocSerials(int doc, bool keptWithClients, const QString &subTitle, QWidget *owner)
{
    // A copy of the report's description, to be changed before it is shown. Its flags are
    // replaced, so the user is not asked for conditions first: the document already sets them.
    TSerialList list = ReportList();
    list.subTitle = subTitle;
    list.flags = Cfg::ViewOnly;
    // A unit belongs to the document whether it came in or went out by it. The brackets keep the
    // OR from undoing the conditions before it. Client and supplier documents have separate
    // tables, so the same code can exist in both and the side must be given.
    list.sql +=
        QString(" AND (N.NS_DOC_SAI_%1 = %2 OR N.NS_DOC_ENT_%1 = %2)").arg(keptWithClients ? "CLI" : "FOR").arg(doc);
    Show(list, owner);
}

void ShowSerialQuantities(QWidget *owner)
{
    // The condition on NS_DISPONIVEL stands in the join, so an article without available numbers
    // stays in the list. COUNT(N.NS_ID) passes over its NULL and gives 0, where COUNT(*) would
    // give 1. A stock of 5 with 3 numbers shows a difference of 2, with none a difference of 5.
    // The outer SELECT makes the counts usable in conditions.
    Show({.title = "Controlo de Números de Série (Qtd)",
          .sql = "SELECT * FROM (SELECT A.REFERENCIA, A.DESCRICAO_ABREVIADA, A.STOCK_EXISTENTE,"
                 " COUNT(N.NS_ID) AS QTNUMS, A.STOCK_EXISTENTE - COUNT(N.NS_ID) AS DELTA"
                 " FROM ARTIGOS A LEFT JOIN NUM_SERIE N ON N.NS_ID_ARTIGO = A.ID_ARTIGO AND N.NS_DISPONIVEL = 'S'"
                 + OfSerialArticles() + " GROUP BY A.ID_ARTIGO, 1, 2, 3) Q",
          .columns = {Reference,
                      Description,
                      {{"STOCK_EXISTENTE", "Qt.Existente", {}, 15, "0.###"}},
                      {{"QTNUMS", "Qt. Nº Série", {}, 15}},
                      {{"DELTA", "Diferença", {}, 15, "0.###"}}},
          .orderBy = "REFERENCIA",
          .intervals = true},
         owner);
}

void ShowSerialDuplicates(QWidget *owner)
{
    // Counts by article, so one number borne by two articles is no duplicate, while three
    // available units of one article with the same number give one row with 3. Units no longer
    // available do not count. A plain join is enough, since an article without numbers has nothing
    // to repeat.
    Show({.title = "Controlo de Números de Série (Duplicados)",
          .sql = "SELECT * FROM (SELECT N.NS_NUM_SERIE, A.REFERENCIA, A.DESCRICAO_ABREVIADA, COUNT(*) AS QTNUMS"
                 " FROM ARTIGOS A JOIN NUM_SERIE N ON N.NS_ID_ARTIGO = A.ID_ARTIGO AND N.NS_DISPONIVEL = 'S'"
                 + OfSerialArticles() + " GROUP BY A.ID_ARTIGO, 1, 2, 3 HAVING COUNT(*) > 1) Q",
          .columns = {Serial,
                      Reference,
                      {{"DESCRICAO_ABREVIADA", "Descrição", Fld::Stretch, 30}},
                      {{"QTNUMS", "Ocorrências", {}, 11}}},
          .orderBy = "NS_NUM_SERIE",
          .intervals = true},
         owner);
}
