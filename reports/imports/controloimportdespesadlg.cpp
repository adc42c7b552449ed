/*
 * Asks for the description and value, without VAT, of an expense and hands them to
 * AddImportExpense for the order given at construction.
 */
#include "reports/imports/controloimportdespesadlg.h"

#include "frame/company/company.h"
#include "frame/forms/glyphs.h"
#include "reports/imports/importcosts.h"

TControloImportDespesaDlg::TControloImportDespesaDlg(int order, QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Despesa");
    SetLayout(Column{
        Fields{{"Descrição", FDescricao}, {"Valor", Row{FValor, "(s/ IVA)", Stretch}}},
        Row{Stretch, btGuardar, btCancelar},
    });
    FDescricao->setMaxLength(ExpenseDescriptionSize);
    FValor->SetMask(Company().mask1);
    FValor->SetValue(0);
    LoadResGlyph(btGuardar, "save");
    LoadResGlyph(btCancelar, "cancel");
    SetDefaultButton(btGuardar);
    SetCancelButton(btCancelar);
    SetModalResult(btCancelar, mrCancel);
    // The order is captured by value because the click comes after the constructor has returned. A
    // refusal is shown and the dialog stays open with what was typed, so mrOk means that the
    // expense was accepted.
    connect(btGuardar, &QPushButton::clicked, this, [this, order] {
        const TVerdict refusal = AddImportExpense(order, FDescricao->text().trimmed(), FValor->Value());
        refusal ? ShowRefusal(*refusal) : CloseWith(mrOk);
    });
    resize(480, 0);
}
