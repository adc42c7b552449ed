/*
 * Runs the main window from login to close. StartSession connects the database, lets a user in and
 * has ShowForUser fill menus, bar and status line; LogOff and a restore come back to it through
 * RestartSession, and closing ends with the Ended signal. A kind chosen in the bar arrives in
 * ShowKind, which switches the stacked pages between the document list and the overview. Commands
 * on a document take the one selected in the list, while those that may change the company's
 * values reload everything shown with Carrega_InfoBase.
 */
#include "mainwindow/mainform.h"

#include "backup/backupentries.h"
#include "backup/ground/datachecks.h"
#include "backup/loss/settlement.h"
#include "backup/rescue.h"
#include "backup/runs/repairrun.h"
#include "frame/company/company.h"
#include "frame/company/modules.h"
#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/virtualkeyboard.h"
#include "frame/links.h"
#include "frame/login/validadepasswordfrm.h"
#include "frame/menus/menufavorites.h"
#include "frame/menus/shortcutbar.h"
#include "frame/start/connection.h"
#include "frame/start/contacts.h"
#include "frame/start/session.h"
#include "frame/start/sessiontimer.h"
#include "frame/users/rights.h"
#include "mainwindow/companychoice.h"
#include "mainwindow/docbar.h"
#include "mainwindow/doccommands.h"
#include "mainwindow/docpage.h"
#include "mainwindow/docstate.h"
#include "mainwindow/linking.h"
#include "mainwindow/menutree.h"
#include "mainwindow/opening.h"
#include "mainwindow/overviewpage.h"
#include "masterdata/company/configuracaoempresadlg.h"
#include "masterdata/tables/listrecords.h"
#include "masterdata/tables/referencetables.h"
#include "masterdata/tables/vatrates.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"
#include "platform/forms/component.h"
#include "platform/system/settings.h"
#include "reports/reports.h"
#include "screens/users/userslist.h"
#include "taxfiles/import/importsaf_tptdlg.h"

#include <QCloseEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QMenuBar>
#include <QPushButton>
#include <QScreen>
#include <QStackedWidget>
#include <QStatusBar>

// What only this window has; colours come from the palette of the user.
static constexpr const char *Look = R"(
    #opBar { background: palette(base); border-right: 1px solid palette(midlight); }
    #opBar QPushButton { border: 1px solid transparent; background: transparent; text-align: left; padding: 7px 9px; }
    #opBar QPushButton:hover { background: palette(alternate-base); }
    #opBar QPushButton:checked { font-weight: 600; background: palette(window); }
    #opBar #opBarClients, #opBar #opBarSuppliers { min-width: 0; text-align: center; padding: 7px 3px; }
    #opBarKinds { border: 1px solid transparent; outline: none; }
    #opBar QPushButton:focus, #opBarKinds:focus { border: 1px solid palette(highlight); border-radius: 5px; }
    #opBarKinds::item { height: 32px; border-radius: 5px; padding-left: 6px; }
    #opBarKinds::item:hover { background: palette(alternate-base); }
    #opBarKinds::item:selected { background: palette(highlight); color: palette(highlighted-text); }
    #DBGridDocs::item { border: 0; padding: 0 7px; }
    #btConsulta { min-width: 0; padding: 5px 8px; }
    #lbTipoDoc, #PageTitle { font-size: 17pt; font-weight: 600; }
    #lbGrupo, #lbTotais { color: palette(dark); }
    *[card="true"] { background: palette(base); border: 1px solid palette(midlight); border-radius: 7px; }
    #CardTitle { font-weight: 600; padding: 0 12px 6px 12px; }
    #CardLine { border: none; background: transparent; padding: 0; text-align: left; }
    #CardLine:hover { background: palette(alternate-base); }
    #CardFigure { font-weight: 600; }
    QStatusBar { border-top: 1px solid palette(midlight); }
    QStatusBar QLabel { padding: 2px 8px; color: palette(dark); }
)";

