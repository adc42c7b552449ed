/*
 * Lets print templates be designed for a list and filled from its rows. Templates are tied to a
 * list by a number derived from its view, and their fields by the field's number in the list.
 * While printing, the template engine calls back for the row count, for a move to a row and for
 * single values, and the answers come from the list's own data set, whose current row moves along.
 */
#include "screens/output/listtemplates.h"

#include "frame/data/sql.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "platform/files/pictures.h"
#include "printing/templates.h"
#include "screens/cards/filedata.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"

static const char *const Title = "Mapas & Etiquetas";

static quint32 GroupOf(const TGrlEdicao &list)
{
    // The id is read as hexadecimal, "1F" giving 31; text that is no such number gives 0.
    // Designing, counting and printing must all use this number to meet the same templates.
    return list.EditViewId().toUInt(nullptr, 16);
}

static QString TemplateKindOf(const TEditField &field)
{
    return field.IsNumber() ? "N" : field.type == TFieldType::Blob ? "I" : "C";
}

static TTemplateFields FieldsOf(const TGrlEdicao &list)
{
    static constexpr int LongestCaption = 50;
    TTemplateFields fields;
    for (int number = 1; number <= list.EditFields.size(); ++number) {
        // Field numbers start at 1. The number goes into the template field and comes back as
        // fieldId when a value is wanted, so sorting by caption below does not disturb it.
        const TEditField &field = list.EditField(number);
        if (field.InGrid())
            AddTemplateField(fields, field.caption.trimmed().left(LongestCaption), TemplateKindOf(field), number,
                             GetFieldWidth(list.QueryEdicao->FieldByName(field.name)));
    }
    // Captions that compare equal stay in the order of the list.
    std::stable_sort(fields.begin(), fields.end(), [](const TTemplateField &a, const TTemplateField &b) {
        return QString::localeAwareCompare(a.caption.toLower(), b.caption.toLower()) < 0;
    });
    return fields;
}

void DesignListTemplates(const TGrlEdicao &list)
{
    ExecCfgDoc({.fields = FieldsOf(list), .group = GroupOf(list), .title = Title});
}

namespace {

// The rows of a list as a template asks for them: the marked ones, or all.
class TTemplateRows
{
public:
    // The marked rows are taken once, so the count given at the start and the rows visited later
    // agree even if the marks change.
    explicit TTemplateRows(const TGrlEdicao &list)
        : m_list(list), m_rows(*list.QueryEdicao), m_marked(list.MarkedRows())
    {
    }

    void Answer(const TTemplateCall &call, QVariant &value, QImage &image) const
    {
        switch (call.pass) {
        case TTemplatePass::Start:
            // The count goes out through value; in NextRow the same parameter brings in the number
            // of the wanted row.
            value = qint64(m_marked.isEmpty() ? m_rows.RecordCount() : int(m_marked.size()));
            GoTo(1);
            break;
        case TTemplatePass::NextRow: GoTo(value.toInt()); break;
        case TTemplatePass::Value: Read(call.fieldId, value, image); break;
        case TTemplatePass::End: GoTo(1); break;
        default: break;
        }
    }

private:
    void GoTo(int number) const
    {
        const int count = m_marked.isEmpty() ? m_rows.RecordCount() : int(m_marked.size());
        // Numbers start at 1, rows at 0. With rows 4 and 9 marked, number 2 goes to row 9; with
        // none marked, to row 1. A number out of range, as any is when there are no rows, leaves
        // the current row as it is.
        if (number >= 1 && number <= count)
            m_rows.SetRow(m_marked.isEmpty() ? number - 1 : m_marked[number - 1]);
    }

    void Read(int fieldId, QVariant &value, QImage &image) const
    {
        // A template may be older than the fields of its list.
        if (fieldId < 1 || fieldId > m_list.EditFields.size())
            return;
        const TEditField &field = m_list.EditField(fieldId);
        if (field.type != TFieldType::Blob) {
            value = m_rows.DisplayText(field.name);
            return;
        }
        const QByteArray data = m_rows.Value(field.name).toByteArray();
        // Fields flagged FileData hold more than the bare picture, so their content is taken out
        // first.
        image = ReadPicture(field.flags & Fld::FileData ? FileDataContent(data) : data);
    }

    const TGrlEdicao &m_list;
    TListRows &m_rows;
    const QList<int> m_marked;
};

}  // namespace

void PrintListTemplate(TGrlEdicao &list)
{
    const quint32 group = GroupOf(list);
    // The group is compared as decimal text, although the view id was read as hexadecimal.
    const int active =
        TDatabase::Main()
            .Row(
                "SELECT COUNT(*) FROM CONFIG_IMPR_CAB WHERE CIC_ID_EMPRESA = :COMPANY AND CIC_ACTIVO = 'S'"
                " AND CIC_TIPO = 'D' AND CIC_SUBTIPO = 0 AND CIC_GRUPO = :GROUP_TEXT",
                {{"COMPANY", CurrentCompanyId()}, {"GROUP_TEXT", QString::number(group)}})
            ->first()
            .toInt();
    if (active == 0) {
        ShowGrlMessage(
            "Nenhum modelo, de impressão, ativo.\r\r"
            "Os modelos desta lista desenham-se em \"Config.\", \"Mapas & Etiquetas\". As etiquetas de artigos "
            "e de endereços, prontas a imprimir, estão no menu \"Mapas\", \"Diversos\".",
            GrlKind::Warning, gbOk, {.owner = &list});
        return;
    }
    const bool marked = !list.MarkedRows().isEmpty();
    // With several templates the choice among them takes the place of the question.
    const QString question = QString("Confirma imprimir registos") + (marked ? " marcados" : "") + "?";
    if (active == 1 && ShowGrlMessage(question, GrlKind::Confirmation, gbYes | gbNo, {.owner = &list}) != mrYes)
        return;
    // Lives until the function returns and so spans all moves of the current row made for
    // printing.
    const TListGrid::TPause pause(list.DBGridEdicao);
    const TTemplateRows rows(list);
    // The callback refers to the local rows, so it must not be called after PrintTemplateOpt has
    // returned.
    PrintTemplateOpt({.onValue = [&rows](const TTemplateCall &call, QVariant &value,
                                         QImage &image) { rows.Answer(call, value, image); },
                      .group = group,
                      .title = QString(Title) + (marked ? " (marcados)" : ""),
                      .options = {.exports = {.allowed = list.CanExport()}}});
}
