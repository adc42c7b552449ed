#pragma once

#include <QString>

// What a power cut leaves at this moment of all that lies below a folder: files whose content nobody has waited for are
// empty, and those whose name has come since anybody waited for their folder are gone.
void CutPower(const QString &folder);
