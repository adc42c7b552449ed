/*
 * Lets the user find articles kept in batches and move their quantities between the undistributed
 * stock and the batches. A search fills the upper grid, its current row decides which batches the
 * lower grid lists, and the marked batches decide which buttons are enabled. The button handlers
 * take their keys from the grids without checking them again, so they depend on EnableButtons.
 * After an operation the articles are read again with the last search, which keeps the grids in
 * step with the database.
 */
#include "purchases/batches/distlotesdlg.h"

#include "documents/amounts.h"
#include "frame/data/batchname.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/start/session.h"
#include "masterdata/articles/batches.h"
#include "platform/forms/keys.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/mask.h"
#include "platform/text/typed.h"

static const char *const QuantityMask = "0.#####";

// The captions fill the combo box in this order and Search uses its index to find the column, so
// both must come from this one table. The prefix A is the alias of ARTIGOS in the inner query of
// Carrega_Artigos.
static const struct
{
    const char *caption;
    const char *column;
} SearchFields[] = {{"Referência Interna", "A.REFERENCIA"},
                    {"Referência Fornecedor", "A.REFERENCIA_FORNECEDOR"},
                    {"Referência Cód.Barras", "A.REFERENCIA_COD_BARRAS"},
                    {"Descrição", "A.DESCRICAO"}};

// The condition on article 0 keeps the first list empty until the user searches. The controls are
// connected before that first load, so that a change of row in it already reaches Carrega_Lotes.
TDistLotesDlg::TDistLotesDlg(QWidget *owner) : TGrlForm(owner), m_searched(" AND A.ID_ARTIGO = 0")
{
    setWindowTitle("Distribuição de Lotes");
    BuildLayout();
    SetUpControls();
    ConnectControls();
    Carrega_Artigos();
    FPesquisa->setFocus();
    resize(940, 640);
}

void TDistLotesDlg::BuildLayout()
{
    SetLayout(Column{
        Row{"Pesquisa:", Pesquisa, Fill(FPesquisa), btAtualizar, chkQtDistrib},
        "Artigos com lotes",
        Fill(DBGrid1),
        Row{ADD, TRANSFERIR, KILL, Stretch},
        "Lotes do artigo",
        Fill(DBGrid2),
        Row{NEW, PROP, Stretch, btFechar},
    });
}

void TDistLotesDlg::SetUpControls()
{
    for (const auto &field : SearchFields)
        Pesquisa->addItem(field.caption);
    DBGrid1->SetColumns("ID_ARTIGO", {{"REFERENCIA", "Referência Inter.", 15},
                                      {.field = "DESCRICAO", .caption = "Descrição", .stretch = true},
                                      {"DESC_LOTES", "Tipo de Lote", 22},
                                      {"STOCK_EXISTENTE", "Qtd. exist.", 10, QuantityMask},
                                      {"SUMDIFQTD", "Qtd.por dist.", 10, QuantityMask},
                                      {"UNIDADE", "Un.", 4}});
    DBGrid1->SetEmptyText("Escreva o que procura e prima Enter. Sem texto, aparecem todos os artigos com lotes.");
    DBGrid2->SetColumns("ID_LOTES_DUMP", {{"REFERENCIA_LOTE", "Referência", 15},
                                          {.field = "LOTE_ALL", .caption = "Propriedades do Lote", .stretch = true},
                                          {"ARMAZEM", "Armazêm", 14},
                                          {"LOCALIZACAO", "Localização", 14},
                                          {"LOTE_QTD", "Qtd.", 10, QuantityMask},
                                          {"UNIDADE", "Un.", 4}});
    DBGrid2->SetMultiSelect(true);
    const std::pair<QPushButton *, const char *> glyphs[] = {
        {btAtualizar, "refresh"}, {ADD, "down"},     {TRANSFERIR, "up"}, {KILL, "void"}, {NEW, "new"},
        {PROP, "edit"},           {btFechar, "exit"}};
    for (const auto &[button, glyph] : glyphs)
        LoadResGlyph(button, glyph);
    TRANSFERIR->setToolTip(
        "Do lote para a quantidade por distribuir.\nCom dois lotes marcados (Ctrl), do primeiro para o segundo.");
    SetModalResult(btFechar, mrOk);
}

