/*
 * Shows one window for five kinds of run and carries them out in the thread of the window.
 * btIniciarClick marks the run as begun and calls Run, which picks the function for the mode and
 * hands it a way to ask and ShowProgress to report to. ShowProgress lets events through, so the
 * user can ask to cancel in the middle; OnCloseQuery only notes that wish, and the run learns of
 * it from the next answer of ShowProgress. ShowState derives what is enabled from the flags, the
 * path and the page, and has to follow each change of them.
 */
#include "backup/grlbackrestib.h"

#include "backup/backupentries.h"
#include "backup/log/backuplog.h"
#include "backup/log/backuplogscreen.h"
#include "backup/runs/backuprun.h"
#include "backup/runs/repairrun.h"
#include "backup/runs/restorerun.h"
#include "backup/upgrade/dataupgrade.h"
#include "backup/upgrade/updatecopy.h"
#include "certification/ataccess.h"
#include "frame/dialogs/filechooser.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/values/period.h"
#include "platform/database/damage.h"
#include "platform/files/places.h"
#include "platform/forms/waitcursor.h"

#include <QApplication>
#include <QTabBar>
#include <QTimer>

enum Page { ProcessPage, ConfigurationPage };

TGrlBackRestIB::TGrlBackRestIB(const TOptions &options, QWidget *owner)
    : TGrlForm(owner), m_options(options), m_settings(LoadBackupSettings())
{
    BuildLayout();
    lbFicheiro->setWordWrap(true);
    lbFicheiro->setTextFormat(Qt::PlainText);
    lbFicheiro->setStyleSheet("font-weight: 600");
    TabSel->setMinimumWidth(600);
    seNDias->setRange(0, TBackupSettings::LongestInterval);
    seNDias->setToolTip("Número de dias entre cópias de segurança");
    // Index 1 has to stay the name without the time: ShowSettings and Settings() convert between
    // this index and dateOnly.
    cbFileName->addItems({"<aplicação><data>_<hora min.>", "<aplicação><data>"});
    btGuardar->setToolTip("Guardar configuração atual");
    btFechar->setToolTip("Fechar janela");
    LoadResGlyph(btDirectorio, "folder");
    LoadResGlyph(btGuardar, "save");
    LoadResGlyph(btIniciar, "play");
    LoadResGlyph(btFechar, "cancel");
    SetDefaultButton(btIniciar);
    SetCancelButton(btFechar);
    IgnoreInputOf(chkAnonimizar);
    // Needs the range and the items set above: a spin box clamps to its range, and an empty combo
    // box ignores an index.
    ShowSettings();
    // Ends in SetPath and so in ShowState, which gives the window its first state before the
    // signals are connected.
    ApplyMode();

    connect(TabSel, &QTabWidget::currentChanged, this, &TGrlBackRestIB::ShowState);
    connect(btDirectorio, &QPushButton::clicked, this, &TGrlBackRestIB::btDirectorioClick);
    connect(btGuardar, &QPushButton::clicked, this, &TGrlBackRestIB::btGuardarClick);
    connect(btIniciar, &QPushButton::clicked, this, &TGrlBackRestIB::btIniciarClick);
    connect(btFechar, &QPushButton::clicked, this, &TGrlBackRestIB::reject);
}

void TGrlBackRestIB::BuildLayout()
{
    SetLayout(Column{
        Row{lbCaminho, Fill(lbFicheiro)},
        Fill(Tabs{
            TabSel,
            {
                Tab{"&Processo",
                    Column{lbReparacao, Stretch, lbPasso, Fields{{"Total:", gOp1}, {"Em curso:", gOp2}}, Stretch}},
                Tab{"&Configuração",
                    Column{
                        Group{"Arranque", Row{"Intervalo", seNDias, "dias", Space(16), cbAuto, cbNotificar, Stretch}},
                        Row{"Nome do ficheiro", cbFileName, Space(16), cbVerificar, cbCompactar, Stretch},
                        Stretch,
                    }},
            }}),
        Row{btDirectorio, btGuardar, chkAnonimizar, Stretch, btIniciar, btFechar},
    });
}

