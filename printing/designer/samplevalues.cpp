/*
 * Builds a function that stands in for real data: it announces a number of rows, follows the row
 * being printed and answers fields with samples.
 */
#include "printing/designer/samplevalues.h"

#include "frame/forms/glyphs.h"
#include "platform/paper/barcode.h"

static constexpr int SampleRows = 3;

static void Answer(const TTemplateField &field, int row, QVariant &value, QImage &image)
{
    constexpr int PhotoSide = 160;
    if (field.kind == "IR")
        image = QrCodeImage("EXEMPLO");
    else if (field.kind == "I")
        image = GlyphPixmap("picture", PhotoSide, Qt::gray).toImage();
    else if (!field.samples.isEmpty())
        value = field.samples[row % field.samples.size()];
    else
        value = field.kind == "N" ? QString::number(row + 1) : field.caption;
}

TTemplateValueFnc SampleValues(const TTemplateFields &fields, const TTemplate &shown)
{
    // Three columns of labels give nine rows, which fill three lines.
    const int rows = shown.kind == TTemplateKind::PvcCards ? 1 : SampleRows * std::max(1, shown.columns);
    // The counter is shared: a lambda may not change what it captured by value, and copies of it
    // must count together.
    return [fields, rows, row = std::make_shared<int>()](const TTemplateCall &call, QVariant &value, QImage &image) {
        if (call.pass == TTemplatePass::Start) {
            *row = 0;
            value = rows;
        } else if (call.pass == TTemplatePass::NextRow) {
            *row = value.toInt() - 1;
        } else if (call.pass == TTemplatePass::Value) {
            if (const auto field = std::ranges::find(fields, call.fieldId, &TTemplateField::fieldId);
                field != fields.end())
                Answer(*field, *row, value, image);
        }
    };
}
