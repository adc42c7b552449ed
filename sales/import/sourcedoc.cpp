#include "sales/import/sourcedoc.h"

#include "documents/linefamilies.h"
#include "documents/linerules.h"
#include "sales/articleline.h"
#include "sales/salelines.h"

static constexpr char LabourText[] = "Mão de Obra";

static std::optional<TClientDoc> ReadSheetAsDoc(int code)
{
    const TParams key{{"OBRA", code}};
    const auto sheet = ReadRow("SELECT * FROM OBRAS WHERE CODIGO_FOLHA_OBRA = :OBRA", key);
    if (!sheet)
        return {};
    TClientDoc doc{.code = code,
                   .type = ClientType::WorkSheet,
                   .issueDate = sheet->Date("DATA_INICIO"),
                   .issue = {.number = sheet->Large("NUMERO")},
                   .client = sheet->Int("CODIGO_CLIENTE"),
                   .clientReference = sheet->Text("DESCRICAO")};
    if (sheet->Flag("MAO_OBRA") && sheet->Number("QUANTIDADE_MO") != 0) {
        doc.lines.rows.push_back({.code = TLineSource::Labour,
                                  .description = LabourText,
                                  .quantity = std::abs(sheet->Number("QUANTIDADE_MO")),
                                  .price = {sheet->Number("VALOR")},
                                  .imported = sheet->Number("QUANT_MO_IMPORT")});
    }
    ForEachRow("SELECT * FROM OBRAS_REGISTOS WHERE CODIGO_FOLHA_OBRA = :OBRA ORDER BY CODIGO_LINHA_OBRA", key,
               [&doc](const TRow &row) {
                   // A free line may have nothing but a reference, which only an article keeps in a sale.
                   const QString description = row.Text("DESCRICAO");
                   doc.lines.rows.push_back(
                       {.code = row.Int("CODIGO_LINHA_OBRA"),
                        .article = row.Int("ID_ARTIGO"),
                        .batch = row.Int("ID_LOTES_DUMP"),
                        .description = description.trimmed().isEmpty() ? row.Text("REFERENCIA") : description,
                        .quantity = row.Number("QUANTIDADE"),
                        .imported = row.Number("QUANT_IMPORT")});
               });
    return doc;
}

std::optional<TSourceDoc> LoadSourceDoc(TClientType type, int code)
{
    auto doc = type == ClientType::WorkSheet ? ReadSheetAsDoc(code) : LoadClientDoc(code);
    return doc ? std::optional(TSourceDoc{std::move(*doc)}) : std::nullopt;
}

TVerdict AppendWorkSheetLine(TSale &sale, const TDocLine &sheetLine, TLineAsk &ask)
{
    TDocLines &lines = sale.doc.lines;
    const size_t before = lines.rows.size();
    const TInsertedLine inserted = InsertArticleLine(sale, {.key = {sheetLine.article, sheetLine.batch}}, ask);
    if (inserted.refusal)
        return inserted.refusal;
    // A work sheet gives none, in a composition as elsewhere.
    for (TDocLine &line : lines.rows | std::views::drop(before))
        line.discounts = {};
    const int row = inserted.row >= 0 ? inserted.row : int(lines.rows.size());
    const bool isTitle = inserted.row >= 0 && lines.rows[size_t(row)].tie.isTitle;
    TDocLine line = NewSaleLine(sale);
    if (inserted.row < 0) {
        line.price = sheetLine.price;
        line.vat = CompanyVAT();
        line.taxed.reset();
        line.exempted.reset();
    } else if (!isTitle) {
        line = lines.rows[row];
    } else {
        line.description = lines.rows[row].description;
        // A composition that was not used is a remark.
        if (sheetLine.IsText())
            RemoveLine(lines, row);
    }
    if (sheetLine.description.startsWith(line.description))
        line.description = line.shortDescription = sheetLine.description;
    line.quantity = sheetLine.quantity;
    line.discounts = {};
    line.source = sheetLine.source;
    NameMissingExemption(line);
    return PutSaleLine(sale, row, line, ask);
}
