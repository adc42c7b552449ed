/*
 * Builds the window of a list, connects its controls, and measures its columns by the rows.
 * ShowModal, or OnShow for a window shown in another way, runs FirstShow until it has succeeded
 * once: conditions and layout come first, then the query, then the columns, whose widths need the
 * rows. What the user types goes through FindSoon to FindTyped, which tries the places of
 * PlacesToFind in turn; m_findPlace and m_typedUnfound carry the outcome to F3, Enter and the
 * filter button. Clicks and keys run inside Guarded, and the signals of QueryEdicao keep the count
 * and the buttons up to date.
 */
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/forms/scanguard.h"
#include "platform/forms/screenscale.h"
#include "platform/forms/waitcursor.h"
#include "printing/preview/grlimpres.h"
#include "screens/cards/grlfichaalter.h"
#include "screens/list/grlcfgedicao.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"
#include "screens/output/listtemplates.h"

#include <QClipboard>
#include <QHeaderView>
#include <QLabel>
#include <QScopeGuard>
#include <QScreen>
#include <QShortcut>

#include <numeric>

// The window of a list: its controls and what the user does with them.

// Pixels of the window's width that are not columns: margins and the scroll bar.
static constexpr int AroundGrid = 48;

// A list with totals, or one that is only looked at, is read for its amounts, which stand last: its window grows, and
// then names give way to them.
static bool ReadForAmounts(const TGrlEdicao &list, Cfg::Flags flags)
{
    // A list that is only viewed but has Select is there to choose from, so its names matter more.
    // FirstShow asks this before it widens the window, ColumnsToShow before it narrows columns.
    return !list.EditTotalsSelected.isEmpty() || (flags.testFlags(Cfg::ViewOnly) && !(flags & Cfg::Select));
}

static QToolButton *Tool(QToolButton *button, const QString &caption, const QString &hint, QMenu *menu = nullptr)
{
    button->setText(caption);
    button->setToolTip(hint);
    button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    // A click leaves the keyboard where it was, in the grid or in the search field.
    button->setFocusPolicy(Qt::NoFocus);
    if (menu) {
        button->setMenu(menu);
        // The button keeps its own click, and just its arrow opens the menu. The operations button
        // has no click of its own, so BuildScreen changes this to InstantPopup for it.
        button->setPopupMode(QToolButton::MenuButtonPopup);
    }
    return button;
}

void TGrlEdicao::BuildScreen()
{
    // It may hold a client's name: no page, and no reason to be wider than the screen.
    lb2Cab = Make<QLabel>("lb2Cab");
    lb2Cab->setTextFormat(Qt::PlainText);
    lb2Cab->setWordWrap(true);
    DBGridEdicao = Make<TListGrid>("DBGridEdicao");
    // The grid takes its rows from here on, so QueryEdicao has to exist before the screen is
    // built.
    DBGridEdicao->SetRows(QueryEdicao);
    m_find = Make<QLineEdit>("eLocalizar");
    m_find->setClearButtonEnabled(true);
    m_find->setMinimumWidth(130);
    m_find->setMaximumWidth(320);
    m_count = Make<QLabel>("lbRegistos");
    // Room for a longer number, so that the texts beside it stay where they are.
    m_count->setMinimumWidth(fontMetrics().horizontalAdvance("99999 Reg."));
    m_marks = Make<QLabel>("lbMarcados");
    m_statusText = Make<QLabel>("lbEstado");
    m_statusText->setTextFormat(Qt::PlainText);
    m_printMenu = Make<QMenu>("MenuImprimir");
    m_configMenu = Make<QMenu>("MenuConfigurar");
    m_operationsMenu = Make<QMenu>("MenuEdicao");
    m_printMenu->addActions({Imp_Fichas, Imp_MapasEtiquetas, Imp_Sumario});
    m_configMenu->addActions({Cfg_Impressora, Cfg_MapasEtiquetas});
    m_operationsMenu->addActions({Oper_MarcarTodos, Oper_DesmarcarTodos, Oper_InverterMarcados});
    m_operationsMenu->addSeparator();
    m_operationsMenu->addActions({Oper_VerCelula, Oper_CopiarCelula});
    m_operationsMenu->addSeparator();
    m_operationsMenu->addActions({Oper_RelerDados, Oper_ExportarDados});

    Tool(btLocalizar, "&Localiz.", "Localizar Registo");
    Tool(btConsultar, "&Consul.", "Condições de Consulta");
    Tool(btFicha, "Fich&a", "Ver Registo em Ficha");
    Tool(btImprim, "Im&prim.", "Imprimir Registos em Tabela", m_printMenu);
    Tool(btConfig, "C&onfig.", "Configurar Visualização\nOutras Configurações (Alt+9)", m_configMenu);
    Tool(btOper, "Ope&raç.", "Outras Operações", m_operationsMenu)->setPopupMode(QToolButton::InstantPopup);
    Tool(btPrimReg, {}, "Primeiro registo");
    Tool(btRegAnt, {}, "Registo anterior");
    Tool(btRegSeg, {}, "Registo seguinte");
    Tool(btUltReg, {}, "Último registo");
    const std::pair<QAbstractButton *, const char *> glyphs[] = {
        {btNovo, "new"},        {btEditar, "edit"},      {btEliminar, "delete"},  {btSelec, "ok"},
        {btFechar, "exit"},     {btLocalizar, "search"}, {btConsultar, "filter"}, {btFicha, "id-card"},
        {btImprim, "print"},    {btConfig, "columns"},   {btOper, "menu"},        {btPrimReg, "first"},
        {btRegAnt, "previous"}, {btRegSeg, "next"},      {btUltReg, "last"},
    };
    for (const auto &[button, glyph] : glyphs)
        LoadResGlyph(button, glyph);
    const std::pair<QAction *, const char *> actionGlyphs[] = {
        {Imp_Fichas, "id-card"},
        {Imp_Sumario, "sum"},
        {Cfg_Impressora, "printersetup"},
        {Imp_MapasEtiquetas, "label"},
        {Cfg_MapasEtiquetas, "template"},
        {Oper_MarcarTodos, "check-all"},
        {Oper_DesmarcarTodos, "uncheck-all"},
        {Oper_VerCelula, "view"},
        {Oper_CopiarCelula, "copy"},
        {Oper_RelerDados, "refresh"},
        {Oper_ExportarDados, "export"},
    };
    for (const auto &[action, glyph] : actionGlyphs)
        action->setIcon(ResGlyph(glyph));
    btNovo->setToolTip("Novo Registo (Ins)");
    btEditar->setToolTip("Editar Registo (F2)");
    btEliminar->setToolTip("Eliminar Registo (Del)");
    btSelec->setToolTip("Selecionar Registo Corrente");
    btFechar->setToolTip("Fechar Janela");

    SetLayout(Column{
        lb2Cab,
        Row{Fill(m_find, 100), btLocalizar, btConsultar, Stretch, btFicha, btImprim, btConfig, btOper},
        Fill(DBGridEdicao),
        Row{m_count, m_marks, btTodos, m_statusText, Stretch, btPrimReg, btRegAnt, btRegSeg, btUltReg},
        Row{btNovo, btEditar, btEliminar, btReDef1, btReDef2, btReDef3, Stretch, btSelec, btFechar},
    });
    // Hidden stands for not offered throughout this class: ChooseRow, ChooseFound and the click
    // handlers ask isHidden() to decide what may be done.
    for (QPushButton *button : {btReDef1, btReDef2, btReDef3, btSelec})
        button->hide();
    lb2Cab->hide();
    SetCancelButton(btFechar);
    SetModalResult(btFechar, mrCancel);
    resize(960, 620);
}

