#include "documents/rectification.h"

#include "documents/print/printtexts.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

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

QStringList DocsOwingVATWhenPaid()
{
    QStringList names;
    ForEachRow(
        "SELECT CODIGO_DOCUMENTO, CODIGO_TIPO, NUMERO FROM DOC_CAB_CLI WHERE ID_EMPRESA + 0 = :EMPRESA"
        " AND CODIGO_ESTADO IN "
            + SQLList(DocState::Unsettled) + " AND CODIGO_TIPO + 0 IN " + SQLList(ClientType::Owed)
            + " AND CODIGO_SUBTIPO IN " + SQLList(SeriesKind::OfCashVAT) + " ORDER BY CODIGO_DOCUMENTO",
        {{"EMPRESA", CurrentCompanyId()}}, [&names](const TRow &row) {
            if (!RectificationOf(row.Int("CODIGO_DOCUMENTO")))
                names << DocTypeName(row.Int("CODIGO_TIPO")) + ' ' + FormatDocNumber(row.Large("NUMERO"));
        });
    return names;
}