void TDistLotesDlg::ConnectControls()
{
    FPesquisa->installEventFilter(this);
    // What was typed for one field is of no use for another, so choosing a field empties the text.
    connect(Pesquisa, &QComboBox::activated, FPesquisa, &QLineEdit::clear);
    connect(btAtualizar, &QPushButton::clicked, this, &TDistLotesDlg::Search);
    connect(chkQtDistrib, &QCheckBox::toggled, this, &TDistLotesDlg::Search);
    connect(DBGrid1, &TRowsGrid::RowChanged, this, &TDistLotesDlg::Carrega_Lotes);
    connect(DBGrid2, &TRowsGrid::RowChanged, this, &TDistLotesDlg::EnableButtons);
    connect(DBGrid2->selectionModel(), &QItemSelectionModel::selectionChanged, this, &TDistLotesDlg::EnableButtons);
    connect(DBGrid2, &TRowsGrid::doubleClicked, PROP, &QPushButton::click);
    connect(ADD, &QPushButton::clicked, this, &TDistLotesDlg::Distribute);
    connect(TRANSFERIR, &QPushButton::clicked, this, &TDistLotesDlg::Transfer);
    connect(KILL, &QPushButton::clicked, this, &TDistLotesDlg::CancelQuantity);
    connect(NEW, &QPushButton::clicked, this, &TDistLotesDlg::NewBatch);
    connect(PROP, &QPushButton::clicked, this, &TDistLotesDlg::EditBatch);
}

// Entering the search field empties it for a new search, and Enter starts the search. Returning
// true ends the key press here, so it does not go on to the field or to a default button of the
// form.
bool TDistLotesDlg::eventFilter(QObject *object, QEvent *event)
{
    if (IsEntered(event))
        FPesquisa->clear();
    if (event->type() != QEvent::KeyPress || !IsEnter(static_cast<QKeyEvent *>(event)))
        return TGrlForm::eventFilter(object, event);
    Search();
    return true;
}

void TDistLotesDlg::Search()
{
    // The condition and its parameters stay in members because the text is cleared on the next
    // entry, while later reloads must still show the same articles.
    m_searched = BeginsWith(SearchFields[Pesquisa->currentIndex()].column, FPesquisa->text(), m_searchParams);
    // Replaces the hint set in SetUpControls, since from now on an empty list means that nothing
    // was found.
    DBGrid1->SetEmptyText("Nenhum artigo com lotes corresponde à pesquisa.");
    Carrega_Artigos();
    // With no article found the cursor goes back to the text to try again, otherwise to the list.
    BringForward(DBGrid1->Key() == 0 ? static_cast<QWidget *>(FPesquisa) : DBGrid1);
}

// Reads the articles that meet m_searched and passes the current key along, so that the grid can
// stay on it. The batch type comes from the highest ID_LOTE among the active batches. An article
// without active batches still appears, through the left join, but with no ID_LOTES, and that
// disables NEW.
void TDistLotesDlg::Carrega_Artigos()
{
    const TWaitCursor wait;
    m_searchParams["EMPRESA"] = CurrentCompanyId();
    // The inner query exists so that the outer one can filter on SUMDIFQTD, a calculated column,
    // by its name. ID_ARTIGO ends the sorting so that articles with equal descriptions keep a
    // fixed order.
    DBGrid1->Show(
        "SELECT S.REFERENCIA, S.DESCRICAO, C.DESC_LOTES, S.STOCK_EXISTENTE, S.SUMDIFQTD, U.UNIDADE,"
        " S.ID_ARTIGO, C.ID_LOTES"
        " FROM (SELECT A.ID_ARTIGO, A.REFERENCIA, A.DESCRICAO, A.STOCK_EXISTENTE, A.CODIGO_UNIDADE,"
        " (SELECT MAX(L.ID_LOTE) FROM LOTES_DUMP L WHERE L.ID_ARTIGO = A.ID_ARTIGO AND L.ACTIVO = 'S')"
        " AS ID_LOTE, "
            + UndistributedStock() + " AS SUMDIFQTD FROM ARTIGOS A"
            + " WHERE A.LOTE = 'S' AND A.ACTIVO = 'S' AND A.ID_EMPRESA = :EMPRESA" + m_searched + ") S"
            + " LEFT JOIN LOTES_CAB C ON C.ID_LOTES = S.ID_LOTE"
            + " LEFT JOIN UNIDADES U ON U.ID_UNIDADE = S.CODIGO_UNIDADE"
            + (chkQtDistrib->isChecked() ? " WHERE S.SUMDIFQTD > 0" : "")
            + " ORDER BY S.DESCRICAO COLLATE WIN_PTBR, S.ID_ARTIGO",
        m_searchParams, DBGrid1->Key());
}

