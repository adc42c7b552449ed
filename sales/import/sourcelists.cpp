/*
 * Shows the lists in which the user picks what a document is filled from: whole documents or work
 * sheets, single lines of one source, or articles that are running short. Each function composes
 * its SQL, has SetUpCardList prepare a grid, shows it modally and turns the chosen rows into keys
 * or proposed lines. The two lists of whole documents share TSourceList, which keeps its SQL so
 * that a search by number can run it again with one more condition. Where the user marks nothing,
 * the current row is his choice, except among the missing articles, where no mark means all of
 * them.
 */
#include "sales/import/sourcelists.h"

#include "documents/imports.h"
#include "documents/linerules.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "masterdata/cards/cardlist.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/typed.h"
#include "sales/import/sourcedoc.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"

#include <QLabel>

static constexpr Cfg::Flags Picking = Cfg::Select | Cfg::KeepOpen | Cfg::ViewOnly;
static constexpr char MarkingHint[] =
    "Para escolher mais do que uma linha, marque-as com a barra de espaços ou Ctrl+clique.";

// Follows the order of rows, so an order of marking reaches the caller unchanged. A value that
// does not convert to a number becomes 0 through toInt().
static QList<int> ValuesIn(const TGrlEdicao &list, const QList<int> &rows, const QString &field)
{
    QList<int> values;
    for (const int row : rows)
        values << list.QueryEdicao->ValueAt(row, list.QueryEdicao->FieldIndex(field)).toInt();
    return values;
}

namespace {

// Documents of one type, or work sheets, the newest first.
class TSourceList : public TGrlEdicao
{
public:
    struct TContents
    {
        QString title;
        QString subTitle;
        QString condition = {};  // over the header D, from " AND" on
        QString taxNumber;       // expressions over D and the party's card P
        QString name;
        bool showsParty = true;
        bool toImport = false;  // then with the notes, and whether a part was taken already
    };

    TSourceList(TClientType type, const TContents &contents, QWidget *owner);

    // Shows the list and answers the keys of the rows that were chosen.
    QList<int> Choose(QList<int> (TGrlEdicao::*marked)() const);

private:
    bool OfWorkSheets() const { return m_type == ClientType::WorkSheet; }
    QString Select(const TContents &contents) const;
    QList<TCardColumn> Columns(const TContents &contents) const;
    bool GoToNumber(const QString &typed, bool next);

