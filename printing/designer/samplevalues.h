#pragma once

#include "printing/template/template.h"
#include "printing/templates.h"

// Answers a template's fields with made-up values: a few lines of a document, or some rows of labels.
TTemplateValueFnc SampleValues(const TTemplateFields &fields, const TTemplate &shown);
