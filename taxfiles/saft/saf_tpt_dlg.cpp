#include "taxfiles/saft/saf_tpt_dlg.h"

#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "taxfiles/saft/saftcommands.h"

TSAF_TPT_Dlg::TSAF_TPT_Dlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Ficheiro de auditoria (SAF-T PT)");
    SetLayout(Column{
        Row{"De", dtDe, "a", dtA, Stretch},
        lblMensagem,
        Row{Stretch, btnCriarSAFT, btCancel},
    });
    const TPeriod year = YearPeriod(ServerNow().date().year());
    dtDe->SetDate(year.from);
    dtA->SetDate(year.to);
    btnCriarSAFT->setIcon(ResGlyph("taxfile"));
    SetDefaultButton(btnCriarSAFT);
    SetCancelButton(btCancel);
    SetAsksBeforeDiscarding(false);
    connect(btnCriarSAFT, &QPushButton::clicked, this, &TSAF_TPT_Dlg::btnCriarSAFTClick);
    connect(btCancel, &QPushButton::clicked, this, &TSAF_TPT_Dlg::reject);
}

std::optional<TPeriod> TSAF_TPT_Dlg::Period()
{
    if (!AcceptValues())
        return {};
    if (dtDe->Date() <= dtA->Date())
        return TPeriod{dtDe->Date(), dtA->Date()};
    ShowRefusal({"A data final não pode ser anterior à inicial.", "dtA"});
    return {};
}

void TSAF_TPT_Dlg::btnCriarSAFTClick()
{
    if (const auto period = Period())
        ExportAuditFile(*period, this);
}
