#pragma once

#include "frame/values/period.h"

class QWidget;

// The sales of a period as its audit file would hold them, without what was cancelled.

enum class TSaftAnalysis { Clients, Articles, Documents, ClientsABC, ArticlesABC };
void ShowSaftAnalysis(TSaftAnalysis analysis, const TPeriod &period, QWidget *owner);
// Its rows, with the company as :EMPRESA.
QString SaftAnalysisStatement(TSaftAnalysis analysis, const TPeriod &period);

// Pieces of statements over a header D and its line L.
QString SalesTypes();
// -1 for a credit note, else 1.
QString CreditSign();
QString LineValue();
