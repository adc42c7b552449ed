/*
 * Holds the window for one receipt draft, whether it is still to be saved or comes from a stored
 * receipt: both constructors end in the same draft member. The series box refers to the draft's
 * series choice and the grid to the draft itself, so they work on the same data and not on copies.
 * Whoever opens the window runs it modally and afterwards asks for the receipt code, which is read
 * from the draft's header.
 */
#pragma once

#include "documents/seriesbox.h"
#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"
#include "receivables/receipt/settledgrid.h"

// The window in which a receipt, compensation or RIC rectification is prepared, or a stored one is looked at.
class TDocPagDlg : public TGrlForm
{
    Q_OBJECT

    TReceiptDraft m_draft;  // before the controls, which refer to it

public:
    TDocPagDlg(TReceiptDraft draft, QWidget *owner);
    TDocPagDlg(const TReceipt &stored, QWidget *owner);

    // 0 until it is saved.
    int ReceiptCode() const { return m_draft.header.code; }

    // These initialisers run in the order written, for either constructor and before its body, so
    // the controls exist by the time the body lays them out or fills them. A new control that
    // needs another one must stand below it.
    QLabel *lbTitulo = Make<QLabel>("lbTitulo");
    QLabel *DocEstado = Make<QLabel>("DocEstado");
    QLabel *DocNumero = Make<QLabel>("DocNumero");
    QLabel *DocData = Make<QLabel>("DocData");
    QLabel *lbCliNum = Make<QLabel>("lbCliNum");
    QLabel *lbCliNome = Make<QLabel>("lbCliNome");
    QLabel *lbCliNif = Make<QLabel>("lbCliNif");
    TSeriesBox *pSerie = Make<TSeriesBox>("pSerie", m_draft.series);
    TSettledGrid *DBGridDump = Make<TSettledGrid>("DBGridDump", m_draft);
    QLabel *lbAjuda = Make<QLabel>("Label3", "(A liquidar = 0) para excluir o documento do pagamento");
    QPushButton *btExcluir = Make<QPushButton>("btExcluir", "Excluir &rest.");
    TKeyCombo *lstModPag = Make<TKeyCombo>("lstModPag");
    QLineEdit *DescrPag = Make<QLineEdit>("DescrPag");
    QComboBox *lstBancos = Make<QComboBox>("lstBancos");
    TDateEdit *ChequeData = Make<TDateEdit>("ChequeData", TDayFor::Cheque);
    QLineEdit *edObserv = Make<QLineEdit>("edObserv");
    QFrame *pTotal = Make<QFrame>("pTotal");
    QLabel *lbTotDocPag = Make<QLabel>("lbTotDocPag");
    QPushButton *btGuardar = Make<QPushButton>("btGuardar", "&Guardar");
    QPushButton *btTalao = Make<QPushButton>("btTalao", "&Talão");
    QPushButton *btEmis = Make<QPushButton>("btEmis", "&Emitir");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

private:
    void BuildLayout();
    LayoutItem PaymentPicture() const;
    void PrepareButtons();
    void PreparePayment();
    void ShowClient();
    void ShowHeading();
    void ShowAmounts();
    void ShowPayment();
    void EnableCheque();
    void ChangeDocs(const std::function<void()> &change);
    void btExcluirClick();
    void btGuardarClick(const QPushButton *sender);
    bool Save();
};
