/*
 * Shows the card of one user, to enter, edit or just view it, together with the user's rights. The
 * constructor fills the lists of rights from the main menu, a fixed list of names and a table
 * before ShowMode adapts the controls to the mode; ShowUser then loads a user into m_user and the
 * controls. Rights are kept as what is withheld, so whatever is missing from those lists appears
 * ticked. Save lays the controls over a copy of m_user, has the result checked, stores it, and
 * closes the card or prepares it for the next new user.
 */
#include "screens/users/grlmutiliz.h"

#include "frame/data/sql.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/login/authorisation.h"
#include "frame/login/password.h"
#include "frame/menus/grlbotoes.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "frame/users/usercolors.h"
#include "frame/users/userpicture.h"
#include "platform/files/pictures.h"
#include "platform/forms/waitcursor.h"
#include "screens/cards/grlviewimg.h"

#include <QMenu>
#include <QMenuBar>
#include <QSet>

constexpr int PhotoSize = 112;
constexpr int StoredPhotoSize = 480;
constexpr int RightRole = Qt::UserRole;  // the number of a right, the component name of a menu item

// The position in this list gives the number of the right: BuildRights takes the name at right -
// 1, so the order has to follow the numbers in BrowseRight.
static const char *const BrowseRightNames[] = {"Novo",
                                               "Editar",
                                               "Eliminar",
                                               "Configurar Visualização",
                                               "Exportar Dados",
                                               "Imprimir Mapas & Etiquetas",
                                               "Config. Mapas & Etiquetas"};

// Cuts the end of the text, not what was just typed: with a length of 100, a character inserted at
// the start pushes out the last one. setPlainText sends textChanged again, but that inner call
// finds the text short enough and returns. It also moves the cursor to the start, hence the
// position kept beforehand and limited to what is left of the text.
static void LimitText(QPlainTextEdit *edit, int length)
{
    QObject::connect(edit, &QPlainTextEdit::textChanged, edit, [edit, length] {
        const QString text = edit->toPlainText();
        if (text.size() <= length)
            return;
        QTextCursor cursor = edit->textCursor();
        const int position = std::min(cursor.position(), length);
        edit->setPlainText(text.left(length));
        cursor.setPosition(position);
        edit->setTextCursor(cursor);
    });
}

TGrlMUtiliz::TGrlMUtiliz(Mode mode, QWidget *owner) : TGrlForm(owner), m_mode(mode)
{
    const struct
    {
        QLineEdit *edit;
        int length;
    } lengths[] = {{eNome, 50},
                   {eLocal, 35},
                   {eCodPost, 35},
                   {eTelef, 35},
                   {eUtiliz, 30},
                   {eSenha, MaxPasswordLength},
                   {eConfSenha, MaxPasswordLength}};
    for (const auto &limited : lengths)
        limited.edit->setMaxLength(limited.length);
    for (QLineEdit *edit : {eSenha, eConfSenha})
        edit->setEchoMode(QLineEdit::Password);
    eMorada->setTabChangesFocus(true);
    LimitText(eMorada, 100);
    BuildRights();
    BuildPhotoMenu();
    BuildLayout();
    // Comes after BuildRights because in View mode it freezes the items of the lists, which have
    // to exist by then.
    ShowMode();
    connect(btGuardar, &QPushButton::clicked, this, &TGrlMUtiliz::Save);
    connect(btFech, &QPushButton::clicked, this, &TGrlMUtiliz::reject);
    SetCancelButton(btFech);
    // These two only steer what happens after saving; ReadControls does not put them into the
    // user.
    for (QWidget *option : {chkVariasIntrod, chkLimparAuto})
        IgnoreInputOf(option);
    // Connected after the lists are filled, so building them marks nothing. Ticks set by
    // ShowRights do arrive here, which is one reason why ShowUser ends with MarkSaved.
    for (const QAbstractItemView *list : std::initializer_list<QAbstractItemView *>{MenuAcess, lstTabRel, lstOutros})
        connect(list->model(), &QAbstractItemModel::dataChanged, this, &TGrlMUtiliz::MarkModified);
    connect(btLimpar, &QPushButton::clicked, this, &TGrlMUtiliz::btLimparClick);
    connect(chkSuperv, &QCheckBox::toggled, this, &TGrlMUtiliz::ShowSupervisorItems);
    // The hint depends on both the supervisor's tick and the password, so a change of either has
    // to refresh it.
    const auto showHint = [this] { lbCurta->setVisible(HasShortPassword()); };
    connect(chkSuperv, &QCheckBox::toggled, this, showHint);
    connect(eSenha, &QLineEdit::textChanged, this, showHint);
    showHint();
    // The code is read when the button is clicked, not now, because ShowUser can put another user
    // on the card in the meantime.
    connect(btBotoes, &QPushButton::clicked, this, [this] { ExecShortcutBarDlg(m_user.code, MaxShortcuts, this); });
    connect(btCores, &QPushButton::clicked, this, [this] { ExecColorDlg(m_user.code, this); });
}

