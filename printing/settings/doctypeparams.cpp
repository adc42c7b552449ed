/*
 * Turns rows of TIPOS_DOCUMENTO for the current company into values and back. Reads go through
 * FromRow; a write turns the old and the new value into columns through ColumnsOf and passes both
 * on, so a caller must keep what it read until it saves.
 */
#include "printing/settings/doctypeparams.h"

#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

static TParams KeyOf(int type)
{
    return {{"ID_EMPRESA", CurrentCompanyId()}, {"CODIGO_TIPO", type}};
}

static TDocTypeParams FromRow(const TRow &row)
{
    return {.type = row.Int("CODIGO_TIPO"),
            .description = row.Text("DESCRICAO"),
            .movesStock = row.Flag("STOCK"),
            .inAccount = row.Flag("CC"),
            .inAccounting = row.Flag("CONT"),
            .copies = row.Int("COPIAS")};
}

static TParams ColumnsOf(const TDocTypeParams &params)
{
    // Flags are stored as the letters S and N. The description is not among the columns, so a
    // change to it is not written.
    const auto flag = [](bool set) { return set ? "S" : "N"; };
    return {{"STOCK", flag(params.movesStock)},
            {"CC", flag(params.inAccount)},
            {"CONT", flag(params.inAccounting)},
            {"COPIAS", params.copies}};
}

TDocTypeParams DocTypeParams(int type)
{
    const auto row = ReadRow(
        "SELECT * FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = :ID_EMPRESA AND CODIGO_TIPO = :CODIGO_TIPO", KeyOf(type));
    return row ? FromRow(*row) : TDocTypeParams{.type = type};
}

std::vector<TDocTypeParams> AdjustableDocTypes()
{
    using namespace ClientType;
    const QString types = SQLList(
        {Quote, ProForma, TransportGuide, DeliveryGuide, ReturnNote, InternalOut, InternalIn, ConsignmentGuide});
    std::vector<TDocTypeParams> found;
    ForEachRow(
        "SELECT * FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = :COMPANY AND CODIGO_TIPO IN " + types + " ORDER BY DESCRICAO",
        {{"COMPANY", CurrentCompanyId()}}, [&found](const TRow &row) { found.push_back(FromRow(row)); });
    return found;
}

bool IsStockRuleFixed(int type)
{
    // The + 0 keeps Firebird from using an index on ID_ARTIGO, which leaves the document's code to
    // find the lines. Lines whose article is 0 or null do not count.
    return RowExists(
        "SELECT FIRST 1 1 FROM DOC_CAB_CLI C"
        " WHERE C.ID_EMPRESA = :ID_EMPRESA AND C.CODIGO_TIPO = :CODIGO_TIPO"
        " AND EXISTS (SELECT 1 FROM DOC_DUMP_CLI L WHERE L.CODIGO_DOCUMENTO = C.CODIGO_DOCUMENTO AND L.ID_ARTIGO + 0 > 0)",
        KeyOf(type));
}

void WriteDocTypeParams(const TDocTypeParams &before, const TDocTypeParams &after)
{
    // Asked only when the stock flag differs, so the copies and the account flags of a type with
    // articles can still be written.
    if (before.movesStock != after.movesStock && IsStockRuleFixed(after.type))
        throw EDatabaseError(EDatabaseError::RecordChanged,
                             "\"" + after.description
                                 + "\" já tem documentos com artigos: a movimentação de stock não pode ser alterada.");
    UpdateChanged("TIPOS_DOCUMENTO", KeyOf(after.type), ColumnsOf(before), ColumnsOf(after));
}
