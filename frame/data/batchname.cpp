#include "frame/data/batchname.h"

// In place of an article's first batch (N) comes the one that is first in the order, and so on.
QString BatchesInOrder(const QString &articles, bool onlyActive)
{
    const auto active = [onlyActive](const char *batch) {
        return onlyActive ? QString(" AND %1.ACTIVO = 'S'").arg(batch) : QString();
    };
    return " LEFT JOIN LOTES_DUMP N ON N.ID_ARTIGO = " + articles + ".ID_ARTIGO" + active("N")
           + " LEFT JOIN LOTES_DUMP L ON L.ID_LOTES_DUMP = (SELECT FIRST 1 SKIP ((SELECT COUNT(*) FROM LOTES_DUMP M"
           + " WHERE M.ID_ARTIGO = N.ID_ARTIGO AND M.ID_LOTES_DUMP + 0 < N.ID_LOTES_DUMP" + active("M")
           + ")) L.ID_LOTES_DUMP FROM LOTES_DUMP L WHERE L.ID_ARTIGO = N.ID_ARTIGO" + active("L") + " ORDER BY "
           + BatchOrder + ")";
}