// Kept per workstation, as Base64 text that closeEvent writes and BuildWindow reads. The two
// settings below are stored once for everybody.
static constexpr const char *PlaceSetting = "JanelaPrincipal";
static constexpr const char *QuickAccessSetting = "CFG_FLAG_ACCESS";
static constexpr const char *SupportCheckSetting = "CFG_SUP_ARRANQUE";

TMainForm::TMainForm()
    : m_shortcuts(new TShortcutBar(this))
    , m_bar(new TDocBar(this))
    , m_docs(new TDocPage)
    , m_overview(new TOverviewPage)
    , m_pages(new QStackedWidget(this))
    , m_company(new QLabel(this))
    , m_user(new QLabel(this))
    , m_status(new QLabel(this))
{
    LinkSubsystems();
    setWindowTitle(QCoreApplication::applicationName());
    setStyleSheet(Look);
    menuBar()->setObjectName("MainMenu");
    // Must come before BuildWindow, which looks up mnuRecuperacaoDocs in the finished menu bar to
    // connect the recovery label to it.
    BuildMenu(menuBar(), MainMenuTree(), *this);
    auto *docMenu = new QMenu(this);
    docMenu->setObjectName("PopupMenu1");
    BuildMenu(docMenu, DocMenuTree(), *this);
    m_docs->SetMenu(docMenu);
    // One menu serves all documents, so what it offers is worked out anew each time it is about to
    // open.
    connect(docMenu, &QMenu::aboutToShow, this, [this, docMenu] { OfferDocCommands(*docMenu, *m_docs); });
    BuildWindow();

    // A null kind stands for the overview: ShowStatusOverview only selects null in the bar, and
    // the pages follow through this signal.
    connect(m_bar, &TDocBar::KindSelected, this, &TMainForm::ShowKind);
    connect(m_overview, &TOverviewPage::MenuItemWanted, this, &TMainForm::ClickMenuItem);
    // Queued, because the line that was clicked is made anew afterwards.
    connect(m_overview, &TOverviewPage::AlertWanted, this, &TMainForm::OpenAlert, Qt::QueuedConnection);
}

TMainForm::~TMainForm() = default;

void TMainForm::BuildWindow()
{
    m_pages->addWidget(m_overview);
    m_pages->addWidget(m_docs);
    auto *content = new QWidget(this);
    auto *column = new QVBoxLayout(content);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(m_shortcuts);
    auto *row = new QHBoxLayout;
    column->addLayout(row, 1);
    row->setSpacing(0);
    row->addWidget(m_bar);
    row->addWidget(m_pages, 1);
    setCentralWidget(content);

    m_status->setObjectName("lbEstado");
    statusBar()->setSizeGripEnabled(false);
    statusBar()->addWidget(m_company);
    statusBar()->addWidget(m_status, 1);
    auto *recovery = new QLabel("Recuperação de documentos ligada", this);
    recovery->setStyleSheet("background: #b3261e; color: white;");
    statusBar()->addPermanentWidget(recovery);
    recovery->hide();
    // Follows toggled and not triggered, so the label also goes when LoadMenuSettings clears the
    // check in code for the next user.
    connect(menuBar()->findChild<QAction *>("mnuRecuperacaoDocs"), &QAction::toggled, recovery, &QLabel::setVisible);
    statusBar()->addPermanentWidget(m_user);
    resize(1180, 760);
    // With nothing stored yet, restoreGeometry gets an empty array and returns false, and the
    // window opens maximized. The 1180 by 760 set before remain its normal size.
    if (!restoreGeometry(QByteArray::fromBase64(WorkstationSetting(PlaceSetting).toLatin1())))
        setWindowState(Qt::WindowMaximized);
}

