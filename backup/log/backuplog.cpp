/*
 * Keeps the history of backups and restores in a database of its own, outside the business data,
 * with a list of the certified documents that existed at each of them. The constructor finds the
 * log's place, opens it, replaces an unreadable one and adds the columns that an older one lacks.
 * AddRecord copies the documents into a new record and then marks the business data with its
 * number and date; RecordOf later reads that mark to tell which record the data follow and whether
 * they are older than the log. A backup file is announced first and confirmed once it is complete.
 * WriteBackupHistory wraps such work and begins a new log if the old one turns out damaged.
 */
#include "backup/log/backuplog.h"

#include "backup/ground/catalog.h"
#include "backup/ground/scratchdatabase.h"
#include "backup/log/givenup.h"
#include "frame/data/adminlog.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/start/connection.h"
#include "frame/start/session.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"
#include "platform/database/sqlscript.h"

#include <QCoreApplication>
#include <QFileInfo>

// Part of the file's name, so that another structure never meets this one.
static const QString LogVersion = "4";
// Counts keys, not documents: where keys are missing, a step copies fewer.
constexpr int DocsPerStep = 20'000;

// The documents have the one index that is read: each further one would cost every backup seconds.
static constexpr const char *Schema = R"(
    CREATE TABLE LOG_CFG (CFG_VER INTEGER);
    CREATE GENERATOR GEN_LOG_HST;
    CREATE TABLE LOG_HST (HST_ID INTEGER, HST_DATE TIMESTAMP, HST_TYPE_ID INTEGER, HST_TYPE VARCHAR(50),
        HST_DESCR VARCHAR(255), HST_USR_NAME VARCHAR(100), HST_USR_LOGIN VARCHAR(15), HST_TERM_NAME VARCHAR(40));
    CREATE INDEX LOG_HST_IDX1 ON LOG_HST (HST_TYPE_ID);
    CREATE INDEX LOG_HST_IDX2 ON LOG_HST (HST_DATE);
    CREATE GENERATOR GEN_LOG_HST_DET;
    CREATE TABLE LOG_HST_DET (HSTD_ID INTEGER, HSTD_HST_ID INTEGER, HSTD_DOC_ID INTEGER, HSTD_SRS_TIPO_ID INTEGER,
        HSTD_SRS_TIPO VARCHAR(50), HSTD_DOC_TYPE VARCHAR(50), HSTD_DOC_NUM DOUBLE PRECISION, HSTD_DOC_DATE TIMESTAMP,
        HSTD_CMP_NAME VARCHAR(100));
    CREATE INDEX LOG_HST_DET_IDX1 ON LOG_HST_DET (HSTD_HST_ID);
    CREATE GENERATOR GEN_REST_HST;
    CREATE TABLE REST_HST (REST_ID INTEGER, REST_DATE TIMESTAMP, REST_USR_NAME VARCHAR(100),
        REST_USR_LOGIN VARCHAR(15), REST_TERM_NAME VARCHAR(40), REST_DESCR VARCHAR(255), REST_REASON VARCHAR(255));
    CREATE INDEX REST_HST_IDX1 ON REST_HST (REST_ID);
    CREATE GENERATOR GEN_BKP_HST;
    CREATE TABLE BKP_HST (BKP_ID INTEGER, BKP_DATE TIMESTAMP, BKP_USR_NAME VARCHAR(100), BKP_USR_LOGIN VARCHAR(15),
        BKP_TERM_NAME VARCHAR(40), BKP_DESCR VARCHAR(255), BKP_CODE VARCHAR(40));
    CREATE INDEX BKP_HST_IDX1 ON BKP_HST (BKP_ID);

    SET TERM ^ ;
    CREATE TRIGGER LOG_HST_BI FOR LOG_HST BEFORE INSERT AS
        BEGIN IF (NEW.HST_ID IS NULL) THEN NEW.HST_ID = GEN_ID(GEN_LOG_HST, 1); END^
    CREATE TRIGGER LOG_HST_DEL FOR LOG_HST BEFORE DELETE AS
        BEGIN DELETE FROM LOG_HST_DET WHERE HSTD_HST_ID = OLD.HST_ID; END^
    CREATE TRIGGER LOG_HST_DET_BI FOR LOG_HST_DET BEFORE INSERT AS
        BEGIN IF (NEW.HSTD_ID IS NULL) THEN NEW.HSTD_ID = GEN_ID(GEN_LOG_HST_DET, 1); END^
    CREATE TRIGGER REST_HST_BI FOR REST_HST BEFORE INSERT AS
        BEGIN IF (NEW.REST_ID IS NULL) THEN NEW.REST_ID = GEN_ID(GEN_REST_HST, 1); END^
    CREATE TRIGGER BKP_HST_BI FOR BKP_HST BEFORE INSERT AS
        BEGIN IF (NEW.BKP_ID IS NULL) THEN NEW.BKP_ID = GEN_ID(GEN_BKP_HST, 1); END^
    SET TERM ; ^
)";

// Whose each row is, in a log that several businesses share, so that none drives out the rows of another. Older rows do
// not say, and count for all.
static constexpr const char *Owners = R"(
    ALTER TABLE LOG_HST ADD HST_BUSINESS VARCHAR(255);
    ALTER TABLE BKP_HST ADD BKP_BUSINESS VARCHAR(255);
    ALTER TABLE REST_HST ADD REST_BUSINESS VARCHAR(255);
    SET TERM ^ ;
    CREATE OR ALTER TRIGGER BKP_HST_AI FOR BKP_HST AFTER INSERT AS
        BEGIN DELETE FROM BKP_HST WHERE (BKP_BUSINESS IS NULL OR BKP_BUSINESS = NEW.BKP_BUSINESS) AND BKP_ID <
            (SELECT FIRST 1 SKIP 99 BKP_ID FROM BKP_HST WHERE BKP_BUSINESS IS NULL OR BKP_BUSINESS = NEW.BKP_BUSINESS
             ORDER BY BKP_ID DESC); END^
    SET TERM ; ^
)";

