/*
 * Brings the Firebird client library into a Qt program: it prepares the process before the
 * library's first call, turns its errors into EDatabaseError, and carries values between its
 * message buffers and QVariant. FirebirdMaster sets the environment once and then hands out the
 * library's root interface. A TStatement cuts its SQL at the named parameters, prepares it and
 * binds the values in one go, after which Execute runs it for a single row or Fetch walks through
 * a cursor. Column layouts read at preparation give the offsets by which Bind writes and
 * ReadColumn reads, so a row belongs to the statement that filled it.
 */
#include "platform/database/firebirdclient.h"

#include "platform/database/damage.h"
#include "platform/database/serverreach.h"
#include "platform/system/privatefolder.h"
#include "platform/text/mask.h"
#include "platform/text/moment.h"
#include "platform/text/text1252.h"

#include <QDateTime>
#include <QDir>
#include <QLibraryInfo>

#include <cstring>
#include <dlfcn.h>

using Firebird::IStatus;

// The engine asks for its ICU library by some 230 names, and the loader looks for each in all of the system's folders,
// at every start. The ones that do not stand beside Qt, where there is one, need no search.
extern "C" void *dlopen(const char *name, int mode) noexcept
{
    // RTLD_NEXT finds the C library's own function, which this one hides. Calling dlopen by its
    // plain name would come back here without end.
    static const auto load = reinterpret_cast<decltype(&dlopen)>(dlsym(RTLD_NEXT, "dlopen"));
    if (name && QByteArrayView(name).startsWith("libicuuc.so.")) {
        static const QStringList there =
            QDir(QLibraryInfo::path(QLibraryInfo::LibrariesPath)).entryList({"libicuuc.so.*"});
        // With only libicuuc.so.73 beside Qt, a request for libicuuc.so.63 fails at once, as if
        // the loader had searched in vain, while the one for 73 goes on to it. An empty list means
        // that Qt brings no ICU, and then the system's folders must be searched after all.
        if (!there.isEmpty() && !there.contains(QLatin1StringView(name)))
            return nullptr;
    }
    return load(name, mode);
}

// The engine coordinates through files in a folder that all programs of the machine share by default, where one that
// hangs stops every other. Databases are opened by one program at a time, so each gets a folder of its own.
static void MakeLockFolder()
{
    // A folder that somebody has chosen stays; one that a starting program has handed down as its own does not.
    if (qEnvironmentVariableIsSet("FIREBIRD_LOCK") && qgetenv("FIREBIRD_LOCK") != qgetenv("MERCALO_OWN_LOCK"))
        return;
    const QByteArray folder = QFile::encodeName(MakeProcessFolder());
    if (folder.isEmpty())
        return;
    qputenv("FIREBIRD_LOCK", folder);
    // A program started from this one inherits both variables, finds them equal and makes its own
    // folder. With FIREBIRD_LOCK alone, it would take the folder for somebody's choice and share
    // it.
    qputenv("MERCALO_OWN_LOCK", folder);
}

// Every timestamp that is read becomes a local time. Without TZ, the C library looks at the zone's file for each.
static void NameTimeZone()
{
    if (!qEnvironmentVariableIsSet("TZ"))
        qputenv("TZ", ":/etc/localtime");
}

static QString EngineFolder()
{
    return QLibraryInfo::path(QLibraryInfo::LibrariesPath) + "/firebird/3.0";
}

// Where the system has a newer client, that looks for a newer engine, and the tools in the path choose an engine and
// its settings by themselves, whatever they are told.
static void ChooseEngine()
{
    // This also ends a second call, which finds the variable set by the first, so the path does
    // not get the folder twice.
    if (qEnvironmentVariableIsSet("FIREBIRD"))
        return;
    qputenv("FIREBIRD", QFile::encodeName(EngineFolder()));
    qputenv("PATH", "/usr/lib/firebird/3.0/bin:" + qgetenv("PATH"));
}

