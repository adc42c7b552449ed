#pragma once

#include "tests/support/firebirdserver.h"

#include <array>
#include <functional>

// Two workstations, each a process of its own, that go for the same thing at the same moment. While it lives, the
// test's own connection is to their server too.
class TTwoWorkstations
{
public:
    // With a copy of this database. Each runs the disabled test of that name, which calls ObeyOrders.
    TTwoWorkstations(const QString &databaseFile, const QString &workstationTest);
    ~TTwoWorkstations();

    // What the two say, in alphabetical order and parted by "|".
    std::string Race(const QString &firstOrder, const QString &secondOrder);

private:
    std::string Tell(const std::array<QString, 2> &lines);

    TFirebirdServer m_server;
    std::array<QProcess, 2> m_workstations;
};

// In a workstation, before anything else.
void ConnectWorkstation();
// Prepares each order, waits until the other workstation has too, and carries it out. The deed answers what it says.
using TDeedOfWorkstation = std::function<QString()>;
void ObeyOrders(const std::function<TDeedOfWorkstation(const QString &order)> &prepare);
