/*
 * Gives page rendering a callback that opens a progress window after 600 ms and answers false once
 * cancelled; it captures this object, which must outlive it.
 */
#include "printing/preview/reportprogress.h"

TReportProgress::TReportProgress(const QString &what, const std::function<int(int page)> &percent)
    : m_what(what), m_percent(percent)
{
    m_since.start();
}

TReportPages::Progress TReportProgress::Callback()
{
    return [this](int page) {
        constexpr int Quiet = 600;
        if (!m_window && m_since.elapsed() < Quiet)
            return true;
        if (!m_window)
            m_window.emplace(m_what, QString(), TProgress::CanCancel);
        m_window->Step(m_percent(page));
        return !m_window->Cancelled();
    };
}
