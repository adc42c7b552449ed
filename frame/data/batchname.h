#pragma once

#include <QString>

// The text by which a batch is known, in a query that calls its row L. Its reference comes first, since several batches
// of an article may have the same properties, or none.
inline constexpr char BatchName[] = "TRIM(COALESCE(L.REFERENCIA_LOTE, '') || ' ' || COALESCE(L.LOTE_ALL, ''))";

// The text of a batch that has no properties.
inline constexpr char PlainBatchText[] = "Lote Firme";

// What L has to be ordered by for a user who takes the first: of those that hold something, the one that expires first
// and has not yet.
inline constexpr char BatchOrder[] =
    "IIF(L.LOTE_QTD > 0, IIF(L.LOTE_VAL8 < CAST('TODAY' AS TIMESTAMP), 1, 0), 2), IIF(L.LOTE_ALL = 'Lote Firme', 1, 0),"
    " L.LOTE_VAL8 NULLS LAST, L.ID_LOTES_DUMP";

// Joins the batches L of each article in that order, for a list that is sorted by its articles alone: these come by an
// index, of which a second order would make a sort.
QString BatchesInOrder(const QString &articles, bool onlyActive);
