/*
 * Edits the number of days a password stays valid, read with PasswordValidity and written back
 * with SetPasswordValidity when the user saves.
 */
#include "frame/login/validadepasswordfrm.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/login/passwordrules.h"

TValidadePasswordFrm::TValidadePasswordFrm(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Validade de Password");
    SetLayout(Column{
        Row{"Nº dias", dias_validade, Stretch},
        "Use 0 para não ativar a validade de password",
        Row{Stretch, btnGuardar, btnCancelar},
    });
    // The range comes first: a QSpinBox ends at 99 by default and would cut a stored 365 to that.
    dias_validade->setRange(0, MaxValidityDays);
    dias_validade->setValue(PasswordValidity());
    dias_validade->selectAll();
    LoadResGlyph(btnGuardar, "ok");
    LoadResGlyph(btnCancelar, "cancel");
    SetDefaultButton(btnGuardar);
    connect(btnGuardar, &QPushButton::clicked, this, &TValidadePasswordFrm::Save);
    connect(btnCancelar, &QPushButton::clicked, this, &TValidadePasswordFrm::reject);
}

void TValidadePasswordFrm::Save()
{
    // After a failure the form stays open, with the number still there to try again.
    if (SetPasswordValidity(dias_validade->value()))
        CloseWith(mrOk);
    else
        ShowGrlMessage("A validade não foi guardada.", GrlKind::Error);
}