void TGrlBackRestIB::ApplyMode()
{
    const Mode mode = m_options.mode;
    // Indexed by Mode, so the order is that of the enum.
    const char *const titles[] = {"Criar cópia de segurança", "Restaurar cópia de segurança", "Verificar/Reparar Dados",
                                  "Restaurar cópia de segurança da atualização", "Atualizar os dados"};
    setWindowTitle(titles[int(mode)]);
    const bool hasPath = mode == Mode::Backup || mode == Mode::Restore;
    lbCaminho->setText(mode == Mode::Backup ? "Destino:" : "Origem:");
    lbCaminho->setVisible(hasPath);
    lbFicheiro->setVisible(hasPath);
    TabSel->setTabVisible(ConfigurationPage, m_options.mayConfigure);
    TabSel->tabBar()->setVisible(m_options.mayConfigure);
    TabSel->setCurrentIndex(m_options.opensOnConfiguration ? ConfigurationPage : ProcessPage);
    chkAnonimizar->setVisible(m_options.mayAnonymise);
    btDirectorio->setVisible(m_options.mayConfigure || mode == Mode::Restore);
    if (mode == Mode::Restore)
        btDirectorio->setText("Ficheiro &Origem");
    lbReparacao->setVisible(mode == Mode::Repair);
    ShowRepairSteps({});
    // While a run goes on, OnCloseQuery asks about cancelling only if this button is visible, so
    // the restore of an update's copy cannot be cancelled.
    btFechar->setVisible(mode != Mode::UpdateCopy);
    btIniciar->setVisible(mode != Mode::UpdateCopy && mode != Mode::OlderData);
    SetPath(mode != Mode::Backup ? QString() : m_settings.folder.isEmpty() ? DefaultBackupFolder() : m_settings.folder);
}

void TGrlBackRestIB::ShowSettings()
{
    seNDias->setValue(m_settings.interval);
    cbAuto->setChecked(m_settings.automatic);
    cbNotificar->setChecked(m_settings.notify);
    cbFileName->setCurrentIndex(m_settings.dateOnly);
    // Who may not choose gets the safest.
    cbVerificar->setChecked(m_settings.verify || !m_options.mayConfigure);
    cbCompactar->setChecked(m_settings.compress || !m_options.mayConfigure);
}

TBackupSettings TGrlBackRestIB::Settings() const
{
    // The folder is the one shown, which is the default when none was stored. No control shows
    // atClose, so it is passed on as loaded, or saving would lose it.
    return {.folder = m_path,
            .interval = seNDias->value(),
            .automatic = cbAuto->isChecked(),
            .notify = cbNotificar->isChecked(),
            .dateOnly = cbFileName->currentIndex() == 1,
            .verify = cbVerificar->isChecked(),
            .compress = cbCompactar->isChecked(),
            .atClose = m_settings.atClose};
}

void TGrlBackRestIB::SetPath(const QString &path)
{
    m_path = path;
    lbFicheiro->setText(path.isEmpty() ? "(nenhum ficheiro escolhido)" : path);
    ShowState();
}

