#include "frame/users/rights.h"

#include "frame/data/sql.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "platform/forms/component.h"

#include <QMenu>
#include <QMenuBar>
#include <QSet>

static void ApplyItemRights(const QList<QAction *> &items, bool supervisor,
                            const std::optional<QSet<QString>> &withheld)
{
    for (QAction *item : items) {
        const qint64 tag = Tag(item);
        if (tag == MenuTag::Free || item->isSeparator())
            continue;
        if (item->menu()) {
            ApplyItemRights(item->menu()->actions(), supervisor, withheld);
            continue;
        }
        const bool granted = withheld && !withheld->contains(item->objectName().toLower());
        item->setEnabled(tag != MenuTag::Off && granted && (tag != MenuTag::SupervisorsOnly || supervisor));
    }
}

void ApplyMenuRights()
{
    TMainWindow *window = TMainWindow::Current();
    if (!window || !window->MainMenu())
        return;
    std::optional<QSet<QString>> withheld;
    try {
        TQuery rows;
        rows.Open("SELECT UMNNOMEMENUITEM FROM USERSMENU WHERE UMNCODUTILIZ = :USER_CODE",
                  {{"USER_CODE", CurrentUserCode()}});
        withheld.emplace();
        for (; !rows.Eof(); rows.Next())
            withheld->insert(rows.Value(0).toString().toLower());
    } catch (const EDatabaseError &error) {
        withheld.reset();
        qWarning("Menu rights: %s (%s)", error.what(), qPrintable(error.Detail()));
    }
    ApplyItemRights(window->MainMenu()->actions(), IsSupervisor(CurrentUserCode()), withheld);
}

QString GetBrowseRights()
{
    try {
        QString rights(BrowseRight::Count, '1');
        TQuery rows;
        rows.Open(
            "SELECT UOUTLUOUTID FROM USERSOUTROS WHERE UOUTCODUTILIZ = :USER_CODE AND UOUTLUOUTID BETWEEN :LAST_RIGHT AND -1",
            {{"USER_CODE", CurrentUserCode()}, {"LAST_RIGHT", -BrowseRight::Count}});
        for (; !rows.Eof(); rows.Next())
            rights[-rows.Value(0).toInt() - 1] = '0';
        return rights;
    } catch (const EDatabaseError &error) {
        qWarning("List rights: %s (%s)", error.what(), qPrintable(error.Detail()));
        return QString(BrowseRight::Count, '0');
    }
}

bool HasOtherRight(int id)
{
    // A failed read grants nothing.
    const QVariant withheld =
        GetFldVal("USERSOUTROS",
                  "UOUTCODUTILIZ = " + QString::number(CurrentUserCode()) + " AND UOUTLUOUTID = " + QString::number(id),
                  "COUNT(*)");
    return withheld.isValid() && withheld.toInt() == 0;
}

bool IsSupervisor(int userCode)
{
    return GetFldVal("USERS", "CODIGO_UTILIZADOR = " + QString::number(userCode), "SUPERVISIONA").toString() == "S";
}