// Fills a folder with the settings and plugin list of an engine home. The folder must exist and
// have no "intl" in it yet, since mkdir fails on one that is there and copy does not overwrite.
// The steps stop at the first that fails, and what was written until then stays.
bool MakeEngineHome(const QString &folder, const QByteArray &settings)
{
    ChooseEngine();
    // QFile buffers what it is given, so a full disk may show only at the flush; without it, a
    // file cut short could pass as written.
    const auto write = [&folder](const char *name, const QByteArray &text) {
        QFile file(folder + name);
        return file.open(QFile::WriteOnly) && file.write(text) == text.size() && file.flush();
    };
    const QString installed = EngineFolder();
    QByteArray plugins;
    for (const char *name : {"Engine12", "Srp"})
        plugins += QString("Plugin = %1 {\nModule = %2/plugins/lib%1.so\n}\n").arg(name, installed).toUtf8();
    // It takes no character sets through a link.
    const QString characterSets = "/intl/libfbintl.so";
    return write("/firebird.conf", "Providers = Engine12\n" + settings) && write("/plugins.conf", plugins)
           && QDir(folder).mkdir("intl") && QFile::copy(installed + characterSets, folder + characterSets);
}

// The environment has to be complete before the library is first entered, because it reads its
// folders from there while starting. The static runs the steps once, even when several threads
// come first together. Code that needs the library should get it from here and not call
// fb_get_master_interface itself.
Firebird::IMaster *FirebirdMaster()
{
    static Firebird::IMaster *const master = [] {
        ChooseEngine();
        MakeLockFolder();
        NameTimeZone();
        return Firebird::fb_get_master_interface();
    }();
    return master;
}

namespace {

// An engine error taken apart. One error is a chain of codes with their arguments; the blocker is
// the number of the transaction in the way, or 0 when the error names none.
struct TErrorArgs
{
    QList<ISC_STATUS> codes;
    QString text;
    QStringList strings;
    qint64 blocker = 0;

    // Looks through the whole chain, because the engine often puts a general code first and the
    // telling one behind it.
    bool Has(std::initializer_list<ISC_STATUS> wanted) const
    {
        return std::any_of(wanted.begin(), wanted.end(), [this](ISC_STATUS code) { return codes.contains(code); });
    }
    // For causes that have no code of their own, such as the operating system's messages inside an
    // I/O error.
    bool Says(const char *words) const { return text.contains(QLatin1String(words), Qt::CaseInsensitive); }
};

// The status vector is a run of entries, each a kind followed by its values, up to isc_arg_end. A
// counted string has two values, length and pointer, and the other kinds have one. Every branch
// must step over exactly its own values, or the next value would be taken for a kind.
TErrorArgs ReadStatus(const IStatus *status)
{
    TErrorArgs args;
    const intptr_t *entry = status->getErrors();
    ISC_STATUS code = 0;
    while (*entry != isc_arg_end) {
        const intptr_t kind = *entry++;
        switch (kind) {
        case isc_arg_gds:
            code = ISC_STATUS(*entry++);
            args.codes << code;
            break;
        case isc_arg_cstring: {
            const auto length = qsizetype(*entry++);
            args.strings << FromAnsi(reinterpret_cast<const char *>(*entry++), length);
            break;
        }
        case isc_arg_string:
        case isc_arg_interpreted:
        case isc_arg_sql_state: {
            const auto *text = reinterpret_cast<const char *>(*entry++);
            // The pointer is already passed, so the walk stays in step. An SQLSTATE is no argument
            // of the message and must stay out of the strings, the first of which is shown to the
            // user when a value is missing.
            if (kind == isc_arg_sql_state)
                break;
            args.strings << FromAnsi(text, qsizetype(strlen(text)));
            // A 64-bit number comes as text.
            if (code == isc_concurrent_transaction)
                args.blocker = args.strings.last().toLongLong();
            break;
        }
        default: ++entry;
        }
    }
    char buffer[4096];
    const unsigned length =
        FirebirdMaster()->getUtilInterface()->formatStatus(buffer, sizeof buffer, const_cast<IStatus *>(status));
    args.text = FromAnsi(buffer, length);
    return args;
}

}  // namespace

static int lostConnections = 0;

// The count only grows, so a caller can note it and compare later to learn whether a connection
// broke in between.
int LostConnections()
{
    return lostConnections;
}

