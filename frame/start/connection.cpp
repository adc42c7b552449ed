/*
 * Finds the business database, connects TDatabase::Main() to it and judges whether the program may
 * work with the data. The place comes from MERCALO_DATABASE, else from DBPATH, else a database is
 * made in the data folder. ConnectDatabase() settles which database is meant, lets Open() connect
 * and then calls BeginUse(), and on failure asks the user and begins again. ConnectUnattended()
 * uses the same Open() but raises instead of asking. What these functions share is kept in the
 * workstation settings and in the one main connection, which the checks on versions, restores and
 * attachments need open.
 */
#include "frame/start/connection.h"

#include "frame/data/sql.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/cleanend.h"
#include "frame/start/databaselocationdlg.h"
#include "frame/start/session.h"
#include "platform/database/createdatabase.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"
#include "platform/database/serverreach.h"
#include "platform/forms/waitcursor.h"
#include "platform/system/installation.h"
#include "platform/system/settings.h"
#include "platform/text/cipher.h"
#include "platform/text/text1252.h"

#include <QCoreApplication>
#include <QTextStream>

#include <filesystem>

#include <ibase.h>

static const QString PathSetting = "DBPATH";
// The data folder's own database. It is stored without its folder, which may be moved or copied.
static const QString OwnDatabase = "mercalo.fdb";
// The DBPATH to which the user has held although his data folder has a database too.
static const QString ElsewhereSetting = "DBPATHConfirmado";
// An empty DBUser means that a server is opened as DefaultUser with DefaultPassword(). DBPass is
// read only when DBUser names somebody.
static const QString UserSetting = "DBUser";
static const QString PasswordSetting = "DBPass";
static const QString DefaultPasswordSetting = "DBDefaultPass";
static const QString KeyPrefixSetting = "DBKeyPrefix";
static const QString DefaultUser = "SYSDBA";
// What the servers of this program are installed with, until the setting says otherwise.
static const QString InstalledPassword = "quillbark";
// The name under which the passwords of all versions were scrambled.
static const QString ScrambleName = "Rerodarora";

// Subtracts the offset and one byte of the key from each byte of the text, modulo 256, repeating
// the key without its last character. With key "ABC" and offset 5 the period is 2, so a leading
// "x" (120) becomes 120 - 65 - 5 = 50, which is "2".
QString DescrambleStr(const QString &text, const QString &key, int offset)
{
    const QByteArray keyBytes = ToAnsi(key, '?');
    QByteArray bytes = ToAnsi(text, '?');
    // The last character of the key was never used.
    const qsizetype period = std::max<qsizetype>(keyBytes.size() - 1, 1);
    // A key of one character has a period of 1, so that character is used after all. An empty key
    // leaves only the offset to subtract.
    for (qsizetype i = 0; i < bytes.size(); ++i)
        bytes[i] = char(uchar(bytes[i]) - uchar(keyBytes.isEmpty() ? 0 : keyBytes[i % period]) - offset);
    return FromAnsi(bytes);
}

// The first call writes the installed password into the settings, where it can then be changed. A
// failed write is only a warning, as the password returned is the same and the next call tries
// again.
static QString DefaultPassword()
{
    const QString password = WorkstationSetting(DefaultPasswordSetting);
    if (!password.isEmpty())
        return password;
    if (!SetWorkstationSetting(DefaultPasswordSetting, InstalledPassword))
        qWarning("The default password was not written to the settings.");
    return InstalledPassword;
}

// What was enciphered under one prefix cannot be read under another, so DBKeyPrefix must not
// change while DBPass holds a password that depends on it.
static QString PasswordKey()
{
    return WorkstationSetting(KeyPrefixSetting) + ScrambleName;
}

// The ways in which a password may have been stored, that of this version first. Whoever sets up a workstation types it
// in clear.
static QStringList PossiblePasswords(const QString &stored)
{
    // The list has two or three entries and ends with the text exactly as stored. Open() relies on
    // its not being empty, and tries the entries in this order.
    QStringList passwords;
    try {
        passwords << DecryptStr(stored, PasswordKey()).trimmed();
    } catch (const EDatabaseError &) {
        // Not enciphered.
    }
    return passwords << DescrambleStr(stored, PasswordKey(), 5).trimmed() << stored;
}

// The prefix has to be written before EncryptStr(), because PasswordKey() reads it back from the
// settings. If that write fails, the key is ScrambleName alone, which PossiblePasswords() arrives
// at as well, so the password can still be read.
static bool StorePassword(const QString &password)
{
    if (WorkstationSetting(KeyPrefixSetting).isEmpty() && !SetWorkstationSetting(KeyPrefixSetting, RandomPassPhrase(8)))
        qWarning("The password is kept without a key of its own.");
    return SetWorkstationSetting(PasswordSetting, EncryptStr(password, PasswordKey()));
}

