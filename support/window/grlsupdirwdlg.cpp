/*
 * Runs the support window as three pages, start, requests and new request, of which ShowPage makes
 * one visible. The work behind the forward button goes through RunStep, which disables the pages,
 * catches transfer and database errors and restores the buttons afterwards. Opening the requests
 * connects, synchronises and reports; sending uses the service that this connection left in
 * m_service. Interrupting just sets m_stopped, which the progress callbacks hand to the running
 * work as false.
 */
#include "support/window/grlsupdirwdlg.h"

#include "frame/forms/glyphs.h"
#include "platform/forms/waitcursor.h"
#include "support/protocol/zorcomaux.h"
#include "support/requests/lastcheck.h"

#include <QCoreApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QScreen>

static const char *const Conditions =
    "• Entrar na aplicação com um utilizador supervisor.\n\n"
    "• Verificar se tem internet ativa neste computador.\n\n"
    "• Preencher todos os campos obrigatórios (para uso exclusivo dos serviços da Orvik).\n\n"
    "• Descrever o pedido, o mais detalhadamente possível, com exemplos e anexos, caso se aplique.\n\n"
    "• Descrever apenas o pedido, sem indicar o código de cliente e os dados da aplicação que são automaticamente "
    "enviados com este.\n\n"
    "• Entrar nesta opção periodicamente para verificar se existem respostas para os pedidos pendentes. Alguns pedidos "
    "podem levar mais tempo a obter resposta.\n\n"
    "• Selecionar um pedido para ver o seu detalhe e a resposta.";

TGrlSupDirWDlg::TGrlSupDirWDlg(bool isSupervisor, QWidget *owner) : TGrlForm(owner), m_isSupervisor(isSupervisor)
{
    setWindowTitle("Suporte direto");
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    setAcceptDrops(true);
    BuildLayout();
    // A missing server outranks the supervisor notice, as another user would not help there.
    if (!m_identity.server.isValid())
        lbAviso->setText(m_identity.noServer);
    else if (!isSupervisor)
        lbAviso->setText("Para continuar, entrar na aplicação com um utilizador supervisor.");

    SetDefaultButton(btSeg);
    SetModalResult(btCancel, mrCancel);
    connect(btSeg, &QPushButton::clicked, this, &TGrlSupDirWDlg::btSegClick);
    connect(btAnt, &QPushButton::clicked, this, &TGrlSupDirWDlg::btAntClick);
    connect(btStop, &QPushButton::clicked, this, [this] { m_stopped = true; });
    connect(&newRequest, &TNewRequestPage::OperationChanged, this, &TGrlSupDirWDlg::RefreshButtons);
    ShowPage(Page::Start);
    gMsg->hide();
    btStop->hide();
    FocusPage();
}

void TGrlSupDirWDlg::BuildLayout()
{
    auto *heading = Make<QLabel>("lbInicio", "Para utilizar o suporte direto deve:");
    auto *conditions = Make<QLabel>("lbCondicoes", Conditions);
    // The three pages share one column; ShowPage hides two of them, so the visible one gets the
    // room.
    SetLayout(Column{
        Fill(Group{pInicio, heading, conditions, Space(12), lbAviso, Stretch}),
        Fill(requests.Picture()),
        Fill(newRequest.Picture()),
        Row{btAnt, btSeg, gMsg, lbMsg, lbRate, Stretch, btStop, btCancel},
    });
    heading->setStyleSheet("font-weight: 600;");
    conditions->setWordWrap(true);
    lbAviso->setWordWrap(true);
    lbAviso->setTextFormat(Qt::PlainText);
    lbAviso->setStyleSheet("color: palette(bright-text);");
    LoadResGlyph(btAnt, "previous");
    LoadResGlyph(btStop, "stop");
    LoadResGlyph(btCancel, "exit");
    setMinimumSize(800, 550);
    // Each side is the larger of the fixed size and 85 % of the screen: 1920 x 1040 available
    // gives 1632 x 884, while 1024 x 768 gives 980 x 690.
    resize(QSize(980, 690).expandedTo(screen()->availableSize() * 0.85));
}

