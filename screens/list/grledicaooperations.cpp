/*
 * Here the toolbar and menu clicks do their work, on the rows of QueryEdicao and the marks of the
 * grid. Narrowing the list goes from btLocalizarClick through FoundAs, which turns the last search
 * into a condition, to EditConsulta and a new opening of the query. An export goes from the marked
 * rows and a chosen file name through ExportColumns to WriteRows, and counts as done once Finish
 * has run. Output errors are told here, while database errors pass on to Guarded, through which
 * the window runs these clicks.
 */
#include "frame/dialogs/filechooser.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/progress.h"
#include "platform/files/outputfile.h"
#include "printing/preview/grlimpres.h"
#include "screens/cards/filedata.h"
#include "screens/cards/grlfichas.h"
#include "screens/list/grlcfgedicao.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listreader.h"
#include "screens/list/listrows.h"
#include "screens/output/printedlist.h"
#include "screens/output/rowsfile.h"

#include <numeric>

// What a list does beside editing: finding, showing cells and cards, printing, exporting.

void TGrlEdicao::OnClose()
{
    // The query is closed just for a window that deletes itself. With KeepOpen, ShowModal has
    // cleared the attribute, and the rows stay for the next showing.
    SaveColumns();
    if (testAttribute(Qt::WA_DeleteOnClose))
        QueryEdicao->Close();
}

// Works on the current row and on m_findPlace as the last search left them. The places are built
// anew, so the index holds only while PlacesToFind keeps their order. A search that ran past the
// last place gets an empty one from value(), and the loop has nothing to try.
std::pair<QString, QString> TGrlEdicao::FoundAs(const QString &typed) const
{
    const TFindPlace place = PlacesToFind().value(m_findPlace);
    const auto has = [&](const QString &column, TTypedValue::Match match) {
        const TField &field = QueryEdicao->FieldByName(column);
        const auto value = TTypedValue::Read(field, typed, match);
        return value && value->Matches(QueryEdicao->Value(column));
    };
    for (const QString &column : place.columns) {
        if (!has(column, place.match))
            continue;
        const bool isText = QueryEdicao->FieldByName(column).IsText();
        if (place.match == TTypedValue::Contains)
            return {column, isText ? '*' + typed + '*' : typed};
        // A number that equals what was typed is asked for as it stands: 12 gives 12 in a row with
        // 12, but 12* in a row with 125. A text gets the asterisk even when it is equal.
        return {column, !isText && has(column, TTypedValue::Equal) ? typed : typed + '*'};
    }
    // Nothing was found, but a pattern may be meant. An empty list names what it was asked for.
    const QString column = PlacesToFind().value(0).columns.value(0);
    const bool begins = !column.isEmpty() && QueryEdicao->FieldByName(column).IsText() && !typed.contains('*');
    return {column, begins ? typed + '*' : typed};
}

// Leaves only the rows with a text: the one that was typed to find, or one that is asked for in the current column.
void TGrlEdicao::btLocalizarClick()
{
    const QString typed = m_find->text();
    bool filtered = false;
    QString field;
    if (typed.isEmpty()) {
        const int column = DBGridEdicao->CurrentColumn();
        field = column < 0 ? QString() : DBGridEdicao->Model()->Column(column).name;
        filtered = !field.isEmpty() && EditConsulta->FilterCons(field);
    } else if (FindsForCaller()) {
        // The caller finds it in another column.
        FindTyped(true);
        return;
    } else {
        // A running timer means that the current row still belongs to an earlier text. FoundAs
        // reads that row, so the search is made first.
        if (m_findLater.isActive()) {
            m_findLater.stop();
            FindTyped(false);
        }
        QString text;
        std::tie(field, text) = FoundAs(typed);
        filtered = !field.isEmpty() && EditConsulta->Filter(field, text, true);
    }
    if (filtered) {
        m_find->clear();
        // Remembered for btTodosClick, which drops just this condition when it has left the list
        // empty.
        m_sought = field;
        OpenEditQuery();
        EditLayoutName = LayoutChanged;
    }
    DBGridEdicao->setFocus();
}

// The cell gives just the column; the value is that of the query's current row. The menu passes
// the grid's current index, which is invalid when there is no current cell.
void TGrlEdicao::CellButtonClick(const QModelIndex &cell)
{
    if (!cell.isValid())
        return;
    const TEditField &field = EditField(DBGridEdicao->Model()->Column(cell.column()).fieldNo);
    if (!ShowFieldContent(field, QueryEdicao->Value(field.name), this))
        ShowGrlMessage("\"" + field.caption + "\" está vazio neste registo.", GrlKind::Information, gbOk,
                       {.owner = this});
    DBGridEdicao->setFocus();
}

void TGrlEdicao::btFichaClick()
{
    if (m_events.onCard) {
        m_events.onCard();
    } else {
        TGrlFichas card(*this);
        card.ShowModal();
    }
    DBGridEdicao->setFocus();
}

void TGrlEdicao::btConfigClick()
{
    if (!m_canConfigure)
        return;
    TGrlCfgEdicao dialog(*this);
    if (dialog.ExecCfgEd())
        ApplyShape();
    DBGridEdicao->setFocus();
}

void TGrlEdicao::btImprimClick()
{
    PrintList(*this);
}

void TGrlEdicao::btSumarioClick()
{
    PrintSummary(*this);
}

void TGrlEdicao::btCfgImpClick()
{
    GrlImpres->PrinterSetup(nullptr, this);
}