// Does not return: either a test matches and raise throws, or the last line does. The first match
// wins, so the order counts. A full disk, for example, comes as isc_io_error with "No space left"
// in its text, and would be reported as damage if the general I/O branch stood before the one for
// the disk.
void ThrowFirebirdError(const IStatus *status)
{
    using E = EDatabaseError;
    const TErrorArgs args = ReadStatus(status);
    if (args.Has({isc_att_shutdown}))
        CutUsedConnection();
    const auto raise = [&args](E::Kind kind, const QString &text) {
        // A bug check is raised as damage but counted here too, since the engine refuses further
        // work on a connection after it.
        if (kind == E::ConnectionLost || args.Has({isc_bug_check}))
            ++lostConnections;
        if (kind == E::Damaged)
            NoteDamage();
        throw E(kind, kind == E::Damaged ? text + TDamageAdvice::Present() : text, args.text, args.blocker);
    };

    if (args.Has(
            {isc_net_read_err, isc_net_write_err, isc_lost_db_connection, isc_att_shutdown, isc_net_event_connect_err}))
        raise(E::ConnectionLost, "A ligação ao servidor da base de dados perdeu-se. Tentar novamente.");
    if (args.Has(
            {isc_network_error, isc_net_connect_err, isc_net_connect_listen_err, isc_unavailable, isc_connect_reject}))
        raise(E::ConnectionLost, ServerSilent);
    if (args.Has({isc_login, isc_login_error}))
        raise(E::Login, "O utilizador ou a senha da base de dados não são válidos.");
    if (args.Has({isc_conf_access_denied}))
        raise(E::Other,
              "O servidor não pode abrir esta base de dados. Se ela mudou de lugar, indicar o novo, que ./share"
              " mostra no computador onde está.");
    if (args.Has({isc_lock_conflict, isc_update_conflict, isc_lock_timeout, isc_deadlock}))
        raise(E::LockConflict, "O registo está a ser usado noutro posto de trabalho.");
    if (args.Has({isc_unique_key_violation, isc_no_dup}))
        raise(E::DuplicateKey, "Já existe um registo com o mesmo valor.");
    if (args.Has({isc_not_valid, isc_not_valid_for, isc_not_valid_for_var}))
        raise(E::MissingValue, "Falta preencher um valor obrigatório"
                                   + (args.strings.isEmpty() ? QString() : " (" + args.strings[0] + ")") + ".");
    // Every other page of rubbish has the bit of an enciphered one.
    if (args.Has({isc_bad_db_format, isc_db_corrupt, isc_bad_checksum, isc_bug_check, isc_page_type_err})
        || args.Says("appears encrypted") || args.Says("attachment to damaged database"))
        raise(E::Damaged, "A base de dados está danificada ou não é uma base de dados.");
    if (args.Has({isc_wrong_ods, isc_badodsver}))
        raise(E::OtherVersion, "A base de dados é de outra versão do motor de base de dados.");
    // When only part of a page fits, the engine tries again and then reports whatever error the system had last.
    if (args.Says("No space left") || args.Says("Disk quota") || args.Says("File too large")
        || args.Says("write_retry"))
        raise(E::DiskFull, "Não há espaço livre no disco da base de dados.");
    if (args.Says("already opened") || args.Says("incompatible with current") || args.Says("database shutdown")
        || args.Says("secondary server attachments") || args.Has({isc_shutdown, isc_obj_in_use}))
        raise(E::InUse, "A base de dados está a ser usada por outro programa.");
    // What is left of the I/O errors is told apart by the system's message alone. One that matches
    // none of these texts counts as damage.
    if (args.Has({isc_io_error})) {
        if (args.Says("No such file") || args.Says("Is a directory"))
            raise(E::NotFound, "A base de dados não foi encontrada.");
        if (args.Says("Read-only file system"))
            raise(E::NoPermission, ReadOnlyDisk + QStringLiteral("."));
        if (args.Says("ermission denied"))
            raise(E::NoPermission, "Sem permissão para abrir a base de dados.");
        raise(E::Damaged, "Erro de leitura ou escrita no ficheiro da base de dados.");
    }
    if (args.Has({isc_no_priv}))
        raise(E::NoPermission, "O utilizador da base de dados não tem permissão para esta operação.");
    if (args.Has({isc_string_truncation, isc_convert_error, isc_numeric_out_of_range, isc_transliteration_failed}))
        raise(E::Conversion, "Um valor não é válido ou é demasiado comprido para o seu campo.");
    if (args.Has({isc_dsql_error, isc_sqlerr, isc_dsql_relation_err, isc_dsql_field_err}))
        raise(E::BadStatement, "A base de dados não aceita a instrução.\r\r" + args.text);
    throw E(E::Other, "Erro na base de dados.\r\r" + args.text, args.text, args.blocker);
}