void TGrlBackRestIB::ShowState()
{
    const char *const idle[] = {
        "A cópia pode ser feita enquanto os outros postos trabalham.",
        "Todos os dados atuais, de todas as empresas, são substituídos pelos da cópia.",
        "Cada passo só corre se o anterior deixar erros. Os outros postos têm de sair do programa.", "", ""};
    if (!m_running) {
        // ShowProgress may have left a maximum of 0, the busy bar.
        gOp2->setMaximum(100);
        lbPasso->setText(idle[int(m_options.mode)]);
        gOp1->reset();
        gOp2->reset();
    }
    // A repair cannot be stopped, nor can a run that has begun to replace data, where half of the
    // work would be left. After a confirmed cancel the button stays off until the run has ended.
    const bool mayStop = m_options.mode != Mode::Repair && !m_cancelled && !m_replacing;
    btGuardar->setVisible(TabSel->currentIndex() == ConfigurationPage);
    TabSel->tabBar()->setEnabled(!m_running);
    btDirectorio->setEnabled(!m_running);
    chkAnonimizar->setEnabled(!m_running);
    btIniciar->setEnabled(!m_running && (m_options.mode != Mode::Restore || !m_path.isEmpty()));
    btFechar->setText(m_running ? "Cancela&r" : "&Fechar");
    btFechar->setEnabled(!m_running || mayStop);
}

// A step is made bold only if its text equals a caption exactly; an empty one marks none.
void TGrlBackRestIB::ShowRepairSteps(const QString &current)
{
    QString items;
    for (const QString &caption : RepairStepCaptions())
        items += "<li>" + (caption == current ? "<b>" + caption + "</b>" : caption) + "</li>";
    lbReparacao->setText("<ol>" + items + "</ol>");
}

void TGrlBackRestIB::OnShow()
{
    // Through the event loop, because the handlers block: called directly, they would keep OnShow
    // from returning until the run or the choice of a file was over.
    if (m_options.startsItself)
        QTimer::singleShot(0, this, &TGrlBackRestIB::btIniciarClick);
    else if (m_options.mode == Mode::Restore && m_path.isEmpty())
        QTimer::singleShot(0, this, &TGrlBackRestIB::btDirectorioClick);
    else if (!m_options.opensOnConfiguration)
        btIniciar->setFocus();
}

bool TGrlBackRestIB::OnCloseQuery()
{
    if (!m_running)
        return TGrlForm::OnCloseQuery();
    // This is reached from processEvents inside ShowProgress, so the run stands still while the
    // question is open. The window stays in any case: the run has to return first, and
    // btIniciarClick then decides whether to close it.
    if (btFechar->isVisible() && btFechar->isEnabled()) {
        m_cancelled = TWindowAsk(this).Confirm("Confirma cancelar operação?", TAsk::Preset::No);
        ShowState();
    }
    return false;
}

void TGrlBackRestIB::btDirectorioClick()
{
    const QString folder = m_settings.folder.isEmpty() ? DefaultBackupFolder() : m_settings.folder;
    const QString chosen = m_options.mode == Mode::Backup
                               ? ChooseFolder({.title = windowTitle(), .path = m_path, .owner = this})
                               : ChooseFileToOpen({.title = "Restaurar cópia de segurança (verificar prefixo)",
                                                   .filter = "Cópias de Segurança (*.gbk *.fbk *.zbk)",
                                                   .path = m_path.isEmpty() ? folder : m_path,
                                                   .owner = this});
    if (chosen.isEmpty())
        return;
    SetPath(chosen);
    btIniciar->setFocus();
}

void TGrlBackRestIB::btGuardarClick()
{
    if (IsOnDatabaseDisk(m_path)
        && ShowGrlMessage(SameDiskWarning + QString("\r\rContinuar?"), GrlKind::Warning, gbYes | gbNo, {.owner = this})
               != mrYes)
        return;
    if (!SaveBackupSettings(Settings())) {
        TWindowAsk(this).Tell("Não foi possível guardar a configuração.", TAsk::Tone::Error);
        return;
    }
    MarkSaved();
    TWindowAsk(this).Tell("Configuração guardada.", TAsk::Tone::Information);
}