void TGrlMUtiliz::BuildLayout()
{
    SetLayout(Column{
        Fill(Row{
            Column{
                Row{imgFoto, btFoto, Space(8), Column{chkSuperv, chkInibido, chkRedef}, Stretch},
                Fields{
                    {"Nome", eNome},
                    {"Login", eUtiliz},
                    {"Password", Row{Fill(eSenha), lbCurta}},
                    {"Confirmar", eConfSenha},
                    {"Morada", eMorada},
                    {"Localidade", eLocal},
                    {"Código Postal", eCodPost},
                    {"Telefone", eTelef},
                },
            },
            Fill(Tabs{ftcAcessos,
                      {
                          Tab{"&Menu", Fill(MenuAcess)},
                          Tab{"Tabelas && &Relatórios", Fill(lstTabRel)},
                          Tab{"&Outros", Fill(lstOutros)},
                      }}),
        }),
        Row{tbPReg, tbRegA, tbRegS, tbUReg, chkVariasIntrod, chkLimparAuto, Stretch},
        Row{btBotoes, btCores, btLimpar, Stretch, btGuardar, btFech},
    });
    eMorada->setFixedHeight(54);
    ftcAcessos->setMinimumSize(340, 340);
    // Room to hit a tick with a finger.
    for (QAbstractItemView *list : std::initializer_list<QAbstractItemView *>{MenuAcess, lstTabRel, lstOutros})
        list->setStyleSheet("QAbstractItemView::item { height: 26px; }");
}

// Copies the menu into the tree, one level for each submenu. Left out are separators, invisible
// items, those tagged as free for everybody, and commands without an object name, since that name
// is what a withheld right is stored under.
static void AddMenuItems(const QList<QAction *> &actions, QTreeWidgetItem *parent)
{
    for (const QAction *action : actions) {
        if (action->isSeparator() || !action->isVisible() || Tag(action) == MenuTag::Free
            || (!action->menu() && action->objectName().isEmpty()))
            continue;
        auto *item = new QTreeWidgetItem(parent, {QString(action->text()).remove('&')});
        if (action->menu()) {
            // The tick of a submenu follows from its children, so the rest of the code sets and
            // reads the leaves alone.
            item->setFlags(item->flags() | Qt::ItemIsAutoTristate);
            AddMenuItems(action->menu()->actions(), item);
            // Everything in the submenu was left out. If it stayed, Leaves would take it for a
            // command with an empty name.
            if (item->childCount() == 0)
                delete item;
            continue;
        }
        item->setData(0, RightRole, action->objectName());
        // Being disabled is also the mark by which ShowSupervisorItems and ReadControls recognise
        // these items later. Disabling leaves for another reason would make them follow the
        // supervisor's tick.
        if (Tag(action) == MenuTag::SupervisorsOnly) {
            item->setText(0, item->text(0) + " (supervisor)");
            item->setFlags(item->flags() & ~Qt::ItemIsEnabled);
        }
    }
}

static QListWidgetItem *AddRight(QListWidget *list, int right, const QString &caption)
{
    auto *item = new QListWidgetItem(caption, list);
    item->setData(RightRole, right);
    item->setFlags(item->flags() | Qt::ItemIsUserCheckable);
    return item;
}

