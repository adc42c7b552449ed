/*
 * Runs a window for finding stocked articles, correcting batch quantities and printing stock
 * listings. Enter in a search box sets a column and a pattern, from which LoadArticles builds the
 * upper grid's query; the row chosen there decides which batches LoadBatches puts below. A
 * quantity typed for a batch goes through CorrectBatch, which may ask first and then has both
 * grids agree with the database again. m_batchesOf ties the batch lines to their article, and can
 * differ from the upper grid's row while a line is still being submitted.
 */
#include "reports/stock/inventarioglobaldlg_s.h"

#include "frame/data/batchname.h"
#include "frame/forms/glyphs.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "masterdata/articles/article.h"
#include "masterdata/articles/batches.h"
#include "masterdata/articles/lists/articleslist.h"
#include "platform/forms/keys.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/mask.h"
#include "platform/text/text1252.h"
#include "reports/stock/stocklistings.h"
#include "screens/list/grledicao.h"

#include <QHeaderView>

// The place of LOTE_QTD among the columns given in SetUpGrids, counted from 0.
static constexpr int BatchQuantityColumn = 1;
// If each of 100 characters needed an escape sign, the pattern would have 200, and 201 with its
// closing %, which still fits the VARCHAR(255) in LoadArticles.
static constexpr int SearchSize = 100;

TInventarioGlobalDlg_S::TInventarioGlobalDlg_S(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Distribuição de stock");
    BuildLayout();
    SetUpGrids();
    SetUpPrintMenu();
    ConnectControls();
    // Nothing has been sought yet, so this leaves the grid with its hint, hides the batches and
    // disables printing.
    LoadArticles();
    FReferencia->setFocus();
    resize(960, 660);
}

void TInventarioGlobalDlg_S::BuildLayout()
{
    SetLayout(Column{
        Grid{{"Referência:", FReferencia, "Ref.Cód.Barras:", FCodBarras, "Descrição:", FDescricao},
             {"Família:", FFamilia, "Armazém:", FArmazem, "Localiz.:", FLocalizacao}},
        Fill(DBGridArtigos, 3),
        lbLotes,
        Fill(DBGridLotes, 2),
        Row{chkPositivo, chkLotes, Stretch, btImprimir, btFechar},
    });
    LoadResGlyph(btImprimir, "print");
    LoadResGlyph(btFechar, "exit");
}

void TInventarioGlobalDlg_S::SetUpGrids()
{
    // SortBy receives a column's number and LoadArticles uses it as an index into its orders, so
    // both lists must keep the same sequence.
    DBGridArtigos->SetColumns("ID_ARTIGO", {{"REFERENCIA", "Referência", 15},
                                            {.field = "DESCRICAO", .caption = "Descrição", .stretch = true},
                                            {"STOCK_EXISTENTE", "Stock exist.", 10, StockMask},
                                            {"LDESCRICAO", "Localização", 15},
                                            {"ADESCRICAO", "Armazém", 15}});
    DBGridArtigos->SetEmptyText("Escreva o que procura numa das caixas e prima Enter. Sem texto, aparecem todos.");
    DBGridArtigos->horizontalHeader()->setSortIndicatorShown(true);
    m_batches->SetColumns({
        {.typed = {.name = "LOTE_ALL", .stretch = true}, .caption = "Propriedades do Lote", .readOnly = true},
        {{"LOTE_QTD", 10, "0.######"}, "Stock"},
        {.typed = {"LOCALIZACAO", 15}, .caption = "Localização", .readOnly = true},
        {.typed = {"ARMAZEM", 15}, .caption = "Armazém", .readOnly = true},
    });
    m_batches->onSubmit = [this](const TParams &batch, const TParams &before) { return CorrectBatch(batch, before); };
    // Enter stores the quantity and goes to the one below, so that batches can be counted
    // downwards without the mouse. When the line is refused, the cell stays where it is.
    DBGridLotes->onEnter = [this](const QModelIndex &cell) {
        if (DBGridLotes->Submit())
            DBGridLotes->GoTo(cell.row() + 1, BatchQuantityColumn);
        return true;
    };
}

