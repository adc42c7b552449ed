#pragma once

#include "frame/data/rows.h"

// The program's routines know one database only. While this lives it is another.
class TMainElsewhere
{
public:
    explicit TMainElsewhere(const TDatabaseLogin &elsewhere);
    ~TMainElsewhere() { Return(); }
    TMainElsewhere(const TMainElsewhere &) = delete;
    TMainElsewhere &operator=(const TMainElsewhere &) = delete;

private:
    void Return() noexcept;

    TDatabase m_business;  // keeps the file for this program, and shows other workstations that somebody is at work
    std::vector<TRow> m_sessionValues;
    int m_company;
};