// True when a restore had been broken off, and the data from before it were put back. The login is left as it was
// tried last.
static bool Open(const QString &database, TDatabaseLogin &login, TStart start = TStart::Usual)
{
    const QString user = WorkstationSetting(UserSetting);
    // A file of this computer is opened without user or password, so there is one attempt and no
    // list of passwords to go through.
    if (!TDatabase::IsRemotePath(database)) {
        login = {.database = database};
        // The path opened and DBPATH can differ: MERCALO_DATABASE may name a local file while the
        // setting still says "host:path". A usual start then becomes WithoutServer, whereas an
        // unattended one stays Unattended.
        const bool serverHasThem = TDatabase::IsRemotePath(WorkstationSetting(PathSetting));
        EnterFile(login, start == TStart::Usual && serverHasThem ? TStart::WithoutServer : start);
        TDatabase::Main().Connect(login);
        return false;
    }
    const QStringList passwords =
        user.isEmpty() ? QStringList{DefaultPassword()} : PossiblePasswords(WorkstationSetting(PasswordSetting));
    for (const QString &password : passwords) {
        try {
            // Filled in before anything that can raise, since ConnectDatabase() hands this login
            // to the rescue after a failure.
            login = {database, user.isEmpty() ? DefaultUser : user, password};
            RequireServer(database);
            // The undoing comes before Connect(), so that the connection finds the data already
            // put back.
            const bool undone = TFirebirdServices::NamingItsEnd(login, [&login] {
                const bool done = TFirebirdServices(login).UndoInterruptedReplacement();
                TDatabase::Main().Connect(login);
                return done;
            });
            // It need not go on standing there as it was typed.
            if (!user.isEmpty() && password == WorkstationSetting(PasswordSetting) && !StorePassword(password))
                qWarning("The server's password still stands in the settings in clear.");
            return undone;
        } catch (const EDatabaseError &error) {
            // Only a refused login is a reason to try the next password. Other errors, and the
            // refusal of the last password, go to the caller.
            if (error.GetKind() != EDatabaseError::Login || password == passwords.last())
                throw;
        }
    }
    // The loop returns or throws at its last password at the latest, so this line would be reached
    // only with an empty list.
    return false;
}

static QString OwnPath()
{
    return DataFolder() + '/' + OwnDatabase;
}

// Compares the files themselves and not the spelling of their paths, so a link to the own database
// counts as the own one. When either file is missing the error code takes the failure, and the
// answer is false.
static bool IsOwnFile(const QString &database)
{
    std::error_code missing;
    return std::filesystem::equivalent(QFile::encodeName(database).constData(),
                                       QFile::encodeName(OwnPath()).constData(), missing);
}

// Where the database is said to be; empty before the first start.
static QString ChosenPath()
{
    // The variable comes before the setting and is used just as it stands. A stored "mercalo.fdb"
    // is completed with the present data folder, which lets that folder be moved.
    const QString chosen = qEnvironmentVariable("MERCALO_DATABASE");
    if (!chosen.isEmpty())
        return chosen;
    const QString stored = WorkstationSetting(PathSetting).trimmed();
    return stored == OwnDatabase ? OwnPath() : stored;
}

static void StorePath(const QString &path)
{
    // From now on a missing file is a loss, and no reason to begin anew.
    if (!SetWorkstationSetting(PathSetting, path))
        throw EDatabaseError(EDatabaseError::NoPermission,
                             "As definições não podem ser gravadas em " + DataFolder() + ".");
}

static QString DatabasePath()
{
    if (!ChosenPath().isEmpty())
        return ChosenPath();
    // A database that already lies in the data folder is adopted and not replaced. The path is
    // stored only after CreateDatabase() has succeeded; if that raises, DBPATH stays empty and the
    // next start tries again.
    if (!QFile::exists(OwnPath()))
        CreateDatabase({.database = OwnPath()});
    StorePath(OwnDatabase);
    return OwnPath();
}