void TInventarioGlobalDlg_S::SetUpPrintMenu()
{
    const std::pair<QString, TStockListing> listings[] = {{"Existente", TStockListing::Existing},
                                                          {"Existente Valorizado", TStockListing::Valued},
                                                          {"Existente / Inventário", TStockListing::ForCounting},
                                                          {"Exist.Valoriz.+ Consign.", TStockListing::WithConsigned}};
    for (const auto &listing : listings) {
        QAction *entry = mnImprimir->addAction(listing.first, this, [this, listing] {
            // A quantity still being typed is submitted before printing; if it is refused, nothing
            // is printed.
            if (DBGridLotes->Submit())
                PrintStockListing(listing.second, "Stock - " + listing.first, *DBGridArtigos->Rows);
        });
        entry->setEnabled(listing.second != TStockListing::WithConsigned || MenuItemEnabled("Consignaes2"));
    }
    btImprimir->setMenu(mnImprimir);
}

void TInventarioGlobalDlg_S::ConnectControls()
{
    for (QLineEdit *box : m_searchColumns.keys()) {
        box->setMaxLength(box == FReferencia ? TArticle::ReferenceSize : SearchSize);
        // The filter gives the boxes their Enter key and empties them when one is entered.
        box->installEventFilter(this);
    }
    DBGridArtigos->installEventFilter(this);
    for (QCheckBox *filter : {chkPositivo, chkLotes})
        connect(filter, &QCheckBox::toggled, this, &TInventarioGlobalDlg_S::LoadArticles);
    connect(DBGridArtigos, &TRowsGrid::TitleClicked, this, &TInventarioGlobalDlg_S::SortBy);
    connect(DBGridArtigos, &TRowsGrid::doubleClicked, this, &TInventarioGlobalDlg_S::OpenArticle);
    // Reloading the list on the same article also ends here and must not disturb the batches. If
    // another article was clicked during an edit, the line is submitted first; when that is
    // refused, the old article's batches stay so the entry can be put right.
    connect(DBGridArtigos, &TRowsGrid::RowChanged, this, [this] {
        // A click on another article comes before the batch's grid hears that it was left.
        if (DBGridArtigos->Key() != m_batchesOf && (m_batches->EditedRow() < 0 || DBGridLotes->Submit()))
            LoadBatches();
    });
    SetModalResult(btFechar, mrOk);
}

bool TInventarioGlobalDlg_S::eventFilter(QObject *object, QEvent *event)
{
    auto *box = qobject_cast<QLineEdit *>(object);
    if (event->type() == QEvent::KeyPress && IsEnter(static_cast<QKeyEvent *>(event))) {
        // Enter in a box searches by that box; in the grid it goes to the next article. Returning
        // true keeps the key from being handled a second time.
        box ? Search(box) : DBGridArtigos->Rows->Next();
        return true;
    }
    // Only one criterion counts at a time, so entering any box empties them all. The list stays,
    // because it depends on m_searchColumn and m_pattern and not on the boxes.
    if (box && IsEntered(event)) {
        for (QLineEdit *each : m_searchColumns.keys())
            each->clear();
    }
    return TGrlForm::eventFilter(object, event);
}

void TInventarioGlobalDlg_S::Search(QLineEdit *box)
{
    m_searchColumn = m_searchColumns[box];
    // Escaping must come before the replacement, or the % made from the user's * would be escaped
    // too. "AB*12" becomes "AB%12%": it begins with AB and has 12 somewhere later. An empty box
    // gives "%".
    m_pattern = LikeEscaped(StorableText(box->text())).replace('*', '%') + '%';
    DBGridArtigos->SetEmptyText("Nenhum artigo corresponde à pesquisa.");
    LoadArticles();
    // The handler of RowChanged passes over an unchanged article, so the batches are read here
    // even when the search ends on the same one, or again on none.
    LoadBatches();
    if (DBGridArtigos->Key() != 0)
        DBGridArtigos->setFocus();
    box->selectAll();
}

