/*
 * Shows the administrative log in a modal, read-only list and rereads it every minute while nobody
 * is working in it. The list, its columns and the timer are set up first, because ShowModal holds
 * the caller until the list is closed. Supervisors also get a button that deletes old entries,
 * records this in the same log and rereads the list.
 */
#include "mainwindow/adminloglist.h"

#include "frame/company/company.h"
#include "frame/data/adminlog.h"
#include "frame/data/sql.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "screens/list/grledicao.h"

#include <QApplication>
#include <QLineEdit>
#include <QTimer>

static void ClearOldEntries(TGrlEdicao &list)
{
    if (ShowGrlMessage("Eliminar as entradas com mais de um ano?", GrlKind::Confirmation, gbYes | gbNo,
                       {.owner = &list})
        != mrYes)
        return;
    // The limit is taken from the server's date, not the workstation's. Entries dated exactly one
    // year back stay.
    ExecSQL("DELETE FROM LOG_ADM WHERE DATA < :LIMITE", {{"LIMITE", ServerNow().date().addYears(-1)}});
    // Written after the deletion, so the log itself shows who emptied it.
    AdminLog(LogCategory::LogCleared, 0, "Registo administrativo limpo");
    list.btRelerClick();
}

// Somebody is typing or has marked rows, or a window stands before the list.
static bool IsInUse(const TGrlEdicao &list)
{
    // Rereading now could lose the marks or disturb the search. The text field is found by its
    // object name, which must stay "eLocalizar" in the list.
    return QApplication::activeModalWidget() != &list || QApplication::activePopupWidget()
           || !list.MarkedRows().isEmpty() || !list.findChild<QLineEdit *>("eLocalizar")->text().isEmpty();
}

void ShowAdminLog()
{
    auto *list = new TGrlEdicao(QApplication::activeWindow());
    // The left joins keep entries whose user or category has no matching row; only the name
    // columns are then empty.
    list->SetEditCfg(
        {.table = "LOG_ADM",
         .orderFields = {-1},
         .sql =
             "SELECT LOG_ADM.ID, LOG_ADM.DATA, USERS.NOME, CATEGORIAS.DESCRICAO AS CATEGORIA, LOG_ADM.DESCRICAO FROM LOG_ADM"
             " LEFT JOIN CATEGORIAS ON CATEGORIAS.CODIGO_CATEGORIA = LOG_ADM.CODIGO_CATEGORIA"
             " LEFT JOIN USERS ON USERS.CODIGO_UTILIZADOR = LOG_ADM.CODIGO_UTILIZADOR",
         .title = "Log administrativo",
         .flags = Cfg::ViewOnly,
         .logo = QPixmap::fromImage(Company().logo),
         .headerText = Company().name});
    list->SetEditFld({.fieldName = "DATA", .caption = "Data", .width = 18});
    list->SetEditFld({.fieldName = "NOME", .caption = "Utilizador", .width = 20});
    list->SetEditFld({.fieldName = "CATEGORIA", .caption = "Categoria", .width = 25});
    list->SetEditFld({.fieldName = "DESCRICAO", .caption = "Descrição", .flags = Fld::Stretch, .width = 50});
    if (IsSupervisor(CurrentUserCode()))
        list->SetAuxButton(
            {.caption = "Limpar", .onClick = [list] { ClearOldEntries(*list); }, .hint = "Eliminar entradas antigas"});
    // The timer belongs to the list and ends with it, so its callback cannot meet a list that is
    // gone.
    auto *reread = new QTimer(list);
    reread->setObjectName("Reler");
    QObject::connect(reread, &QTimer::timeout, list, [list] {
        if (!IsInUse(*list))
            list->btRelerClick();
    });
    reread->start(60'000);
    list->ShowModal();
}
