/*
 * Keeps count of how much of each earlier document line or work sheet a sale has taken over.
 * CheckImports compares the lines with their sources and writes nothing to the database;
 * BookImports and UndoImports share MoveImports, which adjusts the taken quantity line by line and
 * afterwards lets NoteProgress set each source's state from the new totals. A positive associated
 * is a client document, a negative one a work sheet, and TSourceRow hides which of three tables
 * holds the numbers.
 */
#include "documents/imports.h"

#include "documents/clientdoc.h"
#include "documents/totals.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/values/rounding.h"

#include <set>

namespace {

// The row that knows how much there is of a source line, and how much of it is taken.
struct TSourceRow
{
    QString table;
    QString keyColumn;
    int key;
    // Only read, so it may be an expression, as it is for labour. The taken column is also the
    // target of an UPDATE and has to be a plain column.
    QString quantity = "QUANTIDADE";
    QString taken = "QUANT_IMPORT";

    static TSourceRow Of(const TLineSource &source)
    {
        if (!source.IsWorkSheet())
            return {"DOC_DUMP_CLI", "CODIGO_DUMP", source.line};
        // Labour has no row of its own: the sheet itself holds the hours, so the key is the
        // sheet's.
        if (source.line == TLineSource::Labour)
            return {"OBRAS", "CODIGO_FOLHA_OBRA", source.doc, "ABS(QUANTIDADE_MO)", "QUANT_MO_IMPORT"};
        return {"OBRAS_REGISTOS", "CODIGO_LINHA_OBRA", source.line};
    }
    QString Where() const { return " WHERE " + keyColumn + " = :CHAVE"; }
};

struct TImportProgress
{
    // Both are true when 4 of 10 are taken, and neither when the source has no quantities at all.
    bool anyTaken = false;
    bool anyOpen = false;
};

}  // namespace

static long double Rounded(long double quantity)
{
    return VarRound(quantity, LineDecimals);
}

static bool TakesQuantity(const TLineSource &source)
{
    // A line can name a source without taking a quantity from it; its doc is then 0.
    return source.doc > 0 && source.line != 0;
}

static long double OpenQuantity(const TSourceRow &row)
{
    const QString open = "COALESCE(" + row.quantity + ", 0) - " + row.taken;
    return ReadValue("SELECT " + open + " FROM " + row.table + row.Where(), {{"CHAVE", row.key}}).toDouble();
}

bool IsStillOpen(int associated)
{
    if (associated < 0) {
        const auto sheet =
            ReadRow("SELECT SITUACAO FROM OBRAS WHERE CODIGO_FOLHA_OBRA = :OBRA", {{"OBRA", -associated}});
        return sheet && sheet->Text("SITUACAO") != WorkSheetState::Cancelled
               && sheet->Text("SITUACAO") != WorkSheetState::Imported;
    }
    // DCC_IMPORTED may be NULL, which a plain <> would drop; here it counts as open, as does a
    // partly taken 'P'.
    return RowExists(
        "SELECT 1 FROM DOC_CAB_CLI"
        " WHERE CODIGO_DOCUMENTO = :DOC AND CODIGO_ESTADO <> :ANULADO AND DCC_IMPORTED IS DISTINCT FROM 'S'",
        {{"DOC", associated}, {"ANULADO", DocState::Cancelled}});
}

static TRefusal SourceChanged(int associated)
{
    const auto source =
        associated < 0
            ? ReadRow("SELECT 'Folha de Obra' AS DESCRICAO, NUMERO FROM OBRAS WHERE CODIGO_FOLHA_OBRA = :OBRA",
                      {{"OBRA", -associated}})
            : ReadRow(
                  "SELECT T.DESCRICAO, D.NUMERO FROM DOC_CAB_CLI D"
                  " LEFT JOIN TIPOS_DOCUMENTO T ON T.CODIGO_TIPO = D.CODIGO_TIPO AND T.ID_EMPRESA = -1"
                  " WHERE D.CODIGO_DOCUMENTO = :DOC",
                  {{"DOC", associated}});
    if (!source)
        return {"O documento importado já não existe.\r\rApague as linhas que vieram dele, ou cancele este documento."};
    const QString name = source->Text("DESCRICAO") + " nº " + QString::number(source->Large("NUMERO"));
    return {
        "O documento importado (" + name
        + ") foi alterado, durante a emissão deste documento, pelo que não pode continuar a ser importado neste.\r\rApague as linhas que vieram dele, ou cancele este documento."};
}

TVerdict CheckImports(TDocLines &lines)
{
    // 0 is put in beforehand so that lines without a source pass, and the set has each source
    // looked up once.
    std::set<int> seen{0};
    std::map<std::pair<int, int>, long double> taken;
    for (TDocLine &line : lines.rows) {
        TLineSource &source = line.source;
        if (seen.insert(source.associated).second && !IsStillOpen(source.associated))
            return SourceChanged(source.associated);
        if (!TakesQuantity(source))
            continue;
        const long double open = Rounded(OpenQuantity(TSourceRow::Of(source)));
        // With 5 hours open and 7 on the line, over becomes 2, and only 5 count as taken from the
        // sheet.
        if (source.line == TLineSource::Labour)
            source.over = std::max(0.0L, Rounded(line.quantity - open));
        // Summed across lines: two that take 4 each from an open 6 would pass one by one, but at 8
        // the second is refused.
        const long double takenSoFar = taken[{source.associated, source.line}] += line.quantity - source.over;
        if (open != Rounded(source.open) || Rounded(takenSoFar) > open)
            return SourceChanged(source.associated);
    }
    return {};
}

