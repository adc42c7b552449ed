/*
 * Shows calculated cost prices in a grid, explains the company's cost method below it and asks
 * whether to go ahead. The costs are copied into a data set in memory, which feeds the grid.
 * Nothing is stored here: the dialog only ends with mrOk or mrCancel, and its caller applies the
 * costs.
 */
#include "reports/imports/controloimportcalcpcdlg.h"

#include "frame/company/company.h"
#include "frame/forms/glyphs.h"
#include "platform/database/memorydataset.h"
#include "purchases/costprices.h"
#include "screens/rowsgrid.h"

#include <QLabel>

static QString MethodText(TCostMethod method)
{
    // These texts tell the user what the figures mean, so they must change along with the
    // calculation. As they put it, a landed price of 12 and an earlier cost of 10 give a mean of
    // 11. Weighted, 10 units ordered at 12 and 30 in stock at 10 give 420 / 40 = 10.50. Another
    // method leaves the label empty.
    switch (method) {
    case TCostMethod::Last: return "Preço de custo \"Último\": o novo é o preço com despesas.";
    case TCostMethod::Mean:
        return "Preço de custo \"Médio\": o novo é a média do preço com despesas e do custo na data da encomenda. "
               "Substitui o custo atual, sem contar com as compras feitas desde então.";
    case TCostMethod::Weighted:
        return "Preço de custo \"Ponderado\": o novo é a média da quantidade encomendada, ao preço com despesas, "
               "e do stock que havia sem ela, ao custo na data da encomenda. "
               "Substitui o custo atual, sem contar com os preços das compras feitas desde então.";
    default: return {};
    }
}

static TDataSet *CostRows(const std::vector<TLandedCost> &costs, QObject *owner)
{
    constexpr auto Amount = TFieldType::Float;
    auto *rows = new TMemoryDataSet({{"REFERENCIA"},
                                     {"DESCRICAO"},
                                     {"PRECO1", Amount},
                                     {"PRECO2", Amount},
                                     {"COM_DESPESAS", Amount},
                                     {"CUSTO_ENCOMENDA", Amount},
                                     {"CUSTO_ATUAL", Amount},
                                     {"NOVOPC1", Amount},
                                     {"NOVOPC2", Amount}},
                                    owner);
    // Values are matched to fields by position, so they must keep the order of the field list
    // above. The rows serve for display only, and the caller's own vector is what gets applied
    // later.
    for (const TLandedCost &line : costs)
        rows->AppendRow({line.reference, line.description, double(line.price.first), double(line.price.second),
                         double(line.landed), double(line.orderedCost), double(line.presentCost),
                         double(line.cost.first), double(line.cost.second)});
    // Appending moves through the rows, so the grid is sent back to start at the top.
    rows->First();
    const TCompany &company = Company();
    // The last argument hides the second currency's two columns when the company keeps only one.
    DescribeFields(*rows,
                   {{"REFERENCIA", "Referência", 10},
                    {"DESCRICAO", "Descrição", 10},
                    {"PRECO1", "Preço Unit. " + company.symbol1, 10, company.maskPr},
                    {"PRECO2", "Preço Unit. " + company.symbol2, 10, company.mask2, false, !company.twoCurrencies},
                    {"COM_DESPESAS", "C/ despesas", 9, company.maskPr},
                    {"CUSTO_ENCOMENDA", "Custo enc.", 9, company.maskPr},
                    {"CUSTO_ATUAL", "Custo atual", 9, company.maskPr},
                    {"NOVOPC1", "Novo Pr.Un. " + company.symbol1, 10, company.maskPr},
                    {"NOVOPC2", "Novo Pr.Un. " + company.symbol2, 10, company.mask2, false, !company.twoCurrencies}});
    return rows;
}

TControloImportCalcPCDlg::TControloImportCalcPCDlg(const std::vector<TLandedCost> &costs, QWidget *owner)
    : TGrlForm(owner)
{
    setWindowTitle("Preços de Custo Calculados");
    auto *method = Make<QLabel>("lbMetodo", MethodText(CompanyCostMethod()));
    method->setWordWrap(true);
    SetLayout(Column{Fill(DBGrid1), method, Row{Stretch, btAtualizar, btCancelar}});
    // The data set gets the dialog as its owner and is not deleted by hand. The vector is read
    // only during construction, so the dialog does not need it afterwards.
    DBGrid1->SetDataSet(CostRows(costs, this));
    DBGrid1->ArrangeColumns("DESCRICAO");
    LoadResGlyph(btAtualizar, "ok");
    LoadResGlyph(btCancelar, "cancel");
    SetModalResult(btCancelar, mrCancel);
    // The question starts on No, since the present costs get replaced. Answering No closes the
    // whole dialog with mrCancel and does not return to the figures.
    connect(btAtualizar, &QPushButton::clicked, this, [this] {
        const bool wanted = TWindowAsk(this).Confirm("Confirma atualizar preços de custo para os artigos visualizados?",
                                                     TAsk::Preset::No);
        CloseWith(wanted ? mrOk : mrCancel);
    });
    resize(Company().twoCurrencies ? 1200 : 980, 460);
}
