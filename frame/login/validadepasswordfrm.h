#pragma once

#include "frame/forms/grlform.h"

#include <QSpinBox>

// Sets after how many days users have to choose a new password.
class TValidadePasswordFrm : public TGrlForm
{
    Q_OBJECT

public:
    explicit TValidadePasswordFrm(QWidget *owner = nullptr);

    QSpinBox *dias_validade = Make<QSpinBox>("dias_validade");
    QPushButton *btnGuardar = Make<QPushButton>("btnGuardar", "&Guardar");
    QPushButton *btnCancelar = Make<QPushButton>("btnCancelar", "&Cancelar");

private:
    void Save();
};
