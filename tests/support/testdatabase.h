#pragma once

#include "platform/database/database.h"

// A business database of its own for each test, with a company that may issue documents. TDatabase::Main() is
// connected to it until the object goes; then the file goes too.
class TTestDatabase
{
public:
    TTestDatabase();
    ~TTestDatabase();
    TTestDatabase(const TTestDatabase &) = delete;
    TTestDatabase &operator=(const TTestDatabase &) = delete;

    const QString &Path() const { return m_path; }
    // For a second workstation on the same file, or a process of its own.
    TDatabaseLogin Login() const { return {.database = m_path}; }

private:
    QString m_path;
};