void TDistLotesDlg::Carrega_Lotes()
{
    DBGrid2->SetEmptyText(DBGrid1->Key() == 0 ? "Nenhum artigo selecionado." : "O artigo não tem lotes ativos.");
    // NOME is read along but has no column in the grid; NameOf takes it from here for the
    // questions.
    DBGrid2->Show(
        "SELECT L.REFERENCIA_LOTE, L.LOTE_ALL, R.DESCRICAO AS ARMAZEM, C.DESCRICAO AS LOCALIZACAO, L.LOTE_QTD,"
        " U.UNIDADE, L.ID_LOTES_DUMP, "
            + QString(BatchName) + " AS NOME FROM LOTES_DUMP L JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO"
            + " LEFT JOIN ARMAZENS R ON R.CODIGO_ARMAZEM = L.LOTE_ARMAZEM"
            + " LEFT JOIN LOCALIZACOES C ON C.CODIGO_LOCALIZACAO = L.LOTE_LOCALIZACAO"
            + " LEFT JOIN UNIDADES U ON U.ID_UNIDADE = A.CODIGO_UNIDADE"
            + " WHERE L.ID_ARTIGO = :ARTIGO AND L.ACTIVO = 'S'"
            + " ORDER BY L.LOTE_ALL COLLATE WIN_PTBR, L.ID_LOTES_DUMP",
        {{"ARTIGO", DBGrid1->Key()}}, DBGrid2->Key());
}

// Distributing needs exactly one marked batch and a positive stock and undistributed quantity.
// Transferring takes one or two marked batches, of which the first must hold something; the count
// is tested first, so first() is not called on an empty list. PROP goes by the current row and not
// by the marks.
void TDistLotesDlg::EnableButtons()
{
    const TQuery &article = *DBGrid1->Rows;
    const QList<int> batches = DBGrid2->MarkedKeys();
    const bool one = batches.size() == 1;
    ADD->setEnabled(one && article.Value("STOCK_EXISTENTE").toDouble() > 0
                    && article.Value("SUMDIFQTD").toDouble() > 0);
    TRANSFERIR->setEnabled((one || batches.size() == 2)
                           && DBGrid2->ValueOf(batches.first(), "LOTE_QTD").toDouble() > 0);
    KILL->setEnabled(one);
    NEW->setEnabled(article.Value("ID_LOTES").toInt() != 0);
    PROP->setEnabled(DBGrid2->Key() != 0);
}

QString TDistLotesDlg::NameOf(int batch) const
{
    return DBGrid2->ValueOf(batch, "NOME").toString();
}

// Moves undistributed stock into the one marked batch. If nothing is free for it and some batches
// are below zero, nothing is moved: the user is told which they are and is taken to the one that
// lacks most.
void TDistLotesDlg::Distribute()
{
    const int article = DBGrid1->Key();
    const int batch = DBGrid2->MarkedKeys().first();
    const long double free = DistributableQuantity(article, batch);
    const std::vector<TOverdrawnBatch> overdrawn = OverdrawnBatches(article);
    if (free <= 0 && !overdrawn.empty()) {
        TWindowAsk(this).Tell("Não há quantidade para o lote \"" + NameOf(batch) + "\"." + OverdrawnText(overdrawn)
                                  + "\r\rO lote a repor fica selecionado: use de novo \"Distribuir Qtd\".",
                              TAsk::Tone::Information);
        Carrega_Artigos();
        DBGrid2->clearSelection();
        // OverdrawnBatches sorts by quantity, so the front one is the most negative: -5 comes
        // before -2.
        DBGrid2->GoToKey(overdrawn.front().id);
        return;
    }
    AskAndMove(
        QString("Esta operação vai transferir a quantidade por distribuir do artigo \"%1\" para o Lote \"%2\".\r\r"
                "Deseja Continuar?")
            .arg(DBGrid1->Rows->DisplayText("DESCRICAO"), NameOf(batch)),
        // Where there is nothing, the refusal of the whole quantity says why.
        Undistributed, batch, free > 0 ? free : DBGrid1->Rows->Value("SUMDIFQTD").toDouble());
}