bool TMainForm::StartSession()
{
    // Who logs in by touch needs it already.
    LoadVirtualKeyboardSetting();
    // Each pass is a whole try: connect, log in, show. It is repeated only when damage was seen
    // and RescueDamagedDatabase returned true; a failed connection, an OpenSession that returns
    // false or another database error ends in false.
    while (ConnectDatabase(RescueLostDatabase)) {
        // Made outside the try block, since both the handler and the test at the end of the pass
        // ask it. Each pass gets a new one.
        const TDamageWatch damage;
        try {
            // ShowForUser lies within the try as well, so a database error while the window is
            // being filled is handled like one during login.
            if (TFirebirdServices::NamingItsEnd(TDatabase::Main().Login(), [this] { return OpenSession(*this); })) {
                ShowForUser();
                return true;
            }
        } catch (const EDatabaseError &error) {
            // Without a window the program could not be left. Damage is told with the offer to mend it.
            if (!damage.Seen())
                ShowGrlMessage("Não foi possível abrir o programa.\r" + error.Text(), GrlKind::Error);
        }
        // Somebody may have entered, and the next try asks again who works.
        CloseUserSession();
        if (!damage.Seen() || !RescueDamagedDatabase())
            break;
    }
    return false;
}

void TMainForm::ShowForUser()
{
    // The assignment alone would build the new advice before destroying the old one, and for a
    // moment two would exist.
    m_damageAdvice.reset();
    m_damageAdvice = std::make_unique<TDamageAdvice>("\r\rUsar \"Diversos\\Reparar dados\".");
    MarkUserLoggedIn("Entrou na Aplicação.");
    StartSessionTimer(m_status);
    ApplyMenuRights();
    LoadMenuSettings();
    BuildMenuFavorites();
    Carrega_Botao();
    Carrega_InfoBase();
    // Comes after Carrega_InfoBase, which has just reloaded the bar from which the first entry is
    // taken.
    m_bar->SelectFirst();
    // The available size leaves out the taskbar but not this window's own title bar, hence the
    // deduction. With 1366 by 728 available and a title bar of 30, the room is 698 high, so a
    // window of 760 is shown maximized.
    const QSize room = screen()->availableSize() - QSize(0, style()->pixelMetric(QStyle::PM_TitleBarHeight));
    if (width() > room.width() || height() > room.height())
        showMaximized();
    else
        show();
}

void TMainForm::Carrega_InfoBase()
{
    // Goes first, because the name shown below is read from Company(), and bar and list are to be
    // reloaded for the new values.
    LoadCompany(CurrentCompanyId());
    m_company->setText(Company().name.isEmpty() ? "Empresa por configurar" : Company().name);
    m_user->setText(GetCurrentUserName());
    m_bar->Reload();
    m_docs->Refresh();
}

void TMainForm::ShowKind(const TDocKind *kind)
{
    if (kind) {
        // Commands and page are in place before the kind is loaded, and the focus comes last, so
        // that the keys go to the list now in front.
        m_docs->SetCommands(DocCommands(*kind, *m_docs));
        m_pages->setCurrentWidget(m_docs);
        m_docs->ShowKind(kind);
        m_docs->DBGridDocs->setFocus();
    } else {
        // Restore and repair rely on this Close: they go to the overview before they touch the
        // database.
        m_docs->Close();
        m_pages->setCurrentWidget(m_overview);
        m_overview->Reload();
    }
}

void TMainForm::ShowStatusOverview()
{
    m_bar->Select(nullptr);
}

// Tells the user of an item that is withheld.
static bool MayUse(const QAction *item)
{
    // An item that was not found is null and gives false without a message; the message is for one
    // that exists but is disabled.
    if (item && !item->isEnabled())
        ShowGrlMessage("Utilizador sem acesso á opção de menu.");
    return item && item->isEnabled();
}

bool TMainForm::ClickMenuItem(const QString &name)
{
    QAction *item = FindMenuItem(menuBar(), name);
    if (!MayUse(item))
        return false;
    // QAction::trigger does nothing on a disabled item, so without the test above the caller would
    // get true although nothing ran.
    item->trigger();
    return true;
}

void TMainForm::OpenAlert(const TAlert *alert)
{
    // The right to the menu item also governs the report opened directly below, where no menu item
    // is triggered that could withhold it.
    if (!MayUse(FindMenuItem(menuBar(), alert->menuItem)))
        return;
    if (alert->report.isEmpty())
        ClickMenuItem(alert->menuItem);
    else
        ShowReport({.key = alert->report, .alertDays = alert->Days(), .owner = this});
    RefreshDocs();
}

