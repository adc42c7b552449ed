/*
 * One dialog serves two moments. Its constructor fills the labels from the application object, the
 * contact data and, where there is a connection, the database. ShowSplash keeps a single instance
 * and puts it into its starting mode; ShowAboutBox builds a new one for each call and runs it
 * modally. m_starting tells the two apart: it decides whether a click or another window closes the
 * dialog, and whether a border is painted.
 */
#include "frame/start/grlsplashdlg.h"

#include "frame/data/sql.h"
#include "frame/dialogs/showaddress.h"
#include "frame/forms/glyphs.h"
#include "frame/start/contacts.h"

#include <QApplication>
#include <QPainter>
#include <QScreen>
#include <QTimer>

constexpr int LogoSize = 64;
constexpr int BandHeight = 6;
constexpr int LongestShow = 5000;

static void ScaleFont(QLabel *label, double factor, bool bold = false)
{
    QFont font = label->font();
    font.setPointSizeF(font.pointSizeF() * factor);
    font.setBold(bold);
    label->setFont(font);
}

// "Versão 1.0.0.207 - 207", the data version last once there are data.
static QString VersionText()
{
    const QString version = "Versão " + QApplication::applicationVersion();
    if (!TDatabase::Main().Connected())
        return version;
    const QVariant data = GetFldVal("ZOR", "", "VERSAOBD");
    return version + " - " + (data.isNull() ? ".." : data.toString());
}

TGrlSplashDlg::TGrlSplashDlg(const QString &text, QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Acerca de...");
    imgAppLogo->setPixmap(ProgramIcon().pixmap(QSize(LogoSize, LogoSize), devicePixelRatio()));
    lbProgName->setText(QApplication::applicationDisplayName());
    ScaleFont(lbProgName, 2, true);
    lbVersion->setText(VersionText());
    lbCopyright->setText("© Orvik. Todos os direitos reservados." + (text.isEmpty() ? QString() : "\n" + text));
    lbCopyright->setWordWrap(true);
    ScaleFont(lbCountry, 0.85, true);

    const TContactos contacts = ReadContactData();
    lbTelef->setText("Telefone " + contacts.telef + " (chamada para rede fixa nacional)");
    lbTelef->setHidden(contacts.telef.isEmpty());
    // Escaped both as attribute and as text: a quote or an ampersand in the address would
    // otherwise break the markup.
    lbWebSite->setText("<a href=\"" + contacts.web.toHtmlEscaped() + "\">" + contacts.web.toHtmlEscaped() + "</a>");
    lbWebSite->setHidden(contacts.web.isEmpty());
    connect(lbWebSite, &QLabel::linkActivated, this, [this](const QString &address) { ShowAddress(address, this); });

    BuildLayout();
    SetModalResult(btFechar, mrOk);
    SetDefaultButton(btFechar);
}

void TGrlSplashDlg::BuildLayout()
{
    // The first space leaves free the strip that paintEvent fills.
    SetLayout(Column{
        Space(BandHeight),
        Row{imgAppLogo, Space(12), Fill(Column{lbProgName, lbVersion})},
        Space(16),
        lbCopyright,
        lbTelef,
        lbWebSite,
        Stretch,
        Row{lbCountry, Stretch, btFechar},
    });
    setMinimumWidth(420);
}

void TGrlSplashDlg::ShowWhileStarting()
{
    m_starting = true;
    btFechar->hide();
    // Changing the flags hides a window, so this comes before show().
    setWindowFlags(Qt::SplashScreen | Qt::FramelessWindowHint);
    QTimer::singleShot(LongestShow, this, &QWidget::close);
    qApp->installEventFilter(this);
    adjustSize();
    // Needs the size that adjustSize has just set. On a free area of 1920 x 1080 from 0,0, a
    // dialog of 420 x 300 goes to 959 - 209 = 750 and 539 - 149 = 390.
    move(screen()->availableGeometry().center() - rect().center());
    show();
    // Nothing paints it while the program reads its data.
    QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

bool TGrlSplashDlg::eventFilter(QObject *object, QEvent *event)
{
    // Children get show events too, so only another top-level window counts. The filter is removed
    // first, so that a second window closes nothing again.
    const auto *window = event->type() == QEvent::Show ? qobject_cast<QWidget *>(object) : nullptr;
    if (m_starting && window && window != this && window->isWindow()) {
        qApp->removeEventFilter(this);
        close();
    }
    return TGrlForm::eventFilter(object, event);
}

void TGrlSplashDlg::mousePressEvent(QMouseEvent *event)
{
    if (m_starting)
        close();
    else
        TGrlForm::mousePressEvent(event);
}

void TGrlSplashDlg::paintEvent(QPaintEvent *event)
{
    TGrlForm::paintEvent(event);
    QPainter painter(this);
    painter.fillRect(0, 0, width(), BandHeight, palette().highlight());
    if (m_starting) {
        painter.setPen(palette().mid().color());
        // One less on both sides, as the pen draws the right and bottom lines just outside the
        // rectangle it is given.
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
}

void ShowSplash()
{
    // Never deleted: what comes up while it has the focus belongs to it.
    static auto *const splash = new TGrlSplashDlg;
    splash->ShowWhileStarting();
}

void ShowAboutBox(const QString &text)
{
    TGrlSplashDlg(text, QApplication::activeWindow()).ShowModal();
}
