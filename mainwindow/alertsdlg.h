#pragma once

#include "frame/forms/grlform.h"

class QCheckBox;
class QSpinBox;

// What the status overview counts for this company, and from how many days on.
class TAlertsDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TAlertsDlg(QWidget *owner);

    QPushButton *btGuardar = Make<QPushButton>("btGuardar", "&Guardar");
    QPushButton *btCancelar = Make<QPushButton>("btCancelar", "&Cancelar");

private:
    struct TLine
    {
        const struct TAlert *alert;
        QCheckBox *wanted;
        QSpinBox *days;  // null when the alert has none
    };

    void BuildLayout();
    void Save();

    std::vector<TLine> m_lines;
};
