/*
 * Edits the caller's own vector of lines through a reference, one row at a time. The first setData
 * in a row remembers the row and a copy of its line; SubmitRow checks and ends that edit, or
 * refuses and leaves it open, and RevertRow puts the copy back. TakeArticle ends it too, with a
 * line chosen elsewhere. A negative m_editedRow means that no edit is open.
 */
#include "sales/worksheets/worksheetlinemodel.h"

#include "frame/data/rows.h"
#include "platform/text/mask.h"

static constexpr char QuantityMask[] = "0.######";
static constexpr int LongestDescription = 250;

QList<TLineColumn> TWorkSheetLineModel::Columns()
{
    return {{.name = "REFERENCIA", .width = 16, .maxLength = 30, .hasCodes = true},
            {.name = "DESCRICAO", .width = 30, .maxLength = LongestDescription, .stretch = true},
            {.name = "QUANTIDADE", .width = 12, .mask = QuantityMask}};
}

QVariant TWorkSheetLineModel::headerData(int column, Qt::Orientation orientation, int role) const
{
    if (role != Qt::DisplayRole || orientation != Qt::Horizontal)
        return {};
    return QStringList{"Referencia", "Descrição", "Quantidade"}.value(column);
}

QVariant TWorkSheetLineModel::data(const QModelIndex &cell, int role) const
{
    if (!cell.isValid() || (role != Qt::DisplayRole && role != Qt::EditRole))
        return {};
    const TWorkSheetLine &line = m_lines.at(cell.row());
    if (cell.column() != Quantity)
        return cell.column() == Reference ? line.reference : line.description;
    if (role == Qt::EditRole)
        return double(line.quantity);
    // A new row comes with quantity 1, which stays unseen until the row has a reference or
    // description.
    return line.IsBlank() || line.quantity == 0 ? QString() : FormatMask(QuantityMask, line.quantity);
}

bool TWorkSheetLineModel::setData(const QModelIndex &cell, const QVariant &value, int)
{
    TWorkSheetLine &line = m_lines.at(cell.row());
    // The copy is taken at the first change in a row. A second cell of the same row keeps it, so
    // RevertRow undoes the whole row.
    if (std::exchange(m_editedRow, cell.row()) != cell.row())
        m_beforeEdit = line;
    if (cell.column() == Quantity) {
        // Text that is no number gives 0, and -3 becomes 3.
        line.quantity = std::abs(value.toDouble());
    } else if (cell.column() == Description) {
        line.description = value.toString();
    } else if (line.reference != value.toString()) {
        // Else another article than the one that the line names would be invoiced.
        line.reference = value.toString();
        line.article = line.batch = 0;
    }
    ShowRow(cell.row());
    return true;
}

bool TWorkSheetLineModel::WasRetyped(int row, int column) const
{
    const TWorkSheetLine &line = m_lines.at(row);
    return row == m_editedRow
           && (column == Reference ? line.reference != m_beforeEdit.reference
                                   : line.description != m_beforeEdit.description);
}

void TWorkSheetLineModel::TakeArticle(int row, TWorkSheetLine article)
{
    const TWorkSheetLine &typed = m_lines.at(row);
    // With the code kept, storing updates the same database row instead of deleting it and
    // inserting another.
    article.code = typed.code;
    article.quantity = typed.quantity == 0 ? 1 : typed.quantity;
    m_lines[row] = article;
    // Ends the edit: SubmitRow has nothing left to check, and RevertRow no longer brings back the
    // old line.
    m_editedRow = -1;
    ShowRow(row);
}

// An article is invoiced under its own description, to which words may only be added.
static QString InvoiceableDescription(const TWorkSheetLine &line)
{
    const QString own =
        ReadValue("SELECT DESCRICAO FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", line.article}}).toString();
    // For an article "Porta", a typed "porta branca" becomes "Porta branca", in the article's own
    // spelling. Below, "branca" becomes "Porta - branca", and the mere beginning "Por" becomes
    // "Porta". If own is empty, the text stays as typed.
    if (line.description.startsWith(own, Qt::CaseInsensitive))
        return own + line.description.mid(own.size());
    const QString added = line.description.trimmed();
    return own.startsWith(added, Qt::CaseInsensitive) ? own : (own + " - " + added).left(LongestDescription);
}

TVerdict TWorkSheetLineModel::SubmitRow()
{
    if (m_editedRow < 0)
        return {};
    TWorkSheetLine &line = m_lines.at(m_editedRow);
    // Whoever writes a description too means a free line.
    if (line.article == 0 && !line.reference.isEmpty() && WasRetyped(m_editedRow, Reference)
        && !WasRetyped(m_editedRow, Description))
        return LacksArticle(line.reference);
    if (WasRetyped(m_editedRow, Description)) {
        try {
            // When the read fails, the row stays in edit, so the user can submit it again or
            // revert it.
            line.description = InvoiceableDescription(line);
        } catch (const EDatabaseError &error) {
            return TRefusal{error.Text(), "DESCRICAO"};
        }
        ShowRow(m_editedRow);
    }
    m_editedRow = -1;
    return {};
}

void TWorkSheetLineModel::RevertRow()
{
    if (const int row = std::exchange(m_editedRow, -1); row >= 0) {
        m_lines.at(row) = m_beforeEdit;
        ShowRow(row);
    }
}

bool TWorkSheetLineModel::AppendRow()
{
    beginInsertRows({}, rowCount(), rowCount());
    m_lines.push_back({.quantity = 1});
    endInsertRows();
    return true;
}

bool TWorkSheetLineModel::DeleteRow(int row)
{
    // The rows below move up, so a remembered row number could let RevertRow write the old line
    // over another one.
    m_editedRow = -1;
    beginRemoveRows({}, row, row);
    m_lines.erase(m_lines.begin() + row);
    endRemoveRows();
    return true;
}

void TWorkSheetLineModel::Clear()
{
    beginResetModel();
    m_editedRow = -1;
    m_lines.clear();
    endResetModel();
}

void TWorkSheetLineModel::ShowRow(int row)
{
    // The whole row is announced, since a typed reference or description also decides whether the
    // quantity shows.
    Q_EMIT dataChanged(index(row, Reference), index(row, Quantity));
}
