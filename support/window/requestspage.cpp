/*
 * Shows the stored support requests in a grid and the selected one, with its reply, in tabs
 * beneath it. Reload runs the query and hooks the scroll handler, which loads the whole request of
 * the current row and fills the tabs. The lines of a check come in through AddCheckLine; each
 * carries a request number and an answered flag, and by that number they lead back to a row of the
 * grid.
 */
#include "support/window/requestspage.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/forms/waitcursor.h"
#include "platform/system/shell.h"
#include "support/protocol/zorcomaux.h"

#include <QFileInfo>

static const char *const MomentForm = "dd-MM-yyyy HH:mm:ss";

// Kept in each line of lstUpds beside its text. A number of 0 means that the line belongs to no
// request, and btResp stays disabled on it.
enum CheckLineRole { NumberRole = Qt::UserRole, AnsweredRole };

TRequestsPage::TRequestsPage(TGrlForm *form, const TSupportIdentity &identity) : TSupportPage(form, identity)
{
    for (QPlainTextEdit *annexes : {mmPedidAnex, mmRespAnex}) {
        annexes->setReadOnly(true);
        annexes->setTabChangesFocus(true);
        annexes->setFixedHeight(annexes->fontMetrics().lineSpacing() * 3 + 20);
    }
    // Labels from MakeValue ignore their size hint, so without a minimum width the layout could
    // squeeze a date.
    for (QLabel *date : {lbPedidDtReg, lbRespDtResp})
        date->setMinimumWidth(date->fontMetrics().horizontalAdvance("00-00-0000 00:00:00 "));
    DBGridSup->SetEmptyText("Ainda não foi enviado nenhum pedido.");
    DBGridSup->setMinimumHeight(120);
    lstUpds->setWordWrap(true);
    lstUpds->setStyleSheet("font-family: monospace;");
    LoadResGlyph(btRespAnx, "folder");
    LoadResGlyph(btResp, "view");
    btResp->setEnabled(false);

    connect(btRespAnx, &QPushButton::clicked, this, &TRequestsPage::OpenReplyFolder);
    connect(btResp, &QPushButton::clicked, this, &TRequestsPage::ShowCheckedRequest);
    // Goes through the button because click() does nothing while it is disabled: a line without a
    // request stays without effect here too.
    connect(lstUpds, &QListWidget::itemDoubleClicked, btResp, &QPushButton::click);
    connect(lstUpds, &QListWidget::currentItemChanged, this,
            [this](const QListWidgetItem *line) { btResp->setEnabled(line && line->data(NumberRole).toInt() != 0); });
}

TRequestsPage::~TRequestsPage()
{
    // The handler holds this page and uses its controls, so it goes before the members do.
    QuerySup.AfterScroll = {};
}

LayoutItem TRequestsPage::Picture() const
{
    const Column request{
        Row{Fill(Fields{{"Pedido", lbPedidOper}, {"Data registo", lbPedidDtReg}, {"Assunto", lbPedidAss}}),
            Fill(Fields{{"Anexos", mmPedidAnex}})},
        Fill(pPedidDescr)};
    const Column reply{Row{Fill(Fields{{"Estado", lbRespEst}, {"Data resposta", lbRespDtResp}}),
                           Fill(Fields{{"Anexos", mmRespAnex}}, 2), btRespAnx},
                       Fill(pRespMens)};
    const Row check{Fill(lstUpds), Column{btResp, Stretch}};
    return Group{pLogs, Fill(DBGridSup, 1),
                 Fill(Tabs{TabLogs, {{"&Pedido", request}, {"&Resposta", reply}, {"Ú&ltima verificação", check}}}, 2)};
}

void TRequestsPage::Reload()
{
    // Without a handler while the query opens, the tabs are not filled before the columns are
    // arranged. The call at the end then fills them once for the row that is current.
    QuerySup.AfterScroll = {};
    // Sorted by the number of the state, not by its text: answered (1) stands before in resolution
    // (2), and within a state the newest comes first.
    QuerySup.Open(
        "SELECT SUP_REQUEST_ID, SUP_REGIST_DATE,"
        " TRIM(CASE SUP_REPLY_STATE WHEN 1 THEN 'Respondido' WHEN 2 THEN 'Em resolução' ELSE 'Pendente' END)"
        " AS DESCREST, SUP_SUBJECT"
        " FROM APP_SUPPORT"
        " ORDER BY SUP_REPLY_STATE, SUP_REGIST_DATE DESC");
    ArrangeColumns();
    QuerySup.AfterScroll = [this](TDataSet &) { QuerySupAfterScroll(); };
    QuerySupAfterScroll();
}

