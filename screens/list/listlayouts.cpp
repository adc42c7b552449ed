#include "screens/list/listlayouts.h"

#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/grledicao.h"

static const char *const OfUser =
    " FROM CONFIGEDIC WHERE CFGEDID_VIEW = :VIEW AND CFGEDID_UTILIZADOR IN (:USER_CODE, -1)";

static QVariantMap OfUserParams(const TGrlEdicao &list)
{
    return {{"VIEW", list.EditViewId()}, {"USER_CODE", CurrentUserCode()}};
}

QStringList LayoutNames(const TGrlEdicao &list, bool offeredAtEntry)
{
    QStringList names;
    TQuery rows;
    rows.Open(QString("SELECT CFGEDDESCR, CFGEDAVANC") + OfUser + " ORDER BY CFGEDDESCR", OfUserParams(list));
    for (; !rows.Eof(); rows.Next()) {
        if (!offeredAtEntry || rows.Value("CFGEDAVANC").toString().mid(OfferedAtEntry, 1) == "1")
            names << rows.Value("CFGEDDESCR").toString();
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
            if (same && (field.InGrid() || !onlyColumns) && !numbers.contains(number))
                found = number;
        }
        if (widths && found && parts.value(1).toInt() > 0)
            (*widths)[found] = parts.value(1).toInt();
        numbers << found;
    }
    return numbers;
}

std::optional<TListLayout> ReadLayout(const TGrlEdicao &list, const QString &name)
{
    QVariantMap params = OfUserParams(list);
    params["NAME"] = name;
    TQuery row;
    row.Open(QString("SELECT *") + OfUser + " AND CFGEDDESCR = :NAME ORDER BY CFGEDID_UTILIZADOR DESC", params);
    if (row.IsEmpty())
        return {};
    TListLayout layout;
    layout.id = row.Value("CFGEDID").toInt();
    layout.name = name;
    layout.forAll = row.Value("CFGEDID_UTILIZADOR").toInt() == -1;
    layout.readOnly = row.Value("CFGEDEDITAVEL") == "N";
    layout.wildcard = row.Value("CFGED_CONS_QCARAC") == "S";
    layout.interval = row.Value("CFGED_CONS_INTERV") == "S";

    TListShape &shape = layout.shape;
    const QString flags = row.Value("CFGEDAVANC").toString();
    shape.printFlags = flags.isEmpty() ? DefaultPrintFlags : flags.leftJustified(9, '0', true);
    shape.columns = FieldNumbers(list, row.Value("CFGEDCOLUNAS").toString(), true, &shape.widths);
    shape.columns.removeAll(0);
    shape.totals = FieldNumbers(list, row.Value("CFGEDTOTAIS").toString(), false);
    shape.totals.removeAll(0);
    const QString downwards = row.Value("CFGEDORDDESC").toString();
    const QString breaks = row.Value("CFGEDQUEBRA").toString();
    const QList<int> order = FieldNumbers(list, row.Value("CFGEDORDEM").toString(), false);
    for (int i = 0; i < order.size(); ++i) {
        if (order[i] == 0)
            continue;
        shape.order << (downwards.mid(i, 1) == "1" ? -order[i] : order[i]);
        shape.breaks += breaks.mid(i, 1) == "1" ? '1' : '0';
    }

    TQuery conditions;
    conditions.Open(
        "SELECT CECON_CAMPO, CECON_DE, CECON_A FROM CONFIGEDICCONS WHERE CECON_CFGEDID = :ID ORDER BY CECON_ID",
        {{"ID", layout.id}});
    if (!conditions.IsEmpty())
        layout.conditions.emplace();
    for (; !conditions.Eof(); conditions.Next())
        *layout.conditions << TListLayout::TCond{conditions.Value(0).toString(), conditions.Value(1).toString(),
                                                 conditions.Value(2).toString()};
    return layout;
}

void WriteLayout(const TGrlEdicao &list, const TListLayout &layout)
{
    const TListShape &shape = layout.shape;
    QString downwards;
    for (const int number : shape.order)
        downwards += number < 0 ? '1' : '0';
    QVariantMap values{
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
    const QStringList columns = values.keys();
    TTransaction transaction;
    int id = layout.id;
    if (const auto before = id ? std::nullopt : ReadLayout(list, layout.name))
        id = before->id;
    if (id) {
        QStringList sets;
        for (const QString &column : columns)
            sets << column + " = :" + column;
        values["ID"] = id;
        ExecSQL("UPDATE CONFIGEDIC SET " + sets.join(", ") + " WHERE CFGEDID = :ID", values);
        ExecSQL("DELETE FROM CONFIGEDICCONS WHERE CECON_CFGEDID = :ID", {{"ID", id}});
    } else {
        id = TDatabase::Main()
                 .Row("INSERT INTO CONFIGEDIC (" + columns.join(", ") + ") VALUES (:" + columns.join(", :")
                          + ") RETURNING CFGEDID",
                      values)
                 ->first()
                 .toInt();
    }
    for (const TListLayout::TCond &condition : layout.conditions.value_or(QList<TListLayout::TCond>())) {
        ExecSQL(
            "INSERT INTO CONFIGEDICCONS (CECON_CFGEDID, CECON_CAMPO, CECON_DE, CECON_A) VALUES (:ID, :FIELD, :FROM_VALUE, :TO_VALUE)",
            {{"ID", id}, {"FIELD", condition.field}, {"FROM_VALUE", condition.from}, {"TO_VALUE", condition.to}});
    }
    transaction.Commit();
}

void DeleteLayout(int id)
{
    TTransaction transaction;
    ExecSQL("DELETE FROM CONFIGEDICCONS WHERE CECON_CFGEDID = :ID", {{"ID", id}});
    ExecSQL("DELETE FROM CONFIGEDIC WHERE CFGEDID = :ID", {{"ID", id}});
    transaction.Commit();
}

TListLayout LayoutOf(const TGrlEdicao &list, const QString &name)
{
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
    for (const TConditionField &field : list.EditConsulta->Fields()) {
        const auto stored =
            std::find_if(layout.conditions->begin(), layout.conditions->end(),
                         [&field](const TListLayout::TCond &c) { return c.field == field.column.name; });
        from << (stored == layout.conditions->end() ? QString() : stored->from);
        to << (stored == layout.conditions->end() ? QString() : stored->to);
    }
    list.EditConsulta->SetConsInit(from, to, layout.wildcard, layout.interval, false);
}
