#include "reports/imports/controloimportcalcpcdlg.h"

#include "frame/company/company.h"
#include "frame/forms/glyphs.h"
#include "platform/database/memorydataset.h"
#include "screens/rowsgrid.h"

static TDataSet *CostRows(const std::vector<TLandedCost> &costs, QObject *owner)
{
    constexpr auto Amount = TFieldType::Float;
    auto *rows = new TMemoryDataSet(
        {{"DESCRICAO"}, {"PRECO1", Amount}, {"PRECO2", Amount}, {"NOVOPC1", Amount}, {"NOVOPC2", Amount}}, owner);
    for (const auto &[article, description, price, cost] : costs)
        rows->AppendRow(
            {description, double(price.first), double(price.second), double(cost.first), double(cost.second)});
    rows->First();
    const TCompany &company = Company();
    DescribeFields(*rows,
                   {{"DESCRICAO", "Descrição", 25},
                    {"PRECO1", "Preço Unit. " + company.symbol1, 14, company.maskPr},
                    {"PRECO2", "Preço Unit. " + company.symbol2, 14, company.mask2, false, !company.twoCurrencies},
                    {"NOVOPC1", "Novo Pr.Un. " + company.symbol1, 14, company.maskPr},
                    {"NOVOPC2", "Novo Pr.Un. " + company.symbol2, 14, company.mask2, false, !company.twoCurrencies}});
    return rows;
}

TControloImportCalcPCDlg::TControloImportCalcPCDlg(const std::vector<TLandedCost> &costs, QWidget *owner)
    : TGrlForm(owner)
{
    setWindowTitle("Preços de Custo Calculados");
    SetLayout(Column{Fill(DBGrid1), Row{Stretch, btAtualizar, btCancelar}});
    DBGrid1->SetDataSet(CostRows(costs, this));
    DBGrid1->ArrangeColumns("DESCRICAO");
    LoadResGlyph(btAtualizar, "ok");
    LoadResGlyph(btCancelar, "cancel");
    SetModalResult(btCancelar, mrCancel);
    connect(btAtualizar, &QPushButton::clicked, this, [this] {
        const bool wanted = TWindowAsk(this).Confirm("Confirma atualizar preços de custo para os artigos visualizados?",
                                                     TAsk::Preset::No);
        CloseWith(wanted ? mrOk : mrCancel);
    });
    resize(840, 460);
}
