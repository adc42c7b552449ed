#pragma once

#include <QDate>
#include <QStringList>

#include <optional>
#include <vector>

class TDatabase;

// Whether the data are still whole. Nothing here changes them, except that print templates which cannot be told apart
// are switched off.

struct TDataProblem
{
    int code;  // for the support services; 0 = none
    QString text;
};
// What the database's own keys would refuse. They are off only while a restore runs, or after one that failed.
std::optional<TDataProblem> CheckDataIntegrity();
// The same of an older database, before it is converted. A check that cannot be made raises EDatabaseError.
std::optional<TDataProblem> CheckRestoredData(TDatabase &copy);

// Nobody can work without their rows, and nothing brings them back.
inline const QStringList VitalTables{"EMPRESA", "DOC_SERIES"};
// Tables that are never empty in sound data, and are. Some damage the engine reads over without a word.
QStringList FindEmptiedTables(TDatabase &data);
// The user's word for a table's rows.
QString RowsOf(const QString &table);

// "Fatura 2603/000005"
QStringList DocNames(TDatabase &data, const QList<int> &docs, const QString &table = "DOC_CAB_CLI");

struct TDocWithoutLines
{
    int key = 0;
    QString name = {};
    QDate issued = {};
};
// The client documents that have lost their lines. Those up to the given one are taken for whole.
std::vector<TDocWithoutLines> FindDocsWithoutLines(TDatabase &data, int lastWholeDoc = 0);
// Those that a start of the program refuses: none, while all that were issued since the last whole one have theirs.
std::vector<TDocWithoutLines> FindNewDocsWithoutLines(TDatabase &data);
// A sentence that names the first of them.
QString TextOf(const std::vector<TDocWithoutLines> &docs);
// The setting that names the last document that a start has found whole, or whose loss is entered.
inline constexpr char WholeDocsMark[] = "DOCS_COM_LINHAS";
int LastWholeDoc(TDatabase &data);

// Once a day: how selective the indexes are. The engine measures that only when it is told to, and plans by what it
// knows from the time when the tables were empty. Indexes that are off are switched on, where the data allow it.
void RefreshIndexStatistics();

// Switches off the print templates that share a number. False when there were any.
bool DisableInconsistentTemplates();

// Documents of a copy for outsiders were changed on purpose. The mark alone would not tell: whoever changes a
// business's documents could set it, but nobody works under such user names.
bool IsAnonymised(TDatabase &data);