// Older versions stored the whole path of the own database. In a copied data folder that is the original's, and whoever
// went on there would issue the same numbers in both. Empty when there is no doubt.
static QString OriginalInDoubt()
{
    // Doubt needs two different files of the same name. With DBPATH "/old/mercalo.fdb" and a data
    // folder "/new" that has its own mercalo.fdb, the result is the old path, even if that file is
    // gone. It is empty once the user has held to that path.
    const QString path = ChosenPath();
    if (!qEnvironmentVariableIsEmpty("MERCALO_DATABASE") || TDatabase::IsRemotePath(path)
        || QFileInfo(path).fileName() != OwnDatabase || !QFile::exists(OwnPath()) || IsOwnFile(path)
        || WorkstationSetting(ElsewhereSetting) == path)
        return {};
    return path;
}

static QString PlaceAndTime(const QString &path)
{
    const QFileInfo file(path);
    return path
           + (file.exists() ? ", alterada em " + file.lastModified().toString("dd-MM-yyyy 'às' HH:mm")
                            : ", que já não existe");
}

// False when the user does not say which database is the business's.
static bool SettlePath()
{
    const QString stored = WorkstationSetting(PathSetting);
    // A full path to the own database is shortened to its bare name, so that a later copy of the
    // folder raises no doubt. The bare name is excluded first because IsOwnFile() would look for
    // it in the current directory.
    if (stored != OwnDatabase && !TDatabase::IsRemotePath(stored) && IsOwnFile(stored))
        StorePath(OwnDatabase);
    const QString original = OriginalInDoubt();
    if (original.isEmpty())
        return true;
    // Than one that is gone, any is.
    const bool isLater = QFileInfo(OwnPath()).lastModified() >= QFileInfo(original).lastModified();
    // A missing original has an invalid time, which Qt orders before every valid one, so isLater
    // holds. Equal times count as later too. Only when the original is the newer file is gbEnterNo
    // added.
    const int answer = ShowGrlMessage(
        "Esta pasta de dados foi copiada ou mudada de lugar, e as definições ainda indicam a base de"
        " dados da anterior:\r\r• Nesta pasta: "
            + PlaceAndTime(OwnPath()) + "\r• Na anterior: " + PlaceAndTime(original)
            + "\r\rSó uma pode continuar a ser usada: a que tem os últimos documentos. Na outra, os"
            + " números deles seriam dados outra vez.\r\rTrabalhar com a desta pasta?",
        GrlKind::Warning, isLater ? gbYes | gbNo : gbYes | gbNo | gbEnterNo);
    // Yes changes DBPATH, which ends the doubt. No is remembered only while the original exists,
    // so a path to a vanished file is asked about again at the next start.
    if (answer == mrYes)
        StorePath(OwnDatabase);
    else if (answer == mrNo && QFile::exists(original) && !SetWorkstationSetting(ElsewhereSetting, original))
        qWarning("The same will be asked at the next start.");
    // Any other answer stores nothing, and ConnectDatabase() then gives up without opening either
    // database.
    return answer == mrYes || answer == mrNo;
}

static bool StoreLogin(const TDatabaseLogin &login)
{
    // The bare name is reserved for the data folder's database. If somebody gives "mercalo.fdb"
    // and means another file in the current directory, it is stored with its full path.
    QString path = login.database;
    if (IsOwnFile(path))
        path = OwnDatabase;
    else if (path == OwnDatabase)
        path = QFileInfo(path).absoluteFilePath();
    // The same path goes into ElsewhereSetting, so that OriginalInDoubt() does not question a
    // place just given. The chain stops at the first write that fails. For a local file, DBUser
    // and DBPass stay as they were.
    return SetWorkstationSetting(PathSetting, path) && SetWorkstationSetting(ElsewhereSetting, path)
           && (!TDatabase::IsRemotePath(path)
               || (SetWorkstationSetting(UserSetting, login.user) && StorePassword(login.password)));
}

std::optional<int> DoUseServer(int argc, char **argv)
{
    // With other arguments the result is empty and the program starts as usual.
    if (argc != 3 || argv[1] != QByteArrayView("--use-server"))
        return {};
    const QCoreApplication application(argc, argv);
    const QString password = QTextStream(stdin).readLine();
    // Nothing is connected here; the exit code tells only whether the settings were written. As
    // DBUser is now set, Open() will read DBPass and no longer DefaultPassword().
    return StoreLogin({application.arguments()[2], DefaultUser, password}) ? 0 : 1;
}

// The user says where the database is, now and from now on.
static bool AskLocation()
{
    const QString user = WorkstationSetting(UserSetting);
    // The known password is handed over only for the default user. For a user named in DBUser the
    // field starts empty and the password has to be typed again.
    TDatabaseLocationDlg dialog({.database = ChosenPath(),
                                 .user = user.isEmpty() ? DefaultUser : user,
                                 .password = user.isEmpty() ? DefaultPassword() : QString()});
    if (dialog.ShowModal() != mrOk)
        return false;
    // The dialog has connected by now, so a failed write does not hinder this session.
    if (!StoreLogin(dialog.Login()))
        ShowGrlMessage("A localização não pôde ser guardada e será pedida de novo.");
    return true;
}

