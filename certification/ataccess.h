#pragma once

#include "frame/data/appprops.h"
#include "platform/database/database.h"

#include <memory>

// What every communication with the tax authority's web services needs.

struct TATCredentials
{
    QString taxNumber = {};
    QString user = {};  // tax number and sub-user
    QString password = {};
    QString problem = {};  // what the company's settings lack; empty when all is there
};
TATCredentials ObterCredenciaisAT();
// The password as the company's row keeps it. One from older data, under a key of its own, is read as long as that key
// stands in the key file "senha-at-antiga".
QString EncipherATPassword(const QString &password);

// Keeps other workstations from the same kind of work for as long as the answer lives. Null when one of them is at it.
[[nodiscard]] std::unique_ptr<TRowLock> BloquearComunicacao(const QString &name, int owner = AppPropOwner::Everybody);
inline constexpr char LockedElsewhere[] = "Operação já está a ser executada em outro posto.\r\rImpossível continuar.";
