#include "backup/loss/loss.h"

#include "backup/ground/catalog.h"
#include "backup/ground/datachecks.h"
#include "backup/loss/numbergaps.h"
#include "certification/lostnumbers.h"
#include "certification/series.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/adminlog.h"
#include "frame/data/appprops.h"
#include "frame/start/session.h"
#include "frame/values/period.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

static const TParams RecordKey{{"OWNER", AppPropOwner::WorkstationJobs}, {"NAME", "PerdaDeDados"}};
static const QString RecordRow = " FROM APP_PROPS_HUGE WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME";

static QJsonArray ToJson(const QList<int> &keys)
{
    return QJsonArray::fromVariantList({keys.begin(), keys.end()});
}

static QList<int> Keys(const QJsonValue &stored)
{
    QList<int> keys;
    for (const QJsonValue &key : stored.toArray())
        keys << key.toInt();
    return keys;
}

static QJsonObject ToJson(const QMap<QString, QList<int>> &keysByTable)
{
    QJsonObject object;
    for (const auto &[table, keys] : keysByTable.asKeyValueRange())
        object[table] = ToJson(keys);
    return object;
}

static QMap<QString, QList<int>> KeysByTable(const QJsonValue &stored)
{
    QMap<QString, QList<int>> keysByTable;
    const QJsonObject object = stored.toObject();
    for (const QString &table : object.keys())
        keysByTable[table] = Keys(object[table]);
    return keysByTable;
}

static QJsonObject Stored(TDatabase &data)
{
    return QJsonDocument::fromJson(ReadNames(data, "SELECT PROP" + RecordRow, RecordKey).value(0).toUtf8()).object();
}

TLossRecord ReadLossRecord(TDatabase &data)
{
    const QJsonObject stored = Stored(data);
    TLossRecord record{.repaired = QDateTime::fromString(stored["repaired"].toString(), Qt::ISODate),
                       .vanished = QDateTime::fromString(stored["vanished"].toString(), Qt::ISODate)};
    for (const QJsonValue &loss : stored["pending"].toArray()) {
        TPendingLoss pending{.findings = loss["findings"].toVariant().toStringList(),
                             .docs = Keys(loss["docs"]),
                             .others = KeysByTable(loss["others"]),
                             .unknown = loss["unknown"].toBool(),
                             .byRepair = loss["byRepair"].toBool(),
                             .vanished = loss["vanished"].toBool(),
                             .repeatsNumbers = loss["repeatsInAnySeries"].toBool(),
                             .rows = loss["rows"].toInt(),
                             .ends = Keys(loss["ends"])};
        // Until version 208 there was one mark, also for numbers whose series were known. These two could leave others.
        if (loss["repeatsInAnySeries"].isUndefined())
            pending.repeatsNumbers = loss["repeatsNumbers"].toBool() && (pending.unknown || pending.byRepair);
        record.pending.push_back(pending);
    }
    return record;
}

void WriteLossRecord(TDatabase &data, const TLossRecord &record)
{
    QJsonArray pending;
    for (const TPendingLoss &loss : record.pending)
        pending << QJsonObject{{"findings", QJsonArray::fromStringList(loss.findings)},
                               {"docs", ToJson(loss.docs)},
                               {"others", ToJson(loss.others)},
                               {"unknown", loss.unknown},
                               {"byRepair", loss.byRepair},
                               {"vanished", loss.vanished},
                               {"repeatsInAnySeries", loss.repeatsNumbers},
                               {"rows", loss.rows},
                               {"ends", ToJson(loss.ends)}};
    // With what DeletedKeys reads there.
    QJsonObject stored = Stored(data);
    stored["pending"] = pending;
    stored["repaired"] = record.repaired.toString(Qt::ISODate);
    stored["vanished"] = record.vanished.toString(Qt::ISODate);
    TParams row = RecordKey;
    row.Set("PROP", QString::fromUtf8(QJsonDocument(stored).toJson(QJsonDocument::Compact)));
    data.Execute("DELETE" + RecordRow, RecordKey);
    data.Execute("INSERT INTO APP_PROPS_HUGE (CODIGO_UTILIZADOR, PROPNAME, PROP) VALUES (:OWNER, :NAME, :PROP)", row);
}

