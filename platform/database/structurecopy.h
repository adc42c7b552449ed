#pragma once

#include "platform/database/firebirdservices.h"

#include <QTemporaryDir>

// What a backup file of this computer would make, without its rows, as a database that lives for as long as the object.
// A file made with bad intent cannot act on the way: where there are no rows nothing is computed, and the process that
// reads it may write to no other file.
class TStructureCopy
{
public:
    // Failures raise EDatabaseError.
    explicit TStructureCopy(const QString &fileName, const TServiceReport &report = {});

    TDatabaseLogin Login() const { return {.database = m_folder.filePath("estrutura.fdb")}; }

private:
    void RequireRoom(bool done) const;
    void LimitEngine() const;
    // What the engine's tool had to say against it.
    QString Restore(const QString &fileName, const TServiceReport &report, const QStringList &options = {}) const;

    QTemporaryDir m_folder;
};
