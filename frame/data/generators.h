#pragma once

#include "platform/database/database.h"

#include <vector>

// A key that a trigger draws from a generator.
struct TGeneratedKey
{
    QString table;
    QString column;
    QString generator;
};
std::vector<TGeneratedKey> GeneratedKeys(TDatabase &database);

// So that none stays below a key that is in use, where it would give that again.
void RaiseGenerators(TDatabase &database = TDatabase::Main());