// The last five, and whatever else the next backup is compared with: several restores in a row may have been cancelled
// since, each of which has left a record.
static constexpr const char *Keeping = R"(
    SET TERM ^ ;
    CREATE OR ALTER TRIGGER LOG_HST_AI FOR LOG_HST AFTER INSERT AS
        BEGIN DELETE FROM LOG_HST WHERE (HST_BUSINESS IS NULL OR HST_BUSINESS = NEW.HST_BUSINESS)
            AND HST_ID < (SELECT FIRST 1 SKIP 4 HST_ID FROM LOG_HST
                WHERE HST_BUSINESS IS NULL OR HST_BUSINESS = NEW.HST_BUSINESS ORDER BY HST_ID DESC)
            AND HST_ID <> COALESCE((SELECT MAX(HST_ID) FROM LOG_HST
                WHERE (HST_BUSINESS IS NULL OR HST_BUSINESS = NEW.HST_BUSINESS) AND HST_TYPE_ID <> 3), 0); END^
    SET TERM ; ^
)";

// With blanks behind the colons, since these are variables of the block and no parameters of the statement.
static constexpr const char *EnterDoc = R"(
            INSERT INTO LOG_HST_DET (HSTD_HST_ID, HSTD_DOC_ID, HSTD_SRS_TIPO_ID, HSTD_SRS_TIPO, HSTD_DOC_TYPE,
                HSTD_DOC_NUM, HSTD_DOC_DATE, HSTD_CMP_NAME, HSTD_CLI_NAME, HSTD_DOC_TOTAL, HSTD_REGISTERED)
            VALUES (%1, : DOC, : KIND, TRIM(DECODE(: KIND, 1, 'Regime especial IVA', 2, 'Regime de IVA de caixa',
                    100, 'Cópia do original', 101, 'Cópia do original manual', 102, 'Cópia do original RIC',
                    103, 'Cópia do original manual RIC', 'Normal')),
                TRIM(DECODE(: DOC_TYPE, %2)), : DOC_NUMBER, : ISSUED, TRIM(DECODE(: COMPANY, %3)), : CLIENT, : TOTAL,
                : REGISTERED);
    END)";

// The engine reads the one database and writes the other, so that no document travels to the workstation and back.
static constexpr const char *CopyDocs = R"(
    EXECUTE BLOCK AS
    DECLARE DOC INTEGER; DECLARE KIND INTEGER; DECLARE DOC_TYPE INTEGER; DECLARE DOC_NUMBER DOUBLE PRECISION;
    DECLARE ISSUED TIMESTAMP; DECLARE COMPANY INTEGER; DECLARE CLIENT VARCHAR(100); DECLARE TOTAL DOUBLE PRECISION;
    DECLARE REGISTERED TIMESTAMP;
    BEGIN
        FOR EXECUTE STATEMENT %1 ON EXTERNAL %2
            INTO DOC, KIND, DOC_TYPE, DOC_NUMBER, ISSUED, COMPANY, CLIENT, TOTAL, REGISTERED DO)";

// But the engine opens it with its own triggers, which are another tool's or a stranger's.
static constexpr const char *TakeDoc = R"(
    EXECUTE BLOCK (DOC INTEGER = :P0, KIND INTEGER = :P1, DOC_TYPE INTEGER = :P2, DOC_NUMBER DOUBLE PRECISION = :P3,
        ISSUED TIMESTAMP = :P4, COMPANY INTEGER = :P5, CLIENT VARCHAR(100) = :P6, TOTAL DOUBLE PRECISION = :P7,
        REGISTERED TIMESTAMP = :P8) AS
    BEGIN)";

TLogUser CurrentLogUser()
{
    const auto user =
        ReadRow("SELECT NOME, LOGIN FROM USERS WHERE CODIGO_UTILIZADOR = :CODE", {{"CODE", CurrentUserCode()}});
    // While the current user has no row in USERS, the entry is made under this fixed name.
    return user ? TLogUser{user->Text("NOME"), user->Text("LOGIN")} : TLogUser{".CCS.", ".CCS."};
}

// By its place below the log's folder, which stays when all of it moves to another disk or computer.
static QString BusinessIn(const TDatabaseLogin &log, QString business)
{
    // While its own data cannot be used, an empty database stands in for them.
    if (business.endsWith(Scratch::StandIn))
        business.chop(qsizetype(strlen(Scratch::StandIn)));
    static const QRegularExpression folderEnd(R"([/\\:])");
    // With the log in "C:\zor\" and the business in "C:\zor\firm\data.fdb" this gives
    // "firm\data.fdb". The search finds the end of the log's folder, with which the business path
    // begins too, because Place cuts it from there. The right end is kept, to fit the column of
    // 255.
    return business.mid(log.database.lastIndexOf(folderEnd) + 1).right(255);
}

TParams TBackupLog::Entry(const QString &file, const TLogUser &user) const
{
    // Cut to the widths of the columns, since Firebird refuses a longer text. Names lose their
    // end, but a file path loses its beginning, as its end tells the files apart. The time is the
    // server's, so that the entries of all workstations follow one clock.
    return {{"BUSINESS", m_business},
            {"NOW", ServerNow()},
            {"NAME", user.name.left(100)},
            {"LOGIN", user.login.left(15)},
            {"TERMINAL", QSysInfo::machineHostName().toUpper().left(40)},
            {"FILE", file.right(255)}};
}

TDatabaseLogin TBackupLog::Place(const TDatabaseLogin &business)
{
    static const QRegularExpression folders[] = {
        // The companies below one such folder share a log.
        QRegularExpression(R"(^.*?[/\\]zor[/\\])", QRegularExpression::CaseInsensitiveOption),
        QRegularExpression(R"(^.*[/\\:])")};
    TDatabaseLogin login = business;
    // The first pattern stops at the first such folder: "D:\zor\a\zor\b.fdb" gives "D:\zor\".
    // Where there is none, the second runs to the last separator, so "srv:/data/firm.fdb" gives
    // "srv:/data/" and the log lies right beside the business.
    const QString shared = folders[0].match(login.database).captured();
    login.database = (shared.isEmpty() ? folders[1].match(login.database).captured() : shared)
                     + QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName() + '_' + LogVersion
                     + ".dat";
    login.readsOthers = true;
    return login;
}

