/*
 * Turns the rows of withheld items and rights into enabled or disabled menu items, a string of
 * flags and a set of numbers for the current user. Names and numbers without a row are granted, so
 * only exceptions are looked up. Nothing is cached here: each call queries the database again.
 */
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
        // Free items are skipped before their submenu is looked at, so whatever hangs below them
        // stays untouched too.
        if (tag == MenuTag::Free || item->isSeparator())
            continue;
        if (item->menu()) {
            ApplyItemRights(item->menu()->actions(), supervisor, withheld);
            continue;
        }
        const bool granted = !withheld.contains(item->objectName().toLower());
        // A withheld row also counts against a supervisor, since all the conditions must hold.
        item->setEnabled(tag != MenuTag::Off && granted && (tag != MenuTag::SupervisorsOnly || supervisor));
    }
}

void ApplyMenuRights()
{
    TMainWindow *window = TMainWindow::Current();
    if (!window || !window->MainMenu())
        return;
    bool supervisor = false;
    QSet<QString> withheld;
    // The left join still yields a row when nothing is withheld; without it the supervisor flag
    // would be lost.
    ForEachRow(
        "SELECT SUPERVISIONA, UMNNOMEMENUITEM FROM USERS LEFT JOIN USERSMENU ON UMNCODUTILIZ = CODIGO_UTILIZADOR"
        " WHERE CODIGO_UTILIZADOR = :USER_CODE",
        {{"USER_CODE", CurrentUserCode()}}, [&](const TRow &row) {
            supervisor = row.Flag("SUPERVISIONA");
            withheld << row.Text("UMNNOMEMENUITEM").toLower();
        });
    ApplyItemRights(window->MainMenu()->actions(), supervisor, withheld);
}

QSet<int> WithheldRights()
{
    QSet<int> withheld;
    ForEachRow("SELECT UOUTLUOUTID FROM USERSOUTROS WHERE UOUTCODUTILIZ = :USER_CODE",
               {{"USER_CODE", CurrentUserCode()}}, [&withheld](const TRow &row) { withheld << row.At(0).toInt(); });
    return withheld;
}

QString GetBrowseRights()
{
    const QSet<int> withheld = WithheldRights();
    QString rights;
    for (int right = 1; right <= BrowseRight::Count; ++right)
        rights += withheld.contains(-right) ? '0' : '1';
    return rights;
}

bool IsSupervisor(int userCode)
{
    return RowExists("SELECT 1 FROM USERS WHERE CODIGO_UTILIZADOR = :USER_CODE AND SUPERVISIONA = 'S'",
                     {{"USER_CODE", userCode}});
}
