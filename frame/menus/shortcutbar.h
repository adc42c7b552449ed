#pragma once

#include <QList>
#include <QWidget>

class QAbstractButton;

// The current user's shortcuts in one row, or two where the window is narrow. Without shortcuts it hides.
class TShortcutBar : public QWidget
{
    Q_OBJECT

public:
    explicit TShortcutBar(QWidget *parent = nullptr);

    // After a login or a change of the shortcuts.
    void Reload();

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void PlaceButtons();

    QList<QAbstractButton *> m_buttons;
};
