/*
 * Gives a new document its number, ATCUD and signature, or a text that says why it cannot be
 * issued. StampDoc first checks the data, the keys, the series and its registration, then takes
 * the next number from NextDocNumber and compares the end of the series with what TLastDocs has
 * noted. Only then does it sign and note the new document as the last. The caller must hold the
 * numbering lock throughout, or two documents could get the same number.
 */
#include "certification/docstamp.h"

#include "certification/keys.h"
#include "certification/lastdocs.h"
#include "certification/lostnumbers.h"
#include "certification/series.h"
#include "certification/signature.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"

static qint64 Prefix(int docType, int seriesId, const QDate &workDay)
{
    // Orders to suppliers are counted by year alone, with four digits: 2024.
    if (docType == ClientType::SupplierOrder)
        return workDay.year();
    const auto series =
        TDatabase::Main().Row("SELECT SRS_CODIGO FROM DOC_SERIES WHERE SRS_ID = :ID", {{"ID", seriesId}});
    if (!series)
        throw EDatabaseError(EDatabaseError::Other,
                             "Erro de configuração de série, contactar a Orvik. Impossível continuar.");
    // Two digits of the year, then two for the series: code 7 in 2024 gives 24 * 100 + 7 = 2407.
    return workDay.year() % 100 * 100 + series->first().toInt();
}

TDocNumber NextDocNumber(int docType, int seriesId, const QDate &workDay)
{
    // The number before the first one, which is itself never given out. With the six digits that
    // follow yyss, series 7 of 2024 starts from 2407000000 and its first document gets 2407000001.
    const qint64 first = Prefix(docType, seriesId, workDay) * NumbersInSeries;
    // Without the plan, a young database first looks up all documents of the type.
    const auto last = TDatabase::Main().Row(
        "SELECT FIRST 1 NUMERO, HASH FROM DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA"
        " AND CODIGO_TIPO = :TIPO AND DCC_SRS_ID = :SERIE"
        " AND NUMERO BETWEEN :PRIMEIRO AND :ULTIMO PLAN (DOC_CAB_CLI ORDER DOC_CAB_CLI_IDX4) ORDER BY NUMERO DESC",
        {{"EMPRESA", CurrentCompanyId()},
         {"TIPO", docType},
         {"SERIE", docType == ClientType::SupplierOrder ? 0 : seriesId},
         {"PRIMEIRO", first},
         {"ULTIMO", first + NumbersInSeries - 1}});
    // Orders to suppliers simply jump over numbers lost in a restore. For documents in a series,
    // where a gap is not allowed, StampDoc refuses instead.
    const qint64 lost = docType == ClientType::SupplierOrder ? LastLostNumber("DOC_CAB_CLI", docType, first) : 0;
    const qint64 number = std::max(last ? last->at(0).toLongLong() : first, lost) + 1;
    // Past the last number of the range the result is 0, as one more would run into the numbers of
    // the next series.
    return {.number = number < first + NumbersInSeries ? number : 0,
            .previousHash = last ? last->at(1).toString() : QString()};
}

TDocStamp StampDoc(const TDocToStamp &doc)
{
    // The number read below is only the next one while nobody else can number documents of this
    // type.
    RequireNumberingLock(doc.docType);
    // Total and date both go into the signed text, so a NaN, an infinity or an empty date must be
    // stopped before it.
    if (!std::isfinite(doc.total) || !doc.issueDate.isValid())
        return {.refusal = "O total ou a data do documento não são válidos."};
    // It would keep its series from any earlier date, and could not be cancelled before its day.
    if (doc.issueDate > doc.registered.date())
        return {.refusal = IssueDateAhead};
    const QString keyVersion = SigningKeyVersion();
    if (keyVersion.isEmpty())
        return {.refusal = KeysHaveChanged};
    // A form may have been open since before its series was withdrawn.
    const auto series =
        TDatabase::Main().Row("SELECT SRS_TIPO, SRS_ACTIVO FROM DOC_SERIES WHERE SRS_ID = :ID", {{"ID", doc.seriesId}});
    // Without a row the state counts as active, which lets orders to suppliers through. For other
    // types Prefix raises an error later if the series is missing.
    if (const QString state = series ? series->last().toString() : SeriesState::Active; state != SeriesState::Active)
        return {.refusal = state == SeriesState::Suspended ? SuspendedSeriesText()
                                                           : "A série foi inativada. Emitir o documento noutra série."};
    const TSeriesRegistration registration = FindSeriesRegistration(doc.docType, doc.seriesId, doc.registered.date());
    if (!registration.problem.isEmpty())
        return {.refusal = registration.problem};
    // The year comes from the day of registration, not of issue: a document dated 31 December 2024
    // but registered on 2 January 2025 gets a number that begins with 25.
    const TDocNumber next = NextDocNumber(doc.docType, doc.seriesId, doc.registered.date());
    if (next.number == 0)
        return {.refusal = "Não é possivel lançar mais documentos deste tipo com esta série."};
    // A series may have no gap, and may have been made active again, or made anew.
    if (next.number <= LastLostNumber("DOC_CAB_CLI", doc.docType, next.number))
        return {.refusal = "O número " + FormatDocNumber(next.number)
                           + " é de um documento que se perdeu num restauro, e não pode voltar a ser usado.\r\r"
                           + "Até ao fim do ano, emitir estes documentos noutra série."};

    // Orders to suppliers have no series, and nobody issues them twice to his profit.
    const bool inSeries = doc.docType != ClientType::SupplierOrder;
    TLastDocs lastDocs(doc.docType);
    // For documents in a series, next.number - 1 is exactly the last number in the database,
    // because NextDocNumber skips none for them. In a new series it is the start of the range,
    // with an empty signature.
    if (inSeries && !lastDocs.Compare(doc.seriesId, next.number - 1, next.previousHash).asLeft)
        return {.refusal =
                    "O último documento desta série desapareceu da base de dados, ou foi alterado fora do programa."
                    " Para que nenhum número se repita, a série não pode continuar assim.\r\r"
                    "Um supervisor tem de decidir o que fazer com ela. A pergunta é-lhe feita ao entrar no"
                    " programa: se já entrou, tem de sair e voltar a entrar."};

    TDocStamp stamp{.number = next.number, .registrationId = registration.id};
    stamp.seriesKind = series ? series->first().toInt() : 0;
    stamp.atcud = BuildATCUD(registration, FormatDocNumber(next.number));
    if (IsSignedDocType(doc.docType)) {
        // The previous signature is part of the signed text, so each document is tied to the one
        // before it.
        stamp.hash = SignDocHash(SignatureText({.docType = doc.docType,
                                                .number = next.number,
                                                .issueDate = doc.issueDate,
                                                .registered = doc.registered,
                                                .total = doc.total,
                                                .previousHash = next.previousHash}));
        stamp.hashControl = keyVersion;
    }
    // Replaces the plain key version set above: version 1 and a copy of "FTM A/123" give "1-FTM
    // A/123".
    if (IsCopySeries(stamp.seriesKind))
        stamp.hashControl = keyVersion + '-' + doc.copyOf;
    // Comes after every possible refusal, so a refused document does not change what is noted for
    // the series.
    if (inSeries) {
        lastDocs.Note(doc.seriesId, stamp.number, stamp.hash);
        lastDocs.Store();
    }
    return stamp;
}
