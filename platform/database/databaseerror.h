#pragma once

#include <QString>

#include <exception>

// A failed statement or connection, with a text that the user understands.
class EDatabaseError : public std::exception
{
public:
    enum Kind {
        Other,
        LockConflict,   // another workstation holds the row or has just changed it
        RecordChanged,  // a write met no row, or more than one
        DuplicateKey,
        MissingValue,  // a required column was left empty
        Conversion,    // a value does not fit its column
        ConnectionLost,
        Login,
        NotFound,  // no such database
        Damaged,
        OtherVersion,
        NoPermission,
        InUse,
        DiskFull,
        BadStatement,
        Cancelled
    };

    EDatabaseError(Kind kind, const QString &text, const QString &detail = {}, qint64 blocker = 0)
        : m_kind(kind), m_text(text), m_detail(detail), m_what(text.toUtf8()), m_blocker(blocker)
    {
    }

    Kind GetKind() const { return m_kind; }
    QString Text() const { return m_text; }
    // The engine's own words, for a log.
    QString Detail() const { return m_detail; }
    // Of a lock conflict: the transaction that holds the row, 0 when unknown (TDatabase::TransactionOwner names it).
    qint64 Blocker() const { return m_blocker; }
    const char *what() const noexcept override { return m_what.constData(); }

private:
    Kind m_kind;
    QString m_text;
    QString m_detail;
    QByteArray m_what;
    qint64 m_blocker;
};
