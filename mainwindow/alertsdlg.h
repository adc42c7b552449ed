#pragma once

#include "frame/forms/grlform.h"

#include <QCheckBox>

class QSpinBox;

// What the status overview counts for this company, and from how many days on; and what a sale warns of.
class TAlertsDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TAlertsDlg(QWidget *owner);

    QCheckBox *chkStockMinimo = Make<QCheckBox>("chkStockMinimo", "Avisar quando se atinge o stock &mínimo");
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
