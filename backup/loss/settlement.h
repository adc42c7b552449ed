#pragma once

#include "frame/ask.h"

#include <functional>

// Tells of a pending loss, if there is one, and has a supervisor settle it. What he leaves open stays pending. After a
// repair he may prefer a backup; true when he has restored one, and the session has to start anew.
bool SettleLoss(TAsk &ask, const std::function<bool()> &restore);
