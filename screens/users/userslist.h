#pragma once

#include <functional>

// The list of users: made, copied, changed, disconnected and deleted here. Users who stand on documents cannot be
// deleted and keep their name and login.
void ShowUsersList(const std::function<bool(int userCode)> &standsOnDocuments);