void TDistLotesDlg::Transfer()
{
    const QList<int> batches = DBGrid2->MarkedKeys();
    const int from = batches.first();
    // With one batch marked there is no second entry and the target becomes Undistributed. Marks
    // on 12 and 15 move from 12 to 15; a mark on 12 alone moves from 12 back to the article.
    const int to = batches.value(1, Undistributed);
    AskAndMove(QString("Esta operação vai transferir a quantidade do Lote \"%1\" para o %2 \"%3\".\rDeseja Continuar?")
                   .arg(NameOf(from), to == Undistributed ? "artigo" : "Lote",
                        to == Undistributed ? DBGrid1->Rows->DisplayText("DESCRICAO") : NameOf(to)),
               from, to, DBGrid2->ValueOf(from, "LOTE_QTD").toDouble());
    // Marking again is only for a pair. The source is marked before the target, because Transfer
    // reads the direction from the order of the marks.
    if (to == Undistributed)
        return;
    // Ready for another transfer the same way.
    DBGrid2->clearSelection();
    DBGrid2->MarkKey(from);
    DBGrid2->MarkKey(to);
}

// A failure is a refusal too, so that the next attempt knows of this one.
static TVerdict Move(TBatchMove &move, std::optional<long double> quantity)
{
    if (!quantity)
        return TRefusal{"Valor inválido em \"Quantidade\""};
    try {
        return MoveBetweenBatches(move, *quantity);
    } catch (const EDatabaseError &error) {
        return TRefusal{"Erro ao guardar a transferência.\r\r" + error.Text()};
    }
}

// Asks again, with what was typed, until the quantity is taken or the user gives up.
void TDistLotesDlg::AskAndMove(const QString &question, int from, int to, long double proposed)
{
    TWindowAsk ask(this);
    // One move serves all attempts, so that what MoveBetweenBatches notes about a broken
    // connection is still there at the next try. Made inside the loop, it would forget this and
    // the quantity could be moved twice.
    TBatchMove move{DBGrid1->Key(), from, to};
    std::optional<QString> typed = FormatMask("0.######", proposed);
    // Input returns nothing when the user gives up, which ends the loop; otherwise the text
    // becomes the proposal of the next round.
    while ((typed = ask.Input(question, *typed))) {
        const TVerdict refusal = Move(move, ReadNumber(*typed));
        if (!refusal)
            break;
        ShowRefusal(*refusal);
    }
    // Only the earlier quantity was stored in this case, even if another was typed in the last
    // round, so the user has to be told.
    if (move.storedBefore)
        ask.Tell("A transferência ficou guardada na tentativa anterior, tal como estava então.",
                 TAsk::Tone::Information);
    // Also after giving up, since a failed attempt may have been stored all the same.
    Carrega_Artigos();
}

// One button with two meanings: a batch with more than zero is emptied, and one with zero or less,
// such as -2, is made inactive. The choice rests on the grid's value, so DeactivateBatch looks at
// the quantity again under the lock.
void TDistLotesDlg::CancelQuantity()
{
    const int batch = DBGrid2->MarkedKeys().first();
    const bool holds = DBGrid2->ValueOf(batch, "LOTE_QTD").toDouble() > 0;
    if (!TWindowAsk(this).Confirm(
            holds ? "Esta operação vai transferir a quantidade deste lote para a quantidade a distribuir.\r\r"
                    "Deseja Continuar?"
                  : "Inativar lote?",
            TAsk::Preset::No))
        return;
    if (const TVerdict refusal = (holds ? EmptyBatch : DeactivateBatch)(DBGrid1->Key(), batch))
        ShowRefusal(*refusal);
    Carrega_Artigos();
}

void TDistLotesDlg::NewBatch()
{
    if (!TWindowAsk(this).Confirm("Deseja Criar um Novo Lote?"))
        return;
    TPropLoteDlg properties(BlankBatch(DBGrid1->Key()), TPropLoteDlg::Mode::WithQuantity, this);
    if (properties.ShowModal() != mrOk)
        return;
    // The new batch must be in the grid before GoToKey can find it. Its key was set by SaveBatch
    // while the dialog was open.
    Carrega_Artigos();
    DBGrid2->GoToKey(properties.Batch().id);
}

void TDistLotesDlg::EditBatch()
{
    // Read from the table and not from the grid, so that the dialog starts from what is stored
    // now. If the row is gone no dialog opens, and the reload below updates the lists.
    if (const auto loaded = LoadBatch(DBGrid2->Key()))
        TPropLoteDlg(*loaded, TPropLoteDlg::Mode::PropertiesOnly, this).ShowModal();
    Carrega_Artigos();
}
