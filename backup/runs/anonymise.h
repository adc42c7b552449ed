#pragma once

#include "platform/database/database.h"

// Takes out of a copy of the business database what outsiders must not see: who the clients, suppliers and users are,
// and every password and key. The copy is marked, so that no restore accepts it.
void AnonymiseDatabase(TDatabase &copy);
