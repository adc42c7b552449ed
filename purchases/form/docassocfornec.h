/*
 * Declares a form with a type choice, three grids and the buttons that act on them, made as the
 * form is constructed. The purchase passed in is held by value, and a caller reads the result
 * through Purchase() after the form has closed with mrOk, as EditLines does.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "platform/forms/grid.h"
#include "purchases/gathering.h"

#include <QComboBox>

// The window in which a purchase gathers earlier documents. It works on a copy, which mrOk tells the caller to take.
class TDocAssocFornec : public TGrlForm
{
    Q_OBJECT

public:
    TDocAssocFornec(TPurchase purchase, QWidget *owner);

    // Refers to a member of this form, so a caller has to copy the purchase before the form is
    // destroyed. EditLines does so by assigning it to its own.
    const TPurchase &Purchase() const { return m_purchase; }

    QComboBox *cbTipoDoc = Make<QComboBox>("cbTipoDoc");
    TGrid *dbgDisp = Make<TGrid>("dbgDisp");
    TGrid *dbgAss = Make<TGrid>("dbgAss");
    TGrid *dbgDetDocAss = Make<TGrid>("dbgDetDocAss");
    QPushButton *btAdicionar = Make<QPushButton>("btAdicionar", "&Associar Este");
    QPushButton *btAdicionarTodos = Make<QPushButton>("btAdicionarTodos", "Associar T&odos");
    QPushButton *btRetirar = Make<QPushButton>("btRetirar", "Desassociar &Este");
    QPushButton *btRetirarTodos = Make<QPushButton>("btRetirarTodos", "De&sassociar Todos");
    QPushButton *btMarcar = Make<QPushButton>("FlatButton1", "&Marcar Tudo");
    QPushButton *btDesmarcar = Make<QPushButton>("FlatButton3", "&Desmarcar Tudo");
    QPushButton *btRemover = Make<QPushButton>("FlatButton5", "&Remover Marcadas");
    QPushButton *btFechar = Make<QPushButton>("FlatButton4", "&Fechar");

protected:
    bool eventFilter(QObject *object, QEvent *event) override;
    void OnShow() override;

private:
    void BuildLayout();
    void PrepareGrids();
    void ConnectControls();
    void ShowDocs();
    void ShowDetail();
    void CtrlAssociacao(const QPushButton *pressed);
    void btRemoverClick();

    TPurchase m_purchase;
};
