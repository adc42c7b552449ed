/*
 * Lists the articles that are assembled before the sale and composes or decomposes a quantity of
 * the selected one. The dialog is in one of two states, held in m_operation: empty while an
 * article is being searched for, set while a quantity is being asked. AskQuantity enters the
 * second state, and Run, Cancel or Esc leads back through SetOperation, which alone switches the
 * controls. The stock itself is changed by PostComposing.
 */
#include "purchases/composing/compordecompordlg.h"

#include "documents/posting.h"
#include "frame/data/batchname.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/start/session.h"
#include "masterdata/articles/card/fichaartigodlg.h"
#include "masterdata/cards/cardlist.h"
#include "platform/forms/keys.h"
#include "platform/text/mask.h"
#include "printing/preview/grlimpres.h"

static const char *const QuantityMask = "0.#####";

// The condition for the articles A that are assembled before the sale.
static QString Composites()
{
    // Begins with WHERE, so it has to follow the joins directly, and further conditions are
    // appended with AND. It is used both for the grid and for the printed list.
    return QString(" WHERE A.ID_EMPRESA = %1 AND A.ACTIVO = 'S' AND A.COMPOSTO = 'S' AND A.TIPO_COMPOSTO < %2")
        .arg(CurrentCompanyId())
        .arg(int(TComposite::AtSale));
}

TComporDecomporDlg::TComporDecomporDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Composição / decomposição de artigos compostos antes da venda");
    BuildLayout();
    SetUpControls();
    ConnectControls();
    // Ends in SetOperation, which hides the quantity group and sets the buttons for the first
    // time.
    ListComposites();
    edPesquisa->setFocus();
    resize(860, 580);
}

void TComporDecomporDlg::BuildLayout()
{
    SetLayout(Column{
        Row{"Pesquisa:", cbPesquisa, Fill(edPesquisa)},
        "Artigos compostos existentes:",
        Fill(DBGrid1),
        Group{gbQuantidade,
              Row{"Quant. Máxima", lbMaximo, Space(24), "Quantidade", edQuantidade, Stretch, btIniciar, btCancelar},
              lbLotes},
        Row{btCompor, btDecompor, btComposicao, Stretch, btFechar},
    });
}

void TComporDecomporDlg::SetUpControls()
{
    // The second argument is the column that ListComposites searches in.
    cbPesquisa->addItem("REFERÊNCIA", "A.REFERENCIA");
    cbPesquisa->addItem("DESCRIÇÃO", "A.DESCRICAO");
    DBGrid1->SetColumns("ID_ARTIGO", {{"REFERENCIA", "Referência", 15},
                                      {.field = "DESCRICAO", .caption = "Descrição", .stretch = true},
                                      {"STOCK_MINIMO", "Stock Mín.", 8, QuantityMask},
                                      {"STOCK_MAXIMO", "Stock Max.", 8, QuantityMask},
                                      {"STOCK_EXISTENTE", "Stock Existente", 8, QuantityMask},
                                      {"UNIDADE", "Unidade", 6}});
    lbMaximo->setStyleSheet("font-weight: 600");
    lbLotes->setWordWrap(true);
    edQuantidade->SetMask(ComposingMask);
    const std::pair<QPushButton *, const char *> glyphs[] = {{btCompor, "production"}, {btDecompor, "undo"},
                                                             {btComposicao, "list"},   {btFechar, "exit"},
                                                             {btIniciar, "ok"},        {btCancelar, "cancel"}};
    for (const auto &[button, glyph] : glyphs)
        LoadResGlyph(button, glyph);
    SetModalResult(btFechar, mrOk);
}

void TComporDecomporDlg::ConnectControls()
{
    // Clearing a text that wasn't empty emits textChanged, and through the next connection the
    // list is shown unfiltered again. This is why that one listens to textChanged and not to
    // textEdited, which stays silent when code changes the text.
    connect(cbPesquisa, &QComboBox::activated, edPesquisa, &QLineEdit::clear);
    connect(edPesquisa, &QLineEdit::textChanged, this, &TComporDecomporDlg::ListComposites);
    connect(DBGrid1, &TRowsGrid::doubleClicked, this, [this] { ShowArticleCard({.key = DBGrid1->Key()}, this); });
    connect(btComposicao, &QPushButton::clicked, this, &TComporDecomporDlg::ShowCompositions);
    connect(btCompor, &QPushButton::clicked, this, [this] { AskQuantity(TComposing::Compose); });
    connect(btDecompor, &QPushButton::clicked, this, [this] { AskQuantity(TComposing::Decompose); });
    connect(btIniciar, &QPushButton::clicked, this, &TComporDecomporDlg::Run);
    connect(btCancelar, &QPushButton::clicked, this, [this] { SetOperation({}); });
    edQuantidade->installEventFilter(this);
}