TMainWindow::TSelection TMainForm::Selection() const
{
    const TDocKind *kind = m_docs->Kind();
    // With no kind on the page the caller gets an empty selection, and the kind is not
    // dereferenced.
    if (!kind)
        return {};
    const TDocPage::TDoc doc = m_docs->SelectedDoc();
    return {.docType = int(kind->docType),
            .keptWithClients = kind->KeptWithClients(),
            .docCode = doc.code,
            .party = doc.party};
}

void TMainForm::RefreshDocs()
{
    m_docs->Refresh();
    // While hidden, the overview needs no reload, because ShowKind reloads it whenever it brings
    // it to the front.
    if (m_pages->currentWidget() == m_overview)
        m_overview->Reload();
}

void TMainForm::Carrega_Botao()
{
    m_shortcuts->Reload();
}

void TMainForm::CloseProgram()
{
    // Leads into closeEvent, so leaving by code takes the same steps as closing the window by
    // hand.
    close();
}

void TMainForm::LoadMenuSettings()
{
    // setChecked does not emit triggered, on which the menu commands hang, so loading a check does
    // not store it again. Anything but "1" in prop1 leaves the item unchecked.
    const auto check = [this](const char *item, const char *setting) {
        FindMenuItem(menuBar(), item)->setChecked(GetAppProp(setting, AppPropOwner::Everybody).prop1 == "1");
    };
    check("mnAcessoRapido", QuickAccessSetting);
    check("VerificarSuportedirectonoarranque1", SupportCheckSetting);
    // The next user may not have the right to switch it off, nor know that it is on.
    FindMenuItem(menuBar(), "mnuRecuperacaoDocs")->setChecked(false);
    FindMenuItem(menuBar(), "Tecladovirtual1")->setChecked(VirtualKeyboardOn());
    ApplyModules();
    // An empty address takes its item out of the menu, since the command behind it would have no
    // page to show.
    const TContactos contacts = ReadContactData();
    FindMenuItem(menuBar(), "WebSite1")->setVisible(!contacts.web.isEmpty());
    FindMenuItem(menuBar(), "WebPortal1")->setVisible(!contacts.webNova.isEmpty());
    FindMenuItem(menuBar(), "WebUpd1")->setVisible(!contacts.webUPDcmd.isEmpty());
    FindMenuItem(menuBar(), "Mudardeempresa1")->setVisible(MayChangeCompany());
}

// What belongs to a module that the company does without is not in its way.
void TMainForm::ApplyModules()
{
    // The names have to match those in MainMenuTree, for the item found is used at once. One
    // module may govern several: without Consignments four items go, and hiding Margem1 takes its
    // two entries along.
    const std::pair<const char *, TModule> items[] = {{"Projectos1", TModule::Projects},
                                                      {"Margem1", TModule::Margins},
                                                      {"ActualizaodeMargens1", TModule::Margins},
                                                      {"Consignaes1", TModule::Consignments},
                                                      {"Consignaes2", TModule::Consignments},
                                                      {"ArtigosConsignadosdeClientes1", TModule::Consignments},
                                                      {"ArtigosConsignadosdeFornecedores1", TModule::Consignments},
                                                      {"FacturaoFornecedores1", TModule::SupplierTemplates}};
    const QSet<TModule> inUse = ModulesInUse();
    // Sets the visibility both ways, so an item hidden for one company comes back when
    // ChangeCompany reaches one that uses the module.
    for (const auto &[item, module] : items)
        FindMenuItem(menuBar(), item)->setVisible(inUse.contains(module));
}

static void KeepCheck(QAction *item, const char *setting)
{
    // A checkable item has already switched when its command runs, so isChecked gives the new
    // choice and not the old one.
    if (!SetAppProp(setting, {.prop1 = item->isChecked() ? "1" : "0"}, AppPropOwner::Everybody))
        ShowGrlMessage("Não foi possível guardar a opção.", GrlKind::Error);
}

void TMainForm::KeepQuickAccess()
{
    KeepCheck(FindMenuItem(menuBar(), "mnAcessoRapido"), QuickAccessSetting);
}

