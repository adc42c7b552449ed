#include "documents/rectification.h"

#include "frame/company/doctypes.h"
#include "frame/data/rows.h"

QDate RectifiedBefore(const QDate &today)
{
    return today.addDays(1).addMonths(-12);
}

std::optional<qint64> RectificationOf(int docCode)
{
    const auto row = ReadRow(
        "SELECT FIRST 1 R.NUMERO FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO + 0"
        " WHERE L.DOC_ASS = :DOC AND R.CODIGO_TIPO + 0 = :TIPO AND R.CODIGO_ESTADO <> :ANULADO",
        {{"DOC", docCode}, {"TIPO", ClientType::CashVATRectification}, {"ANULADO", DocState::Cancelled}});
    return row ? std::optional(row->Large("NUMERO")) : std::nullopt;
}
