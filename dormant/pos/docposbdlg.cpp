/*
 * Shows a frameless point-of-sale form and prepares its sale for a pro-forma invoice. btOk hides
 * the panel with the number of bills and runs EmitirFaturaProForma, which asks for confirmation,
 * puts the active normal series into the sale and links its lines to those of the stored document.
 * The sale belongs to the caller and is changed in place, so it must outlive the form.
 */
#include "dormant/pos/docposbdlg.h"

#include "certification/series.h"
#include "certification/taxrules.h"
#include "frame/forms/grlmessage.h"

#include <QListWidget>

TDocPOSbDlg::TDocPOSbDlg(TSale &sale, QWidget *owner) : TGrlForm(owner), m_sale(sale)
{
    setWindowTitle("POSbotoes");
    setWindowFlag(Qt::FramelessWindowHint);
    BuildLayout();
    pNumContas->hide();
    edNContas->setMinimum(1);
    // Both buttons hide the panel and set the number back to 1; btOk issues in between, with the
    // panel already gone.
    for (QPushButton *button : {btOk, btCancel}) {
        connect(button, &QPushButton::clicked, this, [this, button] {
            pNumContas->hide();
            if (button == btOk)
                TellFailureOf(this, [this] { EmitirFaturaProForma(); });
            edNContas->setValue(1);
        });
    }
}

void TDocPOSbDlg::BuildLayout()
{
    const QStringList families{"<", "<Familia1>", "<Familia2>", "<Familia3>", "<Familia4>", "<Familia5>", ">"};
    const QStringList operations{"Operações", "Emitir",   "Utilizador", "Mesa",     "Mudar Mesa",      "Estornar",
                                 "Config.",   "Resumo",   "Cliente",    "Sair",     "Docum. integral", "Artigos",
                                 "Caixa",     "Abr.Gav.", "Eliminar",   "Cancelar", "Fatura Pro-Forma"};
    SetLayout(Column{
        IdleButtons(*this, families, int(families.size())),
        Fill(Row{
            Column{Fill(IdleButtons(*this, QStringList(12, {}), 3)),
                   IdleButtons(*this, {"Quant.", "Desc.", "Val.Un."}, 3),
                   Row{"Qtd:", Stretch, "Ref. Art.:", Make<QLineEdit>("edRefArt")}},
            Fill(Column{"Quant.Descrição             Subtot.", Fill(Make<QListWidget>("lstLinhas")),
                        Row{"Total:", Stretch, "Troco:", Stretch, "Dsc:", Stretch, "Próx.Lin."}}),
            Group{pNumContas,
                  Fields{{"Valor total", lbValTot}, {"Nr. contas", edNContas}, {"Valor por conta", lbTotDiv}},
                  Row{btOk, btCancel}},
        }),
        IdleButtons(*this, operations, 6),
    });
    resize(800, 599);
}

void TDocPOSbDlg::EmitirFaturaProForma()
{
    TWindowAsk ask(this);
    if (!ask.Confirm("Confirma emitir o documento?"))
        return;
    const TSeriesUse use{.type = ClientType::ProForma, .today = ServerNow().date()};
    const std::vector<TSeries> active = ActiveSeries(use);
    const auto normal = std::ranges::find(active, SeriesKind::Normal, &TSeries::kind);
    if (normal == active.end()) {
        // Clears an earlier choice, so that the sale does not keep a series that was not found
        // active.
        m_sale.series.chosenId = 0;
        // The dereference counts on CheckSeriesChosen refusing an empty choice.
        return ask.Tell(DocTypeNeedsATCUD(use.type, use.today)
                            ? CheckSeriesChosen({}, use.type, use.today)->text
                            : "Nenhuma série ativa, do tipo \"Normal\".\rImpossível continuar.");
    }
    // Offers just the first normal series found, already chosen.
    m_sale.series = {.offered = {*normal}, .chosenId = normal->id};
    const std::optional<TClientDoc> stored = LoadClientDoc(m_sale.doc.code);
    std::vector<TDocLine> &lines = m_sale.doc.lines.rows;
    // Lines are matched by position, up to the shorter list: with 3 lines in the sale and 2
    // stored, the third keeps its source. Without a stored document nothing is linked.
    for (size_t i = 0; stored && i < std::min(lines.size(), stored->lines.rows.size()); ++i)
        lines[i].source = {stored->code, stored->code, stored->lines.rows[i].code};
}