void TGrlMUtiliz::BuildRights()
{
    MenuAcess->setHeaderHidden(true);
    // Without a main window the tree stays empty, and ReadControls then keeps the user's withheld
    // menu items as they were.
    if (TMainWindow *window = TMainWindow::Current())
        AddMenuItems(window->MainMenu()->actions(), MenuAcess->invisibleRootItem());
    MenuAcess->expandAll();
    // Stored with a minus sign, as both lists share withheldRights: the first name becomes right
    // -1 in row 0. The handler below relies on a right being in row right - 1.
    for (int right = 1; right <= BrowseRight::Count; ++right)
        AddRight(lstTabRel, -right, BrowseRightNames[right - 1]);
    TQuery rows;
    rows.Open("SELECT LUOUTID, LUOUTIDOUTROS FROM LISTA_USERSOUTROS ORDER BY LUOUTID");
    for (; !rows.Eof(); rows.Next())
        AddRight(lstOutros, rows.Value(0).toInt(), rows.Value(1).toString());
    // Who may design maps has to be able to print them.
    connect(lstTabRel, &QListWidget::itemChanged, this, [this] {
        // Connected only after the list is filled, because filling it changes items too and these
        // rows would not exist yet. Ticking the design of maps while printing is unticked is
        // undone at once. The change made here calls the handler again, which then finds nothing
        // left to change.
        if (lstTabRel->item(BrowseRight::PrintMaps - 1)->checkState() == Qt::Unchecked)
            lstTabRel->item(BrowseRight::DesignMaps - 1)->setCheckState(Qt::Unchecked);
    });
}

void TGrlMUtiliz::BuildPhotoMenu()
{
    auto *menu = new QMenu(this);
    menu->addAction(ResGlyph("open"), "&Ficheiro", this, [this] { LoadPhoto(PictureSource::File); });
    menu->addAction(ResGlyph("scanner"), "&Scanner ou Camera", this, [this] { LoadPhoto(PictureSource::Scanner); });
    menu->addAction(ResGlyph("delete"), "Remover Imagem", this, [this] {
        // Only m_photo is emptied; the photo in m_user stays until the card is saved, as
        // ReadControls takes m_photo.
        m_photo.clear();
        MarkModified();
        ShowPhoto();
    });
    menu->addAction(ResGlyph("view"), "Ver Imagem", this, [this] {
        if (!m_photo.isEmpty())
            ShowImageViewer("Imagem [Ver]", m_photo, this);
    });
    btFoto->setMenu(menu);
    btFoto->setPopupMode(QToolButton::InstantPopup);
    btFoto->setToolTip("Fotografia");
    LoadResGlyph(btFoto, "camera");
    imgFoto->setFixedSize(PhotoSize, PhotoSize);
    // The initials follow the name.
    connect(eNome, &QLineEdit::textChanged, this, &TGrlMUtiliz::ShowPhoto);
}

void TGrlMUtiliz::ShowMode()
{
    // Indexed by the mode, so the order has to be that of Mode: New, Edit, View.
    const char *const titles[] = {"Utilizadores [Novo]", "Utilizadores [Editar]", "Utilizadores [Ficha]"};
    setWindowTitle(titles[m_mode]);
    const bool editable = m_mode != View;
    for (QLineEdit *edit : {eNome, eLocal, eCodPost, eTelef, eUtiliz})
        edit->setReadOnly(!editable);
    eMorada->setReadOnly(!editable);
    for (QWidget *widget : std::initializer_list<QWidget *>{chkSuperv, chkInibido, chkRedef, btFoto})
        widget->setEnabled(editable);
    for (QWidget *widget : std::initializer_list<QWidget *>{eSenha, eConfSenha, btGuardar})
        widget->setVisible(editable);
    for (QWidget *widget : std::initializer_list<QWidget *>{chkVariasIntrod, chkLimparAuto, btLimpar})
        widget->setVisible(m_mode == New);
    for (QWidget *widget : std::initializer_list<QWidget *>{tbPReg, tbRegA, tbRegS, tbUReg})
        widget->setVisible(m_mode == View);
    // A new user has neither before being saved.
    btBotoes->setVisible(m_mode != New);
    // The colours also depend on the menu item for them being enabled, so this button does not get
    // round a withheld right.
    btCores->setVisible(m_mode != New && MenuItemEnabled("PersonalizarCores1"));
    if (m_mode == Edit)
        eSenha->setPlaceholderText("(inalterada)");
    if (m_mode == View)
        FreezeRights();
    chkLimparAuto->setChecked(true);

    const struct
    {
        QAbstractButton *button;
        const char *glyph;
        const char *hint;
    } glyphs[] = {{tbPReg, "first", "1º Registo"},
                  {tbRegA, "previous", "Registo Anterior"},
                  {tbRegS, "next", "Registo Seguinte"},
                  {tbUReg, "last", "Último Registo"},
                  {btBotoes, "favorite", ""},
                  {btCores, "color", ""},
                  {btLimpar, "clean", ""},
                  {btGuardar, "save", ""},
                  {btFech, "exit", ""}};
    for (const auto &entry : glyphs) {
        LoadResGlyph(entry.button, entry.glyph);
        entry.button->setToolTip(entry.hint);
    }
    if (editable)
        SetDefaultButton(btGuardar);
}

