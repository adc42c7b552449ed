/*
 * Checks that a file stored together with its name gives back both, even when the separator occurs
 * in the name and in the content.
 */
#include "screens/cards/filedata.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

TEST(FileData, ComesBackWithItsNameAndContent)
{
    const QTemporaryDir folder;
    QFile file(folder.filePath("Orçamento A|B.txt"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("1|2");
    file.close();
    const QByteArray stored = ReadFileData(file.fileName()).value();
    EXPECT_EQ(FileDataContent(stored), "1|2");
    EXPECT_EQ(FileDataName(stored), "Orçamento A|B.txt");
    // This data holds a whole Windows path in Latin-1, of which the last part remains.
    EXPECT_EQ(FileDataName("1|C:\\Or\xe7os\\Or\xe7os.pdf"), "Orços.pdf") << "in older data";
    EXPECT_EQ(FileDataName("1|../../.bashrc"), "..|..|.bashrc") << "it leads to no other folder";
}
