#pragma once

#include "support/requests/newrequest.h"
#include "support/richtext/editor_rtf.h"
#include "support/window/supportpage.h"

#include <QGroupBox>
#include <QLineEdit>
#include <QListWidget>

// Where a new request is written. What stands here stays until it was sent or the window closes.
class TNewRequestPage : public TSupportPage
{
    Q_OBJECT

public:
    TNewRequestPage(TGrlForm *form, const TSupportIdentity &identity);

    LayoutItem Picture() const;
    void Open();
    // Once an operation is chosen, not there: an arrow key would change it.
    void Focus();
    // As if the user had chosen it.
    void ChooseOperation(int code);
    // The user's last choice was an operation that still has a pending request.
    bool IsBlocked() const { return m_blocked; }
    bool TakesFiles() const;
    void AddAttachment(const QString &path);
    // Nothing when something is missing; the user knows what.
    std::optional<TRequestDraft> CheckedDraft();
    // Something of the user's own would be lost.
    bool HasInput() const;
    void Clear();

    QGroupBox *pPedidNovo = Make<QGroupBox>("pPedidNovo", "Pedido [Novo]");
    QLabel *lbPN_Cli = MakeValue("lbPN_Cli");
    QLabel *lbPN_App = MakeValue("lbPN_App");
    QLabel *lbPN_DtReg = MakeValue("lbPN_DtReg");
    QComboBox *cbPN_Oper = Make<QComboBox>("cbPN_Oper");
    QLineEdit *edPN_Ass = Make<QLineEdit>("edPN_Ass");
    QListWidget *lstPN_Anexos = Make<QListWidget>("lstPN_Anexos");
    QPushButton *btPN_Anexos = Make<QPushButton>("btPN_Anexos", "Ane&xar");
    QPushButton *btPN_AnexDel = Make<QPushButton>("btPN_AnexDel", "&Remover");
    TuEditor_rtf *pPN_Descr = Make<TuEditor_rtf>("pPN_Descr");

Q_SIGNALS:
    void OperationChanged();

private:
    void cbPN_OperChange();
    // What the user wrote stays.
    void Propose(int operation);
    void GreyPendingOperations();
    void RefreshButtons();
    void Attach();
    void AttachTemplates();
    void RemoveAttachment();
    QStringList Attachments() const;
    void SetAttachments(const QStringList &paths);

    int m_operation = 0;     // for which the page was last filled
    QStringList m_setAside;  // the files while templates are attached, and the other way round
    bool m_blocked = false;
};