void TGrlEdicao::ConnectScreen()
{
    // Each handler runs inside Guarded, because a database error must not travel out of a slot
    // into Qt's event loop.
    const auto on = [this](QAbstractButton *button, void (TGrlEdicao::*handler)()) {
        connect(button, &QAbstractButton::clicked, this,
                [this, handler] { Guarded([this, handler] { (this->*handler)(); }); });
    };
    on(btNovo, &TGrlEdicao::btNovoClick);
    on(btEditar, &TGrlEdicao::btEditarClick);
    on(btEliminar, &TGrlEdicao::btEliminarClick);
    on(btFicha, &TGrlEdicao::btFichaClick);
    on(btLocalizar, &TGrlEdicao::btLocalizarClick);
    on(btConsultar, &TGrlEdicao::btConsultarClick);
    on(btTodos, &TGrlEdicao::btTodosClick);
    on(btConfig, &TGrlEdicao::btConfigClick);
    on(btImprim, &TGrlEdicao::btImprimClick);
    on(btSelec, &TGrlEdicao::btSelecClick);
    const auto move = [this](QToolButton *button, void (*walk)(TDataSet &)) {
        connect(button, &QAbstractButton::clicked, this,
                [this, walk] { Guarded([this, walk] { walk(*QueryEdicao); }); });
    };
    move(btPrimReg, [](TDataSet &rows) { rows.First(); });
    move(btRegAnt, [](TDataSet &rows) { rows.Prior(); });
    move(btRegSeg, [](TDataSet &rows) { rows.Next(); });
    move(btUltReg, [](TDataSet &rows) { rows.Last(); });

    const auto item = [this](QAction *action, const std::function<void()> &handler, const QKeySequence &keys = {}) {
        connect(action, &QAction::triggered, this, [this, handler] { Guarded(handler); });
        if (!keys.isEmpty()) {
            action->setShortcut(keys);
            // A shortcut works through the widgets that hold its action. The menu is closed most
            // of the time, so the window has to hold it too.
            addAction(action);
        }
    };
    item(Imp_Fichas, [this] { Imp_FichasClick(); });
    item(Imp_Sumario, [this] { btSumarioClick(); });
    item(Imp_MapasEtiquetas, [this] { PrintListTemplate(*this); });
    item(Cfg_Impressora, [this] { btCfgImpClick(); });
    item(Cfg_MapasEtiquetas, [this] { DesignListTemplates(*this); });
    item(Oper_MarcarTodos, [this] {
        TWaitCursor wait;
        DBGridEdicao->MarkAll();
    });
    item(Oper_DesmarcarTodos, [this] { DBGridEdicao->clearSelection(); });
    item(Oper_InverterMarcados, [this] {
        TWaitCursor wait;
        DBGridEdicao->InvertMarks();
    });
    item(Oper_VerCelula, [this] { CellButtonClick(DBGridEdicao->currentIndex()); }, Qt::CTRL | Qt::Key_Return);
    item(Oper_CopiarCelula, [this] { Oper_CopiarCelulaClick(); }, QKeySequence::Copy);
    item(Oper_RelerDados, [this] { btRelerClick(); }, Qt::Key_F5);
    item(Oper_ExportarDados, [this] { Oper_ExportarDadosClick(); });

    const auto key = [this](const QKeySequence &keys, const std::function<void()> &handler) {
        connect(new QShortcut(keys, this), &QShortcut::activated, this, [this, handler] { Guarded(handler); });
    };
    // The keys go through the buttons, so a disabled button stops them as it stops the mouse.
    // Hidden buttons are checked by the handlers.
    key(Qt::Key_Insert, [this] { btNovo->click(); });
    key(Qt::Key_F2, [this] { btEditar->click(); });
    key(Qt::Key_Delete, [this] { btEliminar->click(); });
    key(QKeySequence::Find, [this] {
        m_find->setFocus();
        m_find->selectAll();
    });
    key(Qt::Key_F3, [this] { FindTyped(true); });
    key(Qt::ALT | Qt::Key_0, [this] { btImprim->showMenu(); });
    key(Qt::ALT | Qt::Key_9, [this] { btConfig->showMenu(); });

    SearchForScans({DBGridEdicao, m_find}, [this](const QString &code) {
        // setText sends no textEdited, so FindSoon does not hear of it and the search is called
        // here, at once and without the timer.
        m_find->setText(code);
        m_find->selectAll();
        Guarded([this] { FindTyped(false); });
        // Enter chooses no row then.
        m_typedUnfound ? m_find->setFocus() : DBGridEdicao->setFocus();
    });
    connect(m_find, &QLineEdit::textEdited, this, &TGrlEdicao::FindSoon);
    m_findLater.setSingleShot(true);
    connect(&m_findLater, &QTimer::timeout, this, [this] { Guarded([this] { FindTyped(false); }); });
    m_find->installEventFilter(this);
    btImprim->installEventFilter(this);
    // Letters typed in the grid go on in the search field. Focus comes first, so that the next
    // letter already lands there.
    connect(DBGridEdicao, &TListGrid::TypedToFind, this, [this](const QString &text) {
        m_find->setFocus();
        m_find->setText(text);
        FindSoon();
    });
    DBGridEdicao->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(DBGridEdicao, &QWidget::customContextMenuRequested, this, [this](const QPoint &position) {
        m_operationsMenu->popup(DBGridEdicao->viewport()->mapToGlobal(position));
    });
    connect(DBGridEdicao, &TListGrid::Chosen, this, [this] { Guarded([this] { ChooseRow(); }); });
    connect(DBGridEdicao, &TListGrid::CellButtonClicked, this,
            [this](const QModelIndex &cell) { Guarded([this, cell] { CellButtonClick(cell); }); });
    // Queued, so that the slot runs from the event loop after the grid has finished with the drag,
    // not in the middle of it.
    connect(DBGridEdicao, &TListGrid::ColumnsDragged, this, &TGrlEdicao::KeepDraggedColumns, Qt::QueuedConnection);
    connect(DBGridEdicao, &TListGrid::MarksChanged, this, &TGrlEdicao::ShowSel);
    connect(DBGridEdicao->Model(), &TListModel::ReadFailed, this, &TGrlEdicao::SetEditStatusText, Qt::QueuedConnection);
    connect(DBGridEdicao->horizontalHeader(), &QHeaderView::sectionClicked, this,
            [this](int column) { Guarded([this, column] { TitleClick(column); }); });
    for (const auto signal : {&TDataSet::ResetDone, &TDataSet::RowsAdded, &TDataSet::RowRemoved})
        connect(QueryEdicao, signal, this, &TGrlEdicao::ShowCount);
    connect(QueryEdicao, &TListRows::Counted, this, &TGrlEdicao::ShowCount);
    // Other columns are searched once it is known that there are few rows.
    connect(QueryEdicao, &TListRows::Counted, this, [this] {
        // Just a search that found nothing is repeated. With a known count below its limit,
        // PlacesToFind offers all shown columns as well.
        if (m_typedUnfound)
            FindSoon();
    });
}

