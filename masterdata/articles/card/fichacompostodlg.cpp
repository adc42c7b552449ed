/*
 * Lets the user search the company's articles and move them into the composition of one composite
 * article. The upper grid shows what a query finds, the lower one a model held in memory; adding
 * and removing replace that model's whole list. The composition as read at opening stays apart in
 * m_loaded and goes along to SaveComposition, which works out the differences. The constructor
 * sets up controls, layout and connections first, because the first search and the access rules
 * work on finished controls.
 */
#include "masterdata/articles/card/fichacompostodlg.h"

#include "frame/data/batchname.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "masterdata/articles/card/fixedlines.h"
#include "platform/forms/keys.h"
#include "platform/text/mask.h"
#include "platform/text/text1252.h"

#include <QApplication>
#include <QKeyEvent>

static const char *const QuantityMask = "0.#####";

class TFichaCompostoDLG::TComponents : public TFixedLines<TComponent>
{
public:
    explicit TComponents(QObject *parent) : TFixedLines({"Referência", "Descrição", "Descrição Lote", "Qtd"}, parent) {}

    QVariant data(const QModelIndex &cell, int role) const override
    {
        if (role != Qt::DisplayRole && role != Qt::EditRole)
            return {};
        const TComponent &line = Lines()[cell.row()];
        switch (cell.column()) {
        case Reference: return line.reference;
        case Description: return line.description;
        case Batch: return line.batchText;
        default: return role == Qt::EditRole ? QVariant(line.quantity) : FormatMask(QuantityMask, line.quantity);
        }
    }

    bool setData(const QModelIndex &cell, const QVariant &value, int) override
    {
        TComponent line = Lines()[cell.row()];
        // Text that is no number becomes 0 and is accepted here; Save later offers to drop lines
        // of zero or less.
        line.quantity = value.toDouble();
        ChangeLine(cell.row(), line);
        return true;
    }

    Qt::ItemFlags flags(const QModelIndex &cell) const override
    {
        return TLineModel::flags(cell).setFlag(Qt::ItemIsEditable, cell.column() == Quantity);
    }
};

TFichaCompostoDLG::TFichaCompostoDLG(const TArticle &composite, bool readOnly, QWidget *owner)
    : TGrlForm(owner)
    , m_compositeId(composite.id)
    , m_kind(composite.composite)
    , m_loaded(LoadComposition(composite.id))
    , m_components(new TComponents(this))
{
    setWindowTitle("Ficha de Composição");
    Nome->setTextFormat(Qt::PlainText);
    Nome->setText(composite.description);
    SetUpControls();
    BuildLayout();
    ConnectControls();

    // A copy is trimmed and shown while m_loaded keeps the stored lines, so components that do not
    // fit the kind are deleted from the table when the user saves. Read-only access shows the
    // composition as stored and runs no search.
    TComposition lines = m_loaded;
    if (!readOnly) {
        RemoveUnfitComponents(lines, m_kind);
        PesquisaChange();
    }
    m_components->SetLines(lines);
    DBGrid2->setCurrentIndex(m_components->index(0, Quantity));
    ShowAccess(readOnly);
    resize(820, readOnly ? 360 : 640);
}

void TFichaCompostoDLG::BuildLayout()
{
    SetLayout(Column{
        Fields{{"Artigo Composto", Nome}, {"Pesquisa:", Row{Pesquisa, Fill(FPesquisa), Fill(PesquisaNum)}}},
        "Artigos",
        Fill(DBGrid1),
        Row{btAcrescentar, btRemover, Fill(lbNoAlter), Stretch},
        "Composição",
        Fill(DBGrid2),
        Row{Stretch, btGuardar, btCancelar},
    });
}

