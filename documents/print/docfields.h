#pragma once

#include "frame/ask.h"
#include "printing/templates.h"

// What sales, receipts and purchases share when they answer a print template: the walk through its passes and rows.
class TDocFields
{
public:
    explicit TDocFields(TAsk &ask) : m_ask(ask) {}
    virtual ~TDocFields() = default;

    void DocumEvPrn(const TTemplateCall &call, QVariant &value, QImage &image);
    // For as long as this object lives.
    TTemplateValueFnc OnValue();

protected:
    // Before a run: why the template cannot print this document, or an empty text.
    virtual QString Prepare(const TTemplateCall &call) = 0;
    virtual int RowCount() const = 0;
    // Empty for a field that it does not know. The row counts from 0, and may be past the last when there is none.
    virtual QString Text(const TTemplateCall &call, int row) = 0;
    virtual QImage Picture(const TTemplateCall &, int) { return {}; }

private:
    TAsk &m_ask;
    int m_row = 0;
};

// How one stored document is to be printed, and what came of it.
struct TDocPrintRequest
{
    bool ticket = false;  // on the receipt printer
    bool preview = true;  // when the template asks for it
    int templateId = 0;   // 0: the user chooses among several
};
struct TDocPrintResult
{
    int templateId = 0;  // 0: nothing was printed, and the user knows why
    bool unfit = false;  // the fault is this document's; others may still print
};
using TPrintDoc = std::function<TDocPrintResult(int code, const TDocPrintRequest &request)>;