QMap<QString, QList<int>> TPendingLoss::Keys() const
{
    QMap<QString, QList<int>> keys = others;
    if (!docs.isEmpty())
        keys["DOC_CAB_CLI"] = docs;
    return keys;
}

qsizetype TPendingLoss::Recoverable() const
{
    qsizetype count = rows;
    for (const QList<int> &keys : Keys())
        count += keys.size();
    // A document that somebody has changed has no key here.
    return vanished ? std::max<qsizetype>(count, 1) : count;
}

QStringList TLossRecord::Findings() const
{
    // Messages show the beginning. What keeps series suspended must not hide behind lines that a later repair has lost.
    QStringList ofDocs, others;
    for (const TPendingLoss &loss : pending)
        (loss.docs.isEmpty() && !loss.unknown && !loss.repeatsNumbers ? others : ofDocs) << loss.findings;
    QStringList findings = ofDocs + others;
    findings.removeDuplicates();
    return findings;
}

// One that the new data do not know is entered too, so that no new series takes its code.
static void Withdraw(TDatabase &data, const TSeriesState &series)
{
    TParams row{{"EMPRESA", series.company}, {"CODIGO", series.code}, {"ESTADO", series.state}};
    if (data.ExecuteCounted(
            "UPDATE DOC_SERIES SET SRS_ACTIVO = :ESTADO WHERE SRS_ID_EMPRESA = :EMPRESA AND SRS_CODIGO = :CODIGO", row))
        return;
    row.Add({{"DESCR", series.description}, {"TIPO", series.kind}});
    data.Execute(
        "INSERT INTO DOC_SERIES (SRS_ID_EMPRESA, SRS_CODIGO, SRS_DESCR, SRS_TIPO, SRS_ACTIVO)"
        " SELECT ID_EMPRESA, :CODIGO, :DESCR, :TIPO, :ESTADO FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA",
        row);
}

// Invoices come first.
std::vector<TLastDocLeft> LastDocsOfSuspended(TDatabase &data)
{
    const bool severalCompanies = ReadNames(data, "SELECT NOME FROM EMPRESA WHERE ID_EMPRESA > 0").size() > 1;
    std::vector<TLastDocLeft> docs;
    for (const TRow &doc :
         ReadRowsOf(data,
                    "SELECT T.DESCRICAO, D.NUMERO, D.DATA_EMISSAO, S.SRS_ID_EMPRESA, S.SRS_CODIGO, E.NOME"
                    " FROM (SELECT DCC_SRS_ID + 0 AS SERIE, MAX(CODIGO_DOCUMENTO) AS DOC FROM DOC_CAB_CLI"
                    " GROUP BY 1, CODIGO_TIPO) U LEFT JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = U.DOC"
                    " LEFT JOIN DOC_SERIES S ON S.SRS_ID = U.SERIE LEFT JOIN EMPRESA E ON E.ID_EMPRESA = D.ID_EMPRESA"
                    " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO"
                    " WHERE S.SRS_ACTIVO = :SUSPENSA ORDER BY IIF(D.CODIGO_TIPO IN "
                        + SQLList({ClientType::Invoice, ClientType::SimplifiedInvoice}) + ", 0, 1), U.DOC DESC",
                    {{"SUSPENSA", SeriesState::Suspended}})) {
        const QString series = doc.Text("SRS_CODIGO");
        const QString text = QString("Série %1, até %2 %3, de %4")
                                 .arg(series, doc.Text("DESCRICAO"), FormatDocNumber(doc.Large("NUMERO")),
                                      DateText(doc.Date("DATA_EMISSAO")));
        docs.push_back(
            {doc.Int("SRS_ID_EMPRESA"), series, text + (severalCompanies ? " (" + doc.Text("NOME") + ')' : QString())});
    }
    return docs;
}

