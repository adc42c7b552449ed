#include "backup/upgrade/copychecks.h"

#include "backup/ground/catalog.h"
#include "backup/log/fingerprint.h"
#include "backup/log/lacking.h"
#include "certification/keys.h"
#include "certification/keysetup.h"
#include "certification/taxrules.h"
#include "frame/data/rows.h"
#include "frame/start/version.h"
#include "platform/database/confinedcopy.h"
#include "platform/system/installation.h"

#include <ibase.h>

// The data version from which series are registered with the tax authority.
constexpr int FirstVersionWithSeries = 200;

// Data of this version and later were made by this program, with no other code than its own.
constexpr int FirstKnownCode = 206;
// What such versions had and this one has not. Whoever drops a view, trigger or routine from the schema adds it.
static const QStringList FormerCode{"ANALISEVEND",   "AUX_PRECARIO_BIU",  "F_BIGSUBSTR",    "LSTMOVART_COMPRAS",
                                    "LSTTOPART",     "LSTVALDOCCLI",      "LSTVALDOCFORN",  "LSTVALDOCFORN_DOCS",
                                    "LSTVALDUMPCLI", "LSTVALDUMPCLI_ALL", "LSTVALDUMPFORN", "LSTVALDUMPFORN_DOCS"};

static const QString LogRefused = "Erro ao restaurar a Cópia de segurança: ";
static const QString LogOtherApplication = LogRefused + "Cópia de segurança de outra aplicação.";
static const QString AskUs = "\r\rPara mais esclarecimentos, entre em contacto com os nossos serviços.";
static const TCopyRefusal OtherApplication{"Erro ao restaurar.\r\rCópia de segurança de outra aplicação.",
                                           LogOtherApplication};

// Those of a business database that cannot be read count as none.
static QMap<QString, QByteArray> OwnCode()
{
    return UnlessDamaged([] { return CodeOf(TDatabase::Main()); }, {});
}

// A statement that is put together as a text can be one for another database. The engine has no other way out that its
// settings do not close. The same bytes may also be a length or a part of a text, which only the engine can tell apart.
static bool MayReachOut(const QByteArray &code)
{
    return code.contains(char(blr_exec_stmt)) || code.contains(char(blr_exec_sql))
           || code.contains(char(blr_exec_into));
}

bool NeedsConfinement(const QString &fileName, const TStepProgress &progress)
{
    const TConfinedCopy structure(TConfinedCopy::Structure, fileName, progress);
    TDatabase copy;
    copy.Connect(structure.Login());
    const QMap<QString, QByteArray> own = OwnCode();
    const auto code = CodeOf(copy);
    return std::ranges::any_of(code.asKeyValueRange(), [&own](const auto &item) {
        return MayReachOut(item.second) && own.value(item.first) != item.second;
    });
}

QStringList ForeignCode(TDatabase &copy)
{
    const QMap<QString, QByteArray> own = OwnCode();
    const int version = DataVersion(copy);
    if (own.isEmpty() || version < FirstKnownCode)
        return {};
    QStringList names;
    for (const auto &[name, code] : CodeOf(copy).asKeyValueRange()) {
        // Of an older version's own code only the names are known, and its columns may be others.
        const bool isOwn = version == ProgramVersion
                               ? own.value(name) == code
                               : own.contains(name) || FormerCode.contains(name) || name.contains('.');
        if (!isOwn)
            names << name;
    }
    return names;
}

static bool HasTable(TDatabase &copy, const QString &table)
{
    return copy.Row("SELECT 1 FROM RDB$RELATIONS WHERE RDB$RELATION_NAME = :NAME", {{"NAME", table}}).has_value();
}

static QVariant Identity(TDatabase &database, const QString &column)
{
    const auto row = database.Row("SELECT " + column + " FROM ZOR");
    return row ? row->first() : QVariant();
}

bool IsIncompleteCopy(TDatabase &copy)
{
    return copy.Row("SELECT MON$SHUTDOWN_MODE FROM MON$DATABASE")->first().toInt() != 0
           || (HasTable(copy, "ZOR") && Identity(copy, "ID").toInt() != 1);
}

bool IsRecentLoss(const QDateTime &repaired)
{
    constexpr int DaysToNoticeLoss = 60;
    return repaired.isValid() && repaired.daysTo(ServerNow()) < DaysToNoticeLoss;
}

static QString DescribeLastBackup(TBackupLog &log)
{
    const TBackupLog::TBackup last = log.LastBackup();
    if (last.file.isEmpty())
        return {};
    const QString which =
        "feita em " + last.made.toString("dd-MM-yyyy 'às' HH:mm") + " no posto " + last.workstation + ":\r" + last.file;
    const TBackupLog::TLossyRepair repair = log.LastLossyRepair();
    if (!IsRecentLoss(repair.made) || last.made < repair.made
        || (repair.restored.isValid() && repair.restored < last.made))
        return "A cópia a restaurar é a última, " + which;
    return "A última foi " + which + "\r\rEssa é de depois de uma reparação em que se perderam dados, e não os tem. "
           + repair.finding;
}

// One that has them all is as good as the last, which may have been made while the log did not answer.
static bool LacksKnownDocs(TBackupLog &log, TDatabase &copy)
{
    const QStringList known = log.LastBackupCodes();
    if (known.isEmpty() || !HasTable(copy, "DOC_CAB_CLI") || known.contains(ComputeDocsFingerprint(copy)))
        return false;
    return !WhatIsLacking(log, copy, TDepth::Documents, TDatabase::Main()).IsEmpty();
}

