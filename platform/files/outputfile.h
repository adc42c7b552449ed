#pragma once

#include <QSaveFile>

#include <exception>

// What could not be written or printed, with a text that the user understands.
class EOutputError : public std::exception
{
public:
    explicit EOutputError(const QString &text) : m_text(text), m_what(text.toUtf8()) {}
    QString Text() const { return m_text; }
    const char *what() const noexcept override { return m_what.constData(); }

private:
    QString m_text;
    QByteArray m_what;
};

// Why a file was not saved, told by the system's error number.
QString SaveFailure(const QString &fileName, int reason);

// A file that takes its name only when it is whole: until Commit, and after a failure, an older one stays as it was.
// Failures raise EOutputError.
class TOutputFile : public QSaveFile
{
public:
    // Opens the file for writing.
    explicit TOutputFile(const QString &fileName);

    // Long work asks now and then, so that a full disk shows at once.
    void Check() const;
    void Commit();

protected:
    qint64 writeData(const char *data, qint64 length) override;

private:
    int m_reason = 0;
};