// Loads a user into the card. For a new user the code names the one to start from instead: its
// supervisor and barred settings and its withheld rights are taken over, while name, address,
// login and photo start empty. With code 0 the new user starts as a supervisor.
void TGrlMUtiliz::ShowUser(int code)
{
    m_user = ReadUser(code);
    if (m_mode == New) {
        // Kept for AddUser, which is told on saving which user this one was started from.
        m_startFrom = code;
        // The values on the right are still those of the user just read; m_user is replaced only
        // once the new one is complete.
        m_user = {.companyId = CurrentCompanyId(),
                  .supervisor = code == 0 || m_user.supervisor,
                  .barred = m_user.barred,
                  .mustChangePassword = true,
                  .withheldMenuItems = m_user.withheldMenuItems,
                  .withheldRights = m_user.withheldRights};
    }
    m_photo = m_user.photo;
    eNome->setText(m_user.name);
    eMorada->setPlainText(m_user.address);
    eLocal->setText(m_user.town);
    eCodPost->setText(m_user.postalCode);
    eTelef->setText(m_user.phone);
    eUtiliz->setText(m_user.login);
    eSenha->clear();
    eConfSenha->clear();
    chkSuperv->setChecked(m_user.supervisor);
    chkInibido->setChecked(m_user.barred);
    chkRedef->setChecked(m_user.mustChangePassword);
    // Unticking supervisor or ticking barred for this user would leave nobody who can enter as
    // supervisor, so both boxes are locked.
    if (m_mode == Edit && IsLastSupervisor(code)) {
        for (QCheckBox *box : {chkSuperv, chkInibido}) {
            box->setEnabled(false);
            box->setToolTip("É o único supervisor que pode entrar na aplicação.");
        }
    }
    // Needs the supervisor box set above, as ShowSupervisorItems goes by it. ShowPhoto likewise
    // needs the name.
    ShowRights();
    ShowPhoto();
    // Filling the controls counts as changing them, so this has to come after the last of them is
    // set.
    MarkSaved();
    // Whoever walks through the users stays on the button.
    if (m_mode != View)
        (m_mode == Edit ? eSenha : eNome)->setFocus();
}

// Makes the name read-only if the given function says that it stands on documents. The function is
// not called here but when the user first tries to enter the field, so opening the card does not
// wait for it. Call this after ShowUser, since it looks at the name in m_user.
void TGrlMUtiliz::FixNameIf(const std::function<bool()> &standsOnDocuments)
{
    m_standsOnDocuments = standsOnDocuments;
    eNome->installEventFilter(this);
    // The login stands for a name that is missing.
    if (m_user.name.trimmed().isEmpty())
        eUtiliz->installEventFilter(this);
}

bool TGrlMUtiliz::eventFilter(QObject *object, QEvent *event)
{
    // A drag is included because text can be dropped into a field that never had the focus.
    const bool mayChange =
        event->type() == QEvent::FocusIn || event->type() == QEvent::KeyPress || event->type() == QEvent::DragEnter;
    if (mayChange) {
        const TWaitCursor wait;
        // Answered before the event is passed on, so even the first key finds the field read-only.
        if (m_standsOnDocuments()) {
            auto *edit = static_cast<QLineEdit *>(object);
            edit->setReadOnly(true);
            edit->setToolTip("Já consta de documentos.");
        }
        // The question is put once for each field: either it is read-only by now or it may be
        // changed from here on.
        object->removeEventFilter(this);
    }
    return TGrlForm::eventFilter(object, event);
}

