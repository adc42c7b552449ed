/*
 * Stores the shape and conditions of a list under a name and gives them back to it. LayoutOf
 * collects them from the list and WriteLayout stores them; ReadLayout fetches them and UseLayout
 * hands them to the list. In memory a field is a number, but in the database it is a line with its
 * caption and name, so a layout survives a change in the numbering. FieldLines and FieldNumbers
 * translate between the two. The layout is a row of CONFIGEDIC, and its conditions are rows of
 * CONFIGEDICCONS.
 */
#include "screens/list/listlayouts.h"

#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/grledicao.h"

// User code -1 marks a layout for all users. The text begins with a blank because it is appended
// to a list of columns.
static const char *const OfUser =
    " FROM CONFIGEDIC WHERE CFGEDID_VIEW = :VIEW AND CFGEDID_UTILIZADOR IN (:USER_CODE, -1)";

static TParams OfUserParams(const TGrlEdicao &list)
{
    return {{"VIEW", list.EditViewId()}, {"USER_CODE", CurrentUserCode()}};
}

QStringList LayoutNames(const TGrlEdicao &list, bool offeredAtEntry)
{
    QStringList names;
    for (const TRow &row :
         ReadRows(QString("SELECT CFGEDDESCR, CFGEDAVANC") + OfUser + " ORDER BY CFGEDDESCR", OfUserParams(list))) {
        // Flags that are too short give an empty text here and the layout is not offered. Neither
        // is one with the default flags "101110000", which have 0 at position 7.
        if (!offeredAtEntry || row.Text("CFGEDAVANC").mid(OfferedAtEntry, 1) == "1")
            names << row.Text("CFGEDDESCR");
    }
    names.removeDuplicates();
    return names;
}

// A line a field: its caption, the width of its column, its name. Older lines hold the caption alone.
static QString FieldLines(const TGrlEdicao &list, const QList<int> &numbers, const QHash<int, int> &widths)
{
    QString lines;
    for (const int number : numbers) {
        const TEditField &field = list.EditField(number);
        // Order fields may be negative, while widths are kept under the positive number. A field
        // without a width is written with 0, which FieldNumbers passes over.
        lines += field.caption + "\t" + QString::number(widths.value(std::abs(number))) + "\t" + field.name + "\r\n";
    }
    return lines;
}

// 0 for a line whose field the list no longer has.
static QList<int> FieldNumbers(const TGrlEdicao &list, const QString &lines, bool onlyColumns,
                               QHash<int, int> *widths = nullptr)
{
    QList<int> numbers;
    for (const QString &line : lines.split("\r\n", Qt::SkipEmptyParts)) {
        const QStringList parts = line.split('\t');
        int found = 0;
        for (int number = 1; number <= list.EditFields.size() && !found; ++number) {
            const TEditField &field = list.EditField(number);
            const bool same = parts.size() > 2 ? field.name == parts[2] : field.caption == parts[0];
            // A number that is already taken is skipped, so two old lines with the same caption
            // find two different fields, in the order of the list.
            if (same && (field.InGrid() || !onlyColumns) && !numbers.contains(number))
                found = number;
        }
        if (widths && found && parts.value(1).toInt() > 0)
            (*widths)[found] = parts.value(1).toInt();
        // The 0 is kept in the result because the directions and breaks of the order are matched
        // by position.
        numbers << found;
    }
    return numbers;
}

std::optional<TListLayout> ReadLayout(const TGrlEdicao &list, const QString &name)
{
    TParams params = OfUserParams(list);
    params.Set("NAME", name);
    // Descending order puts the user's own layout before the one of user -1.
    const auto row =
        ReadRow(QString("SELECT *") + OfUser + " AND CFGEDDESCR = :NAME ORDER BY CFGEDID_UTILIZADOR DESC", params);
    if (!row)
        return {};
    TListLayout layout;
    layout.id = row->Int("CFGEDID");
    layout.name = name;
    layout.forAll = row->Int("CFGEDID_UTILIZADOR") == -1;
    layout.readOnly = row->Text("CFGEDEDITAVEL") == "N";
    layout.wildcard = row->Flag("CFGED_CONS_QCARAC");
    layout.interval = row->Flag("CFGED_CONS_INTERV");

    TListShape &shape = layout.shape;
    const QString flags = row->Text("CFGEDAVANC");
    // Brought to exactly 9 places: "1011" becomes "101100000", and a longer text is cut.
    shape.printFlags = flags.isEmpty() ? DefaultPrintFlags : flags.leftJustified(9, '0', true);
    shape.columns = FieldNumbers(list, row->Text("CFGEDCOLUNAS"), true, &shape.widths);
    shape.columns.removeAll(0);
    shape.totals = FieldNumbers(list, row->Text("CFGEDTOTAIS"), false);
    shape.totals.removeAll(0);
    const QString downwards = row->Text("CFGEDORDDESC");
    const QString breaks = row->Text("CFGEDQUEBRA");
    const QList<int> order = FieldNumbers(list, row->Text("CFGEDORDEM"), false);
    // The index runs over the stored lines, lost fields included. Fields 3, 0, 5 with directions
    // "001" and breaks "100" give the order 3, -5 and the breaks "10".
    for (int i = 0; i < order.size(); ++i) {
        if (order[i] == 0)
            continue;
        shape.order << (downwards.mid(i, 1) == "1" ? -order[i] : order[i]);
        shape.breaks += breaks.mid(i, 1) == "1" ? '1' : '0';
    }

    const std::vector<TRow> conditions = ReadRows(
        "SELECT CECON_CAMPO, CECON_DE, CECON_A FROM CONFIGEDICCONS WHERE CECON_CFGEDID = :ID ORDER BY CECON_ID",
        {{"ID", layout.id}});
    // Without rows the conditions stay unset, and UseLayout then leaves those of the list alone.
    if (!conditions.empty())
        layout.conditions.emplace();
    for (const TRow &condition : conditions)
        *layout.conditions << TListLayout::TCond{condition.Text("CECON_CAMPO"), condition.Text("CECON_DE"),
                                                 condition.Text("CECON_A")};
    return layout;
}