void TGrlBackRestIB::btIniciarClick()
{
    // Events are handled during a run, so a second start could arrive inside the first.
    if (m_running)
        return;
    TRunEnd end = TRunEnd::NotDone;
    {
        m_running = true;
        // Declared before the wait cursor and so run after it, also when a run throws. A cancelled
        // flag left set would stop the next run at its first report, and a replacing flag would
        // keep it from being cancelled.
        const auto idle = qScopeGuard([this] {
            m_running = m_cancelled = m_replacing = false;
            ShowState();
        });
        TabSel->setCurrentIndex(ProcessPage);
        ShowState();
        const TWaitCursor wait;
        // What there is to do, the runs say themselves.
        const TDamageAdvice none({});
        TWindowAsk ask(this);
        end = Run({ask, std::bind_front(&TGrlBackRestIB::ShowProgress, this)});
    }
    // NotDone leaves the window open for another try, perhaps with another folder. The copy of an
    // update has no button to try again with, so there it closes as well.
    if (end == TRunEnd::Done)
        CloseWith(mrOk);
    else if (end == TRunEnd::GivenUp || m_options.mode == Mode::UpdateCopy)
        CloseWith(mrAbort);
}

bool TGrlBackRestIB::ShowProgress(const QString &step, int total, int current)
{
    // Events cost more than most steps of a run.
    if (step != lbPasso->text() || !m_lastBreath.isValid() || m_lastBreath.elapsed() > 50) {
        lbPasso->setText(step);
        // A negative current says that data are being replaced. The flag stays set for the rest of
        // the run, and ShowState below has to see it before events are handled, or a late click
        // could still cancel.
        m_replacing |= current < 0;
        ShowState();
        gOp1->setValue(total);
        // The engine does not tell how far a step of a repair is, or the copying of a database.
        const bool unknown = m_options.mode == Mode::Repair || current < 0;
        // A maximum of 0 makes the bar a busy one. A total of 40 with a current of -1 shows it so;
        // at a total of 100 the maximum is 100 again and the bar is full.
        gOp2->setMaximum(unknown && total < 100 ? 0 : 100);
        gOp2->setValue(total < 100 ? current : 100);
        if (m_options.mode == Mode::Repair)
            ShowRepairSteps(step);
        // Here a click on the close button gets through and may set m_cancelled, which the return
        // below reports. The clock starts afterwards, so time spent on events or an open question
        // does not count towards the 50 ms.
        QApplication::processEvents();
        m_lastBreath.start();
    }
    return !m_cancelled;
}

// A new mode needs a case here, and an entry in the titles of ApplyMode and the idle texts of
// ShowState.
TRunEnd TGrlBackRestIB::Run(const TRunContext &run)
{
    switch (m_options.mode) {
    case Mode::Backup: return Backup(run);
    case Mode::Restore: return Restore(run);
    case Mode::Repair: return RunRepair(run, m_options.unusable);
    case Mode::UpdateCopy: return RunUpdateCopy(run);
    case Mode::OlderData: return RunDataUpgrade(run);
    }
    Q_UNREACHABLE();
}

