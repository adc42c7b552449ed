#pragma once

#include "platform/reportpages.h"

#include <QProgressDialog>

// Shows how far the pages of a report are, once that takes long, and lets the user stop it.
class TReportProgress
{
public:
    // A total of 0: nobody knows how many pages there will be.
    TReportProgress(const QString &what, int total, QWidget *owner);

    TReportPages::Progress Callback();

private:
    QProgressDialog m_window;
    QString m_what;
    int m_total;
    QElapsedTimer m_since;
};