void TGrlEdicao::TellError(const QString &text)
{
    // Over the window that the user sees, which may be a card.
    ShowGrlMessage(text, GrlKind::Error);
}

void TGrlEdicao::Guarded(const std::function<void()> &work)
{
    // Stops database errors alone; other exceptions pass through. A cancelled statement ends the
    // work without a message.
    try {
        work();
    } catch (const EDatabaseError &error) {
        if (error.GetKind() != EDatabaseError::Cancelled)
            TellError(error.Text());
    }
}

int TGrlEdicao::ShowModal()
{
    // Set anew at each showing, since OnClose goes by it as well.
    setAttribute(Qt::WA_DeleteOnClose, !(m_cfg.flags & Cfg::KeepOpen));
    if (!m_shown && !FirstShow()) {
        // A window that was never shown does not close either, so the deletion that closing would
        // bring is asked for here. With KeepOpen it stays with its caller, and the next ShowModal
        // tries FirstShow again.
        if (testAttribute(Qt::WA_DeleteOnClose))
            deleteLater();
        return mrCancel;
    }
    return TGrlForm::ShowModal();
}

void TGrlEdicao::OnShow()
{
    // After ShowModal m_shown is already set and this does nothing. The rejection is queued
    // because the window is still in the middle of being shown.
    if (!m_shown && !FirstShow())
        QMetaObject::invokeMethod(this, &TGrlEdicao::reject, Qt::QueuedConnection);
    DBGridEdicao->setFocus();
}

