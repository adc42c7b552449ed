#pragma once

#include "frame/forms/grlform.h"
#include "platform/forms/dbgrid.h"
#include "reports/imports/importcosts.h"

// Shows the costs that an order's articles are about to get. Ends with mrOk when the user wants them.
class TControloImportCalcPCDlg : public TGrlForm
{
    Q_OBJECT

public:
    TControloImportCalcPCDlg(const std::vector<TLandedCost> &costs, QWidget *owner);

    TDBGrid *DBGrid1 = Make<TDBGrid>("DBGrid1");
    QPushButton *btAtualizar = Make<QPushButton>("btAtualizar", "&Atualizar");
    QPushButton *btCancelar = Make<QPushButton>("btCancelar", "&Cancelar");
};
