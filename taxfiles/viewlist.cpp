#include "taxfiles/viewlist.h"

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "screens/list/totalsline.h"

TGrlEdicao *NewViewList(TEditCfg cfg, const QList<TViewColumn> &columns, QWidget *owner, const QList<int> &totals)
{
    cfg.sql = ForCompany(cfg.sql);
    cfg.flags = cfg.flags ? cfg.flags : Cfg::ViewOnly;
    cfg.logo = QPixmap::fromImage(Company().logo);
    cfg.headerText = Company().name;
    auto *list = new TGrlEdicao(owner);
    list->SetEditCfg(cfg);
    for (const TViewColumn &column : columns) {
        const Fld::Flags flags = column.caption.isEmpty() ? Fld::Hidden
                                 : column.stretches       ? Fld::Stretch
                                                          : Fld::Flags();
        list->SetEditFld({column.name, column.caption, flags, column.width, column.format});
        if (!column.choices.isEmpty())
            list->SetEditFldEvents({.lookup = ForCompany("SELECT DISTINCT NOME AS COD, NOME AS DESCR FROM ("
                                                         + column.choices + ") ESCOLHAS (NOME) ORDER BY 2"),
                                    .keyField = "COD",
                                    .displayField = "DESCR"});
    }
    if (!totals.isEmpty()) {
        list->SetEditTotals(totals, totals);
        AddTotalsLine(*list);
    }
    return list;
}

QString NamesIn(const QString &table, const QString &column, const QString &condition)
{
    return "SELECT " + column + " FROM " + table + " WHERE ID_EMPRESA = :EMPRESA AND " + column + " > ''"
           + (condition.isEmpty() ? QString() : " AND " + condition);
}

QString DocTypeNames(const QString &types)
{
    return "SELECT DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO IN " + types;
}

QString ForCompany(QString sql)
{
    return sql.replace(":EMPRESA", QString::number(CurrentCompanyId()));
}
