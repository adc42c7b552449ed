#pragma once

#include "documents/docline.h"
#include "frame/ask.h"

// The quantities that a sale takes over from earlier documents and work sheets. For the work of a posting that has
// locked these.

// OBRAS.SITUACAO
namespace WorkSheetState {
inline constexpr char Open[] = "Em Aberto";
inline constexpr char Closed[] = "Fechada";
inline constexpr char PartlyImported[] = "Parcial.import.";
inline constexpr char Imported[] = "Importado";
inline constexpr char Cancelled[] = "Anulada";
}  // namespace WorkSheetState

// DOC_CAB_CLI.DCC_IMPORTED
inline QString ImportStateOf(bool anyTaken, bool anyOpen)
{
    return !anyTaken ? "N" : anyOpen ? "P" : "S";
}

// Whether a document, or minus a work sheet, has something left to take.
bool IsStillOpen(int associated);
// Refuses when a source is no longer as it was when the lines were taken, or when they take more than it has.
// Labour may be more than its work sheet notes: its line then learns how much does not come from there.
TVerdict CheckImports(TDocLines &lines);
// A document that is not owed is closed once all of it is taken.
void BookImports(const TDocLines &lines);
// It is open again when it gets something back, unless the tax authority's code has closed it too.
void UndoImports(const TDocLines &lines);
