/*
 * Prints labels for the rows of a list, as many of a row as its NUM_ETIQS says. SetLabelButtons
 * hangs three actions on the list: one stores that number, one opens the template designer, one
 * prints. Printing builds a TLabelRun, which queries the list's rows again and keeps running
 * totals of their counts. The template then drives the run through its passes: it gets the total,
 * moves by label number and reads fields by id. The barcode check moves the same row position, so
 * the Start pass goes back to label 1.
 */
#include "masterdata/cards/labelmode.h"

#include "frame/data/sql.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/mask.h"
#include "printing/fields/labelbarcode.h"
#include "printing/fields/postalline.h"
#include "printing/template/template.h"
#include "printing/templates.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"

TLabelField PostalLineLabelField()
{
    // Column and mask stay empty because the text is made from two columns; the query behind the
    // labels must supply both.
    return {PostalLineField, "Código Postal e Localidade", "C", 150, {}, {}, [](const TDataSet &row) {
                return PostalLine(row.Value("CODIGO_POSTAL").toString(), row.Value("LOCALIDADE").toString());
            }};
}

TLabelRun::TLabelRun(const TGrlEdicao &list, const TLabelSet &labels) : m_fields(labels.fields)
{
    TListSelect select = list.QueryEdicao->GetSelect();
    select.where.And({"NUM_ETIQS > 0"});
    m_rows.Open(select.Rows(), select.where.params);
    // Count() is the total so far, so counts of 2, 1 and 3 are kept as 2, 3 and 6. The filter on
    // NUM_ETIQS leaves out rows without labels, which keeps the totals strictly rising, as the
    // binary search in GoTo needs.
    for (; !m_rows.Eof(); m_rows.Next())
        m_lastLabels.push_back(Count() + m_rows.Value("NUM_ETIQS").toInt());
}

void TLabelRun::GoTo(qint64 label)
{
    // The first total that reaches the label marks its row: with totals 2, 3 and 6, label 3 is in
    // the second row and label 4 in the third. A number outside 1..Count() leaves the position as
    // it was.
    if (label >= 1 && label <= Count())
        m_rows.SetRow(int(std::ranges::lower_bound(m_lastLabels, label) - m_lastLabels.begin()));
}

void TLabelRun::Answer(const TTemplateCall &call, QVariant &value, QImage &image)
{
    switch (call.pass) {
    case TTemplatePass::Start:
        value = Count();
        GoTo(1);
        break;
    // Here value brings a label number in, whereas in the Start pass it takes the total out.
    case TTemplatePass::NextRow: GoTo(value.toLongLong()); break;
    case TTemplatePass::Value: Read(call.fieldId, value, image); break;
    case TTemplatePass::End: GoTo(1); break;
    default: break;
    }
}

void TLabelRun::Read(int fieldId, QVariant &value, QImage &image) const
{
    const auto field = std::ranges::find(m_fields, fieldId, &TLabelField::id);
    if (field == m_fields.end())
        return;
    // A field's function goes before its column. An unknown id or an invalid result leaves value
    // and image untouched, and a picture fills only image.
    const QVariant read = field->value ? field->value(m_rows) : m_rows.Value(field->column);
    if (read.typeId() == QMetaType::QImage)
        image = read.value<QImage>();
    else if (read.isValid())
        value = field->mask.isEmpty() ? read.toString() : FormatMask(field->mask, read.toDouble());
}

QString TLabelRun::RowName() const
{
    // Rows are named by REFERENCIA if the set has a field on that column, otherwise by NOME, so
    // the list's query has to contain the one that applies.
    const bool ofArticles = std::ranges::count(m_fields, "REFERENCIA", &TLabelField::column) != 0;
    return m_rows.Value(ofArticles ? "REFERENCIA" : "NOME").toString();
}

QStringList TLabelRun::BarcodeObstacles(const TTemplate &printed)
{
    QStringList obstacles;
    for (const TTemplateItem &item : printed.items) {
        if (!item.active || !item.IsField() || item.fontName.compare(BarcodeFont, Qt::CaseInsensitive) != 0)
            continue;
        const bool fixed = item.sizing != TTemplateItem::Automatic;
        // A row's labels are alike, so going to the last label of each row checks the row once,
        // however many labels it has.
        for (const qint64 label : m_lastLabels) {
            GoTo(label);
            QVariant value;
            QImage none;
            Read(item.fieldId, value, none);
            const QString text = value.toString().trimmed().remove('*');
            // An item that sizes itself has no fixed box to fit into, so the largest double stands
            // in for its width.
            const QString obstacle = BarcodeObstacle(text, BarcodeKindOf(text),
                                                     fixed ? item.box.width() : std::numeric_limits<double>::max());
            if (text.isEmpty())
                obstacles << RowName() + ": não tem a referência que o modelo põe em código de barras";
            else if (!obstacle.isEmpty())
                obstacles << text + ": " + obstacle;
        }
    }
    // Two barcode items on one template, or two rows with the same text, can give the same line
    // twice.
    obstacles.removeDuplicates();
    return obstacles;
}