// Columns, conditions and data. False when the user declined to state conditions, or to wait.
bool TGrlEdicao::FirstShow()
{
    try {
        // A field that the rows lack was left out, and its number with it.
        const auto missing = [this](int number) { return number == 0 || std::abs(number) > EditFields.size(); };
        // EditField() takes a number without checking it, so these lists are cleaned before
        // anything uses them. With six fields, 7, -7 and 0 are removed, while -6 stays as a
        // downward order.
        for (QList<int> *numbers : {&EditOrderFields, &EditLayoutColumns, &EditTotalsOffered, &EditTotalsSelected})
            numbers->removeIf(missing);
        QList<TConditionField> conditions;
        QVariantList from;
        QVariantList to;
        for (const TEditField &field : EditFields) {
            // Conditions and their two lists of values run in parallel, so a field that is passed
            // over must be missing from all three.
            if (!field.InGrid() || field.type == TFieldType::Blob)
                continue;
            conditions << TConditionField{field.Column(), field.lookup};
            from << field.from;
            to << field.to;
        }
        EditConsulta->SetCons(conditions, windowTitle() + " [Consulta]");
        if (m_status[4].isValid())
            EditConsulta->SetConsInit(from, to, m_status[4].toBool(), m_status[5].toBool(), m_status[6].toBool());
        // Afterwards both lists are the same: either all grid fields are shown at first, or just
        // those named for the layout.
        if (EditLayoutColumns.isEmpty())
            EditLayoutColumns = EditGridFields;
        else
            EditGridFields = EditLayoutColumns;
        // Taken before LoadColumns and ChooseLayoutAtEntry run, so that they hold what the program
        // chose. FindsForCaller compares the current order with this one.
        EditInitialTotals = EditTotalsSelected;
        EditInitialOrder = EditOrderFields;
        EditInitialBreaks = EditBreakFlags;
        LoadColumns();
        // The layout is settled before the conditions are asked for. Declining either ends the
        // opening before the list itself is read.
        if (!ChooseLayoutAtEntry(*this) || (m_cfg.flags & Cfg::AskFirst && !AskConditions()))
            return false;
        // The order matters: ColumnsToShow measures the texts of the rows that this opens.
        OpenEditQuery();
        BuildEditColumns();
        if (ReadForAmounts(*this, m_cfg.flags)) {
            // Grows the window but does not go beyond the screen: with 960 now, columns of 1200
            // and a screen of 1024, 1248 is wanted and 1024 is taken.
            const int wanted = std::max(width(), DBGridEdicao->horizontalHeader()->length() + AroundGrid);
            resize(std::min(wanted, screen()->availableGeometry().width()), height());
        }
        Imp_Fichas->setVisible(!m_events.onCard);
        // Set last, so that an opening that was declined or failed starts from the beginning next
        // time.
        m_shown = true;
        return true;
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::Cancelled)
            return false;
        qWarning("%s (%s)", error.what(), qPrintable(error.Detail()));
        TellError("Erro ao ler os dados.\r\n\r\n(" + error.Text() + ")");
        return false;
    }
}

bool TGrlEdicao::AskConditions()
{
    // The dialog offers a new record only if the list does. btConsultarClick shows the same
    // dialog, for which the button is hidden again below.
    EditConsulta->btNovo->setVisible(!btNovo->isHidden());
    for (;;) {
        const int answer = EditConsulta->ShowModal();
        if (answer == mrYes) {
            // A new record needs the fields of the list, none of its rows.
            TListSelect none = m_select;
            // A condition that no row meets gives the fields without reading data. m_select itself
            // is untouched, and the dialog comes back after the new record until the user accepts
            // or declines.
            none.where = {"1 <> 1"};
            QueryEdicao->SetSelect(none, EditTable, KeyFields());
            QueryEdicao->Open();
            btNovoClick();
            continue;
        }
        EditConsulta->btNovo->hide();
        return answer == mrOk;
    }
}

static bool IsTaxNumber(const TEditField &field)
{
    return TTypedValue::HoldsTaxNumbers(field.Column());
}

// What the first rows show in a column.
static QStringList FirstTexts(TListRows &rows, const TEditField &field)
{
    static constexpr int Sample = 50;
    // A list without a key opens with its first row only.
    if (rows.FetchedCount() < Sample)
        rows.FetchMore(Sample - rows.FetchedCount());
    // The texts are those that the display format gives, not the raw values. A blob column yields
    // none.
    const int index = rows.FieldIndex(field.name);
    QStringList texts;
    for (int row = 0; row < std::min(Sample, rows.FetchedCount()) && !rows.Field(index).IsBlob(); ++row)
        texts << rows.Field(index).Display(rows.ValueAt(row, index));
    return texts;
}

// So much of the texts that their beginnings tell them apart, as those of types and states do.
static QStringList TellingParts(QStringList texts)
{
    // A shorter beginning would hardly be readable, even where one letter is enough to tell the
    // texts apart.
    constexpr qsizetype Shortest = 4;
    texts.removeDuplicates();
    texts.sort();
    qsizetype length = Shortest;
    // After sorting, the texts with the longest common beginning are neighbours, so comparing each
    // with the one before is enough. "Pending paid" and "Pending post" share 9 characters, so 10
    // are kept: "Pending pa…" and "Pending po…".
    for (qsizetype i = 1; i < texts.size(); ++i) {
        const auto same = std::ranges::mismatch(texts[i - 1], texts[i]).in1 - texts[i - 1].cbegin();
        length = std::max(length, qsizetype(same) + 1);
    }
    for (QString &text : texts) {
        if (text.size() > length)
            text = text.left(length) + "…";
    }
    return texts;
}

// How narrow a column may become.
struct TColumnNeeds
{
    // The widths below keep whole >= content >= telling, so each later step of FitIntoRoom allows
    // at least as much cutting. Name is a text that takes the spare room, and Other also covers
    // the columns whose width the user dragged.
    enum Kind { Name, Text, Number, Other } kind;
    int whole;    // with its caption
    int content;  // its caption is cut
    int telling;  // its texts are cut too, and still tell one from the other
};

// Takes what the first columns, one for each least width, have too much: from the widest first.
static void Narrow(QList<TListColumn> &columns, const QList<int> &least, int room)
{
    // The excess is the sum of the widths less the room. Columns behind the last entry of least
    // are neither counted nor changed.
    int excess = -room;
    int widest = 0;
    for (qsizetype i = 0; i < least.size(); ++i) {
        excess += columns[i].width;
        widest = std::max(widest, columns[i].width);
    }
    // Lowers a common ceiling pixel by pixel. Widths 200, 150 and 100 with room for 400 have 50
    // too much, and all of it comes from the first: 150, 150, 100. From then on the first two
    // would shrink together. A column that has reached its least width stays there while the
    // ceiling sinks past it.
    for (; excess > 0 && widest > 0; --widest) {
        for (qsizetype i = 0; i < least.size(); ++i) {
            if (columns[i].width == widest && widest > least[i]) {
                --columns[i].width;
                --excess;
            }
        }
    }
}