bool IsOtherSoftwareCopy(TDatabase &copy)
{
    if (Identity(copy, "VERSAOBD").toInt() < FirstVersionWithSeries)
        return false;
    const int own = GetSoftwareCertNumber().toInt();
    // A new computer gets its certificate number from the copy, with the keys. Where it has them, the number has
    // changed.
    if (HasTable(copy, "CHAVES_SELO")
        && copy.Row("SELECT 1 FROM CHAVES_SELO WHERE :OWN = 0 OR CS_ID = :ID",
                    {{"OWN", own}, {"ID", WorkstationSealKey().id}}))
        return false;
    // Series of the time before the certificate have no number.
    return copy.Row("SELECT 1 FROM SERIES_VAL WHERE SRSV_NUM_SOFTWARE NOT IN (0, :OWN)", {{"OWN", own}}).has_value();
}

std::optional<TCopyRefusal> RefuseForeignCopy(TDatabase &copy)
{
    if (!HasTable(copy, "ZOR"))
        return OtherApplication;
    if (IsOtherSoftwareCopy(copy))
        return TCopyRefusal{
            "Não é permitido restaurar base de dados de aplicação diferente.\r"
            "Só é possível converter dados através do ficheiro SAF-T PT."
                + AskUs,
            LogOtherApplication};
    if (Identity(copy, "APLICACAO").toString() != Identity(TDatabase::Main(), "APLICACAO").toString())
        return OtherApplication;
    if (Identity(copy, "VERSAOBD").toInt() > Identity(TDatabase::Main(), "VERSAOBD").toInt())
        return TCopyRefusal{
            "Erro ao restaurar.\r\rCópia de segurança de uma versão superior.\r\r"
            "Instalar uma versão mais recente da aplicação e tentar de novo.",
            LogRefused + "Cópia de segurança de uma versão superior."};
    return {};
}

std::optional<TCopyRefusal> RefuseCopy(TDatabase &copy, const QString &fileName)
{
    if (IsIncompleteCopy(copy))
        return TCopyRefusal{
            "Cópia de segurança incompleta.\r\rContactar os serviços da Orvik para tentar resolver o "
            "problema.\r\rImpossível concluir o restauro dos dados.",
            "Erro ao restaurar a Cópia de segurança incompleta: " + fileName};
    return RefuseForeignCopy(copy);
}

// It does not change once there are documents.
static QSet<QString> TaxNumbers(TDatabase &data)
{
    QSet<QString> numbers;
    for (const QString &number : ReadNames(data, "SELECT CONTRIBUINTE FROM EMPRESA WHERE ID_EMPRESA > 0"))
        numbers << NormalizeNIF(number);
    return numbers - QSet<QString>{"", FinalConsumerNIF};
}

QString OtherBusinessOf(TDatabase &copy)
{
    const QSet<QString> own = UnlessDamaged([] { return TaxNumbers(TDatabase::Main()); }, {});
    if (own.isEmpty() || own.intersects(TaxNumbers(copy)))
        return {};
    return "Cópia de segurança de outra empresa:\r"
           + ReadNames(copy, "SELECT NOME || ', NIF ' || CONTRIBUINTE FROM EMPRESA WHERE ID_EMPRESA > 0").join('\r');
}

// What was issued to try the program out is no reason to stay without the business's data.
static QString WayFromTrial()
{
    return "\r\rSe o programa só foi experimentado neste computador: sair dele, mudar o nome da pasta " + DataFolder()
           + " e abri-lo de novo. Começa sem dados, e com \"Já tenho uma cópia de segurança...\".";
}

// Not so an earlier state of the present data: whoever began without data would lose what came later.
static bool BeganElsewhere(TDatabase &copy)
{
    const QString first = "SELECT FIRST 1 DATA_REGISTO FROM DOC_CAB_CLI ORDER BY CODIGO_DOCUMENTO";
    const auto firstOfCopy = copy.Row(first);
    return firstOfCopy && firstOfCopy != TDatabase::Main().Row(first);
}

TCopyRefusal RefuseOtherBusiness(const QString &companies)
{
    return {"Erro ao restaurar.\r\r" + companies + WayFromTrial(), LogRefused + "Cópia de segurança de outra empresa."};
}

std::optional<TCopyRefusal> RefuseOtherThanLast(TDatabase &copy)
{
    TBackupLog log;
    if (!LacksKnownDocs(log, copy))
        return {};
    QString text =
        "Por indicação da AT não é permitido restaurar cópia de segurança com valores diferentes da ultima feita."
        + AskUs;
    if (const QString last = DescribeLastBackup(log); !last.isEmpty())
        text += "\r\r" + last;
    if (BeganElsewhere(copy))
        text += WayFromTrial();
    return TCopyRefusal{text, LogRefused + "Cópia de segurança com valores diferentes de ultima."};
}

QString DoubtOfCopy(TDatabase &copy)
{
    std::optional<TBackupLog> log;
    try {
        log.emplace().LastBackupCodes();
    } catch (const EDatabaseError &error) {
        return "Não se sabe se esta é a última cópia de segurança.\r\r" + error.Text();
    }
    return LacksKnownDocs(*log, copy) ? "Esta não é a última cópia de segurança.\r\r" + DescribeLastBackup(*log)
                                      : QString();
}
