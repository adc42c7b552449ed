/*
 * Lets the user reshape a list in a dialog and keep the result as a named layout. A TListShape
 * goes into three reorderable check lists through ShowShape and comes back out through ReadShape,
 * on which Save and Apply build. m_chosen holds the stored layout behind the lists and m_shown the
 * shape they were filled with; whoever refills the lists or stores them must bring both up to
 * date, or Apply gives the list a wrong layout name. ChooseLayoutAtEntry is a smaller dialog that
 * only picks a stored layout.
 */
#include "screens/list/grlcfgedicao.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/database/databaseerror.h"
#include "screens/list/grledicao.h"

#include <QGroupBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QListWidget>
#include <QShortcut>
#include <QTreeWidget>

// Stands first in the box, at index 0; an index above 0 is therefore a stored layout.
static const char *const NoLayout = "<Nenhuma>";
static const char *const LastLayout = "<Última>";
static const char *const UnnamedLayout = "<Indefinida>";
// Columns of the order list.
enum { InOrder, Downwards, Break };
static constexpr int RowHeight = 26;

// The dialog puts these names in the box or writes them itself, and Apply writes LastLayout anew
// each time. EnableControls therefore allows no saving or deleting under them.
static bool IsReserved(const QString &name)
{
    return name == NoLayout || name == LastLayout || name == UnnamedLayout;
}

// Leaves the widths out: a column that is only wider does not make a layout a changed one. The
// same fields in another sequence do.
static bool SameShape(const TListShape &a, const TListShape &b)
{
    return a.columns == b.columns && a.totals == b.totals && a.order == b.order && a.breaks == b.breaks
           && a.printFlags == b.printFlags;
}

TGrlCfgEdicao::TGrlCfgEdicao(TGrlEdicao &list)
    : TGrlForm(&list)
    , lstColDest(Make<QListWidget>("lstColDest"))
    , lstOrdDest(Make<QTreeWidget>("lstOrdDest"))
    , lstTotDest(Make<QListWidget>("lstTotDest"))
    , m_list(list)
    , m_printing(Make<QGroupBox>("gbImpressao", "Impressão"))
    , m_totals(Make<QGroupBox>("gbTotais", "Totais"))
{
    setWindowTitle("Configuração da Visualização");
    BuildLayout();
    LoadConfigs();
    const QString applied = list.EditLayoutName;
    const int known = cbConfig->findText(applied);
    if (applied.isEmpty() || known < 0) {
        // Columns that were dragged another day are neither the program's choice nor a layout.
        const bool untouched = applied.isEmpty() && SameShape(m_list.Shape(), m_list.InitialShape());
        // The box would choose an entry that is only written there when it is left, and the lists would be filled anew
        // under a click.
        cbConfig->setCurrentIndex(untouched ? 0 : -1);
        if (!untouched)
            cbConfig->setEditText(UnnamedLayout);
        cbConfig->lineEdit()->selectAll();
        ShowShape(m_list.Shape());
    } else {
        cbConfig->setCurrentIndex(known);
        ChooseLayout();
    }
}

// Who asks for a direction or a group means the field to count, and a field that does not count has neither.
static void TickTogether(QTreeWidgetItem *item, int column)
{
    // Each setCheckState that changes something emits itemChanged and comes back here. It ends
    // there, as a ticked InOrder and an unticked Downwards or Break match neither branch.
    if (column != InOrder && item->checkState(column) == Qt::Checked) {
        item->setCheckState(InOrder, Qt::Checked);
    } else if (column == InOrder && item->checkState(InOrder) == Qt::Unchecked) {
        item->setCheckState(Downwards, Qt::Unchecked);
        item->setCheckState(Break, Qt::Unchecked);
    }
}

