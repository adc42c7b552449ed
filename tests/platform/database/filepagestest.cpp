#include "platform/database/filepages.h"

#include "platform/database/database.h"
#include "platform/database/firebirdservices.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

class FilePages : public testing::Test
{
protected:
    FilePages()
    {
        TDatabase database;
        database.Create(login);
        database.Execute("CREATE TABLE T (ID INTEGER)");
        database.Disconnect();
        TDatabase::SetForcedWrites(login, false);
    }

    void Insert(int rows)
    {
        TDatabase database;
        database.Connect(login);
        for (int i = 0; i < rows; ++i)
            database.Execute("INSERT INTO T VALUES (1)");
    }
    int Rows() const
    {
        TDatabase database;
        database.Connect(login);
        return database.Row("SELECT COUNT(*) FROM T")->first().toInt();
    }
    QByteArray Page(int page) const
    {
        QFile file(login.database);
        EXPECT_TRUE(file.open(QFile::ReadOnly) && file.seek(page * PageSize));
        return file.read(PageSize);
    }
    void Write(int page, const QByteArray &content) const
    {
        QFile file(login.database);
        EXPECT_TRUE(file.open(QFile::ReadWrite) && file.seek(page * PageSize));
        file.write(content);
    }
    static bool IsSound(const QString &fileName)
    {
        const TFilePages pages(fileName);
        return !pages.HasSpoiltPages() && pages.Damage().isEmpty();
    }

    static constexpr int PageSize = 4096;
    static constexpr int StatesInAPage = 4 * (PageSize - 20);
    QTemporaryDir folder;
    TDatabaseLogin login{.database = folder.filePath("dados.fdb")};
};

TEST_F(FilePages, NothingIsWrongWithWhatAKillLeaves)
{
    EXPECT_TRUE(IsSound(login.database)) << "new";
    TDatabase writer;
    writer.Connect(login);
    const QString killed = folder.filePath("morta.fdb");
    for (const char *statement : {"SELECT COUNT(*) FROM T", "INSERT INTO T VALUES (1)"}) {
        SCOPED_TRACE(statement);
        for (int i = 0; i < 50; ++i) {
            TTransaction transaction(writer);
            writer.Row("SELECT COUNT(*) FROM T");
            if (*statement == 'I')
                writer.Execute(statement);
            if (i % 3 != 0)
                transaction.Commit();
            QFile::remove(killed);
            ASSERT_TRUE(QFile::copy(login.database, killed));
            ASSERT_TRUE(IsSound(killed)) << i;
        }
    }
    writer.Disconnect();
    EXPECT_TRUE(IsSound(login.database)) << "closed";
    Insert(StatesInAPage);
    EXPECT_TRUE(IsSound(login.database)) << "on a second page of states";
}

TEST_F(FilePages, AnOlderFirstPageIsFoundAndForgetsNothing)
{
    Insert(StatesInAPage - 500);
    for (const int rows : {3, 1000}) {
        SCOPED_TRACE(rows);
        const QByteArray older = Page(0);
        const int before = Rows();
        Insert(rows);
        Write(0, older);
        const TFilePages pages(login.database);
        EXPECT_TRUE(pages.HasSpoiltPages());
        EXPECT_FALSE(TFirebirdServices(login).Repair(TFirebirdServices::Check).isEmpty());
        pages.Mend();
        EXPECT_TRUE(IsSound(login.database));
        EXPECT_EQ(TFirebirdServices(login).Repair(TFirebirdServices::Check), QStringList());
        EXPECT_EQ(Rows(), before + rows);
    }
}

TEST_F(FilePages, WipedOutListsOfFreePagesAreMadeAnew)
{
    constexpr int PagesInAList = 8 * (PageSize - 28);
    {
        TDatabase database;
        database.Connect(login);
        database.Execute("CREATE TABLE FILLING (TEXT VARCHAR(3000))");
        database.Execute("EXECUTE BLOCK AS DECLARE N INTEGER = " + QString::number(PagesInAList)
                         + "; BEGIN WHILE (N > 0) DO BEGIN INSERT INTO FILLING VALUES (RPAD('', 3000, 'AB'));"
                         + " N = N - 1; END END");
    }
    Insert(2000);
    EXPECT_TRUE(IsSound(login.database));
    for (const int list : {1, PagesInAList - 1})
        Write(list, QByteArray(PageSize, '\0'));
    const TFilePages pages(login.database);
    EXPECT_EQ(pages.Damage(), QStringList("Erros em páginas da base de dados: 2"));
    EXPECT_TRUE(pages.HasSpoiltPages());
    // The engine's own check would not come to an end.
    EXPECT_FALSE(TFirebirdServices(login).Repair(TFirebirdServices::Check).isEmpty());
    TFirebirdServices(login).Repair(TFirebirdServices::RepairAll);
    EXPECT_EQ(TFirebirdServices(login).Repair(TFirebirdServices::Check), QStringList());
    Insert(3000);
    EXPECT_EQ(Rows(), 5000);
    EXPECT_EQ(TFirebirdServices(login).Repair(TFirebirdServices::Check), QStringList()) << "no page was given twice";
}

TEST_F(FilePages, OneThatNoListNamesIsMissed)
{
    constexpr char Generators = 9;
    int page = 0;
    while (Page(page)[0] != Generators)
        ++page;
    Write(page, QByteArray(PageSize, '\0'));
    EXPECT_TRUE(TFilePages(login.database).HasSpoiltPages());
    EXPECT_FALSE(TFirebirdServices(login).Repair(TFirebirdServices::Check).isEmpty());
}
