/*
 * Keeps the one ordered table of conversions and picks from it those that data of a given version
 * need. A row joins a version limit and a name for the user to a function from the other step
 * files; StepsFor filters the rows without reordering them. Several rows depend on what earlier
 * ones wrote, so a new row belongs where its data are ready, not simply at the end or in the order
 * of its version.
 */
#include "backup/upgrade/steps/steps.h"

#include "backup/upgrade/steps/coststeps.h"
#include "backup/upgrade/steps/documentsteps.h"
#include "backup/upgrade/steps/masterdatasteps.h"
#include "backup/upgrade/steps/purchasesteps.h"
#include "backup/upgrade/steps/sealsteps.h"
#include "backup/upgrade/steps/settlementsteps.h"
#include "backup/upgrade/steps/templatesteps.h"
#include "backup/upgrade/steps/vatsteps.h"

#include <limits>

using namespace Upgrade;

// As a limit it lies above the version of any real data, so such a step runs whatever the version,
// unless since holds it back.
constexpr int Always = std::numeric_limits<int>::max();

// Some orders that matter: TurnSettlementsIntoLines creates lines that DropRepeatedSettlements
// then examines. CodeExemptionsByReference can set the companies' tax region, which FillVatRegions
// carries over to the rates. RetireReceiptTemplates switches off receipt templates whoever owns
// them, so it has to precede GiveNewTemplatesToCompanies, which may add new ones. The fourth
// value, where given, is the first version that needs the step.
static constexpr TConversionStep Steps[] = {
    // What the others rely on.
    {Always, "Chaves da instalação", AdoptKeys},
    {Always, "Datas de registo", FillRegistrationDates},
    {Always, "Formato dos preços", FillPriceMasks},
    {Always, "Códigos de IVA", NumberRepeatedVatCodes},
    {Always, "Descontos isentos", AddExemptDiscounts},
    {Always, "Tipos de documento", AddDocTypes},
    {163, "Séries de IVA de caixa", AddCashVatSeries},
    {140, "Numeração dos documentos de fornecedores", RenumberPurchases},
    {Always, "Compras a dinheiro", SettleCashPurchases},

    // Columns that changed their meaning. The states are read before they are rewritten.
    {135, "Crédito dos clientes", ComputeClientCredit},
    {186, "Situações dos documentos", TurnStatesIntoSituations},
    {163, "Documentos sem valor", SettleDocsWithoutValue},
    {186, "Estados dos documentos", CloseDocsInFormerStates},
    {187, "Documentos importados", CloseImportedDocs, 186},
    {187, "Folhas de obra anuladas", ReviveWorkSheets, 186},
    {166, "Modos de pagamento", CodePaymentModes},
    {172, "Preço de custo", UseWeightedCost},
    {183, "Colunas das listas", RenameListColumns},
    {184, "Artigos compostos", ClassifyComposites},

    {147, "Textos", ModerniseSpelling},
    {148, "Isenções de IVA", CodeExemptionsByReference},
    {148, "Países", RenumberCountries},
    {182, "Países dos clientes", FillClientCountries},
    {152, "Taxas de IVA dos artigos", LinkToVatRates},
    {152, "Isenções de IVA dos documentos", CodeExemptLines},
    {Always, "Espaço fiscal das taxas de IVA", FillVatRegions},
    {157, "Clientes dos documentos", FindClientsOfDocs},
    {168, "Recibos", TurnSettlementsIntoLines},
    {164, "Linhas repetidas de recibos", DropRepeatedSettlements},
    {168, "NIF dos recibos", FillReceiptTaxNumbers},
    {167, "Lançamentos em conta corrente", CloseAccountEntries},
    {Always, "Documentos sem selo", MarkUnsealedDocs},
    {174, "Selos dos documentos", RenewEarlySeals, 172},
    {174, "Categorias dos artigos", ClearServiceCategories},
    {174, "Pagamentos repetidos a fornecedores", DropRepeatedPaymentRows},
    {175, "Compensações", BalanceCompensations},
    {176, "Estados das notas de crédito", RestateCreditNotes},
    {176, "Compras sem valor", SettlePurchasesWithoutValue},
    {176, "Documentos de composição", JoinCompositionsToLines},
    {176, "Tipos de artigo", RecodeArticleTypes},
    {182, "Pagamentos de compras anuladas", DropPaymentsOfCancelled},
    {182, "Moradas dos documentos", SplitAddresses},
    {182, "Lotes", DescribeBatches},
    {182, "Contas pendentes", DropScratchBill},
    {188, "Estados das faturas", ReopenAssociatedInvoices},
    {189, "Retenções das compras", SumWithholdings},
    {189, "Horas de emissão", FillIssueTimes},
    {190, "Saídas do fornecedor", RenameSupplierOut},
    {191, "Lotes inativos", EmptyInactiveBatches},
    {192, "Nome dos cêntimos", SpellCents},
    {192, "Desconto máximo dos artigos", LiftDiscountLimits},
    {204, "Texto da isenção M99", FixM99ExemptionText},
    {205, "Datas de descarga", NormalizeUnloadingDates},
    {207, "Devoluções de consignações", TieReturnsToConsignments},
    {210, "Consignações creditadas", ReopenCreditedConsignments, 207},
    {Always, "Stock movimentado", MarkWhatLinesMoved},
    {210, "Stock das composições", MarkComposedGoods, 206},
    {Always, "Estados das compras", RestatePurchases},
    {215, "Encomendas a fornecedores", RestateReopenedOrders},
    {208, "Ordem dos custos", OrderFormerCosts},

    // The company's templates are adapted before the program's, which must not change, join them.
    {144, "Modelos antigos", AdaptOldestTemplates},
    {145, "Modelos de fecho", DropClosingTemplates},
    {163, "Modelos de recibos", RetireReceiptTemplates},
    {182, "Carga e descarga nos modelos", MoveLoadingItems},
    {183, "Número nos modelos de recibos", WidenReceiptNumbers},
    {184, "Nomes dos modelos", RenameSalesSummaries},
    {214, "Fundo das folhas", RaiseFeetOfSheets},
    {Always, "Modelos do programa", ReplaceDefaultTemplates},
    {Always, "Modelos novos", GiveNewTemplatesToCompanies},
    {Always, "Itens dos modelos", RepairTemplateItemIds},

    {Always, "Modelos por validar", ReportLapsedValidations},
    {Always, "Últimos documentos das séries", KeepLastDocs},
    {Always, "Selos quebrados", ReportBrokenSeals},
};

// The result keeps the order of the table, and it holds the Always steps even for the newest data.
std::vector<TConversionStep> StepsFor(int dataVersion)
{
    std::vector<TConversionStep> steps;
    for (const TConversionStep &step : Steps) {
        // The range includes since and excludes olderThan. RenewEarlySeals, with 174 and 172, is
        // for versions 172 and 173; data of version 186 get CloseImportedDocs but not
        // CloseDocsInFormerStates, whose limit is 186.
        if (dataVersion >= step.since && dataVersion < step.olderThan)
            steps.push_back(step);
    }
    return steps;
}
