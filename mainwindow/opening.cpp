#include "mainwindow/opening.h"

#include "atcomm/einvoice/platforms/platformsettings.h"
#include "backup/backupentries.h"
#include "backup/ground/backupsettings.h"
#include "backup/ground/catalog.h"
#include "backup/ground/datachecks.h"
#include "backup/loss/settlement.h"
#include "backup/upgrade/tablecopy.h"
#include "certification/calllog.h"
#include "certification/keys.h"
#include "certification/keyscheck.h"
#include "certification/keysetup.h"
#include "certification/series.h"
#include "certification/seriesscreen.h"
#include "certification/taxrules.h"
#include "frame/company/company.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/forms/grlmessage.h"
#include "frame/login/entrance.h"
#include "frame/login/grlloginsetdlg.h"
#include "frame/login/login.h"
#include "frame/start/cleanend.h"
#include "frame/start/connection.h"
#include "frame/start/session.h"
#include "frame/start/version.h"
#include "frame/users/rights.h"
#include "mainwindow/companychoice.h"
#include "mainwindow/mainform.h"
#include "masterdata/company/configuracaoempresadlg.h"
#include "masterdata/tables/referencetables.h"
#include "masterdata/tables/vatrates.h"
#include "platform/database/damage.h"
#include "platform/forms/component.h"
#include "platform/system/settings.h"

static constexpr const char *SendToSupport =
    "Enviar a cópia de segurança para os serviços técnicos da Orvik, por forma a tentar resolver o problema.";

static bool Ask(const QString &question)
{
    return ShowGrlMessage(question, GrlKind::Warning, gbYes | gbNo) == mrYes;
}

// Documents that were whole once are not looked at again: over years of them that takes longer than the rest of the
// start. A few are, or each start would write that down.
static bool CheckDocLines()
{
    constexpr int Few = 1000;
    const int newest = TDatabase::Main().Row("SELECT GEN_ID(GEN_DOC_CAB_CLI, 0) FROM RDB$DATABASE")->first().toInt();
    const auto docs = FindNewDocsWithoutLines(TDatabase::Main());
    if (docs.empty()) {
        if (newest > LastWholeDoc(TDatabase::Main()) + Few
            && !SetAppProp(WholeDocsMark, {.prop1 = QString::number(newest)}, AppPropOwner::Everybody))
            qWarning("The next start looks at all documents again.");
        return true;
    }
    const QString problem =
        "Encontrada inconsistência de dados em detalhes de documento.\r\r" + TextOf(docs)
        + "\r\rContactar os serviços da Orvik o mais rápido possível para tentar resolver o problema.";
    const QDate oldest = std::ranges::min(docs, {}, &TDocWithoutLines::issued).issued;
    if (oldest.daysTo(ServerNow().date()) > 2)
        ShowGrlMessage(problem + "\r\rImpossível continuar.\r\rA seguir pode reparar os dados ou restaurar uma cópia de"
                           + " segurança.",
                       GrlKind::Error);
    else if (Ask(problem + "\r\rContinuar?"))
        return true;
    NoteDamage();
    return false;
}

bool CheckTemplates(TMainForm &form)
{
    const bool consistent = DisableInconsistentTemplates();
    // A restore may have brought sound ones since.
    FindMenuItem(form.MainMenu(), "ConfiguradordeModelos1")->setEnabled(consistent);
    if (consistent)
        return true;
    ShowGrlMessage(
        "Foram detetadas inconsistências nos modelos.\r"
        "Não poderá usar nem os modelos inconsistentes, nem o configurador de modelos enquanto o problema não for "
        "resolvido.\r\rQuando for conveniente, deverá parar de trabalhar e enviar um pedido de suporte para os "
        "serviços da Orvik com uma cópia de segurança atualizada, indicando inconsistências nos modelos para que "
        "possamos resolver.\r\rNão poderá trabalhar no programa enquanto a assistência não se encontrar concluída.");
    return false;
}

bool CheckData(TMainForm &form)
{
    if (const auto problem = CheckDataIntegrity()) {
        ShowGrlMessage("Foram detetadas inconsistências nos dados.\r\r"
                           + (problem->code ? "Código de erro: " + QString::number(problem->code) + "\r\r" : QString())
                           + problem->text + "\r\r" + SendToSupport,
                       GrlKind::Error);
        ExecuteBackup(TBackupOccasion::DataProblem, true);
        NoteDamage();
        return false;
    }
    if (!CheckDocLines())
        return false;
    CheckTemplates(form);
    return true;
}

static bool CheckCompanyIdentity(const TRestoreOffer &restore)
{
    LoadCompany(CurrentCompanyId());
    const TCompany &company = Company();
    if (!company.name.isEmpty() && NormalizeNIF(company.taxNumber) != FinalConsumerNIF && company.taxRegion > 0)
        return true;
    TConfiguracaoEmpresaDlg dialog(nullptr, true);
    if (restore && IsSupervisor(CurrentUserCode()) && !TDatabase::Main().Row("SELECT 1 FROM DOC_CAB_CLI"))
        dialog.OfferRestore(restore);
    return dialog.ShowModal() == mrOk;
}

