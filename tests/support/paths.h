#pragma once

#include <QString>

// A file or folder of the project, and of the build that runs.
QString SourcePath(const QString &name);
QString BuildPath(const QString &name);
