/*
 * Starts the program on data it must refuse or can only partly use, and checks the messages, the
 * result and what is left on disk. Each test connects to a database in a temporary folder, spoils
 * one thing with SQL or in the file itself, queues the expected answers, and then calls
 * OpenSession, StartSession or CheckData. The answers have to be queued first, since the dialogs
 * come up inside those calls.
 */
#include "frame/data/sql.h"
#include "frame/start/connection.h"
#include "mainwindow/mainform.h"
#include "mainwindow/opening.h"
#include "platform/database/damage.h"
#include "platform/forms/component.h"
#include "tests/backup/damagedpages.h"
#include "tests/support/answers.h"

#include <gtest/gtest.h>

// What keeps the program from opening before anybody can log in.
class OpeningRefusal : public testing::Test
{
protected:
    OpeningRefusal()
    {
        qputenv("MERCALO_DATA", data.path().toUtf8());
        // EXPECT and not ASSERT: the fatal macros return from the function, which a constructor
        // does not allow.
        EXPECT_TRUE(ConnectDatabase());
    }
    ~OpeningRefusal() override
    {
        TDatabase::Main().Disconnect();
        qunsetenv("MERCALO_DATA");
    }

    QTemporaryDir data;
    Answers answers;
};

TEST_F(OpeningRefusal, DatabaseMustFitTheProgram)
{
    const struct
    {
        const char *name;
        const char *fault;
        // The exact reverse of the fault, so that the next case meets only its own: a version
        // raised by 1 is lowered by 1 again.
        const char *mending;
        const char *message;
    } cases[] = {
        {"data of a newer version", "UPDATE ZOR SET VERSAOBD = VERSAOBD + 1", "UPDATE ZOR SET VERSAOBD = VERSAOBD - 1",
         "versão mais recente"},
        {"a restore that never ended", "UPDATE ZOR SET ID = 0", "UPDATE ZOR SET ID = 1",
         "Ocorreu um erro durante o último restauro."},
    };
    TMainForm form;
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        ExecSQL(c.fault);
        answers.Expect(c.message);
        EXPECT_FALSE(OpenSession(form));
        // The mending needs a connection, and a refused session is not relied on to have kept one.
        ASSERT_TRUE(ConnectDatabase());
        ExecSQL(c.mending);
    }
}

TEST_F(OpeningRefusal, DamageOnTheWayLeadsToRepairAndRestore)
{
    TMainForm form;
    DamageTable("EMPRESA", GetDatabasePath());
    answers.Expect("Verificar e reparar os dados?", "Sim");
    answers.Expect("Preparar BD para Cópia de Segurança?", "Sim");
    answers.Expect("A reparação perderia empresas");
    // Declining the last offer leaves nothing to open, so StartSession returns false.
    answers.Expect("Restaurar uma cópia de segurança?", "Não");
    EXPECT_FALSE(form.StartSession());
    EXPECT_EQ(QDir(data.path()).entryList({"*.fdb_*"}), QStringList()) << "the damaged file stays as it is";
}

// The engine reads over some damage without a word.
TEST_F(OpeningRefusal, TablesThatDamageHasEmptiedCountAsDamage)
{
    TMainForm form;
    for (const char *table : {"EMPRESA", "USERS", "ZOR"}) {
        SCOPED_TRACE(table);
        // Watch and transaction are made anew for each table, and nothing commits the deletion, so
        // each turn is about one empty table.
        const TDamageWatch damage;
        TTransaction undone;
        ExecSQL(QString("DELETE FROM ") + table);
        EXPECT_FALSE(OpenSession(form));
        EXPECT_TRUE(damage.Seen()) << "the offer to repair comes next";
    }
}

TEST_F(OpeningRefusal, AHalfCopyOfAnUpdateIsNoDamageOfTheData)
{
    const QString path = GetDatabasePath();
    // The file is copied only after the connection is closed. The copy is then cut to 100,000
    // bytes, which leaves its beginning and no end.
    TDatabase::Main().Disconnect();
    ASSERT_TRUE(QFile::copy(path, path + "Upd") && QFile::resize(path + "Upd", 100'000));
    TMainForm form;
    answers.Expect("Cópia de segurança da atualização incompleta.");
    EXPECT_FALSE(form.StartSession());
}

TEST_F(OpeningRefusal, TemplatesWithOneNumberCloseTheirDesignerOnly)
{
    TMainForm form;
    // The second turn inserts the same CIC_ID, 9000, and so makes the duplicate.
    for (int i = 0; i < 2; ++i)
        ExecSQL(
            "INSERT INTO CONFIG_IMPR_CAB (CIC_ID, CIC_ID_EMPRESA, CIC_TIPO, CIC_DESCRICAO) VALUES (9000, 1, 'D', 'Fatura')");
    answers.Expect("Foram detetadas inconsistências nos modelos.");
    EXPECT_TRUE(CheckData(form));
    EXPECT_FALSE(FindMenuItem(form.MainMenu(), "ConfiguradordeModelos1")->isEnabled());

    ExecSQL("DELETE FROM CONFIG_IMPR_CAB WHERE CIC_ID = 9000");
    // The check has to switch the menu item on again as well as off, since it can run more than
    // once on the same form.
    EXPECT_TRUE(CheckData(form));
    EXPECT_TRUE(FindMenuItem(form.MainMenu(), "ConfiguradordeModelos1")->isEnabled()) << "as after a restore";
}
