/*
 * Fills the screen with one tile for each user who may enter and logs in the one that is picked.
 * Select moves the highlight and puts the password line away; Pick then asks for the password
 * inside the tile, or goes straight to Confirm if the user has none. Clicks, arrows, Enter and Tab
 * lead to these two. m_tiles and m_frames run in parallel under one index, and m_selected is the
 * current one, or -1 without users. The single ePassW and lbRecover move from tile to tile.
 */
#include "frame/login/passwqdlg.h"

#include "frame/forms/glyphs.h"
#include "frame/login/password.h"
#include "frame/start/session.h"
#include "frame/users/userpicture.h"

#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>

constexpr int TileWidth = 420;
constexpr int PictureSize = 64;

TPassWQDlg::TPassWQDlg(bool approves, bool noExit, QWidget *owner) : TLoginForm(approves, owner), m_noExit(noExit)
{
    setWindowTitle(QApplication::applicationDisplayName());
    setWindowFlag(Qt::FramelessWindowHint);
    setWindowState(Qt::WindowMaximized);
    setMinimumSize(610, 500);
    lbAppCaption->setText(QApplication::applicationDisplayName());
    lbAppVer->setText("Versão " + QApplication::applicationVersion());
    ePassW->setEchoMode(QLineEdit::Password);
    ePassW->setMaxLength(MaxPasswordLength);
    ePassW->setPlaceholderText("Password");
    LoadResGlyph(imgExit, "exit");
    // Esc leaves. Whoever goes on with Tab and Enter wants to enter.
    imgExit->setFocusPolicy(Qt::NoFocus);
    BuildLayout();
    lbSuperVis->setVisible(approves);
    imgExit->setVisible(!noExit);
    // The order counts: the frames are made from this list, and Select(0) needs the frames.
    // Without users it leaves m_selected at -1.
    m_tiles = UsersWhoMayEnter(approves);
    BuildTiles();
    Select(0);

    connect(imgExit, &QPushButton::clicked, this, &TPassWQDlg::reject);
    connect(lbRecover, &QPushButton::clicked, this, [this] {
        const TLoginUser &user = m_tiles[size_t(m_selected)].user;
        Recover(user.code, user.login);
    });
}

void TPassWQDlg::BuildLayout()
{
    // ePassW and lbRecover are in no row here, because Pick puts them into the chosen tile.
    SetLayout(Column{
        Row{Column{lbAppCaption, lbAppVer}, Stretch, Column{Row{Stretch, lbSuperVis}, lbOperacao}},
        Fill(sbUsers),
        Row{Stretch, imgExit},
    });
    lbAppCaption->setStyleSheet("font-size: 20pt; font-weight: 600;");
    lbAppCaption->setProperty("accented", true);
    lbSuperVis->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    lbSuperVis->setStyleSheet(
        "color: palette(highlighted-text); background: palette(highlight); border-radius: 11px; padding: 3px 12px; font-weight: 600;");
    lbRecover->setStyleSheet(
        "QPushButton { border: none; background: none; color: palette(link); text-decoration: underline; padding: 0; }"
        "QPushButton:focus { border: 1px solid palette(highlight); }");
    lbRecover->setCursor(Qt::PointingHandCursor);
    sbUsers->setFrameShape(QFrame::NoFrame);
    sbUsers->setWidgetResizable(true);
    sbUsers->setFocusPolicy(Qt::NoFocus);
    // Keys that ePassW does not take climb through its parents to the scroll area, where
    // eventFilter catches them.
    sbUsers->installEventFilter(this);
    sbUsers->setStyleSheet(
        "#sbUsers, #tiles { background: transparent; }"
        "#tile { background: palette(base); border: 1px solid palette(midlight); border-radius: 12px; }"
        "#tile[selected=\"true\"] { border: 3px solid palette(highlight); }"
        "#lbUsrName { font-size: 13pt; font-weight: 600; }");
}

void TPassWQDlg::BuildTiles()
{
    auto *tiles = new QWidget;
    tiles->setObjectName("tiles");
    auto *column = new QVBoxLayout(tiles);
    column->setSpacing(10);
    // This stretch and the one after the tiles centre them while they need less than the full
    // height.
    column->addStretch();
    for (size_t i = 0; i < m_tiles.size(); ++i) {
        m_frames.push_back(BuildTile(m_tiles[i], int(i)));
        column->addWidget(m_frames.back(), 0, Qt::AlignHCenter);
    }
    column->addStretch();
    sbUsers->setWidget(tiles);
}

QFrame *TPassWQDlg::BuildTile(const TLoginTile &tile, int index)
{
    auto *frame = new QFrame;
    frame->setObjectName("tile");
    frame->setFixedWidth(TileWidth);
    frame->setCursor(Qt::PointingHandCursor);
    // eventFilter knows a tile by this property and reads from it which user was clicked.
    frame->setProperty("index", index);
    frame->installEventFilter(this);
    auto *picture = new QLabel;
    picture->setPixmap(UserPicture(tile.photo, tile.user.name, PictureSize, devicePixelRatioF()));
    auto *name = new QLabel(tile.user.name.isEmpty() ? tile.user.login : tile.user.name);
    name->setObjectName("lbUsrName");
    name->setWordWrap(true);
    auto *row = new QHBoxLayout(frame);
    row->setContentsMargins(14, 12, 18, 12);
    row->setSpacing(16);
    row->addWidget(picture);
    auto *entry = new QVBoxLayout;
    entry->addWidget(name);
    // Pick finds this layout as item 1 of the row, so the picture must stay the one item before
    // it.
    row->addLayout(entry, 1);
    return frame;
}

