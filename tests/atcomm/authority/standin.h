/*
 * Runs a Python server for as long as the object lives and exchanges plain files with it in a
 * temporary folder: Set writes how to answer, Journal reads what was asked. The company has to be
 * loaded and the database connected first, since the constructor reads its tax number and stores a
 * login in its row.
 */
#pragma once

#include "certification/ataccess.h"
#include "certification/taxrules.h"
#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "platform/system/installation.h"
#include "tests/support/paths.h"

#include <QProcess>
#include <QTemporaryDir>

// The tax authority's web services as a process on the loopback address; standin.py tells its manners. This
// workstation and the current company get what it takes to call them.
class TATStandIn
{
public:
    // The values are column positions in journal.tsv, so their order must follow the file.
    enum Column { Connection, Number, Status, GrossTotal, Manner, Code, Message };

    TATStandIn()
    {
        m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        m_process.start("/usr/bin/python3",
                        {SourcePath("tests/atcomm/authority/standin.py"), m_folder.path(), "--install", DataFolder(),
                         "--user", NormalizeNIF(Company().taxNumber) + "/0007"});
        // The output may come in pieces, so it is gathered until the word is complete; the wait
        // has no limit and fails if the process ends.
        for (QByteArray said; !said.endsWith("ready\n"); said += m_process.readAll()) {
            if (!m_process.waitForReadyRead(-1))
                qFatal("The stand-in of the tax authority ended.");
        }
        qputenv("SSL_CERT_FILE", QFile::encodeName(File("server.pem")));
        UpdateRow("EMPRESA", {{"ID_EMPRESA", Company().id}},
                  {{"ENVDIR_SUBUTIL", 7}, {"ENVDIR_SENHA", EncipherATPassword("sesamo123")}});
    }
    ~TATStandIn()
    {
        Stop();
        qunsetenv("SSL_CERT_FILE");
    }

    void Stop()
    {
        m_process.kill();
        m_process.waitForFinished();
    }
    QString File(const QString &name) const { return m_folder.filePath(name); }
    // "next", "always" or "clock".
    void Set(const QString &name, const QStringList &lines) const
    {
        // Opening truncates the file, so lines not yet used are replaced.
        QFile file(File(name));
        if (!file.open(QFile::WriteOnly) || file.write(lines.join('\n').toUtf8()) < 0)
            qFatal("The stand-in of the tax authority cannot be told.");
    }
    // One value for each request so far.
    QStringList Journal(Column column) const
    {
        QStringList values;
        QFile file(File("journal.tsv"));
        for (file.open(QFile::ReadOnly); file.isOpen() && !file.atEnd();)
            values << QString::fromUtf8(file.readLine()).section('\t', column, column).trimmed();
        return values;
    }

private:
    // Declared before the process, so it is removed after it.
    QTemporaryDir m_folder;
    QProcess m_process;
};
