#pragma once

#include "platform/database/database.h"

// Takes out of a copy of the business database what outsiders must not see: who the clients, suppliers and users are,
// and every password and key. The copy is marked, so that no restore accepts it.
void AnonymiseDatabase(TDatabase &copy);
// Its documents were changed on purpose. The mark alone would not tell: whoever changes a business's documents could
// set it, but nobody works under such user names.
bool IsAnonymised(TDatabase &data);
