/*
 * Builds the SQL of five sales analyses and shows each in a list. ShowSaftAnalysis puts the text
 * from SaftAnalysisStatement and the period into a TEditCfg, and a Show function adds columns,
 * order and layout. The lists of clients, articles and documents have a button that opens the
 * documents or lines behind the current row, using values read from that row. The SQL fragments
 * share fixed aliases, such as D for documents, L for lines and C for clients, so a fragment works
 * only where its alias is joined.
 */
#include "taxfiles/saft/saftanalyses.h"

#include "documents/amounts.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/sql.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"
#include "printing/preview/grlimpres.h"
#include "screens/list/listrows.h"
#include "taxfiles/viewlist.h"

// With VALOR_TOTAL1 = 90, a first discount of 6, no others and RET1 = 4 this is 100; with
// VALOR_IVA1 = 20, DocBase is 80. The outer brackets keep both sums whole inside larger
// expressions.
static const QString DocTotal =
    "(D.VALOR_TOTAL1 + D.VALOR_DESC_ISENTO1M1 + D.VALOR_DESC_ISENTO2M1 + D.VALOR_DESC_ISENTO3M1 + D.RET1)";
static const QString DocBase = "(" + DocTotal + " - D.VALOR_IVA1)";
static const QString NetPrice = Discounted("L.PRECO1");
// The + 0 keeps Firebird from using an index on D.CODIGO_DOCUMENTO, so that the join runs from the
// chosen documents to their lines and not the other way.
static const QString JoinLines = " JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO + 0";
static const QString JoinFamily = " LEFT JOIN FAMILIAS F ON F.CODIGO_FAMILIA = A.CODIGO_FAMILIA";
static const QString JoinClientType = " LEFT JOIN TIPOS_CLIENTE K ON K.CODIGO_TIPO = C.TIPO";

QString SalesTypes()
{
    return SQLList(ClientType::Invoicing);
}

QString LineValue()
{
    return Discounted("L.SUB_TOTAL1");
}

QString CreditSign()
{
    return QString("IIF(D.CODIGO_TIPO = %1, -1, 1)").arg(ClientType::CreditNote);
}

// With OnCredit, splits an amount over two columns, one of which is 0 for each document. An
// invoice of 100 gives 0 on debit and 100 on credit, a credit note of 30 gives 30 and 0, and
// credit less debit is the net 70.
static QString OnDebit(const QString &amount)
{
    return "IIF(" + CreditSign() + " < 0, " + amount + ", 0)";
}

static QString OnCredit(const QString &amount)
{
    return "IIF(" + CreditSign() + " > 0, " + amount + ", 0)";
}

// Applied to each document or line before the sum, so that a total equals the sum of the rounded
// amounts.
static QString Rounded(const QString &amount)
{
    return QString("ROUND(%1, %2)").arg(amount).arg(MaskDecimals(Company().mask1));
}

// Both ends of the period are included, and the date of issue decides. Callers may append further
// " AND" conditions, so this has to stay the last clause of their statement. :EMPRESA is left for
// whoever runs it.
static QString WhereSold(const TPeriod &period)
{
    return " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN " + SalesTypes() + " AND D.CODIGO_ESTADO <> "
           + QString::number(DocState::Cancelled) + " AND D.DATA_EMISSAO BETWEEN " + SQLDate(period.from) + " AND "
           + SQLDate(period.to);
}