static constexpr int ReadableName = 130;

// Names give way last, since two may differ only at their ends. No name is cut to a stump for what follows the numbers.
static void FitIntoRoom(QList<TListColumn> &columns, const QList<TColumnNeeds> &needs, int room)
{
    static constexpr int CutName = 64;
    using Needs = TColumnNeeds;
    // Each step allows more than the one before: nothing cut, captions of texts cut, texts cut to
    // their telling parts, then captions of numbers cut and names down to 130, and last names down
    // to 64. Narrow does nothing once the columns fit, so a later step acts only if the earlier
    // ones were not enough.
    const std::function<int(const Needs &)> steps[] = {
        [](const Needs &c) { return c.whole; },
        [](const Needs &c) { return c.kind == Needs::Text ? c.content : c.whole; },
        [](const Needs &c) { return c.kind == Needs::Text ? c.telling : c.whole; },
        [](const Needs &c) { return c.kind == Needs::Name ? std::min(c.whole, ReadableName) : c.telling; },
        [](const Needs &c) { return c.kind == Needs::Name ? std::min(c.whole, CutName) : c.telling; },
    };
    // Columns behind the last number are given up from the right while even the fourth step would
    // not fit. Name 130, number 90 and text 90 need 310; with room for 250 the text is dropped
    // from the fitting, and 220 fit. It keeps its width and is reached by scrolling.
    qsizetype count = needs.size();
    int readable = 0;
    for (const Needs &column : needs)
        readable += steps[3](column);
    while (readable > room && count > 0 && needs[count - 1].kind != Needs::Number)
        --count;
    for (const auto &step : steps) {
        QList<int> least;
        for (const Needs &column : needs.first(count))
            least << step(column);
        Narrow(columns, least, room);
    }
}

// Gives the room that the columns leave to those whose texts are cut, from left to right.
static void Widen(QList<TListColumn> &columns, const QList<int> &whole, int room)
{
    // What is left may be negative, and then the loop does not run, which std::clamp needs, as its
    // upper bound must not lie below 0. With 100 to spare, columns of 200 and 100 that want 260
    // and 180 become 260 and 140.
    for (const TListColumn &column : columns)
        room -= column.width;
    for (qsizetype i = 0; i < columns.size() && room > 0; ++i) {
        const int more = std::clamp(whole[i] - columns[i].width, 0, room);
        columns[i].width += more;
        room -= more;
    }
}

// Where the list names no column to take the rest of the room, its longest text does.
static void StretchLongestText(QList<TListColumn> &columns, const TGrlEdicao &list)
{
    constexpr int ShortestName = 20;
    if (std::ranges::any_of(columns, [](const TListColumn &column) { return column.flags.testFlag(Fld::Stretch); }))
        return;
    // Length is the field's declared width, not that of its present texts. Tax numbers and other
    // types count as 0 and so cannot reach the minimum.
    const auto length = [&list](const TListColumn &column) {
        const TEditField &field = list.EditField(column.fieldNo);
        return field.IsText() && !IsTaxNumber(field) ? field.width : 0;
    };
    const auto longest = std::ranges::max_element(columns, {}, length);
    if (longest != columns.end() && length(*longest) >= ShortestName)
        longest->flags |= Fld::Stretch;
}

// Pixels of a column beside its texts, and the least that is left of a text's caption.
static constexpr int Padding = 16, CutCaption = 40;

// Tells the names from texts such as types and states, of which a part will do.
static void FindNames(QList<TColumnNeeds> &needs, const QList<TListColumn> &columns, const TGrlEdicao &list)
{
    // Runs after StretchLongestText, whose flag marks the column that becomes a name here. The
    // other texts learn how far they may be cut.
    constexpr int ManyKinds = 50;
    for (qsizetype i = 0; i < columns.size(); ++i) {
        TColumnNeeds &column = needs[i];
        if (column.kind != TColumnNeeds::Text)
            continue;
        if (columns[i].flags & Fld::Stretch) {
            column.kind = TColumnNeeds::Name;
            // The first rows may have none.
            column.whole = std::max(column.whole, ReadableName);
            continue;
        }
        // Further down there may stand what the first rows lack.
        const TEditField &field = list.EditField(columns[i].fieldNo);
        const QStringList texts =
            TellingParts(FirstTexts(*list.QueryEdicao, field) + list.EditConsulta->Choices(field.name, ManyKinds));
        const int width = WidestOf(texts, QFontMetrics(list.DBGridEdicao->font())) + Padding;
        // The width of the shortened texts, but at least 40 and at most the whole column: texts of
        // 70 pixels need 86 with the padding. Content is raised with it, so that the order of the
        // three widths holds.
        column.telling = std::min(column.whole, std::max(CutCaption, width));
        column.content = std::max(column.content, column.telling);
    }
}

// Whether more of the texts stay apart when their middle is cut out than when they lose their ends.
static bool EndsTellMore(const QStringList &texts, const QFontMetrics &metrics, int room)
{
    // Counts how many different texts remain after cutting. "Branch North 1" and "Branch North 2"
    // may both end as "Branch…", but stay two when the middle goes. On a tie the ends are cut.
    const auto apart = [&](Qt::TextElideMode mode) {
        QSet<QString> cut;
        for (const QString &text : texts)
            cut << metrics.elidedText(text, mode, room);
        return cut.size();
    };
    return apart(Qt::ElideMiddle) > apart(Qt::ElideRight);
}

