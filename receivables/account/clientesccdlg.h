#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "platform/forms/numberedit.h"
#include "receivables/account/entries.h"
#include "receivables/account/textgrid.h"

#include <QCheckBox>
#include <QLabel>
#include <QToolButton>

// A client's current account: his documents, the lines of one and what settled it, and his credit. From here receipts
// are issued, entries posted, documents and receipts cancelled and the statement printed.
class TClientesCCDlg : public TGrlForm
{
    Q_OBJECT

public:
    // Raises EDatabaseError.
    TClientesCCDlg(int client, QWidget *owner);

    // Shows as much of the account as it takes to stand on this document, if it is one of the account's.
    void GoToDoc(int code);

    TDateEdit *DocDataDe = Make<TDateEdit>("DocDataDe");
    TDateEdit *DocDataAte = Make<TDateEdit>("DocDataAte");
    QPushButton *btAtualizar = Make<QPushButton>("FlatButton4", "Atuali&zar...");
    QCheckBox *TODOS = Make<QCheckBox>("TODOS", "Ver &todos os documentos");
    QToolButton *btFrmExpand = Make<QToolButton>("btFrmExpand");
    TTextGrid *DBGridLista = Make<TTextGrid>("DBGridLista");
    QCheckBox *chkVerDet = Make<QCheckBox>("chkVerDet", "Ver detalhe");
    QLabel *lbIvaInc = Make<QLabel>("lbIvaInc", "IVA Incluido");
    TTextGrid *DBGridDet = Make<TTextGrid>("DBGridDet");
    TTextGrid *DBGridAss = Make<TTextGrid>("DBGridAss");

    QLabel *SituacaoCredito = Make<QLabel>("SituacaoCredito");
    QLabel *LCredito = Make<QLabel>("LCredito");
    QLabel *VolVendas = Make<QLabel>("VolVendas");
    QLabel *lbConsig = Make<QLabel>("lbConsig", "Total consign.:");
    QLabel *Val_Consig = Make<QLabel>("Val_Consig");
    QLabel *SaldoActual = Make<QLabel>("SaldoActual");
    QLabel *SaldoVencido = Make<QLabel>("SaldoVencido");

    QPushButton *Recibo = Make<QPushButton>("Recibo", "&Recibo / Comp.");
    QPushButton *btRetifRIC = Make<QPushButton>("btRetifRIC", "R&etificação RIC");
    QPushButton *btAnular = Make<QPushButton>("btAnular", "&Anular");
    QLabel *lbLancamento = Make<QLabel>("Label4");
    QLineEdit *FDesc = Make<QLineEdit>("FDesc");
    TDateEdit *Data = Make<TDateEdit>("Data", TDayFor::Paper);
    TNumberEdit *Valor = Make<TNumberEdit>("Valor");
    QPushButton *Debito = Make<QPushButton>("Debito");
    QPushButton *Credito = Make<QPushButton>("Credito");

    QPushButton *btVer = Make<QPushButton>("FlatButton3", "&Ver");
    QPushButton *btAnularRecibo = Make<QPushButton>("FlatButton1", "A&nular");
    QPushButton *btImprimir = Make<QPushButton>("FlatButton2", "I&mprimir C.C.");
    QPushButton *BFechar = Make<QPushButton>("BFechar", "&Fechar");

protected:
    bool OnCloseQuery() override;

private:
    void BuildLayout();
    void SetUpControls();
    void ConnectControls();

    // Reads the account again, and stays on the document.
    void Reload();
    void ReachOldestPending();
    void ShowDocs();
    void Carrega_Creditos();
    void ShowSelectedDoc();
    void EnableReceiptButtons();
    const TAccountDoc *SelectedDoc() const;
    const TAccountDoc *SelectedReceipt() const;
    TAccountView View() const;

    void CancelDoc();
    void CancelSelectedReceipt();
    void ShowSelectedReceipt();
    void PrintStatement();

    // None ends the entry.
    void SetEntryMode(TClientType type);
    void PostEntry();

    int m_client;
    TClientAccount m_account;
    std::vector<TAccountDoc> m_listed;
    std::vector<TSettlingDoc> m_settling;
    TAccountEntry m_entry{.type = ClientType::None};  // that is being written
};

// Shows the window and waits.
void ShowClientAccount(int client, QWidget *owner);
void ShowClientAccountAt(int client, int docCode, QWidget *owner);
