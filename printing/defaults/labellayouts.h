#pragma once

#include "printing/template/template.h"

// The program's own labels, for the sheets of A4 that every stationer sells.
TTemplate ClientLabels();
TTemplate SupplierLabels();
TTemplate ArticleLabels();