void TFichaCompostoDLG::SetUpControls()
{
    Nome->setStyleSheet("font-weight: 600");
    Nome->setWordWrap(true);
    lbNoAlter->setStyleSheet("color: palette(bright-text)");
    lbNoAlter->setWordWrap(true);
    Pesquisa->addItems({"Referência", "Descrição", "Stock", "Stock Lote"});
    PesquisaNum->SetMask("0");
    for (QWidget *search : std::initializer_list<QWidget *>{Pesquisa, FPesquisa, PesquisaNum})
        IgnoreInputOf(search);
    DBGrid1->SetDataSet(Query1);
    DBGrid2->SetLines(m_components);
    DBGrid2->SetColumns({{.name = "REFERENCIA", .width = 16},
                         {.name = "DESCRICAO", .width = 20, .stretch = true},
                         {.name = "LOTE_ALL", .width = 20},
                         {.name = "QUANTIDADE", .width = 10, .mask = QuantityMask}});
    DBGrid2->SetEmptyText("A composição ainda não tem artigos.");
    LoadResGlyph(btAcrescentar, "down");
    LoadResGlyph(btRemover, "up");
    LoadResGlyph(btGuardar, "save");
    LoadResGlyph(btCancelar, "cancel");
    SetDefaultButton(btGuardar);
    SetCancelButton(btCancelar);
}

void TFichaCompostoDLG::ConnectControls()
{
    connect(Pesquisa, &QComboBox::activated, this, &TFichaCompostoDLG::PesquisaChange);
    connect(FPesquisa, &QLineEdit::textChanged, this, &TFichaCompostoDLG::ListArticles);
    connect(PesquisaNum, &TNumberEdit::ValueEdited, this, &TFichaCompostoDLG::ListArticles);
    // click() does nothing on a disabled button, so a double click or Enter respects the lock that
    // ShowAccess puts on it.
    connect(DBGrid1, &TDBGrid::doubleClicked, btAcrescentar, &QPushButton::click);
    connect(DBGrid2, &TLineGrid::doubleClicked, this, [this](const QModelIndex &cell) {
        // On the quantity it opens the editor.
        if (cell.column() != Quantity)
            btRemover->click();
    });
    connect(btAcrescentar, &QPushButton::clicked, this, &TFichaCompostoDLG::AddComponent);
    connect(btRemover, &QPushButton::clicked, this, &TFichaCompostoDLG::RemoveComponent);
    connect(btGuardar, &QPushButton::clicked, this, &TFichaCompostoDLG::Save);
    connect(btCancelar, &QPushButton::clicked, this, &TFichaCompostoDLG::reject);
    DBGrid2->onEnter = [this](const QModelIndex &cell) {
        // Goes down the quantities and stays on the last one: with 3 lines, row 0 leads to min(1,
        // 2) = 1 and row 2 to min(3, 2) = 2.
        return DBGrid2->GoTo(std::min(cell.row() + 1, m_components->rowCount() - 1), Quantity);
    };
    for (QWidget *control : std::initializer_list<QWidget *>{FPesquisa, PesquisaNum, DBGrid1})
        control->installEventFilter(this);
}

void TFichaCompostoDLG::ShowAccess(bool readOnly)
{
    // Stock of the composite locks its lines, yet "Guardar" stays enabled, because SaveComposition
    // still accepts the removal of unfit components from a locked composition.
    const bool locked = readOnly || IsCompositionLocked(m_compositeId);
    btAcrescentar->setEnabled(!locked);
    btRemover->setEnabled(!locked);
    btGuardar->setEnabled(!readOnly);
    lbNoAlter->setVisible(locked && !readOnly);
    // In a choice group quantities are not typed; a new line keeps the default of 1, which
    // FitComposition also writes.
    DBGrid2->SetReadOnly(locked || m_kind == TComposite::ChoiceGroup);
    if (!readOnly)
        return;
    for (QWidget *control : std::initializer_list<QWidget *>{Pesquisa, FPesquisa, PesquisaNum, DBGrid1, btAcrescentar,
                                                             btRemover, btGuardar})
        control->hide();
}

