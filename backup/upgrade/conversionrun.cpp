/*
 * Gives the conversion steps their means of changing documents without leaving a seal that no
 * longer fits, and of telling how far they are and what the user should know. UpdateDocs and
 * UpdateLines build on Update, which sends sealed documents one at a time through ChangeDoc and
 * the rest through a single statement. Broken seals and notices gather in the run for later steps
 * and for the report.
 */
#include "backup/upgrade/conversionrun.h"

#include "backup/ground/catalog.h"
#include "certification/keys.h"
#include "certification/keyvault.h"
#include "certification/seal.h"
#include "frame/data/adminlog.h"
#include "frame/start/session.h"
#include "frame/values/text.h"

#include <QRegularExpression>

TConversionRun::TConversionRun(TDatabase &older)
    : m_older(older), m_version(DataVersion(older)), m_olderTables(TableNames(older))
{
}

void TConversionRun::RequireSealKey()
{
    // Once found, the key is not looked for again. The error raised otherwise is of a kind that
    // IsFaultOfData accepts, so it fails the step in hand and not the whole conversion.
    m_hasSealKey = m_hasSealKey || SealKey().id == DatabaseSealId();
    if (!m_hasSealKey)
        throw EDatabaseError(EDatabaseError::Other, "Este posto não tem a chave com que os documentos foram selados.");
}

void TConversionRun::ChangeDoc(int code, const std::function<void()> &change)
{
    if (!RowExists("SELECT 1 FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC AND DCC_CHK <> ''", {{"DOC", code}})) {
        change();
        return;
    }
    RequireSealKey();
    // A false answer puts the document among BrokenSeals().
    if (!ChangeSealedDoc(code, SealRule::ChangeAnyway, change))
        m_brokenSeals << code;
}

void TConversionRun::Update(const QString &table, const QString &assignments, const QString &condition,
                            const TParams &params)
{
    const QString sealed = "EXISTS(SELECT 1 FROM DOC_CAB_CLI S WHERE S.CODIGO_DOCUMENTO = " + table
                           + ".CODIGO_DOCUMENTO AND S.DCC_CHK <> '')";
    // The parentheses keep an OR in the caller's condition from reaching past the AND that
    // follows.
    const QString where = " WHERE (" + condition + ") AND ";
    const QString update = "UPDATE " + table + " SET " + assignments + where;
    // Read before anything is updated, because the assignments may change the very columns that
    // the condition tests.
    const QStringList codes =
        ReadNames(TDatabase::Main(), "SELECT DISTINCT CODIGO_DOCUMENTO FROM " + table + where + sealed, params);
    ExecSQL(update + "NOT " + sealed, params);
    TParams ofOne = params;
    for (qsizetype i = 0; i < codes.size(); ++i) {
        // The name is taken: callers must not use SEALED_DOC among their own parameters. The
        // original condition still applies, so only the matching rows of the document change.
        ofOne.Set("SEALED_DOC", codes[i].toInt());
        ChangeDoc(codes[i].toInt(), [&] { ExecSQL(update + "CODIGO_DOCUMENTO = :SEALED_DOC", ofOne); });
        Advance(i + 1, codes.size());
    }
}

void TConversionRun::UpdateDocs(const QString &assignments, const QString &condition, const TParams &params)
{
    Update("DOC_CAB_CLI", assignments, condition, params);
}

void TConversionRun::UpdateLines(const QString &suffix, const QString &assignments, const QString &condition,
                                 const TParams &params)
{
    // Only the table without a suffix goes by way of the seals; its twins are updated directly.
    if (suffix.isEmpty())
        Update("DOC_DUMP_CLI", assignments, condition, params);
    else
        ExecSQL("UPDATE DOC_DUMP_CLI" + suffix + " SET " + assignments + " WHERE " + condition, params);
}

void TConversionRun::Advance(qint64 done, qint64 count) const
{
    // Nothing to do counts as finished: a count of 0 gives 100, and 3 of 8 gives 37.
    if (onAdvance)
        onAdvance(count > 0 ? int(done * 100 / count) : 100);
}

void TConversionRun::NoticeOf(const QStringList &names, const QString &text, const QString &remark)
{
    constexpr qsizetype Few = 5;
    if (names.isEmpty())
        return;
    for (const QString &name : names)
        LogConversion(remark + ": " + name);
    // Of seven names the notice shows five and points to the log, which has them all.
    report.notices << text + ": " + FirstOf(Few, names) + (names.size() > Few ? ", no registo administrativo." : ".");
}

bool IsFaultOfData(const EDatabaseError &error)
{
    using enum EDatabaseError::Kind;
    // Kinds that are not listed, such as Cancelled and Damaged, end the conversion.
    return QList{Other, RecordChanged, DuplicateKey, MissingValue, Conversion, NotFound, BadStatement}.contains(
        error.GetKind());
}

QString FaultText(const EDatabaseError &error)
{
    static const QRegularExpression key(R"(Problematic key value is (\(.*\)))");
    // Firebird's detail (\"CODIGO\" = 5) is added as (CODIGO = 5). Without a match the captured
    // text is empty, and simplified() removes the blank left over.
    return (error.Text() + ' ' + key.match(error.Detail()).captured(1).remove('"')).simplified();
}

void LogConversion(const QString &text)
{
    AdminLogOf(CurrentUserCode(), LogCategory::Restore, 0, text.simplified());
}
