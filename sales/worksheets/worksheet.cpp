/*
 * Loads job sheets from OBRAS and OBRAS_REGISTOS and stores them back in one posting. A caller
 * edits one copy and keeps another as it was loaded. StoreWorkSheet takes both, so that it can
 * refuse when the database has moved on and can write just the lines that differ. Inside the
 * posting the order matters: check or number the sheet, take the step, write the header, then the
 * lines, then read the result back.
 */
#include "sales/worksheets/worksheet.h"

#include "documents/columns.h"
#include "documents/posting.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"

static const QString SheetKey = "CODIGO_FOLHA_OBRA";
static const QString LineKey = "CODIGO_LINHA_OBRA";

// One list of columns serves both ways: a TColumnReader fills the fields, a TColumnWriter collects
// them. The key is left out, since the database gives it and an update names it in its condition.
template <class Sheet, class Visitor>
static void HeaderColumns(Sheet &sheet, Visitor &column)
{
    column("NUMERO", sheet.number);
    column("CODIGO_CLIENTE", sheet.client);
    column("DESCRICAO", sheet.description);
    column("DATA_INICIO", sheet.started);
    column("DATA_FIM", sheet.ended);
    column("SITUACAO", sheet.state);
    column("SITUACAO_ANTERIOR", sheet.previousState);
    column("CONFERIDA", sheet.checked);
    column("MAO_OBRA", sheet.hasLabour);
    column("QUANTIDADE_MO", sheet.labourQuantity);
    column("VALOR", sheet.labourPrice.first);
    column("VALOR2", sheet.labourPrice.second);
}

template <class Line, class Visitor>
static void LineColumns(Line &line, Visitor &column)
{
    column("ID_ARTIGO", line.article);
    column("ID_LOTES_DUMP", line.batch);
    column("REFERENCIA", line.reference);
    column("DESCRICAO", line.description);
    column("QUANTIDADE", line.quantity);
}

TWorkSheet NewWorkSheet()
{
    const QDate today = ServerNow().date();
    const qint64 last = LastYearNumber(TNumbered::WorkSheets, ClientType::WorkSheet, today.year());
    // When last is not above year * NumbersInSeries, the first number of this year's series is
    // proposed, otherwise last + 1. Nothing is reserved here: Begin draws the number again when
    // the sheet is stored.
    return {.number = std::max(last, today.year() * NumbersInSeries) + 1, .started = today};
}

std::optional<TWorkSheet> LoadWorkSheet(int code)
{
    const TParams key{{"FOLHA", code}};
    const auto row = ReadRow("SELECT * FROM OBRAS WHERE CODIGO_FOLHA_OBRA = :FOLHA", key);
    if (!row)
        return {};
    TWorkSheet sheet{.code = code};
    const TColumnReader header(*row);
    HeaderColumns(sheet, header);
    // The fixed order matters for more than display: operator== compares the lines in sequence, so
    // another order would look like a change made elsewhere.
    ForEachRow("SELECT * FROM OBRAS_REGISTOS WHERE CODIGO_FOLHA_OBRA = :FOLHA ORDER BY CODIGO_LINHA_OBRA", key,
               [&sheet](const TRow &line) {
                   const TColumnReader reader(line);
                   LineColumns(sheet.lines.emplace_back(TWorkSheetLine{.code = line.Int(LineKey)}), reader);
               });
    return sheet;
}

static void TakeStep(TWorkSheet &sheet, TSheetStep step, const QDate &today)
{
    if (step == TSheetStep::Save && !sheet.checked)
        return;
    sheet.previousState = sheet.state;
    if (step == TSheetStep::Reopen) {
        sheet.state = WorkSheetState::Open;
        sheet.ended = {};
        // IsEditable asks for an open sheet without the check. Were it left on, the reopened sheet
        // could not be edited, and the next save would close it again.
        sheet.checked = false;
    } else {
        sheet.state = step == TSheetStep::Cancel ? WorkSheetState::Cancelled : WorkSheetState::Closed;
        sheet.ended = today;
    }
}

static void WriteHeader(TWorkSheet &sheet)
{
    // Without labour, a quantity or price left from before would still be stored with the sheet.
    if (!sheet.hasLabour) {
        sheet.labourQuantity = 0;
        sheet.labourPrice = {};
    }
    TColumnWriter header;
    HeaderColumns(sheet, header);
    if (!sheet.IsNew())
        return UpdateRow("OBRAS", {{SheetKey, sheet.code}}, header.columns);
    header.columns.Add({{"ID_EMPRESA", CurrentCompanyId()}, {"ID_UTILIZADOR", CurrentUserCode()}});
    sheet.code = InsertRow("OBRAS", header.columns, SheetKey);
}