    // Must stay declared before m_sql: the constructor fills m_sql through Select(), which already
    // reads m_type, and members are initialised in the order of their declaration.
    TClientType m_type;
    // Ends inside its WHERE and has no ORDER BY, so that GoToNumber can append a condition and an
    // order of its own.
    QString m_sql;
};

TSourceList::TSourceList(TClientType type, const TContents &contents, QWidget *owner)
    : TGrlEdicao(owner), m_type(type), m_sql(Select(contents))
{
    // The minus signs sort downwards: the latest date first and, within one date, the highest
    // number.
    SetUpCardList(*this,
                  {.table = OfWorkSheets() ? "OBRAS" : "DOC_CAB_CLI",
                   .sql = m_sql,
                   .title = contents.title,
                   .subTitle = contents.subTitle,
                   .flags = Picking},
                  Columns(contents), "-DATADOC, -NUMERO");
    SetEditEvents({.onFind = [this](const QString &typed, bool next) { return GoToNumber(typed, next); },
                   .findHint = "Localizar pelo número"});
}

// Both statements answer the same names for key, number, date, state, situation, reference and
// party, so that the columns, the search and Choose() can work alike on either table. The
// condition on the company opens the WHERE, which is why contents.condition may begin with AND or
// be empty.
QString TSourceList::Select(const TContents &contents) const
{
    const QString party = contents.taxNumber + " AS CONTRIBUINTE, " + contents.name + " AS NOME";
    // Orders to suppliers lie in DOC_CAB_CLI too, and there CODIGO_CLIENTE holds a supplier's
    // code. Joined to CLIENTES, it would bring the name of an unrelated client with the same code.
    const QString card = m_type == ClientType::SupplierOrder
                             ? " LEFT JOIN FORNECEDORES P ON P.CODIGO_FORNECEDOR = D.CODIGO_CLIENTE"
                             : " LEFT JOIN CLIENTES P ON P.CODIGO_CLIENTE = D.CODIGO_CLIENTE";
    const QString where = " WHERE D.ID_EMPRESA = " + QString::number(CurrentCompanyId()) + contents.condition;
    if (OfWorkSheets()) {
        // Labour counts only on a sheet that charges it: with MAO_OBRA 'S', a VALOR of 20 and a
        // QUANTIDADE_MO of 3 give 60, with 'N' they give 0. Work sheets have a table of their own
        // and need no condition on the type.
        return "SELECT D.CODIGO_FOLHA_OBRA AS IDDOC, D.NUMERO, D.DATA_INICIO AS DATADOC,"
               " IIF(D.MAO_OBRA <> 'S', 0, D.VALOR * D.QUANTIDADE_MO) AS VALMO, D.SITUACAO AS ESTDESCR,"
               " D.CONFERIDA AS SITDESCR, D.DESCRICAO AS REFDOC, "
               + party + " FROM OBRAS D" + card + where;
    }
    return "SELECT D.CODIGO_DOCUMENTO AS IDDOC, D.NUMERO, D.DATA_EMISSAO AS DATADOC, D.VALOR_TOTAL1 AS VALDOC,"
           " E.DESCRICAO AS ESTDESCR, S.SIT_DESCR AS SITDESCR, D.VOSSAREF AS REFDOC, D.OBSERV, D.DCC_IMPORTED, "
           + party + " FROM DOC_CAB_CLI D LEFT JOIN ESTADOS E ON E.CODIGO_ESTADO = D.CODIGO_ESTADO"
           + " LEFT JOIN SITUACOES S ON S.SIT_ID = D.DCC_SIT_ID" + card + where
           + " AND D.CODIGO_TIPO = " + QString::number(m_type);
}

QList<TCardColumn> TSourceList::Columns(const TContents &contents) const
{
    QList<TCardColumn> columns{{{"IDDOC", "IdDoc", Fld::Hidden | Fld::Key}},
                               {{"NUMERO", "Núm.Docum.", {}, 11, DocNumberMask}}};
    if (OfWorkSheets()) {
        columns << QList<TCardColumn>{{{"DATADOC", "Data início", {}, 10}},
                                      {{"VALMO", "Mão obra", {}, 12, Company().mask1}},
                                      {{"ESTDESCR", "Estado", {}, 15}},
                                      {{"SITDESCR", "Conf.", {}, 5, YesNoWords}},
                                      {{"REFDOC", "Descrição", Fld::Stretch, 15}}};
    } else {
        // The choices offered for a condition on the situation: those of this company that are
        // still active. A document may still show one that has been retired, since the join in
        // Select() does not look at SIT_ATIVO.
        const QString situations =
            "SELECT SIT_ID AS COD, SIT_DESCR AS DESCR FROM SITUACOES WHERE SIT_ATIVO = 'S' AND SIT_ID_EMPRESA = "
            + QString::number(CurrentCompanyId()) + " ORDER BY 2";
        columns << QList<TCardColumn>{
            {{"DATADOC", "Data emissão", {}, 10}},
            {{"VALDOC", "Total", {}, 12, Company().mask1}},
            {{"ESTDESCR", "Estado", {}, 15}, "SELECT CODIGO_ESTADO AS COD, DESCRICAO AS DESCR FROM ESTADOS ORDER BY 2"},
            {{"SITDESCR", "Situação", {}, 15}, situations},
            {{"REFDOC", "Referência", {}, 15}}};
        // There is no word for 'S', a document wholly imported, because StillOpen leaves those out
        // of the lists that have this column.
        if (contents.toImport)
            columns.insert(columns.size() - 2, {{"DCC_IMPORTED", "Importado", {}, 8, "N=Não;P=Parcial"}});
    }
    if (contents.showsParty) {
        const char *const party = m_type == ClientType::SupplierOrder ? "Fornecedor" : "Cliente";
        // Before the last two, so that a small screen shows whose the documents are.
        columns.insert(columns.size() - 2, {{"CONTRIBUINTE", "NIF", {}, 15}});
        // The first insertion has made the list longer, so the same expression now points just
        // behind it. With eight columns the NIF goes to index 6, then with nine the name goes to
        // index 7, and the situation and the reference stay last.
        columns.insert(columns.size() - 2, {{"NOME", party, Fld::Stretch, 25}});
    }
    // Comes after the party on purpose: added earlier, it would be one of the last two columns,
    // and the party would slip in between the situation and the reference.
    if (contents.toImport && !OfWorkSheets())
        columns << TCardColumn{{"OBSERV", "Observações", Fld::Stretch, 25}};
    return columns;
}

// As it is listed, as it is printed, or only its last part: then in every year and series, the newest first.
bool TSourceList::GoToNumber(const QString &typed, bool next)
{
    // A text that ReadDocNumber does not accept is read as a plain integer. toLongLong() gives 0
    // for anything else, and the next check turns that away together with negative numbers.
    const qint64 number = ReadDocNumber(typed).value_or(typed.toLongLong());
    if (number <= 0 || QueryEdicao->IsEmpty())
        return false;
    // A number below NumbersInSeries is taken for the last part alone and compared with the
    // remainder: 12 then meets every document whose number leaves 12 when divided by
    // NumbersInSeries. A larger one must match in full.
    const QString column = number < NumbersInSeries ? QString("MOD(D.NUMERO, %1)").arg(NumbersInSeries) : "D.NUMERO";
    QList<int> keys;
    // Asks the database and not the grid, in the order in which the list first appears, so that
    // repeated searches walk from the newest match to the oldest.
    ForEachRow(m_sql + " AND " + column + " = :NUMERO ORDER BY DATADOC DESC, NUMERO DESC", {{"NUMERO", number}},
               [&keys](const TRow &row) { keys << row.Int("IDDOC"); });
    // Drops the matches up to and including the current row: of 40, 31 and 22, with 31 current, 22
    // is left. If the current row is no match, indexOf() gives -1, nothing is dropped and the
    // search starts at the newest. After the last match no keys remain and the answer is false.
    if (next)
        keys.remove(0, keys.indexOf(QueryEdicao->Value("IDDOC").toInt()) + 1);
    // The user's conditions may leave some of them out of the list.
    return std::ranges::any_of(keys, [this](int key) { return QueryEdicao->GoToKey("IDDOC", key); });
}

// The caller passes the method that reads the marks, and with it decides on the order of the
// answer. Giving up and confirming an empty list both answer no keys, so the caller cannot tell
// them apart.
QList<int> TSourceList::Choose(QList<int> (TGrlEdicao::*marked)() const)
{
    if (ShowModal() != mrOk || QueryEdicao->IsEmpty())
        return {};
    const QList<int> rows = (this->*marked)();
    return ValuesIn(*this, rows.isEmpty() ? QList{QueryEdicao->Row()} : rows, "IDDOC");
}

}  // namespace

