#pragma once

#include "backup/upgrade/conversion.h"
#include "frame/data/rows.h"

#include <QSet>

// One conversion, as its steps see it. They work on TDatabase::Main(), which holds the copied rows by then, and may
// read the older database.
class TConversionRun
{
public:
    explicit TConversionRun(TDatabase &older);

    TDatabase &Older() const { return m_older; }
    int Version() const { return m_version; }
    bool HadTable(const QString &table) const { return m_olderTables.contains(table); }
    // Lines say what stock they moved, and the states of purchases follow their payments. Both came without a new
    // data version, and before the table of earlier costs.
    bool HasPresentRules() const { return m_version >= 206 && HadTable("CUSTOS_ANTERIORES"); }

    // Raises when the documents are sealed under a key that this workstation has yet to get.
    void RequireSealKey();
    // These change what a seal may cover. Only a seal that was sound is renewed.
    void ChangeDoc(int code, const std::function<void()> &change);
    void UpdateDocs(const QString &assignments, const QString &condition, const TParams &params = {});
    // Of DOC_DUMP_CLI, or of its twin with that suffix.
    void UpdateLines(const QString &suffix, const QString &assignments, const QString &condition,
                     const TParams &params = {});
    const QSet<int> &BrokenSeals() const { return m_brokenSeals; }

    // Of the step in hand; keeps the windows alive.
    void Advance(qint64 done, qint64 count) const;
    std::function<void(int percent)> onAdvance;

    // A notice that names the first few of these, if there are any. The log gets each, after the short remark.
    void NoticeOf(const QStringList &names, const QString &text, const QString &remark);
    TConversionReport report;

private:
    void Update(const QString &table, const QString &assignments, const QString &condition, const TParams &params);

    TDatabase &m_older;
    int m_version;
    QStringList m_olderTables;
    bool m_hasSealKey = false;
    QSet<int> m_brokenSeals;
};

// Whether the error lies in some row or statement, so that the conversion can go on with the others.
bool IsFaultOfData(const EDatabaseError &error);
// For the list of failures. Of a value that must not repeat, it tells which.
QString FaultText(const EDatabaseError &error);

// LIVRO_NACION's key for Portugal.
constexpr int Portugal = 182;

// Also before anybody has logged in, as when an update is converted.
void LogConversion(const QString &text);
