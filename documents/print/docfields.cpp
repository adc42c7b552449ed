/*
 * Answers the calls of a print template for one document: a refusal or -1 before the run, the row
 * count at its start, then text and picture for the row last announced.
 */
#include "documents/print/docfields.h"

void TDocFields::DocumEvPrn(const TTemplateCall &call, QVariant &value, QImage &image)
{
    switch (call.pass) {
    case TTemplatePass::Before:
        if (const QString refusal = Prepare(call); !refusal.isEmpty()) {
            m_ask.Tell(refusal);
            value = -1;
        }
        break;
    case TTemplatePass::Start:
        m_row = 0;
        value = RowCount();
        break;
    // The template counts rows from 1 and m_row from 0: row 3 is kept as 2.
    case TTemplatePass::NextRow: m_row = value.toInt() - 1; break;
    case TTemplatePass::Value:
        value = Text(call, m_row);
        image = Picture(call, m_row);
        break;
    case TTemplatePass::End:
    case TTemplatePass::After: break;
    }
}

TTemplateValueFnc TDocFields::OnValue()
{
    return [this](const TTemplateCall &call, QVariant &value, QImage &image) { DocumEvPrn(call, value, image); };
}
