#pragma once

#include <QString>
#include <QStringList>
#include <QUrl>

struct TMail
{
    QStringList to = {};
    QString subject = {};
    QString text = {};
    QStringList files = {};  // attachments; they must stay where they are until the message is sent
};

// The addresses in a text, such as "ana@loja.pt; Rui <rui@loja.pt>". What is none is left out: mail programs take a "?"
// or a quote in it for the start of other things, of which one attaches files.
QStringList MailAddresses(const QString &text);
// A message to them. Invalid when there are none.
QUrl MailUrl(const QString &text);

// Opens the message in the user's mail program, to be looked at and sent there. False when there is none, or none that
// takes the attachments.
bool ComposeMail(const TMail &mail);