// Looks without creating anything, unlike the constructor.
bool TBackupLog::Exists()
{
    const TDatabaseLogin place = Place();
    if (!TDatabase::IsRemotePath(place.database))
        return QFile::exists(place.database);
    try {
        TDatabase log;
        log.Connect(place);
        return true;
    } catch (const EDatabaseError &error) {
        // Only a server that does not find the file says no. Any other failure, as with a log that
        // is damaged or out of reach, still means that there is one.
        return error.GetKind() != EDatabaseError::NotFound;
    }
}

// What a power cut, a disk error or somebody else's file leaves. One that is in use, or out of reach, may be whole.
static bool IsUnreadable(const EDatabaseError &error)
{
    return IsOfTheData(error) || IsUnfinished(error);
}

static bool IsSound(const TDatabaseLogin &log)
{
    try {
        // The check returns its findings, and none means sound.
        return TFirebirdServices(log).Repair(TFirebirdServices::Check).isEmpty();
    } catch (const EDatabaseError &error) {
        // Where the check could not be made for a reason outside the file, such as another user
        // holding it, the log counts as sound. WriteBackupHistory would otherwise set a good one
        // aside.
        return !IsUnreadable(error);
    }
}

// Filled by SetAside, deep inside the opening of a log, and kept until somebody who can show it
// takes it.
static QString newLogNotice;

QString TakeNewLogNotice()
{
    // Empties the notice while handing it over, so it is shown once.
    return std::exchange(newLogNotice, {});
}

// Nothing can be compared with it any more, and in its place it would be in the way of every later backup.
static void SetAside(const TDatabaseLogin &log)
{
    const TFirebirdServices file(log);
    // The time in the name keeps a second unreadable log from taking the place of the first.
    const TDatabaseLogin kept{log.database + "_Ilegivel" + ServerNow().toString("yyyyMMdd_HHmmss"), log.user,
                              log.password};
    QString fate = "O antigo ficou guardado em:\r" + kept.database;
    try {
        file.MoveTo(kept);
    } catch (const EDatabaseError &error) {
        // A server copies nothing that it cannot read. An error that nobody knows is no reason to delete.
        if (!TDatabase::IsRemotePath(log.database) || !IsUnreadable(error) || error.GetKind() == EDatabaseError::Other)
            throw;
        file.Remove();
        fate = "O servidor não conseguiu guardar o antigo.";
    }
    // Reached only when the old file is out of the way. If it could be neither moved nor removed,
    // the error has left already and no new log is begun.
    AdminLogOf(CurrentUserCode(), LogCategory::Backup, 0, "Log das cópias de segurança ilegível: começado um novo.");
    newLogNotice =
        "O log das cópias de segurança estava ilegível, e foi começado um novo, que não conhece as cópias anteriores. "
        + fate;
}

// An older log gets here what it lacks, and keeps its history. By the first a lost document is found on paper.
static void Complete(TDatabase &log)
{
    // Each of these columns stands for a whole script: where it is present, everything that came
    // with it is taken to be there. They are read once, before the first script runs.
    const QStringList present =
        ReadNames(log,
                  "SELECT TRIM(RDB$FIELD_NAME) FROM RDB$RELATION_FIELDS WHERE RDB$FIELD_NAME IN"
                  " ('HSTD_DOC_TOTAL', 'HST_BUSINESS', 'HSTO_DOCS', 'HSTD_REGISTERED', 'REST_LOST')");
    // True tells that the script has just run, which the last call below uses to convert old rows
    // a single time.
    const auto addWhereMissing = [&](const QString &column, const char *script) {
        if (present.contains(column))
            return false;
        TTransaction transaction(log);
        RunSqlScript(log, script);
        transaction.Commit();
        return true;
    };
    addWhereMissing("HSTD_DOC_TOTAL",
                    "ALTER TABLE LOG_HST_DET ADD HSTD_CLI_NAME VARCHAR(100), ADD HSTD_DOC_TOTAL DOUBLE PRECISION;");
    // Must precede the next script, whose trigger on LOG_HST names the column HST_BUSINESS that is
    // added here.
    addWhereMissing("HST_BUSINESS", Owners);
    addWhereMissing("HSTO_DOCS", (QByteArray(Keeping) + OtherDocsSchema).constData());
    addWhereMissing("HSTD_REGISTERED",
                    "ALTER TABLE LOG_HST_DET ADD HSTD_REGISTERED TIMESTAMP; ALTER TABLE BKP_HST ADD BKP_SIZE DOUBLE"
                    " PRECISION;");
    // Older rows have the finding behind a fixed sentence in the reason. That sentence and its
    // blank are 42 characters long, so the finding starts at 43. Rows written since then have it
    // in its own column.
    if (addWhereMissing("REST_LOST", "ALTER TABLE REST_HST ADD REST_LOST VARCHAR(255);"))
        log.Execute(
            "UPDATE REST_HST SET REST_LOST = SUBSTRING(REST_REASON FROM 43)"
            " WHERE REST_REASON STARTING 'Reparação de dados com perda de registos. '");
}

// Under another name until it is whole.
static void Make(const TDatabaseLogin &place)
{
    const TDatabaseLogin unfinished{place.database + ".novo", place.user, place.password};
    const TFirebirdServices file(unfinished);
    // An attempt that was killed may have left a file under this name, which would stop the
    // creation.
    file.Remove();
    {
        // The block ends the connection before the file is moved.
        TDatabase log;
        log.Create(unfinished);
        TTransaction transaction(log);
        RunSqlScript(log, Schema);
        transaction.Commit();
        // After the commit, because Firebird lets rows into a new table only once its creation is
        // committed.
        log.Execute("INSERT INTO LOG_CFG (CFG_VER) VALUES (" + LogVersion + ")");
        // A new log gets the later columns in the same way as an old one, so both end with the
        // same structure and the basic schema needs no change.
        Complete(log);
    }
    file.MoveTo(place);
}

