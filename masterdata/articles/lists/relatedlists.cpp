/*
 * Lists the records that are linked to an article and lets the user add links. Each public
 * function describes its relation as data in a TRelation, and ShowRelated turns that into a
 * SELECT, a column list and a modal list window. The list's event for a new record calls
 * PickAndLink, which offers the records of R that this article is not linked to yet, inserts one
 * link row per chosen record and has the list read again. SQL fragments in the relation are pasted
 * as they stand, so their leading spaces and commas matter.
 */
#include "masterdata/articles/lists/relatedlists.h"

#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "masterdata/articles/article.h"
#include "masterdata/cards/cardlist.h"
#include "screens/list/listrows.h"

namespace {

// A table L of links from articles to the records of a table R.
struct TRelation
{
    QString title;
    QString pickerTitle;
    QString linkTable;
    // The column of L that holds the key of R; ID_ARTIGO in L is the article whose list is shown.
    QString linkColumn;
    // Starts the names of the audit columns in L, so "ARTC" leads to ARTC_NEW_USER_ID.
    QString auditPrefix;
    QString table;
    QString key;
    QString values;  // of R and of what is joined to it
    // Must begin with a space, because it is put directly behind the alias R in one query and
    // behind the ON condition in the other.
    QString joins;
    // The first column also gives the order of both lists, so there must be at least one.
    QList<TCardColumn> columns;
    // Narrows the picker but not the list of links. It follows the company's number directly, as
    // in "= 3 AND R.ID_ARTIGO <> 12", hence the leading space.
    QString offered = {};  // " AND ..."
};

constexpr Fld::Flags HiddenKey = Fld::Hidden | Fld::Key;

bool PickAndLink(const TRelation &relation, int articleId, TGrlEdicao &owner)
{
    // All nine values go in through one arg call, which replaces the markers in a single pass, so
    // a "%" inside a fragment is not taken for a marker. That overload wants strings, which is why
    // the numbers are converted. NOT EXISTS leaves out what this article already has, so that a
    // record is not offered for a second link.
    const QString sql =
        QString(
            "SELECT R.%1, %2 FROM %3 R%4 WHERE R.ID_EMPRESA = %5%6 AND NOT EXISTS"
            " (SELECT 1 FROM %7 L WHERE L.ID_ARTIGO = %8 AND L.%9 = R.%1)")
            .arg(relation.key, relation.values, relation.table, relation.joins, QString::number(CurrentCompanyId()),
                 relation.offered, relation.linkTable, QString::number(articleId), relation.linkColumn);
    TGrlEdicao picker(&owner);
    // The key joins the columns as a hidden field because it is looked up by name among the rows
    // below.
    SetUpCardList(picker,
                  {.table = relation.table,
                   .sql = sql,
                   .title = relation.pickerTitle,
                   .flags = Cfg::Select | Cfg::KeepOpen | Cfg::ViewOnly},
                  relation.columns + QList<TCardColumn>{{{relation.key, {}, HiddenKey}}},
                  relation.columns.first().field.fieldName);
    if (picker.ShowModal() != mrOk)
        return false;

    const TListRows &rows = *picker.QueryEdicao;
    // Without marks the current row is taken, so a single record can be picked without marking it.
    const QList<int> marked = picker.MarkedRows();
    // The links of one pick belong together: Commit comes after the last insert, and an insert
    // that throws leaves before reaching it.
    TTransaction transaction;
    for (const int row : marked.isEmpty() ? QList{rows.Row()} : marked)
        InsertRow(relation.linkTable, {{"ID_EMPRESA", CurrentCompanyId()},
                                       {"ID_ARTIGO", articleId},
                                       {relation.linkColumn, rows.ValueAt(row, rows.FieldIndex(relation.key))},
                                       {relation.auditPrefix + "_NEW_USER_ID", CurrentUserCode()}});
    transaction.Commit();
    // The owner is the list of links, which shows the new rows once it has read them again after
    // the commit.
    owner.btRelerClick();
    return true;
}

void ShowRelated(const TRelation &relation, const TArticle &article, bool readOnly, QWidget *owner)
{
    // L.* brings the audit columns of the link, so the list tells who linked the record and not
    // who made the record itself. The inner join leaves out a link whose record does not exist.
    const QString sql =
        QString("SELECT L.*, %1%2 FROM %3 L JOIN %4 R ON R.%5 = L.%6%7%8 WHERE L.ID_ARTIGO = %9")
            .arg(relation.values, AuditNames(), relation.linkTable, relation.table, relation.key, relation.linkColumn,
                 relation.joins, AuditJoins("L", relation.auditPrefix), QString::number(article.id));
    // The audit columns are part of the list but are not named here, so they are not among the
    // columns shown at first.
    QStringList shown;
    for (const TCardColumn &column : relation.columns)
        shown << column.field.fieldName;
    auto *list = new TGrlEdicao(owner);
    SetUpCardList(*list,
                  {.table = relation.linkTable,
                   .sql = sql,
                   .title = relation.title,
                   .subTitle = "Artigo: " + article.reference + " - " + article.description,
                   .flags = readOnly ? Cfg::ViewOnly : Cfg::NoEdit},
                  relation.columns + AuditColumns(relation.auditPrefix), shown.first(), shown);
    // The lambda holds relation and article by reference. That works because ShowModal runs the
    // list before this function returns, while the caller's temporary relation still exists.
    list->SetEditEvents(
        {.onNew = [&](TGrlEdicao &links, const QString &) { return PickAndLink(relation, article.id, links); }});
    list->ShowModal();
}

}  // namespace

