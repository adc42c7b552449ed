/*
 * Runs the window in which a supplier's other documents are gathered into a purchase or released
 * from it. m_purchase is the shared state: GatherDoc, ReleaseDoc and ReleaseLines work on it, and
 * the grids are views that ShowDocs fills again after each change. Rows carry the code of their
 * document or line under KeyRole, which is how a button press finds its way from a grid row back
 * to the data. The detail grid follows the current row of dbgAss. When the purchase is not
 * editable, the window just shows what is there.
 */
#include "purchases/form/docassocfornec.h"

#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/forms/keys.h"
#include "platform/text/mask.h"

#include <QStandardItemModel>

namespace {

// The key is a document's code in the two upper grids and a line's code in the detail grid. There
// must be a cell for every caption, as ShowRows reads one per column.
struct TKeyedRow
{
    int key;
    QStringList cells;
};

}  // namespace

static constexpr int KeyRole = Qt::UserRole;
static constexpr int NameColumn = 1;

static void SetCaptions(TGrid *grid, const QStringList &captions, const QString &emptyText)
{
    auto *rows = new QStandardItemModel(grid);
    rows->setHorizontalHeaderLabels(captions);
    grid->setModel(rows);
    grid->SetEmptyText(emptyText);
}

// The key is read from the first column, so any cell of the row will do. An invalid index, as in
// an empty grid, gives 0.
static int KeyOf(const QModelIndex &cell)
{
    return cell.siblingAtColumn(0).data(KeyRole).toInt();
}