void TBackupLog::Open(const TDatabaseLogin &place)
{
    // The rows are counted right after connecting and the numbers thrown away: damage should show
    // here, where the constructor can still begin a new log, and not in the middle of a backup.
    m_log.Connect(place);
    // All rows of what restores are judged by. Without a column, the engine would only look where they are.
    m_log.Row(
        "SELECT (SELECT COUNT(CFG_VER) FROM LOG_CFG), (SELECT COUNT(HST_ID) FROM LOG_HST),"
        " (SELECT COUNT(BKP_ID) FROM BKP_HST), (SELECT COUNT(REST_ID) FROM REST_HST) FROM RDB$DATABASE");
}

TBackupLog::TBackupLog()
{
    // The real path instead of an alias, since both the log's place and the name of the business
    // are cut from it.
    const TDatabaseLogin business = BesideDatabase({});
    const TDatabaseLogin place = Place(business);
    m_business = BusinessIn(place, business.database);
    try {
        try {
            Open(place);
        } catch (const EDatabaseError &error) {
            // An open connection would hold the file that is about to be moved.
            m_log.Disconnect();
            // An unreadable log is set aside and a missing one needs nothing, and both lead to a
            // new one. Everything else, such as a file in use, is passed on, because a new log
            // would hide a history that is still good.
            if (IsUnreadable(error))
                SetAside(place);
            else if (error.GetKind() != EDatabaseError::NotFound)
                throw;
            Make(place);
            Open(place);
        }
        // After Make this finds all columns present and changes nothing.
        Complete(m_log);
    } catch (const EDatabaseError &error) {
        // The new text names the file, but the kind is kept, since WriteBackupHistory decides by
        // it.
        throw EDatabaseError(error.GetKind(),
                             "Não foi possível abrir o log das cópias de segurança:\r" + place.database + "\r\r["
                                 + error.Text() + "]\r\rSe o erro persistir, contactar os serviços da Orvik.",
                             error.Detail());
    }
}

QString TBackupLog::Own(const QString &table) const
{
    const QString business = SQLStr(m_business);
    // Takes the prefix of the columns, not the table's name: "HST" gives " COALESCE(HST_BUSINESS,
    // 'x') = 'x'". A row without an owner thus passes for every business. The leading blank lets
    // it follow an AND.
    return " COALESCE(" + table + "_BUSINESS, " + business + ") = " + business;
}

static QString CertifiedDocs(qint64 after, qint64 upTo)
{
    // The lower bound is excluded and the upper included, so steps from 0 to 20000 and from 20000
    // to 40000 share no document and skip none. The columns must keep their order: CopyDocs takes
    // them in by position, and TakeDoc as P0 to P8.
    return QString(
               "SELECT CODIGO_DOCUMENTO, CODIGO_SUBTIPO, CODIGO_TIPO, NUMERO, DATA_EMISSAO, ID_EMPRESA, CLIENTE_NOME,"
               " VALOR_TOTAL1, DATA_REGISTO FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO > %1 AND CODIGO_DOCUMENTO <= %2 AND CODIGO_TIPO + 0 IN ")
               .arg(after)
               .arg(upTo)
           + CertifiedTypes();
}

// Keys and names as the arguments of a DECODE. Joining their tables takes three times as long as reading the documents.
static QString NamesByKey(TDatabase &business, const QString &select)
{
    QStringList pairs;
    business.Rows(select, {}, [&pairs](const auto &, const QVariantList &row) {
        // Two types give "1, 'Fatura', 2, 'Recibo'", with each name quoted for the statement.
        pairs << row[0].toString() + ", " + SQLStr(row[1].toString());
        return true;
    });
    // DECODE needs at least one pair, so an empty table supplies one that names nothing.
    return pairs.isEmpty() ? "0, ''" : pairs.join(", ");
}

static QString DateOf(TDatabase &log, int record)
{
    // Number and date together identify a record, since another log counts from 1 again. The
    // milliseconds are kept so that the text can be compared exactly. A record that is gone gives
    // an empty text.
    const auto date = log.Row("SELECT HST_DATE FROM LOG_HST WHERE HST_ID = :ID", {{"ID", record}});
    return date ? date->first().toDateTime().toString(Qt::ISODateWithMs) : QString();
}

bool HasDocsOf(TDatabase &log, int record, TDatabase &data)
{
    // Count and sum of the keys stand for the whole list. Of 1, 2 and 3 the record has 3 and 6;
    // without document 2 the data give 2 and 4. The factor 1E0 makes the sum a floating point
    // number, which large keys do not overflow.
    const QVariantList known = *log.Row(
        "SELECT COUNT(*), SUM(HSTD_DOC_ID * 1E0), MAX(HSTD_DOC_ID) FROM LOG_HST_DET WHERE HSTD_HST_ID = :ID AND HSTD_DOC_NUM > 0",
        {{"ID", record}});
    // Only up to the newest document that the record knows, so that later ones do not count as a
    // difference. A record without documents compares zeros with what lies at or below key 0.
    const QVariantList present = *data.Row(
        "SELECT COUNT(*), SUM(CODIGO_DOCUMENTO * 1E0) FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO + 0 <= :NEWEST"
        " AND NUMERO + 0 > 0 AND CODIGO_TIPO + 0 IN "
            + CertifiedTypes(),
        {{"NEWEST", known[2].toInt()}});
    return known[0].toLongLong() == present[0].toLongLong() && known[1].toDouble() == present[1].toDouble();
}

