#pragma once

class TGrlEdicao;

// Shows the selected totals under the grid, whenever the rows have been counted.
void AddTotalsLine(TGrlEdicao &list);