void TRequestsPage::ArrangeColumns()
{
    // Matched by position, so the order must be that of the columns in the SELECT of Reload.
    const std::pair<const char *, int> columns[] = {{"Pedido", 10}, {"Registo", 19}, {"Estado", 14}, {"Assunto", 40}};
    for (int index = 0; const auto &[caption, width] : columns) {
        QuerySup.Field(index).caption = caption;
        QuerySup.Field(index++).displayWidth = width;
    }
    QuerySup.FieldByName("SUP_REGIST_DATE").displayFormat = MomentForm;
    DBGridSup->SetDataSet(&QuerySup);
    DBGridSup->ArrangeColumns("SUP_SUBJECT");
}

// A text that cannot be read puts its reason into the viewer, so one damaged request does not keep
// the rest of the page from being filled.
static void ShowDocument(TuEditor_rtf *viewer, const QByteArray &stream)
{
    try {
        viewer->LoadRtfStream(stream);
    } catch (const EUnreadable &error) {
        viewer->SetText("Não foi possível mostrar este texto. " + error.Text());
    }
}

void TRequestsPage::QuerySupAfterScroll()
{
    TSupportRequest request;
    try {
        // When no request is found the default one stays, with number 0, and the fields are
        // emptied instead of keeping those of the previous row.
        request = LoadSupportRequest(QuerySup.Value("SUP_REQUEST_ID").toInt()).value_or(request);
    } catch (const EDatabaseError &error) {
        // Made into a stream because ShowDocument loads both texts that way; the reason then
        // stands in the request and in the reply.
        request.description = TuEditor_rtf::StreamOfText("Não foi possível ler o pedido. " + error.Text());
        request.reply.message = request.description;
    }
    lbPedidOper->setText(request.number ? QString::number(request.number) + " | " + OperationText(request.operation)
                                        : QString());
    lbPedidDtReg->setText(request.registered.toString(MomentForm));
    lbPedidAss->setText(request.subject.simplified());
    mmPedidAnex->setPlainText(request.annexes.trimmed());
    ShowDocument(pPedidDescr, request.description);

    lbRespEst->setText(QuerySup.Value("DESCREST").toString());
    lbRespDtResp->setText(request.reply.date.toString(MomentForm));
    mmRespAnex->setPlainText(request.reply.annexes.trimmed());
    // OpenReplyFolder needs two lines, the computer and then the folder. An empty text still
    // counts as one block, hence more than 1.
    btRespAnx->setEnabled(mmRespAnex->blockCount() > 1);
    ShowDocument(pRespMens, request.reply.message);
}

void TRequestsPage::ShowRequest(int number, TabIndex tab)
{
    // When the grid has no such request, the tab stays as it was.
    if (QuerySup.Locate({"SUP_REQUEST_ID"}, {number}))
        TabLogs->setCurrentIndex(tab);
}

void TRequestsPage::AddCheckLine(const TCheckLine &line)
{
    // Given its list, the item appends itself and belongs to it. Both roles must be set before the
    // first line becomes current, because that signal reads the number to enable btResp.
    auto *item = new QListWidgetItem(line.text, lstUpds);
    item->setData(NumberRole, line.number);
    item->setData(AnsweredRole, line.answered);
    if (lstUpds->count() == 1)
        lstUpds->setCurrentRow(0);
}

bool TRequestsPage::SelectNewAnswer()
{
    for (int row = 0; row < lstUpds->count(); ++row) {
        if (const QListWidgetItem *line = lstUpds->item(row); line->data(AnsweredRole).toBool()) {
            lstUpds->setCurrentRow(row);
            // Only the first answered line counts. The result is also false when the grid has no
            // row for it.
            return QuerySup.Locate({"SUP_REQUEST_ID"}, {line->data(NumberRole)});
        }
    }
    return false;
}

void TRequestsPage::ShowCheckedRequest()
{
    // There is a current line here, since btResp is enabled only on one that has a request number.
    const QListWidgetItem *line = lstUpds->currentItem();
    ShowRequest(line->data(NumberRole).toInt(), line->data(AnsweredRole).toBool() ? ReplyTab : RequestTab);
    DBGridSup->setFocus();
}

void TRequestsPage::OpenReplyFolder()
{
    const QStringList lines = mmRespAnex->toPlainText().split('\n');
    // Takes all that follows the first ": ", so "X: POSTO2" gives "POSTO2".
    const QString computer = lines[0].section(": ", 1);
    const TWaitCursor wait;
    // The folder is a path on the computer that stored the files; on another one the same path
    // could be missing or hold something else.
    if (computer != m_identity.computerName)
        m_form->ShowRefusal({"ATENÇÂO!\r\rOs anexos foram guardados no computador com o nome:\r" + computer});
    else if (!QFileInfo(lines[1]).isDir() || !OpenAddress(lines[1]))
        m_form->ShowRefusal({"Não foi possível abrir a pasta dos anexos:\r" + lines[1]});
}
