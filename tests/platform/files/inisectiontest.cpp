/*
 * Writes small ini files and checks that TIniSection finds a value by section and name, whatever
 * the encoding and line ends, and yields an empty text when there is none.
 */
#include "platform/files/inisection.h"

#include <gtest/gtest.h>

#include <QTemporaryFile>

TEST(IniSection, GivesAValueAsItWasWritten)
{
    // In "Pra\xe7\x61" the letter a is written as \x61, since a plain a would be read as one more
    // digit of \xe7.
    const struct
    {
        const char *name, *content, *value;
    } cases[] = {
        {"names in another case", "[CONTACTOS]\r\nmorada = Rua A\r\n", "Rua A"},
        {"Windows-1252", "[Contactos]\r\nMorada=Pra\xe7\x61 3\xba\r\n", "Praça 3º"},
        {"UTF-8 with its mark", "\xef\xbb\xbf[Contactos]\nMorada=Praça 3º", "Praça 3º"},
        {"signs of an address", "[Contactos]\nMorada=https://a.pt/c?x=1,2;y=\\n&f=", "https://a.pt/c?x=1,2;y=\\n&f="},
        {"in quotes", "[Contactos]\nMorada=\"Rua A, 3\"", "Rua A, 3"},
        {"commented out", "[Contactos]\n;Morada=Rua A", ""},
        {"in another section", "[Contactos]\n[Contactos2]\nMorada=Rua A", ""},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        QTemporaryFile file;
        ASSERT_TRUE(file.open());
        file.write(c.content);
        // TIniSection opens the file by its name while this one is still open, so the content must
        // have left the buffer.
        file.flush();
        EXPECT_EQ(TIniSection(file.fileName(), "Contactos").Value("Morada").toStdString(), c.value);
    }
}
