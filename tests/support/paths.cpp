/*
 * Puts a name behind a folder that is fixed at compile time.
 */
#include "tests/support/paths.h"

QString SourcePath(const QString &name)
{
    return QStringLiteral(SOURCE_DIR "/") + name;
}

QString BuildPath(const QString &name)
{
    return QStringLiteral(BUILD_DIR "/") + name;
}
