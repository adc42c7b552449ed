/*
 * Settles which company the session works for and lets entitled users switch to another.
 * ChooseCompany keeps a valid current company, takes the only one or asks through PickCompany;
 * ChangeToOtherCompany always asks. Both pass the result to SetCurrentCompanyId, and company 0
 * means that none was chosen.
 */
#include "mainwindow/companychoice.h"

#include "frame/data/sql.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "frame/users/users.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

static int PickCompany()
{
    TGrlEdicao list(QApplication::activeWindow());
    list.SetEditCfg({.table = "EMPRESA",
                     .orderFields = {2},
                     .title = "Escolher a empresa",
                     .flags = Cfg::Select | Cfg::KeepOpen | Cfg::ViewOnly});
    list.SetEditFld({.fieldName = "ID_EMPRESA", .caption = "Número"});
    list.SetEditFld({.fieldName = "NOME", .caption = "Nome", .flags = Fld::Stretch});
    list.SetEditFld({.fieldName = "CONTRIBUINTE", .caption = "NIF"});
    return list.ShowModal() == mrOk ? list.QueryEdicao->Value("ID_EMPRESA").toInt() : 0;
}

static bool HasSeveralCompanies()
{
    return GetCountVal("EMPRESA", "*", "").toInt() > 1;
}

bool ChooseCompany()
{
    // Looks the number up in the table, so that one whose company no longer exists is not taken as
    // current.
    const QVariant current = GetFldVal("EMPRESA", "ID_EMPRESA = " + QString::number(CurrentCompanyId()), "ID_EMPRESA");
    if (current.toInt() > 0)
        return true;
    const int company = HasSeveralCompanies() ? PickCompany() : GetFldVal("EMPRESA", "", "ID_EMPRESA").toInt();
    if (company == 0) {
        // 0 has two causes: the user closed the list, which needs no message, or the table is
        // empty, which does.
        if (!HasSeveralCompanies())
            ShowGrlMessage("A base de dados não contém nenhuma empresa.\r\rContactar os serviços da Orvik.",
                           GrlKind::Error);
        return false;
    }
    SetCurrentCompanyId(company);
    return true;
}

bool MayChangeCompany()
{
    if (!HasSeveralCompanies())
        return false;
    const TUser user = ReadUser(CurrentUserCode());
    return user.supervisor || user.companyId == TUser::AllCompanies;
}

bool ChangeToOtherCompany()
{
    const int company = PickCompany();
    // Picking the current company again counts as no change, so the caller has nothing to reload.
    if (company == 0 || company == CurrentCompanyId())
        return false;
    SetCurrentCompanyId(company);
    return true;
}