// The condition that keeps to sources with something left to import, dated no later than the sale.
// It begins with AND because Select() appends it to a WHERE, and it speaks of the header as D.
static QString StillOpen(const TSale &sale, bool workSheets)
{
    // Compares with the start of the next day, so that a time of day does no harm: for a sale of 5
    // March, a document of 5 March at 18:00 still passes.
    const QString until = " < " + SQLDate(sale.DocDate().addDays(1));
    // A sale without a client, code 0, is offered the documents of all clients. ChooseDocsToImport
    // then shows the party's columns, so that the user can tell them apart.
    const QString client = sale.doc.client == 0 ? "" : " AND D.CODIGO_CLIENTE = " + QString::number(sale.doc.client);
    if (workSheets) {
        // A work sheet tells by its state alone whether there is something left to import.
        // Documents have the separate mark DCC_IMPORTED, used below.
        return " AND D.SITUACAO IN (" + SQLStr(WorkSheetState::Closed) + ", " + SQLStr(WorkSheetState::PartlyImported)
               + ") AND D.DATA_INICIO" + until + client;
    }
    return " AND D.CODIGO_ESTADO <> " + QString::number(DocState::Cancelled)
           + " AND D.DCC_IMPORTED <> 'S' AND D.DATA_EMISSAO" + until + client;
}

QList<int> ChooseDocsToImport(const TSale &sale, const TSourceKind &kind, QWidget *owner)
{
    const TWaitCursor wait;
    const TClientDoc &doc = sale.doc;
    const bool workSheets = kind.type == ClientType::WorkSheet;
    QStringList subTitle;
    if (doc.client != 0)
        subTitle << doc.taxNumber + " - " + doc.name;
    subTitle << (workSheets ? "Só aparecem as folhas de obra fechadas que ainda têm o que importar."
                            : "Só aparecem os documentos que ainda têm o que importar.");
    if (sale.Type() != ClientType::DebitNote)
        subTitle << MarkingHint;
    // A document carries the tax number and the name in its own header, and these are shown as
    // they were issued. For a work sheet both are read from the client's card.
    TSourceList list(kind.type,
                     {.title = QString(kind.caption) + " do cliente",
                      .subTitle = subTitle.join('\n'),
                      .condition = StillOpen(sale, workSheets),
                      .taxNumber = workSheets ? "P.CONTRIBUINTE" : "D.CLIENTE_NIF",
                      .name = workSheets ? "P.NOME" : "D.CLIENTE_NOME",
                      .showsParty = doc.client == 0,
                      .toImport = true},
                     owner);
    // Here one source is to be chosen. Selecting is turned off and the actions that mark rows are
    // hidden, as the hint was left out above, so that Choose() finds no marks and answers the
    // current row.
    if (sale.Type() == ClientType::DebitNote) {
        list.DBGridEdicao->setSelectionMode(QAbstractItemView::NoSelection);
        for (QAction *marking : {list.Oper_MarcarTodos, list.Oper_DesmarcarTodos, list.Oper_InverterMarcados})
            marking->setVisible(false);
    }
    return list.Choose(&TGrlEdicao::MarkedRowsInOrder);
}