void TGrlCfgEdicao::BuildLayout()
{
    cbConfig->setEditable(true);
    // Pressing Enter must not turn a typed name into an entry, as EnableControls takes an entry
    // above index 0 for a stored layout.
    cbConfig->setInsertPolicy(QComboBox::NoInsert);
    cbConfig->lineEdit()->setMaxLength(30);
    cbConfig->setMinimumWidth(220);
    LoadResGlyph(btGuardar, "save");
    LoadResGlyph(btEliminar, "delete");
    LoadResGlyph(btAplicar, "ok");
    LoadResGlyph(btFech, "cancel");
    LoadResGlyph(btAvanc, "printersetup");
    btGuardar->setToolTip("Guardar Configuração");
    btEliminar->setToolTip("Eliminar Configuração");
    ckbTodos->setToolTip("Visível para todos os utilizadores");
    ckbArranque->setToolTip("Selecionável à entrada");
    btAplicar->setToolTip("Aplicar Configuração");
    btAvanc->setToolTip("Configurações Avançadas");
    btAvanc->setCheckable(true);

    lstOrdDest->setHeaderLabels({"Campo", "Descendente", "Quebra"});
    lstOrdDest->setRootIsDecorated(false);
    lstOrdDest->header()->setStretchLastSection(false);
    // The header's own hint does not know that the style sheet makes captions bold.
    for (int column = 0; column < lstOrdDest->columnCount(); ++column)
        lstOrdDest->setColumnWidth(column,
                                   fontMetrics().horizontalAdvance(lstOrdDest->headerItem()->text(column)) + 28);
    lstOrdDest->header()->setSectionResizeMode(InOrder, QHeaderView::Stretch);
    for (QAbstractItemView *view : std::initializer_list<QAbstractItemView *>{lstColDest, lstOrdDest, lstTotDest}) {
        view->setDragDropMode(QAbstractItemView::InternalMove);
        view->setDefaultDropAction(Qt::MoveAction);
        view->setToolTip("Arrastar, ou Ctrl+↑ e Ctrl+↓, para mudar a ordem");
    }

    SetLayout(Column{
        Row{"Config.", cbConfig, btGuardar, btEliminar, ckbTodos, ckbArranque, Stretch},
        Fill(Row{
            Fill(Group{"Colunas", lstColDest}, 2),
            Fill(Group{"Ordem dos Registos", lstOrdDest}, 3),
            Fill(Group{m_totals, lstTotDest}, 2),
        }),
        Group{m_printing,
              Grid{
                  {ckbLogo, ckbSepDet, ckbSoTotais, ckbNovaPagQ},
                  {ckbRodape, ckbDataHora, ckbNumPag, ckbTotPag},
              }},
        Row{btAvanc, Stretch, btAplicar, btFech},
    });
    m_printing->hide();
    m_totals->setVisible(!m_list.EditTotalsOffered.isEmpty());
    SetDefaultButton(btAplicar);
    SetModalResult(btFech, mrCancel);
    // isHidden knows what was hidden on purpose. isVisible would be false in both cases, as the
    // window is not shown yet.
    resize(m_totals->isHidden() ? 720 : 880, 520);

    // activated reports only a choice by the user. Code that calls setCurrentIndex has to call
    // ChooseLayout itself, and Save can select its entry without refilling the lists.
    connect(cbConfig, &QComboBox::activated, this, &TGrlCfgEdicao::ChooseLayout);
    connect(cbConfig, &QComboBox::editTextChanged, this, &TGrlCfgEdicao::EnableControls);
    connect(btGuardar, &QToolButton::clicked, this, &TGrlCfgEdicao::Save);
    connect(btEliminar, &QToolButton::clicked, this, &TGrlCfgEdicao::Delete);
    connect(btAplicar, &QPushButton::clicked, this, &TGrlCfgEdicao::Apply);
    connect(btAvanc, &QPushButton::toggled, m_printing, &QWidget::setVisible);
    connect(ckbRodape, &QCheckBox::toggled, this, &TGrlCfgEdicao::EnableControls);
    connect(lstColDest, &QListWidget::itemChanged, this, &TGrlCfgEdicao::EnableControls);
    connect(lstOrdDest, &QTreeWidget::itemChanged, this, &TickTogether);
    connect(new QShortcut(Qt::CTRL | Qt::Key_Up, this), &QShortcut::activated, this, [this] { MoveCurrent(-1); });
    connect(new QShortcut(Qt::CTRL | Qt::Key_Down, this), &QShortcut::activated, this, [this] { MoveCurrent(1); });
}

// The sequence is the format of printFlags, one character for each box, and stored layouts depend
// on it. With only ckbRodape and ckbNumPag ticked, ReadShape writes "001010000". A new option
// belongs at the end, where shorter stored texts read as unticked.
std::array<QCheckBox *, 9> TGrlCfgEdicao::PrintOptions() const
{
    return {ckbLogo, ckbSepDet, ckbRodape, ckbDataHora, ckbNumPag, ckbSoTotais, ckbTotPag, ckbArranque, ckbNovaPagQ};
}

void TGrlCfgEdicao::LoadConfigs()
{
    // Clearing and refilling change the text and the index of the box, so the typed name is put
    // back at the end; callers then set the index that they mean.
    const QString name = cbConfig->currentText();
    cbConfig->clear();
    cbConfig->addItem(NoLayout);
    cbConfig->addItems(LayoutNames(m_list));
    cbConfig->setEditText(name);
}

