#pragma once

#include "frame/ask.h"

#include <QAbstractTableModel>

// The lines that a TLineGrid edits, one at a time: setData changes a copy of its row, which data shows until the row is
// submitted or reverted. Qt::DisplayRole is the text of a cell, Qt::EditRole its text or number (null for none);
// Qt::ItemIsEditable tells the cells that the user may change. Captions come from headerData.
class TLineModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    using QAbstractTableModel::QAbstractTableModel;

    // The row whose changes are not submitted yet; -1 when there is none.
    virtual int EditedRow() const = 0;
    // Judges that row and takes it over; may ask the user, and add or remove rows. A refusal names the column to mend
    // as its control, and the row stays edited.
    virtual TVerdict SubmitRow() = 0;
    virtual void RevertRow() = 0;

    // Neither reference nor description: the place for the next line.
    virtual bool IsBlank(int row) const = 0;
    // Behind the last of the rows that belong to it, such as a kit's parts, comes the next line.
    virtual int LastRowOf(int row) const { return row; }
    // A blank row at the end; false when no line may be added.
    virtual bool AppendRow() = 0;
    // On Ctrl+Delete, also of the edited row. Asks whatever has to be asked; false when the row stays.
    virtual bool DeleteRow(int row) = 0;

    // Why this user may not change a cell that others may; else empty.
    virtual QString WhyLocked(const QModelIndex &) const { return {}; }
    // The cell has a button while the cursor is in it.
    virtual bool HasButton(const QModelIndex &) const { return false; }
    // The cells behind it show nothing, so its text may run on over them.
    virtual bool RunsOn(const QModelIndex &) const { return false; }

protected:
    // Of a row whose goods would leave without their article.
    static TRefusal LacksArticle(const QString &reference)
    {
        return {"Falta escolher o artigo \"" + reference + "\".\r\rEnter procura-o, Esc apaga-o.", "REFERENCIA"};
    }
};