static TGivenUp GivenUpSince(TDatabase &log, int former, int record, TDatabase &business)
{
    // Starts from what the former record had already given up, so that the knowledge passes on
    // from record to record.
    TGivenUp givenUp = ReadGivenUp(log, former);
    // The larger number wins, and a setting known to one side only is taken over. A number once
    // given up is therefore not lowered again.
    for (const auto &[setting, number] : NumbersGivenUp(business).asKeyValueRange())
        givenUp.numbers[setting] = std::max(givenUp.numbers.value(setting), number);
    // Usually no document has gone since, and the two totals spare the comparison of both lists.
    if (HasDocsOf(log, former, business))
        return givenUp;
    // The new record has the higher number. Document 7 in records 20 and 21 has 21 as its maximum
    // and is passed over; document 8, found in 20 alone, has 20 and has disappeared in between.
    // The new record's documents must be entered before this is asked.
    log.Rows(
        "SELECT HSTD_DOC_ID, MAX(HSTD_REGISTERED) FROM LOG_HST_DET WHERE HSTD_HST_ID IN (:FORMER, :RECORD)"
        " GROUP BY HSTD_DOC_ID HAVING MAX(HSTD_HST_ID) = :FORMER AND MAX(HSTD_DOC_NUM) > 0",
        {{"FORMER", former}, {"RECORD", record}}, [&givenUp](const auto &, const QVariantList &row) {
            givenUp.docs[row[0].toInt()] = row[1].toDateTime();
            return true;
        });
    return givenUp;
}

int TBackupLog::AddRecord(Moment moment, const QString &file, const TLogUser &user, const TStepProgress &progress,
                          TDatabase &business)
{
    TParams entry = Entry(file, user);
    entry.Add({{"KIND", moment},
               {"TEXT", moment == BackupMade      ? "Criação de cópia"
                        : moment == BeforeRestore ? "Antes do restauro"
                                                  : "Restauro de cópia"}});
    // Read without an index: a damaged one has no rows, and does not say why.
    const QVariantList present = *business.Row(
        "SELECT COUNT(*), MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO + 0 > 0"
        " AND CODIGO_TIPO + 0 IN "
        + CertifiedTypes());
    // With no certified document this is 0, and the copying loop below does not run.
    const qint64 newest = present[1].toLongLong();
    // As bytes: file names are UTF-8, statements are not.
    const QString source = "x'" + SplitDatabasePath(business.Login().database).path.toUtf8().toHex() + "'";
    // Both lists are read once and become part of the statement, where they translate the keys of
    // each document into names.
    const QString types = NamesByKey(business,
                                     "SELECT CODIGO_TIPO, LEFT(DESCRICAO, 50) FROM TIPOS_DOCUMENTO"
                                     " WHERE ID_EMPRESA = -1 AND CODIGO_TIPO IN "
                                         + CertifiedTypes());
    const QString companies = NamesByKey(business, "SELECT ID_EMPRESA, LEFT(NOME, 100) FROM EMPRESA");
    // A restore follows the record of what it has replaced, which may be damaged.
    const int former = moment == BackupMade ? RecordOf(business).followed : LastRecord();
    // The former record had to be found before this, as the new one would now be the last. All
    // that belongs to the record stays uncommitted until its documents have been counted.
    TTransaction transaction(m_log);
    const int record =
        m_log
            .Row(
                "INSERT INTO LOG_HST (HST_BUSINESS, HST_DATE, HST_TYPE_ID, HST_TYPE, HST_DESCR, HST_USR_NAME,"
                " HST_USR_LOGIN, HST_TERM_NAME)"
                " VALUES (:BUSINESS, :NOW, :KIND, :TEXT, :FILE, :NAME, :LOGIN, :TERMINAL) RETURNING HST_ID",
                entry)
            ->first()
            .toInt();
    // All three are filled in by one call, so a "%2" within a company's name is not taken for a
    // place to fill. For the same reason the text is only appended to CopyDocs after that has got
    // its own values.
    const QString enter = QString(EnterDoc).arg(QString::number(record), types, companies);
    // Where the business database has triggers on connecting and the like, a connection opened by
    // the engine would run them. Its documents are then read through the connection that is
    // already open, which is slower.
    const bool oneByOne = HasDatabaseTriggers(business);
    // With 45000 as the newest key there are three steps, from 0, 20000 and 40000. The last
    // reaches past the newest. They report 0, 44 and 88 percent.
    for (qint64 done = 0; done < newest; done += DocsPerStep) {
        const QString docs = CertifiedDocs(done, done + DocsPerStep);
        if (!oneByOne)
            m_log.Execute(QString(CopyDocs).arg(SQLStr(docs), source) + enter);
        else
            business.Rows(docs, {}, [&](const auto &, const QVariantList &doc) {
                // P0 is the first column of CertifiedDocs, P1 the second, and so on, as TakeDoc
                // declares them.
                QVariantMap values;
                for (qsizetype i = 0; i < doc.size(); ++i)
                    values['P' + QString::number(i)] = doc[i];
                m_log.Execute(TakeDoc + enter, values);
                return true;
            });
        if (progress)
            progress(int(100 * done / newest));
    }
    // The documents were copied through the index on their key but counted without it. Fewer
    // copied than counted means that the index no longer leads to all of them, and a record with
    // gaps would later report sound documents as lost.
    if (m_log.Row("SELECT COUNT(*) FROM LOG_HST_DET WHERE HSTD_HST_ID = :ID", {{"ID", record}})->first().toLongLong()
        < present[0].toLongLong()) {
        // Noted before the exception, which ends the run and drops the record.
        NoteDamage();
        throw EDatabaseError(
            EDatabaseError::Damaged,
            "Os índices da base de dados estão danificados, e o programa não encontra por eles todos os"
            " documentos.");
    }
    RecordOtherDocs(m_log, record, business);
    // Follows the copying, since GivenUpSince compares the two records. Before a restore the
    // former list is only carried over: what is missing in data about to be replaced has not been
    // given up.
    RecordGivenUp(m_log, record,
                  moment == BeforeRestore ? ReadGivenUp(m_log, former) : GivenUpSince(m_log, former, record, business));
    // Those about to be replaced may be damaged.
    if (moment != BeforeRestore)
        RecordAbsent(m_log, record, business);
    transaction.Commit();
    // After the commit, so that the data cannot name a record that does not exist. If the program
    // ends between the two, RecordOf still finds the newer record through LastOfThisPlace. The two
    // values left out are written empty, which ends what AllowInPlaceOfLast had allowed.
    if (moment != BeforeRestore)
        WriteSetting(business, DocsRecordMark, {QString::number(record), DateOf(m_log, record)});
    // The engine takes up the room of deleted rows once somebody reads over them.
    m_log.Row("SELECT COUNT(*) FROM LOG_HST_DET");
    return record;
}