// Works out three things for each column: the width it starts with, the width that would show its
// longest text, and how far it may shrink. An ordinary list is only widened into spare room; one
// that is read for its amounts is also narrowed until these are in sight.
QList<TListColumn> TGrlEdicao::ColumnsToShow() const
{
    constexpr int Spare = 12, AroundCaption = 30;
    QList<TListColumn> columns;
    QList<int> longest;
    QList<TColumnNeeds> needs;
    const QFontMetrics metrics(DBGridEdicao->font());
    QFont bold = DBGridEdicao->font();
    bold.setBold(true);
    for (const int number : EditGridFields) {
        const TEditField &field = EditField(number);
        if (!field.InGrid())
            continue;
        const int title = QFontMetrics(bold).horizontalAdvance(field.caption) + AroundCaption;
        // The most that a text takes at first: its declared width, held between 4 and 60 average
        // characters. With characters of 7 pixels a field of 10 gets 90, and one of 200 gets 440.
        const int room = metrics.averageCharWidth() * std::clamp(field.width, 4, 60) + 20;
        // No wider than what stands in it, so that more columns are in sight.
        const bool amount = EditTotalsOffered.contains(number);
        // The sample texts added below keep a least width for tax numbers and amounts, whatever
        // short values the first rows hold.
        QStringList texts = FirstTexts(*QueryEdicao, field);
        // These may all be zeros, or have the short tax numbers of this country.
        if (IsTaxNumber(field))
            texts << QString(11, '0');
        else if (amount)
            texts << QueryEdicao->FieldByName(field.name).Display(999.99);
        // An empty list has nothing to measure, so the declared width decides.
        const int whole = QueryEdicao->IsEmpty() ? room : WidestOf(texts, metrics) + Padding + Spare;
        // A tax number is never cut.
        const bool isText = field.IsText() && !IsTaxNumber(field);
        const int text = isText ? std::min(room, whole) : whole;
        const bool ordered = EditOrderFields.contains(number) || EditOrderFields.contains(-number);
        columns << TListColumn{number, field.name, field.flags, m_widths.value(number, std::max(title, text)), ordered};
        // Not held to the limit for texts, so that Widen can show long ones in full where room is
        // left.
        longest << m_widths.value(number, whole);
        // A width of 0 means that the user has not dragged the column. A dragged one gets the same
        // value for all three needs, so no step can narrow it.
        if (const int given = m_widths.value(number)) {
            needs << TColumnNeeds{TColumnNeeds::Other, given, given, given};
            continue;
        }
        // Amounts keep some spare room: longer ones may follow the rows that were measured.
        const int uncut = std::max(title - Spare, amount ? text : text - Spare);
        // An amount keeps one more digit than was measured. With a text width of 92 and a digit of
        // 7 its content needs 87, that of another column 80.
        const int content = text - Spare + (amount ? metrics.horizontalAdvance('0') : 0);
        // Two figures may differ by their captions alone.
        const int inLines =
            WidestOf(CaptionLines(field.caption, QFontMetrics(bold), 0), QFontMetrics(bold)) + AroundCaption - Spare;
        // A text may lose most of its caption, down to 40 pixels. Other columns stay wide enough
        // for the caption broken into lines.
        const int captionCut = std::min(uncut, std::max(content, isText ? CutCaption : inLines));
        const auto kind = isText ? TColumnNeeds::Text : field.IsNumber() ? TColumnNeeds::Number : TColumnNeeds::Other;
        needs << TColumnNeeds{kind, uncut, captionCut, captionCut};
    }
    // Before the window is visible its present size is not the final one, so the size that it will
    // grow to is used.
    const QSize window = isVisible() ? size() : GrownSize(size(), screen()->availableSize());
    Widen(columns, longest, window.width() - AroundGrid);
    // Once the user has dragged any column, no other is picked to stretch.
    if (m_widths.isEmpty())
        StretchLongestText(columns, *this);
    // Records that have cards are found by their names, whatever totals their list has.
    if (!ReadForAmounts(*this, m_cfg.flags) || m_events.onNew)
        return columns;
    // During the first showing FirstShow can still widen the window up to the screen, so that is
    // the room. Later the window's own width counts.
    const int room = (m_shown ? width() : screen()->availableGeometry().width()) - AroundGrid;
    const int wanted = std::accumulate(needs.cbegin(), needs.cend(), 0,
                                       [](int sum, const TColumnNeeds &column) { return sum + column.whole; });
    // Reading texts and choices to tell names apart is spared when everything fits uncut.
    if (wanted > room)
        FindNames(needs, columns, *this);
    FitIntoRoom(columns, needs, room);
    // Comes after the fitting, since the answer depends on the final width of the column.
    for (qsizetype i = 0; i < columns.size(); ++i) {
        if (needs[i].kind == TColumnNeeds::Name)
            columns[i].endsTell = EndsTellMore(FirstTexts(*QueryEdicao, EditField(columns[i].fieldNo)), metrics,
                                               columns[i].width - Padding);
    }
    return columns;
}

void TGrlEdicao::BuildEditColumns()
{
    DBGridEdicao->SetColumns(ColumnsToShow());
    ShowSel();
    QHeaderView *header = DBGridEdicao->horizontalHeader();
    const int first = EditOrderFields.value(0);
    // The first order field alone gets the arrow, and none is shown if it is not among the
    // columns. Without an order first is 0, which is no field number and is not found either.
    const qsizetype column = EditGridFields.indexOf(std::abs(first));
    header->setSortIndicatorShown(column >= 0);
    if (column >= 0)
        header->setSortIndicator(int(column), first < 0 ? Qt::DescendingOrder : Qt::AscendingOrder);
    // The test for 0 must come first, because EditField(0) would reach before the start of the
    // list.
    const QString findHint = first == 0 ? "Localizar" : "Localizar em " + EditField(first).caption;
    m_find->setPlaceholderText(FindsForCaller() || !m_events.findWithin.isEmpty() ? m_events.findHint : findHint);
}