void TGrlSupDirWDlg::ShowPage(Page page)
{
    // Indexed by Page, so the entries must keep the order of that enum.
    static constexpr std::pair<const char *, const char *> forward[] = {
        {"&Seguinte", "next"}, {"&Novo", "new"}, {"&Enviar", "send"}};
    m_page = page;
    pInicio->hide();
    requests.pLogs->hide();
    newRequest.pPedidNovo->hide();
    (page == Page::Start ? pInicio : page == Page::Requests ? requests.pLogs : newRequest.pPedidNovo)->show();
    btSeg->setText(forward[int(page)].first);
    LoadResGlyph(btSeg, forward[int(page)].second);
    RefreshButtons();
}

void TGrlSupDirWDlg::RefreshButtons()
{
    const bool mayGoOn = m_page == Page::Start      ? m_isSupervisor
                         : m_page == Page::Requests ? IsConnected()
                                                    : !newRequest.IsBlocked();
    btSeg->setEnabled(!m_busy && mayGoOn);
    btAnt->setEnabled(!m_busy && m_page != Page::Start);
    btCancel->setEnabled(!m_busy);
    // btCancel is disabled during a step, so the cancel role passes to btStop until it ends.
    SetCancelButton(m_busy ? btStop : btCancel);
    requests.pLogs->setEnabled(!m_busy);
    newRequest.pPedidNovo->setEnabled(!m_busy);
}

void TGrlSupDirWDlg::FocusPage()
{
    if (m_page == Page::Start)
        (m_isSupervisor ? btSeg : btCancel)->setFocus();
    else if (m_page == Page::Requests)
        requests.DBGridSup->setFocus();
    else
        newRequest.Focus();
}

// RunStep returns once its step is over, so m_page already tells how far it got. With no requests
// to show, OpenRequests has reached the new request by itself, hence two separate tests. Offline
// btSeg is disabled and click() does nothing, so the window stays on the requests.
void TGrlSupDirWDlg::LeadTo(int operation)
{
    LeadToNews();
    if (m_page == Page::Requests)
        btSeg->click();
    if (m_page == Page::NewRequest)
        newRequest.ChooseOperation(operation);
}

void TGrlSupDirWDlg::LeadToNews()
{
    if (m_isSupervisor)
        RunStep([this] { OpenRequests(Arrival::Led); });
}

// CheckedDraft has shown its own refusal when it answers nothing. The draft may be captured by
// reference because RunStep finishes the work before it returns.
void TGrlSupDirWDlg::btSegClick()
{
    if (m_page == Page::Start)
        RunStep([this] { OpenRequests(Arrival::Asked); });
    else if (m_page == Page::Requests)
        RunStep([this] { OpenNewRequest(); });
    else if (const std::optional<TRequestDraft> draft = newRequest.CheckedDraft())
        RunStep([&] { Send(*draft); });
}

void TGrlSupDirWDlg::btAntClick()
{
    ShowPage(m_page == Page::NewRequest ? Page::Requests : Page::Start);
    FocusPage();
}

// m_stopped is cleared here and not in Connect, so an interruption holds for the whole step. A
// cancelled transfer ends quietly. The failure text is composed in the handler but shown after the
// try block, when the wait cursor is gone; m_busy is still set then, so OnCloseQuery refuses to
// close behind the message.
void TGrlSupDirWDlg::RunStep(const std::function<void()> &work)
{
    m_busy = true;
    m_stopped = false;
    // Not on "Interromper", which a second Enter would press.
    setFocus();
    RefreshButtons();
    QString failure;
    const auto note = [&](const std::exception &error, const QString &text) {
        failure = Advice(error) + "Erro de execução.\r\n[" + text.simplified() + "]";
    };
    try {
        const TWaitCursor wait;
        work();
    } catch (const ETransferError &error) {
        if (error.GetKind() != ETransferError::Cancelled)
            note(error, error.Text());
    } catch (const EDatabaseError &error) {
        note(error, error.Text());
    }
    ShowProgressMessage({});
    if (!failure.isEmpty())
        m_ask.Tell(failure, TAsk::Tone::Error);
    m_busy = false;
    RefreshButtons();
    FocusPage();
}

