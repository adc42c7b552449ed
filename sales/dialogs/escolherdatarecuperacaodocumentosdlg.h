#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"

#include <QLabel>

// Documents that were written by hand are being entered afterwards.
bool RecoveryModeOn();
// The day on which the paper document was issued; nothing when the user gives up.
std::optional<QDate> AskRecoveryDate(QWidget *owner);

// Proposes the date that was chosen last in this company, on whichever workstation.
class TEscolherDataRecuperacaoDocumentosDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TEscolherDataRecuperacaoDocumentosDlg(QWidget *owner);

    QDate ChosenDate() const { return DataEmis->Date(); }

    TDateEdit *DataEmis = Make<TDateEdit>("DataEmis", TDayFor::Paper);
    QLabel *lbIAviso = Make<QLabel>("lbIAviso", "Só documentos em séries de recuperação");
    QPushButton *btnContinuar = Make<QPushButton>("btnContinuar", "&Continuar");
    QPushButton *btnCancelar = Make<QPushButton>("btnCancelar", "C&ancelar");

private:
    void btnContinuarClick();
};
