#pragma once

#include "backup/ground/runcontext.h"
#include "backup/ground/scratchdatabase.h"
#include "backup/log/otherdocs.h"
#include "frame/data/rows.h"

#include <QDateTime>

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
    static TDatabaseLogin Place(const TDatabaseLogin &business = BesideDatabase({}));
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
    struct TNamed
    {
        int record = 0;         // 0 without one
        int followed = 0;       // by the next
        bool outdated = false;  // somebody has put an older file of the database into its place, whose record this is
        bool isGone = false;    // with an earlier log
    };
    // The last record of these very data: they name it themselves, and so does every copy made of them since.
    TNamed RecordOf(TDatabase &business);
    // A restore puts older data in place too, and tells what is lost.
    void AllowInPlaceOfLast(TDatabase &restored);
    static QString TypeName(const TNumberedDoc &doc, TDatabase &data);
    // The documents with these keys, from the newest record that knows them. What none knows is left in the keys.
    std::vector<TNumberedDoc> TakeDocs(QMap<QString, QList<int>> &keysByTable, TDatabase &data);
    // The certified documents of a record that have these keys, and that the data lack, in the order of their numbers.
    std::vector<TNumberedDoc> DocsByKey(int record, const QList<int> &keys, TDatabase &data);

    // Before the file takes its name, and after, when that may be another one. In between, this backup and the one
    // before count as the last, and also while nobody knows its fingerprint.
    void AnnounceBackup(const QString &file, qint64 size, const std::optional<QString> &fingerprint,
                        const TLogUser &user);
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

    void AddRestore(const QString &file, const QString &reason, const TLogUser &user, const QVariant &lost = {});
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

    TDatabase m_log;
    QString m_business;
    int m_announced = 0;
};

// Two sums tell nearly always that data have all certified documents of a record, and then no key leaves the engine.
bool HasDocsOf(TDatabase &log, int record, TDatabase &data);

// The setting by which data name their last record in the log.
inline constexpr char DocsRecordMark[] = "RegistoDocumentos";

// What the user has to know once when the log was begun anew. Empty otherwise.
QString TakeNewLogNotice();

// A log that fails stops no backup or restore. Answers why the writing failed; empty when it did not. Where the log
// turns out to be damaged, it is written a second time, into a new one.
QString WriteBackupHistory(const std::function<void(TBackupLog &)> &write);
// The data that an update of the program had put aside were brought in.
void RecordUpdateRestore();