// The first match wins, so the order goes from the special case to the general. m_sendFailed is
// set as soon as a sending begins and therefore also covers database errors raised during it.
// EUnreadable is tested before ETransferError so that its own text is used where both match.
QString TGrlSupDirWDlg::Advice(const std::exception &error) const
{
    const QString halfSent = m_sender.HalfSentNote();
    if (m_page == Page::NewRequest && !halfSent.isEmpty() && dynamic_cast<const ETransferError *>(&error))
        return halfSent + "\r\r";
    if (m_page == Page::NewRequest && m_sendFailed)
        return "O envio do pedido não foi concluído. O texto e os anexos mantêm-se; tente de novo.\r\r";
    if (dynamic_cast<const EUnreadable *>(&error))
        return "A resposta do servidor de suporte não se entende. Tente mais tarde.\r\r";
    if (dynamic_cast<const ETransferError *>(&error))
        return "Não foi possível verificar os pedidos no servidor de suporte. Tente mais tarde.\r\r";
    return {};
}

bool TGrlSupDirWDlg::ShowProgressMessage(const QString &text, std::optional<int> percent)
{
    gMsg->SetProgress(percent.value_or(0));
    gMsg->setVisible(!text.isEmpty());
    btStop->setVisible(!text.isEmpty());
    lbMsg->setText(text);
    lbRate->clear();
    // Paints the message and lets a click on btStop arrive, so that the answer below is up to
    // date.
    QCoreApplication::processEvents();
    return !m_stopped;
}

// Lets go of the old service before building the new one, so the two do not exist side by side. A
// failure is told to the user here; callers need just the answer.
bool TGrlSupDirWDlg::Connect()
{
    ShowProgressMessage("A verificar ligação à internet...");
    m_service.reset();
    m_service = std::make_unique<TSupportService>(m_identity, m_ask, [this](int percent, const QString &rate) {
        // At 0 and 100 the gauge and the rate stay as they are.
        if (percent > 0 && percent < 100) {
            gMsg->SetProgress(percent);
            lbRate->setText(rate);
        }
        return !m_stopped;
    });
    const bool online = m_service->Connection().CheckServerOnline();
    ShowProgressMessage({});
    if (online)
        return true;
    const QString reason = m_identity.server.isValid()
                               ? "Não foi possível efetuar uma ligação à internet, ou o suporte direto encontra-se "
                                 "inativo, temporariamente."
                               : m_identity.noServer;
    const QString obstacle = m_service->Connection().Obstacle();
    m_ask.Tell(reason + "\r\rNão podem ser verificados ou enviados pedidos."
               + (obstacle.isEmpty() ? QString() : "\r\r" + obstacle));
    return false;
}

bool TGrlSupDirWDlg::IsConnected() const
{
    return m_service && m_service->Connection().GetState() == Tzorcom::State::Online;
}

