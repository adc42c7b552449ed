#pragma once

#include "printing/template/template.h"

// The program's own templates. A database keeps them under TTemplate::DefaultsCompany, and each company gets copies.
// Those of documents cannot be edited, since a change ends their validation: the user changes a duplicate.

// All of them, validated and not stored.
QList<TTemplate> DefaultTemplates();

// Stores them in a database that has none yet.
void InstallDefaultTemplates();

// Gives the current company the default template of each sub-type of the group, or of that one sub-type, for which it
// has no template, active or not.
void EnsureTemplates(TTemplateKind kind, quint32 group, std::optional<int> subType = {});
