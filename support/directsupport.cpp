#include "support/directsupport.h"

#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "support/requests/lastcheck.h"
#include "support/window/grlsupdirwdlg.h"

#include <QScopeGuard>

static void ShowWindow(QWidget *owner, const std::function<void(TGrlSupDirWDlg &)> &lead)
{
    try {
        TGrlSupDirWDlg window(IsSupervisor(CurrentUserCode()), owner);
        if (lead)
            QTimer::singleShot(0, &window, [&] { lead(window); });
        window.ShowModal();
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("Não foi possível abrir o suporte direto.\r" + error.Text(), GrlKind::Error);
    }
}

void ShowDirectSupport(QWidget *owner)
{
    ShowWindow(owner, {});
}

void SendTemplatesForValidation(QWidget *owner)
{
    ShowWindow(owner, [](TGrlSupDirWDlg &window) { window.LeadTo(SupportOperation::ValidateTemplates); });
}

static int CountNews(const QPointer<QWidget> &window, bool isSupervisor)
{
    const TSupportIdentity identity = ReadSupportIdentity();
    if (!identity.server.isValid() || !IsSupportCheckDue(isSupervisor))
        return 0;
    TWindowAsk ask;
    TSupportService service(identity, ask, [&window](int, const QString &) { return window && window->isVisible(); });
    const std::optional<int> changes = CountStatusChanges(service);
    if (changes && isSupervisor)
        SaveLastCheck(isSupervisor);
    return changes.value_or(0);
}

static int CountNewsSilently(const QPointer<QWidget> &window, bool isSupervisor, QList<QAction *> menuItems)
{
    menuItems.removeIf([](const QAction *item) { return !item || !item->isEnabled(); });
    const auto enable = [&](bool enabled) {
        for (QAction *item : window ? menuItems : QList<QAction *>())
            item->setEnabled(enabled);
    };
    enable(false);
    const auto restore = qScopeGuard([&enable] { enable(true); });
    return CountNews(window, isSupervisor);
}

void CheckDirectSupport(QWidget *window, const QList<QAction *> &menuItems)
{
    const QPointer<QWidget> shown(window);
    bool isSupervisor = false;
    try {
        isSupervisor = IsSupervisor(CurrentUserCode());
        if (CountNewsSilently(shown, isSupervisor, menuItems) == 0 || !shown || !shown->isVisible())
            return;
    } catch (const std::exception &error) {
        qInfo("Support was not asked for news: %s", error.what());
        return;
    }
    const QString news = "Existem mensagens novas no \"Suporte direto\".\r\r";
    if (!isSupervisor)
        ShowGrlMessage(news + "Entrar com um supervisor para as visualizar.", GrlKind::Information);
    else if (TWindowAsk().Confirm(news + "(Também disponível na opção \"Ajuda\\Suporte direto\")\r\rVisualizar?"))
        ShowWindow(window, &TGrlSupDirWDlg::LeadToNews);
}