void TGrlEdicao::Imp_FichasClick()
{
    QList<int> rows = MarkedRows();
    const QString question = QString("Confirma imprimir fichas") + (rows.isEmpty() ? "" : " marcadas") + "?";
    if (ShowGrlMessage(question, GrlKind::Confirmation, gbYes | gbNo, {.owner = this}) != mrYes)
        return;
    // No marks mean all rows, which PrintCards gets by number: three records give 0, 1 and 2.
    if (rows.isEmpty()) {
        rows.resize(QueryEdicao->RecordCount());
        std::iota(rows.begin(), rows.end(), 0);
    }
    PrintCards(*this, rows);
}

// The columns of the grid as a file takes them. Pictures and files have no text and are left out.
static std::vector<TField> ExportColumns(const TGrlEdicao &list, const TRowsFormat &format)
{
    // At most so many of the rows already fetched are looked at, up to the first time after
    // midnight. A column without one is exported as plain dates; a null value counts as midnight.
    static constexpr int Sample = 200;
    std::vector<TField> columns;
    const TListRows &rows = *list.QueryEdicao;
    for (const TListColumn &shown : list.DBGridEdicao->Columns()) {
        const int index = rows.FieldIndex(shown.name);
        TField column = rows.Field(index);
        // Every date of the database could have a time; most are days.
        bool hasTime = false;
        for (int row = 0;
             column.type == TFieldType::DateTime && row < std::min(rows.FetchedCount(), Sample) && !hasTime; ++row)
            hasTime = rows.ValueAt(row, index).toTime().msecsSinceStartOfDay() > 0;
        if (column.type == TFieldType::DateTime && !hasTime)
            column.type = TFieldType::Date;
        if (column.type != TFieldType::Blob)
            columns.push_back(column);
    }
    // People find in a delimited file what the list shows. The other formats are for programs, which know the codes,
    // and give a column no more room than these need.
    if (format.kind != TRowsFormat::Delimited) {
        for (TField &column : columns) {
            if (column.IsText())
                column.displayFormat.clear();
            else if (column.IsNumber())
                column.displayFormat.remove('/');
        }
    }
    return columns;
}

// False when the user stopped it.
static bool WriteRows(TRowsFile &file, TDataSet &rows, const std::vector<TField> &columns, const QList<int> &marked,
                      int count)
{
    QList<int> fields;
    for (const TField &column : columns)
        fields << rows.FieldIndex(column.name);
    TProgress progress("A exportar dados...", {}, TProgress::CanCancel);
    // Rows may have come and gone since they were counted.
    for (int i = 0; marked.isEmpty() || i < marked.size(); ++i) {
        // With marks, i walks through the marked row numbers. Without them it is the row itself,
        // and the loop runs until no more rows can be fetched.
        const int row = marked.isEmpty() ? i : marked[i];
        if (row >= rows.FetchedCount())
            rows.FetchMore(1000);
        if (row >= rows.FetchedCount())
            break;
        QVariantList values;
        for (const int field : fields)
            values << rows.ValueAt(row, field);
        file.AddRow(values);
        // Row 50 of 200 gives 25. Rows that came after the counting would lead beyond 100, hence
        // the limit; the caller has ruled out a count of 0.
        progress.Step(int(std::min(100LL, (i + 1) * 100LL / count)));
        if (progress.Cancelled())
            return false;
    }
    return true;
}

void TGrlEdicao::Oper_ExportarDadosClick()
{
    const QList<int> marked = MarkedRows();
    const int count = marked.isEmpty() ? QueryEdicao->RecordCount() : int(marked.size());
    if (count == 0) {
        ShowGrlMessage("Nada a exportar!", GrlKind::Warning, gbOk, {.owner = this});
        return;
    }
    // The filters stand in the order of RowsFormats(), because the index that the dialog returns
    // picks the format below.
    QStringList filters;
    for (const TRowsFormat &format : RowsFormats())
        filters << format.filter;
    int chosen = 0;
    const QString fileName = ChooseFileToSave({.title = marked.isEmpty() ? "Exportar" : "Exportar marcados",
                                               .filter = filters.join(";;"),
                                               .path = QDateTime::currentDateTime().toString("'Exp'yyyyMMdd_HHmmss"),
                                               .filterIndex = &chosen,
                                               .owner = this});
    if (fileName.isEmpty())
        return;
    QString done = "Exportação cancelada. Nenhum ficheiro foi criado.";
    try {
        const std::vector<TField> columns = ExportColumns(*this, RowsFormats()[chosen]);
        const auto file = TRowsFile::Create(RowsFormats()[chosen], fileName, columns);
        // Marked row numbers are valid for QueryEdicao alone, so marked rows are taken from there;
        // all rows come from a query of their own.
        const std::unique_ptr<TQuery> all = marked.isEmpty() ? ReadListRows(*this) : nullptr;
        if (WriteRows(*file, all ? *all : *QueryEdicao, columns, marked, count)) {
            file->Finish();
            NoteExport();
            done = "Exportação concluída para:\r" + fileName;
            if (file->Changed() > 0)
                done += "\r\rValores que este formato não guarda por inteiro: " + QString::number(file->Changed());
        }
        ShowGrlMessage(done, GrlKind::Information, gbOk, {.owner = this});
    } catch (const EOutputError &error) {
        TellError(error.Text());
    }
    DBGridEdicao->setFocus();
}