// The stored requests are shown even offline. The page appears before the synchronisation starts,
// so the check lines can be seen on it as they come.
void TGrlSupDirWDlg::OpenRequests(Arrival arrival)
{
    constexpr int MostRemarks = 6;
    const bool online = Connect();
    requests.lstUpds->clear();
    requests.Reload();
    requests.TabLogs->setCurrentIndex(online ? TRequestsPage::CheckTab : TRequestsPage::RequestTab);
    ShowPage(Page::Requests);
    if (!online)
        return;
    const QStringList remarks = Synchronise();
    // Nothing stored and nothing checked leaves nothing to show, so a new request opens at once,
    // without saving the check or giving a message.
    if (requests.QuerySup.IsEmpty() && requests.lstUpds->count() == 0) {
        OpenNewRequest();
        return;
    }
    if (requests.lstUpds->count() == 0)
        requests.AddCheckLine({"     Nenhum pedido respondido ou sincronizado."});
    SaveLastCheck(m_isSupervisor);
    // SelectNewAnswer stands first so that it runs on either arrival; the switch to the reply is
    // for the led one.
    if (requests.SelectNewAnswer() && arrival == Arrival::Led)
        requests.TabLogs->setCurrentIndex(TRequestsPage::ReplyTab);
    if (arrival == Arrival::Asked || !remarks.isEmpty()) {
        // Of 8 remarks the first 6 are told, and dots follow.
        const QStringList said = QStringList("Sincronização concluída") + remarks.mid(0, MostRemarks);
        m_ask.Tell(said.join("\r\r") + (remarks.size() > MostRemarks ? "\r\r..." : ""), TAsk::Tone::Information);
    }
}

QStringList TGrlSupDirWDlg::Synchronise()
{
    TSynchronisation run(*m_service, [this](const TCheckLine &line) { requests.AddCheckLine(line); });
    try {
        ShowProgressMessage("A verificar pedidos pendentes...");
        run.CheckPendingReplies();
        ShowProgressMessage("A sincronizar pedidos...");
        run.SyncRequestList();
    } catch (const ETransferError &) {
        // What came before the failure is stored.
        requests.Reload();
        // RunStep makes the message out of it.
        throw;
    }
    requests.Reload();
    ShowProgressMessage({});
    return run.Remarks();
}

void TGrlSupDirWDlg::OpenNewRequest()
{
    // Open settles the page before ShowPage derives the buttons from it; if it throws, the earlier
    // page stays.
    newRequest.Open();
    ShowPage(Page::NewRequest);
}

// m_sendFailed is raised before anything is sent and lowered once a number has come back. The
// first attempt finds it false and uses the present connection; a repeat finds it true and
// connects anew. The input is cleared after success alone, so a failed or stopped sending keeps
// it.
void TGrlSupDirWDlg::Send(const TRequestDraft &draft)
{
    // The failure may have been a session that the server has forgotten.
    if (std::exchange(m_sendFailed, true) && !Connect())
        return;
    const std::optional<int> number = m_sender.SendNewRequest(
        draft, *m_service, [this](const QString &text, auto percent) { return ShowProgressMessage(text, percent); });
    if (!number)
        return;
    m_sendFailed = false;
    newRequest.Clear();
    ShowProgressMessage({});
    m_ask.Tell("Pedido enviado", TAsk::Tone::Information);
    requests.Reload();
    requests.ShowRequest(*number, TRequestsPage::RequestTab);
    ShowPage(Page::Requests);
}

void TGrlSupDirWDlg::dragEnterEvent(QDragEnterEvent *event)
{
    event->setDropAction(Qt::CopyAction);
    event->setAccepted(m_page == Page::NewRequest && !m_busy && newRequest.TakesFiles()
                       && event->mimeData()->hasUrls());
}

void TGrlSupDirWDlg::dropEvent(QDropEvent *event)
{
    // A folder or an address that is no local file may come along here; AddAttachment leaves it
    // out.
    for (const QUrl &url : event->mimeData()->urls())
        newRequest.AddAttachment(url.toLocalFile());
    // A move would tell the file manager to delete them.
    event->setDropAction(Qt::CopyAction);
    event->accept();
    activateWindow();
}

// Closing is refused during a step, as its work still uses the window. Otherwise the question
// comes when HasInput finds something typed or attached.
bool TGrlSupDirWDlg::OnCloseQuery()
{
    return !m_busy
           && (!newRequest.HasInput()
               || m_ask.Confirm("Sair sem enviar o pedido que está a escrever?", TAsk::Preset::No));
}
