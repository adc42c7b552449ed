#pragma once

#include "printing/template/template.h"

// Templates in the database. A failure raises EDatabaseError; each routine writes all or nothing.

// With its items; empty when there is none of that id.
std::optional<TTemplate> LoadTemplate(int id);
// The templates of a company's group, of every sub-type and state, in the order of the lists. Without their items.
QList<TTemplate> ListTemplates(int company, TTemplateKind kind, quint32 group);
// Completes one of the list.
void LoadItems(TTemplate &listed);

// Writes the template with exactly these items. It and the items that have id 0 are new, and get their ids. The items
// of a new template are all new, so a copy is made by setting its id to 0.
void StoreTemplate(TTemplate &stored);
// With its items; templates that were chained to it no longer are.
void DeleteTemplate(int id);