void ShowCompatibleArticles(const TArticle &article, bool readOnly, QWidget *owner)
{
    // DESCRICAO exists in several of the joined tables, so those of family, warehouse and location
    // get aliases of their own. The left joins keep articles that lack any of these. The article
    // itself is not offered. A link is stored and read in one direction: linking B to A adds B to
    // the list of A, not A to that of B.
    ShowRelated({.title = "Artigos Compativeis",
                 .pickerTitle = "Lista de Artigos ",
                 .linkTable = "ARTIGOS_COMPATIVEIS",
                 .linkColumn = "ID_ARTIGO_COMP",
                 .auditPrefix = "ARTC",
                 .table = "ARTIGOS",
                 .key = "ID_ARTIGO",
                 .values = "R.REFERENCIA, R.REFERENCIA_FORNECEDOR, R.REFERENCIA_COD_BARRAS, R.DESCRICAO,"
                           " R.DESCRICAO_ABREVIADA, FAMILIAS.DESCRICAO AS FDESCRICAO, ARMAZENS.DESCRICAO AS ADESCRICAO,"
                           " LOCALIZACOES.DESCRICAO AS LDESCRICAO, FORNECEDORES.NOME, FABRICANTES.FAB_DESCRICAO,"
                           " MODELOS.MOD_DESCRICAO",
                 .joins = " LEFT JOIN FAMILIAS ON FAMILIAS.CODIGO_FAMILIA = R.CODIGO_FAMILIA"
                          " LEFT JOIN ARMAZENS ON ARMAZENS.CODIGO_ARMAZEM = R.CODIGO_ARMAZEM"
                          " LEFT JOIN LOCALIZACOES ON LOCALIZACOES.CODIGO_LOCALIZACAO = R.CODIGO_LOCALIZACAO"
                          " LEFT JOIN FORNECEDORES ON FORNECEDORES.CODIGO_FORNECEDOR = R.CODIGO_FORNECEDOR"
                          " LEFT JOIN FABRICANTES ON FABRICANTES.FAB_ID = R.FAB_ID"
                          " LEFT JOIN MODELOS ON MODELOS.MOD_ID = R.MOD_ID",
                 .columns = {{{"REFERENCIA", "Referênc.Interna"}},
                             {{"REFERENCIA_FORNECEDOR", "Referênc.Fornec."}},
                             {{"REFERENCIA_COD_BARRAS", "Ref.Cód.Barras"}},
                             {{"DESCRICAO", "Descrição", {}, 30}},
                             {{"DESCRICAO_ABREVIADA", "Descrição Abrev.", {}, 15}},
                             {{"FDESCRICAO", "Família", {}, 25}},
                             {{"ADESCRICAO", "Armazém"}},
                             {{"LDESCRICAO", "Localização"}},
                             {{"NOME", "Fornecedor", {}, 20}},
                             {{"FAB_DESCRICAO", "Fabricante"}},
                             {{"MOD_DESCRICAO", "Modelo"}}},
                 .offered = " AND R.ID_ARTIGO <> " + QString::number(article.id)},
                article, readOnly, owner);
}

void ShowArticlePublications(const TArticle &article, bool readOnly, QWidget *owner)
{
    // Nothing is set for offered, so publications that are not active can be picked too; the
    // column "Ativa" tells them apart.
    ShowRelated({.title = "Publicações Técnicas ",
                 .pickerTitle = "Lista de Publicações Técnicas",
                 .linkTable = "ARTIGOS_PUBLIC_TECNICAS",
                 .linkColumn = "ID_PUBLIC_TECNICAS",
                 .auditPrefix = "ARTPT",
                 .table = "PUBLIC_TECNICAS",
                 .key = "ID_PUBLIC_TECNICAS",
                 .values = "R.CODIGO, R.DESCRICAO, R.LOCALIZACAO, R.PBT_ATIVO, FABRICANTES.FAB_DESCRICAO",
                 .joins = " LEFT JOIN FABRICANTES ON FABRICANTES.FAB_ID = R.FAB_ID",
                 .columns = {{{"CODIGO", "Código"}},
                             {{"DESCRICAO", "Descrição", Fld::Stretch, 30}},
                             {{"FAB_DESCRICAO", "Fabricante", {}, 25}},
                             {{"LOCALIZACAO", "Localização", Fld::FilePath, 30}},
                             {{"PBT_ATIVO", "Ativa", {}, 5, YesNoWords}}}},
                article, readOnly, owner);
}
