#pragma once

#include "platform/database/query.h"

#include <memory>

class TGrlEdicao;

// The rows of a list window from beginning to end, for work that goes through all of them: only the columns that the
// list shows, orders or totals, with the window's display formats. The window's own rows, which are read where somebody
// looks, stay where they are.
std::unique_ptr<TQuery> ReadListRows(const TGrlEdicao &list);
