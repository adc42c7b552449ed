#pragma once

#include "platform/database/firebirdservices.h"

#include <QDir>
#include <QTemporaryDir>

// What a backup file of this computer makes, as a database that lives for as long as the object. A file made with bad
// intent harms nothing on the way, whatever code it brings: the process that restores it may open no other file.
class TConfinedCopy
{
public:
    enum TContent { Structure, Everything };
    // In a folder of its own in this place. Failures raise EDatabaseError.
    TConfinedCopy(TContent content, const QString &fileName, const TServiceReport &report = {},
                  const QString &place = QDir::tempPath());

    TDatabaseLogin Login() const { return {.database = m_folder.filePath("copia.fdb")}; }

private:
    void RequireRoom(bool done) const;
    void LimitEngine() const;
    // What the engine's tool had to say against it.
    QString Restore(const QString &fileName, const TServiceReport &report, const QStringList &options = {}) const;

    TContent m_content;
    QTemporaryDir m_folder;
};
