/*
 * Declares the page that joins three views of the support requests: the grid, the tabs for the
 * selected request and its reply, and the lines of the last check. The current row of QuerySup
 * decides what the first two tabs show, so code that wants to show a request moves the query and
 * leaves the labels to the scroll handler.
 */
#pragma once

#include "platform/database/query.h"
#include "platform/forms/dbgrid.h"
#include "support/requests/synchronisation.h"
#include "support/richtext/editor_rtf.h"
#include "support/window/supportpage.h"

#include <QGroupBox>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QTabWidget>

// The stored requests, the selected one with its answer, and what the last synchronisation found.
class TRequestsPage : public TSupportPage
{
public:
    // Used as indexes of TabLogs, so the order must be that of the tabs in Picture.
    enum TabIndex { RequestTab, ReplyTab, CheckTab };

    TRequestsPage(TGrlForm *form, const TSupportIdentity &identity);
    ~TRequestsPage() override;

    LayoutItem Picture() const;
    // Runs the query again and refills the tabs; the check lines stay.
    void Reload();
    void ShowRequest(int number, TabIndex tab);
    void AddCheckLine(const TCheckLine &line);
    // In the check and in the grid. False when the check brought none.
    bool SelectNewAnswer();

    // Feeds DBGridSup. Its AfterScroll holds this page, which is why the destructor clears it.
    TQuery QuerySup;
    // These initialisers call into m_form, which the base constructor has set before they run.
    QGroupBox *pLogs = Make<QGroupBox>("pLogs", "Pedidos && Respostas");
    TDBGrid *DBGridSup = Make<TDBGrid>("DBGridSup");
    QTabWidget *TabLogs = Make<QTabWidget>("TabLogs");
    QLabel *lbPedidOper = MakeValue("lbPedidOper");
    QLabel *lbPedidDtReg = MakeValue("lbPedidDtReg");
    QLabel *lbPedidAss = MakeValue("lbPedidAss");
    QPlainTextEdit *mmPedidAnex = Make<QPlainTextEdit>("mmPedidAnex");
    TuEditor_rtf *pPedidDescr = Make<TuEditor_rtf>("pPedidDescr");
    QLabel *lbRespEst = MakeValue("lbRespEst");
    QLabel *lbRespDtResp = MakeValue("lbRespDtResp");
    QPlainTextEdit *mmRespAnex = Make<QPlainTextEdit>("mmRespAnex");
    QPushButton *btRespAnx = Make<QPushButton>("btRespAnx", "&Ver anexos");
    TuEditor_rtf *pRespMens = Make<TuEditor_rtf>("pRespMens");
    QListWidget *lstUpds = Make<QListWidget>("lstUpds");
    QPushButton *btResp = Make<QPushButton>("btResp", "&Ver pedido / resposta");

private:
    void ArrangeColumns();
    void QuerySupAfterScroll();
    void ShowCheckedRequest();
    void OpenReplyFolder();
};