// The name gives way, and what follows it stands right. The cursor stays at its place.
static void ShowRows(TGrid *grid, const std::vector<TKeyedRow> &rows)
{
    auto *model = static_cast<QStandardItemModel *>(grid->model());
    // Taken before the rows go. If the last of 5 rows has been taken away, row 4 becomes 3; with
    // no current row, or with no rows at all, it is 0.
    const int current = std::clamp(grid->currentIndex().row(), 0, std::max(0, int(rows.size()) - 1));
    // Without this, emptying the model and setting the cursor could set off ShowDetail halfway;
    // ShowDocs calls it itself once both lists are filled.
    const QSignalBlocker quiet(grid->selectionModel());
    model->setRowCount(0);
    model->setRowCount(int(rows.size()));
    for (int column = 0; column < model->columnCount(); ++column) {
        int width = grid->CaptionWidth(column);
        for (int row = 0; row < int(rows.size()); ++row) {
            auto *cell = new QStandardItem(rows[size_t(row)].cells[column]);
            cell->setData(rows[size_t(row)].key, KeyRole);
            cell->setTextAlignment((column > NameColumn ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
            model->setItem(row, column, cell);
            width = std::max(width, grid->WidthFor(cell->text()));
        }
        grid->setColumnWidth(column, width);
    }
    grid->SetStretchColumn(NameColumn, grid->CaptionWidth(NameColumn));
    // In the detail grid, with its multiple selection, the lines come back unmarked; in a grid
    // with single selection the current row is selected.
    const bool single = grid->selectionMode() == QAbstractItemView::SingleSelection;
    grid->selectionModel()->setCurrentIndex(
        model->index(current, 0),
        single ? QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows : QItemSelectionModel::Clear);
}

static QString NameOf(const TGatherableDoc &doc)
{
    if (!doc.written)
        return doc.typeName;
    return doc.typeName + " (ao preço da guia; na nota: " + FormatMask(Company().mask1, *doc.written) + ')';
}

static std::vector<TKeyedRow> RowsOf(const std::vector<TGatherableDoc> &docs)
{
    std::vector<TKeyedRow> rows;
    for (const TGatherableDoc &doc : docs) {
        rows.push_back({doc.code,
                        {doc.issueDate.toString("dd-MM-yyyy"), NameOf(doc), doc.reference, FormatDocNumber(doc.number),
                         FormatMask(Company().mask1, doc.total)}});
    }
    return rows;
}

static QStringList CellsOf(const TDocLine &line)
{
    // A text line has no amounts, and blank cells keep it from looking like a line of zeros.
    const auto amount = [&line](const QString &mask, long double value) {
        return line.IsText() ? QString() : FormatMask(mask, value);
    };
    return {line.reference,
            line.shortDescription,
            amount("###,##0.00#", line.quantity),
            line.unit,
            amount("0.0%", line.discounts[0]),
            amount("0%", line.vat.rate),
            amount("0.0%", line.withholding),
            amount(Company().maskPr, line.price.first),
            amount(Company().mask1, GrossAmount(line).first)};
}

TDocAssocFornec::TDocAssocFornec(TPurchase purchase, QWidget *owner) : TGrlForm(owner), m_purchase(std::move(purchase))
{
    setWindowTitle("Documentos Associados");
    cbTipoDoc->addItem("<Todos>", int(SupplierType::None));
    for (const auto &[type, name] : GatherableTypes(m_purchase.doc.type))
        cbTipoDoc->addItem(name, int(type));
    BuildLayout();
    // Comes before ConnectControls, because setModel gives a grid a new selection model, and that
    // of dbgAss is connected there. ShowDocs is last, as it needs the models and the filled
    // cbTipoDoc.
    PrepareGrids();
    ConnectControls();
    ShowDocs();
}

void TDocAssocFornec::BuildLayout()
{
    SetLayout(Column{
        Row{"&Tipo", cbTipoDoc, Stretch},
        Fill(
            Group{"Disponíveis", Fill(Row{Fill(dbgDisp, 9), Fill(Column{btAdicionar, btAdicionarTodos, Stretch}, 2)})}),
        Fill(Group{"Associados", Fill(Row{Fill(dbgAss, 9), Fill(Column{btRetirar, btRetirarTodos, Stretch}, 2)})}),
        Fill(Group{"Detalhe Documento Associado",
                   Fill(Row{Fill(dbgDetDocAss, 9), Fill(Column{btMarcar, btDesmarcar, btRemover, Stretch}, 2)})}),
        Row{Stretch, btFechar},
    });
    resize(1100, 720);
}

void TDocAssocFornec::PrepareGrids()
{
    const QString &symbol = Company().symbol1;
    const QStringList captions{"Data Emissão", "Tipo Documento", "Referência", "Número", "Valor " + symbol};
    SetCaptions(dbgDisp, captions, "O fornecedor não tem documentos por associar.");
    SetCaptions(dbgAss, captions, "Nenhum documento associado.");
    SetCaptions(dbgDetDocAss,
                {"Referencia", "Descrição", "Quantidade", "Unidade", "Des.", "IVA", "RET", "Valor " + symbol,
                 "Sub. Total " + symbol},
                "Nenhum documento associado.");
    dbgDetDocAss->setSelectionMode(QAbstractItemView::MultiSelection);
}

void TDocAssocFornec::ConnectControls()
{
    const std::pair<QPushButton *, const char *> glyphs[] = {
        {btAdicionar, "down"},   {btAdicionarTodos, "down"},   {btRetirar, "up"},     {btRetirarTodos, "up"},
        {btMarcar, "check-all"}, {btDesmarcar, "uncheck-all"}, {btRemover, "delete"}, {btFechar, "ok"}};
    for (const auto &[button, glyph] : glyphs)
        LoadResGlyph(button, glyph);
    for (QPushButton *button : {btAdicionar, btAdicionarTodos, btRetirar, btRetirarTodos})
        connect(button, &QPushButton::clicked, this,
                [=, this] { TellFailureOf(this, [&] { CtrlAssociacao(button); }); });
    // Going through the button means that a double click does nothing while that button is
    // disabled.
    connect(dbgDisp, &TGrid::doubleClicked, btAdicionar, &QPushButton::click);
    connect(dbgAss, &TGrid::doubleClicked, btRetirar, &QPushButton::click);
    connect(cbTipoDoc, &QComboBox::activated, this, [this] { TellFailureOf(this, [this] { ShowDocs(); }); });
    connect(dbgAss->selectionModel(), &QItemSelectionModel::currentRowChanged, this, &TDocAssocFornec::ShowDetail);
    connect(btMarcar, &QPushButton::clicked, dbgDetDocAss, &TGrid::selectAll);
    connect(btDesmarcar, &QPushButton::clicked, dbgDetDocAss, &TGrid::clearSelection);
    connect(btRemover, &QPushButton::clicked, this, [this] { TellFailureOf(this, [this] { btRemoverClick(); }); });
    dbgDisp->installEventFilter(this);
    IgnoreInputOf(cbTipoDoc);
    btFechar->setToolTip("Ctrl+Enter");
    SetDefaultButton(btFechar);
    SetEnterMovesOn(false);
    SetModalResult(btFechar, m_purchase.editable ? mrOk : mrCancel);
}

// Enter takes the document on offer, and closes the window only when there is none left.
bool TDocAssocFornec::eventFilter(QObject *object, QEvent *event)
{
    const auto *key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    // Ctrl+Enter has a held key and goes on to the form, as does Enter once btAdicionar is
    // disabled, which happens when nothing is on offer or the purchase is not editable.
    if (object != dbgDisp || !key || !IsEnter(key) || HeldKeys(key) || !btAdicionar->isEnabled())
        return TGrlForm::eventFilter(object, event);
    btAdicionar->click();
    return true;
}

void TDocAssocFornec::OnShow()
{
    (m_purchase.editable ? dbgDisp : dbgAss)->setFocus();
}

void TDocAssocFornec::ShowDocs()
{
    // Both lists are read before a grid is touched, so a reading that throws leaves the rows as
    // they were. The chosen type limits the available documents, not the gathered ones.
    const auto available = GatherableDocs(m_purchase, TSupplierType(cbTipoDoc->currentData().toInt()));
    const auto gathered = GatheredDocs(m_purchase);
    ShowRows(dbgDisp, RowsOf(available));
    ShowRows(dbgAss, RowsOf(gathered));
    ShowDetail();
    for (QPushButton *button : {btAdicionar, btAdicionarTodos})
        button->setEnabled(m_purchase.editable && !available.empty());
    for (QPushButton *button : {btRetirar, btRetirarTodos, btMarcar, btDesmarcar, btRemover})
        button->setEnabled(m_purchase.editable && !gathered.empty());
}

void TDocAssocFornec::ShowDetail()
{
    const int doc = KeyOf(dbgAss->currentIndex());
    std::vector<TKeyedRow> rows;
    for (const TDocLine &line : m_purchase.doc.lines.rows) {
        if (line.source.doc == doc)
            rows.push_back({line.code, CellsOf(line)});
    }
    ShowRows(dbgDetDocAss, rows);
}

void TDocAssocFornec::CtrlAssociacao(const QPushButton *pressed)
{
    const bool gathers = pressed == btAdicionar || pressed == btAdicionarTodos;
    const bool all = pressed == btAdicionarTodos || pressed == btRetirarTodos;
    TGrid *from = gathers ? dbgDisp : dbgAss;
    int last = 0;
    // GatherDoc and ReleaseDoc are handed m_purchase and not the grid, so the row numbers hold
    // through the loop. With all set, the loop takes the rows on show: while a type is chosen,
    // available documents of other types stay behind.
    for (int row = 0; row < from->model()->rowCount(); ++row) {
        if (!all && row != from->currentIndex().row())
            continue;
        last = KeyOf(from->model()->index(row, 0));
        (gathers ? GatherDoc : ReleaseDoc)(m_purchase, last);
    }
    MarkModified();
    ShowDocs();
    // After gathering, the cursor goes to the last document taken, and its lines are shown. After
    // a release that document is no longer in dbgAss, so match finds nothing and the cursor stays
    // where ShowRows put it.
    for (const QModelIndex &gathered : dbgAss->model()->match(dbgAss->model()->index(0, 0), KeyRole, last, 1, {}))
        dbgAss->setCurrentIndex(gathered);
    from->setFocus();
}

void TDocAssocFornec::btRemoverClick()
{
    // The marks are collected as line codes, since the grid holds the lines of one document and
    // its row numbers do not match those in m_purchase.
    std::set<int> marked;
    for (const QModelIndex &row : dbgDetDocAss->selectionModel()->selectedRows())
        marked.insert(KeyOf(row));
    ReleaseLines(m_purchase, marked);
    MarkModified();
    ShowDocs();
}