void TGrlCfgEdicao::ChooseLayout()
{
    // Index 0 is NoLayout and -1 a free text. Both, and a name that ReadLayout does not find,
    // leave m_chosen empty and show the initial shape.
    m_chosen = cbConfig->currentIndex() > 0 ? ReadLayout(m_list, cbConfig->currentText()) : std::nullopt;
    ckbTodos->setChecked(m_chosen && m_chosen->forAll);
    ShowShape(m_chosen ? m_chosen->shape : m_list.InitialShape());
}

static Qt::CheckState State(bool checked)
{
    return checked ? Qt::Checked : Qt::Unchecked;
}

// The chosen ones first, in their order; the others behind them by their captions.
static QList<int> Sorted(const TGrlEdicao &list, const QList<int> &chosen, QList<int> offered)
{
    std::stable_sort(offered.begin(), offered.end(), [&list](int a, int b) {
        return QString::localeAwareCompare(list.EditField(a).caption, list.EditField(b).caption) < 0;
    });
    // chosen may hold negative numbers for fields sorted downwards, so both signs are looked up.
    // With chosen {-2}, offered {1, 2, 3} and the caption of 3 before that of 1, the result is
    // {-2, 3, 1}.
    QList<int> all = chosen;
    for (const int number : offered) {
        if (!all.contains(number) && !all.contains(-number))
            all << number;
    }
    return all;
}

static void FillList(QListWidget *widget, const TGrlEdicao &list, const QList<int> &chosen, const QList<int> &offered)
{
    widget->clear();
    for (const int number : Sorted(list, chosen, offered)) {
        auto *item = new QListWidgetItem(list.EditField(number).caption, widget);
        // Without ItemIsDropEnabled a dragged row can land only between rows; dropped on one, it
        // would overwrite it.
        item->setFlags((item->flags() | Qt::ItemIsUserCheckable) & ~Qt::ItemIsDropEnabled);
        item->setSizeHint(QSize(0, RowHeight));
        item->setCheckState(State(chosen.contains(number)));
        item->setData(Qt::UserRole, number);
    }
    widget->setCurrentRow(0);
}

void TGrlCfgEdicao::ShowShape(const TListShape &shape)
{
    QList<int> gridFields;
    QList<int> orderFields;
    for (int number = 1; number <= m_list.EditFields.size(); ++number) {
        const TEditField &field = m_list.EditField(number);
        if (!field.InGrid() || field.caption.isEmpty())
            continue;
        gridFields << number;
        if (field.CanOrder())
            orderFields << number;
    }
    FillList(lstColDest, m_list, shape.columns, gridFields);
    FillList(lstTotDest, m_list, shape.totals, m_list.EditTotalsOffered);
    lstOrdDest->clear();
    for (const int number : Sorted(m_list, shape.order, orderFields)) {
        auto *item = new QTreeWidgetItem(lstOrdDest, {m_list.EditField(number).caption});
        // A row dropped on another would become its child, and ReadShape walks only the top level.
        item->setFlags((item->flags() | Qt::ItemIsUserCheckable) & ~Qt::ItemIsDropEnabled);
        item->setSizeHint(InOrder, QSize(0, RowHeight));
        // position is the place in shape.order and also in shape.breaks. For order {3, -1} and
        // breaks "10", field 3 gets InOrder and Break, field 1 gets InOrder and Downwards, and
        // ReadShape gives the same two values back.
        const qsizetype position = shape.order.indexOf(number);
        item->setCheckState(InOrder, State(position >= 0));
        item->setCheckState(Downwards, State(position >= 0 && number < 0));
        // mid behind the end of a text gives an empty one, so breaks may be shorter than order;
        // the rest counts as no group.
        item->setCheckState(Break, State(position >= 0 && shape.breaks.mid(position, 1) == "1"));
        item->setData(InOrder, Qt::UserRole, std::abs(number));
    }
    const auto options = PrintOptions();
    for (size_t i = 0; i < options.size(); ++i)
        options[i]->setChecked(shape.printFlags.mid(qsizetype(i), 1) == "1");
    // The order of these three steps matters. ReadShape asks whether ckbLogo is enabled, so
    // EnableControls runs first, and it copies the widths from m_shown, so they are set before.
    // Reading the shape back gives it the form that Apply compares with, such as nine print flags;
    // the shape as passed could differ from that without any change by the user.
    EnableControls();
    m_shown.widths = shape.widths;
    m_shown = ReadShape();
}