// Passes no condition, so cancelled and wholly imported documents are offered too: a copy takes
// nothing away from its source. The party stays visible because the list can hold documents of
// others.
QList<int> ChooseDocsToDuplicate(const TSale &sale, const TSourceKind &kind, QWidget *owner)
{
    const TWaitCursor wait;
    const bool ofSuppliers = kind.type == ClientType::SupplierOrder;
    TSourceList list(kind.type,
                     {.title = QString("Documentos do ") + (ofSuppliers ? "fornecedor" : "cliente"),
                      .subTitle = kind.caption,
                      .taxNumber = "P.CONTRIBUINTE",
                      .name = "P.NOME"},
                     owner);
    // The list shows the cards, which may spell the tax number otherwise than the sale.
    const auto card = ReadRow("SELECT CONTRIBUINTE, NOME FROM CLIENTES WHERE CODIGO_CLIENTE = :CLIENTE",
                              {{"CLIENTE", ofSuppliers ? 0 : sale.doc.client}});
    // For documents of suppliers the card is looked up under code 0, since the sale's client code
    // means nothing among suppliers. Without a card the list opens with no condition on the party.
    if (card) {
        list.SetEditCond({}, {}, true, false, false);
        // These conditions belong to the grid and are not part of m_sql. GoToNumber therefore also
        // meets documents of other parties and passes over those that the list does not show.
        for (const char *field : {"CONTRIBUINTE", "NOME"})
            list.SetEditFldCond(field, card->Value(field), {});
    }
    return list.Choose(&TGrlEdicao::MarkedRows);
}

// Nothing means that the user gave up. An empty list of codes can come only from a grid without
// rows.
std::optional<QList<int>> ChooseSourceLines(const TSourceDoc &source, QWidget *owner)
{
    constexpr double ShareOfWidth = 0.66;
    const bool workSheet = source.IsWorkSheet();
    const QString table = workSheet ? "OBRAS_REGISTOS" : "DOC_DUMP_CLI";
    // Lines of documents and of work sheets are brought to the same names, so one set of columns
    // serves both. QTDISP is what is left: 10 with 4 imported shows 6, and 10 with 10 imported is
    // not listed. The left join keeps lines without an article. The bar code and the supplier's
    // reference are no columns of the grid but are needed by the search below.
    const QString sql =
        QString(
            "SELECT D.%1 AS DUMPID, D.REFERENCIA, D.DESCRICAO, D.QUANTIDADE - D.QUANT_IMPORT AS QTDISP,"
            " A.REFERENCIA_COD_BARRAS, A.REFERENCIA_FORNECEDOR FROM %2 D LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = D.ID_ARTIGO"
            " WHERE D.%3 = %4 AND D.QUANTIDADE > D.QUANT_IMPORT")
            .arg(workSheet ? "CODIGO_LINHA_OBRA" : "CODIGO_DUMP", table,
                 workSheet ? "CODIGO_FOLHA_OBRA" : "CODIGO_DOCUMENTO", QString::number(source.doc.code));
    TGrlEdicao list(owner);
    SetUpCardList(
        list,
        {.table = table,
         .sql = sql,
         .title = ImportCaption(source.doc.type) + " do cliente",
         .subTitle = "Linhas do documento nº " + QString::number(source.doc.issue.number) + '\n' + MarkingHint,
         .flags = Picking},
        {{{"DUMPID", "DumpId", Fld::Key}},
         {{"REFERENCIA", "Referência", {}, 20}},
         {{"DESCRICAO", "Descrição", Fld::Stretch, 30}},
         {{"QTDISP", "Qt. a import.", {}, 12, "0.#####"}}},
        "DUMPID", {"REFERENCIA", "DESCRICAO", "QTDISP"});
    const auto find = [&rows = *list.QueryEdicao](const QString &typed, bool next) {
        // Goods that come back are scanned, also by the label of the scale.
        const QStringList references{"REFERENCIA", "REFERENCIA_COD_BARRAS", "REFERENCIA_FORNECEDOR"};
        const auto scale = Company().weightBarcodes ? ReadScaleCode(typed) : std::nullopt;
        // An exact reference goes first, so that typing 12 finds article 12 before article 125.
        // Then come references that begin with the text, and the description last. The reference
        // read from a scale label serves the exact search alone; the other two use the text as
        // typed.
        return rows.Find({{references, TTypedValue::Equal}}, scale ? scale->reference : typed, next)
               || rows.Find({{references, TTypedValue::Begins}}, typed, next) || rows.Find("DESCRICAO", typed, next);
    };
    list.SetEditEvents({.onFind = find, .findHint = "Localizar o artigo"});
    for (QWidget *button : {list.btLocalizar, list.btConsultar, list.btConfig})
        button->hide();
    list.resize(qRound(list.width() * ShareOfWidth), list.height());
    if (list.ShowModal() != mrOk)
        return {};
    QList<int> rows = list.MarkedRows();
    // Whoever comes here has just declined the whole document.
    if (rows.isEmpty() && !list.QueryEdicao->IsEmpty())
        rows << list.QueryEdicao->Row();
    return ValuesIn(list, rows, "DUMPID");
}

