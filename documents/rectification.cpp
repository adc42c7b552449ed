/*
 * Finds what a company still has to declare under cash VAT, where the tax on a sale falls due when
 * it is paid or, at the latest, after twelve months. A rectification is the document that declares
 * the VAT of a sale left unpaid. The two lists therefore pass over what a rectification that is
 * not cancelled has already covered: one names unsettled sales, the other receipts that declared
 * nothing. All functions only read.
 */
#include "documents/rectification.h"

#include "documents/print/printtexts.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/period.h"

QDate RectifiedBefore(const QDate &today)
{
    // The day is added before the months are taken off, for the sake of leap years: 28-02-2025
    // gives 01-03-2024, so that a document of 29-02-2024 is included. The other way round it would
    // be left out.
    return today.addDays(1).addMonths(-12);
}

std::optional<qint64> RectificationOf(int docCode)
{
    // The rectification's lines point to the sale by DOC_ASS, so the search goes from the line to
    // its header.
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
            // Asked once for each document found, while the outer query is still being read.
            if (!RectificationOf(row.Int("CODIGO_DOCUMENTO")))
                names << DocTypeName(row.Int("CODIGO_TIPO")) + ' ' + FormatDocNumber(row.Large("NUMERO"));
        });
    return names;
}

QStringList ReceiptsLackingVAT()
{
    const TParams company{{"EMPRESA", CurrentCompanyId()}};
    const QString kinds = SQLList(SeriesKind::OfCashVAT);
    // Most companies have no such series, and many documents.
    if (!RowExists("SELECT 1 FROM DOC_SERIES WHERE SRS_ID_EMPRESA = :EMPRESA AND SRS_TIPO IN " + kinds, company))
        return {};
    // A payment line without a rate, for an amount other than 0, marks a receipt that declared
    // nothing. DISTINCT is needed because one receipt may pay several such sales. Document codes
    // stand for the order of time: a rectification with code 500 excuses receipt 510 but not
    // receipt 490.
    QStringList names;
    // A rectification has declared what was paid after it.
    ForEachRow(
        "SELECT DISTINCT R.CODIGO_DOCUMENTO, R.NUMERO, R.DATA_EMISSAO FROM DOC_CAB_CLI D"
        " JOIN DOC_DUMP_CLI P ON P.DOC_ASS = D.CODIGO_DOCUMENTO"
        " JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = P.CODIGO_DOCUMENTO + 0"
        " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN "
            + SQLList(ClientType::Owed) + " AND D.CODIGO_SUBTIPO IN " + kinds
            + " AND D.VALOR_IVA1 <> 0 AND P.IVA IS NULL AND P.SUB_TOTAL1 <> 0"
            + " AND R.CODIGO_TIPO + 0 = :RECIBO AND R.CODIGO_SUBTIPO = :NORMAL AND R.CODIGO_ESTADO <> :ANULADO"
            + " AND NOT EXISTS(SELECT 1 FROM DOC_DUMP_CLI L"
            + "  JOIN DOC_CAB_CLI T ON T.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO + 0"
            + "  WHERE L.DOC_ASS = D.CODIGO_DOCUMENTO AND T.CODIGO_TIPO + 0 = :RETIFICACAO"
            + "  AND T.CODIGO_ESTADO <> :ANULADO AND T.CODIGO_DOCUMENTO + 0 < R.CODIGO_DOCUMENTO)"
            + " ORDER BY R.CODIGO_DOCUMENTO",
        {{"EMPRESA", CurrentCompanyId()},
         {"RECIBO", ClientType::Receipt},
         {"NORMAL", SeriesKind::Normal},
         {"ANULADO", DocState::Cancelled},
         {"RETIFICACAO", ClientType::CashVATRectification}},
        [&names](const TRow &row) {
            names << DocTypeName(ClientType::Receipt) + ' ' + FormatDocNumber(row.Large("NUMERO")) + ", de "
                         + DateText(row.Date("DATA_EMISSAO"));
        });
    return names;
}