QString TGrlEdicao::CountText() const
{
    const int count = QueryEdicao->Count();
    return count < 0 ? "..." : QString::number(count) + " Reg.";
}

void TGrlEdicao::ShowCount()
{
    m_count->setText(CountText());
    // Rows that are read again come without marks.
    ShowSel();
    // The caller's buttons that need a row are switched together with those of the window.
    const bool any = QueryEdicao->Active() && !QueryEdicao->IsEmpty();
    for (QWidget *button :
         m_rowButtons
             + QWidgetList{btEditar, btEliminar, btFicha, btImprim, btSelec, btPrimReg, btRegAnt, btRegSeg, btUltReg})
        button->setEnabled(any);
    for (QAction *action : {Imp_Fichas, Imp_MapasEtiquetas, Imp_Sumario, Oper_MarcarTodos, Oper_DesmarcarTodos,
                            Oper_InverterMarcados, Oper_VerCelula, Oper_CopiarCelula, Oper_ExportarDados})
        action->setEnabled(any);
}

void TGrlEdicao::ShowSel()
{
    const int marked = DBGridEdicao->MarkedCount();
    m_marks->setText(marked == 0 ? QString() : QString::number(marked) + " Sel.");
}

void TGrlEdicao::SetEditStatusText(const QString &text)
{
    m_statusText->setText(text);
}

void TGrlEdicao::TitleClick(int column)
{
    const int number = DBGridEdicao->Model()->Column(column).fieldNo;
    // Sorting is a part of configuring, so a list that may not be configured keeps its order.
    if (btConfig->isHidden() || !m_canConfigure || !EditField(number).CanOrder())
        return;
    const auto entry =
        std::find_if(EditOrderFields.begin(), EditOrderFields.end(), [number](int n) { return std::abs(n) == number; });
    // From the order {3, -5}, a click on field 5 leaves {5}, and Ctrl with the click gives {3, 5}.
    // Ctrl on field 7 adds it at the end: {3, -5, 7}.
    if (QGuiApplication::keyboardModifiers() & Qt::ControlModifier) {
        if (entry != EditOrderFields.end())
            *entry = -*entry;
        else
            EditOrderFields << number;
    } else {
        EditOrderFields = {entry != EditOrderFields.end() ? -*entry : number};
    }
    // One 0 for each order field: the old groups belonged to the old order, so the new one starts
    // without any.
    EditBreakFlags = QString(EditOrderFields.size(), '0');
    EditLayoutName = LayoutChanged;
    ApplyShape();
}

// A long list is searched once the user pauses, not for each letter.
void TGrlEdicao::FindSoon()
{
    static constexpr int LongList = 2'000;
    const int count = QueryEdicao->Count();
    // Stopped in either case, so that no older search follows this one. A negative count means
    // that the rows are still being counted, and such a list is treated as a long one.
    m_findLater.stop();
    if (count >= 0 && count < LongList)
        Guarded([this] { FindTyped(false); });
    else
        m_findLater.start(150);
}

// First the column by which the rows are sorted, where neighbours are alike; else the current one.
QList<TFindPlace> TGrlEdicao::PlacesToFind() const
{
    // The order of the places is relied on: FindTyped keeps an index into them, which FoundAs
    // reads later. They are the sorted column by its beginning, then that column and findWithin by
    // any part, and, for fewer than 10,000 counted rows, all shown columns by any part and by
    // their beginnings.
    const int current = DBGridEdicao->CurrentColumn();
    const QString column = !EditOrderFields.isEmpty() ? EditField(EditOrderFields.first()).name
                           : current >= 0             ? DBGridEdicao->Model()->Column(current).name
                                                      : QString();
    if (column.isEmpty())
        return {};
    QList<TFindPlace> places{{{column}, TTypedValue::Begins},
                             {m_events.findWithin + QStringList(column), TTypedValue::Contains}};
    // The user would wait for all the columns of more rows.
    static constexpr int Most = 10'000;
    if (const int count = QueryEdicao->Count(); count >= 0 && count < Most) {
        QStringList shown;
        for (const TListColumn &other : DBGridEdicao->Columns())
            shown << other.name;
        places << TFindPlace{shown, TTypedValue::Contains} << TFindPlace{shown, TTypedValue::Begins};
    }
    return places;
}

void TGrlEdicao::FindTyped(bool next)
{
    if (m_find->text().isEmpty() || !QueryEdicao->Active())
        return;
    TWaitCursor wait;
    const QString typed = m_find->text();
    const QList<TFindPlace> places = PlacesToFind();
    bool found = false;
    if (FindsForCaller()) {
        found = m_events.onFind(typed, next);
    } else {
        // F3 goes on in the place where the current row was found, from the row behind it.
        // std::exchange gives that start to the first attempt alone, so later places begin at the
        // first row. When all have failed, m_findPlace stands past the end, and a further F3 finds
        // nothing until a new search.
        bool behind = next;
        for (m_findPlace = next ? m_findPlace : 0; m_findPlace < places.size(); ++m_findPlace) {
            found = QueryEdicao->Find(places.first(m_findPlace + 1), typed, std::exchange(behind, false));
            if (found)
                break;
        }
    }
    // Only a new search decides this. When F3 runs out of matches, the current row is still one
    // that was found, and Enter may choose it.
    if (!next)
        m_typedUnfound = !found;
    const bool inAllColumns = FindsForCaller() || places.size() > 2;
    SetEditStatusText(found ? QString()
                            : "Sem mais registos com \"" + typed + "\""
                                  + (inAllColumns ? "" : ". \"Consul.\" procura nas outras colunas."));
}

