/*
 * Shows two lists about the current company's batches: the captions each batch type gives to its
 * text properties, and the batches themselves, which can be made active or inactive. In the
 * second, both buttons lead to ActivarDesactivarLotesAux, which gathers the marked batches, asks
 * first if stock is at stake, and hands them to SetBatchesActive. That one works through them
 * until done or cancelled. The list is then read again before the outcome is told.
 */
#include "masterdata/articles/lists/batchlists.h"

#include "frame/forms/progress.h"
#include "frame/start/session.h"
#include "masterdata/articles/article.h"
#include "masterdata/articles/batches.h"
#include "masterdata/cards/cardlist.h"
#include "masterdata/tables/listrecords.h"
#include "masterdata/tables/referencetables.h"
#include "printing/preview/grlimpres.h"
#include "screens/list/listrows.h"

#include <QApplication>
#include <QScopeGuard>

// The other two properties are dates, and have their captions from the start.
static constexpr int TextProperties = 6;

void ShowBatchCaptions()
{
    // Used for both the rows and the choices, so the list shows captions only of the types that
    // can be chosen.
    const QString ofCompany =
        "LOTES_CAB.LTC_ATIVO = 'S' AND LOTES_CAB.ID_EMPRESA = " + QString::number(CurrentCompanyId());
    const QString types =
        "SELECT ID_LOTES AS COD, DESC_LOTES AS DESCR FROM LOTES_CAB WHERE " + ofCompany + " ORDER BY 2";
    // The type stands here twice under one caption: its name for the grid, and its id for
    // everywhere but the grid. The id is a unique key, so a type has one row of captions.
    QList<TCardColumn> columns{
        {{"DESC_LOTES", "Tipo do Lote", Fld::OnlyInGrid}, types},
        {{"ID_LOTE", "Tipo do Lote", Fld::NotInGrid | Fld::Key | Fld::Required | Fld::Unique}, types}};
    QStringList shown{"DESC_LOTES"};
    for (int property = 1; property <= TextProperties; ++property) {
        shown << "LOTE_DESC" + QString::number(property);
        columns << TCardColumn{{shown.last(), "Desc. da Propriedade " + QString::number(property)}};
    }
    // Field numbers start at 1. With two columns for the type and six captions this is 9, the
    // first of the audit columns appended below. Anything put between them would move the default
    // user code to another field.
    const int creatorField = int(columns.size()) + 1;

    auto *list = new TGrlEdicao(QApplication::activeWindow());
    SetUpCardList(*list,
                  {.table = "LOTES_DESC",
                   .sql = "SELECT LOTES_DESC.*, LOTES_CAB.DESC_LOTES" + AuditNames()
                          + " FROM LOTES_DESC JOIN LOTES_CAB ON LOTES_CAB.ID_LOTES = LOTES_DESC.ID_LOTE"
                          + AuditJoins("LOTES_DESC", "LTD") + " WHERE " + ofCompany,
                   .title = "Descrições do Lote"},
                  columns + AuditColumns("LTD"), "DESC_LOTES", shown);
    list->SetEditFldEvents({.fieldNo = creatorField, .defaultValue = CurrentUserCode()});
    list->SetEditEvents({.onDelete = CheckListRecordInUse, .onValidate = ValidateListRecord});
    list->ShowModal();
}

// Answers how many were changed before the user stopped it.
static qsizetype SetBatchesActive(const QList<int> &batches, bool active)
{
    // A single batch gets no progress window and so cannot be cancelled.
    std::optional<TProgress> progress;
    if (batches.size() > 1)
        progress.emplace("Total:", "Em curso:", TProgress::CanCancel);
    qsizetype done = 0;
    // Cancelling is looked at between batches, so one that has begun is finished and those already
    // changed stay changed. The bar shows whole percents: 3 of 8 gives 37.
    while (done < batches.size() && !(progress && progress->Cancelled())) {
        SetBatchActive(batches[done++], active);
        if (progress)
            progress->Step(int(done * 100 / batches.size()));
    }
    return done;
}