// Stored lines keep their codes, by which documents name them.
static void WriteLines(const TWorkSheet &sheet, const TWorkSheet &loaded)
{
    std::set<int> kept;
    for (const TWorkSheetLine &line : sheet.lines) {
        if (line.IsBlank())
            continue;
        TColumnWriter row;
        LineColumns(line, row);
        if (line.article == 0)
            row.columns.Set("ID_ARTIGO", {});
        if (line.code == 0) {
            row.columns.Add({{SheetKey, sheet.code}, {"ID_EMPRESA", CurrentCompanyId()}});
            InsertRow("OBRAS_REGISTOS", row.columns);
        } else if (std::ranges::find(loaded.lines, line) == loaded.lines.end()) {
            UpdateRow("OBRAS_REGISTOS", {{LineKey, line.code}}, row.columns);
        }
        kept.insert(line.code);
    }
    for (const TWorkSheetLine &line : loaded.lines) {
        if (!kept.contains(line.code))
            DeleteRow("OBRAS_REGISTOS", {{LineKey, line.code}});
    }
}

static TVerdict Begin(TWorkSheet &sheet, const QDate &today)
{
    const auto number = NextYearNumber(TNumbered::WorkSheets, ClientType::WorkSheet, today.year());
    if (!number)
        return TRefusal{"Esgotaram-se os números de folha de obra deste ano."};
    sheet.number = *number;
    sheet.started = today;
    sheet.labourQuantity = std::abs(sheet.labourQuantity);
    return {};
}

static TVerdict CheckUnchanged(const TWorkSheet &loaded)
{
    // A sheet deleted meanwhile loads as nothing, which is unequal too.
    if (LoadWorkSheet(loaded.code) == loaded)
        return {};
    return TRefusal{
        "A folha de obra foi alterada noutro posto desde que foi aberta.\r\r"
        "Cancele e volte a abri-la."};
}

// Those that the stored sheet does not name yet.
static std::vector<TNamedRecord> NamedAnew(const TWorkSheet &sheet, const TWorkSheet &loaded, const QString &clientName)
{
    std::vector<TNamedRecord> named;
    if (sheet.client != loaded.client)
        named.push_back({TNamedRecord::Client, sheet.client, clientName, "FlatButton1"});
    // The row counts blank lines too, so it is the line's place in the list being edited. An
    // article that some loaded line already names is passed over, even if it now stands on another
    // line.
    for (int row = 0; const TWorkSheetLine &line : sheet.lines) {
        if (line.article != 0 && std::ranges::count(loaded.lines, line.article, &TWorkSheetLine::article) == 0)
            named.push_back({TNamedRecord::Article, line.article, line.description, "DbGridDump", row});
        ++row;
    }
    return named;
}

TVerdict StoreWorkSheet(TWorkSheet &sheet, const TWorkSheet &loaded, TSheetStep step,
                        std::optional<TWorkSheet> *unconfirmed, const QString &clientName)
{
    if (sheet.client == 0)
        return TRefusal{"Indicar Cliente", "FlatButton1"};
    const bool closes = step == TSheetStep::Close || (step == TSheetStep::Save && sheet.checked);
    if (closes && sheet.hasLabour && sheet.labourQuantity == 0 && sheet.labourPrice.first != 0)
        return TRefusal{
            "A mão de obra tem valor mas não tem quantidade, e assim não seria cobrada.\r\r"
            "Indique a quantidade (1 para um preço fixo), ou tire o visto de \"Mão de obra\".",
            "edQuantidade"};
    TPostingLocks locks{.workSheets = {sheet.code}, .named = NamedAnew(sheet, loaded, clientName)};
    // A stored sheet keeps its number, so just a new one needs the numbering lock.
    if (sheet.IsNew())
        locks.numbering = {ClientType::WorkSheet};
    std::optional<TWorkSheet> none;
    std::optional<TWorkSheet> &before = unconfirmed ? *unconfirmed : none;
    return NotingUnconfirmed(before, [&](std::optional<TWorkSheet> &written) {
        const TVerdict refusal = RunPosting(locks, sheet, [&](TWorkSheet &copy, const QDateTime &now) -> TVerdict {
            written.reset();
            // Under the locks, which the lost connection holds until the server has finished with it.
            if (before && LoadWorkSheet(before->code) == before) {
                // The earlier attempt did reach the database, so its sheet is handed back and
                // nothing is written twice. As written stays empty, before is not reset below,
                // which is how this case differs from a fresh write.
                copy = *before;
                return {};
            }
            if (const TVerdict refusal = copy.IsNew() ? Begin(copy, now.date()) : CheckUnchanged(loaded))
                return refusal;
            TakeStep(copy, step, now.date());
            WriteHeader(copy);
            WriteLines(copy, loaded);
            // Read back, because new lines get their codes in the database. The result can serve
            // as the loaded sheet for the next save.
            copy = LoadWorkSheet(copy.code).value();
            written = copy;
            return {};
        });
        if (refusal || written)
            before.reset();
        return refusal;
    });
}