static std::vector<TColumn> ReadMetadata(Firebird::IMessageMetadata *metadata)
{
    TStatus status;
    std::vector<TColumn> columns(metadata->getCount(&status));
    for (unsigned i = 0; i < columns.size(); ++i) {
        // The lowest bit of a type code only says that the value may be null: 448 and 449 are both
        // SQL_VARYING. It is cleared so that one case label serves both, and nullability has its
        // own field.
        columns[i] = {.type = metadata->getType(&status, i) & ~1u,
                      .subType = metadata->getSubType(&status, i),
                      .length = metadata->getLength(&status, i),
                      .scale = metadata->getScale(&status, i),
                      .charSet = metadata->getCharSet(&status, i),
                      .offset = metadata->getOffset(&status, i),
                      .nullOffset = metadata->getNullOffset(&status, i),
                      .nullable = bool(metadata->isNullable(&status, i))};
    }
    status.Check();
    return columns;
}

// The character set of bytes that are no text.
static constexpr unsigned Octets = 1;

// Days are counted from 17 November 1858, the time of day in ten-thousandths of a second.
static constexpr qint64 FirstDay = 2400001;

// Copies instead of casting the pointer, since a place in a byte buffer need not be aligned for T.
template <typename T>
static T Read(const unsigned char *data)
{
    T value;
    memcpy(&value, data, sizeof value);
    return value;
}

template <typename T>
static void Write(unsigned char *data, T value)
{
    memcpy(data, &value, sizeof value);
}

// Takes the bytes as a value whatever the null flag says, so the caller has to look at the flag at
// nullOffset first.
QVariant ReadColumn(const TColumn &column, const unsigned char *data)
{
    // Decimals are stored as whole numbers with a negative scale: 12345 with scale -2 becomes
    // 123.45. Without a scale the number stays an integer and loses no digits.
    const auto scaled = [&column](qint64 value) {
        if (column.scale == 0)
            return QVariant(value);
        return QVariant(double(value) / std::pow(10.0, -column.scale));
    };
    const auto time = [](ISC_TIME value) { return QTime::fromMSecsSinceStartOfDay(int(value / 10)); };
    switch (column.type) {
    case SQL_SHORT: {
        const auto value = Read<qint16>(data);
        return column.scale == 0 ? QVariant(int(value)) : scaled(value);
    }
    case SQL_LONG: {
        const auto value = Read<qint32>(data);
        return column.scale == 0 ? QVariant(value) : scaled(value);
    }
    case SQL_INT64: return scaled(Read<qint64>(data));
    case SQL_FLOAT: return double(Read<float>(data));
    case SQL_DOUBLE:
    case SQL_D_FLOAT: return Read<double>(data);
    case SQL_BOOLEAN: return *data != 0;
    // Day 51544, for example, is Julian day 2451545, which is 1 January 2000.
    case SQL_TYPE_DATE: return QDate::fromJulianDay(FirstDay + Read<ISC_DATE>(data));
    case SQL_TYPE_TIME: return time(Read<ISC_TIME>(data));
    case SQL_TIMESTAMP: {
        const auto stamp = Read<ISC_TIMESTAMP>(data);
        return MomentOf(QDate::fromJulianDay(FirstDay + stamp.timestamp_date), time(stamp.timestamp_time));
    }
    // The first two bytes hold the length, and the text follows without an end mark. Bytes that
    // are no text are handed over unconverted.
    case SQL_VARYING: {
        const auto *text = reinterpret_cast<const char *>(data) + 2;
        const auto length = Read<quint16>(data);
        return column.charSet == Octets ? QVariant(QByteArray(text, length)) : QVariant(FromAnsi(text, length));
    }
    case SQL_TEXT: {
        // A CHAR comes filled up with blanks to its full length, so "AB" in a CHAR(5) has three to
        // drop. A value of blanks alone becomes an empty text.
        auto length = qsizetype(column.length);
        while (length > 0 && data[length - 1] == ' ')
            --length;
        return FromAnsi(reinterpret_cast<const char *>(data), length);
    }
    // Blob columns end here as well: the row holds only their id, whose contents ReadBlob fetches.
    default: return {};
    }
}

