#pragma once

#include <QHash>
#include <QStringList>

#include <functional>
#include <stdexcept>

class QIODevice;

// Reads XML that came from outside, one record at a time, however long the file is.

class EXmlError : public std::runtime_error
{
public:
    explicit EXmlError(const QString &text) : std::runtime_error(text.toStdString()) {}
};

// An element with the texts inside it by their paths, "BillingAddress/City". Of several with one path the first counts;
// a group has its path too.
struct TXmlRecord
{
    QString name;
    QHash<QString, QString> texts = {};
};

// Visits the elements that have these paths, "AuditFile/Header", and reads the file to its end. Raises EXmlError for
// one that is cut short, no XML, has another root or a document type declaration, which could call for other files.
void ReadXmlRecords(QIODevice &file, const QStringList &paths, const std::function<void(const TXmlRecord &)> &visit,
                    const std::function<void(int percent)> &progress = {});
