#pragma once

#include "screens/list/grledicao.h"

// The lists of the tax files, which are only looked at.

struct TViewColumn
{
    QString name;
    QString caption = {};  // none: not shown
    int width = -1;
    QString format = {};
    QString choices = {};  // a SELECT of one column: the texts that conditions offer
    bool stretches = false;
};

// Ready to be shown, with the company's name and logo on its print. Those of the columns are added up.
TGrlEdicao *NewViewList(TEditCfg cfg, const QList<TViewColumn> &columns, QWidget *owner, const QList<int> &totals = {});

// The names in one of the company's tables, for TViewColumn::choices.
QString NamesIn(const QString &table, const QString &column, const QString &condition = {});
QString DocTypeNames(const QString &types);
// A join that gives the header D its type as T.
inline constexpr char JoinDocType[] =
    " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO";
// The statement of a list takes no parameters: this puts the company in the place of :EMPRESA.
QString ForCompany(QString sql);
