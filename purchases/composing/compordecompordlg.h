#pragma once

#include "frame/forms/grlform.h"
#include "platform/forms/numberedit.h"
#include "purchases/composing/composing.h"
#include "screens/rowsgrid.h"

#include <QComboBox>
#include <QGroupBox>
#include <QLabel>

// Lists the articles that are assembled before the sale, and composes or decomposes a quantity of one.
class TComporDecomporDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TComporDecomporDlg(QWidget *owner = nullptr);

    QComboBox *cbPesquisa = Make<QComboBox>("FlatComboBox1");
    QLineEdit *edPesquisa = Make<QLineEdit>("FlatEdit1");
    TRowsGrid *DBGrid1 = Make<TRowsGrid>("DBGrid1");
    QGroupBox *gbQuantidade = Make<QGroupBox>("gbQuantidade");
    QLabel *lbMaximo = Make<QLabel>("Label4");
    QLabel *lbLotes = Make<QLabel>("lbLotes");
    TNumberEdit *edQuantidade = Make<TNumberEdit>("FlatSpinEditFloat1");
    QPushButton *btIniciar = Make<QPushButton>("FlatButton4", "&Iniciar");
    QPushButton *btCancelar = Make<QPushButton>("FlatButton6", "&Cancelar");
    QPushButton *btComposicao = Make<QPushButton>("FlatButton2", "Co&mposição");
    QPushButton *btCompor = Make<QPushButton>("FlatButton5", "&Compor");
    QPushButton *btDecompor = Make<QPushButton>("FlatButton3", "&Decompor");
    QPushButton *btFechar = Make<QPushButton>("FlatButton1", "&Fechar");

    // In the middle of an operation, Esc leaves only that.
    void reject() override;

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void BuildLayout();
    void SetUpControls();
    void ConnectControls();
    void ListComposites();
    void ShowCompositions();

    void AskQuantity(TComposing operation);
    // Nothing is the list's own mode.
    void SetOperation(std::optional<TComposing> operation);
    void ShowLimit(const TComposingLimit &limit);
    void Run();

    std::optional<TComposing> m_operation;
    std::optional<TClientDoc> m_unconfirmed;  // what it may have stored when the connection broke
};
