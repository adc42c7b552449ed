#pragma once

#include "frame/forms/progress.h"
#include "platform/paper/reportpages.h"

#include <QElapsedTimer>

#include <optional>

// Shows how far the pages of a report are, once that takes long, and lets the user stop it.
class TReportProgress
{
public:
    // Percent answers how much is done when a page begins.
    TReportProgress(const QString &what, const std::function<int(int page)> &percent);

    TReportPages::Progress Callback();

private:
    QString m_what;
    std::function<int(int page)> m_percent;
    QElapsedTimer m_since;
    std::optional<TProgress> m_window;
};