// In the quantity, Enter starts and the arrows step by a tenth.
bool TComporDecomporDlg::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::KeyPress) {
        const auto *key = static_cast<QKeyEvent *>(event);
        if (IsEnter(key)) {
            Run();
            return true;
        }
        if (key->key() == Qt::Key_Up || key->key() == Qt::Key_Down) {
            const long double step = key->key() == Qt::Key_Up ? 0.1L : -0.1L;
            // From 0.05 the down arrow gives 0, not -0.05. The maximum is not applied here, so the
            // arrows can pass it.
            edQuantidade->SetValue(std::max(0.0L, edQuantidade->Value() + step));
            return true;
        }
    }
    return TGrlForm::eventFilter(object, event);
}

void TComporDecomporDlg::reject()
{
    // Esc first gives up the quantity being asked and closes the dialog only when there is none.
    m_operation ? SetOperation({}) : TGrlForm::reject();
}

void TComporDecomporDlg::ListComposites()
{
    QVariantMap params;
    const QString searched = BeginsWith(cbPesquisa->currentData().toString(), edPesquisa->text(), params);
    DBGrid1->SetEmptyText(searched.isEmpty() ? "Não há artigos compostos antes da venda. Definem-se na ficha do artigo."
                                             : "Nenhum artigo composto corresponde à pesquisa.");
    DBGrid1->Show(
        "SELECT A.REFERENCIA, A.DESCRICAO, A.STOCK_MINIMO, A.STOCK_MAXIMO, A.STOCK_EXISTENTE, U.UNIDADE,"
        " A.ID_ARTIGO"
        " FROM ARTIGOS A"
        " LEFT JOIN UNIDADES U ON U.ID_UNIDADE = A.CODIGO_UNIDADE"
            + Composites() + searched + " ORDER BY A.REFERENCIA",
        params, DBGrid1->Key());
    // Has to come after the query, since the two start buttons depend on whether the grid now has
    // a selected article.
    SetOperation({});
}

void TComporDecomporDlg::ShowCompositions()
{
    // Must live until ShowModal returns, so it is a named local and not a temporary.
    const TLandscapeLists landscape;
    auto *list = new TGrlEdicao(this);
    SetUpCardList(*list,
                  {.table = "COMPOSTO",
                   .sql = "SELECT A.REFERENCIA, A.DESCRICAO, ARTCOMP.REFERENCIA AS REFERCOMP,"
                          " ARTCOMP.DESCRICAO AS DESCRCOMP, "
                          + QString(BatchName) + " AS LOTE_ALL, C.QUANTIDADE FROM ARTIGOS A"
                          + " LEFT JOIN COMPOSTO C ON C.CODIGO_REFERENTE = A.ID_ARTIGO"
                          + " LEFT JOIN ARTIGOS ARTCOMP ON ARTCOMP.ID_ARTIGO = C.ID_ARTIGO"
                          + " LEFT JOIN LOTES_DUMP L ON L.ID_LOTES_DUMP = C.ID_LOTES_DUMP" + Composites(),
                   .title = "Composição dos artigos",
                   .flags = Cfg::ViewOnly | Cfg::AskFirst,
                   .breakFlags = "11"},
                  {{{"REFERENCIA", "Referênc.Interna", {}, 20}},
                   {{"DESCRICAO", "Descrição", {}, 30}},
                   {{"REFERCOMP", "Referênc.Compos.", {}, 20}},
                   {{"DESCRCOMP", "Descrição Compos.", {}, 30}},
                   {{"LOTE_ALL", "Lote Compos.", {}, 30}},
                   {{"QUANTIDADE", "Qtd", {}, 7, QuantityMask}}},
                  "DESCRICAO, REFERENCIA, DESCRCOMP");
    list->SetEditCond({}, {}, true, false, false);
    // Without a selected article there is no reference to start from, and the list opens without
    // this condition.
    if (DBGrid1->Key() != 0)
        list->SetEditFldCond("REFERENCIA", DBGrid1->Rows->Value("REFERENCIA"), {});
    list->ShowModal();
}

