/*
 * Shows stock by warehouse, location and batch, and prints the rows on display as a counting
 * sheet. Choosing a warehouse refills the locations and then the stock, while the location and the
 * check box reload only the stock. LoadStock builds its conditions from the controls' present
 * state, and Print copies what the grid holds instead of asking the database again.
 */
#include "reports/stock/mapastocklocalc6dlg.h"

#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/start/session.h"
#include "platform/forms/waitcursor.h"
#include "reports/listing/listingcolumn.h"
#include "reports/stock/stocklistings.h"

TMapaStockLocalC6DLG::TMapaStockLocalC6DLG(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Inventário");
    BuildLayout();
    armazem->SetChoices(
        {.table = "ARMAZENS", .key = "CODIGO_ARMAZEM", .activeColumn = "ARM_ATIVO", .leading = {{"Todos", 0}}});
    // Set before the signals are connected, so the stock is first read by LoadLocations at the
    // end.
    chkSemLocalizacao->setChecked(true);
    DBGridSel->SetColumns("ID_ARTIGO", {{"REFERENCIA", "Referência", 13},
                                        {.field = "DESCRICAO", .caption = "Descrição", .width = 18, .stretch = true},
                                        {"DESCRICAO_LOTE", "Descrição Lote", 16},
                                        {"QTD_LOTE", "Stk Lote", 7, QuantityMask},
                                        {"STOCK_EXISTENTE", "Stk Total", 7, QuantityMask},
                                        {"ARMAZEM", "Armazém", 13},
                                        {"LOCALIZACAO", "Localização", 13}});
    DBGridSel->SetEmptyText("Não há artigos com stock neste local.");
    LoadResGlyph(FSel, "print");
    LoadResGlyph(FCancelar, "exit");
    SetModalResult(FCancelar, mrCancel);
    connect(armazem, &TKeyCombo::KeyChosen, this, &TMapaStockLocalC6DLG::LoadLocations);
    connect(localizacao, &TKeyCombo::KeyChosen, this, &TMapaStockLocalC6DLG::LoadStock);
    connect(chkSemLocalizacao, &QCheckBox::toggled, this, &TMapaStockLocalC6DLG::LoadStock);
    connect(FSel, &QPushButton::clicked, this, &TMapaStockLocalC6DLG::Print);
    LoadLocations();
    resize(1000, 640);
}

void TMapaStockLocalC6DLG::BuildLayout()
{
    SetLayout(Column{
        Row{"Armazém", Fill(armazem), "Localização", Fill(localizacao), chkSemLocalizacao},
        Fill(DBGridSel),
        Row{Stretch, FSel, FCancelar},
    });
}

void TMapaStockLocalC6DLG::LoadLocations()
{
    armazem->SetKey(armazem->Key());
    // The box matters only while all warehouses are shown; LoadStock ignores it once one is
    // chosen.
    chkSemLocalizacao->setEnabled(armazem->Key() == 0);
    localizacao->SetChoices({.table = "LOCALIZACOES",
                             .key = "CODIGO_LOCALIZACAO",
                             .activeColumn = "LOC_ATIVO",
                             .condition = "CODIGO_ARMAZEM = :ARMAZEM",
                             .params = {{"ARMAZEM", armazem->Key()}},
                             .leading = {{"Todas", 0}}});
    // The former location may belong to another warehouse. It is reset before LoadStock reads both
    // keys, or the two conditions could contradict each other and leave the grid empty.
    localizacao->SetKey(0);
    LoadStock();
}

void TMapaStockLocalC6DLG::LoadStock()
{
    const TWaitCursor wait;
    localizacao->SetKey(localizacao->Key());
    // An article without batches stands where its card says, which the view tells by name only.
    const auto place = [](const QString &code) {
        // Both %1 are replaced, so "CODIGO_ARMAZEM" gives the article's warehouse for a row
        // without a batch and the batch's own for the others. The caller adds the comparison.
        return QString(" AND IIF(S.ID_LOTES_DUMP = 0, A.%1, S.%1)").arg(code);
    };
    // A chosen warehouse decides alone. For all of them, the ticked box adds no condition, and
    // without the tick the rows that have no warehouse drop out, since neither 0 nor NULL is
    // greater than 0.
    QString where = armazem->Key() != 0              ? place("CODIGO_ARMAZEM") + " = :ARMAZEM"
                    : chkSemLocalizacao->isChecked() ? QString()
                                                     : place("CODIGO_ARMAZEM") + " > 0";
    if (localizacao->Key() != 0)
        where += place("CODIGO_LOCALIZACAO") + " = :LOCAL";
    // The sequence is that of a walk through the store: warehouse, location, then reference. The
    // batch's key keeps several batches of one article in a fixed order.
    DBGridSel->Show(
        "SELECT S.REFERENCIA, S.DESCRICAO, S.DESCRICAO_LOTE, S.QTD_LOTE, S.STOCK_EXISTENTE, S.ARMAZEM,"
        " S.LOCALIZACAO, S.ID_ARTIGO FROM "
            + StockByPlace() + " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = S.ID_ARTIGO"
            + " WHERE S.ID_EMPRESA = :EMPRESA AND A.MOVIMENTA_STOCK = 'S'" + where
            + " ORDER BY S.ARMAZEM, S.LOCALIZACAO, S.REFERENCIA, S.ID_LOTES_DUMP",
        TParams{{"EMPRESA", CurrentCompanyId()}, {"ARMAZEM", armazem->Key()}, {"LOCAL", localizacao->Key()}});
}

void TMapaStockLocalC6DLG::Print()
{
    // The report gets a data set of its own, so that running through the rows does not move the
    // grid's current one.
    const auto rows = CopyOfRows(*DBGridSel->Rows);
    // Left edges and widths are in millimetres. The last column ends at 264.3 + 12 = 276.3, too
    // wide for an upright A4 page of 210. "Acerto" has no field, so only its caption is printed
    // and the space below is free for writing by hand.
    PreviewPlacedTable({.title = windowTitle(),
                        .orientation = QPageLayout::Landscape,
                        .letterhead = false,
                        .ruled = true,
                        .columns = {{"REFERENCIA", "Referência", 2.1, 24.6},
                                    {"DESCRICAO", "Descrição", 29.8, 72.4},
                                    {"DESCRICAO_LOTE", "Descrição Lote", 103.6, 61.1},
                                    {"QTD_LOTE", "Stk Lote", 165.2, 12.1},
                                    {"STOCK_EXISTENTE", "Stk Total", 179.4, 13.6},
                                    {"ARMAZEM", "Armazém", 195.4, 32.4},
                                    {"LOCALIZACAO", "Localização", 229.5, 32.6},
                                    {{}, "Acerto", 264.3, 12}}},
                       *rows);
}