int TBackupLog::LastOfThisPlace()
{
    // Records made before a restore describe data that were then replaced, so they do not count as
    // this place's state. Unlike Own, this leaves out rows without an owner, which might be
    // another business's. 0 when there is none.
    return m_log
        .Row("SELECT MAX(HST_ID) FROM LOG_HST WHERE HST_TYPE_ID <> :KIND AND HST_BUSINESS = :BUSINESS",
             {{"KIND", BeforeRestore}, {"BUSINESS", m_business}})
        ->first()
        .toInt();
}

// Data of the time before the first certified document have nothing else that would tell them from another business's.
static bool KnowsCompanyOf(TDatabase &log, int record, TDatabase &business)
{
    // Cut to 100 characters as the record has them, or a longer name would not be found. One
    // company in common is enough; data without a company are not recognised.
    const QStringList names = ReadNames(business, "SELECT LEFT(NOME, 100) FROM EMPRESA WHERE ID_EMPRESA > 0");
    return std::ranges::any_of(names, [&](const QString &name) {
        return log
            .Row("SELECT FIRST 1 1 FROM LOG_HST_DET WHERE HSTD_HST_ID = :ID AND HSTD_CMP_NAME = :NAME",
                 {{"ID", record}, {"NAME", name}})
            .has_value();
    });
}

// Whether the record knows the business's last certified document, as it is, or knows that it was given up. Data that
// have gone on apart from the log's, as those on which a copy was tried out, and another business's have one that it
// does not know, though number, client and total may be the same.
static bool EndsWithin(TDatabase &log, int record, TDatabase &business)
{
    // By key and not by number, because each type and series of document counts for itself.
    const auto last = business.Row(
        "SELECT FIRST 1 CODIGO_DOCUMENTO, NUMERO, DATA_REGISTO, CLIENTE_NOME, VALOR_TOTAL1 FROM DOC_CAB_CLI"
        " WHERE CODIGO_TIPO + 0 IN "
        + CertifiedTypes() + " ORDER BY CODIGO_DOCUMENTO DESC");
    if (!last)
        return KnowsCompanyOf(log, record, business);
    const QDateTime registered = last->at(2).toDateTime();
    const auto known = log.Row(
        "SELECT HSTD_DOC_NUM, HSTD_REGISTERED, HSTD_CLI_NAME, HSTD_DOC_TOTAL, HST_DATE FROM LOG_HST_DET"
        " JOIN LOG_HST ON HST_ID = HSTD_HST_ID WHERE HSTD_HST_ID = :ID AND HSTD_DOC_ID = :DOC",
        {{"ID", record}, {"DOC", last->at(0)}});
    if (!known) {
        // A document missing from the record is accepted if it was given up and its time of
        // registration agrees, or was not known. A different time means that the key was used
        // again for another document.
        const auto givenUp = ReadGivenUp(log, record).docs;
        const auto doc = givenUp.find(last->at(0).toInt());
        return doc != givenUp.end() && (doc->isNull() || *doc == registered);
    }
    // An older record does not say when, but has nothing that came after it.
    const bool isOfThen = known->at(1).isNull() ? registered.isNull() || registered <= known->at(4).toDateTime()
                                                : registered == known->at(1).toDateTime();
    // The time decides between documents that are otherwise alike. Number and total are compared
    // as doubles, since the log stores them so.
    return isOfThen && last->at(1).toDouble() == known->at(0).toDouble()
           && last->at(3).toString() == known->at(2).toString() && last->at(4).toDouble() == known->at(3).toDouble();
}

// 0 where the log has dropped that record, or is another one, which counts from the beginning again.
static int RecordNamed(TDatabase &log, const QString &number, const QString &date)
{
    // A mark that is empty or no number gives 0 and is not looked up.
    const int record = number.toInt();
    return record > 0 && DateOf(log, record) == date ? record : 0;
}

TBackupLog::TNamed TBackupLog::RecordOf(TDatabase &business)
{
    // The first two values name the record that the data themselves were part of, the last two the
    // record whose place they were allowed to take.
    const TAppProps mark = ReadSetting(business, DocsRecordMark);
    const int own = RecordNamed(m_log, mark.prop1, mark.prop2);
    const int newest = std::max(own, RecordNamed(m_log, mark.prop3, mark.prop4));
    // Say the data name 40 and were allowed in place of 42. If 42 is the last, they follow it and
    // nothing more is asked. If the last is 43 and knows their last document, they are an older
    // state of this business: 43 is returned and marked as outdated. If it does not know it, they
    // have gone their own way and keep 40 and 42.
    if (const int last = LastOfThisPlace(); last > newest && EndsWithin(m_log, last, business))
        return {.record = last, .followed = last, .outdated = true};
    // A mark that is filled but matches no record is told apart from data that never had one.
    return {.record = own, .followed = newest, .isGone = own == 0 && !mark.prop1.isEmpty()};
}

void TBackupLog::AllowInPlaceOfLast(TDatabase &restored)
{
    // Only the last two values change, so the data still name the record that they come from.
    // RecordOf then follows this place's last record and does not call them outdated. The next
    // AddRecord that marks the data clears the permission.
    const int last = LastOfThisPlace();
    TAppProps mark = ReadSetting(restored, DocsRecordMark);
    mark.prop3 = QString::number(last);
    mark.prop4 = DateOf(m_log, last);
    WriteSetting(restored, DocsRecordMark, mark);
}