void TMainForm::KeepSupportCheck()
{
    KeepCheck(FindMenuItem(menuBar(), "VerificarSuportedirectonoarranque1"), SupportCheckSetting);
}

void TMainForm::SwitchKeyboard()
{
    if (!ToggleVirtualKeyboardSetting())
        ShowGrlMessage("Não foi possível guardar a opção.", GrlKind::Error);
}

void TMainForm::ShowPasswordValidity()
{
    TValidadePasswordFrm(this).ShowModal();
}

void TMainForm::ShowCompanySettings()
{
    if (TConfiguracaoEmpresaDlg(this, false).ShowModal() == mrOk)
        Carrega_InfoBase();
}

void TMainForm::ShowUsers()
{
    ShowUsersList([](int user) { return IsRecordInUse("USERS", user); });
    // The user's own name and rights to documents may have changed.
    Carrega_InfoBase();
}

void TMainForm::ImportSaft()
{
    ShowSaftImportWizard(this);
    Carrega_InfoBase();
}

void TMainForm::ShowVatTable()
{
    ShowVatRates();
    // The company's own rate may have changed.
    Carrega_InfoBase();
}

void TMainForm::LogOff()
{
    // Favourites and logout are written for the user who is leaving, so this has to precede the
    // login of the next one.
    EndSession();
    RestartSession();
}

void TMainForm::RestartSession()
{
    hide();
    m_docs->Close();
    // The advice names a menu item, which is out of reach while the window is hidden. ShowForUser
    // makes a new one after the next login.
    m_damageAdvice.reset();
    if (!StartSession())
        Q_EMIT Ended();
}

void TMainForm::Criarcpiadesegurana1Click()
{
    // Made before the backup, so that Seen tells of damage met while it runs.
    const TDamageWatch damage;
    ExecuteBackup(TBackupOccasion::Menu, true, this);
    // The question stands last in the condition: it is put only after damage, and only to a user
    // whose repair item is enabled.
    if (damage.Seen() && FindMenuItem(menuBar(), "Reparardados1")->isEnabled()
        && TWindowAsk(this).Confirm(
            "Os dados estão danificados, e os valores que o programa mostra podem estar errados."
            "\r\rVerificar e reparar os dados agora? Com Não, o programa propõe-no ao abrir."))
        Reparardados1Click();
    // A file of this computer was lent meanwhile, which breaks off what was being read.
    RefreshDocs();
}

void TMainForm::Restaurarcpiadesegurana1Click()
{
    // No list may read while the database is away.
    ShowStatusOverview();
    // When the dialog returns false, the session simply goes on with the overview in front.
    if (ShowRestoreDialog(this))
        EnterRestoredData();
}

void TMainForm::EnterRestoredData()
{
    // Unlike EndSession, this does not save the favourites: the menu still holds those of the
    // session before, while the database is already the restored one. The logout is marked before
    // the user number is cleared.
    MarkUserLoggedOut("Saiu da Aplicação.");
    // The restored data have users of their own, and nobody's session to watch until one has entered.
    SetCurrentUser(0);
    RestartSession();
}

void TMainForm::Reparardados1Click()
{
    ShowStatusOverview();
    if (!ShowVerifyRepairDialog(this))
        return;
    TWindowAsk ask(this);
    // The restore dialog is handed in for SettleLoss to call. True leads to a new login, as after
    // any restore; with false the same session goes on to RemoveUnnumberedDocs.
    if (SettleLoss(ask, [this] { return ShowRestoreDialog(this); })) {
        EnterRestoredData();
        return;
    }
    RemoveUnnumberedDocs(ask);
    ShowStatusOverview();
}

void TMainForm::EndSession()
{
    EnableSessionTimer(false);
    SaveMenuFavorites();
    MarkUserLoggedOut("Saiu da Aplicação.");
}

