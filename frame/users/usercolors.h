#pragma once

#include "frame/forms/grlform.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QToolButton>

#include <array>

// Gives the program the colours of the user who has just logged in, or the built-in ones.
void ApplyUserColors(int userCode);
// Lets a user's colours be chosen; -1 = the current user. True when they were stored.
bool ExecColorDlg(int userCode, QWidget *owner = nullptr);

class TGrlColorDlg : public TGrlForm
{
    Q_OBJECT

public:
    TGrlColorDlg(int userCode, QWidget *owner);

    static constexpr int Rows = 9;  // one for each slot that the user chooses, in the order of the picture

    QComboBox *cbTema = Make<QComboBox>("FlatComboBox2");
    std::array<QPushButton *, Rows> samples;
    std::array<QLineEdit *, Rows> texts;
    std::array<QToolButton *, Rows> captures;
    QCheckBox *chkGradiente = Make<QCheckBox>("FlatCheckBox2", "&Gradiente nos botões");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Ok");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

protected:
    bool OnCloseQuery() override;

private:
    void BuildLayout();
    LayoutItem Preview();
    void ShowSlots();
    void ChooseTheme(int index);
    void PickColor(int row);
    void CaptureColor(int row);
    void TypeColor(int row);
    bool ChangeColor(int row, const QColor &color);
    void Save();

    int m_userCode;
    QList<QColor> m_before;
    bool m_saved = false;
};
