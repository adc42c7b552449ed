/*
 * Translates between the program's values and the JSON objects exchanged with the server. For a
 * call, BuildJson and BuildMethodCall make the parts; for an answer, ParseAnswer gives the object
 * from which DecodeMethodResult, DecodeJson and GetDataSet read. Single values pass through
 * EncryptValue and DecryptValue, except blobs, which travel as plain Base64. A block lists its
 * members under "Fields", and the readers follow that list rather than whatever members the object
 * happens to have. The caller chooses the key, as calls and answers use different ones.
 */
#include "support/protocol/convertdata.h"

#include "platform/text/foreign.h"
#include "platform/text/moment.h"
#include "platform/text/text1252.h"
#include "support/protocol/serpent.h"
#include "support/protocol/zorcomaux.h"

#include <QLocale>

static constexpr int MostFields = 1000;

// The text goes through Windows-1252 bytes, the cipher and Base64. With an empty key "OK" becomes
// "T0s="; with a key the cipher's own Base64 is encoded again, so the same two bytes take eight
// characters.
QString EncryptValue(const QByteArray &key, const QString &value)
{
    return QString::fromLatin1(SerpentEncryptString(key, ToAnsi(value, '?')).toBase64());
}

QString DecryptValue(const QByteArray &key, const QJsonValue &value)
{
    return FromAnsi(SerpentDecryptString(key, Base64DecodeString(value.toString().toLatin1())));
}

// These values use the empty key, so they can be read without knowing the session's pass phrases.
QJsonObject BuildMethodCall(int sessionId, const QString &method, const QString &function)
{
    return {{"ID_SESSAO", EncryptValue({}, QString::number(sessionId))},
            {"METHOD", EncryptValue({}, method)},
            {"FUNCTION", EncryptValue({}, function)}};
}

QJsonObject BuildJson(const ToData &data, const QByteArray &key)
{
    if (data.isEmpty())
        throw ETransferError(ETransferError::Other, "oData vazio.");
    QJsonObject records;
    QStringList names;
    for (const TRecord &record : data) {
        records[record.name] = EncryptValue(key, record.value);
        names << record.name;
    }
    // Written after the loop, so a record that is itself called "Fields" gives way to the list.
    // Records A and B yield the members A, B and "Fields", which holds "A;B" enciphered.
    records["Fields"] = EncryptValue(key, names.join(';'));
    return records;
}

QJsonObject ParseAnswer(const QByteArray &text)
{
    // The answer is taken as Windows-1252 and turned into UTF-8, the encoding that JSON needs.
    const QJsonDocument answer = ReadForeignJson(FromAnsi(text).toUtf8());
    if (!answer.isObject())
        throw EUnreadable("Json não atribuído.");
    return answer.object();
}

TMethodResult DecodeMethodResult(const QJsonObject &answer)
{
    // These end up in message windows.
    constexpr int LongestMessage = 500;
    const auto member = [&answer](const char *name) {
        // A missing member reads as an empty text, which leaves the result neither Ok nor Refused.
        return DecryptValue({}, answer["RESULT"][name]).left(LongestMessage);
    };
    return {.result = member("RESULT"), .msg = member("MSG"), .omsg = member("OMSG")};
}

static QStringList FieldNames(const QJsonValue &block, const QByteArray &key)
{
    const QString list = DecryptValue(key, block["Fields"]);
    // Counting separators rejects an oversized list before it is split: 999 of them, which is 1000
    // names, still pass.
    if (list.count(';') >= MostFields)
        throw EUnreadable("A resposta do servidor é demasiado grande.");
    // Empty and repeated names fall away, so "A;B;;A" gives A and B, and a data set gets no column
    // twice.
    QStringList names = list.split(';', Qt::SkipEmptyParts);
    names.removeDuplicates();
    return names;
}

TMethodAnswer DecodeJson(const QJsonObject &answer, const QByteArray &key)
{
    TMethodAnswer decoded{DecodeMethodResult(answer)};
    const QJsonValue records = answer["Records"];
    // A name that is listed but not sent is kept with an empty text.
    for (const QString &name : FieldNames(records, key))
        decoded.records[name] = DecryptValue(key, records[name]);
    return decoded;
}