static TImportProgress ProgressOf(int associated, bool hoursCameBack)
{
    // hoursCameBack drops the filter on unpriced hours. Hours that have just been returned may
    // show 0 taken too, and would otherwise be passed over as deleted.
    TImportProgress progress;
    const auto add = [&progress](long double quantity, long double taken) {
        progress.anyTaken |= Rounded(taken) > 0;
        progress.anyOpen |= Rounded(quantity - taken) > 0;
    };
    if (associated > 0) {
        const auto doc = LoadClientDoc(associated);
        for (const TDocLine &line : doc ? doc->lines.rows : std::vector<TDocLine>()) {
            // The components may have been taken without their title.
            add(line.IsText() ? 0 : line.quantity, line.imported);
        }
        return progress;
    }
    // Hours without a price that nothing has taken were deleted from an invoice, and keep no work sheet open.
    ForEachRow(
        "SELECT QUANTIDADE, QUANT_IMPORT FROM OBRAS_REGISTOS WHERE CODIGO_FOLHA_OBRA = :OBRA"
        " UNION ALL SELECT ABS(QUANTIDADE_MO), QUANT_MO_IMPORT FROM OBRAS"
        " WHERE CODIGO_FOLHA_OBRA = :OBRA AND MAO_OBRA = 'S'"
            + QString(hoursCameBack ? "" : " AND (VALOR <> 0 OR QUANT_MO_IMPORT <> 0)"),
        {{"OBRA", -associated}}, [&add](const TRow &row) { add(row.At(0).toDouble(), row.At(1).toDouble()); });
    return progress;
}

static void NoteProgress(int associated, bool hoursCameBack)
{
    const TImportProgress progress = ProgressOf(associated, hoursCameBack);
    // Something has to be taken: a source without quantities has nothing open, but isn't used up.
    const bool all = progress.anyTaken && !progress.anyOpen;
    if (associated < 0) {
        using namespace WorkSheetState;
        ExecSQL("UPDATE OBRAS SET SITUACAO = :SITUACAO WHERE CODIGO_FOLHA_OBRA = :OBRA",
                {{"OBRA", -associated},
                 {"SITUACAO", all                 ? Imported
                              : progress.anyTaken ? PartlyImported
                                                  : Closed}});
        return;
    }
    const auto doc = ReadRow(
        "SELECT CODIGO_TIPO, CODIGO_ESTADO, DCC_IMPORTED, DCC_ATDOCCODEID FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC",
        {{"DOC", associated}});
    if (!doc)
        return;
    int state = doc->Int("CODIGO_ESTADO");
    const bool closedByCode = ClosesWhenCommunicated(TClientType(doc->Int("CODIGO_TIPO")))
                              && !doc->Text("DCC_ATDOCCODEID").trimmed().isEmpty();
    // DCC_IMPORTED still holds the state from before this booking, and so tells whether the import
    // had closed the document. When 3 of 10 go back, such a document opens again, while one closed
    // by its code stays closed.
    const bool closedByImport = doc->Flag("DCC_IMPORTED") && !closedByCode;
    // What is owed stays open until it is settled: by the credit note that took all of it, or beside it.
    if (all && state == DocState::Open && !IsOwedDoc(TClientType(doc->Int("CODIGO_TIPO"))))
        state = DocState::Closed;
    else if (!all && state == DocState::Closed && closedByImport)
        state = DocState::Open;
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", associated}},
              {{"CODIGO_ESTADO", state}, {"DCC_IMPORTED", ImportStateOf(progress.anyTaken, progress.anyOpen)}});
}

static void MoveImports(const TDocLines &lines, int sign)
{
    std::map<int, bool> sources;  // and whether they got hours back
    for (const TDocLine &line : lines.rows) {
        if (!TakesQuantity(line.source))
            continue;
        const TSourceRow row = TSourceRow::Of(line.source);
        // The sum is then held between 0 and what the source has: with 8 of 10 taken, 5 more end
        // at 10. Surplus labour is left out, since the sheet never had it.
        const QString sum = "ROUND(" + row.taken + " + CAST(:QUANTIDADE AS DOUBLE PRECISION), 6)";
        ExecSQL("UPDATE " + row.table + " SET " + row.taken + " = MAXVALUE(0, MINVALUE(" + sum + ", COALESCE("
                    + row.quantity + ", 0)))" + row.Where(),
                {{"CHAVE", row.key}, {"QUANTIDADE", sign * (line.quantity - line.source.over)}});
        // The entry is made even when the flag is false, so NoteProgress reaches each source that
        // was touched.
        sources[line.source.associated] |= sign < 0 && line.source.line == TLineSource::Labour;
    }
    // Only after the last line, because a source's state depends on all its rows.
    for (const auto &[associated, hoursCameBack] : sources)
        NoteProgress(associated, hoursCameBack);
}

void BookImports(const TDocLines &lines)
{
    MoveImports(lines, 1);
}

void UndoImports(const TDocLines &lines)
{
    MoveImports(lines, -1);
}
