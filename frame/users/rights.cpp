#include "frame/users/rights.h"

#include "frame/data/rows.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "platform/forms/component.h"

#include <QMenu>
#include <QMenuBar>
#include <QSet>

static void ApplyItemRights(const QList<QAction *> &items, bool supervisor, const QSet<QString> &withheld)
{
    for (QAction *item : items) {
        const qint64 tag = Tag(item);
        if (tag == MenuTag::Free || item->isSeparator())
            continue;
        if (item->menu()) {
            ApplyItemRights(item->menu()->actions(), supervisor, withheld);
            continue;
        }
        const bool granted = !withheld.contains(item->objectName().toLower());
        item->setEnabled(tag != MenuTag::Off && granted && (tag != MenuTag::SupervisorsOnly || supervisor));
    }
}

void ApplyMenuRights()
{
    TMainWindow *window = TMainWindow::Current();
    if (!window || !window->MainMenu())
        return;
    QSet<QString> withheld;
    ForEachRow("SELECT UMNNOMEMENUITEM FROM USERSMENU WHERE UMNCODUTILIZ = :USER_CODE",
               {{"USER_CODE", CurrentUserCode()}},
               [&withheld](const TRow &row) { withheld << row.At(0).toString().toLower(); });
    ApplyItemRights(window->MainMenu()->actions(), IsSupervisor(CurrentUserCode()), withheld);
}

QString GetBrowseRights()
{
    QString rights(BrowseRight::Count, '1');
    ForEachRow(
        "SELECT UOUTLUOUTID FROM USERSOUTROS WHERE UOUTCODUTILIZ = :USER_CODE AND UOUTLUOUTID BETWEEN :LAST_RIGHT AND -1",
        {{"USER_CODE", CurrentUserCode()}, {"LAST_RIGHT", -BrowseRight::Count}},
        [&rights](const TRow &row) { rights[-row.At(0).toInt() - 1] = '0'; });
    return rights;
}

bool HasOtherRight(int id)
{
    return !RowExists("SELECT 1 FROM USERSOUTROS WHERE UOUTCODUTILIZ = :USER_CODE AND UOUTLUOUTID = :RIGHT_ID",
                      {{"USER_CODE", CurrentUserCode()}, {"RIGHT_ID", id}});
}

bool IsSupervisor(int userCode)
{
    return RowExists("SELECT 1 FROM USERS WHERE CODIGO_UTILIZADOR = :USER_CODE AND SUPERVISIONA = 'S'",
                     {{"USER_CODE", userCode}});
}
