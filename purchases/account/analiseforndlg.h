#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "purchases/account/supplieraccount.h"
#include "screens/rowsgrid.h"

#include <QCheckBox>
#include <QLabel>
#include <QToolButton>

// A supplier's current account: its documents, the lines of one and what paid it, and the balances. From here payments
// are made, voided and printed, and the statement too.
class TAnaliseFornDlg : public TGrlForm
{
    Q_OBJECT

public:
    // Raises EDatabaseError.
    TAnaliseFornDlg(const TSupplier &supplier, QWidget *owner);

    // Shows as much of the account as it takes to stand on this document, if it is one of the account's.
    void GoToDoc(int code);

    QLabel *VolCompras = Make<QLabel>("VolCompras");
    QLabel *SaldoActual = Make<QLabel>("SaldoActual");
    QLabel *TotalDocs = Make<QLabel>("TotalDocs");
    QLabel *TotalDivida = Make<QLabel>("TotalDivida");
    QLabel *TotalConsig = Make<QLabel>("TotalConsig");

    TDateEdit *DocDataDe = Make<TDateEdit>("DocDataDe");
    TDateEdit *DocDataAte = Make<TDateEdit>("DocDataAte");
    QPushButton *btAtualizar = Make<QPushButton>("FlatButton4", "Atuali&zar...");
    QCheckBox *chkTodos = Make<QCheckBox>("FlatCheckBox1", "&Ver todos os docum.");
    QCheckBox *chkVerDet = Make<QCheckBox>("chkVerDet", "Ver detalhe");
    QLabel *lbTeclas = Make<QLabel>("lbTeclas", "Com Ctrl ou Shift marcam-se várias faturas");
    QLabel *lbIvaInc = Make<QLabel>("lbIvaInc", "IVA Incluido");
    QToolButton *btFrmExpand = Make<QToolButton>("btFrmExpand");
    TRowsGrid *DBGridLista = Make<TRowsGrid>("DBGridLista");
    TRowsGrid *DBGridDet = Make<TRowsGrid>("DBGridDet");
    TRowsGrid *DBGridPagam = Make<TRowsGrid>("DBGridPagam");

    QPushButton *btLiquidar = Make<QPushButton>("FlatButton7", "&Liquidar");
    QPushButton *btAnularPagamento = Make<QPushButton>("FlatButton5", "&Anular");
    QPushButton *Impre = Make<QPushButton>("Impre", "I&mprim. Pagam.");
    QPushButton *btImprimir = Make<QPushButton>("FlatButton1", "Im&primir C.C.");
    QPushButton *BFechar = Make<QPushButton>("BFechar", "&Fechar");

private:
    void BuildLayout();
    void SetUpGrids();
    void SetUpDocColumns(bool onlyPending);
    void SetUpControls();
    void ConnectControls();

    // Reads the account again, and stays on the document.
    void Reload();
    void Calcula_Saldos();
    void QueryDocumAfterScroll();
    void ShowLines();
    void ShowPayments();
    TPeriod Period() const;

    void Pay();
    void VoidSelectedPayment();
    void PrintStatement();

    TSupplier m_supplier;
    bool m_mayPay;
};

// Shows the window and waits.
void ShowSupplierAccount(int supplier, QWidget *owner);
void ShowSupplierAccountAt(int supplier, int docCode, QWidget *owner);