TRunEnd TGrlBackRestIB::Backup(const TRunContext &run)
{
    const TBackupOrder order{.settings = Settings(), .anonymised = chkAnonimizar->isChecked()};
    // The window would stand still with it, and no other folder could be chosen.
    if (IsSilent(m_path)) {
        run.ask.Tell("A pasta não responde:\r\r" + m_path + "\r\r(confirmar a pasta de destino, ou escolher outra)",
                     TAsk::Tone::Error);
        // Also for those who may not configure, as they could not go on otherwise.
        btDirectorio->setVisible(true);
        return TRunEnd::NotDone;
    }
    if (IsOnDatabaseDisk(m_path))
        run.ask.Tell(SameDiskWarning);
    if (order.anonymised
        && !run.ask.Confirm("Esta cópia será criada apenas para efeitos de análise, estando a mesma anonimizada, e não "
                            "poderá ser restaurada. Continuar?"))
        return TRunEnd::NotDone;
    // With names made of the date alone, a second backup on one day meets the file of the first. A
    // run that starts itself replaces it unasked.
    if (!order.anonymised && !m_options.startsItself && QFile::exists(order.FileName())
        && !run.ask.Confirm(
            "Ficheiro \"" + QFileInfo(order.FileName()).fileName() + "\" já existe nesta localização.\r\rSubstituir?",
            TAsk::Preset::No)) {
        // Delayed until btIniciarClick has returned and the flags are reset, so that the chooser
        // does not open within a run.
        if (m_options.mayConfigure)
            QTimer::singleShot(0, this, &TGrlBackRestIB::btDirectorioClick);
        return TRunEnd::NotDone;
    }
    // Beforehand, so that the next start finds what a run that is killed leaves there.
    if (!order.anonymised && QFileInfo(m_path).isWritable()) {
        RememberBackupFolder(m_path);
        // The first backup sets up those to come, and holds that for a restore.
        if (m_options.mayConfigure && m_settings.folder.isEmpty() && SaveBackupSettings(order.settings))
            MarkSaved();
    }
    // Taken after the last question and held until this function returns, so it covers the whole
    // of RunBackup but no waiting for an answer beforehand.
    const auto lock = LockBackupRun();
    if (!lock) {
        run.ask.Tell(LockedElsewhere);
        return TRunEnd::NotDone;
    }
    const TBackupResult result = RunBackup(order, run);
    if (result.end != TRunEnd::Done) {
        // The folder may be another workstation's, or a stick that is gone, full or broken, and the backup is
        // compulsory all the same.
        btDirectorio->setVisible(m_options.mayConfigure || result.exitCode != 0);
        return result.end;
    }
    m_madeBackup = !order.anonymised;
    run.Step({}, 100, 100)(100);
    // A file that was not verified gets no message of success, though the run still counts as
    // done. The tick is read from the window, so it applies even if it was not saved.
    if (result.notVerified.isEmpty() && (m_options.tellsEnd || cbNotificar->isChecked()))
        run.ask.Tell("Cópia de segurança efetuada para o ficheiro:\r\r" + result.file, TAsk::Tone::Information);
    return TRunEnd::Done;
}

static QString RestoredText(const QString &file, const TRestoreResult &result)
{
    QString text = "Cópia de segurança restaurada com exito a partir do ficheiro:\r" + file;
    if (result.backupDay.isValid())
        text += "\r(cópia de " + DateText(result.backupDay) + ')';
    if (!result.keptDatabase.isEmpty()) {
        text += "\r\rA base de dados anterior ficou guardada em:\r" + result.keptDatabase;
        // The way back is offered only for a database that was sound.
        if (!result.wasDamaged)
            text +=
                "\rPara voltar a ela, antes de emitir mais documentos, sair do programa em todos os postos e trocar o"
                " seu nome com o da atual.";
    }
    text +=
        "\r\rOs documentos emitidos depois desta cópia não constam dela, e os seus números não podem voltar a ser usados.";
    // Three outcomes: nothing found, series affected and suspended, or findings that touch no
    // series, for which the general warning above stands alone.
    if (result.loss.findings.isEmpty())
        text += " Não se encontrou nenhum.";
    else if (result.loss.anySeries || !result.loss.series.empty())
        text += " As séries que os podiam repetir ficam suspensas, até um supervisor entrar e decidir.";
    return text + "\r\rAs senhas são as do dia da cópia.\r\rClique Ok para reiniciar o "
           + QCoreApplication::applicationName();
}

TRunEnd TGrlBackRestIB::Restore(const TRunContext &run)
{
    const TRestoreResult result = RunRestore(m_path, run, m_options.unusable);
    if (result.end != TRunEnd::Done)
        return result.end;
    run.Step({}, 100, 100)(100);
    // Compared before the message, which ends by announcing the restart.
    if (result.logRecord > 0)
        WriteBackupHistory([&](TBackupLog &log) { CompareLogRecords(log, result.logRecord, true, this); });
    run.ask.Tell(RestoredText(m_path, result), TAsk::Tone::Information);
    return TRunEnd::Done;
}
