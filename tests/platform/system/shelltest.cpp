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

static QByteArray ReadAll(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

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
    const QString script = WriteScript(folder.filePath("fatura.txt.sh"), "true\n");
    const QString disguised = WriteScript(folder.filePath("fatura"), "true\n");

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
    for (const auto &c : cases)
        EXPECT_EQ(AddressOf(c.text).toString(QUrl::FullyEncoded), QUrl(c.address).toString(QUrl::FullyEncoded))
            << c.text.toStdString();
}

TEST(Shell, ProgramsGetTheirArgumentsAsTheyAre)
{
    const QTemporaryDir folder;
    const QString program = WriteScript(folder.filePath("soma"), "printf '%s|' \"$@\" > saiu\nexit 7\n");
    EXPECT_EQ(RunProgram(program, {"a b", "$HOME; echo x", ""}, folder.path()), 7);
    EXPECT_EQ(ReadAll(folder.filePath("saiu")), "a b|$HOME; echo x||");
    EXPECT_EQ(RunProgram("sh", {"-c", "true"}), std::nullopt) << "found through PATH";
    EXPECT_EQ(RunProgram(WriteScript(folder.filePath("morre"), "kill -9 $$\n")), std::nullopt);
    EXPECT_FALSE(StartProgram(folder.filePath("falta")));
}

TEST(Mail, TheMessageReachesTheMailProgram)
{
    const QTemporaryDir folder;
    const QString client =
        WriteScript(folder.filePath("correio"), "printf '%s' \"$1\" > '" + folder.path().toUtf8() + "/aberto'\n");
    const QString file = folder.filePath("fatura.pdf");
    ASSERT_TRUE(QFile::copy(client, file));
    qputenv("XDG_CURRENT_DESKTOP", "X-Generic");
    qputenv("BROWSER", client.toUtf8());
    EXPECT_TRUE(ComposeMail({.to = {"ana@loja.pt"}, .subject = "Fatura nº 1 & 2", .text = "Olá", .files = {file}}));
    ASSERT_EVENTUALLY(!ReadAll(folder.filePath("aberto")).isEmpty());
    const QByteArray opened = ReadAll(folder.filePath("aberto"));
    EXPECT_TRUE(opened.startsWith("mailto:")) << opened.constData();
    EXPECT_TRUE(opened.contains("ana@loja.pt")) << opened.constData();
    EXPECT_TRUE(QByteArray::fromPercentEncoding(opened).contains("Fatura nº 1 & 2")) << opened.constData();
    EXPECT_TRUE(opened.contains("fatura.pdf")) << opened.constData();
    EXPECT_FALSE(ComposeMail({.to = {"ana@loja.pt"}, .files = {folder.filePath("falta.pdf")}}));
    qunsetenv("BROWSER");
}

TEST(RawPrint, BytesArriveUnchanged)
{
    const CupsServer server;
    const QByteArray drawer = QByteArray::fromHex("1B703438002C30FF0A");
    EXPECT_EQ(PrintRawText(CupsServer::Printer, drawer, "ABERTURA DA GAVETA"), QString());
    const CupsServer::TJob job = server.Job();
    EXPECT_EQ(job.document, drawer);
    EXPECT_EQ(job.title, "ABERTURA DA GAVETA");
    EXPECT_TRUE(PrintRawText("Outra", drawer, "x").contains("\"Outra\" não existe"));
}

TEST(SingleInstance, ASecondStartIsTurnedAwayAndHeard)
{
    const QTemporaryDir data;
    qputenv("MERCALO_DATA", data.path().toUtf8());
    auto first = std::make_unique<TSingleInstance>();
    ASSERT_TRUE(first->IsFirst());
    bool heard = false;
    first->SetOnSecondStart([&heard] { heard = true; });
    EXPECT_FALSE(TSingleInstance().IsFirst());
    EXPECT_TRUE(QTest::qWaitFor([&heard] { return heard; }));

    const QTemporaryDir other;
    qputenv("MERCALO_DATA", other.path().toUtf8());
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
    ASSERT_EQ(files.size(), 1);
    EXPECT_FALSE(files[0].permissions()
                 & (QFile::ReadGroup | QFile::WriteGroup | QFile::ReadOther | QFile::WriteOther));

    qputenv("MERCALO_DATA", "/proc/nada");
    EXPECT_FALSE(SetWorkstationSetting("Outra", "y"));
    qunsetenv("MERCALO_DATA");
}
