#pragma once

#include <QString>
#include <QStringList>

struct TMail
{
    QStringList to = {};
    QString subject = {};
    QString text = {};
    QStringList files = {};  // attachments; they must stay where they are until the message is sent
};

// Opens the message in the user's mail program, to be looked at and sent there. False when there is none, or none that
// takes the attachments.
bool ComposeMail(const TMail &mail);
