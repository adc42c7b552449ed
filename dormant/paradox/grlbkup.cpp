/*
 * Packs Paradox tables into a dated zip archive, or just checks that they can be read.
 * RunPdxBackup settles the list of files and then either verifies them or opens TGrlBackup, which
 * asks for a folder and does the packing. The date of a control file in the data folder records
 * the last backup, and it is renewed after the form closes with mrOk. RemindOfPdxBackup takes the
 * same path but goes on only when that date is too old and the user agrees.
 */
#include "dormant/paradox/grlbkup.h"

#include "dormant/paradox/paradoxtables.h"
#include "frame/dialogs/filechooser.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/progress.h"
#include "platform/files/archive.h"
#include "platform/files/moveover.h"
#include "platform/system/installation.h"

#include <QDir>

static constexpr int DaysBetweenBackups = 30;
static constexpr const char *Title = "Criar cópia de segurança";

// Only its date matters.
static QString ControlFile(const QString &dataFolder)
{
    return QDir(dataFolder).filePath("LastBackUp.ctr");
}

static void Touch(const QString &fileName)
{
    // Opening creates the file when it is missing. The time is set explicitly, so that an existing
    // file also gets today's date. A failure is just logged, as the backup itself does not depend
    // on it.
    QFile file(fileName);
    if (!file.open(QFile::WriteOnly) || !file.setFileTime(QDateTime::currentDateTime(), QFile::FileModificationTime))
        qWarning("The day of the tables' backup was not kept.");
}

static bool OverdueAndWanted(const QString &dataFolder)
{
    const QFileInfo control(ControlFile(dataFolder));
    // With no date to count from, the period starts today and nothing is asked.
    if (!control.exists()) {
        Touch(control.filePath());
        return false;
    }
    // Exactly 30 days is not overdue; the question comes from day 31. A refusal leaves the date
    // alone, so the next check asks again.
    return control.lastModified().date().daysTo(QDate::currentDate()) > DaysBetweenBackups
           && ShowGrlMessage("Não existe registo de uma \"Cópia de Segurança\" nos últimos 30 dias. Criar agora?",
                             GrlKind::Confirmation, gbYes | gbNo)
                  == mrYes;
}

// The first table that cannot be read, or nothing.
static QString CheckTablesAux(const QStringList &files)
{
    TProgress progress("Total:");
    progress.SetTitle("Verificar Tabelas");
    for (qsizetype i = 0; i < files.size(); ++i) {
        // Indexes and memos in the list are not checked themselves, but they count in the
        // progress.
        if (files[i].endsWith(".db", Qt::CaseInsensitive) && !VerifyParadoxTable(files[i]))
            return files[i];
        progress.Step(int((i + 1) * 100 / files.size()));
    }
    return {};
}

bool RunPdxBackup(const TPdxBackup &backup, bool verifyOnly, QWidget *owner)
{
    if (backup.checkAge && !OverdueAndWanted(backup.dataFolder))
        return false;
    QStringList files;
    for (const QString &name : backup.files)
        files << QDir(backup.dataFolder).filePath(name);
    // The excluded tables matter only here; files named by the caller are taken as they are.
    if (files.isEmpty())
        files = ParadoxFiles(backup.dataFolder, backup.excludedTables);

    if (verifyOnly) {
        const QString damaged = CheckTablesAux(files);
        if (damaged.isEmpty())
            ShowGrlMessage("Verificação concluída.", GrlKind::Information);
        else
            ShowGrlMessage("Erro ao Verificar a tabela\r\r" + damaged, GrlKind::Error);
        return damaged.isEmpty();
    }
    if (TGrlBackup(files, backup.prefix, owner).ShowModal() != mrOk)
        return false;
    Touch(ControlFile(backup.dataFolder));
    return true;
}

void RemindOfPdxBackup(QWidget *owner)
{
    // Without tables the control file is not even created.
    if (!ParadoxFiles(DataFolder()).isEmpty())
        RunPdxBackup({.dataFolder = DataFolder(), .prefix = "Tabelas_", .checkAge = true}, false, owner);
}

TGrlBackup::TGrlBackup(const QStringList &files, const QString &prefix, QWidget *owner)
    : TGrlForm(owner), m_files(files), m_prefix(prefix)
{
    setWindowTitle(Title);
    SetLayout(Column{
        Fields{{"Diretório destino:", Row{Fill(edDestino), btDestino}}},
        Row{Stretch, btIniciar, btFechar},
    });
    edDestino->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
    edDestino->setText(QDir::homePath());
    LoadResGlyph(btDestino, "folder");
    LoadResGlyph(btIniciar, "backup");
    LoadResGlyph(btFechar, "cancel");
    SetDefaultButton(btIniciar);
    SetAsksBeforeDiscarding(false);
    connect(btDestino, &QPushButton::clicked, this, &TGrlBackup::ChooseDestination);
    connect(btIniciar, &QPushButton::clicked, this, &TGrlBackup::btIniciarClick);
    connect(btFechar, &QPushButton::clicked, this, &TGrlBackup::reject);
}

void TGrlBackup::ChooseDestination()
{
    if (const QString folder = ChooseFolder({.path = edDestino->text(), .owner = this}); !folder.isEmpty())
        edDestino->setText(folder);
}

void TGrlBackup::btIniciarClick()
{
    const QDir folder(edDestino->text().trimmed());
    // An empty or relative path would otherwise be resolved against the program's working folder.
    if (!folder.isAbsolute() || !folder.exists()) {
        ShowRefusal({"O diretório destino não existe.", edDestino->objectName()});
        return;
    }
    // The name goes down to the minute, so a second backup within the same minute replaces the
    // first.
    const QString archive = folder.filePath(m_prefix + QDateTime::currentDateTime().toString("yyyyMMdd_HHmm") + ".zip");
    try {
        Pack(archive);
    } catch (const EArchiveError &error) {
        ShowRefusal({"A cópia de segurança não foi efetuada.\r\r" + error.Text(), edDestino->objectName()});
        return;
    }
    ShowGrlMessage("Cópia de segurança efetuada para o ficheiro: \r\r" + archive, GrlKind::Information);
    CloseWith(mrOk);
}

void TGrlBackup::Pack(const QString &archive)
{
    TProgress progress("Total:");
    progress.SetTitle(Title);
    QList<TArchiveFile> members;
    for (const QString &file : m_files)
        members.append({file});
    // An earlier archive of this name stays until the new one has been read back.
    const QString draft = archive + ".tmp";
    // Set before the archive is created, so a draft left by a failed creation, test or move is
    // removed too.
    const auto removeDraft = qScopeGuard([&draft] { QFile::remove(draft); });
    CreateArchive(draft, members, [&progress](qint64 done, qint64 total) {
        // A total of 0 must not be divided by.
        progress.Step(total > 0 ? int(done * 100 / total) : 0);
        return true;
    });
    // The test has to come before the move, which replaces an archive of the same name.
    TestArchive(draft);
    if (!MoveOver(draft, archive))
        throw EArchiveError(EArchiveError::Other, "Não foi possível gravar o ficheiro:\r" + archive);
}