// Works on the marked rows, or on the current one when none is marked. The ids are collected
// before anything changes, because row numbers may no longer fit once the list is read again.
static void ActivarDesactivarLotesAux(TGrlEdicao &list, bool active)
{
    const TListRows &rows = *list.QueryEdicao;
    if (rows.IsEmpty())
        return;
    const QList<int> marked = list.MarkedRows();
    QList<int> batches;
    int holding = 0;
    for (const int row : marked.isEmpty() ? QList{rows.Row()} : marked) {
        batches << rows.ValueAt(row, rows.FieldIndex("ID_LOTES_DUMP")).toInt();
        // The list may be older than a purchase.
        holding += !IsZeroQuantity(QuantityOfBatch(batches.last()));
    }
    TWindowAsk ask(&list);
    // Only taking batches out of use needs an answer, and only if at least one holds stock. The
    // preset answer is No.
    if (!active && holding > 0
        && !ask.Confirm(QString("Um lote inativo fica sem quantidade: o stock de %1 lote(s) fica por distribuir.\r\r"
                                "Tem a certeza que quer continuar?")
                            .arg(holding),
                        TAsk::Preset::No))
        return;

    qsizetype done = 0;
    {
        // The guard reads the list again when this block ends, even if a batch fails with an
        // exception after others were changed. The block closes before the message, so the user
        // sees the new states behind it.
        const auto showWhatWasDone = qScopeGuard([&list] { list.btRelerClick(); });
        done = SetBatchesActive(batches, active);
    }
    // Fewer done than asked for can only mean that the user cancelled.
    ask.Tell(done == batches.size()
                 ? QString("Operação concluída")
                 : QString("Operação cancelada. Foram alterados %1 de %2 lotes.").arg(done).arg(batches.size()),
             TAsk::Tone::Information);
}

// A batch needs an active article of this company to appear, but not a warehouse or a location.
// Batches of either state are included, as the list must be able to bring inactive ones back.
static QString BatchesSQL()
{
    return "SELECT L.ID_LOTES_DUMP, L.ACTIVO, A.CODIGO_ARTIGO, A.REFERENCIA, A.DESCRICAO, L.REFERENCIA_LOTE, L.LOTE_QTD,"
           " L.LOTE_VAL8, L.LOTE_ALL, ARMAZENS.DESCRICAO AS ARMDESCR, LOCALIZACOES.DESCRICAO AS LOCDESCR"
           " FROM LOTES_DUMP L"
           " JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO"
           " LEFT JOIN ARMAZENS ON ARMAZENS.CODIGO_ARMAZEM = L.LOTE_ARMAZEM"
           " LEFT JOIN LOCALIZACOES ON LOCALIZACOES.CODIGO_LOCALIZACAO = L.LOTE_LOCALIZACAO"
           " WHERE A.ACTIVO = 'S' AND A.ID_EMPRESA = "
           + QString::number(CurrentCompanyId());
}

void ShowBatchStates()
{
    // The place of LOTE_QTD among the columns below, counted from 1 with the hidden key included.
    // It must change if a column is put in before it.
    constexpr int QuantityField = 7;
    const QList<TCardColumn> columns{
        {{"ID_LOTES_DUMP", {}, Fld::Hidden | Fld::Key}},
        {{"ACTIVO", "Ativo", {}, 5, YesNoWords}},
        {{"CODIGO_ARTIGO", "Número", {}, 6}},
        {{"REFERENCIA", "Referênc.interna"}},
        {{"DESCRICAO", "Descrição", {}, 25}},
        {{"REFERENCIA_LOTE", "Referênc.lote"}},
        {{"LOTE_QTD", "Quant.lote", {}, 12, "0.#####"}},
        {{"LOTE_VAL8", "Data de val.", Fld::Ahead, 10, "dd-MM-yyyy"}},
        {{"LOTE_ALL", "Propriedades do lote", {}, 25}},
        {{"ARMDESCR", "Armazém lote", {}, 25}, NamesOf("ARMAZENS", "DESCRICAO", "ARM_ATIVO = 'S'")},
        {{"LOCDESCR", "Localização lote", {}, 25}, NamesOf("LOCALIZACOES", "DESCRICAO", "LOC_ATIVO = 'S'")},
    };
    // Stays alive until the function returns, and so for as long as the list is shown.
    const TLandscapeLists landscape;

    auto *list = new TGrlEdicao(QApplication::activeWindow());
    SetUpCardList(*list,
                  {.table = "LOTES_DUMP",
                   .sql = BatchesSQL(),
                   .title = "Estado dos lotes",
                   .flags = Cfg::ViewOnly | Cfg::AskFirst},
                  columns, "REFERENCIA, -ACTIVO, REFERENCIA_LOTE");
    list->SetEditFldCond("ACTIVO", "S", "S");
    list->SetEditCond({}, {}, true, false, false);
    list->SetEditTotals({QuantityField}, {QuantityField});
    list->SetAuxButton({.index = 1,
                        .caption = "Inativar",
                        .onClick = [list] { ActivarDesactivarLotesAux(*list, false); },
                        .needsRow = true});
    list->SetAuxButton({.index = 2,
                        .caption = "Ativar",
                        .onClick = [list] { ActivarDesactivarLotesAux(*list, true); },
                        .needsRow = true});
    list->ShowModal();
}