// The items of the tree that stand for a menu item.
static QList<QTreeWidgetItem *> Leaves(QTreeWidgetItem *parent)
{
    QList<QTreeWidgetItem *> leaves;
    for (int i = 0; i < parent->childCount(); ++i) {
        // An item without children is a command, because AddMenuItems removes submenus that came
        // out empty.
        if (parent->child(i)->childCount() > 0)
            leaves << Leaves(parent->child(i));
        else
            leaves << parent->child(i);
    }
    return leaves;
}

// Takes away the user's means to change ticks but leaves the ticks visible, and code can still set
// them. ShowRights therefore goes on working as the card moves from user to user.
void TGrlMUtiliz::FreezeRights()
{
    for (QTreeWidgetItem *item : Leaves(MenuAcess->invisibleRootItem())) {
        // The submenus above a leaf are frozen as well, since a click on one of them would tick or
        // untick all its children. A shared parent is visited several times, which changes nothing
        // more.
        for (; item; item = item->parent())
            item->setFlags(item->flags() & ~Qt::ItemIsUserCheckable);
    }
    for (QListWidget *list : {lstTabRel, lstOutros}) {
        for (int row = 0; row < list->count(); ++row)
            list->item(row)->setFlags(list->item(row)->flags() & ~Qt::ItemIsUserCheckable);
    }
}

void TGrlMUtiliz::ShowRights()
{
    QSet<QString> withheld;
    // Names are compared without regard to case, here by lowering both sides and in ReadControls
    // by a comparison that ignores it.
    for (const QString &item : m_user.withheldMenuItems)
        withheld << item.toLower();
    for (QTreeWidgetItem *item : Leaves(MenuAcess->invisibleRootItem())) {
        const bool granted = !withheld.contains(item->data(0, RightRole).toString().toLower());
        item->setCheckState(0, granted ? Qt::Checked : Qt::Unchecked);
    }
    // After the loop, because it overrides the ticks that the loop gave to the supervisors' items.
    ShowSupervisorItems();
    for (QListWidget *list : {lstTabRel, lstOutros}) {
        for (int row = 0; row < list->count(); ++row)
            list->item(row)->setCheckState(
                m_user.withheldRights.contains(list->item(row)->data(RightRole).toInt()) ? Qt::Unchecked : Qt::Checked);
    }
}

void TGrlMUtiliz::ShowSupervisorItems()
{
    for (QTreeWidgetItem *item : Leaves(MenuAcess->invisibleRootItem())) {
        // The user cannot click these items, so their ticks simply repeat the supervisor box.
        if (item->isDisabled())
            item->setCheckState(0, chkSuperv->isChecked() ? Qt::Checked : Qt::Unchecked);
    }
    for (int row = 0; row < lstOutros->count(); ++row) {
        QListWidgetItem *item = lstOutros->item(row);
        if (item->data(RightRole).toInt() != AuthorisationRight)
            continue;
        // Only the item is locked; its tick stays as it was. It is still read on saving and counts
        // again when the supervisor box is unticked.
        item->setFlags(item->flags().setFlag(Qt::ItemIsEnabled, !chkSuperv->isChecked()));
        item->setToolTip(chkSuperv->isChecked() ? "Um supervisor tem sempre este direito." : "");
    }
}

void TGrlMUtiliz::ShowPhoto()
{
    imgFoto->setPixmap(UserPicture(m_photo, eNome->text(), PhotoSize, devicePixelRatioF()));
}

void TGrlMUtiliz::LoadPhoto(PictureSource source)
{
    const QImage photo = AcquireImage(source, this);
    // Nothing was chosen or taken, so the present photo stays.
    if (photo.isNull())
        return;
    // Scaled for storing with StoredPhotoSize, not with the smaller PhotoSize of the card, so the
    // viewer has more to show.
    m_photo = WritePicture(photo, "JPG", StoredPhotoSize);
    MarkModified();
    ShowPhoto();
}

