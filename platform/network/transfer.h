#pragma once

#include <QString>

#include <exception>
#include <functional>

using CURL = void;

// Told while data moves; answering false ends the work. The total is 0 while it is unknown.
using TTransferProgress = std::function<bool(qint64 done, qint64 total)>;

// A transfer that did not succeed, with a text that the user understands.
class ETransferError : public std::exception
{
public:
    enum Kind { Other, Cancelled, NoConnection, TimedOut, Certificate, NoTls, Login, NotFound, DiskFull };

    ETransferError(Kind kind, const QString &text) : m_kind(kind), m_text(text), m_what(text.toUtf8()) {}

    Kind GetKind() const { return m_kind; }
    QString Text() const { return m_text; }
    const char *what() const noexcept override { return m_what.constData(); }

private:
    Kind m_kind;
    QString m_text;
    QByteArray m_what;
};

// Runs a prepared transfer to its end while the program's windows stay alive. Whoever starts it shows a modal window or
// keeps the user from starting something else. For http.cpp and ftp.cpp.
void RunTransfer(CURL *transfer, const TTransferProgress &progress);