void TComporDecomporDlg::AskQuantity(TComposing operation)
{
    // The limit is asked before the state changes, so a refusal leaves the dialog as it was.
    const TComposingLimit limit = ComposingLimit(DBGrid1->Key(), operation);
    if (limit.refusal) {
        ShowRefusal(*limit.refusal);
        return;
    }
    // A single ampersand in a group box title would mark a shortcut key, so "A & B" is written as
    // "A && B". The text is cut to 80 characters before the doubling, which keeps the cut from
    // splitting a pair.
    gbQuantidade->setTitle((operation == TComposing::Compose ? "Compor: " : "Decompor: ")
                           + DBGrid1->Rows->DisplayText("DESCRICAO").left(80).replace('&', "&&"));
    // The whole maximum is proposed; ShowLimit then finds nothing to lower.
    edQuantidade->SetValue(limit.maximum);
    ShowLimit(limit);
    SetOperation(operation);
}

void TComporDecomporDlg::SetOperation(std::optional<TComposing> operation)
{
    const bool changed = std::exchange(m_operation, operation) != operation;
    // The value is taken out before the list is reloaded below. ListComposites calls this method
    // again, and if the value were still there the two would call each other without end.
    const bool mayHaveRun = std::exchange(m_unconfirmed, {}).has_value();
    gbQuantidade->setVisible(operation.has_value());
    // The grid is locked while a quantity is asked, so its key is still the article named in the
    // title when Run reads it.
    for (QWidget *control : std::initializer_list<QWidget *>{cbPesquisa, edPesquisa, DBGrid1, btComposicao, btFechar})
        control->setEnabled(!operation);
    for (QWidget *start : {btCompor, btDecompor})
        start->setEnabled(!operation && DBGrid1->Key() != 0);
    if (operation) {
        edQuantidade->setFocus();
        edQuantidade->selectAll();
    } else if (changed) {
        // Only on leaving an operation. ListComposites comes through here at each change of the
        // search text, and moving the focus then would interrupt the typing.
        DBGrid1->setFocus();
    }
    // Who gives up has to see the stock as it is before he begins anew.
    if (mayHaveRun)
        ListComposites();
}

void TComporDecomporDlg::ShowLimit(const TComposingLimit &limit)
{
    lbMaximo->setText(FormatMask(ComposingMask, limit.maximum));
    lbLotes->setText(limit.note);
    lbLotes->setHidden(limit.note.isEmpty());
    // The quantity is only ever lowered. With 8 typed and a new maximum of 5 it becomes 5, while 3
    // would stay.
    if (edQuantidade->Value() > limit.maximum)
        edQuantidade->SetValue(limit.maximum);
}

// Reached from the start button or from Enter in the quantity, both inside the group that is
// visible only during an operation, so m_operation holds a value here.
void TComporDecomporDlg::Run()
{
    if (!AcceptValues() || edQuantidade->Value() <= 0)
        return;
    try {
        if (const TVerdict refusal =
                PostComposing(DBGrid1->Key(), *m_operation, edQuantidade->Value(), &m_unconfirmed)) {
            // The tills may have sold meanwhile.
            ShowLimit(ComposingLimit(DBGrid1->Key(), *m_operation));
            // Naming the quantity control points the user at the field to change. The operation
            // stays open with the new limit, ready for another try.
            ShowRefusal({refusal->text, edQuantidade->objectName()});
            return;
        }
    } catch (const EDatabaseError &error) {
        // The operation stays open after a database error, and m_unconfirmed keeps what
        // PostComposing left in it. It is passed in again at the next attempt, or makes
        // SetOperation reload the list if the user gives up.
        TWindowAsk(this).Tell("Erro ao guardar os documentos.\r\r" + error.Text(), TAsk::Tone::Error);
        return;
    }
    // Has to be read before SetOperation, which empties it.
    if (m_unconfirmed)
        TWindowAsk(this).Tell(CommittedBefore + '.', TAsk::Tone::Information);
    // Before anything else can fail: a second click must not run it again.
    SetOperation({});
    // After an ordinary run m_unconfirmed is empty and SetOperation doesn't reload, so the new
    // stock would not show without this.
    ListComposites();
}