QString TBackupLog::TypeName(const TNumberedDoc &doc, TDatabase &data)
{
    const auto type = data.Row("SELECT DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO",
                               {{"TIPO", doc.type}});
    // A type that no longer exists still gets a word. Supplier documents carry an addition, as
    // their types may be called the same as those of clients.
    return (type ? type->first().toString() : QString("Documento")) + (doc.table == "DOC_CAB_FORN" ? " (compras)" : "");
}

std::vector<TNumberedDoc> TBackupLog::TakeDocs(QMap<QString, QList<int>> &keysByTable, TDatabase &data)
{
    std::vector<TNumberedDoc> taken;
    // From the newest record to the oldest, so each document is described as it was last known.
    for (int record = LastRecord(); record > 0; record = RecordBefore(record)) {
        for (auto [table, keys] : keysByTable.asKeyValueRange()) {
            // A record that holds nothing for a table counts as an empty list.
            std::vector<TNumberedDoc> docs = RecordedDocs(m_log, record, table).value_or(std::vector<TNumberedDoc>());
            if (table == "DOC_CAB_CLI" && !keys.isEmpty())
                std::ranges::copy(DocsByKey(record, keys, data), std::back_inserter(docs));
            // removeOne succeeds once for each key, so a document found in records 30 and 29 is
            // taken from 30 alone. The keys are references into the caller's map, which therefore
            // shrinks. A document without a number is not taken, and its key remains.
            std::ranges::copy_if(docs, std::back_inserter(taken), [&keys](const TNumberedDoc &doc) {
                return doc.number > 0 && keys.removeOne(doc.key);
            });
        }
    }
    // What is left tells the caller which documents no record could describe.
    keysByTable.removeIf([](const auto &keys) { return keys.value().isEmpty(); });
    return taken;
}

std::vector<TNumberedDoc> TBackupLog::DocsByKey(int record, const QList<int> &keys, TDatabase &data)
{
    const QSet<int> wanted(keys.begin(), keys.end());
    // The record has names where the caller needs keys. Both maps start with today's names and are
    // corrected below by the documents that still exist.
    QMap<QString, int> companies, types;  // by the names that the record has for them
    QHash<int, std::pair<int, int>> present;
    std::vector<QVariantList> lost;
    const auto read = [](TDatabase &database, const QString &select, const auto &take) {
        database.Rows(select, {}, [&take](const auto &, const QVariantList &row) { return take(row), true; });
    };
    read(data, "SELECT LEFT(NOME, 100), ID_EMPRESA FROM EMPRESA WHERE ID_EMPRESA > 0",
         [&](const QVariantList &row) { companies[row[0].toString()] = row[1].toInt(); });
    read(data, "SELECT DESCRICAO, CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1",
         [&](const QVariantList &row) { types[row[0].toString()] = row[1].toInt(); });
    read(data, "SELECT CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO FROM DOC_CAB_CLI",
         [&](const QVariantList &row) { present[row[0].toInt()] = {row[1].toInt(), row[2].toInt()}; });
    // The lowest company stands in where a recorded name leads to none.
    const int first = companies.isEmpty() ? 0 : std::ranges::min(companies);
    // Since then the company may have got another name, or another one the same. What both know tells.
    read(m_log,
         "SELECT HSTD_DOC_ID, HSTD_CMP_NAME, HSTD_DOC_TYPE, HSTD_DOC_NUM FROM LOG_HST_DET WHERE HSTD_HST_ID = "
             + QString::number(record) + " ORDER BY HSTD_DOC_NUM",
         [&](const QVariantList &row) {
             // Suppose the record says "A" and the company, number 2, is now called "B". A
             // document that both have enters "A" as 2, and a lost one of "A" is then assigned to
             // 2 as well.
             if (const auto doc = present.find(row[0].toInt()); doc != present.end())
                 std::tie(companies[row[1].toString()], types[row[2].toString()]) = *doc;
             else if (wanted.contains(row[0].toInt()))
                 lost.push_back(row);
         });
    std::vector<TNumberedDoc> docs;
    // Only after the whole record has been read, since the document that explains a name may come
    // behind the lost one. An unknown type stays 0.
    for (const QVariantList &row : lost)
        docs.push_back({.table = "DOC_CAB_CLI",
                        .key = row[0].toInt(),
                        .company = companies.value(row[1].toString(), first),
                        .type = types.value(row[2].toString()),
                        .number = row[3].toLongLong()});
    return docs;
}

int TBackupLog::RecordBefore(int record)
{
    // 0 when there is no older one, which ends a walk through the records. Numbers may be missing
    // in between, where other businesses share the log.
    return m_log.Row("SELECT MAX(HST_ID) FROM LOG_HST WHERE HST_ID < :ID AND" + Own("HST"), {{"ID", record}})
        ->first()
        .toInt();
}

int TBackupLog::NewestDoc(int record)
{
    return m_log.Row("SELECT MAX(HSTD_DOC_ID) FROM LOG_HST_DET WHERE HSTD_HST_ID = :ID", {{"ID", record}})
        ->first()
        .toInt();
}

void TBackupLog::AnnounceBackup(const QString &file, qint64 size, const std::optional<QString> &fingerprint,
                                const TLogUser &user)
{
    // Entered before the file counts as made, so that a run that is killed leaves a trace: a row
    // without a date.
    TParams entry = Entry(file, user);
    // No fingerprint is stored as null, which is not the same as an empty one: LastBackup accepts
    // the first and passes over the second. The size is a double, as a file may exceed what an
    // INTEGER holds.
    entry.Add({{"CODE", fingerprint ? QVariant(*fingerprint) : QVariant()}, {"SIZE", double(size)}});
    // The date comes with the confirmation.
    m_announced = m_log
                      .Row(
                          "INSERT INTO BKP_HST (BKP_BUSINESS, BKP_USR_NAME, BKP_USR_LOGIN, BKP_TERM_NAME, BKP_DESCR,"
                          " BKP_CODE, BKP_SIZE) VALUES (:BUSINESS, :NAME, :LOGIN, :TERMINAL, :FILE, :CODE, :SIZE)"
                          " RETURNING BKP_ID",
                          entry)
                      ->first()
                      .toInt();
}

