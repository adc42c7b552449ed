/*
 * Passes a login and a password to TryLogin and shows how that went: the overrides PasswordWrong
 * and MustWait present a refusal and a forced pause. Leaving the login field looks up whether this
 * user can recover a password. Editing the field withdraws both that offer and the pause, as they
 * belonged to the former login. The countdown lives in m_secondsToWait, which ShowWait lowers with
 * each tick of m_waitTimer.
 */
#include "frame/login/passwddlg.h"

#include "frame/forms/glyphs.h"
#include "frame/login/login.h"
#include "frame/login/password.h"
#include "platform/database/databaseerror.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>

TPasswordDlg::TPasswordDlg(bool approves, QWidget *owner) : TLoginForm(approves, owner)
{
    setWindowTitle(QApplication::applicationDisplayName());
    imgLog->setPixmap(ProgramIcon().pixmap(QSize(52, 52), devicePixelRatioF()));
    lbName->setText(QApplication::applicationDisplayName());
    lbVersao->setText("Versão " + QApplication::applicationVersion());
    edUtilizador->setMaxLength(30);
    edPalavraPasse->setMaxLength(MaxPasswordLength);
    edPalavraPasse->setEchoMode(QLineEdit::Password);
    LoadResGlyph(btEntrar, "enter");
    LoadResGlyph(btCancelar, "cancel");
    lbRecover->setCursor(Qt::PointingHandCursor);
    BuildLayout();
    lbSuperVis->setVisible(approves);
    lbRecover->setVisible(false);

    SetDefaultButton(btEntrar);
    SetAsksBeforeDiscarding(false);
    SetCancelButton(btCancelar);
    // The look-up waits for editingFinished, so it does not run at every key. textEdited comes
    // only from the user's own editing, so the setText below does not start LoginChanged.
    connect(edUtilizador, &QLineEdit::editingFinished, this, &TPasswordDlg::OfferRecovery);
    connect(edUtilizador, &QLineEdit::textEdited, this, &TPasswordDlg::LoginChanged);
    connect(lbRecover, &QPushButton::clicked, this, [this] { Recover(m_recoverUser, edUtilizador->text()); });
    connect(btEntrar, &QPushButton::clicked, this, &TPasswordDlg::Confirm);
    connect(btCancelar, &QPushButton::clicked, this, &TPasswordDlg::reject);
    connect(m_waitTimer, &QTimer::timeout, this, &TPasswordDlg::ShowWait);
    edUtilizador->setFocus();
    if (const auto user = LoneBuiltInUser()) {
        edUtilizador->setText(user->login);
        edPalavraPasse->setFocus();
    }
}

void TPasswordDlg::BuildLayout()
{
    SetLayout(Column{
        Row{imgLog, Space(4), Column{lbName, lbVersao}, Stretch, lbSuperVis},
        Space(26),
        lbOperacao,
        "Utilizador",
        edUtilizador,
        Space(2),
        "Password",
        edPalavraPasse,
        Row{Stretch, lbRecover},
        Space(6),
        Row{Stretch, btEntrar, btCancelar},
    });
    setFixedWidth(360);
    lbName->setStyleSheet("font-size: 20pt; font-weight: 600; color: palette(highlighted-text);");
    lbVersao->setStyleSheet("color: palette(highlighted-text);");
    lbSuperVis->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    lbSuperVis->setStyleSheet(
        "color: palette(link-visited); background: palette(highlighted-text); border-radius: 9px; padding: 2px 9px; font-weight: 600;");
    lbRecover->setStyleSheet(
        "QPushButton { border: none; background: none; color: palette(link); text-decoration: underline; padding: 0; }"
        "QPushButton:focus { border: 1px solid palette(highlight); }");
    btEntrar->setMinimumWidth(110);
}

void TPasswordDlg::paintEvent(QPaintEvent *event)
{
    TLoginForm::paintEvent(event);
    // The band reaches 16 pixels below the icon or the version, whichever ends lower. It is
    // painted after the base class, so that nothing painted there covers it.
    const QRect head(0, 0, width(), std::max(imgLog->geometry().bottom(), lbVersao->geometry().bottom()) + 16);
    QLinearGradient shade(head.topLeft(), head.bottomRight());
    shade.setColorAt(0, palette().color(QPalette::Highlight));
    shade.setColorAt(1, palette().color(QPalette::LinkVisited));
    QPainter(this).fillRect(head, shade);
}

void TPasswordDlg::keyPressEvent(QKeyEvent *event)
{
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // Enter in the login field only moves on to the password. Other keys, and Enter elsewhere,
    // keep the form's own handling.
    if (enter && focusWidget() == edUtilizador)
        edPalavraPasse->setFocus();
    else
        TLoginForm::keyPressEvent(event);
}

void TPasswordDlg::LoginChanged()
{
    // m_recoverUser still belongs to the former login, so the link must not be there to click
    // beside the new text.
    lbRecover->hide();
    // Only the user whose password was wrong has to wait.
    m_secondsToWait = 0;
    ShowWait();
}

void TPasswordDlg::OfferRecovery()
{
    try {
        m_recoverUser = RecoverableUser(edUtilizador->text());
    } catch (const EDatabaseError &) {
        m_recoverUser = 0;  // told once the user tries to enter
    }
    lbRecover->setVisible(m_recoverUser != 0);
}

void TPasswordDlg::Confirm()
{
    // Blanks alone count as no login, but a login with blanks around it goes on as typed.
    if (!edUtilizador->text().trimmed().isEmpty()) {
        TryLogin(edUtilizador->text(), edPalavraPasse->text());
        return;
    }
    Refuse("Tem de escrever o \"Login\" do utilizador.");
    FocusEntry(edUtilizador);
}

void TPasswordDlg::PasswordWrong()
{
    Refuse("\"Login\" de utilizador ou \"Password\" invalido(a).");
    FocusEntry(edPalavraPasse);
}

void TPasswordDlg::FocusEntry(QLineEdit *edit)
{
    edit->setFocus();
    edit->selectAll();
}

void TPasswordDlg::MustWait(int seconds)
{
    TLoginForm::MustWait(seconds);
    // ShowWait lowers the count before showing it, hence one more: for 5 seconds it starts at 6,
    // shows 5 at once, and after five ticks reaches 0 and frees the button.
    m_secondsToWait = seconds + 1;
    m_waitTimer->start(1000);
    ShowWait();
}

void TPasswordDlg::ShowWait()
{
    // LoginChanged comes here with 0, which turns into -1 and so ends a running wait at once.
    const bool over = --m_secondsToWait <= 0;
    if (over)
        m_waitTimer->stop();
    btEntrar->setEnabled(over);
    btEntrar->setText(over ? "&Entrar" : "Aguarde " + QString::number(m_secondsToWait) + " s");
}
