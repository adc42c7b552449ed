#pragma once

#include "backup/ground/backupsettings.h"
#include "backup/ground/runcontext.h"
#include "frame/forms/grlform.h"
#include "platform/database/database.h"

#include <QCheckBox>
#include <QComboBox>
#include <QElapsedTimer>
#include <QGroupBox>
#include <QLabel>
#include <QProgressBar>
#include <QSpinBox>
#include <QTabWidget>

// The window in which backups are set up and made, and in which a restore or a repair is started and followed.
class TGrlBackRestIB : public TGrlForm
{
    Q_OBJECT

public:
    enum class Mode { Backup, Restore, Repair, UpdateCopy, OlderData };
    struct TOptions
    {
        Mode mode = Mode::Backup;
        bool startsItself = false;
        // Of a backup.
        bool mayConfigure = false;
        bool opensOnConfiguration = false;
        bool mayAnonymise = false;
        bool tellsEnd = true;
        // Of a restore or repair: the business's database, while an empty one stands in for it.
        std::optional<TDatabaseLogin> unusable = {};
    };
    // ShowModal answers mrOk when the run was done.
    explicit TGrlBackRestIB(const TOptions &options, QWidget *owner = nullptr);

    // A copy for outsiders is none that could be restored.
    bool MadeBackup() const { return m_madeBackup; }

    QTabWidget *TabSel = Make<QTabWidget>("TabSel");
    QLabel *lbCaminho = Make<QLabel>("lbCaminho");
    QLabel *lbFicheiro = Make<QLabel>("Label1");
    QLabel *lbReparacao = Make<QLabel>("Panel1");
    QLabel *lbPasso = Make<QLabel>("lbPasso");
    QProgressBar *gOp1 = Make<QProgressBar>("gOp1");
    QProgressBar *gOp2 = Make<QProgressBar>("gOp2");
    QSpinBox *seNDias = Make<QSpinBox>("seNDias");
    QCheckBox *cbAuto = Make<QCheckBox>("cbAuto", "Auto&mático");
    QCheckBox *cbNotificar = Make<QCheckBox>("cbNotificar", "&Notificar");
    QComboBox *cbFileName = Make<QComboBox>("cbFileName");
    QCheckBox *cbVerificar = Make<QCheckBox>("cbVerificar", "&Verificar");
    QCheckBox *cbCompactar = Make<QCheckBox>("cbCompactar", "Compac&tar");
    QPushButton *btDirectorio = Make<QPushButton>("btDirectorio", "&Diretório destino");
    QPushButton *btGuardar = Make<QPushButton>("btGuardar", "&Guardar");
    QCheckBox *chkAnonimizar = Make<QCheckBox>("chkAnonimizar", "&Anonimizar");
    QPushButton *btIniciar = Make<QPushButton>("btIniciar", "&Iniciar");
    QPushButton *btFechar = Make<QPushButton>("btFechar", "&Fechar");

    // The folder of a backup, the file of a restore.
    void SetPath(const QString &path);

protected:
    void OnShow() override;
    bool OnCloseQuery() override;

private:
    void BuildLayout();
    void ApplyMode();
    void ShowSettings();
    TBackupSettings Settings() const;
    void ShowState();
    void ShowRepairSteps(const QString &current);
    void btDirectorioClick();
    void btGuardarClick();
    void btIniciarClick();
    bool ShowProgress(const QString &step, int total, int current);
    TRunEnd Run(const TRunContext &run);
    TRunEnd Backup(const TRunContext &run);
    TRunEnd Restore(const TRunContext &run);

    TOptions m_options;
    TBackupSettings m_settings;
    QString m_path;
    QElapsedTimer m_lastBreath;
    bool m_running = false;
    bool m_cancelled = false;
    bool m_replacing = false;  // or has done so
    bool m_madeBackup = false;
};
