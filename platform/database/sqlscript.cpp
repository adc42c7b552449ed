/*
 * Cuts a script into statements and runs them in order. SplitSqlScript walks the text once, and
 * SkipQuoted carries it over quoted text and comments, so that a terminator inside them does not
 * count. RunSqlScript opens one transaction for INSERTs that follow one another and commits it
 * before a different statement runs, and at the end.
 */
#include "platform/database/sqlscript.h"

#include <QRegularExpression>

// Where the quoted text or comment that starts at from ends; from itself when none starts there.
static qsizetype SkipQuoted(QStringView script, qsizetype from)
{
    const auto after = [&](QStringView closing, qsizetype start) {
        // Without its closing sign, a text or comment reaches to the end of the script.
        const qsizetype end = script.indexOf(closing, start);
        return end < 0 ? script.size() : end + closing.size();
    };
    const QChar c = script[from];
    // A doubled quote, as in 'a''b', needs no care: it reads as two texts side by side.
    if (c == '\'' || c == '"')
        return after(script.mid(from, 1), from + 1);
    if (script.mid(from).startsWith(u"--"))
        return after(u"\n", from);
    if (script.mid(from).startsWith(u"/*"))
        return after(u"*/", from + 2);
    return from;
}

QStringList SplitSqlScript(const QString &script)
{
    // Matched after the old terminator is cut off: "SET TERM ^ ;" arrives as "SET TERM ^" and
    // captures "^".
    static const QRegularExpression setTerm("^SET\\s+TERM\\s+(\\S+)$", QRegularExpression::CaseInsensitiveOption);
    QStringList statements;
    QString terminator = ";";
    qsizetype start = 0;
    const auto finish = [&](qsizetype end) {
        const QString statement = script.mid(start, end - start).trimmed();
        if (const auto match = setTerm.match(statement); match.hasMatch())
            terminator = match.captured(1);
        else if (!statement.isEmpty())
            statements << statement;
    };
    for (qsizetype i = 0; i < script.size();) {
        if (QStringView(script).mid(i).startsWith(terminator)) {
            // Taken before finish, which may change the terminator: the step must pass the old
            // one.
            const qsizetype length = terminator.size();
            finish(i);
            i += length;
            start = i;
            continue;
        }
        const qsizetype end = SkipQuoted(script, i);
        // Only a comment with nothing but space before it moves the start; one inside a statement
        // stays in its text.
        const bool comment = end > i && script[i] != '\'' && script[i] != '"';
        if (comment && QStringView(script).mid(start, i - start).trimmed().isEmpty())
            start = end;
        i = std::max(end, i + 1);
    }
    // The last statement may lack a terminator.
    finish(script.size());
    return statements;
}

void RunSqlScript(TDatabase &database, const QString &script)
{
    static const QRegularExpression insert("^INSERT\\b", QRegularExpression::CaseInsensitiveOption);
    // Tables and triggers count from their own commit on; rows that follow one another are written together.
    std::unique_ptr<TTransaction> rows;
    const auto commitRows = [&rows] {
        if (rows)
            rows->Commit();
        rows.reset();
    };
    for (const QString &statement : SplitSqlScript(script)) {
        if (!insert.match(statement).hasMatch())
            commitRows();
        else if (!rows)
            rows = std::make_unique<TTransaction>(database);
        database.Execute(statement);
    }
    commitRows();
}
