#pragma once

#include "receivables/account/statement.h"

// In the preview, from which it is printed, exported or sent to the client. It has the window's columns; a statement of
// all documents has the balance among them, and begins with the one before.
void PreviewClientStatement(const TClientStatement &statement);
