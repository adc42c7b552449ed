#pragma once

#include "platform/database/dataset.h"

#include <QFlags>
#include <QPixmap>

#include <functional>

class TGrlEdicao;

// How a list shows and edits a column.
namespace Fld {
enum Flag {
    NotInGrid = 1,
    NotInNew = 2,   // not in the card of a new record
    NotInEdit = 4,  // not in the card of an existing record
    ReadOnly = 8,
    UpperCase = 16,
    RichText = 32,
    Stretch = 64,  // takes the room that the other columns leave
    Key = 128,     // tells one record from the others
    Required = 256,
    TimeOfDay = 512,
    Unique = 1024,  // records may not repeat the combination of these fields
    Link = 2048,
    FilePath = 4096,
    FileData = 8192,
    Color = 16384,
    Ahead = 32768,  // a date that may lie ahead
    Hidden = NotInGrid | NotInNew | NotInEdit,
    OnlyInGrid = NotInNew | NotInEdit | ReadOnly,
};
Q_DECLARE_FLAGS(Flags, Flag)
Q_DECLARE_OPERATORS_FOR_FLAGS(Flags)
}  // namespace Fld

// The display format of a text column may name words for its codes, which its pick list then offers.
inline constexpr char YesNoWords[] = "S=Sim;N=Não";

// What a list window lets its user do.
namespace Cfg {
enum Flag {
    Select = 1,    // a button picks the current record and closes the window
    KeepOpen = 2,  // the window and its data stay for the caller after it closed
    NoNew = 4,
    NoEdit = 8,
    NoDelete = 16,
    AskFirst = 32,    // conditions are asked before any data are read
    NoSummary = 64,   // the printed list has no totals at its end
    AllRights = 128,  // whoever may open the list may do everything in it
    ViewOnly = NoNew | NoEdit | NoDelete,
};
Q_DECLARE_FLAGS(Flags, Flag)
Q_DECLARE_OPERATORS_FOR_FLAGS(Flags)
}  // namespace Cfg

// The value that a field has in a new record.
using TEdDefaultValFnc = std::function<QString(TGrlEdicao &list, const QString &table, const QString &field)>;
// Lets the user pick the value of a field; true when one was picked.
using TEdTabLookUpFnc =
    std::function<bool(TGrlEdicao &list, const QString &table, const QString &field, QVariant &value)>;
// Edits a record in a card of the caller's own; true when it was written. Before a deletion: false refuses it.
using TEdRecordFnc = std::function<bool(TGrlEdicao &list, const QString &table)>;
// Judges, and may change, the values of a record before they are written: one for each field that is not read-only, in
// the order of the fields. 0 accepts them, n refuses the n-th value, a negative number refuses the record.
using TEdValidateFnc = std::function<int(TGrlEdicao &list, const QString &table, QVariantList &values)>;
using TEdAfterNewProc = std::function<void(bool inserted)>;
// Answers the SELECT to read next, knowing which fields it has to have.
using TEdBuildSQLFnc = std::function<QString(TGrlEdicao &list, const QString &table, const QStringList &usedFields)>;

struct TEditCfg
{
    QString table;
    QList<int> orderFields = {};    // field numbers, counted from 1; a negative one sorts downwards
    QList<int> layoutColumns = {};  // the fields shown at first; empty = all
    QString sql = {};               // empty = the whole table
    QString title = {};
    QString subTitle = {};
    Cfg::Flags flags = {};
    QString fixedWhere = {};  // over the columns of the rows, or over the tables of the SELECT
    QString breakFlags = {};  // a "1" for each order field that starts a group
    TEdBuildSQLFnc onBuildSQL = {};
    QPixmap logo = {};
    QString headerText = {};
    bool allowTemplates = true;  // maps and labels that the user draws; never over a SELECT that changes
    bool allowExport = true;
};

struct TEditFld
{
    QString fieldName;
    QString caption = {};
    Fld::Flags flags = {};
    int width = -1;  // characters; below 1 = the column's own
    QString displayFormat = {};
};

struct TEditFldEvents
{
    int fieldNo = -1;  // below 0 = the field defined last
    QVariant defaultValue = {};
    TEdDefaultValFnc onDefault = {};
    QString lookup = {};  // a SELECT, or a table of which the two fields below are read
    QString keyField = {};
    QString displayField = {};
    TEdTabLookUpFnc onPick = {};
};

// A field as the list window keeps it.
struct TEditField
{
    TFieldType type = TFieldType::String;
    int size = 0;  // characters that the column holds; 0 = no limit or no text
    QString name;  // upper case
    QString caption;
    QString displayFormat;
    int width = 0;
    Fld::Flags flags;
    QVariant defaultValue;
    QString lookup;
    QString keyField;
    QString displayField;
    QVariant from;  // the condition that the list opens with
    QVariant to;
    TEdDefaultValFnc onDefault;
    TEdTabLookUpFnc onPick;

    // As the grid shows it.
    TField Column() const
    {
        return {.name = name,
                .type = type,
                .size = size,
                .caption = caption,
                .displayFormat = displayFormat,
                .mayLieAhead = flags.testFlag(Fld::Ahead)};
    }
    bool InGrid() const { return !(flags & (Fld::NotInGrid | Fld::Color)); }
    bool InCard(bool inserting) const { return !(flags & (inserting ? Fld::NotInNew : Fld::NotInEdit)); }
    bool Editable() const { return !(flags & Fld::ReadOnly); }
    bool HasLookup() const { return !keyField.isEmpty() && !displayField.isEmpty() && !lookup.isEmpty(); }
    bool IsNumber() const { return type >= TFieldType::SmallInt && type <= TFieldType::Float; }
    bool IsDate() const { return type == TFieldType::Date || type == TFieldType::DateTime; }
    // Long texts and pictures have no place before or behind another.
    bool CanOrder() const { return type != TFieldType::Memo && type != TFieldType::Blob; }
    bool IsText() const { return type == TFieldType::String || type == TFieldType::Memo; }
};
