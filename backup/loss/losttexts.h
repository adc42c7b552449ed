#pragma once

#include <QMap>

struct TDatabaseLogin;

// Damage may take a row's text or image and leave the row, which then nobody can open. In data that a repair has left
// this empties such columns, and answers the number of rows by table.
QMap<QString, int> EmptyUnreadableTexts(const TDatabaseLogin &repaired);