// Collects the segments until the engine reports no more data. A segment longer than the buffer
// arrives in pieces, which are appended like whole ones.
QByteArray ReadBlob(Firebird::IAttachment *attachment, Firebird::ITransaction *transaction, ISC_QUAD id)
{
    TStatus status;
    Firebird::IBlob *blob = attachment->openBlob(&status, transaction, &id, 0, nullptr);
    status.Check();
    QByteArray result;
    std::vector<char> buffer(65535);
    for (;;) {
        unsigned length = 0;
        const int answer = blob->getSegment(&status, unsigned(buffer.size()), buffer.data(), &length);
        if (status.Failed()) {
            // Check throws, so the handle has to be given back before it.
            blob->release();
            status.Check();
        }
        if (answer == IStatus::RESULT_NO_DATA)
            break;
        result.append(buffer.data(), length);
    }
    blob->close(&status);
    return result;
}

// Stores the data as a new blob of this transaction and returns the id that goes into the row. A
// segment's length has 16 bits, so 150000 bytes go out as 65535, 65535 and 18930. Empty data makes
// an empty blob, not a null.
static ISC_QUAD WriteBlob(Firebird::IAttachment *attachment, Firebird::ITransaction *transaction,
                          const QByteArray &data)
{
    TStatus status;
    ISC_QUAD id{};
    Firebird::IBlob *blob = attachment->createBlob(&status, transaction, &id, 0, nullptr);
    status.Check();
    for (qsizetype from = 0; from < data.size(); from += 65535) {
        blob->putSegment(&status, unsigned(std::min<qsizetype>(65535, data.size() - from)), data.constData() + from);
        if (status.Failed()) {
            // Cancelling gets a status of its own, so that the first error is still there to be
            // thrown.
            TStatus ignored;
            blob->cancel(&ignored);
            status.Check();
        }
    }
    blob->close(&status);
    status.Check();
    return id;
}

// Cuts the statement at each ":NAME" outside of quotes and comments.
static void SplitParams(const QString &sql, bool named, QStringList &names, QList<QByteArray> &texts)
{
    const qsizetype length = sql.size();
    qsizetype from = 0;
    const auto at = [&sql, length](qsizetype i) { return i < length ? sql[i] : QChar(); };
    // When the caller gives no parameters nothing is cut, and a block or procedure body keeps its
    // own ":NAME" variables.
    for (qsizetype i = 0; named && i < length; ++i) {
        const QChar c = sql[i];
        if (c == '\'' || c == '"') {
            // A doubled quote inside a literal needs no case: the first ends the literal and the
            // second begins another at once.
            for (++i; i < length && sql[i] != c; ++i) {
            }
        } else if (c == '-' && at(i + 1) == '-') {
            while (i < length && sql[i] != '\n')
                ++i;
        } else if (c == '/' && at(i + 1) == '*') {
            i = sql.indexOf("*/", i + 2);
            // A comment that is never closed takes the rest of the statement, which then goes to
            // the engine as it is.
            if (i < 0)
                break;
            ++i;
        } else if (c == ':' && (at(i + 1).isLetter() || at(i + 1) == '_')) {
            qsizetype end = i + 1;
            while (at(end).isLetterOrNumber() || at(end) == '_' || at(end) == '$')
                ++end;
            names << sql.mid(i + 1, end - i - 1).toUpper();
            texts << ToAnsi(sql.mid(from, i - from));
            from = end;
            // The loop adds one, and so goes on right behind the name.
            i = end - 1;
        }
    }
    // There is always one text more than names, which Prepare relies on. "A = :x AND B = :Y" gives
    // the names X and Y and the texts "A = ", " AND B = " and an empty one.
    texts << ToAnsi(sql.mid(from));
}