TUser TGrlMUtiliz::ReadControls() const
{
    // Starts from the loaded user so that what has no control here, such as the code and the
    // company, is carried along unchanged.
    TUser user = m_user;
    user.name = eNome->text();
    user.address = eMorada->toPlainText();
    user.town = eLocal->text();
    user.postalCode = eCodPost->text();
    user.phone = eTelef->text();
    user.login = eUtiliz->text().trimmed();
    user.supervisor = chkSuperv->isChecked();
    user.barred = chkInibido->isChecked();
    user.mustChangePassword = chkRedef->isChecked();
    user.photo = m_photo;

    // What the card does not list stays withheld.
    for (const QTreeWidgetItem *item : Leaves(MenuAcess->invisibleRootItem())) {
        const QString name = item->data(0, RightRole).toString();
        const bool forSupervisors = item->isDisabled();
        // Each listed name is first removed and then added again if withheld. That leaves no
        // duplicates, nor an old entry that differs only in case.
        user.withheldMenuItems.removeIf(
            [&name](const QString &other) { return other.compare(name, Qt::CaseInsensitive) == 0; });
        // The supervisors' items go by the user's own setting and not by the tick: for a
        // supervisor they are granted, for anybody else withheld.
        if (forSupervisors ? !user.supervisor : item->checkState(0) == Qt::Unchecked)
            user.withheldMenuItems << name;
    }
    for (const QListWidget *list : {lstTabRel, lstOutros}) {
        for (int row = 0; row < list->count(); ++row) {
            const int right = list->item(row)->data(RightRole).toInt();
            user.withheldRights.removeAll(right);
            if (list->item(row)->checkState() == Qt::Unchecked)
                user.withheldRights << right;
        }
    }
    // Removing and adding changes the order: from 2 and 5, with 5 not listed on the card and 2
    // still unticked, come 5 and 2. Sorting restores 2 and 5, so an unchanged choice gives the
    // same list whatever order the card shows.
    user.withheldMenuItems.sort();
    std::sort(user.withheldRights.begin(), user.withheldRights.end());
    return user;
}

bool TGrlMUtiliz::HasShortPassword() const
{
    // An empty password is not called short, since while editing it means that the old one stays.
    return chkSuperv->isChecked() && !eSenha->text().isEmpty() && IsShortForSupervisor(eSenha->text());
}

// Checks, asks, stores and then decides what becomes of the card. After a refusal, a no or a
// database error it stays open with everything that was typed, and it is still marked as modified.
void TGrlMUtiliz::Save()
{
    const TUser user = ReadControls();
    try {
        // Inside the try block together with the storing, so a database error during the check is
        // reported in the same way.
        if (const auto refusal = CheckUser(user, eSenha->text(), eConfSenha->text(), true)) {
            ShowRefusal(*refusal);
            return;
        }
        if (HasShortPassword()
            && ShowGrlMessage(ShortPasswordQuestion, GrlKind::Confirmation, gbYes | gbNo | gbEnterNo, {.owner = this})
                   != mrYes) {
            eSenha->setFocus();
            return;
        }
        {
            const TWaitCursor wait;
            if (m_mode == New)
                m_savedCode = AddUser(user, eSenha->text(), m_startFrom);
            else
                ChangeUser(m_user, user, eSenha->text());
        }
        // Reached only if ChangeUser raised nothing, so a failed change leaves no saved code
        // behind.
        if (m_mode == Edit)
            m_savedCode = user.code;
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("O utilizador não foi guardado.\r" + error.Text(), GrlKind::Error, gbOk, {.owner = this});
        return;
    }
    // Comes before closing or clearing, so that what was just stored no longer counts as unsaved
    // input.
    MarkSaved();
    // Only a new user with several entries chosen keeps the card open. It is then either cleared,
    // or left filled with the focus on the login, which suits a series of similar users.
    if (m_mode != New || !chkVariasIntrod->isChecked())
        CloseWith(mrOk);
    else if (chkLimparAuto->isChecked())
        btLimparClick();
    else
        eUtiliz->setFocus();
}

// Starts over with user 0 and not with the user that the card was opened from: m_startFrom becomes
// 0, and the boxes for supervisor and for changing the password are ticked. Meant for New mode,
// the only one in which the button is visible and in which Save comes here.
void TGrlMUtiliz::btLimparClick()
{
    ShowUser(0);
}
