#pragma once

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

// Stands in for the user's mail program, and notes what it is asked to send.
class MailProgram
{
public:
    MailProgram()
    {
        QFile program(m_folder.filePath("xdg-email"));
        EXPECT_TRUE(program.open(QIODevice::WriteOnly));
        program.write("#!/bin/sh\nprintf '%s\\n' \"$@\" > " + m_folder.filePath("pedido").toUtf8() + "\n");
        program.setPermissions(QFile::ExeOwner | QFile::ReadOwner);
        qputenv("PATH", m_folder.path().toUtf8() + ":" + m_path);
    }
    ~MailProgram() { qputenv("PATH", m_path); }
    Q_DISABLE_COPY(MailProgram)

    // The arguments of the message since the last question; empty when there was none.
    QStringList Asked() const
    {
        QFile request(m_folder.filePath("pedido"));
        if (!request.open(QIODevice::ReadOnly))
            return {};
        const QStringList arguments = QString::fromUtf8(request.readAll()).split('\n', Qt::SkipEmptyParts);
        request.remove();
        return arguments;
    }

private:
    const QByteArray m_path = qgetenv("PATH");
    const QTemporaryDir m_folder;
};