// Every card, every buyer without one by tax number and name, and "Desconhecido" for those without a name. Where there
// is no card, or no longer, the latest document tells who it is.
static QString ClientSales(const TPeriod &period)
{
    // Gives a tax number or name only for a named buyer without a card, and an empty text
    // otherwise. Documents with a card are therefore grouped by its code alone, even if the name
    // on them has changed.
    const QString buyer = "IIF(D.CODIGO_CLIENTE = 0 AND D.CLIENTE_NOME > '', %1, '')";
    // The added rows of zeros give a line to each card without sales and to the nameless buyer,
    // and do not change the sums or MAX(DOC). Client 5 with an invoice of 100 and a credit note of
    // 30 becomes one row with NDEB 30 and NCRED 100. B is joined on document 0 where the card has
    // a name or nobody is named, so that the row does not borrow another buyer's details.
    return "SELECT S.CODIGO AS CODIGO_CLIENTE, COALESCE(C.CONTRIBUINTE, B.CLIENTE_NIF, '') AS CONTRIBUINTE,"
           " COALESCE(C.NOME, B.CLIENTE_NOME, 'Desconhecido') AS NOME, C.CONTACTO, COALESCE(C.MORADA, B.MORADA_ENT) AS MORADA,"
           " COALESCE(C.LOCALIDADE, B.LOCAL_ENT) AS LOCALIDADE, COALESCE(C.CODIGO_POSTAL, B.CPOSTAL_ENT) AS CODIGO_POSTAL,"
           " S.NDEB, S.NCRED, K.DESCRICAO AS TIPCLIENTE, S.NOME AS COMPRADOR FROM ("
           "SELECT CODIGO, NIF, NOME, SUM(NDEB) AS NDEB, SUM(NCRED) AS NCRED, MAX(DOC) AS DOC FROM ("
           "SELECT COALESCE(D.CODIGO_CLIENTE, 0) AS CODIGO, "
           + buyer.arg("COALESCE(D.CLIENTE_NIF, '')") + " AS NIF, " + buyer.arg("D.CLIENTE_NOME") + " AS NOME, "
           + OnDebit(Rounded(DocBase)) + " AS NDEB, " + OnCredit(Rounded(DocBase))
           + " AS NCRED, D.CODIGO_DOCUMENTO AS DOC FROM DOC_CAB_CLI D" + WhereSold(period)
           + " UNION ALL SELECT CODIGO_CLIENTE, '', '', 0, 0, 0 FROM CLIENTES WHERE ID_EMPRESA = :EMPRESA"
           + " UNION ALL SELECT 0, '', '', 0, 0, 0 FROM RDB$DATABASE) GROUP BY CODIGO, NIF, NOME) S"
           + " LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = S.CODIGO"
           + " LEFT JOIN DOC_CAB_CLI B ON B.CODIGO_DOCUMENTO = IIF(C.NOME IS NULL AND (S.CODIGO <> 0 OR S.NOME > ''), S.DOC, 0)"
           + JoinClientType;
}

// Every article, and "Desconhecido" for the lines without one.
static QString ArticleSales(const TPeriod &period, const QString &value)
{
    // UNION ALL is essential: a plain UNION would merge equal rows, and two lines of 10 for the
    // same article would count as 10 instead of 20. The caller decides whether value is rounded
    // line by line.
    return "SELECT S.ID_ARTIGO, A.REFERENCIA, COALESCE(A.DESCRICAO, 'Desconhecido') AS ARTDESCR, F.DESCRICAO AS FAMDESCR, S.NDEB, S.NCRED,"
           " A.REFERENCIA_COD_BARRAS FROM (SELECT ID_ARTIGO, SUM(NDEB) AS NDEB, SUM(NCRED) AS NCRED FROM ("
           "SELECT L.ID_ARTIGO, "
           + OnDebit(value) + " AS NDEB, " + OnCredit(value) + " AS NCRED FROM DOC_CAB_CLI D" + JoinLines
           + WhereSold(period)
           + " UNION ALL SELECT ID_ARTIGO, 0, 0 FROM ARTIGOS WHERE ID_EMPRESA = :EMPRESA AND TIPO_COMPOSTO < 3"
           + " UNION ALL SELECT 0, 0, 0 FROM RDB$DATABASE) GROUP BY ID_ARTIGO) S LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = S.ID_ARTIGO"
           + JoinFamily;
}

// Each document has its base, tax and total on either the debit or the credit side, with 0 on the
// other. The restriction is appended to the WHERE clause and so has to begin with " AND".
static QString DocSales(const TPeriod &period, const QString &restriction = {})
{
    return "SELECT D.CODIGO_DOCUMENTO, T.DESCRICAO, D.NUMERO, D.DATA_REGISTO, D.DATA_EMISSAO, D.CODIGO_CLIENTE, D.CLIENTE_NIF, D.CLIENTE_NOME, "
           + OnDebit(DocBase) + " AS VTOTI_DEB, " + OnDebit("D.VALOR_IVA1") + " AS VIVA_DEB, " + OnDebit(DocTotal)
           + " AS VTOT_DEB, " + OnCredit(DocBase) + " AS VTOTI_CRE, " + OnCredit("D.VALOR_IVA1") + " AS VIVA_CRE, "
           + OnCredit(DocTotal)
           + " AS VTOT_CRE, C.LOCALIDADE, C.CODIGO_POSTAL, K.DESCRICAO AS TIPCLIENTE FROM DOC_CAB_CLI D" + JoinDocType
           + " LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = D.CODIGO_CLIENTE" + JoinClientType + WhereSold(period)
           + restriction;
}