void TInventarioGlobalDlg_S::SortBy(int field)
{
    // Must be worked out before m_sortField changes. The first click on column 2 sorts it
    // ascending, the second descending, the third ascending again.
    m_descending = field == m_sortField && !m_descending;
    m_sortField = field;
    LoadArticles();
}

void TInventarioGlobalDlg_S::LoadArticles()
{
    static const char *const orders[] = {"A.REFERENCIA", "A.DESCRICAO COLLATE WIN_PTBR", "A.STOCK_EXISTENTE",
                                         "C.DESCRICAO COLLATE WIN_PTBR", "R.DESCRICAO COLLATE WIN_PTBR"};
    const TWaitCursor wait;
    // Before the first search the condition asks for key 0, which stands for no article in this
    // window.
    QString where = m_searchColumn.isEmpty()
                        ? "A.ID_ARTIGO = 0"
                        : m_searchColumn + " COLLATE WIN_PTBR LIKE CAST(:PADRAO AS VARCHAR(255)) ESCAPE '\\'";
    // Or what is typed next would be written to another article's batch.
    const int counted = DBGridLotes->isAncestorOf(focusWidget()) ? m_batchesOf : 0;
    // The small margin keeps remainders of decimal arithmetic from counting as stock. An article
    // whose only batch is corrected from 3 to 0 would drop out at the next reload; :CONTADO holds
    // it while the focus is in its batches.
    if (chkPositivo->isChecked())
        where += " AND (A.STOCK_EXISTENTE > 0.000001 OR A.ID_ARTIGO = :CONTADO)";
    if (chkLotes->isChecked())
        where += " AND A.LOTE = 'S'";
    lbLotes->setVisible(chkLotes->isChecked());
    DBGridLotes->setVisible(chkLotes->isChecked());
    // FAMILIAS is joined only for the search by family. The cost price has no column in the grid
    // but goes along in the rows handed to the listings. The key at the end of the order keeps
    // equal values in a fixed sequence.
    DBGridArtigos->Show(
        "SELECT A.REFERENCIA, A.DESCRICAO, A.STOCK_EXISTENTE, C.DESCRICAO AS LDESCRICAO,"
        " R.DESCRICAO AS ADESCRICAO, A.ID_ARTIGO, A.ULTIMO_PRECO_CUSTO1 FROM ARTIGOS A"
        " LEFT JOIN LOCALIZACOES C ON C.CODIGO_LOCALIZACAO = A.CODIGO_LOCALIZACAO"
        " LEFT JOIN ARMAZENS R ON R.CODIGO_ARMAZEM = A.CODIGO_ARMAZEM"
        " LEFT JOIN FAMILIAS F ON F.CODIGO_FAMILIA = A.CODIGO_FAMILIA"
        " WHERE A.ID_EMPRESA = :EMPRESA AND A.ACTIVO = 'S' AND A.MOVIMENTA_STOCK = 'S' AND "
            + where + " ORDER BY " + orders[m_sortField] + (m_descending ? " DESC" : "") + ", A.ID_ARTIGO",
        {{"EMPRESA", CurrentCompanyId()}, {"PADRAO", m_pattern}, {"CONTADO", counted}}, DBGridArtigos->Key());
    DBGridArtigos->horizontalHeader()->setSortIndicator(m_sortField,
                                                        m_descending ? Qt::DescendingOrder : Qt::AscendingOrder);
    btImprimir->setEnabled(DBGridArtigos->Key() != 0);
}

