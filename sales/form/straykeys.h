#pragma once

#include <QKeyEvent>
#include <QPointer>
#include <QTimer>

#include <functional>
#include <memory>

// Whoever scans does not look where the cursor is. What arrives at a control that takes no text belongs to the lines: a
// box or a tab has no use for letters, and a list only for those of a person, who looks for a choice.
class TStrayKeys : public QObject
{
public:
    // goToLines puts the cursor where the next article is typed; false where none can be.
    TStrayKeys(QWidget *form, std::function<bool()> goToLines);

protected:
    bool eventFilter(QObject *control, QEvent *event) override;

private:
    bool HoldForList(QObject *list, const QKeyEvent *key, bool types);
    void GiveToList();
    void TakeFromList();
    bool LeaveLists();
    void PassOn(QObject *control);

    QWidget *m_form;
    const std::function<bool()> m_goToLines;
    std::vector<std::unique_ptr<QKeyEvent>> m_held;  // until the next one tells whose they are
    QPointer<QObject> m_list;
    std::vector<std::unique_ptr<QKeyEvent>> m_given;  // to the list, which had this choice before
    int m_choice = -1;
    QTimer m_rest;
    bool m_passing = false;
};
