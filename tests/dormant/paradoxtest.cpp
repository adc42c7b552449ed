/*
 * Backs up and verifies a folder of Paradox tables with RunPdxBackup, answering its windows as a
 * user would. The fixture writes one real table into a temporary folder and has a second folder as
 * the destination. The age of the last backup is the modification time of LastBackUp.ctr, which
 * the tests set back to make a backup due.
 */
#include "dormant/paradox/grlbkup.h"
#include "platform/files/archive.h"
#include "screens/output/rowsfile.h"
#include "tests/support/picture.h"
#include "tests/support/screentest.h"

#include <QTemporaryDir>
#include <QTest>

namespace {

class ParadoxTest : public ScreenTest
{
protected:
    ParadoxTest()
    {
        const auto table = TRowsFile::Create({.filter = {}, .kind = TRowsFormat::Paradox}, data.filePath("Clientes.db"),
                                             {{.name = "NOME", .size = 200}});
        for (int i = 0; i < 300; ++i)
            table->AddRow({QString::number(i)});
        table->Finish();
    }

    void Write(const QString &name) const
    {
        QFile file(data.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(name.toUtf8());
    }
    void SetAgeOfLastBackup(int days) const
    {
        QFile control(data.filePath("LastBackUp.ctr"));
        // The file must exist already, so a first RunPdxBackup with checkAge has to come before
        // this call.
        ASSERT_TRUE(control.open(QFile::ReadWrite | QFile::ExistingOnly));
        control.setFileTime(QDateTime::currentDateTime().addDays(-days), QFile::FileModificationTime);
    }
    void ExpectStart(const QString &outcome)
    {
        answers.Expect("Diretório destino:", [this, outcome](QWidget *window) {
            auto *dialog = static_cast<TGrlBackup *>(window);
            dialog->edDestino->setText(target.path());
            SavePicture(dialog, "paradox-backup");
            // The outcome message appears during the click, so its answer must be queued before
            // it.
            answers.Expect(outcome);
            QTest::mouseClick(dialog->btIniciar, Qt::LeftButton);
            // If the dialog is still open after the outcome, it has to be closed here or the modal
            // call would not return.
            if (dialog->isVisible())
                dialog->reject();
        });
    }

    QTemporaryDir data;
    QTemporaryDir target;
};

}  // namespace

TEST_F(ParadoxTest, TablesAreZippedWhenTheLastBackupIsOld)
{
    // Of these only CLIENTES.PX joins the table in the archive. Lixo.DB is left out although the
    // exclusion is written LIXO, so case does not matter.
    for (const char *name : {"CLIENTES.PX", "CLIENTES.ZIP", "_QSQL1.DB", "Lixo.DB", "notas.txt"})
        Write(name);
    const TPdxBackup backup{.dataFolder = data.path(), .excludedTables = {"LIXO"}, .prefix = "T_", .checkAge = true};
    EXPECT_FALSE(RunPdxBackup(backup)) << "the first call starts the count";
    // Thirty days is not yet old; the question comes at 31.
    SetAgeOfLastBackup(30);
    EXPECT_FALSE(RunPdxBackup(backup));

    SetAgeOfLastBackup(31);
    answers.Expect("nos últimos 30 dias", "Sim");
    ExpectStart("Cópia de segurança efetuada");
    EXPECT_TRUE(RunPdxBackup(backup));
    const QFileInfoList written = QDir(target.path()).entryInfoList(QDir::Files);
    ASSERT_EQ(written.size(), 1);
    EXPECT_EQ(ArchiveNames(written[0].filePath()), QStringList({"Clientes.db", "CLIENTES.PX"}));
    EXPECT_FALSE(RunPdxBackup(backup)) << "it is no longer old";
}

TEST_F(ParadoxTest, AFailedArchiveIsNoBackup)
{
    // Falta.db does not exist, so the archive fails as a whole: nothing stays in the destination
    // and no backup date is recorded.
    ExpectStart("não foi efetuada");
    EXPECT_FALSE(RunPdxBackup({.dataFolder = data.path(), .files = {"Clientes.db", "Falta.db"}}));
    EXPECT_TRUE(QDir(target.path()).isEmpty());
    EXPECT_FALSE(QFile::exists(data.filePath("LastBackUp.ctr")));
}

TEST_F(ParadoxTest, VerificationNamesATableThatWasCutShort)
{
    answers.Expect("Verificação concluída.");
    EXPECT_TRUE(RunPdxBackup({.dataFolder = data.path()}, true));
    QFile table(data.filePath("Clientes.db"));
    // Half the file is gone while its header still describes 300 rows.
    ASSERT_TRUE(table.resize(table.size() / 2));
    answers.Expect("Clientes.db");
    EXPECT_FALSE(RunPdxBackup({.dataFolder = data.path()}, true));
}
