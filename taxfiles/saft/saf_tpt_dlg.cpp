/*
 * Lets the user choose a period, at first the whole current year by the server's clock, and starts
 * the export, the summary or one of five analyses for it. Each of these actions asks Period()
 * first and does nothing when that returns no value, so the dates are checked in one place and at
 * the moment of the click.
 */
#include "taxfiles/saft/saf_tpt_dlg.h"

#include "frame/data/rows.h"
#include "frame/dialogs/memoeditor.h"
#include "frame/forms/glyphs.h"
#include "platform/forms/waitcursor.h"
#include "taxfiles/saft/saftanalyses.h"
#include "taxfiles/saft/saftcommands.h"
#include "taxfiles/saft/saftsummary.h"

#include <QFontDatabase>

TSAF_TPT_Dlg::TSAF_TPT_Dlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Ficheiro de auditoria (SAF-T PT)");
    SetLayout(Column{
        Row{"De", dtDe, "a", dtA, Stretch},
        Group("Conteúdo do período", Grid{{btnSumario, btnAnaliseDocumentos},
                                          {btnAnaliseClientes, btnAnaliseABCVendasCliente},
                                          {btnAnaliseArtigos, btnAnaliseABCVendasArtigo}}),
        lblMensagem,
        Row{Stretch, btnCriarSAFT, btCancel},
    });
    const TPeriod year = YearPeriod(ServerNow().date().year());
    dtA->SetBegin(dtDe);
    dtDe->SetDate(year.from);
    dtA->SetDate(year.to);
    dtDe->selectAll();
    LoadResGlyph(btnCriarSAFT, "taxfile");
    SetDefaultButton(btnCriarSAFT);
    SetCancelButton(btCancel);
    SetAsksBeforeDiscarding(false);
    connect(btnCriarSAFT, &QPushButton::clicked, this, &TSAF_TPT_Dlg::btnCriarSAFTClick);
    connect(btCancel, &QPushButton::clicked, this, &TSAF_TPT_Dlg::reject);
    connect(btnSumario, &QPushButton::clicked, this, &TSAF_TPT_Dlg::btnSumarioClick);
    const std::pair<QPushButton *, TSaftAnalysis> analyses[] = {
        {btnAnaliseClientes, TSaftAnalysis::Clients},
        {btnAnaliseArtigos, TSaftAnalysis::Articles},
        {btnAnaliseDocumentos, TSaftAnalysis::Documents},
        {btnAnaliseABCVendasCliente, TSaftAnalysis::ClientsABC},
        {btnAnaliseABCVendasArtigo, TSaftAnalysis::ArticlesABC},
    };
    // The analysis is captured by value, since the array and the loop variables are gone by the
    // time a button is clicked.
    for (const auto &[button, analysis] : analyses)
        connect(button, &QPushButton::clicked, this, [this, analysis] {
            if (const auto period = Period())
                ShowSaftAnalysis(analysis, *period, this);
        });
}

std::optional<TPeriod> TSAF_TPT_Dlg::Period()
{
    if (!AcceptValues())
        return {};
    // Equal dates pass and give a period of one day. The refusal below names the field "dtA", the
    // name under which the end date was made.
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

void TSAF_TPT_Dlg::btnSumarioClick()
{
    const auto period = Period();
    if (!period)
        return;
    const TWaitCursor wait;
    TGrlEditMemo summary("Sumário", SaftSummary(*period), {.editable = false, .owner = this});
    // Its values are lined up with dots, and all its lines are in sight.
    QFont font = summary.eMemo->font();
    // Only the families are taken from the system's fixed-pitch font, so the memo keeps its own
    // size and style.
    font.setFamilies(QFontDatabase::systemFont(QFontDatabase::FixedFont).families());
    summary.eMemo->setFont(font);
    summary.eMemo->setMinimumSize(600, 460);
    summary.ShowModal();
}
