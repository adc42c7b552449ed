#pragma once

#include "platform/database/memorydataset.h"

#include <QJsonObject>

#include <memory>

// Between named values and the enciphered JSON of the maker's server. The readers raise EUnreadable.

struct TRecord
{
    QString name;
    QString value;
};
// The values of a call, in the order in which it lists them.
using ToData = QList<TRecord>;

struct TMethodResult
{
    QString result = {};
    QString msg = {};
    QString omsg = {};

    bool Ok() const { return result == "OK"; }
    // The server understood the call and said no. An answer may also be neither.
    bool Refused() const { return result == "ERROR"; }
};

struct TMethodAnswer : TMethodResult
{
    QHash<QString, QString> records = {};
    QByteArray file = {};
};

// The rows that the server answers to a query.
class TCClientDataSet : public TMemoryDataSet
{
public:
    using TMemoryDataSet::TMemoryDataSet;

    QString DataSetName;
};

// A field's value on the wire: enciphered, then Base64 once more. With an empty key, Base64 alone, as the values of
// envelopes and results travel.
QString EncryptValue(const QByteArray &key, const QString &value);
QString DecryptValue(const QByteArray &key, const QJsonValue &value);

// The member "METHOD" of a call.
QJsonObject BuildMethodCall(int sessionId, const QString &method, const QString &function);
// The member "Records" of a call.
QJsonObject BuildJson(const ToData &data, const QByteArray &key);

QJsonObject ParseAnswer(const QByteArray &text);
TMethodResult DecodeMethodResult(const QJsonObject &answer);
TMethodAnswer DecodeJson(const QJsonObject &answer, const QByteArray &key);
std::unique_ptr<TCClientDataSet> GetDataSet(const QJsonObject &answer, const QByteArray &key);