// "A" from the largest down for as long as they stay within 80 % of the whole, "C" from the smallest up within 10 %;
// each class takes its first row whatever its size. What sold nothing is "B". Equal sales are ranked by the key, so
// that the screen, the print and the export agree.
static QString WithClasses(const QString &sales, const QString &key)
{
    // One SELECT is nested in the next because a window function cannot use another's result on
    // its own level. The key must tell the rows apart, or equal sales could change places between
    // two runs.
    const QString ranked =
        "SELECT V.*, ROUND(NCRED - NDEB, 6) AS VALOR, ROW_NUMBER() OVER (ORDER BY ROUND(NCRED - NDEB, 6) DESC, " + key
        + ") AS N, SUM(NCRED - NDEB) OVER () AS TUDO FROM (" + sales + ") V";
    // N has no ties, so each step of the running total ATE adds exactly one row.
    const QString running = "SELECT R.*, SUM(VALOR) OVER (ORDER BY N) AS ATE FROM (" + ranked + ") R";
    // FIM_A is the first row that goes beyond 80 %, FIM_C the last that is too large for the final
    // 10 %. Sales of 60, 25, 10 and 5 run up to 60, 85, 95 and 100: FIM_A is 2, as 85 > 80, and
    // FIM_C is 3, as 10 + 5 > 10. The classes are A, B, B and C. ATE - VALOR > 0 exempts the first
    // row and TUDO - ATE > 0 the last; ROUND keeps tiny remainders from deciding.
    const QString bounded =
        "SELECT U.*,"
        " MIN(IIF(VALOR <> 0 AND ROUND(ATE - VALOR, 4) > 0 AND ROUND(ATE - TUDO * 0.8, 4) > 0, N, NULL)) OVER () AS FIM_A,"
        " MAX(IIF(VALOR <> 0 AND ROUND(TUDO - ATE, 4) > 0 AND ROUND(TUDO * 0.9 - ATE + VALOR, 4) > 0, N, NULL)) OVER () AS FIM_C"
        " FROM ("
        + running + ") U";
    // The order of the tests matters: zero sales are sorted out first, and A goes before C. Where
    // no row passes the 80 %, as with a single one, FIM_A is null and the rows with sales are A.
    return "SELECT X.*, CASE WHEN VALOR = 0 THEN 'B' WHEN FIM_A IS NULL OR N < FIM_A THEN 'A' WHEN N > COALESCE(FIM_C, 0) THEN 'C' ELSE 'B' END AS ABC"
           " FROM ("
           + bounded + ") X";
}

QString SaftAnalysisStatement(TSaftAnalysis analysis, const TPeriod &period)
{
    switch (analysis) {
    case TSaftAnalysis::Clients: return ClientSales(period);
    case TSaftAnalysis::Articles: return ArticleSales(period, Rounded(LineValue()));
    case TSaftAnalysis::Documents: return DocSales(period);
    case TSaftAnalysis::ClientsABC: return WithClasses(ClientSales(period), "CODIGO_CLIENTE, CONTRIBUINTE, NOME");
    // The lines go in unrounded here, unlike in the analysis of articles; WithClasses rounds their
    // sums to six places.
    case TSaftAnalysis::ArticlesABC: return WithClasses(ArticleSales(period, LineValue()), "ID_ARTIGO");
    }
    return {};
}