void TInventarioGlobalDlg_S::LoadBatches()
{
    const int article = DBGridArtigos->Key();
    // The exchange stores the new article and compares it with the former one. The same article
    // keeps its row, another starts at 0; the maximum turns the -1 of a missing current cell into
    // 0.
    const int row = std::exchange(m_batchesOf, article) == article ? std::max(0, DBGridLotes->currentIndex().row()) : 0;
    DBGridLotes->SetEmptyText(m_batchesOf == 0 ? "Nenhum artigo selecionado." : "O artigo não tem lotes ativos.");
    m_batches->Show(
        ReadRows(QString("SELECT ") + BatchName
                     + " AS LOTE_ALL, L.LOTE_QTD, C.DESCRICAO AS LOCALIZACAO, R.DESCRICAO AS ARMAZEM, L.ID_LOTES_DUMP"
                     + " FROM LOTES_DUMP L LEFT JOIN LOCALIZACOES C ON C.CODIGO_LOCALIZACAO = L.LOTE_LOCALIZACAO"
                     + " LEFT JOIN ARMAZENS R ON R.CODIGO_ARMAZEM = L.LOTE_ARMAZEM"
                     + " WHERE L.ID_ARTIGO = :ARTIGO AND L.ID_ARTIGO > 0 AND L.ACTIVO = 'S'"
                     + " ORDER BY L.LOTE_ALL COLLATE WIN_PTBR, L.ID_LOTES_DUMP",
                 {{"ARTIGO", m_batchesOf}}));
    // If row 4 was current and only 3 batches are left, the last one, row 2, is taken.
    DBGridLotes->setCurrentIndex(m_batches->index(std::min(row, m_batches->rowCount() - 1), BatchQuantityColumn));
}

// The stock becomes the sum of the batches, which takes more than the user has typed where some of it is in none.
bool TInventarioGlobalDlg_S::ConfirmNewStock(const TBatchCount &count)
{
    // With nothing outside the batches, the stock changes by just what the user typed, so there is
    // nothing to ask.
    if (count.undistributed == 0)
        return true;
    // With 12 in stock, 10 of them in batches, and a batch corrected from 4 to 5, the message
    // names 12, 10 and a new stock of 10 - 4 + 5 = 11. A negative difference means the batches
    // hold more than the stock, so the warning about losing the rest is left out.
    const long double inBatches = QuantityInBatches(count.article);
    return TWindowAsk(this).Confirm(
        QString("O artigo tem %1 em stock, mas %2 nos lotes. Com esta correção, o stock passa a ser a soma dos lotes:"
                " %3.\r\r%4Continuar?")
            .arg(FormatMask(StockMask, inBatches + count.undistributed), FormatMask(StockMask, inBatches),
                 FormatMask(StockMask, inBatches - count.held + count.counted),
                 count.undistributed > 0 ? "O que não está em nenhum lote perde-se. Para o manter, reparta-o primeiro"
                                           " em \"Distribuição de Lotes\".\r\r"
                                         : ""),
        TAsk::Preset::No);
}

// Takes the article from m_batchesOf, not from the upper grid, which may already stand on the
// article the user clicked next.
TVerdict TInventarioGlobalDlg_S::CorrectBatch(const TParams &batch, const TParams &before)
{
    const TBatchCount count{.article = m_batchesOf,
                            .batch = batch["ID_LOTES_DUMP"].toInt(),
                            .counted = batch["LOTE_QTD"].toDouble(),
                            .held = before["LOTE_QTD"].toDouble(),
                            .undistributed = UndistributedQuantity(m_batchesOf)};
    // A No from the user becomes a refusal without text, so the line is turned down and CountBatch
    // is not called.
    const TVerdict refusal = ConfirmNewStock(count) ? CountBatch(count) : TRefusal{};
    // Not while the grid is submitting its line.
    QMetaObject::invokeMethod(this, &TInventarioGlobalDlg_S::LoadArticles, Qt::QueuedConnection);
    // Reads the stored quantities back, so that the refused one does not stay on screen.
    if (refusal)
        LoadBatches();
    return refusal;
}

void TInventarioGlobalDlg_S::OpenArticle()
{
    if (!MenuItemEnabled("Artigos1")) {
        ShowRefusal({"Utilizador sem acesso á opção de menu."});
        return;
    }
    auto *list = new TGrlEdicao(this);
    SetUpArticlesList(*list);
    list->SetEditFldCond("ID_ARTIGO", DBGridArtigos->Key(), DBGridArtigos->Key());
    list->ShowModal();
    // The article may have been changed in the list. The batches need their own call, as an
    // unchanged article does not reload them.
    LoadArticles();
    LoadBatches();
}
