#pragma once

// The text by which a batch is known, in a query that calls its row L. Its reference comes first, since several batches
// of an article may have the same properties, or none.
inline constexpr char BatchName[] = "TRIM(COALESCE(L.REFERENCIA_LOTE, '') || ' ' || COALESCE(L.LOTE_ALL, ''))";