void WriteLayout(const TGrlEdicao &list, const TListLayout &layout)
{
    const TListShape &shape = layout.shape;
    QString downwards;
    for (const int number : shape.order)
        downwards += number < 0 ? '1' : '0';
    const TParams columns{
        {"CFGEDID_UTILIZADOR", layout.forAll ? -1 : CurrentUserCode()},
        {"CFGEDID_VIEW", list.EditViewId()},
        {"CFGEDDESCR", layout.name},
        {"CFGEDCOLUNAS", FieldLines(list, shape.columns, shape.widths)},
        {"CFGEDTOTAIS", FieldLines(list, shape.totals, {})},
        {"CFGEDORDEM", FieldLines(list, shape.order, {})},
        {"CFGEDORDDESC", downwards},
        {"CFGEDQUEBRA", shape.breaks},
        {"CFGED_CONS_QCARAC", layout.wildcard},
        {"CFGED_CONS_INTERV", layout.interval},
        {"CFGEDAVANC", shape.printFlags},
    };
    TTransaction transaction;
    int id = layout.id;
    // A layout without an id takes over the row that ReadLayout finds under its name, so that it
    // is replaced and not stored twice.
    if (const auto before = id ? std::nullopt : ReadLayout(list, layout.name))
        id = before->id;
    if (id) {
        UpdateRow("CONFIGEDIC", {{"CFGEDID", id}}, columns);
        // The old conditions are removed as a whole and written anew below, since they are not
        // compared one by one.
        ExecSQL("DELETE FROM CONFIGEDICCONS WHERE CECON_CFGEDID = :ID", {{"ID", id}});
    } else {
        id = InsertRow("CONFIGEDIC", columns, "CFGEDID");
    }
    for (const TListLayout::TCond &condition : layout.conditions.value_or(QList<TListLayout::TCond>()))
        InsertRow("CONFIGEDICCONS", {{"CECON_CFGEDID", id},
                                     {"CECON_CAMPO", condition.field},
                                     {"CECON_DE", condition.from},
                                     {"CECON_A", condition.to}});
    transaction.Commit();
}

void DeleteLayout(int id)
{
    TTransaction transaction;
    // The conditions go first, while the layout they point to still exists.
    ExecSQL("DELETE FROM CONFIGEDICCONS WHERE CECON_CFGEDID = :ID", {{"ID", id}});
    ExecSQL("DELETE FROM CONFIGEDIC WHERE CFGEDID = :ID", {{"ID", id}});
    transaction.Commit();
}

TListLayout LayoutOf(const TGrlEdicao &list, const QString &name)
{
    // The id stays 0, so WriteLayout looks for a layout of this name. Conditions with both ends
    // empty are left out.
    TListLayout layout;
    layout.name = name;
    layout.shape = list.Shape();
    const TGrlConsulta &consulta = *list.EditConsulta;
    layout.wildcard = consulta.Wildcard();
    layout.interval = consulta.Interval();
    layout.conditions.emplace();
    for (int i = 0; i < consulta.Fields().size(); ++i) {
        if (!consulta.From(i).isEmpty() || !consulta.To(i).isEmpty())
            *layout.conditions << TListLayout::TCond{consulta.Fields()[i].column.name, consulta.From(i),
                                                     consulta.To(i)};
    }
    return layout;
}

void UseLayout(TGrlEdicao &list, const TListLayout &layout)
{
    list.SetShape(layout.shape);
    if (!layout.conditions)
        return;
    QVariantList from;
    QVariantList to;
    // The values are handed over by position, so each field of the list gets an entry, an empty
    // one when nothing is stored for it. Stored conditions on fields that the list lacks are
    // dropped.
    for (const TConditionField &field : list.EditConsulta->Fields()) {
        const auto stored =
            std::find_if(layout.conditions->begin(), layout.conditions->end(),
                         [&field](const TListLayout::TCond &c) { return c.field == field.column.name; });
        from << (stored == layout.conditions->end() ? QString() : stored->from);
        to << (stored == layout.conditions->end() ? QString() : stored->to);
    }
    list.EditConsulta->SetConsInit(from, to, layout.wildcard, layout.interval, false);
}
