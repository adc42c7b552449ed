#pragma once

#include "documents/clientdoc.h"
#include "frame/ask.h"

// A document or a work sheet from which a sale takes lines.
struct TSourceDoc
{
    // A work sheet reads as a document with its number, client, start, description (as the client's reference) and
    // lines without prices. Its labour, if it has any, is the first of these and has the code TLineSource::Labour.
    TClientDoc doc;

    bool IsWorkSheet() const { return doc.type == ClientType::WorkSheet; }
    // As lines name it in DOC_ASS.
    int Associated() const { return IsWorkSheet() ? -doc.code : doc.code; }
};

// Nothing when it no longer exists.
std::optional<TSourceDoc> LoadSourceDoc(TClientType type, int code);

struct TSale;
class TLineAsk;
// Appends the sale's line for one of a work sheet's, at the article's price of today and with what comes with it.
// The caller has given the line its quantity and its link.
TVerdict AppendWorkSheetLine(TSale &sale, const TDocLine &sheetLine, TLineAsk &ask);