void TGrlCfgEdicao::EnableControls()
{
    // A read-only layout locks the buttons only while its own name stands in the box; under
    // another name its shape can be saved as a new layout.
    const bool readOnly = m_chosen && m_chosen->readOnly && m_chosen->name == Name();
    const bool named = !Name().isEmpty() && !IsReserved(Name());
    btGuardar->setEnabled(named && !readOnly);
    btEliminar->setEnabled(named && !readOnly && cbConfig->findText(Name()) > 0);
    ckbTodos->setEnabled(named && !readOnly);
    ckbArranque->setEnabled(named && !readOnly);
    ckbLogo->setEnabled(!m_list.EditLogo.isNull() || !m_list.EditHeaderText.isEmpty());
    ckbSoTotais->setEnabled(!m_list.EditTotalsOffered.isEmpty());
    for (QCheckBox *option : {ckbDataHora, ckbNumPag, ckbTotPag})
        option->setEnabled(ckbRodape->isChecked());
    btAplicar->setEnabled(!ReadShape().columns.isEmpty());
}

static QList<int> CheckedNumbers(const QListWidget *widget)
{
    QList<int> numbers;
    for (int row = 0; row < widget->count(); ++row) {
        if (widget->item(row)->checkState() == Qt::Checked)
            numbers << widget->item(row)->data(Qt::UserRole).toInt();
    }
    return numbers;
}

TListShape TGrlCfgEdicao::ReadShape() const
{
    TListShape shape;
    shape.columns = CheckedNumbers(lstColDest);
    shape.widths = m_shown.widths;
    shape.totals = CheckedNumbers(lstTotDest);
    for (int row = 0; row < lstOrdDest->topLevelItemCount(); ++row) {
        const QTreeWidgetItem *item = lstOrdDest->topLevelItem(row);
        const auto checked = [item](int column) { return item->checkState(column) == Qt::Checked; };
        if (!checked(InOrder))
            continue;
        const int number = item->data(InOrder, Qt::UserRole).toInt();
        shape.order << (checked(Downwards) ? -number : number);
        shape.breaks += checked(Break) ? '1' : '0';
    }
    // A ticked ckbLogo counts as '0' while it is disabled, that is, when the list has neither logo
    // nor header text. The other boxes keep their '1' even while disabled.
    for (const QCheckBox *option : PrintOptions())
        shape.printFlags += option->isChecked() && (option != ckbLogo || option->isEnabled()) ? '1' : '0';
    return shape;
}

TListLayout TGrlCfgEdicao::ReadLayoutHere(const QString &name) const
{
    TListLayout layout = LayoutOf(m_list, name);
    layout.shape = ReadShape();
    return layout;
}

void TGrlCfgEdicao::Save()
{
    const QString name = Name();
    if (name.isEmpty()) {
        ShowGrlMessage("Introduzir descrição da configuração.", GrlKind::Information, gbOk, {.owner = this});
        return;
    }
    const auto ask = [this](const char *question) {
        return ShowGrlMessage(question, GrlKind::Confirmation, gbYes | gbNo, {.owner = this}) == mrYes;
    };
    try {
        TListLayout layout = ReadLayoutHere(name);
        if (const auto before = ReadLayout(m_list, name)) {
            if (before->readOnly) {
                ShowGrlMessage("Configuração já existe, e não pode ser substituida.", GrlKind::Warning, gbOk,
                               {.owner = this});
                return;
            }
            if (!ask("Configuração já existe. Substituir?"))
                return;
            layout.id = before->id;
        }
        layout.forAll = ckbTodos->isChecked();
        // A refusal leaves the optional without a value, which is not the same as empty
        // conditions: Apply takes conditions from a chosen layout only when it has a value there.
        if (!layout.conditions->isEmpty() && !ask("Guardar também as condições de consulta?"))
            layout.conditions.reset();
        WriteLayout(m_list, layout);
        LoadConfigs();
        cbConfig->setCurrentIndex(cbConfig->findText(name));
        // The lists show what was stored without having been refilled. With m_chosen and m_shown
        // up to date, Apply can hand the new name to the list.
        m_chosen = ReadLayout(m_list, name);
        m_shown = layout.shape;
        EnableControls();
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("Não foi possível guardar a configuração.\r" + error.Text(), GrlKind::Error, gbOk,
                       {.owner = this});
    }
}

