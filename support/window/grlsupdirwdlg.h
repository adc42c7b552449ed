#pragma once

#include "support/window/newrequestpage.h"
#include "support/window/piegauge.h"
#include "support/window/requestspage.h"

// "Suporte direto": leads a supervisor from the conditions of use to the requests and their answers, and on to a new
// request. Everybody else sees the conditions only.
class TGrlSupDirWDlg : public TGrlForm
{
    Q_OBJECT

    const TSupportIdentity m_identity = ReadSupportIdentity();

public:
    TGrlSupDirWDlg(bool isSupervisor, QWidget *owner);

    // Goes on by itself, as far as it can, to a new request of that operation.
    void LeadTo(int operation);
    // Synchronises and shows the new answer, if there is one.
    void LeadToNews();

    QGroupBox *pInicio = Make<QGroupBox>("pInicio", "Início");
    QLabel *lbAviso = Make<QLabel>("lbAviso");
    TRequestsPage requests{this, m_identity};
    TNewRequestPage newRequest{this, m_identity};
    QPushButton *btAnt = Make<QPushButton>("btAnt", "&Anterior");
    QPushButton *btSeg = Make<QPushButton>("btSeg");
    TPieGauge *gMsg = Make<TPieGauge>("gMsg");
    QLabel *lbMsg = Make<QLabel>("lbMsg");
    QLabel *lbRate = Make<QLabel>("lbRate");
    QPushButton *btStop = Make<QPushButton>("btStop", "&Interromper");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Fechar");

protected:
    bool OnCloseQuery() override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    enum class Page { Start, Requests, NewRequest };

    void BuildLayout();
    void ShowPage(Page page);
    void RefreshButtons();
    void FocusPage();
    void btSegClick();
    void btAntClick();
    // Keeps the user from anything else meanwhile, and tells what goes wrong.
    void RunStep(const std::function<void()> &work);
    bool Connect();
    bool IsConnected() const;
    // Led there on the way to something else, the user hears only of what is remarkable.
    enum class Arrival { Asked, Led };
    void OpenRequests(Arrival arrival);
    // Answers the remarks.
    QStringList Synchronise();
    QString Advice(const std::exception &error) const;
    void OpenNewRequest();
    void Send(const TRequestDraft &draft);
    bool ShowProgressMessage(const QString &text, std::optional<int> percent = {});

    const bool m_isSupervisor;
    Page m_page = Page::Start;
    bool m_busy = false;
    bool m_stopped = false;
    bool m_sendFailed = false;
    TWindowAsk m_ask{this};
    TRequestSender m_sender;
    std::unique_ptr<TSupportService> m_service;
};
