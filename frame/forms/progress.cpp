/*
 * Shows one progress window that nested operations share. The outermost TProgress creates and
 * deletes it; an inner one saves the captions and cancel state it finds and puts them back at its
 * end, so scopes must end in reverse order. Steps set a gauge and call Breathe, which is where a
 * click on the button gets through. The cancelled flag belongs to the window, so stopping an inner
 * operation also stops those around it.
 */
#include "frame/forms/progress.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"

#include <QApplication>
#include <QWindow>

static TGrlEstProc *window = nullptr;

TProgress::TProgress(const QString &total, const QString &current, Cancel cancel) : m_outermost(!window)
{
    if (m_outermost) {
        window = new TGrlEstProc(QApplication::activeWindow());
    } else {
        m_outerTotal = window->lbOp1->text();
        m_outerCurrent = window->lbOp2->text();
        m_outerCancel = !window->btFech->isHidden();
    }
    window->SetCaptions(total, current, cancel == CanCancel);
    window->show();
    // The desktop makes room a moment later, and a long first step would leave the window blank.
    QElapsedTimer shown;
    // Waits 200 ms at the most, so a window that is not exposed cannot hold up the operation.
    for (shown.start(); !window->windowHandle()->isExposed() && shown.elapsed() < 200;)
        QApplication::processEvents();
    window->Breathe();
}

TProgress::~TProgress()
{
    if (!m_outermost) {
        // This also sets both gauges to 0; the next Step of the outer operation fills its own
        // again.
        window->SetCaptions(m_outerTotal, m_outerCurrent, m_outerCancel);
        return;
    }
    delete window;
    window = nullptr;
}

void TProgress::StepUnknown()
{
    // An empty range makes the bar show activity without a value. SetCaptions brings back 0 to
    // 100.
    window->gOp2->setRange(0, 0);
}

void TProgress::SetTotalCaption(const QString &total)
{
    window->lbOp1->setText(total);
}

void TProgress::SetTitle(const QString &title)
{
    window->setWindowTitle(title);
}

bool TProgress::Cancelled() const
{
    return window->Cancelled();
}

void TProgress::Show(int gauge, int percent)
{
    (gauge ? window->gOp2 : window->gOp1)->setValue(percent);
    window->Breathe();
}

TGrlEstProc::TGrlEstProc(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Processo");
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    // While the operation runs, nothing else may be clicked into it.
    setWindowModality(Qt::ApplicationModal);
    for (QProgressBar *gauge : {gOp1, gOp2}) {
        gauge->setTextVisible(false);
        gauge->setMinimumWidth(340);
    }
    LoadResGlyph(btFech, "cancel");
    SetCancelButton(btFech);
    connect(btFech, &QPushButton::clicked, this, &TGrlEstProc::AskToCancel);
    SetLayout(Column{lbOp1, gOp1, Space(4), lbOp2, gOp2, Space(4), Row{Stretch, btFech}});
}

void TGrlEstProc::SetCaptions(const QString &total, const QString &current, bool canCancel)
{
    lbOp1->setText(total);
    lbOp2->setText(current);
    for (QWidget *part : std::initializer_list<QWidget *>{lbOp1, gOp1})
        part->setVisible(!total.isEmpty());
    for (QWidget *part : std::initializer_list<QWidget *>{lbOp2, gOp2})
        part->setVisible(!current.isEmpty());
    gOp1->setValue(0);
    gOp2->setRange(0, 100);
    gOp2->setValue(0);
    btFech->setVisible(canCancel);
    // Esc presses it also where it is hidden.
    btFech->setEnabled(canCancel && !m_cancelled);
    adjustSize();
}

void TGrlEstProc::Breathe()
{
    // Events cost more than most steps of an operation.
    if (m_lastBreath.isValid() && m_lastBreath.elapsed() < 40)
        return;
    QApplication::processEvents();
    // Started after the events, so a slow round of them is still followed by 40 ms of work.
    m_lastBreath.start();
}

void TGrlEstProc::AskToCancel()
{
    // The question is asked from within Breathe, so the operation stands still until it is
    // answered.
    if (ShowGrlMessage("Confirma cancelar operação?", GrlKind::Confirmation, gbYes | gbNo, {.owner = this}) != mrYes)
        return;
    m_cancelled = true;
    btFech->setEnabled(false);
    setWindowTitle("A Cancelar...");
}
