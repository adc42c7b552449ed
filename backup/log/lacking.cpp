/*
 * Compares a database with a record of the backup log and gathers what is gone: numbered
 * documents, those whom documents name, emptied tables and documents without lines. The longer
 * WhatIsLacking first finds the record and the settled deletions, then lets the helpers fill one
 * TLacking in turn. The explanation by an older file comes last, since it builds on the results of
 * the others. The shorter overload obtains the log itself and lets the data be judged by what they
 * know themselves.
 */
#include "backup/log/lacking.h"

#include "backup/ground/catalog.h"
#include "backup/log/givenup.h"
#include "frame/company/numbering.h"

static void FindDocs(TLacking &lacking, TBackupLog &log, TDatabase &data, const TKeysByTable &settled)
{
    // The recorded documents are gone through one by one only if this check fails. A document is
    // accounted for when its key is still there or its deletion is settled.
    if (!HasDocsOf(log.Database(), lacking.record, data)) {
        const QSet<int> accounted =
            ReadKeys(data, "SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI").unite(settled["DOC_CAB_CLI"]);
        log.Database().Rows(
            "SELECT HSTD_DOC_ID, HSTD_DOC_TYPE, HSTD_DOC_NUM FROM LOG_HST_DET WHERE HSTD_HST_ID = :ID AND HSTD_DOC_NUM > 0",
            {{"ID", lacking.record}}, [&](const auto &, const QVariantList &row) {
                if (!accounted.contains(row[0].toInt())) {
                    lacking.docs << row[0].toInt();
                    lacking.names << row[1].toString() + ' ' + FormatDocNumber(row[2].toLongLong());
                }
                return true;
            });
    }
    lacking.others = MissingOtherDocs(log.Database(), lacking.record, data, settled);
    // names takes in all of these documents, docs only those of clients. Text compares the two
    // sizes to tell whether clients' documents alone are missing.
    for (const TNumberedDoc &doc : lacking.others) {
        if (doc.table == "DOC_CAB_CLI")
            lacking.docs << doc.key;
        lacking.names << TBackupLog::TypeName(doc, data) + ' ' + FormatDocNumber(doc.number);
    }
    std::ranges::sort(lacking.docs);
}

static void FindWhomTheyName(TLacking &lacking, TBackupLog &log, TDatabase &data, bool repaired,
                             const TKeysByTable &settled)
{
    lacking.parties = LostParties(log.Database(), lacking.record, data, repaired);
    // The pair is a copy, but keys refers to the list inside the map, so this changes
    // lacking.parties itself. Tables left with an empty list are dropped next, because a mere
    // entry would count as damage.
    for (auto [table, keys] : lacking.parties.asKeyValueRange())
        keys.removeIf([gone = settled[table]](int key) { return gone.contains(key); });
    lacking.parties.removeIf([](const auto &parties) { return parties.value().isEmpty(); });
    lacking.emptied = FindEmptiedTables(data);
    lacking.withoutLines = LostLines(log.Database(), lacking.record, data);
    std::erase_if(lacking.withoutLines,
                  [gone = settled["DOC_DUMP_CLI"]](const auto &doc) { return gone.contains(doc.key); });
}

static void ExplainByOlderFile(TLacking &lacking, TBackupLog &log, TDatabase &data)
{
    lacking.numbers = ForgottenNumbers(ReadGivenUp(log.Database(), lacking.record).numbers, data);
    // Age is taken to explain missing documents and numbers, but not missing parties, emptied
    // tables or missing lines. With any of those, or with nothing lacking, olderFile stays empty.
    const bool isDamaged = !lacking.parties.isEmpty() || !lacking.emptied.isEmpty() || !lacking.withoutLines.empty();
    if (isDamaged || (lacking.names.isEmpty() && lacking.numbers.isEmpty()))
        return;
    // When only numbers are lacking, Text is empty and trimmed takes off the space left before it.
    lacking.olderFile =
        ("A base de dados é mais antiga do que a última cópia de segurança. " + lacking.Text()).trimmed();
    if (!lacking.numbers.isEmpty())
        lacking.olderFile += " Não sabe que estes números já não podem ser usados: "
                             + NamesOfGivenUp(lacking.numbers, data).join(", ") + '.';
}

static int LastKept(TBackupLog &log)
{
    // MAX yields a row even when no record fits. Its value is then NULL, which toInt turns into 0,
    // meaning no record.
    return log.Database()
        .Row("SELECT MAX(HST_ID) FROM LOG_HST WHERE HST_TYPE_ID <> :KIND AND" + log.Own("HST"),
             {{"KIND", TBackupLog::BeforeRestore}})
        ->first()
        .toInt();
}

TLacking WhatIsLacking(TBackupLog &log, TDatabase &data, TDepth depth, TDatabase &known)
{
    TLacking lacking;
    TKeysByTable settled;
    // Told by address: the shorter overload passes the same object for both.
    const bool isCopy = &known != &data;
    try {
        const TBackupLog::TNamed named = log.RecordOf(known);
        lacking = {.record = named.record, .recordGone = named.isGone, .outdated = named.outdated};
        settled = DeletedKeys(known);
    } catch (const EDatabaseError &error) {
        // What a copy is to replace may be damaged.
        if (!isCopy || error.GetKind() != EDatabaseError::Damaged)
            throw;
    }
    // Reached with 0 when known names no record or was too damaged to tell, so the copy is
    // compared with the latest record not made before a restore. If only DeletedKeys failed, the
    // record already found stays, but no deletion counts as settled.
    if (isCopy && lacking.record == 0)
        lacking.record = LastKept(log);
    if (lacking.record > 0)
        FindDocs(lacking, log, data, settled);
    if (depth != TDepth::Documents)
        FindWhomTheyName(lacking, log, data, depth == TDepth::AfterRepair, settled);
    if (lacking.outdated && !isCopy)
        ExplainByOlderFile(lacking, log, data);
    return lacking;
}

TLacking WhatIsLacking(TDatabase &data, TDepth depth)
{
    TLacking lacking;
    const QString failure =
        WriteBackupHistory([&](TBackupLog &log) { lacking = WhatIsLacking(log, data, depth, data); });
    // Has to come after the callback, which replaces the whole of lacking and would wipe out a
    // failure set earlier.
    lacking.failure = failure;
    return lacking;
}

QString TLacking::Text() const
{
    // Of five missing documents three are named. The min below is needed for two, since first must
    // not ask for more than the list has.
    constexpr qsizetype MostNamed = 3;
    QStringList sentences;
    if (names.size() == 1)
        sentences << "Falta um documento que já constava dos dados: " + names.first() + '.';
    else if (!names.isEmpty())
        sentences << QString("Faltam %1 documentos%2 que já constavam dos dados, entre eles: %3.")
                         .arg(names.size())
                         .arg(names.size() == docs.size() ? " de clientes" : "",
                              names.first(std::min(names.size(), MostNamed)).join(", "));
    QStringList counts;
    for (const auto &[table, keys] : parties.asKeyValueRange())
        counts << table.toLower() + ": " + QString::number(keys.size());
    if (!counts.isEmpty())
        sentences << QString("Faltam registos que os documentos indicam (%1).").arg(counts.join(", "));
    for (const QString &table : emptied)
        sentences << QString("Faltam todos os registos: %1.").arg(RowsOf(table));
    if (!withoutLines.empty())
        sentences << TextOf(withoutLines);
    return sentences.join(' ');
}
