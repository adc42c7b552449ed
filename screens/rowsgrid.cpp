/*
 * Runs a SELECT into a grid, gives its fields the captions, masks and widths from a list of
 * columns, and finds, marks and reads rows by a whole-number key. SetColumns has to come before
 * Show, which describes the fields from the stored list and looks for the key in the stored key
 * field. While Show reads, m_reading holds back the reactions to the data set's signals, and Show
 * does their work itself at the end.
 */
#include "screens/rowsgrid.h"

#include "platform/text/text1252.h"

#include <QScopedValueRollback>

void DescribeFields(TDataSet &rows, const QList<TRowsColumn> &columns)
{
    for (int i = 0; i < rows.FieldCount(); ++i)
        rows.Field(i).visible = false;
    for (const TRowsColumn &column : columns) {
        TField &field = rows.FieldByName(column.field);
        field.visible = !column.hidden;
        field.caption = column.caption;
        field.displayWidth = column.width;
        field.displayFormat = column.mask;
    }
}

QString BeginsWith(const QString &column, const QString &typed, QVariantMap &params)
{
    constexpr int LongestText = 255;
    // Blank input adds neither condition nor parameter, so the result can be appended to a WHERE
    // clause as it is.
    if (typed.trimmed().isEmpty())
        return {};
    params["PESQUISA"] = StorableText(typed.left(LongestText));
    return QString(" AND %1 COLLATE WIN_PTBR STARTING WITH CAST(:PESQUISA AS VARCHAR(%2))")
        .arg(column)
        .arg(LongestText);
}

TRowsGrid::TRowsGrid(QWidget *parent) : TDBGrid(parent)
{
    SetDataSet(Rows);
    connect(Rows, &TDataSet::CurrentChanged, this, [this] {
        if (!m_reading)
            Q_EMIT RowChanged();
    });
    connect(Rows, &TDataSet::RowsAdded, this, [this] {
        if (!m_reading)
            WidenNumbers();
    });
}

void TRowsGrid::SetColumns(const QString &keyField, const QList<TRowsColumn> &columns)
{
    m_keyField = keyField;
    m_columns = columns;
}

void TRowsGrid::Show(const QString &sql, const QVariantMap &params, int key)
{
    {
        const QScopedValueRollback reading(m_reading, true);
        Rows->Open(sql, params);
        DescribeFields(*Rows, m_columns);
        // WidenNumbers measures just the rows fetched so far, so a first batch has to be there.
        // Later batches reach it through RowsAdded.
        model()->fetchMore({});
        const auto stretched = std::ranges::find(m_columns, true, &TRowsColumn::stretch);
        ArrangeColumns(stretched == m_columns.end() ? QString() : stretched->field);
        if (key != 0)
            GoToKey(key);
        WidenNumbers();
    }
    Q_EMIT RowChanged();
}

void TRowsGrid::WidenNumbers()
{
    const auto &fields = static_cast<const TDataSetModel &>(*model());
    for (int column = 0; column < fields.columnCount(); ++column) {
        const int index = fields.FieldOfColumn(column);
        const TField &field = Rows->Field(index);
        if (!field.IsNumber())
            continue;
        double widest = 0;
        for (int row = 0; row < Rows->FetchedCount(); ++row)
            widest = std::max(widest, std::abs(Rows->ValueAt(row, index).toDouble()));
        // Measured as a negative number to leave room for a minus sign: 5 and -1200 make the
        // column wide enough for -1200. A column is never narrowed here, so it does not jump as
        // more rows come in.
        setColumnWidth(column, std::max(columnWidth(column), WidthFor(field.Display(-widest))));
    }
    StretchColumn();
}

int TRowsGrid::Key() const
{
    return Rows->IsEmpty() ? 0 : Rows->Value(m_keyField).toInt();
}

bool TRowsGrid::GoToKey(int key)
{
    return Rows->Active() && Rows->Locate({m_keyField}, {key});
}

QList<int> TRowsGrid::MarkedKeys() const
{
    QList<int> keys;
    if (MultiSelect()) {
        for (const int row : RowsInOrderOfMarking())
            keys << Rows->ValueAt(row, Rows->FieldIndex(m_keyField)).toInt();
    }
    if (keys.isEmpty() && !Rows->IsEmpty())
        keys << Key();
    return keys;
}

void TRowsGrid::MarkKey(int key)
{
    // Called for its effect, not its result: RowOf looks only through the rows fetched so far.
    Rows->RecordCount();
    if (const int row = RowOf(key); row >= 0)
        selectionModel()->setCurrentIndex(model()->index(row, 0),
                                          QItemSelectionModel::Select | QItemSelectionModel::Rows);
}

QVariant TRowsGrid::ValueOf(int key, const QString &field) const
{
    const int row = RowOf(key);
    return row < 0 ? QVariant() : Rows->ValueAt(row, Rows->FieldIndex(field));
}

int TRowsGrid::RowOf(int key) const
{
    const int keyField = Rows->FieldIndex(m_keyField);
    for (int row = 0; row < Rows->FetchedCount(); ++row) {
        if (Rows->ValueAt(row, keyField).toInt() == key)
            return row;
    }
    return -1;
}
