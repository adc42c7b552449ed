#pragma once

#include "printing/template/template.h"

// Tax documents are printed only with templates that the maker has seen: those whose stored code is their fingerprint.
// Anyone can compute that, so a template from outside gets its code here, and only by the maker's signature.

// Of what the template prints. Its ids, name, owner, sub-type, printer and copies do not count, so that a copy and a
// user's choice of printer keep the validation.
QString TemplateFingerprint(const TTemplate &checked);

bool IsTemplateValidated(const TTemplate &checked);
// False also when there is no such template.
bool IsTemplateValidated(int templateId);

// What the maker signs of a template that he has validated. The signature comes as the code of the template's file.
QByteArray SignedTemplateText(const TTemplate &checked);
// The public half of the maker's key, as Base64.
inline constexpr char MakerKeySetting[] = "Produtor/ChaveModelos";
bool IsSignedByMaker(const TTemplate &received);
// Gives the template its fingerprint as code when the maker has signed it, or the database has one like it that is
// validated. Otherwise it has none.
void AcceptValidation(TTemplate &received);