// While the user searches, the arrows walk the articles and Enter adds one.
bool TFichaCompostoDLG::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::KeyPress) {
        const auto *key = static_cast<QKeyEvent *>(event);
        // Enter has to be consumed here, or it would go on to the form, whose default button
        // saves.
        if (IsEnter(key) && !HeldKeys(key)) {
            btAcrescentar->click();
            return true;
        }
        // Events sent to DBGrid1 pass through this same filter again; the test on object lets them
        // through the second time and prevents an endless loop.
        if (object != DBGrid1 && (key->key() == Qt::Key_Up || key->key() == Qt::Key_Down)) {
            QApplication::sendEvent(DBGrid1, event);
            return true;
        }
    }
    return TGrlForm::eventFilter(object, event);
}

void TFichaCompostoDLG::PesquisaChange()
{
    const bool byNumber = Pesquisa->currentIndex() >= ByStock;
    FPesquisa->setVisible(!byNumber);
    PesquisaNum->setVisible(byNumber);
    ListArticles();
    (byNumber ? PesquisaNum : FPesquisa)->setFocus();
}

void TFichaCompostoDLG::ListArticles()
{
    // Indexed by the chosen Search, so the order must match the enum. WIN_PTBR compares without
    // regard to case or accents, and the CAST gives the parameter a width of its own, independent
    // of the column's.
    static const char *const conditions[] = {
        " AND A.REFERENCIA COLLATE WIN_PTBR STARTING WITH CAST(:PESQUISA AS VARCHAR(255))",
        " AND A.DESCRICAO COLLATE WIN_PTBR STARTING WITH CAST(:PESQUISA AS VARCHAR(255))",
        " AND A.STOCK_EXISTENTE = :PESQUISA", " AND L.LOTE_QTD = :PESQUISA"};
    // A composite of kind AtSale takes every kind but its own; the others take the kinds numbered
    // below AtSale.
    const char *const kinds = m_kind == TComposite::AtSale ? "<>" : "<";
    const int search = Pesquisa->currentIndex();
    const QString text = StorableText(FPesquisa->text().left(TArticle::DescriptionSize));
    // Blank text or the number 0 means no search condition, and then the active articles of
    // fitting kinds are all listed.
    const bool all = search >= ByStock ? PesquisaNum->Value() == 0 : text.trimmed().isEmpty();
    // Either join must name the batch table L, which the SELECT reads. The plain LEFT JOIN gives a
    // row for each batch, so an article with 3 batches appears 3 times, and one without batches
    // once with a null batch.
    const QString batches = all ? BatchesInOrder("A", false) : " LEFT JOIN LOTES_DUMP L ON L.ID_ARTIGO = A.ID_ARTIGO";
    // Shared by both queries. The second leaves out the test of the kind, so a row from it after
    // an empty first result is an article that matches but is barred by its kind.
    const QString found = " FROM ARTIGOS A" + batches + " WHERE A.ID_EMPRESA = :EMPRESA AND A.ACTIVO = 'S'"
                          + (all ? "" : conditions[search]);
    const TParams params{{"EMPRESA", CurrentCompanyId()},
                         {"NA_VENDA", TComposite::AtSale},
                         {"PESQUISA", search >= ByStock ? TSqlValue(PesquisaNum->Value()) : TSqlValue(text)}};
    Query1->Open(QString("SELECT A.REFERENCIA, A.DESCRICAO, A.STOCK_EXISTENTE, %1 AS LOTE_ALL, L.LOTE_QTD,"
                         " A.ID_ARTIGO, A.TIPO_COMPOSTO, L.ID_LOTES_DUMP%2 AND A.TIPO_COMPOSTO %3 :NA_VENDA"
                         " ORDER BY A.ID_EMPRESA, A.REFERENCIA%4")
                     .arg(BatchName, found, kinds, all ? "" : QString(", ") + BatchOrder),
                 params);
    if (Query1->IsEmpty())
        SayWhyEmpty(ReadRow("SELECT FIRST 1 A.DESCRICAO, A.TIPO_COMPOSTO" + found, params));

    // Captions belong to the first 5 selected fields by position, so the two lists must change
    // together. The remaining 3 are hidden but needed: AddComponent reads the ids and the kind
    // from them.
    static const std::pair<const char *, int> shown[] = {
        {"Referência", 16}, {"Descrição", 20}, {"Stock Total", 10}, {"Descrição Lote", 20}, {"Stock Lote", 10}};
    for (int i = 0; i < Query1->FieldCount(); ++i) {
        TField &field = Query1->Field(i);
        field.visible = i < std::ssize(shown);
        if (field.visible)
            std::tie(field.caption, field.displayWidth) = shown[i];
        if (field.IsNumber())
            field.displayFormat = QuantityMask;
    }
    DBGrid1->ArrangeColumns("DESCRICAO");
}

