#pragma once

#include "frame/forms/grlform.h"
#include "platform/database/query.h"
#include "platform/forms/dbgrid.h"

#include <QLabel>

struct TChosenPrice
{
    long double price1 = 0;
    long double price2 = 0;
};

// One of the article's prices, beginning at that of the price list. A single one is taken without asking; nothing when
// it has none or the user gives up.
std::optional<TChosenPrice> ChooseListPrice(int article, int priceList, QWidget *owner);

// The prices of an article that are not zero, one for each price list.
class TPrecosMultDlg : public TGrlForm
{
    Q_OBJECT

public:
    TPrecosMultDlg(int article, QWidget *owner);

    TQuery *Queryprecario = Make<TQuery>("Queryprecario");
    QLabel *lbPrecario = Make<QLabel>("Label20", "Preçário (s/IVA):");
    QLabel *lbIvaInc = Make<QLabel>("lbIvaInc", "IVA Incluido");
    TDBGrid *DBGrid1 = Make<TDBGrid>("DBGrid1");
    QPushButton *FSel = Make<QPushButton>("FSel", "&Selecionar");
    QPushButton *FCancelar = Make<QPushButton>("FCancelar", "&Cancelar");

private:
    void OpenPrices(int article);
};
