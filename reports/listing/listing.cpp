/*
 * Turns a listing described as data into a list window. The columns and the FROM text become one
 * SELECT, with parameter values written into it as literals. Field names in the order, the shown
 * columns and the totals are translated into column numbers, so the order of the columns is what
 * ties the SELECT, the definitions and these numbers together. MakeListing configures the window
 * first, then defines columns, conditions and totals, and lets the listing add its own controls
 * last. ShowListing runs the result modally.
 */
#include "reports/listing/listing.h"

#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/data/sql.h"
#include "printing/preview/grlimpres.h"
#include "screens/list/grledicao.h"
#include "screens/list/totalsline.h"

#include <QRegularExpression>

#include <stdexcept>

// With more columns than this the window opens wide, as far as the screen allows.
static constexpr int ManyColumns = 7;
static constexpr QSize WideWindow(1300, 680);

// Null is tested first, because a null value still has a type and would otherwise be written as
// one. The default case serves whole numbers; another kind of value needs its own case.
static QString Literal(const QVariant &value)
{
    if (value.isNull())
        return "NULL";
    switch (value.typeId()) {
    case QMetaType::QString: return SQLStr(value);
    case QMetaType::QDate: return "CAST(" + SQLDate(value) + " AS TIMESTAMP)";
    case QMetaType::QDateTime: return "CAST(" + SQLDateTime(value) + " AS TIMESTAMP)";
    case QMetaType::Double: return SQLFloat(value);
    default: return QString::number(value.toLongLong());
    }
}

// The list window keeps parameters for the user's conditions, so those of its source go in as literals.
static QString WithValues(const QString &sql, const TParams &params)
{
    // The first alternative swallows quoted strings, so the colon in 'a:b' isn't taken for a
    // parameter. Whole words are matched, so :TIPO is never found inside :TIPO2.
    static const QRegularExpression token("'[^']*'|:(\\w+)");
    QString text;
    qsizetype done = 0;
    for (const QRegularExpressionMatch &match : token.globalMatch(sql)) {
        const QString name = match.captured(1);
        // A quoted string leaves "done" where it was and is copied with the next piece.
        if (name.isEmpty())
            continue;
        text += sql.mid(done, match.capturedStart() - done);
        done = match.capturedEnd();
        // The listing's own params come first and can override the ready names below.
        if (params.contains(name))
            text += Literal(params.value(name));
        else if (name == "EMPRESA")
            text += Literal(Company().id);
        else if (name == "ANULADO")
            text += Literal(int(DocState::Cancelled));
        else if (name == "HOJE")
            text += Literal(ServerNow().date());
        else
            throw std::logic_error("A listing has no value for :" + name.toStdString());
    }
    return text + sql.mid(done);
}

QString TListing::SQL() const
{
    QStringList selected;
    for (const TListingColumn &column : columns)
        selected << (column.source.isEmpty() ? column.field : column.source + " AS " + column.field);
    return WithValues("SELECT " + selected.join(", ") + " FROM " + from, params);
}

// Numbers count from 1, so that a minus sign can mark a downward order: "-NOME" for the third
// column gives -3. Case is ignored, and the first match wins if a field occurs twice.
static QList<int> FieldNumbers(const TListing &listing, const QStringList &fields)
{
    QList<int> numbers;
    for (const QString &field : fields) {
        const bool downwards = field.startsWith('-');
        const auto found = std::ranges::find_if(listing.columns, [&](const TListingColumn &column) {
            return column.field.compare(field.mid(downwards), Qt::CaseInsensitive) == 0;
        });
        if (found == listing.columns.end())
            throw std::logic_error((listing.title + " has no column " + field).toStdString());
        const int number = int(found - listing.columns.begin()) + 1;
        numbers << (downwards ? -number : number);
    }
    return numbers;
}

static void DefineColumn(TGrlEdicao &list, const TListingColumn &column, const TParams &params)
{
    list.SetEditFld({column.field, column.caption, column.flags | Fld::ReadOnly, column.width, column.format});
    // COD and DESCR are the aliases that the Choices queries give their two columns.
    if (!column.choices.isEmpty())
        list.SetEditFldEvents(
            {.lookup = WithValues(column.choices, params), .keyField = "COD", .displayField = "DESCR"});
    if (column.from.isValid() || column.to.isValid())
        list.SetEditFldCond(-1, column.from, column.to);
}

std::unique_ptr<TGrlEdicao> MakeListing(const TListing &listing, QWidget *owner)
{
    auto list = std::make_unique<TGrlEdicao>(owner);
    // The break flags hold one '1' for each group: two groups give "11".
    list->SetEditCfg({.table = listing.table,
                      .orderFields = FieldNumbers(listing, listing.order),
                      .layoutColumns = FieldNumbers(listing, listing.shown),
                      .sql = listing.SQL(),
                      .title = listing.title,
                      .subTitle = listing.subTitle,
                      .flags = Cfg::ViewOnly | Cfg::KeepOpen | (listing.askFirst ? Cfg::AskFirst : Cfg::Flags()),
                      .breakFlags = QString(listing.groups, '1'),
                      .logo = QPixmap::fromImage(Company().logo),
                      .headerText = Company().name});
    QStringList summable;
    // Columns are defined in the order of the SELECT, which the field numbers count on.
    for (const TListingColumn &column : listing.columns) {
        DefineColumn(*list, column, listing.params);
        if (column.summable)
            summable << column.field;
    }
    list->SetEditCond({}, {}, true, listing.intervals, false);
    list->SetEditTotals(FieldNumbers(listing, summable), FieldNumbers(listing, listing.totals));
    if (!summable.isEmpty())
        AddTotalsLine(*list);
    // An empty "shown" means all columns. Seven keep the normal size; eight open wide.
    if ((listing.shown.isEmpty() ? std::ssize(listing.columns) : listing.shown.size()) > ManyColumns)
        list->resize(WideWindow);
    // Comes last so that it finds the window complete and can still change it.
    if (listing.equip)
        listing.equip(*list);
    return list;
}

void ShowListing(const TListing &listing, QWidget *owner)
{
    // Has to outlive the modal window; it is destroyed on return, after the window.
    std::optional<TLandscapeLists> landscape;
    if (listing.landscape)
        landscape.emplace();
    MakeListing(listing, owner)->ShowModal();
}
