#pragma once

class TGrlEdicao;

// Previews the rows of a list window as a table in the columns of its grid, with groups, subtotals and totals as its
// layout asks for them.
void PrintList(TGrlEdicao &list);
// Previews on one page what the list holds: totals, number of records, conditions and order.
void PrintSummary(TGrlEdicao &list);