static bool ConfirmBarcodes(TGrlEdicao &list, const QStringList &obstacles)
{
    return obstacles.isEmpty()
           || TWindowAsk(&list).Confirm("Estas etiquetas saem sem código de barras que se possa ler:\r\r"
                                            + obstacles.join('\r') + "\r\rConfirma a impressão de etiquetas?",
                                        TAsk::Preset::No);
}

static void PrintLabels(TGrlEdicao &list, const TLabelSet &labels)
{
    TLabelRun run(list, labels);
    if (run.Count() == 0) {
        ShowGrlMessage(
            "Nada a imprimir\r\rIndicar primeiro, em \"Nº Etiq.\", quantas etiquetas se querem de cada registo.",
            GrlKind::Warning, gbOk, {.owner = &list});
        return;
    }
    // The callback holds run and list by reference, so it may be called only while this function
    // is running. The Before pass is handled here and not in TLabelRun because its question needs
    // the list as owner; a refusal is answered with -1.
    PrintTemplateOpt({.kind = TTemplateKind::Labels,
                      .onValue =
                          [&](const TTemplateCall &call, QVariant &value, QImage &image) {
                              if (call.pass != TTemplatePass::Before)
                                  run.Answer(call, value, image);
                              else if (!ConfirmBarcodes(list, run.BarcodeObstacles(*call.printed)))
                                  value = -1;
                          },
                      .group = labels.group,
                      .title = labels.title,
                      .options = {.exports = {.allowed = list.CanExport()}}});
}

static void DesignLabels(const TLabelSet &labels)
{
    TTemplateFields fields;
    for (const TLabelField &field : labels.fields)
        AddTemplateField(fields, field.caption, field.kind, field.id, field.size);
    ExecCfgDoc({.kind = TTemplateKind::Labels,
                .fields = fields,
                .group = labels.group,
                .title = labels.designTitle.isEmpty() ? labels.title : labels.designTitle});
}

static void StoreLabelCount(TGrlEdicao &list, int count)
{
    TListRows &rows = *list.QueryEdicao;
    const int current = rows.Row();
    const QList<int> marked = list.MarkedRows();
    const TWaitCursor wait;
    const TListGrid::TPause pause(list.DBGridEdicao);
    // The keys are collected while walking the rows, and the updates follow once the current row
    // is restored. The added condition on NUM_ETIQS spares rows that already hold this count.
    QList<TCondition> keys;
    for (const int row : marked.isEmpty() ? QList{current} : marked) {
        rows.SetRow(row);
        keys << rows.RowKey().And({"NUM_ETIQS <> :ETIQUETAS", {{"ETIQUETAS", count}}});
    }
    rows.SetRow(current);
    TTransaction transaction;
    for (const TCondition &key : keys)
        ExecSQL("UPDATE " + list.EditTable + " SET NUM_ETIQS = :ETIQUETAS WHERE " + key.sql, key.params);
    transaction.Commit();
}

static void AskLabelCount(TGrlEdicao &list)
{
    QString count = "1";
    if (list.QueryEdicao->IsEmpty() || GrlInputBox("Nº de etiquetas a imprimir:", count, {.owner = &list}) != mrOk)
        return;
    // Text that is no number becomes 0, and a count of 0 takes the rows out of the next print run.
    StoreLabelCount(list, count.toInt());
    list.btRelerClick();
}

void SetLabelButtons(TGrlEdicao &list, const TLabelSet &labels)
{
    // The set is copied into the actions, so the caller's may go away; the list is held by
    // reference and must outlive its buttons.
    list.SetAuxButton({1, "&Imprimir", [&list, labels] { PrintLabels(list, labels); }, ResGlyph("print"), "Imprimir"});
    list.SetAuxButton(
        {2, "Conf.I&mp", [labels] { DesignLabels(labels); }, ResGlyph("template"), "Configurar Impressão"});
    list.SetAuxButton(
        {3, "&Nº Etiq.", [&list] { AskLabelCount(list); }, ResGlyph("label"), "Nº de etiquetas a imprimir", true});
}
