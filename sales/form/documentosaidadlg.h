#pragma once

#include "frame/forms/grlform.h"
#include "frame/start/sessiontimer.h"
#include "sales/sale.h"

#include <QTabWidget>
#include <QToolButton>

class QLabel;
class TPendingBills;
class TSaleHeading;
class TSaleLineEntry;
class TSaleLineMenu;
class TSaleParty;
class TSaleSources;
class TSaleTerms;
class TSaleTotals;

// The one form in which every sales document, supplier order and subscription template is written, changed or looked
// at. It ends with mrOk when it has stored its sale.
class TDocumentoSaidaDlg : public TGrlForm, public TKeptWork
{
    Q_OBJECT

    TSale m_sale;  // before the panels, which refer to it

public:
    TDocumentoSaidaDlg(TSale sale, QWidget *owner);

    // For commands that work on the whole sale: TakeInput first, ShowSale afterwards.
    TSale &Sale() { return m_sale; }
    // Takes in what is still being typed. False, after telling why, when some of it is refused.
    bool TakeInput();
    void ShowSale();
    // The same after it may have got another client and other lines, with the cursor where work goes on.
    void ShowFilledSale();
    // Parks a new sale.
    QString KeepWork() override;

    TSaleHeading *heading;
    TSaleParty *party;
    TSaleTerms *terms;
    TSaleLineEntry *entry;
    TSaleLineMenu *lineMenu;
    TSaleTotals *totals;
    TSaleSources *sources;
    TPendingBills *pendingBills;
    QTabWidget *TabEnderecos = Make<QTabWidget>("TabEnderecos");
    QLabel *Observacoes = Make<QLabel>("Observacoes");
    QPushButton *btnImportar = Make<QPushButton>("btnImportar", "I&mportar");
    QPushButton *btAssistente = Make<QPushButton>("FlatButton11", "A&ssistente");
    QPushButton *btContasPend = Make<QPushButton>("btContasPend", "Pe&ndentes");
    QPushButton *btnObservacoes = Make<QPushButton>("btnObservacoes", "&Observações");
    QPushButton *btnCIUSPT = Make<QPushButton>("btnCIUSPT", "CI&US-PT");
    QPushButton *btnGuardar = Make<QPushButton>("btnGuardar", "&Guardar");
    QPushButton *btTalao = Make<QPushButton>("FlatButton9", "&Talão");
    QPushButton *btEmitir = Make<QPushButton>("FlatButton7", "&Emitir");
    QPushButton *btCancelar = Make<QPushButton>("FlatButton5", "C&ancelar");
    QToolButton *btFrmExpand = Make<QToolButton>("btFrmExpand");

protected:
    void OnShow() override;
    bool OnCloseQuery() override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void BuildLayout();
    void PrepareButtons();
    void ConnectPanels();
    void ConnectButtons();
    void ConnectKeys();
    void ShowPanels();
    void ShowButtons();
    void ShowRemark();
    void ShowClientTab();
    void btnImportarClick();
    void btnObservacoesClick();
    void btnCIUSPTClick();
    void btFrmExpandClick();
    void btEmitirClick(const QPushButton *pressed);
    bool Issue();
    void ShowIssueRefusal(const TRefusal &refusal);
    bool ConfirmCancelling();

    bool m_stored = false;
};
