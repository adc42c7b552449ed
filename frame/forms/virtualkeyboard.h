#pragma once

#include <QPointer>
#include <QWidget>

class QPushButton;

// A keyboard on the screen, for those who work by touch. While it is switched on it comes up with every field that
// takes text and goes with it.

bool VirtualKeyboardOn();
void SetVirtualKeyboard(bool on);
// As this workstation left it.
void LoadVirtualKeyboardSetting();
// Switches it over and keeps that for the next start; false when it could not be kept.
[[nodiscard]] bool ToggleVirtualKeyboardSetting();

// The window of the keyboard. It types into the control that has the focus and never takes the focus itself.
class TGrlTeclaDlg : public QWidget
{
    Q_OBJECT

public:
    // Belongs to the window of the control: a modal form would keep every other window from the user.
    explicit TGrlTeclaDlg(QWidget *form);

    void ShowFor(QWidget *target);
    QWidget *Target() const { return m_target; }

private:
    struct TKey
    {
        QPushButton *button;
        QString letter;
        QString symbol;  // empty: hidden among the symbols
    };

    void BuildKeys();
    QPushButton *AddKey(int row, int column, int span, const QString &face);
    void AddCharacters(int row, int column, const QString &letters, const QString &symbols);
    void AddSpecial(int row, int column, int span, const char *face, const char *glyph, int key);
    void ShowLayout(bool symbols);
    void PlaceBeside(const QWidget *target);
    void Place(bool atTop);
    void Type(int key, const QString &text = {});
    void OpenMenu();

    QPointer<QWidget> m_target;
    QList<TKey> m_characters;
    QPushButton *m_layout = nullptr;
    QPushButton *m_caps = nullptr;
    QPushButton *m_control = nullptr;
    QPushButton *m_menu = nullptr;
    int m_unit = 44;
    bool m_atTop = false;
};
