#pragma once

#include "printing/templates.h"

// What the designer needs for the page or ticket templates of sales, purchases, receipts or rectifications (see
// TemplateGroup).
TTemplateDesign DocumentDesign(quint32 group, TTemplateKind kind);