// Without a match the current row is one that nobody asked for.
void TGrlEdicao::ChooseFound()
{
    // Enter may come before the pause is over. The search is made now, so that the row belongs to
    // the text as it stands.
    if (m_findLater.isActive()) {
        m_findLater.stop();
        Guarded([this] { FindTyped(false); });
    }
    const bool sought = !m_find->text().isEmpty();
    if (sought && m_typedUnfound)
        return;
    // Where nothing can be selected, Enter just leads to the grid.
    if (btSelec->isHidden()) {
        DBGridEdicao->setFocus();
    } else if (sought && DBGridEdicao->MarkedCount() > 0) {
        // Alone it would be left out, as the marked ones are taken.
        DBGridEdicao->selectionModel()->select(DBGridEdicao->currentIndex(),
                                               QItemSelectionModel::Select | QItemSelectionModel::Rows);
        DBGridEdicao->setFocus();
    } else {
        btSelecClick();
    }
}

bool TGrlEdicao::eventFilter(QObject *object, QEvent *event)
{
    if (object == m_find && event->type() == QEvent::KeyPress) {
        auto *key = static_cast<QKeyEvent *>(event);
        switch (key->key()) {
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
            // The grid gets the same key event, so the user can walk through the rows without
            // leaving the field first. Returning true keeps the field from handling it as well.
            DBGridEdicao->setFocus();
            QCoreApplication::sendEvent(DBGridEdicao, event);
            return true;
        case Qt::Key_Return:
        case Qt::Key_Enter:
            if (key->modifiers() & Qt::ShiftModifier)
                btLocalizar->click();
            else
                ChooseFound();
            return true;
        // Handled here, so that Escape empties the search and does not go on to the window.
        case Qt::Key_Escape:
            m_find->clear();
            DBGridEdicao->setFocus();
            return true;
        default: break;
        }
    }
    // The text is set just before Qt shows it, because another printer may have been chosen
    // meanwhile. The event then goes on as usual.
    if (object == btImprim && event->type() == QEvent::ToolTip)
        btImprim->setToolTip(GrlImpres->CurPrinterName() + "\nOutras Impressões (Alt+0)");
    return TGrlForm::eventFilter(object, event);
}

void TGrlEdicao::ChooseRow()
{
    // The first action that is offered wins: select, then edit, then the card. With none of them
    // nothing happens.
    if (!btSelec->isHidden())
        btSelecClick();
    else if (!btEditar->isHidden())
        btEditar->click();
    else if (!btFicha->isHidden())
        btFicha->click();
}

void TGrlEdicao::btSelecClick()
{
    // ChooseRow and ChooseFound call this directly, past the button, so its state has to be
    // checked here. ShowCount disables it for an empty list.
    if (!btSelec->isHidden() && btSelec->isEnabled())
        CloseWith(mrOk);
}

void TGrlEdicao::btNovoClick()
{
    if (btNovo->isHidden())
        return;
    bool inserted = false;
    {
        SetEditStat(true, true);
        // Resets the state at the end of the block, even when the callback or the card throws.
        const auto closed = qScopeGuard([this] { SetEditStat(false, false); });
        inserted = m_events.onNew ? m_events.onNew(*this, EditTable)
                                  : TGrlFichaAlter(*this, true).ExecEditRec(windowTitle() + " [Novo]");
    }
    // The columns were measured by the rows that were there.
    if (inserted && m_shown)
        BuildEditColumns();
    DBGridEdicao->setFocus();
    // Told after a cancelled card too, then with false. By now the state is reset and the columns
    // are measured again.
    if (m_events.onAfterNew)
        m_events.onAfterNew(inserted);
}

void TGrlEdicao::btEditarClick()
{
    if (btEditar->isHidden() || QueryEdicao->IsEmpty())
        return;
    // The card shows the record as it is now, not as it was when the list was read.
    if (!QueryEdicao->Reread()) {
        // Reread found no such row, so the whole list is read again and the vanished record
        // disappears from it.
        TellError("O registo foi eliminado por outro utilizador.");
        btRelerClick();
        return;
    }
    {
        SetEditStat(false, true);
        const auto closed = qScopeGuard([this] { SetEditStat(false, false); });
        if (m_events.onEdit)
            m_events.onEdit(*this, EditTable);
        else
            TGrlFichaAlter(*this, false).ExecEditRec(windowTitle() + " [Editar]");
    }
    // Done whatever the card or onEdit answered, so that the row shows what is stored now.
    QueryEdicao->Reread();
    DBGridEdicao->setFocus();
}

void TGrlEdicao::btConsultarClick()
{
    // The list is read again even if the conditions are the same, but only a change marks the
    // layout as changed.
    if (EditConsulta->ShowModal() == mrOk) {
        OpenEditQuery();
        if (EditConsulta->Modified())
            EditLayoutName = LayoutChanged;
    }
    DBGridEdicao->setFocus();
}

// Clears the conditions in two stages. m_sought is emptied by its first use, so if the list was
// empty after a search, one click removes that search's condition and the next one removes all.
void TGrlEdicao::btTodosClick()
{
    // Who has just sought in vain wants his period back.
    if (const QString sought = std::exchange(m_sought, {}); !sought.isEmpty() && QueryEdicao->IsEmpty())
        EditConsulta->SetFldConsInit(sought, {}, {});
    else
        EditConsulta->DropConditions();
    EditLayoutName = LayoutChanged;
    OpenEditQuery();
    DBGridEdicao->setFocus();
}

void TGrlEdicao::Oper_CopiarCelulaClick()
{
    // Copies the text as the grid shows it. Without a current cell the index is invalid, and the
    // clipboard gets an empty text.
    QGuiApplication::clipboard()->setText(DBGridEdicao->currentIndex().data().toString());
}
