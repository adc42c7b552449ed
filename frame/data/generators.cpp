/*
 * Learns from the source of the database's own triggers which generator feeds which key, and lifts
 * generators that have fallen behind the keys in their tables. RaiseGenerators asks GeneratedKeys
 * afresh on each call, so no list of tables has to be kept here.
 */
#include "frame/data/generators.h"

#include <QRegularExpression>

std::vector<TGeneratedKey> GeneratedKeys(TDatabase &database)
{
    // Only this spelling is found: "NEW.ID = GEN_ID(GEN_X, 1)" gives the column ID and the
    // generator GEN_X. A trigger with other spacing or in small letters is passed over.
    static const QRegularExpression draws(R"(NEW\.(\w+) = GEN_ID\((\w+),)");
    std::vector<TGeneratedKey> keys;
    database.Rows(
        "SELECT RDB$RELATION_NAME, RDB$TRIGGER_SOURCE FROM RDB$TRIGGERS WHERE COALESCE(RDB$SYSTEM_FLAG, 0) = 0", {},
        [&keys](const auto &, const QVariantList &trigger) {
            // One key is taken from each trigger, the first that matches. System tables fill names
            // up with blanks, hence the trimming.
            if (const QRegularExpressionMatch match = draws.match(trigger[1].toString()); match.hasMatch())
                keys.push_back({trigger[0].toString().trimmed(), match.captured(1), match.captured(2)});
            return true;
        });
    return keys;
}

void RaiseGenerators(TDatabase &database)
{
    for (const TGeneratedKey &key : GeneratedKeys(database)) {
        // A step of 0 reads the generator without moving it.
        const qint64 last = database.NextValue(key.generator, 0);
        // With no key above the generator, MAX is null and reads as 0. Otherwise the difference is
        // added: from 120 with a highest key of 150, the step is 30.
        const qint64 highest = database
                                   .Row("SELECT MAX(" + key.column + ") FROM " + key.table + " WHERE " + key.column
                                            + " > CAST(:LAST AS INTEGER)",
                                        {{"LAST", last}})
                                   ->first()
                                   .toLongLong();
        // Others may be drawing from it.
        if (highest > last)
            database.NextValue(key.generator, int(highest - last));
    }
}