bool ConnectDatabase(const TDatabaseRescue &rescue)
{
    // Each "continue" starts over with an empty login and reads the settings again, so whatever a
    // rescue or another workstation has changed meanwhile is taken into account.
    for (;;) {
        TDatabaseLogin login;
        try {
            if (!SettlePath())
                return false;
            const TWaitCursor wait;
            const bool undone = Open(DatabasePath(), login);
            TFirebirdServices::NamingItsEnd(login, BeginUse);
            if (undone)
                ShowGrlMessage(
                    "Um restauro, uma reparação ou uma atualização dos dados foi interrompida a meio.\r\r"
                    "Os dados voltaram a ser os que havia antes.");
            return true;
        } catch (const EDatabaseError &error) {
            const QString text = "Erro na ligação à base de dados.\r\r[" + error.Text() + "]\r\r";
            // In the morning the server may start later than the workstations.
            const bool mayPass =
                error.GetKind() == EDatabaseError::ConnectionLost || error.GetKind() == EDatabaseError::InUse;
            // A refusal does not end the matter: it leads on to the offers below.
            if (mayPass && ShowGrlMessage(text + "Tentar novamente?", GrlKind::Error, gbYes | gbNo) == mrYes)
                continue;
            const bool isLoss = IsOfTheData(error) || error.GetKind() == EDatabaseError::NotFound;
            // A rescue needs to know what was lost. When the failure came before Open() had filled
            // in the login, as when DBPATH could not be stored, the user is asked for another
            // location instead.
            const TRescue rescued =
                rescue && isLoss && !login.database.isEmpty() ? rescue(login, text) : TRescue::Elsewhere;
            if (rescued == TRescue::Done)
                continue;
            if (rescued == TRescue::Declined)
                return false;
            if (ShowGrlMessage(text + "Indicar outra localização?", GrlKind::Error, gbYes | gbNo | gbEnterNo) != mrYes
                || !AskLocation())
                return false;
            // The dialog has already opened the connection, so Open() is not repeated and only the
            // use remains to be noted.
            BeginUse();
            return true;
        }
    }
}

TDatabasePlace SplitDatabasePath(const QString &database)
{
    if (!TDatabase::IsRemotePath(database))
        return {.path = database};
    // Only the first colon divides: "srv:C:\dados\a.fdb" gives the server "srv" and the path
    // "C:\dados\a.fdb".
    const qsizetype colon = database.indexOf(':');
    return {database.left(colon), database.mid(colon + 1)};
}

int GetAttachmentCount()
{
    // The engine connects to its databases too, for its own upkeep.
    return GetCountVal("MON$ATTACHMENTS", "*", "MON$SYSTEM_FLAG = 0").toInt();
}

void LogOutTheCutOff()
{
    // Exactly 1 is this connection itself. A count of 0 means that it could not be read, and then
    // no session is freed.
    if (GetAttachmentCount() == 1)
        FreeSessions();
}

static bool RestoreRuns()
{
    // An ID of 0 is answer enough. A null or missing ID proves nothing and leaves the decision to
    // the query, which looks for a database that is not fully online or a connection that has set
    // the ExclusiveSession variable.
    const QVariant whole = GetFldVal("ZOR", "", "ID");
    return (!whole.isNull() && whole.toInt() == 0)
           || RowExists(
               "SELECT 1 FROM MON$DATABASE WHERE MON$SHUTDOWN_MODE <> 0 OR EXISTS"
               "(SELECT 1 FROM MON$CONTEXT_VARIABLES WHERE MON$VARIABLE_NAME = :NAME)",
               {{"NAME", ExclusiveSession}});
}

void ConnectUnattended()
{
    // Tested before Open(), which would be given an empty path. DatabasePath() is avoided here
    // because it would make a new database.
    if (ChosenPath().isEmpty())
        throw EDatabaseError(EDatabaseError::NotFound, "Este posto ainda não tem base de dados.");
    if (const QString original = OriginalInDoubt(); !original.isEmpty())
        throw EDatabaseError(
            EDatabaseError::Other,
            "A pasta de dados deste posto foi copiada ou mudada de lugar, e as definições indicam outra base de"
            " dados:\r"
                + original + "\rAbrir o programa, que pergunta qual é a certa.");
    TDatabaseLogin login;
    Open(ChosenPath(), login, TStart::Unattended);
    // The test needs the connection, so it follows Open(). It precedes BeginUse(), so that a run
    // turned away here is not noted as a use of the data.
    if (RestoreRuns())
        throw EDatabaseError(EDatabaseError::InUse, "Restauro de cópia de segurança em curso.");
    BeginUse();
}