// Several wire types share one of ours: ftWord becomes Integer, ftCurrency and ftBCD become Float,
// ftBytes becomes String. Names must match in case as well, and an unknown one refuses the whole
// answer rather than guess a column.
static TFieldType FieldTypeFromName(const QString &name)
{
    using enum TFieldType;
    static const QHash<QString, TFieldType> types{
        {"ftString", String},   {"ftSmallInt", SmallInt}, {"ftInteger", Integer},   {"ftWord", Integer},
        {"ftBoolean", Boolean}, {"ftFloat", Float},       {"ftCurrency", Float},    {"ftBCD", Float},
        {"ftDate", Date},       {"ftTime", Time},         {"ftDateTime", DateTime}, {"ftBytes", String},
        {"ftBlob", Blob},       {"ftMemo", Memo}};
    if (!types.contains(name))
        throw EUnreadable("A resposta do servidor tem um campo de tipo desconhecido.");
    return types[name];
}

// Numbers and dates come as they are written in Portugal. Nothing when the text is not of that type.
static std::optional<QVariant> Converted(QString text, TFieldType type)
{
    const auto when = [](bool valid, const QVariant &value) { return valid ? std::optional(value) : std::nullopt; };
    bool number = false;
    if (type == TFieldType::SmallInt || type == TFieldType::Integer) {
        const int value = text.toInt(&number);
        return when(number, value);
    }
    if (type == TFieldType::Float) {
        const double value = text.replace(',', '.').toDouble(&number);
        return when(number && std::isfinite(value), value);
    }
    if (type == TFieldType::Boolean)
        return when(text.toLower() == "true" || text.toLower() == "false", text.toLower() == "true");
    if (type == TFieldType::Time) {
        const QTime time = QTime::fromString(text, "H:mm:ss");
        return when(time.isValid(), time);
    }
    // "5/3/2024 14:30:00" is split at the first space into 5-3-2024 and 14:30:00; without a space
    // the time is midnight. A Date column drops the time, but a malformed one still makes the
    // value invalid.
    const QDate day = QDate::fromString(text.section(' ', 0, 0).replace('/', '-'), "d-M-yyyy");
    const QTime time = text.contains(' ') ? QTime::fromString(text.section(' ', 1), "H:mm:ss") : QTime(0, 0);
    return when(day.isValid() && time.isValid(), type == TFieldType::Date ? QVariant(day) : MomentOf(day, time));
}

// An empty text stays a text in a text field but becomes a null value in the others, where it
// would otherwise count as invalid. Text that does not convert raises an error that names the
// field, cut to 40 characters to fit a message.
static QVariant FieldValue(const TField &field, const QJsonValue &sent, const QByteArray &key)
{
    if (field.type == TFieldType::Blob)
        return sent.toString().isEmpty() ? QVariant() : Base64DecodeString(sent.toString().toLatin1());
    const QString text = DecryptValue(key, sent);
    if (field.IsText())
        return text;
    if (text.isEmpty())
        return {};
    if (const std::optional<QVariant> value = Converted(text, field.type))
        return *value;
    throw EUnreadable("A resposta do servidor tem um valor inválido no campo \"" + field.name.left(40) + "\".");
}

std::unique_ptr<TCClientDataSet> GetDataSet(const QJsonObject &answer, const QByteArray &key)
{
    const QJsonValue head = answer["DataSet"];
    std::vector<TField> fields;
    // A column called CODE has its type in "CODE_T" and its size in "CODE_S". A size that is not a
    // number becomes 0.
    for (const QString &name : FieldNames(head, key)) {
        fields.push_back({.name = name,
                          .type = FieldTypeFromName(DecryptValue(key, head[name + "_T"])),
                          .size = DecryptValue(key, head[name + "_S"]).toInt()});
    }
    auto rows = std::make_unique<TCClientDataSet>(fields);
    rows->DataSetName = DecryptValue(key, head["DataSetName"]);
    rows->Open();

    // The count alone is not believed: it could ask for any number of empty rows.
    const QJsonObject records = answer["Records"].toObject();
    // With a stated count of 1000000 and three records, three rows are read. Records are numbered
    // from 1.
    const qsizetype count = std::min<qsizetype>(DecryptValue(key, head["DataSetCount"]).toInt(), records.size());
    for (qsizetype number = 1; number <= count; ++number) {
        const QJsonValue record = records["Record_" + QString::number(number)];
        QVariantList values;
        for (const TField &field : fields)
            values << FieldValue(field, record[field.name], key);
        rows->AppendRow(values);
    }
    // The sort is stable, so the last field goes first.
    const QStringList index = DecryptValue(key, head["IndexFields"]).split(';').mid(0, MostFields);
    // For "A;B" the rows are sorted by B and then by A, which leaves equal values of A in the
    // order of B. Names that are not columns are passed over.
    for (auto name = index.rbegin(); name != index.rend(); ++name) {
        if (rows->FieldIndex(*name) >= 0)
            rows->SortBy(*name);
    }
    rows->First();
    return rows;
}
