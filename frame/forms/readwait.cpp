/*
 * Puts a window with a cancel button over reads that take long. GoesOn, handed to m_reads, answers
 * true at once during the first second; later it opens the window, counts the seconds and answers
 * false once the user cancels.
 */
#include "frame/forms/readwait.h"

#include "platform/forms/timerpause.h"

#include <QApplication>
#include <QProgressDialog>

static constexpr int QuietMilliseconds = 1000;

TReadWait::TReadWait() : m_reads([this] { return GoesOn(); })
{
    m_since.start();
}

TReadWait::~TReadWait() = default;

bool TReadWait::GoesOn()
{
    if (m_since.elapsed() < QuietMilliseconds)
        return true;
    if (!m_window) {
        m_window = std::make_unique<QProgressDialog>(QString(), "&Cancelar", 0, 0, QApplication::activeWindow());
        m_window->setObjectName("ReadWait");
        m_window->setWindowModality(Qt::ApplicationModal);
        m_window->setWindowTitle("Processo");
        m_window->setMinimumWidth(340);
        m_window->show();
    }
    // The engine does not say how far it is.
    m_window->setLabelText(QString("A ler os dados... (%1 s)").arg(m_since.elapsed() / 1000));
    const TTimerPause pause;
    // Sockets stay unserved, so nothing that waits on one starts in the middle of the read.
    QApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
    return !m_window->wasCanceled();
}