bool CheckDBVersion(int required)
{
    if (RestoreRuns()) {
        // Counted before Disconnect(), as the count is a query. With nobody else connected no one
        // can be carrying the restore out, so it is reported as failed; an unreadable count of 0
        // is treated likewise.
        const bool alone = GetAttachmentCount() < 2;
        TDatabase::Main().Disconnect();
        if (alone)
            ShowGrlMessage(
                "Ocorreu um erro durante o último restauro.\r\rReinstalar a aplicação e deixar concluir o restauro da cópia.\r\r"
                "Caso o erro subsista contactar os serviços da Orvik.",
                GrlKind::Error);
        else
            ShowGrlMessage("Restauro de cópia de segurança em curso.\r\rAguardar até que a operação esteja concluída.");
        return false;
    }
    // Has to exist before the version is read, to notice damage that this very reading meets.
    const TDamageWatch damage;
    const QVariant stored = GetFldVal("ZOR", "", "VERSAOBD");
    // The offer to repair comes next.
    if (!stored.isValid() && damage.Seen())
        return false;
    if (!stored.isValid()) {
        ShowGrlMessage("Não foi possível ler a versão da base de dados. Confirmar que é a desta aplicação:\r"
                           + TDatabase::Main().Login().database,
                       GrlKind::Error);
        return false;
    }
    const int version = stored.toInt();
    // Older data are converted once the start has checked them.
    if (version <= required)
        return true;
    ShowGrlMessage("ATENÇÃO!\r\rVersão da Base de Dados (" + QString::number(version) + ") diferente da necessária ("
                   + QString::number(required)
                   + ").\r\rOs dados já são de uma versão mais recente da aplicação, que tem de ser instalada também"
                   + " neste posto.");
    return false;
}

QString GetFBClientVersion()
{
    char text[256] = "";
    isc_get_client_version(text);
    // "LI-V6.3.11.33637 Firebird 3.0" is version 3.0.11.33637.
    static const QRegularExpression parts("V\\d+\\.\\d+((?:\\.\\d+)*) Firebird (\\d+\\.\\d+)");
    // For the example above, the first capture is ".11.33637" with its leading dot and the second
    // is "3.0", so they are joined without a separator.
    const QRegularExpressionMatch match = parts.match(text);
    return match.hasMatch() ? match.captured(2) + match.captured(1) : UnknownVersion;
}

QString GetFBServerVersion()
{
    const QString version = GetFldVal("RDB$DATABASE", "", "RDB$GET_CONTEXT('SYSTEM', 'ENGINE_VERSION')").toString();
    return version.isEmpty() ? UnknownVersion : version;
}

bool IsVersionAtLeast(const QString &version, const QString &minimum)
{
    const QStringList numbers = version.split('.');
    const QStringList needed = minimum.split('.', Qt::SkipEmptyParts);
    // The first difference decides. "3.0.11" against "3.0.9" gives 11 - 9 = 2, hence true. Parts
    // that the version lacks count as 0, so "3.0" against "3.0.1" is false, and parts beyond those
    // of the minimum are not compared.
    for (qsizetype i = 0; i < needed.size(); ++i) {
        const int difference = numbers.value(i).toInt() - needed[i].toInt();
        if (difference != 0)
            return difference > 0;
    }
    return version != UnknownVersion;
}

bool CheckFBVersions(const QString &minimum)
{
    const QString needed = minimum.trimmed();
    const QString client = GetFBClientVersion();
    const QString server = GetFBServerVersion();
    // A blank minimum demands nothing and passes even when neither version could be read.
    // Otherwise the client and the server must both reach it.
    if (needed.isEmpty() || (IsVersionAtLeast(client, needed) && IsVersionAtLeast(server, needed)))
        return true;
    const auto shown = [](const QString &version) {
        return version == UnknownVersion ? "não foi possível ler" : version;
    };
    ShowGrlMessage("ATENÇÃO!\r\rVersões do Firebird (motor de base de Dados)\r• Cliente: " + shown(client)
                   + "\r• Servidor: " + shown(server) + "\r\rMínima necessária: " + needed
                   + "\r\rInstalar o Firebird que acompanha a aplicação.");
    return false;
}