static bool CheckPassword()
{
    const auto user = LoneBuiltInUser();
    return !user || user->hasPassword || ExecLoginSetDlg();
}

static bool CheckPaymentModes()
{
    while (
        TDatabase::Main().Row("SELECT FIRST 1 1 FROM MODOPAG WHERE ID_EMPRESA = :EMPRESA AND COALESCE(CODIGO, '') = ''",
                              {{"EMPRESA", CurrentCompanyId()}})) {
        if (!Ask(
                "Detetados modos de pagamento sem tipo, nesta empresa.\r\rÉ necessário indicar o tipo dos modos de pagamento, "
                "para continuar.\r\rIndicar agora?"))
            return false;
        PickReference("MODOPAG");
    }
    return true;
}

static bool CheckVatExemptions()
{
    while (CountInvalidExemptions(CurrentCompanyId()) > 0) {
        if (!Ask(
                "Foram encontradas taxas de IVA isentas inválidas.\r\rDeverá editar as taxas de IVA que apresentem erro no "
                "\"Motivo de isenção base\" e selecionar um motivo de isenção válido.\r\rNão poderá utilizar o programa "
                "enquanto o problema não for resolvido.\r\rContinuar?"))
            return false;
        RepairVatExemptions();
    }
    return true;
}

bool CompleteCompany(const TRestoreOffer &restore)
{
    EnsureDefaultSeries();
    if (!CheckCompanyIdentity(restore) || !CheckPassword() || !CheckPaymentModes())
        return false;
    if (!CheckVatExemptions())
        return false;
    CheckYearSeriesRegistrations();
    MoveOldPlatformCredentials();
    return true;
}

static bool MayBackUp(TMainForm &form)
{
    ApplyMenuRights();
    return FindMenuItem(form.MainMenu(), "Criarcpiadesegurana1")->isEnabled();
}

static bool CheckBackupObligation(TMainForm &form)
{
    const TDamageWatch damage;
    const TBackupOutcome outcome = ExecuteBackup(TBackupOccasion::Start, MayBackUp(form));
    // The offer to repair comes next.
    if (damage.Seen())
        return false;
    if (outcome != TBackupOutcome::Overdue)
        return true;
    ShowGrlMessage(
        "As aplicações certificadas obrigam à criação periódica de cópias de segurança.\r\rImpossível continuar.",
        GrlKind::Error);
    return false;
}

static void OfferBackupSettings(TMainForm &form)
{
    if (!LoadBackupSettings().folder.isEmpty() || !MayBackUp(form))
        return;
    ShowGrlMessage("Por favor efetue a configuração de cópias de segurança.", GrlKind::Information);
    ExecuteBackup(TBackupOccasion::Configuration, true);
}

// The restored data have users of their own.
static bool OpenRestored(TMainForm &form)
{
    SetCurrentUser(0);
    return OpenSession(form);
}

static bool BringDataUpToDate()
{
    TDatabase &data = TDatabase::Main();
    if (DataVersion(data) >= ProgramVersion)
        return true;
    // To a workstation that lacks the keys, a supervisor's login brings them.
    if (TableNames(data).contains("CHAVES_SELO") && SettleKeys() == KeyState::Missing
        && !(ExecLogin() && CheckKeysForConversion()))
        return false;
    const bool done = UpgradeOlderData();
    CloseUserSession();
    SetCurrentUser(0);
    return done;
}

bool OpenSession(TMainForm &form)
{
    if (!CheckDBVersion(ProgramVersion) || !CheckFBVersions(WorkstationSetting("FBMinVersion", "3.0")))
        return false;
    // Before anybody trusts a figure.
    if (!CheckAfterUncleanEnd())
        return false;
    // Before anything makes new ones, such as a series, whose numbers would begin again.
    if (!FindEmptiedTables(TDatabase::Main()).isEmpty()) {
        NoteDamage();
        return false;
    }
    if (DataVersion(TDatabase::Main()) == ProgramVersion)
        PutProgramRowsBack(TDatabase::Main());
    LogOutTheCutOff();
    if (!BringDataUpToDate())
        return false;
    // The conversion of an update's copy may need them. Where they are missing, a supervisor's login brings them.
    EnsureInstallationKeys();
    MakeCallLogFolder();
    if (!RestoreUpdateBackup() || !CheckData(form) || !ExecLogin() || !CheckInstallationKeys() || !ChooseCompany())
        return false;
    TWindowAsk ask;
    if (SettleLoss(ask, [] { return ShowRestoreDialog(nullptr); }))
        return OpenRestored(form);
    if (IsSupervisor(CurrentUserCode()))
        TellUnattendedFailure(ask);
    if (!CheckBackupObligation(form))
        return false;
    bool restored = false;
    if (!CompleteCompany([&restored](QWidget *owner) { return restored = ShowRestoreDialog(owner); }))
        return restored && OpenRestored(form);
    // The data may have been replaced on the way.
    BeginUse();
    // A server tells only at a connection which databases it has, so there the next backup clears up.
    if (!TDatabase::Main().IsRemote())
        ClearBackupLeftovers();
    // The first backup may be the first to read all data.
    const TDamageWatch damage;
    OfferBackupSettings(form);
    return !damage.Seen();
}
