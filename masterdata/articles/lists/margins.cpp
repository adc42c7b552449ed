/*
 * Lets the user set the margins of a margin type and recalculates article prices from them.
 * ShowMarginDefinitions first has a type chosen, then ShowMarginsOf opens the margins of that type
 * for editing, with TestBeforeSave as the check on each row. Saving margins does not touch prices
 * in this code; that happens when AskToUpdatePricesByMargins is called and confirmed.
 */
#include "masterdata/articles/lists/margins.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/forms/progress.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/articleprices.h"
#include "masterdata/cards/cardlist.h"
#include "platform/text/mask.h"
#include "screens/list/listrows.h"

#include <QApplication>

// The values are those of "Valor" and "Percentagem".
static int TestBeforeSave(TGrlEdicao &list, const QString &, QVariantList &values)
{
    if (VarToFloatDef(values[0], 0) == 0 || VarToFloatDef(values[1], 0) == 0)
        return 0;
    TWindowAsk(&list).Tell("Apenas um dos valores pode estar preenchido.");
    return 1;
}

// Rows can be neither added nor deleted here, only given other values. The hidden ID_MARGENS is
// the key that tells them apart.
static void ShowMarginsOf(int marginType, const QString &name)
{
    auto *list = new TGrlEdicao(QApplication::activeWindow());
    SetUpCardList(*list,
                  {.table = "MARGENS",
                   .sql = "SELECT DESCRICAO, VALOR, PERCENTAGEN, ID_MARGENS FROM MARGENS WHERE ID_MARGEM = "
                          + QString::number(marginType),
                   .title = "Definição de Margens",
                   .subTitle = name,
                   .flags = Cfg::NoNew | Cfg::NoDelete},
                  {{{"DESCRICAO", "Descrição", Fld::ReadOnly | Fld::Stretch}},
                   {{"VALOR", "Valor", {}, 12, Company().mask1}},
                   {{"PERCENTAGEN", "Percentagem", {}, 12, RateMask}},
                   {{"ID_MARGENS", {}, Fld::Hidden | Fld::ReadOnly | Fld::Key}}},
                  "DESCRICAO");
    list->SetEditEvents({.onValidate = TestBeforeSave});
    list->ShowModal();
}

void ShowMarginDefinitions()
{
    // Asked beforehand so that the user is told where to create types instead of facing an empty
    // list. The condition must stay the same as that of the list below.
    if (!RowExists("SELECT 1 FROM MARGEM WHERE MRG_ATIVO = 'S' AND ID_EMPRESA = :EMPRESA",
                   {{"EMPRESA", CurrentCompanyId()}})) {
        TWindowAsk().Tell("Não há tipos de margem ativos. Criam-se em Tabelas, Artigos, Margens, Tipos de Margens.",
                          TAsk::Tone::Information);
        return;
    }
    TGrlEdicao types(QApplication::activeWindow());
    SetUpCardList(
        types,
        {.table = "MARGEM",
         .sql = "SELECT ID_MARGEM, DESCRICAO FROM MARGEM WHERE MRG_ATIVO = 'S' AND ID_EMPRESA = "
                + QString::number(CurrentCompanyId()),
         .title = "Tipos de Margem",
         .flags = Cfg::Select | Cfg::KeepOpen | Cfg::ViewOnly},
        {{{"ID_MARGEM", {}, Fld::Hidden | Fld::ReadOnly | Fld::Key}}, {{"DESCRICAO", "Descrição", Fld::Stretch}}},
        "DESCRICAO");
    // The chosen row is read after the window has returned, which works because types lives until
    // the end of this function.
    if (types.ShowModal() == mrOk)
        ShowMarginsOf(types.QueryEdicao->Value("ID_MARGEM").toInt(), types.QueryEdicao->Value("DESCRICAO").toString());
}

static int UpdatePricesWithProgress()
{
    // The window is made at the first report, so none appears when there is no article to update.
    // It is closed when this function returns, before the caller tells the outcome.
    std::optional<TProgress> progress;
    return UpdatePricesByMargins([&progress](int done, int articles) {
        const QString caption = QString("A atualizar preços .... %1 de %2 artigo(s)").arg(done).arg(articles);
        if (!progress)
            progress.emplace(caption);
        progress->SetTotalCaption(caption);
        // Multiplied as long long, since done * 100 would overflow an int from about 21 million
        // articles on.
        progress->Step(int(done * 100LL / articles));
    });
}

// Nothing is changed unless the user confirms, and the preset answer is No. A count of 0 means no
// article is marked for margins, which gets its own message.
void AskToUpdatePricesByMargins()
{
    TWindowAsk ask;
    if (!ask.Confirm("Confirma a atualização dos preços de todos os artigos indicados para o cálculo de margens?",
                     TAsk::Preset::No))
        return;
    ask.Tell(UpdatePricesWithProgress() == 0 ? "Não existem artigos indicados para o cálculo das margens."
                                             : "Atualização de preços efetuada com sucesso.",
             TAsk::Tone::Information);
}