TStatement::TStatement(Firebird::IAttachment *attachment, Firebird::ITransaction *transaction, const QString &sql,
                       const QVariantMap &params)
    : m_attachment(attachment)
{
    SplitParams(sql, !params.isEmpty(), m_names, m_texts);
    // Zero stands for a plain "?"; any other number is the length of the VARCHAR that the
    // parameter is cast to.
    m_casts.assign(size_t(m_names.size()), 0);
    // The destructor does not run for an object whose constructor throws, so the handles obtained
    // so far are given back here.
    try {
        Prepare(transaction, params);
    } catch (...) {
        Free();
        throw;
    }
}

TStatement::~TStatement()
{
    Free();
}

// Prepare calls this before each new preparation, and the destructor at the end. The pointers are
// cleared so that a repeated call finds nothing to do.
void TStatement::Free() noexcept
{
    if (m_in)
        m_in->release();
    if (m_out)
        m_out->release();
    if (m_handle) {
        TStatus status;
        m_handle->free(&status);
        // A successful free has already given up the handle; only after a failed one is it still
        // ours to release.
        if (status.Failed())
            m_handle->release();
    }
    m_in = m_out = nullptr;
    m_handle = nullptr;
}

// Puts the statement together again with one "?" for each name, prepares it, reads both layouts
// and binds. Bind calls back here when a text needs a cast, so everything that depends on the
// layout, the input buffer included, is made anew each time.
void TStatement::Prepare(Firebird::ITransaction *transaction, const QVariantMap &params)
{
    Free();
    QByteArray sql = m_texts[0];
    for (qsizetype i = 0; i < m_names.size(); ++i) {
        const int length = m_casts[size_t(i)];
        sql += length == 0 ? QByteArray("?") : "CAST(? AS VARCHAR(" + QByteArray::number(length) + "))";
        sql += m_texts[i + 1];
    }
    TStatus status;
    m_handle = m_attachment->prepare(&status, transaction, unsigned(sql.size()), sql.constData(), 1,
                                     Firebird::IStatement::PREPARE_PREFETCH_METADATA);
    status.Check();
    m_hasCursor = m_handle->getFlags(&status) & Firebird::IStatement::FLAG_HAS_CURSOR;
    m_in = m_handle->getInputMetadata(&status);
    status.Check();
    m_out = m_handle->getOutputMetadata(&status);
    status.Check();
    m_params = ReadMetadata(m_in);
    m_columns = ReadMetadata(m_out);
    m_input.assign(m_in->getMessageLength(&status), 0);
    Bind(transaction, params);
}

const QHash<QString, int> &TStatement::ColumnNames()
{
    if (m_columnNames.isEmpty()) {
        TStatus status;
        // Backwards: of two columns of one name the first counts.
        for (int i = int(m_columns.size()) - 1; i >= 0; --i)
            m_columnNames.insert(FromAnsi(m_out->getAlias(&status, unsigned(i))), i);
    }
    return m_columnNames;
}

// The longest VARCHAR that the engine allows, in bytes, and so the limit of a cast.
static constexpr qsizetype LongestText = 32765;

// Dates are written year first, which sorts and is read the same everywhere. Byte arrays pass
// unconverted, so binary contents reach a blob unchanged.
static QByteArray TextOf(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::QByteArray: return value.toByteArray();
    case QMetaType::Bool: return value.toBool() ? "S" : "N";
    case QMetaType::QDate: return value.toDate().toString("yyyy-MM-dd").toLatin1();
    case QMetaType::QDateTime: return value.toDateTime().toString("yyyy-MM-dd HH:mm:ss").toLatin1();
    default: return ToAnsi(value.toString());
    }
}

// In a text, the first ten characters are the date and the rest is the time. "05-03-2024 14:30:00"
// fails the first format and fits the second, as 5 March. A time without seconds does not fit, and
// the result is then invalid, which Bind refuses.
static QDateTime DateOf(const QVariant &value)
{
    if (value.typeId() == QMetaType::QDate)
        return MomentOf(value.toDate());
    if (value.typeId() != QMetaType::QString)
        return value.toDateTime();
    const QString text = value.toString().trimmed();
    const QTime time = text.size() > 10 ? QTime::fromString(text.mid(10), " HH:mm:ss") : QTime(0, 0);
    for (const char *format : {"yyyy-MM-dd", "dd-MM-yyyy", "dd/MM/yyyy"}) {
        if (const QDate date = QDate::fromString(text.left(10), format); date.isValid() && time.isValid())
            return MomentOf(date, time);
    }
    return {};
}