void TBackupLog::ConfirmBackup(const QString &file)
{
    // Refers to the row of the last AnnounceBackup of this object, which must have come first. The
    // name is written again, and the date makes the backup count for LastBackup.
    m_log.Execute("UPDATE BKP_HST SET BKP_DATE = :NOW, BKP_DESCR = :FILE WHERE BKP_ID = :ID",
                  TParams{{"NOW", ServerNow()}, {"FILE", file.right(255)}, {"ID", m_announced}});
}

bool TBackupLog::HasMade(const QString &file)
{
    // Also one that was killed before it was confirmed.
    return m_log
        .Row("SELECT FIRST 1 1 FROM BKP_HST WHERE BKP_DESCR = :FILE AND BKP_SIZE = :SIZE AND BKP_ID <> :ID AND"
                 + Own("BKP"),
             {{"FILE", file.right(255)}, {"SIZE", double(QFileInfo(file).size())}, {"ID", m_announced}})
        .has_value();
}

QStringList TBackupLog::LastBackupCodes()
{
    // The newest come first, and reading goes on only while a row has no date. With 12 unconfirmed
    // and 11 confirmed, the codes of both are returned and 10 is not reached. Rows without a code
    // are left out.
    QStringList codes;
    m_log.Rows("SELECT BKP_CODE, BKP_DATE FROM BKP_HST WHERE BKP_CODE <> '' AND" + Own("BKP") + " ORDER BY BKP_ID DESC",
               {}, [&codes](const auto &, const QVariantList &values) {
                   codes << values[0].toString();
                   return values[1].isNull();
               });
    return codes;
}

TBackupLog::TBackup TBackupLog::LastBackup()
{
    // Rows still waiting for their confirmation do not count, nor do those with an empty code. An
    // empty TBackup means that there is none.
    const auto row = m_log.Row(
        "SELECT BKP_DESCR, BKP_DATE, BKP_TERM_NAME FROM BKP_HST WHERE BKP_DATE IS NOT NULL"
        " AND BKP_CODE IS DISTINCT FROM '' AND"
        + Own("BKP") + " ORDER BY BKP_ID DESC");
    return row ? TBackup{row->at(0).toString(), row->at(1).toDateTime(), row->at(2).toString()} : TBackup();
}

QDateTime TBackupLog::LastBackupBefore(const QDateTime &moment)
{
    // A backup at that very moment is included. Without any the maximum is null, and the result is
    // an invalid time.
    return m_log
        .Row("SELECT MAX(BKP_DATE) FROM BKP_HST WHERE BKP_DATE <= :MOMENT AND" + Own("BKP"), {{"MOMENT", moment}})
        ->first()
        .toDateTime();
}

void TBackupLog::AddRestore(const QString &file, const QString &reason, const TLogUser &user, const QVariant &lost)
{
    TParams entry = Entry(file, user);
    // LastLossyRepair looks for rows where the lost part is not null, so an ordinary restore must
    // pass a null here and not an empty text.
    entry.Add({{"REASON", reason.left(255)}, {"LOST", lost}});
    m_log.Execute(
        "INSERT INTO REST_HST (REST_BUSINESS, REST_DATE, REST_USR_NAME, REST_USR_LOGIN, REST_TERM_NAME, REST_DESCR,"
        " REST_REASON, REST_LOST) VALUES (:BUSINESS, :NOW, :NAME, :LOGIN, :TERMINAL, :FILE, :REASON, :LOST)",
        entry);
}

void TBackupLog::AddLossyRepair(const QString &finding)
{
    // Shares the table of the restores. The missing file name tells it from a real one, and the
    // finding marks it as a repair that lost rows.
    AddRestore({}, "Reparação de dados com perda de registos.", {}, finding.left(255));
}

TBackupLog::TLossyRepair TBackupLog::LastLossyRepair()
{
    // The inner question finds the first restore from a file after that repair. It skips repairs
    // and program updates, which have no file name, and is null when no restore has followed.
    const auto row = m_log.Row(
        "SELECT REST_DATE, REST_LOST, (SELECT MIN(L.REST_DATE) FROM REST_HST L WHERE L.REST_ID > R.REST_ID AND"
        " L.REST_DESCR <> '' AND"
        + Own("REST") + ") FROM REST_HST R WHERE REST_LOST IS NOT NULL AND" + Own("REST") + " ORDER BY REST_ID DESC");
    return row ? TLossyRepair{row->at(0).toDateTime(), row->at(1).toString(), row->at(2).toDateTime()} : TLossyRepair();
}

QString WriteBackupHistory(const std::function<void(TBackupLog &)> &write)
{
    // The log lives within one attempt, so it is closed before the file is checked or moved. The
    // given function may run twice, the second time on an empty log, and must bear that.
    const auto writeOnce = [&write] {
        TBackupLog log;
        write(log);
    };
    try {
        try {
            writeOnce();
        } catch (const EDatabaseError &error) {
            // What is damaged may also be the business's data, which are read here.
            if (error.GetKind() != EDatabaseError::Damaged || IsSound(TBackupLog::Place()))
                throw;
            SetAside(TBackupLog::Place());
            // A failure of this second attempt goes to the outer handler, so there is no third.
            writeOnce();
        }
        // An empty text means that all was written; otherwise the caller gets the message to show.
        // Errors of the database do not leave the function.
        return {};
    } catch (const EDatabaseError &error) {
        qWarning("The backup log was not written: %s (%s)", error.what(), qPrintable(error.Detail()));
        return error.Text();
    }
}

void RecordUpdateRestore()
{
    // The result is dropped, so a log that cannot be written does not hold up the update. Without
    // a file name the entry does not count as a restore in LastLossyRepair.
    WriteBackupHistory([](TBackupLog &log) {
        log.AddRestore({}, "Atualização de programa para versão " + QCoreApplication::applicationVersion(), {});
    });
}