// Outside of dialogs Enter presses no button by itself.
void TMainForm::keyPressEvent(QKeyEvent *event)
{
    // Return and the Enter of the number pad are different keys in Qt, so both are tested. With
    // another key, or the focus elsewhere, the usual handling applies.
    auto *button = qobject_cast<QPushButton *>(focusWidget());
    if (button && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        button->click();
    else
        QMainWindow::keyPressEvent(event);
}

void TMainForm::closeEvent(QCloseEvent *event)
{
    // Taken while the window still stands in its place. A failure to store it leaves a warning and
    // does not hold up the close.
    if (!SetWorkstationSetting(PlaceSetting, QString::fromLatin1(saveGeometry().toBase64())))
        qWarning("The place of the window was not kept.");
    try {
        // The backup runs before EndSession, with the user still logged in, and is left out at an
        // unattended end. A database error in it is logged, and the close goes on.
        if (!EndsUnattended())
            ExecuteBackup(TBackupOccasion::Close, true, this);
    } catch (const EDatabaseError &error) {
        qWarning("No backup at close: %s", error.what());
    }
    EndSession();
    QMainWindow::closeEvent(event);
    // Hidden before the statistics are refreshed, so that nobody faces a window that no longer
    // answers. Ended comes last, because the program may end on it.
    hide();
    RefreshIndexStatistics();
    Q_EMIT Ended();
}

void TMainForm::ChangeCompany()
{
    if (!ChangeToOtherCompany())
        return;
    // The change has already taken place here, so there is no company to fall back on when the new
    // one is not completed, and the program closes.
    if (!CompleteCompany()) {
        CloseProgram();
        return;
    }
    // Modules and checks may differ in the new company. No login takes place, so ShowForUser does
    // not load them.
    LoadMenuSettings();
    Carrega_InfoBase();
    m_bar->SelectFirst();
}

void TMainForm::ShowDocPartyCard()
{
    // Without a party above 0 there is no card to open, and the kind is not asked for.
    if (const int party = m_docs->SelectedDoc().party; party > 0)
        Links().showCard(m_docs->Kind()->group == TDocGroup::Clients ? TCard::Client : TCard::Supplier, party, this);
}

void TMainForm::SetDocSituation()
{
    const TDocPage::TDoc doc = m_docs->SelectedDoc();
    if (!doc.code)
        return;
    // 0 means that none was chosen. With 0 and a document without situation nothing happens; with
    // 0 and a situation set, the question comes with No as its preset, and only a yes writes 0. A
    // choice such as 3 skips the question and is written at once.
    const int situation = PickReference("SITUACOES");
    // Choosing none is the way to take one off, but Esc alone must not.
    if (!situation
        && (doc.situation.isEmpty()
            || !TWindowAsk(this).Confirm("Retirar a situação \"" + doc.situation + "\" deste documento?",
                                         TAsk::Preset::No)))
        return;
    // The code alone does not tell which of the two tables the document is in, and their situation
    // columns have different names, so the kind has to choose the whole statement.
    const bool client = m_docs->Kind()->KeptWithClients();
    ExecSQL(client ? "UPDATE DOC_CAB_CLI SET DCC_SIT_ID = :SITUACAO WHERE CODIGO_DOCUMENTO = :DOC"
                   : "UPDATE DOC_CAB_FORN SET DCF_SIT_ID = :SITUACAO WHERE CODIGO_DOCUMENTO = :DOC",
            {{"SITUACAO", situation}, {"DOC", doc.code}});
    m_docs->Refresh();
}

void TMainForm::ChangeDocState()
{
    const TDocPage::TDoc doc = m_docs->SelectedDoc();
    if (!doc.code)
        return;
    // An empty text means that the change is allowed; otherwise it is the reason, shown to the
    // user as it stands.
    const QString refusal = RefuseStateChange(*m_docs->Kind(), doc);
    if (!refusal.isEmpty()) {
        ShowGrlMessage(refusal);
        return;
    }
    const QString question = doc.state == DocState::Open ? "Fechar o documento " : "Voltar a abrir o documento ";
    if (ShowGrlMessage(question + FormatDocNumber(doc.number) + "?", GrlKind::Confirmation, gbYes | gbNo) != mrYes)
        return;
    // Gets the same copy of the document from which the question was worded, so what was confirmed
    // and what is switched start from one state.
    ToggleDocState(*m_docs->Kind(), doc);
    m_docs->Refresh();
}