// The names from the statement are in upper case, so keys written otherwise are found only by the
// second, slower pass. A missing parameter is an error and not a null. The result refers into the
// map, which must outlive it.
static const QVariant &ValueOf(const QVariantMap &params, const QString &name)
{
    if (const auto found = params.find(name); found != params.end())
        return *found;
    for (const auto &[key, value] : params.asKeyValueRange()) {
        if (key.compare(name, Qt::CaseInsensitive) == 0)
            return value;
    }
    throw EDatabaseError(EDatabaseError::BadStatement, "Falta o valor do parâmetro " + name + ".");
}

// Of a column that keeps this power of ten as 1. Nothing when the value is no number, or too large for any column.
static std::optional<qint64> IntegerOf(const QVariant &value, int scale)
{
    if (value.typeId() == QMetaType::Bool)
        return value.toBool();
    bool ok = false;
    // Whole numbers avoid the way through double, which is exact only up to 2 to the power of 53.
    if (scale == 0 && value.typeId() != QMetaType::Double) {
        const qint64 number = value.toLongLong(&ok);
        return ok ? std::optional(number) : std::nullopt;
    }
    // 19.99 for scale -2 is a little less than 1999 after multiplying, and would be cut to 1998
    // without rounding. The limit of 9.2e18 lies just inside the 64-bit range, beyond which the
    // conversion would have no defined result.
    const long double scaled = RoundDecimal(static_cast<long double>(value.toDouble(&ok)) * std::pow(10.0L, -scale), 0);
    return ok && std::fabs(scaled) < 9.2e18L ? std::optional(qint64(scaled)) : std::nullopt;
}

// Fills the input buffer, matching by position: each name in the statement became one "?", so the
// engine's parameter i takes the name i. A name that occurs twice is bound twice.
void TStatement::Bind(Firebird::ITransaction *transaction, const QVariantMap &params)
{
    const auto refuse = [](const QString &name, const QVariant &value) {
        throw EDatabaseError(EDatabaseError::Conversion, "O valor \"" + value.toString() + "\" não é válido.", name);
    };
    for (size_t i = 0; i < m_params.size(); ++i) {
        const TColumn &param = m_params[i];
        const QString &name = m_names[qsizetype(i)];
        const QVariant &value = ValueOf(params, name);
        unsigned char *data = m_input.data() + param.offset;
        const bool isNull = value.isNull();
        Write<qint16>(m_input.data() + param.nullOffset, isNull ? -1 : 0);
        if (isNull)
            continue;
        // Not-a-number would be stored as it is, and spoil every sum that meets it.
        bool ok = value.typeId() != QMetaType::Double || std::isfinite(value.toDouble());
        if (!ok)
            refuse(name, value);
        // The argument only chooses the width. 70000 cut to 16 bits is 4464, which differs from
        // the number, so it is refused instead of stored wrongly.
        const auto write = [&]<class T>(T) {
            const std::optional<qint64> number = IntegerOf(value, param.scale);
            ok = number && *number == T(*number);
            if (ok)
                Write(data, T(*number));
        };
        switch (param.type) {
        case SQL_TEXT:
        case SQL_VARYING: {
            const QByteArray text = TextOf(value);
            const unsigned room = param.length;
            if (unsigned(text.size()) > room) {
                // A condition may be longer than its column; a stored value may not.
                if (!m_hasCursor || text.size() > LongestText)
                    throw EDatabaseError(
                        EDatabaseError::Conversion,
                        "O texto \"" + value.toString().left(40) + "...\" é demasiado comprido para o seu campo.",
                        name);
                // Notes the needed length and prepares again with the cast, so that comparing a
                // 14-character text with a VARCHAR(10) column finds nothing instead of failing.
                // That Prepare has already bound all parameters, and the layout used here is gone,
                // so the loop must not go on.
                m_casts[i] = int(text.size());
                Prepare(transaction, params);
                return;
            }
            if (param.type == SQL_VARYING) {
                Write<quint16>(data, quint16(text.size()));
                memcpy(data + 2, text.constData(), size_t(text.size()));
            } else {
                memset(data, ' ', room);
                memcpy(data, text.constData(), size_t(text.size()));
            }
            break;
        }
        case SQL_SHORT: write(qint16()); break;
        case SQL_LONG: write(qint32()); break;
        case SQL_INT64: write(qint64()); break;
        case SQL_FLOAT: Write(data, value.toFloat(&ok)); break;
        case SQL_DOUBLE:
        case SQL_D_FLOAT:
            Write(data, value.toDouble(&ok));
            // The check above the switch sees only values that already are doubles; a text such as
            // "nan" becomes one just here.
            ok = ok && std::isfinite(value.toDouble());
            break;
        case SQL_BOOLEAN: *data = value.toBool(); break;
        case SQL_TYPE_DATE:
        case SQL_TIMESTAMP: {
            const QDateTime date = DateOf(value);
            ok = date.date().isValid();
            const auto day = ISC_DATE(date.date().toJulianDay() - FirstDay);
            if (param.type == SQL_TYPE_DATE)
                Write(data, day);
            else
                Write(data, ISC_TIMESTAMP{day, ISC_TIME(date.time().msecsSinceStartOfDay()) * 10});
            break;
        }
        case SQL_TYPE_TIME: Write(data, ISC_TIME(value.toTime().msecsSinceStartOfDay()) * 10); break;
        // The blob is written right away and the input holds only its id, which is why binding
        // needs the transaction.
        case SQL_BLOB: Write(data, WriteBlob(m_attachment, transaction, TextOf(value))); break;
        default: ok = false;
        }
        if (!ok)
            refuse(name, value);
    }
}

