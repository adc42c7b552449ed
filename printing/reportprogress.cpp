/*
 * Paces a progress window from the report's own page callback: a page that comes too soon returns
 * at once, a later one updates the window, lets its events run and answers whether to go on. The
 * clock starts in the constructor, so a report that ends within the quiet time shows no window.
 */
#include "printing/reportprogress.h"

#include <QCoreApplication>

static constexpr int QuietMilliseconds = 600;
static constexpr int StepMilliseconds = 60;

TReportProgress::TReportProgress(const QString &what, int total, QWidget *owner)
    : m_window(owner)
    , m_what(what)
    , m_total(total)
{
    m_window.setWindowTitle(what);
    m_window.setWindowModality(Qt::ApplicationModal);
    m_window.setCancelButtonText("&Cancelar");
    m_window.setRange(0, total);
    m_window.setMinimumWidth(340);
    m_window.setAutoClose(false);
    m_window.setAutoReset(false);
    // QProgressDialog starts a timer of its own that would show it after a while; reset stops
    // that, so the callback decides.
    m_window.reset();
    m_since.start();
}

TReportPages::Progress TReportProgress::Callback()
{
    return [this](int page) {
        // The window's own events cost more than a page.
        if (m_since.elapsed() < (m_window.isVisible() ? StepMilliseconds : QuietMilliseconds))
            return true;
        m_since.restart();
        m_window.setLabelText(m_what + ": página " + QString::number(page)
                              + (m_total > 0 ? " de " + QString::number(m_total) : QString()));
        if (!m_window.isVisible())
            m_window.show();
        if (m_total > 0)
            m_window.setValue(page - 1);
        QCoreApplication::processEvents();
        return !m_window.wasCanceled();
    };
}
