#pragma once

#include "documents/print/docfields.h"
#include "documents/print/docprint.h"

// Printing and exporting a stored sales document or supplier order. One whose seal fails is refused.

// Stands for the template of a document that was printed without one.
inline constexpr int FixedLayoutId = -1;

TDocPrintResult PrintSale(int code, TAsk &ask, const TDocPrintRequest &request = {});

// A transport document should not travel without the tax authority's code.
bool ConfirmPrintWithoutCode(TAsk &ask);

// A PDF file in the session's temporary folder; none when the user was told why not. Raises EOutputError.
TExportedDoc ExportDocPDF(int code, TAsk &ask);

struct TNamedPDF
{
    QString fileName = {};
    QString displayName = {};  // under which it is offered
};
TNamedPDF ExportDocPDFNamed(int code, TAsk &ask);
