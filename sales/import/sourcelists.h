#pragma once

#include "sales/import/orderproposal.h"
#include "sales/import/sourcekinds.h"

// The lists in which the user chooses what a sale is filled from. The answer is empty when he gives up.

// The marked documents or work sheets, or the current one. These in the order in which they were marked.
QList<int> ChooseDocsToImport(const TSale &sale, const TSourceKind &kind, QWidget *owner);
QList<int> ChooseDocsToDuplicate(const TSale &sale, const TSourceKind &kind, QWidget *owner);

// As TImportAsk::ChooseLines.
std::optional<QList<int>> ChooseSourceLines(const TSourceDoc &source, QWidget *owner);

std::vector<TProposedLine> ChooseMissingArticles(const TClientDoc &order, QWidget *owner);