namespace {

TViewColumn Amount(const char *name, const char *caption)
{
    return {name, caption, 12, Company().mask1};
}

TViewColumn Wide(const char *name, const char *caption, int width)
{
    return {.name = name, .caption = caption, .width = width, .stretches = true};
}

TViewColumn Family()
{
    return {"FAMDESCR", "Família", 20, {}, NamesIn("FAMILIAS", "DESCRICAO", "FAM_ATIVO = 'S'")};
}

TViewColumn KindOfClient()
{
    return {"TIPCLIENTE", "Tipo de Cliente", 15, {}, NamesIn("TIPOS_CLIENTE", "DESCRICAO", "TPC_ATIVO = 'S'")};
}

QList<TViewColumn> DocIdentity()
{
    // The first column has no caption and is absent from the layouts, but must stay: DetalheDocs
    // finds the document by it, and the column numbers in the callers count it as 1.
    return {{"CODIGO_DOCUMENTO"},
            {"DESCRICAO", "Tipo de Documento", 16, {}, DocTypeNames(SalesTypes())},
            {"NUMERO", "Núm.Docum.", 10, DocNumberMask}};
}

QList<TViewColumn> DocParty()
{
    return {{"DATA_EMISSAO", "Dt.Emissão", 10},
            {"CODIGO_CLIENTE", "Cód.Int.Cli.", 6},
            {"CLIENTE_NIF", "NIF", 15},
            Wide("CLIENTE_NOME", "Cliente", 18)};
}

QList<TViewColumn> LinePrices()
{
    return {{"PRUNIT", "Pr.Unit.", 10, Company().maskPr},
            {"QUANTIDADE", "Quantidade", 12, "###,##0.###"},
            {"IVA", "Tx.IVA", 6, RateMask}};
}

QString DaysOf(const TPeriod &period)
{
    return DateText(period.from) + " a " + DateText(period.to);
}

// Shows the list with a button that opens something about its current row.
void ShowWithDetail(TGrlEdicao *list, const char *caption, const std::function<void(TGrlEdicao &)> &open)
{
    // The button does nothing on an empty list, as open reads the current row.
    list->SetAuxButton({.caption = caption, .onClick = [list, open] {
                            if (!list->QueryEdicao->IsEmpty())
                                open(*list);
                        }});
    list->ShowModal();
}

void DetalheDocs(TGrlEdicao &docs)
{
    const TListRows &doc = *docs.QueryEdicao;
    // Neither period nor state is tested again, since the document comes from a list already
    // restricted to them. The LEFT JOIN keeps lines without an article. Amounts are not split into
    // debit and credit, as the lines belong to one document.
    const QString sql =
        "SELECT A.ID_ARTIGO, A.REFERENCIA, A.DESCRICAO AS ARTDESCR, L.DESCRICAO AS DOCARTDESCR, F.DESCRICAO AS FAMDESCR, "
        + NetPrice + " AS PRUNIT, L.QUANTIDADE, L.IVA, " + LineValue()
        + " AS VALLIN, A.REFERENCIA_COD_BARRAS FROM DOC_DUMP_CLI L LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO"
        + JoinFamily + " WHERE L.CODIGO_DOCUMENTO = " + QString::number(doc.Value("CODIGO_DOCUMENTO").toInt());
    // A named variable, so that it lasts until the list below is closed; a temporary would be gone
    // at the end of its own statement.
    const TTurnedLists upright(QPageLayout::Portrait);
    NewViewList({.table = "DOC_DUMP_CLI",
                 .orderFields = {2},
                 .layoutColumns = {2, 4, 6, 7, 8, 9},
                 .sql = sql,
                 .title = "Detalhe do documentos",
                 .subTitle = doc.Value("DESCRICAO").toString() + " - Nº "
                             + FormatMask(DocNumberMask, doc.Value("NUMERO").toDouble())},
                QList<TViewColumn>{{"ID_ARTIGO", "Código Int.", 6},
                                   {"REFERENCIA", "Referência", 15},
                                   Wide("ARTDESCR", "Descrição", 25),
                                   Wide("DOCARTDESCR", "Descrição linha", 25),
                                   Family()}
                    << LinePrices() << Amount("VALLIN", "Incidência")
                    << TViewColumn{"REFERENCIA_COD_BARRAS", "Cod.Barras", 15},
                &docs, {7, 9})
        ->ShowModal();
}

// The caller supplies the statement, titles and layout; the order by type and number set here
// replaces the one in cfg. The positions count from 1, so 9 to 14 are the six amounts.
void ShowDocs(TEditCfg cfg, QWidget *owner)
{
    cfg.table = "DOC_CAB_CLI";
    cfg.orderFields = {2, 3};
    cfg.breakFlags = "1";
    const QList<TViewColumn> columns =
        DocIdentity() << TViewColumn{"DATA_REGISTO", "Dt.Registo", 16, "dd-MM-yyyy HH:mm"} << DocParty()
                      << Amount("VTOTI_DEB", "Incid. déb.") << Amount("VIVA_DEB", "IVA déb.")
                      << Amount("VTOT_DEB", "Total déb.") << Amount("VTOTI_CRE", "Incid. créd.")
                      << Amount("VIVA_CRE", "IVA créd.") << Amount("VTOT_CRE", "Total créd.")
                      << TViewColumn{"LOCALIDADE", "Localidade", 25}
                      << TViewColumn{"CODIGO_POSTAL", "Código Postal", 25} << KindOfClient();
    ShowWithDetail(NewViewList(cfg, columns, owner, {9, 10, 11, 12, 13, 14}), "De&talhe", DetalheDocs);
}

void ShowClientDocs(TGrlEdicao &clients, const TPeriod &period)
{
    const TListRows &row = *clients.QueryEdicao;
    const int client = row.Value("CODIGO_CLIENTE").toInt();
    const QString buyer = row.Value("COMPRADOR").toString();
    const QString taxNumber = row.Value("CONTRIBUINTE").toString();
    QString restriction = " AND COALESCE(D.CODIGO_CLIENTE, 0) = " + QString::number(client);
    // Buyers without a card share code 0, so name and tax number tell them apart, just as
    // ClientSales groups them. The nameless row gathers documents with different tax numbers, so
    // there the number is not compared. The "" + makes an empty text of a null one before SQLStr
    // gets it.
    if (client == 0)
        restriction += " AND COALESCE(D.CLIENTE_NOME, '') = " + SQLStr("" + buyer)
                       + (buyer.isEmpty() ? "" : " AND COALESCE(D.CLIENTE_NIF, '') = " + SQLStr("" + taxNumber));
    const TTurnedLists upright(QPageLayout::Portrait);
    ShowDocs({.layoutColumns = {2, 3, 5, 9, 10, 11, 12, 13, 14},
              .sql = DocSales(period, restriction),
              .title = "Documentos do cliente",
              .subTitle = '(' + taxNumber + ") " + row.Value("NOME").toString() + ' ' + DaysOf(period)},
             &clients);
}

void ArtigosDocs(TGrlEdicao &articles, const TPeriod &period)
{
    const TListRows &row = *articles.QueryEdicao;
    // The join has no + 0 here, unlike JoinLines: with a single article asked for, Firebird may
    // start from its lines.
    const QString sql =
        "SELECT D.CODIGO_DOCUMENTO, T.DESCRICAO, D.NUMERO, D.DATA_EMISSAO, D.CODIGO_CLIENTE, D.CLIENTE_NIF, D.CLIENTE_NOME, "
        + NetPrice + " AS PRUNIT, L.QUANTIDADE, L.IVA, " + OnDebit(LineValue()) + " AS VALDEB, " + OnCredit(LineValue())
        + " AS VALCRE, L.DESCRICAO AS DOCARTDESCR, F.DESCRICAO AS FAMDESCR FROM DOC_CAB_CLI D JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
        + JoinDocType + " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO" + JoinFamily + WhereSold(period)
        + " AND L.ID_ARTIGO = " + QString::number(row.Value("ID_ARTIGO").toInt());
    NewViewList({.table = "DOC_CAB_CLI",
                 .orderFields = {2, 3},
                 .layoutColumns = {2, 3, 4, 7, 8, 9, 10, 12, 11},
                 .sql = sql,
                 .title = "Documentos do artigo",
                 .subTitle = '(' + row.Value("REFERENCIA").toString() + ") " + row.Value("ARTDESCR").toString(),
                 .breakFlags = "1"},
                DocIdentity() << DocParty() << LinePrices() << Amount("VALDEB", "Débito incid.")
                              << Amount("VALCRE", "Crédito incid.") << TViewColumn{"DOCARTDESCR", "Descrição linha", 25}
                              << Family(),
                &articles, {9, 11, 12})
        ->ShowModal();
}

void ShowClients(TEditCfg cfg, const TPeriod &period, QWidget *owner)
{
    cfg.table = "CLIENTES";
    cfg.title = "Análise de clientes";
    // The amounts before the address, or a small screen would not show them.
    cfg.layoutColumns = {1, 2, 3, 8, 9, 4, 5, 6, 7, 10};
    const TLandscapeLists landscape;
    // COMPRADOR has no caption and is left out of the layout, yet ShowClientDocs needs it to find
    // the documents of a buyer without a card.
    ShowWithDetail(NewViewList(cfg,
                               {{"CODIGO_CLIENTE", "Código Int.", 6},
                                {"CONTRIBUINTE", "NIF", 15},
                                Wide("NOME", "Nome", 25),
                                {"CONTACTO", "Contacto", 25},
                                {"MORADA", "Morada", 25},
                                {"LOCALIDADE", "Localidade", 25},
                                {"CODIGO_POSTAL", "Código Postal", 25},
                                Amount("NDEB", "Débitos incid."),
                                Amount("NCRED", "Créditos incid."),
                                KindOfClient(),
                                {"COMPRADOR"}},
                               owner, {8, 9}),
                   "Doc&um.", [period](TGrlEdicao &list) { ShowClientDocs(list, period); });
}

void ShowArticles(TEditCfg cfg, const TPeriod &period, QWidget *owner)
{
    cfg.table = "ARTIGOS";
    cfg.title = "Análise de artigos";
    cfg.layoutColumns = {1, 2, 3, 4, 5, 6};
    ShowWithDetail(NewViewList(cfg,
                               {{"ID_ARTIGO", "Código Int.", 6},
                                {"REFERENCIA", "Referência", 15},
                                Wide("ARTDESCR", "Descrição", 25),
                                Family(),
                                Amount("NDEB", "Débitos incid."),
                                Amount("NCRED", "Créditos incid."),
                                {"REFERENCIA_COD_BARRAS", "Cod.Barras"}},
                               owner, {5, 6}),
                   "Doc&um.", [period](TGrlEdicao &list) { ArtigosDocs(list, period); });
}

void ShowClasses(TEditCfg cfg, bool byClient, QWidget *owner)
{
    cfg.table = "AUX_LISTAGENS";
    cfg.title = byClient ? "Análise ABC das vendas / cliente" : "Análise ABC das vendas / artigo";
    // Largest sales first, then by class; the minus stands for falling order. Both variants must
    // keep the value in column 3 and the class in column 4, as this line and the closing {3} rely
    // on it.
    cfg.orderFields = {-3, 4};
    cfg.layoutColumns = byClient ? QList{1, 2, 3, 4} : QList{1, 5, 2, 3, 4};
    const QList<TViewColumn> classes{Amount("VALOR", "Total incid."), {"ABC", "ABC", 1}};
    NewViewList(cfg,
                byClient ? QList<TViewColumn>{{"CONTRIBUINTE", "NIF", 15}, Wide("NOME", "Cliente", 50)}
                               << classes << KindOfClient()
                         : QList<TViewColumn>{{"REFERENCIA", "Referência", 15}, Wide("ARTDESCR", "Descrição", 40)}
                               << classes << TViewColumn{"REFERENCIA_COD_BARRAS", "Cod.Barras", 15} << Family(),
                owner, {3})
        ->ShowModal();
}

}  // namespace

void ShowSaftAnalysis(TSaftAnalysis analysis, const TPeriod &period, QWidget *owner)
{
    // Column 3 is the name of the client or the description of the article; the lists of documents
    // and classes replace this order with their own.
    TEditCfg cfg{.orderFields = {3}, .sql = SaftAnalysisStatement(analysis, period), .subTitle = DaysOf(period)};
    switch (analysis) {
    case TSaftAnalysis::Clients: return ShowClients(cfg, period, owner);
    case TSaftAnalysis::Articles: return ShowArticles(cfg, period, owner);
    case TSaftAnalysis::ClientsABC:
    case TSaftAnalysis::ArticlesABC: return ShowClasses(cfg, analysis == TSaftAnalysis::ClientsABC, owner);
    case TSaftAnalysis::Documents: {
        cfg.title = "Análise de documentos";
        // The sales before the credit notes, or a small screen would show nothing but zeros.
        cfg.layoutColumns = {2, 3, 5, 8, 12, 13, 14, 9, 10, 11, 7};
        const TLandscapeLists landscape;
        return ShowDocs(cfg, owner);
    }
    }
}
