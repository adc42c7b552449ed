#pragma once

#include "backup/log/otherdocs.h"
#include "backup/runs/runcontext.h"
#include "frame/data/rows.h"

#include <QDateTime>

struct TLossRecord;

// Who a record is written for. A restore replaces the users, so they are read before it.
struct TLogUser
{
    QString name;
    QString login;
};
TLogUser CurrentLogUser();

// The history of backups and restores, with the numbered documents of each moment. It is a database of its own beside
// the business database, so that a restore does not take it back. Businesses in one folder share it, and each meets
// only what is its own. Failures raise EDatabaseError.
class TBackupLog
{
public:
    // Makes it when there is no file. One that cannot be read is set aside for a new one, of which TakeNewLogNotice
    // tells.
    TBackupLog();
    static TDatabaseLogin Place();
    static bool Exists();
    TDatabase &Database() { return m_log; }
    // The condition for this business's rows, by how the names of the table's columns begin.
    QString Own(const QString &table) const;

    enum Moment { BackupMade = 2, BeforeRestore = 3, Restored = 4 };
    // With the documents that the business holds now. Answers the record's number; the last five are kept, and
    // the last one of data that were not about to be replaced.
    int AddRecord(Moment moment, const QString &file, const TLogUser &user, const TStepProgress &progress = {},
                  TDatabase &business = TDatabase::Main());
    // 0 when there is none. A record that failed has left a gap in the numbers.
    int RecordBefore(int record);
    int LastRecord() { return RecordBefore(std::numeric_limits<int>::max()); }
    int NewestDoc(int record);
    // The last record of these very data: they name it themselves, and so does every copy made of them since. Without
    // one, and where they cannot be read, 0. Of outdated data it is that of those whose place they have taken.
    int RecordOf(TDatabase &business);
    // Somebody has put an older file of the database into its place: the log has a later record than they name.
    bool IsOutdated(TDatabase &business);
    // But not where a restore does it, which tells what is lost.
    void AllowInPlaceOfLast(TDatabase &restored);
    // They name one that went with an earlier log.
    bool HasLostRecordOf(TDatabase &business);
    // The last record of data that were not about to be replaced.
    int LastKept();
    struct TMissing
    {
        QList<int> docs = {};                    // the keys of the client documents
        std::vector<TNumberedDoc> others = {};   // those that are not certified, of clients and otherwise
        QMap<QString, QList<int>> parties = {};  // whom documents name, by table
        std::vector<TDocWithoutLines> withoutLines = {};
        QString text = {};  // a sentence that names them

        bool IsEmpty() const { return text.isEmpty(); }
    };
    // What a record knows and the data lack. Numbered documents never disappear, but for those whose loss is settled.
    TMissing MissingIn(TDatabase &data, int record, const TLossRecord &settled);
    // The same, and the lines, clients, suppliers and articles that belong to documents. After a repair those count,
    // too, of which the record does not tell whether they were there.
    TMissing LostIn(TDatabase &data, int record, const TLossRecord &settled, bool repaired = false);
    static QString TypeName(const TNumberedDoc &doc, TDatabase &data);
    // The numbers of documents by the names of their types, from the newest record that knows them. What none knows is
    // left in the keys.
    QMap<QString, QList<qint64>> TakeNumbersOf(QMap<QString, QList<int>> &keysByTable, TDatabase &data);
    // What an older file lacks that lies in the place of the data: documents, and numbers that they had given up.
    struct TOlderFile
    {
        int record = 0;  // with which it was compared
        TMissing missing = {};
        QMap<QString, qint64> numbers = {};  // by the names of their settings
        QString text = {};                   // empty where there is no such file, or it lacks nothing

        // Or there is damage besides.
        bool Explains(const TMissing &lost) const { return !text.isEmpty() && lost.text == missing.text; }
    };
    TOlderFile FindOlderFile(TDatabase &business, const TLossRecord &settled);
    // The company and the type of document that a record means by these names.
    struct TWhose
    {
        int company = 0;
        int type = 0;
    };
    TWhose WhoseDocs(int record, const QString &company, const QString &type, TDatabase &data);
    // Those of a record with these keys, in the order of their numbers.
    std::vector<TNumberedDoc> DocsByKey(int record, const QList<int> &keys, TDatabase &data);
    // The keys of a record's client documents with these numbers. They may be those of several companies.
    QList<int> DocsOf(int record, int docType, const QString &typeName, qint64 from, qint64 to);

    // Before the file takes its name, and after, when that may be another one. In between, this backup and the one
    // before count as the last, and also while nobody knows its fingerprint.
    void AnnounceBackup(const QString &file, const std::optional<QString> &fingerprint, const TLogUser &user);
    void ConfirmBackup(const QString &file);
    // The file that lies there now was made by this business, as its log knows it. Others may back up into the same
    // folder, and data that were put back together with their log know nothing of a later one.
    bool HasMade(const QString &file);
    // The fingerprints that a restore accepts; none before the first backup.
    QStringList LastBackupCodes();
    struct TBackup
    {
        QString file;  // empty before the first
        QDateTime made;
        QString workstation;
    };
    TBackup LastBackup();
    QDateTime LastBackupBefore(const QDateTime &moment);  // invalid where there was none

    void AddRestore(const QString &file, const QString &reason, const TLogUser &user);
    // A repair that dropped what it could not read. The backups made after it hold less than those before.
    void AddLossyRepair(const QString &finding);
    struct TLossyRepair
    {
        QDateTime made;  // invalid before the first
        QString finding;
        QDateTime restored;  // the first restore since
    };
    TLossyRepair LastLossyRepair();

private:
    void Open(const TDatabaseLogin &place);
    TParams Entry(const QString &file, const TLogUser &user) const;
    int LastOfThisPlace();
    int FollowedRecord(TDatabase &business);

    TDatabase m_log;
    QString m_business;
    int m_announced = 0;
};

// The setting by which data name their last record in the log.
inline constexpr char DocsRecordMark[] = "RegistoDocumentos";

// What the user has to know once when the log was begun anew. Empty otherwise.
QString TakeNewLogNotice();

// A log that fails stops no backup or restore. Answers why the writing failed; empty when it did not. Where the log
// turns out to be damaged, it is written a second time, into a new one.
QString WriteBackupHistory(const std::function<void(TBackupLog &)> &write);
// The data that an update of the program had put aside were brought in.
void RecordUpdateRestore();
