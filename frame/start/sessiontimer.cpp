#include "frame/start/sessiontimer.h"

#include "frame/forms/grlmessage.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/cleanend.h"
#include "frame/start/hungsessions.h"
#include "frame/start/session.h"
#include "platform/database/database.h"

#include <QApplication>
#include <QDialog>
#include <QEvent>
#include <QLabel>
#include <QProgressBar>
#include <QTimer>

constexpr int Minute = 60000;
constexpr int LongestSession = 24 * 60;
constexpr int ClosingStep = 100;
constexpr int PoliteRequests = 3;
static const char requestsProperty[] = "closeRequests";

namespace {

class TSessionTimer : public QObject
{
public:
    TSessionTimer() : QObject(qApp)
    {
        m_minute.setInterval(Minute);
        connect(&m_minute, &QTimer::timeout, this, &TSessionTimer::Tick);
        m_closing.setInterval(ClosingStep);
        connect(&m_closing, &QTimer::timeout, this, &TSessionTimer::CloseScreens);
    }

    void Tick()
    {
        if (m_closing.isActive())
            return;
        const TApart apart;
        if (!CheckSessionActive())
            End("A sua ligação foi terminada.");
        else if (++m_minutes > LongestSession)
            End("O programa está aberto há mais de 24 horas.");
        else
            EndHungSessions();
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::MouseButtonRelease)
            Tick();
        return false;
    }

    void NameAtEnd(const QString &document) { m_lastIssued = "\r\rÚltimo documento emitido aqui: " + document; }

    void EndUnattended()
    {
        m_unattended = true;
        m_closing.start();
        // The desktop may wait for the answer only.
        CloseScreens();
    }

    bool EndsUnattended() const { return m_unattended; }

    void LeaveAtExit()
    {
        if (!TDatabase::Main().Connected())
            return;
        for (QWidget *screen : QApplication::topLevelWidgets()) {
            if (auto *work = dynamic_cast<TKeptWork *>(screen); work && screen->isVisible())
                Keep(*work);
        }
        MarkUserLoggedOut("Saiu da Aplicação.");
    }

    void Start()
    {
        m_started = true;
        m_minute.start();
    }

    int Run()
    {
        const int result = QApplication::exec();
        // Only now: work that waits in a loop of its own, without a window, still reads and writes when it goes on.
        if (std::exchange(m_leaves, false))
            TakeLeave();
        return result;
    }

    void Enable(bool enabled)
    {
        if (enabled && m_started) {
            m_minute.start();
        } else if (!enabled) {
            m_minute.stop();
            if (!m_unattended)
                m_closing.stop();
        }
    }

private:
    void End(const QString &reason)
    {
        m_reason = reason;
        m_closing.start();
    }

    // A bar that rests, as before a backup, has no value.
    static bool ShowsWork(const QProgressBar *bar)
    {
        return bar->isVisible() && (bar->value() >= bar->minimum() || bar->maximum() == bar->minimum());
    }

    // Under a message, work waits for its answer.
    static bool OperationRuns()
    {
        const QWidget *front = QApplication::activeModalWidget();
        return TDatabase::Main().InTransaction() || QApplication::overrideCursor()
               || (front && std::ranges::any_of(front->findChildren<QProgressBar *>(), ShowsWork));
    }

    // One screen a step: its caller has to go on before the next one can close.
    void CloseScreens()
    {
        if (OperationRuns())
            return;
        QWidget *screen =
            QApplication::activePopupWidget() ? QApplication::activePopupWidget() : QApplication::activeModalWidget();
        if (!screen) {
            m_closing.stop();
            Leave();
            return;
        }
        // Counted for each screen: between two requests, the question that it asked is closed.
        const int requests = screen->property(requestsProperty).toInt() + 1;
        screen->setProperty(requestsProperty, requests);
        if (auto *work = dynamic_cast<TKeptWork *>(screen); work && requests == 1)
            Keep(*work);
        // Queued, as this timer rests until the step returns, and nobody may be there to answer the question.
        if (requests <= PoliteRequests)
            QMetaObject::invokeMethod(screen, &QWidget::close, Qt::QueuedConnection);
        else if (auto *dialog = qobject_cast<QDialog *>(screen))
            dialog->QDialog::done(QDialog::Rejected);  // past the form's own question whether it may close
        else
            screen->hide();
    }

    void Keep(TKeptWork &work)
    {
        const TApart apart;
        try {
            if (const QString place = work.KeepWork(); !place.isEmpty())
                m_reason += "\r\r" + place;
        } catch (const EDatabaseError &error) {
            m_reason += "\r\rO que estava a ser escrito não pôde ser guardado:\r" + error.Text();
        }
    }

    void Leave()
    {
        m_minute.stop();
        TMainWindow *window = TMainWindow::Current();
        if (window && m_unattended) {
            window->CloseProgram();
            QCoreApplication::exit();
            return;
        }
        if (window)
            window->Window()->hide();
        m_leaves = true;
        QCoreApplication::exit();
    }

    void TakeLeave()
    {
        if (TMainWindow *window = TMainWindow::Current()) {
            // Its pages would read on under the message, and fail.
            for (QTimer *timer : window->Window()->findChildren<QTimer *>())
                timer->stop();
        }
        MarkUserLoggedOut("Saiu da Aplicação.");
        // Others may wait for this workstation, and the message for somebody to read it.
        EndUse();
        ShowGrlMessage(m_reason + m_lastIssued);
    }

    QTimer m_minute;
    QTimer m_closing;
    bool m_started = false;
    bool m_unattended = false;
    bool m_leaves = false;
    int m_minutes = 0;
    QString m_reason;
    QString m_lastIssued;
};

TSessionTimer &SessionTimer()
{
    static TSessionTimer *timer = new TSessionTimer;
    return *timer;
}

}  // namespace

void StartSessionTimer(QLabel *statusLabel)
{
    if (statusLabel)
        statusLabel->installEventFilter(&SessionTimer());
    SessionTimerTick();
    SessionTimer().Start();
}

int RunSession()
{
    return SessionTimer().Run();
}

void SessionTimerTick()
{
    SessionTimer().Tick();
}

void EndUnattended()
{
    SessionTimer().EndUnattended();
}

bool EndsUnattended()
{
    return SessionTimer().EndsUnattended();
}

void LeaveAtExit()
{
    SessionTimer().LeaveAtExit();
}

void NameAtSessionEnd(const QString &document)
{
    SessionTimer().NameAtEnd(document);
}

void EnableSessionTimer(bool enabled)
{
    SessionTimer().Enable(enabled);
}
