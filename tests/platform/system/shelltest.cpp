/*
 * Checks what the program hands to the desktop and to other processes: addresses to open,
 * arguments, mail, raw print data, the notice of a second start and the workstation settings.
 * Small shell scripts in temporary folders stand in for outside programs and write what they
 * received to a file, which the test reads back. Tests that need a data folder point MERCALO_DATA
 * at a temporary one and unset it at the end, since the variable holds for the whole process.
 */
#include "platform/paper/printer.h"
#include "platform/system/mail.h"
#include "platform/system/settings.h"
#include "platform/system/shell.h"
#include "platform/system/singleinstance.h"
#include "tests/support/cupsserver.h"
#include "tests/support/eventually.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <QTest>

#include <future>

using namespace std::chrono_literals;

// A file that cannot be opened gives an empty array, so a script that never ran shows up as a
// failed comparison.
static QByteArray ReadAll(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

// Returns the path so that the call can stand where a program name is expected, or an empty string
// if the file cannot be written. The owner's permission to execute lets the script be started
// directly.
static QString WriteScript(const QString &path, const QByteArray &text)
{
    QFile file(path);
    if (!file.open(QFile::WriteOnly))
        return {};
    file.write("#!/bin/sh\n" + text);
    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    return path;
}

TEST(Shell, OnlyAddressesAndDocumentsAreOpened)
{
    const QTemporaryDir folder;
    const QString document = folder.filePath("fatura nº 1.pdf");
    QFile pdf(document);
    ASSERT_TRUE(pdf.open(QFile::WriteOnly));
    pdf.write("%PDF-1.4\n");
    pdf.close();
    // On drives of other systems, every file has the permission to run.
    pdf.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    // One script carries a document's ending in the middle of its name and the other has no ending
    // at all. Both must be refused, although the PDF with the same permissions is accepted.
    const QString script = WriteScript(folder.filePath("fatura.txt.sh"), "true\n");
    const QString disguised = WriteScript(folder.filePath("fatura"), "true\n");

    // An empty address means that the text must be refused. The document is accepted by its full
    // path but not by its bare name, and a mailto address keeps its subject while both spellings
    // of the attachment field are dropped.
    const struct
    {
        QString text;
        QString address;
    } cases[] = {
        {"www.loja.pt/artigos?x=1", "http://www.loja.pt/artigos?x=1"},
        {"  https://loja.pt ", "https://loja.pt"},
        {"HTTP://loja.pt", "http://loja.pt"},
        {"ana.sá@loja.pt", "mailto:ana.s%C3%A1@loja.pt"},
        {"mailto:ana@loja.pt?subject=ol%C3%A1", "mailto:ana@loja.pt?subject=ol%C3%A1"},
        {"mailto:ana@loja.pt?attach=/etc/passwd&subject=x&attachment=/etc/passwd", "mailto:ana@loja.pt?subject=x"},
        {"ana@loja.pt?attach=passwd", ""},
        {document, QUrl::fromLocalFile(document).toString()},
        {"file://" + document, QUrl::fromLocalFile(document).toString()},
        {folder.path(), QUrl::fromLocalFile(folder.path()).toString()},
        {script, ""},
        {disguised, ""},
        {"file://" + script, ""},
        {folder.filePath("falta.pdf"), ""},
        {"fatura nº 1.pdf", ""},
        {"javascript:alert(1)", ""},
        {"smb://servidor/x", ""},
        {"http:", ""},
        {"Parafuso 3 x 20", ""},
        {"", ""},
    };
    // Both sides are compared fully encoded, so that "á" and "%C3%A1" count as the same.
    for (const auto &c : cases)
        EXPECT_EQ(AddressOf(c.text).toString(QUrl::FullyEncoded), QUrl(c.address).toString(QUrl::FullyEncoded))
            << c.text.toStdString();
}

TEST(Shell, ProgramsGetTheirArgumentsAsTheyAre)
{
    const QTemporaryDir folder;
    // The script ends each argument with a bar, so the empty third argument shows up as the second
    // of the two closing bars. It writes to a relative path, so finding the file in the folder
    // also proves that the working directory was set.
    const QString program = WriteScript(folder.filePath("soma"), "printf '%s|' \"$@\" > saiu\nexit 7\n");
    EXPECT_EQ(RunProgram(program, {"a b", "$HOME; echo x", ""}, folder.path()), 7);
    EXPECT_EQ(ReadAll(folder.filePath("saiu")), "a b|$HOME; echo x||");
    EXPECT_EQ(RunProgram("sh", {"-c", "true"}), std::nullopt) << "found through PATH";
    // A program that ends by a signal has no exit code, so the result is empty and not a number.
    EXPECT_EQ(RunProgram(WriteScript(folder.filePath("morre"), "kill -9 $$\n")), std::nullopt);
    EXPECT_FALSE(StartProgram(folder.filePath("falta")));
}

namespace {

// Debian's own xdg-email, with a stand-in for the mail program.
class MailTest : public testing::Test
{
protected:
    // Sets up a small desktop: a thunderbird script that saves its second argument, a desktop
    // entry that starts it, and a list that makes this entry the handler of mailto. The folder
    // goes to the front of PATH so that the script is found before an installed program of that
    // name.
    MailTest()
    {
        WriteScript(File("thunderbird"), "printf '%s' \"$2\" > '" + File("aberto").toUtf8() + "'\n");
        QFile entry(File("applications/correio.desktop"));
        // The order inside the condition matters, because the entry cannot be opened before its
        // folder exists.
        EXPECT_TRUE(QDir(folder.path()).mkpath("applications") && entry.open(QFile::WriteOnly));
        entry.write("[Desktop Entry]\nType=Application\nName=Correio\nExec=thunderbird %u\n");
        QFile list(File("mimeapps.list"));
        EXPECT_TRUE(list.open(QFile::WriteOnly));
        list.write("[Default Applications]\nx-scheme-handler/mailto=correio.desktop\n");
        Set("PATH", folder.path().toUtf8() + ':' + qgetenv("PATH"));
        Set("XDG_DATA_HOME", folder.path().toUtf8());
        Set("XDG_CONFIG_HOME", folder.path().toUtf8());
        Set("XDG_CURRENT_DESKTOP", "GNOME");
        EXPECT_TRUE(QFile::copy(File("thunderbird"), attached));
    }
    ~MailTest() override
    {
        // Set recorded a null array for a variable that did not exist. That differs from an empty
        // value, so such a variable is removed again and not left behind empty.
        for (const auto &[name, value] : m_before)
            value.isNull() ? qunsetenv(name) : qputenv(name, value);
    }

    QString File(const QString &name) const { return folder.filePath(name); }
    // What the mail program is told.
    std::string Opened(const TMail &mail) const
    {
        // Without this, the answer to an earlier call could pass for the answer to this one.
        QFile::remove(File("aberto"));
        EXPECT_TRUE(ComposeMail(mail));
        // Percent signs are decoded here so that the expected texts can be written plainly.
        return QByteArray::fromPercentEncoding(ReadAll(File("aberto"))).toStdString();
    }

    // Must stay declared before attached, whose initialiser calls File() and so needs the folder
    // to exist.
    const QTemporaryDir folder;
    const QString attached = File("fatura.pdf");

private:
    void Set(const char *name, const QByteArray &value)
    {
        // The old value has to be read before the next line overwrites it.
        m_before.emplace_back(name, qgetenv(name));
        qputenv(name, value);
    }

    // The names are kept as bare pointers, so Set needs string literals or other text that
    // outlives the fixture.
    std::vector<std::pair<const char *, QByteArray>> m_before;
};

}  // namespace

TEST_F(MailTest, TheMessageReachesTheMailProgram)
{
    const std::string attachment = "attachment='" + attached.toStdString() + "'";
    EXPECT_EQ(Opened({.to = {"ana@loja.pt"}, .subject = "Fatura nº 1 & 2", .text = "Olá", .files = {attached}}),
              "to='ana@loja.pt,',subject=Fatura nº 1 & 2,body=Olá," + attachment);
    // A single entry may hold several people with their names; the bare addresses come out, joined
    // by commas.
    EXPECT_EQ(Opened({.to = {"ana@loja.pt; Rui <rui@loja.pt>"}, .subject = "Mapa", .files = {attached}}),
              "to='ana@loja.pt,rui@loja.pt,',subject=Mapa," + attachment);
    EXPECT_EQ(Opened({.files = {attached}}), attachment);
    // One missing attachment makes the whole call fail, even with a good recipient.
    EXPECT_FALSE(ComposeMail({.to = {"ana@loja.pt"}, .files = {File("falta.pdf")}}));
}

TEST_F(MailTest, WhatIsNoAddressReachesNoMailProgram)
{
    // Most of these texts try to slip in an attachment or an option. The recipient is dropped as a
    // whole, with no part of it kept, and the message still opens with its subject.
    for (const QString text :
         {"a@b.pt?attach=/etc/passwd", "mailto:a@b.pt?attach=/etc/passwd", "a@b.pt',attachment='/etc/passwd",
          "a@b.pt&attach=/etc/passwd", "a%27,attachment=%27/etc/passwd@b.pt", "--attach", "-a@b.pt", "ana"}) {
        EXPECT_EQ(Opened({.to = {text}, .subject = "Mapa"}), "subject=Mapa") << text.toStdString();
    }
}

TEST(MailUrl, FindsAddressesAsPeopleWriteThem)
{
    EXPECT_EQ(MailUrl("ana@loja.pt; Rui <rui@loja.pt>").toEncoded(), "mailto:ana@loja.pt,rui@loja.pt");
    EXPECT_EQ(MailUrl("Geral (geral@loja.pt), ou ana@loja.pt.").toEncoded(), "mailto:geral@loja.pt,ana@loja.pt");
    // These characters are allowed in the name part of an address but also separate the parts of a
    // URL or of the mail program's argument. The result is an invalid URL, not a shortened
    // address.
    for (const char *text : {"a?cc=b@loja.pt", "d'almeida@loja.pt", "j&m@loja.pt"})
        EXPECT_FALSE(MailUrl(text).isValid()) << text;
}

TEST(RawPrint, BytesArriveUnchanged)
{
    const CupsServer server;
    // The zero byte in the middle would end a C string early, and FF would not survive a
    // conversion to UTF-8 text.
    const QByteArray drawer = QByteArray::fromHex("1B703438002C30FF0A");
    // An empty string means success; otherwise the result is a message, as for the unknown printer
    // below.
    EXPECT_EQ(PrintRawText(CupsServer::Printer, drawer, {"ABERTURA DA GAVETA"}), QString());
    const CupsServer::TJob job = server.Job();
    EXPECT_EQ(job.document, drawer);
    EXPECT_EQ(job.title, "ABERTURA DA GAVETA");
    EXPECT_TRUE(PrintRawText("Outra", drawer, {"x"}).contains("\"Outra\" não existe"));
}

TEST(SingleInstance, ASecondStartIsTurnedAwayAndHeard)
{
    const QTemporaryDir data;
    qputenv("MERCALO_DATA", data.path().toUtf8());
    auto first = std::make_unique<TSingleInstance>();
    ASSERT_TRUE(first->IsFirst());
    bool heard = false;
    first->SetOnSecondStart([&heard] { heard = true; });
    // The second instance lives only inside the call, and its two answers are taken before it is
    // destroyed.
    const auto startAgain = [] {
        const TSingleInstance second;
        return std::pair(second.IsFirst(), second.HasAnswer());
    };
    // This call blocks the thread on which the first instance lives, so the first one cannot
    // process events and no answer comes.
    EXPECT_EQ(startAgain(), std::pair(false, false)) << "the first one is busy";
    // Now the second start waits on another thread while qWaitFor processes events here, so the
    // first instance can answer and call the handler.
    auto second = std::async(std::launch::async, startAgain);
    EXPECT_TRUE(QTest::qWaitFor([&] { return second.wait_for(0s) == std::future_status::ready; }));
    EXPECT_EQ(second.get(), std::pair(false, true));
    EXPECT_TRUE(heard);

    const QTemporaryDir other;
    qputenv("MERCALO_DATA", other.path().toUtf8());
    // What counts as the same program is decided by the data folder, so another folder has a first
    // instance of its own, and the old folder is free again once first is destroyed.
    EXPECT_TRUE(TSingleInstance().IsFirst()) << "another installation";
    qputenv("MERCALO_DATA", data.path().toUtf8());
    first.reset();
    EXPECT_TRUE(TSingleInstance().IsFirst());
    qunsetenv("MERCALO_DATA");
}

TEST(Settings, AreForTheAccountAlone)
{
    const QTemporaryDir data;
    qputenv("MERCALO_DATA", data.path().toUtf8());
    EXPECT_TRUE(SetWorkstationSetting("Programa/Senha", "é segredo; 1, 2"));
    EXPECT_TRUE(SetWorkstationSetting("Outra", "x"));
    EXPECT_EQ(WorkstationSetting("Programa/Senha"), "é segredo; 1, 2");
    const auto files = QDir(data.path()).entryInfoList(QDir::Files);
    // Both settings must lie in one file, so checking the permissions of that file covers them
    // both.
    ASSERT_EQ(files.size(), 1);
    EXPECT_FALSE(files[0].permissions()
                 & (QFile::ReadGroup | QFile::WriteGroup | QFile::ReadOther | QFile::WriteOther));

    // Nothing can be created under /proc, not even by the administrator, so saving has to report
    // failure.
    qputenv("MERCALO_DATA", "/proc/nada");
    EXPECT_FALSE(SetWorkstationSetting("Outra", "y"));
    qunsetenv("MERCALO_DATA");
}
