#pragma once

#include "documents/docline.h"

// Which lines of a document belong together: the recycling taxes and notes of an article, the components under the
// title of a composition. Whoever makes lines ties them; stored ones are tied when they are loaded.

// The line knows its kind already.
void TieTo(TDocLine &line, TDocLine &owner);
// Whether documents note under the article what it is made of, by its card.
bool HasNotes(int article);
// Finds out what the lines of a document are, from their order and their DD_TXR_ID, which is still in ecoTax.
void TieStoredLines(std::vector<TDocLine> &rows, bool (*hasNotes)(int article) = HasNotes);
// DD_TXR_ID.
int StoredEcoTax(const TDocLine &line);

// The rows of all that belongs to the row, also by way of others; in ascending order.
std::vector<int> RowsUnder(const TDocLines &lines, int row);
// How many compositions the title sells. Without a quantity it is one, or one in each of those around it.
long double UnitsOf(const TDocLines &lines, int title);
// How many of the source's compositions the lines have taken: as many as their title says, where that fits them; 0
// where they have taken only parts.
long double UnitsTaken(const TDocLines &source, int title, const TDocLines &lines, long double said);
// The row of the line to which this one belongs, or -1.
int OwnerRow(const TDocLines &lines, int row);
// The row itself, or the title that has nothing to say without it.
int RowThatGoesWith(const TDocLines &lines, int row);
// Removes the row and all that belongs to it; with a composition's last component, the whole.
void RemoveLine(TDocLines &lines, int row);
// Parts a quantity off the row, with its recycling taxes and serial numbers, into a row above it. The sum stays as it
// was, and a row that has no more stays whole.
void PartLine(TDocLines &lines, int row, long double quantity);
// Drops the rows without a text, and what belongs to them. A composition without a title still sells its components.
void DropBlankLines(TDocLines &lines);
// Components that came without their title are lines like any other.
void FreeOrphans(TDocLines &lines);
