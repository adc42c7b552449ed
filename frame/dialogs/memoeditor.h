#pragma once

#include "frame/forms/grlform.h"

#include <QCheckBox>
#include <QTextEdit>

struct TMemoOptions
{
    int maxLength = 0;  // of plain text; any
    bool editable = true;
    bool richText = false;
    QWidget *owner = nullptr;
};

// Shows a long text in a window of its own. True when the user saved it; text then holds it.
bool ShowMemoEditor(const QString &title, QString &text, const TMemoOptions &options = {});

// Keeps a plain text to this many characters: what is typed or pasted beyond them gives way.
void LimitLength(QTextEdit *text, int maxLength);

class TGrlEditMemo : public TGrlForm
{
    Q_OBJECT

public:
    TGrlEditMemo(const QString &title, const QString &text, const TMemoOptions &options);

    QTextEdit *eMemo = Make<QTextEdit>("eMemo");
    QCheckBox *chkWordWrap = Make<QCheckBox>("chkWordWrap", "&Ajustar à janela");
    QPushButton *btLimpar = Make<QPushButton>("btLimpar", "&Limpar");
    QPushButton *btImprim = Make<QPushButton>("btImprim", "Im&prim.");
    QPushButton *btGuardar = Make<QPushButton>("btGuardar", "&Guardar");
    QPushButton *btFech = Make<QPushButton>("btFech", "&Fechar");

    QString Text() const;

private:
    void Print();

    TMemoOptions m_options;
};