// Runs the statement with the values bound last. The row receives the output of a statement that
// yields at most one, such as an INSERT with RETURNING; a caller that passes none still gets a
// buffer made for the engine to write to.
void TStatement::Execute(Firebird::ITransaction *transaction, std::vector<unsigned char> *row)
{
    TStatus status;
    std::vector<unsigned char> ignored;
    std::vector<unsigned char> &output = row ? *row : ignored;
    output.assign(m_out->getMessageLength(&status), 0);
    m_handle->execute(&status, transaction, m_in, m_input.data(), m_columns.empty() ? nullptr : m_out, output.data());
    status.Check();
}

qint64 TStatement::ChangedRows()
{
    TStatus status;
    const auto changed = qint64(m_handle->getAffectedRecords(&status));
    status.Check();
    return changed;
}

// True when every column has its null flag set, and also when there are no columns.
bool TStatement::IsNull(const std::vector<unsigned char> &row) const
{
    return std::ranges::all_of(m_columns,
                               [&row](const TColumn &one) { return Read<qint16>(row.data() + one.nullOffset) != 0; });
}

// The caller owns the result set and has to close it.
Firebird::IResultSet *TStatement::OpenCursor(Firebird::ITransaction *transaction)
{
    TStatus status;
    Firebird::IResultSet *results = m_handle->openCursor(&status, transaction, m_in, m_input.data(), m_out, 0);
    status.Check();
    return results;
}

// Hands the rows over one after another until visit returns false. All of them use the same
// buffer, so visit must copy what it wants to keep.
void TStatement::Fetch(Firebird::ITransaction *transaction, std::vector<unsigned char> &row,
                       const std::function<bool()> &visit)
{
    Firebird::IResultSet *results = OpenCursor(transaction);
    // Closes the cursor also when visit throws. The separate status leaves the one of the fetch
    // untouched, and a result set that could not be closed is released instead.
    const auto close = qScopeGuard([results] {
        TStatus closing;
        results->close(&closing);
        if (closing.Failed())
            results->release();
    });
    TStatus status;
    row.assign(m_out->getMessageLength(&status), 0);
    while (results->fetchNext(&status, row.data()) == IStatus::RESULT_OK && visit()) {
    }
    // The loop ends alike at the last row, at the visitor's wish and on an error; only this check
    // tells the error from the others.
    status.Check();
}
