#pragma once

#include "documents/clientdoc.h"

struct TTemplate;

// Of the signed types, these need few fields, and a template that follows another prints them as if unsigned.
bool IsSimpleSignedType(TClientType type);

// Why the template must not print this document; empty when it may. One that follows another need not show anything.
QString RefuseSaleTemplate(const TClientDoc &doc, const TTemplate &printed, bool chained);
