#pragma once

#include "mainwindow/alerts.h"

#include <QWidget>

class QBoxLayout;
class QLabel;
class QPushButton;
class QTimer;

// Whoever may not open it from the menu does not see it anywhere.
bool MayUseOverview();

// The page on which the program opens: what needs attention, and while the company has issued nothing yet, what to do
// first. Alerts are counted one after the other once the window stands.
class TOverviewPage : public QWidget
{
    Q_OBJECT

public:
    explicit TOverviewPage(QWidget *parent = nullptr);

    void Reload();

Q_SIGNALS:
    // The user wants to see what stands behind a line.
    void MenuItemWanted(const QString &menuItem);
    void AlertWanted(const TAlert *alert);

protected:
    bool event(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void ShowFirstSteps();
    void CountNext();
    void AddAlert(const TAlert &alert, const TAlertCount &count);
    void AddFailure(const TAlert &alert, bool damaged);
    void ChooseAlerts();

    QLabel *m_title;
    QPushButton *m_choose;
    QWidget *m_steps;
    QWidget *m_subjects[3];
    QBoxLayout *m_cards;
    QLabel *m_nothing;
    QTimer *m_next;
    std::optional<TAlertSettings> m_settings;  // as they were when the count began
    QDate m_today;                             // likewise
    size_t m_counted = 0;
    const TAlert *m_opened = nullptr;  // whose line has to be made anew
    int m_shown = 0;
};