void TPassWQDlg::OnShow()
{
    // The call from the constructor came before the window was shown at its real size.
    ShowSelected();
    // A lone user can type the password at once. One without a password is not picked, as Pick
    // would try the login before anybody has touched a key.
    if (m_tiles.size() == 1 && m_tiles.front().user.hasPassword)
        Pick(0);
}

bool TPassWQDlg::OnCloseQuery()
{
    // With m_noExit, the window refuses to close while the current user's code is 0, that is,
    // until somebody has entered.
    return !m_noExit || CurrentUserCode() != 0;
}

void TPassWQDlg::Select(int index)
{
    if (m_frames.empty())
        return;
    // First: a line that is hidden with the focus hands it on as Tab does.
    setFocus();
    ePassW->hide();
    ePassW->clear();
    lbRecover->hide();
    // Wraps at both ends: of 3 tiles, -1 gives (-1 + 3) % 3 = 2, and 3 gives 0. The sum must not
    // be negative, so an index may go no further below 0 than there are tiles.
    m_selected = (index + int(m_frames.size())) % int(m_frames.size());
    for (QFrame *frame : m_frames) {
        frame->setProperty("selected", frame == m_frames[size_t(m_selected)]);
        // Qt does not apply a style sheet anew when a property changes; without this the border
        // would stay on the former tile.
        frame->style()->unpolish(frame);
        frame->style()->polish(frame);
    }
    ShowSelected();
}

// The password may just have come into the tile, or gone from another.
void TPassWQDlg::ShowSelected()
{
    if (m_frames.empty())
        return;
    QWidget *tiles = sbUsers->widget();
    // Lays the tiles out now, not in a later round of events; otherwise the scrolling would go by
    // the height the tile had before.
    tiles->layout()->activate();
    QCoreApplication::sendPostedEvents(tiles, QEvent::LayoutRequest);
    sbUsers->ensureWidgetVisible(m_frames[size_t(m_selected)]);
}

void TPassWQDlg::Pick(int index)
{
    Select(index);
    const TLoginTile &tile = m_tiles[size_t(m_selected)];
    if (!tile.user.hasPassword) {
        // Select has just cleared ePassW, so this tries an empty password.
        Confirm();
        return;
    }
    auto *entry = static_cast<QBoxLayout *>(m_frames[size_t(m_selected)]->layout()->itemAt(1)->layout());
    // Changing the parent takes the line out of the former tile and hides it, hence the show()
    // afterwards.
    entry->addWidget(ePassW);
    entry->addWidget(lbRecover, 0, Qt::AlignRight);
    ePassW->show();
    lbRecover->setVisible(tile.recoverable);
    ePassW->setFocus();
    ShowSelected();
}

// Tab goes from the tile to its password and, once that is typed, no further: the Enter that follows confirms it.
bool TPassWQDlg::focusNextPrevChild(bool next)
{
    // True tells Qt that the Tab is dealt with, so the focus stays in the line.
    if (next && ePassW->hasFocus() && !ePassW->text().isEmpty())
        return true;
    const bool asks = m_selected >= 0 && m_tiles[size_t(m_selected)].user.hasPassword;
    if (!next || !asks || ePassW->isVisible())
        return TLoginForm::focusNextPrevChild(next);
    Pick(m_selected);
    return true;
}

bool TPassWQDlg::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonRelease && object->property("index").isValid())
        Pick(object->property("index").toInt());
    // The arrows that a password does not take would only scroll.
    if (event->type() == QEvent::KeyPress && object == sbUsers) {
        keyPressEvent(static_cast<QKeyEvent *>(event));
        return true;
    }
    return TLoginForm::eventFilter(object, event);
}

void TPassWQDlg::keyPressEvent(QKeyEvent *event)
{
    switch (event->key()) {
    case Qt::Key_Up: Select(m_selected - 1); break;
    case Qt::Key_Down: Select(m_selected + 1); break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        // On the recovery link Enter is left to the form; otherwise it would confirm the password
        // beside it.
        if (focusWidget() == lbRecover)
            TLoginForm::keyPressEvent(event);
        else if (ePassW->isVisible())
            Confirm();
        else if (m_selected >= 0)
            Pick(m_selected);
        break;
    default: TLoginForm::keyPressEvent(event);
    }
}

void TPassWQDlg::Confirm()
{
    TryLogin(m_tiles[size_t(m_selected)].user.login, ePassW->text());
}

void TPassWQDlg::PasswordWrong()
{
    Refuse("\"Password\" invalida.");
    ePassW->clear();
}

bool ExecPassWQLogin(bool approves, bool noExit, const QString &operation)
{
    TPassWQDlg dialog(approves, noExit);
    // Has to come before Exec, which returns only when the dialog has ended.
    dialog.ShowOperation(operation);
    return dialog.Exec();
}
