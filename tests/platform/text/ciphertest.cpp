/*
 * Checks the Twofish function against known results, the encryption of texts under a pass phrase,
 * and the key files kept in the data folder. The same text gives a different secret each time, so
 * the tests compare what decryption gives back and not fixed secrets.
 */
#include "platform/database/databaseerror.h"
#include "platform/system/installation.h"
#include "platform/text/cipher.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

static QByteArray Hex(const char *text)
{
    return QByteArray::fromHex(text);
}

// The first entries of the tables that the authors of Twofish published. With the enciphered zero block as vector, a
// zero block comes out as the table's second entry.
TEST(Twofish, AgreesWithThePublishedTables)
{
    const QByteArray zero(16, '\0');
    EXPECT_EQ(TwofishEncrypt(zero, zero).toHex(), "d491db16e7b1c39e86cb086b789f5419");
    EXPECT_EQ(TwofishEncrypt(zero, Hex("9f589f5cf6122c32b6bfec2f2ae8c35a")).toHex(),
              "9f589f5cf6122c32b6bfec2f2ae8c35a");
    // This key has 32 bytes where the others have 16, so the longer key schedule is covered too.
    const QByteArray longKey = Hex("0123456789abcdeffedcba987654321000112233445566778899aabbccddeeff");
    EXPECT_EQ(TwofishEncrypt(longKey, Hex("37527be0052334b89f0cfccae87cfa20")).toHex(),
              "37527be0052334b89f0cfccae87cfa20");
}

TEST(Cipher, GivesBackEveryLength)
{
    QString text;
    QStringList seen;
    // The text grows by one letter per round. With the fixed ending of five characters it runs
    // from 5 to 54 characters, across several 16-byte blocks and their edges.
    for (int length = 0; length <= 49; ++length, text += QChar(u'a' + length % 26)) {
        const QString secret = EncryptStr(text + "ção €", "frase");
        EXPECT_EQ(DecryptStr(secret, "frase"), text + "ção €");
        EXPECT_NE(DecryptStr(secret, "Frase"), text + "ção €");
        EXPECT_FALSE(secret.contains('\n'));
        seen << secret;
    }
    // removeDuplicates returns how many entries it dropped, so zero means that all 50 secrets
    // differ.
    EXPECT_EQ(seen.removeDuplicates(), 0);
    EXPECT_EQ(EncryptStr("", "frase"), "");
    EXPECT_EQ(DecryptStr("", "frase"), "");
    // Text that is proper Base64 but too short, and text that is not Base64, both throw and do not
    // come back as a wrong password.
    EXPECT_THROW(DecryptStr("YWJj", "frase"), EDatabaseError);
    EXPECT_THROW(DecryptStr("não é Base64", "frase"), EDatabaseError);
}

// Otherwise who knows one password and its secret could read all the others.
TEST(Cipher, TextsShareNoKeyStream)
{
    const auto bytes = [](const QString &text) { return QByteArray::fromBase64(EncryptStr(text, "frase").toLatin1()); };
    // The text has six bytes, so the last six of each result are compared. A repeated key stream
    // would make them equal.
    EXPECT_NE(bytes("sesamo").right(6), bytes("sesamo").right(6));
}

TEST(Installation, KeysAreReadByTheAccountAlone)
{
    QTemporaryDir folder;
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    // A key that does not exist reads as an empty string and is no error.
    EXPECT_EQ(ReadKeyFile("selo"), "");
    WriteKeyFile("selo", "abc");
    EXPECT_EQ(ReadKeyFile("selo"), "abc");
    // An existing key is never replaced, since what was encrypted with it could no longer be read.
    EXPECT_THROW(WriteKeyFile("selo", "outra"), EDatabaseError);
    EXPECT_EQ(ReadKeyFile("selo"), "abc");
    // Hidden files are listed too, so a temporary file left by either write would be noticed.
    EXPECT_EQ(QDir(KeyFolder()).entryList(QDir::Files | QDir::Hidden), QStringList("selo"));
    const auto others = QFile::ReadGroup | QFile::WriteGroup | QFile::ReadOther | QFile::WriteOther;
    EXPECT_EQ(QFileInfo(KeyFolder() + "/selo").permissions() & others, QFile::Permissions());
    EXPECT_EQ(QFileInfo(KeyFolder()).permissions() & others, QFile::Permissions());
    qunsetenv("MERCALO_DATA");
    EXPECT_NE(RandomPassPhrase(12), RandomPassPhrase(12));
}
