#pragma once

#include "taxfiles/saft/saftfile.h"

// Which documents stand in which section of a file.

enum class TSaftSection { SalesInvoices, MovementOfGoods, WorkingDocuments, Payments };
inline constexpr TSaftSection SaftSections[] = {TSaftSection::SalesInvoices, TSaftSection::MovementOfGoods,
                                                TSaftSection::WorkingDocuments, TSaftSection::Payments};

// Their codes, in the order of the file; none when the mode lacks the section.
std::vector<int> SaftDocCodes(const TSaftExport &what, TSaftSection section);

// Gives the clients that documents of the export name, and that were deleted, their cards again.
void RestoreMissingClients(const TSaftExport &what);