void TGrlCfgEdicao::Delete()
{
    if (ShowGrlMessage("Confirma eliminar configuração?", GrlKind::Confirmation, gbYes | gbNo, {.owner = this})
        != mrYes)
        return;
    try {
        if (const auto layout = ReadLayout(m_list, Name()))
            DeleteLayout(layout->id);
        LoadConfigs();
        cbConfig->setCurrentIndex(0);
        ChooseLayout();
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("Não foi possível eliminar a configuração.\r" + error.Text(), GrlKind::Error, gbOk,
                       {.owner = this});
    }
}

void TGrlCfgEdicao::Apply()
{
    try {
        TListLayout layout = ReadLayoutHere(Name());
        const bool asStored = SameShape(layout.shape, m_shown);
        // Conditions kept in the chosen layout go with it even if its shape was changed here;
        // without any, those from ReadLayoutHere stay.
        if (m_chosen && m_chosen->conditions) {
            layout.conditions = m_chosen->conditions;
            layout.wildcard = m_chosen->wildcard;
            layout.interval = m_chosen->interval;
        }
        UseLayout(m_list, layout);
        // A name that was only typed says nothing about the lists.
        const bool named = m_chosen ? m_chosen->name == Name() : Name() == NoLayout;
        // With the layout "A" in the lists, typing "B" or moving a ticked column makes the list
        // report LayoutChanged; only an unchanged "A" passes on its name.
        m_list.EditLayoutName = asStored && named ? Name() : TGrlEdicao::LayoutChanged;
        // Taken after UseLayout, so that LastLayout records the list as it is now. Its
        // OfferedAtEntry flag is cleared even if the applied shape has it set.
        TListLayout last = LayoutOf(m_list, LastLayout);
        last.shape.printFlags[OfferedAtEntry] = '0';
        WriteLayout(m_list, last);
        CloseWith(mrOk);
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("Não foi possível guardar a configuração.\r" + error.Text(), GrlKind::Error, gbOk,
                       {.owner = this});
    }
}

void TGrlCfgEdicao::MoveCurrent(int by)
{
    if (auto *list = qobject_cast<QListWidget *>(focusWidget()); list && list->currentRow() >= 0) {
        const int row = list->currentRow();
        // At either end the clamp puts the row back where it was. target counts the rows without
        // the taken one: of five rows, row 2 moved by 1 leaves four and goes in at 3, behind its
        // former successor.
        const int target = std::clamp(row + by, 0, list->count() - 1);
        list->insertItem(target, list->takeItem(row));
        list->setCurrentRow(target);
    } else if (focusWidget() == lstOrdDest && lstOrdDest->currentItem()) {
        const int row = lstOrdDest->indexOfTopLevelItem(lstOrdDest->currentItem());
        const int target = std::clamp(row + by, 0, lstOrdDest->topLevelItemCount() - 1);
        QTreeWidgetItem *item = lstOrdDest->takeTopLevelItem(row);
        lstOrdDest->insertTopLevelItem(target, item);
        // Taking the item out made another one current; without this, the next key press would
        // move that one.
        lstOrdDest->setCurrentItem(item);
    }
}

bool TGrlCfgEdicao::ExecCfgEd()
{
    return ShowModal() == mrOk;
}

bool ChooseLayoutAtEntry(TGrlEdicao &list)
{
    const QStringList names = LayoutNames(list, true);
    if (names.isEmpty())
        return true;
    TGrlForm dialog(&list);
    dialog.setWindowTitle(list.windowTitle());
    auto *choices = dialog.Make<QListWidget>("lsConfig");
    auto *apply = dialog.Make<QPushButton>("btAplicar", "&Aplicar");
    auto *close = dialog.Make<QPushButton>("btFech", "&Fechar");
    choices->addItem(NoLayout);
    choices->addItems(names);
    choices->setCurrentRow(0);
    dialog.SetLayout(Column{"Configurações:", Fill(choices), Row{Stretch, apply, close}});
    dialog.SetDefaultButton(apply);
    TForm::SetModalResult(apply, mrOk);
    TForm::SetModalResult(close, mrCancel);
    QObject::connect(choices, &QListWidget::itemDoubleClicked, &dialog, [&dialog] { dialog.CloseWith(mrOk); });
    if (dialog.ShowModal() != mrOk)
        return false;
    // NoLayout leaves the list as it is, and that is no refusal: only a dismissed dialog answers
    // false.
    if (choices->currentRow() <= 0)
        return true;
    if (const auto layout = ReadLayout(list, choices->currentItem()->text())) {
        UseLayout(list, *layout);
        list.EditLayoutName = layout->name;
    }
    return true;
}