// An article that is there, but of a kind that this composition does not take, would seem not to be stored.
void TFichaCompostoDLG::SayWhyEmpty(const std::optional<TRow> &barred)
{
    // Both values go in through one arg call, so a "%2" inside a description is not taken for a
    // placeholder.
    DBGrid1->SetEmptyText(
        barred ? QString("\"%1\" não pode entrar nesta composição: é um composto \"%2\".")
                     .arg(barred->Text("DESCRICAO"), CompositeCaption(TComposite(barred->Int("TIPO_COMPOSTO"))))
               : "Nenhum artigo corresponde à pesquisa.");
}

void TFichaCompostoDLG::AddComponent()
{
    // An open quantity editor is submitted first, because SetLines resets the model and the typed
    // value would be lost.
    if (Query1->IsEmpty() || !DBGrid2->Submit())
        return;
    const int articleId = Query1->Value("ID_ARTIGO").toInt();
    TComposition lines = m_components->Lines();
    if (articleId == m_compositeId) {
        TWindowAsk(this).Tell("O artigo não pode ser adicionado a ele próprio.", TAsk::Tone::Information);
        return;
    }
    // The article alone counts, not the batch, so a second batch of the same article is refused
    // too.
    if (std::ranges::count(lines, articleId, &TComponent::articleId) > 0) {
        TWindowAsk(this).Tell("Artigo existente na composição!");
        return;
    }
    // The id stays 0, by which WriteComposition recognises a line to insert, and the quantity
    // starts at 1. An article without a batch has a null ID_LOTES_DUMP, which toInt turns into 0.
    lines << TComponent{.articleId = articleId,
                        .batchId = Query1->Value("ID_LOTES_DUMP").toInt(),
                        .reference = Query1->Value("REFERENCIA").toString(),
                        .description = Query1->Value("DESCRICAO").toString(),
                        .batchText = Query1->Value("LOTE_ALL").toString(),
                        .kind = TComposite(Query1->Value("TIPO_COMPOSTO").toInt())};
    m_components->SetLines(lines);
    DBGrid2->GoTo(int(lines.size()) - 1, Quantity);
    FPesquisa->selectAll();
    MarkModified();
}

void TFichaCompostoDLG::RemoveComponent()
{
    const int row = DBGrid2->currentIndex().row();
    if (row < 0)
        return;
    TComposition lines = m_components->Lines();
    lines.removeAt(row);
    m_components->SetLines(lines);
    DBGrid2->GoTo(row, Quantity);
    MarkModified();
}

void TFichaCompostoDLG::Save()
{
    if (!DBGrid2->Submit())
        return;
    TComposition lines = m_components->Lines();
    // The lines are taken out of a copy, so declining leaves the grid untouched. With quantities
    // 2, 0 and 1 the question appears, and after yes the lines with 2 and 1 are saved.
    if (lines.removeIf([](const TComponent &line) { return line.quantity <= 0; }) > 0
        && ShowGrlMessage("Eliminar as linhas da composição com \"Qtd\" inferior ou igual a zero?", GrlKind::Warning,
                          gbYes | gbCancel, {.owner = this})
               != mrYes)
        return;
    try {
        // A refusal or a database error leaves the form open with its lines. m_loaded stays as
        // read at opening, so a new try is compared with the same old state.
        if (const TVerdict refusal = SaveComposition(m_compositeId, lines, m_loaded))
            ShowRefusal(*refusal);
        else
            CloseWith(mrOk);
    } catch (const EDatabaseError &error) {
        TWindowAsk(this).Tell("Erro ao guardar a composição.\r\r" + error.Text(), TAsk::Tone::Error);
    }
}
