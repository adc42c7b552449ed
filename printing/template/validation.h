#pragma once

#include "printing/template/template.h"

// Tax documents are printed only with templates that the maker has seen: those whose stored code is their fingerprint.

// Of what the template prints. Its ids, name, owner, sub-type, printer and copies do not count, so that a copy, an
// import and a user's choice of printer keep the validation.
QString TemplateFingerprint(const TTemplate &checked);

bool IsTemplateValidated(const TTemplate &checked);
// False also when there is no such template.
bool IsTemplateValidated(int templateId);