static void Log(TDatabase &data, int category, const QStringList &lines, const QDateTime &now)
{
    for (const QString &line : lines)
        data.Execute(
            "INSERT INTO LOG_ADM (ID_EMPRESA, DATA, CODIGO_CATEGORIA, CODIGO_ARTIGO, CODIGO_UTILIZADOR, DESCRICAO)"
            " VALUES (:EMPRESA, :DATA, :CATEGORIA, 0, :UTILIZADOR, :TEXTO)",
            TParams{{"EMPRESA", CurrentCompanyId()},
                    {"DATA", now},
                    {"CATEGORIA", category},
                    {"UTILIZADOR", CurrentUserCode()},
                    {"TEXTO", line.left(LongestLogText)}});
}

// One for everybody, which never goes back.
static void RaiseSetting(TDatabase &data, const QString &name, qint64 value)
{
    const qint64 former = ReadSetting(data, name).prop1.toLongLong();
    WriteSetting(data, name, {.prop1 = QString::number(std::max(value, former))});
}

static void Record(TDatabase &data, const TLoss &loss, const QDateTime &now)
{
    TLossRecord record = ReadLossRecord(data);
    TPendingLoss pending = loss;
    for (const auto &[table, keys] : loss.earlier.others.asKeyValueRange())
        (table == "DOC_CAB_CLI" ? pending.docs : pending.others[table]) += keys;
    pending.unknown |= loss.earlier.unknown;
    // What vanished is found after the other losses, whose settlement it joins.
    record.pending.insert(loss.vanished ? record.pending.end() : record.pending.begin(), pending);
    if (loss.byRepair || loss.vanished)
        AddDeletedKeys(data, "DOC_CAB_CLI", loss.docs);
    for (const auto &[table, keys] : loss.others.asKeyValueRange())
        AddDeletedKeys(data, table, keys);
    if (loss.byRepair && !loss.docs.isEmpty())
        SettleNumberGaps(data);
    if (loss.vanished && !loss.docs.isEmpty())
        record.vanished = now;
    if (loss.byRepair)
        record.repaired = now;
    // Documents that have lost their lines are among the findings, and must not stop every start.
    if (loss.byRepair || loss.others.contains("DOC_DUMP_CLI"))
        RaiseSetting(data, WholeDocsMark, data.NextValue("GEN_DOC_CAB_CLI", 0));
    WriteLossRecord(data, record);
    QStringList lines = loss.findings;
    const std::vector<TLastDocLeft> lastDocs = LastDocsOfSuspended(data);
    if (!lastDocs.empty())
        lines << LastDocsTitle;
    for (const TLastDocLeft &doc : lastDocs)
        lines << doc.text;
    Log(data, loss.byRepair ? LogCategory::Repair : LogCategory::Restore, lines, now);
}

void EnterLoss(const TDatabaseLogin &newData, const TLoss &loss, const QDateTime &now)
{
    TDatabase data;
    data.Connect(newData);
    TTransaction transaction(data);
    // No key is given twice, so the keys tell what any later restore loses.
    if (const qint64 behind = loss.lastKey - data.NextValue("GEN_DOC_CAB_CLI", 0); behind > 0)
        data.NextValue("GEN_DOC_CAB_CLI", int(behind));
    for (const TSeriesState &series : loss.series)
        Withdraw(data, series);
    for (const auto &[setting, number] : loss.lastNumbers.asKeyValueRange())
        RaiseSetting(data, setting, number);
    if (loss.anySeries)
        data.Execute("UPDATE DOC_SERIES SET SRS_ACTIVO = :SUSPENSA WHERE SRS_ACTIVO = :ATIVA",
                     {{"SUSPENSA", SeriesState::Suspended}, {"ATIVA", SeriesState::Active}});
    if (!loss.findings.isEmpty())
        Record(data, loss, now);
    transaction.Commit();
}

QString LossList(const QStringList &lines)
{
    constexpr int Shown = 7;
    QString list;
    for (const QString &line : lines.mid(0, Shown))
        list += "• " + line + '\r';
    const qsizetype more = lines.size() - Shown;
    if (more <= 0)
        return list + "Tudo o que se sabe está em \"Diversos\\Log administrativo\".";
    return list + "A lista continua, com mais " + (more == 1 ? QString("uma linha") : QString::number(more) + " linhas")
           + ", em \"Diversos\\Log administrativo\".";
}