// Giving up and an empty list both answer no lines.
std::vector<TProposedLine> ChooseMissingArticles(const TClientDoc &order, QWidget *owner)
{
    constexpr int WideList = 1100;
    const auto quantity = [](const char *field, const char *caption) {
        return TCardColumn{{field, caption, {}, 9, "#,##0.###"}};
    };
    const TWaitCursor wait;
    TGrlEdicao list(owner);
    SetUpCardList(
        list,
        {.table = "EM_FALTA",
         .sql = MissingArticlesSQL(order),
         .title = "Artigos em falta do fornecedor",
         .subTitle = "Só aparecem os artigos que têm este fornecedor na ficha e não chegam ao stock máximo ou,"
                     " sem ele, ao mínimo.\n\"Selec.\" encomenda todos; para encomendar só alguns, marque-os"
                     " com a barra de espaços ou Ctrl+clique.",
         .flags = Picking},
        {{{"ID_ARTIGO", {}, Fld::Hidden | Fld::Key}},
         {{"REFERENCIA", "Referênc.Interna", {}, 14}},
         {{"DESCRICAO", "Descrição", Fld::Stretch, 18}},
         quantity("STOCK_EXISTENTE", "Qt.Exist."),
         quantity("STOCK_MINIMO", "Qt.Mínima"),
         quantity("STOCK_MAXIMO", "Qt.Máxima"),
         quantity("QTDISP", "Qt.Dispon."),
         quantity("QTENCCLI", "Qt.Enc.Cli."),
         quantity("QTENCFOR", "Qt.Enc.For."),
         quantity("QT2ENC", "Qt.Encom.")},
        "REFERENCIA",
        // The quantity to order comes first: the last columns may lie beyond a small screen.
        {"REFERENCIA", "DESCRICAO", "QT2ENC", "STOCK_EXISTENTE", "STOCK_MINIMO", "STOCK_MAXIMO", "QTDISP", "QTENCCLI",
         "QTENCFOR"});
    list.resize(WideList, list.height());
    if (list.ShowModal() != mrOk)
        return {};

    TListRows &rows = *list.QueryEdicao;
    std::vector<TProposedLine> lines;
    // Reads the current row, so each use must first move the list to the row that is meant.
    const auto take = [&] { lines.push_back({rows.Value("ID_ARTIGO").toInt(), rows.Value("QT2ENC").toDouble()}); };
    // The question comes only when something is marked. Answering no does not cancel: it takes
    // every row, just as when nothing was marked. The marked rows are taken in the order of
    // marking, all rows in the order of the list.
    if (const QList<int> marked = list.MarkedRowsInOrder();
        !marked.isEmpty() && TWindowAsk(owner).Confirm("Inserir só os selecionados?")) {
        for (const int row : marked) {
            rows.SetRow(row);
            take();
        }
    } else {
        for (rows.First(); !rows.Eof(); rows.Next())
            take();
    }
    return lines;
}
