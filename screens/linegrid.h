#pragma once

#include "platform/forms/grid.h"
#include "screens/linemodel.h"

#include <functional>

// How a column of the model is shown and typed.
struct TLineColumn
{
    QString name;            // as a refusal names it
    int width = 8;           // in digits; a column of numbers grows with them
    QString mask = {};       // makes it a column of numbers, typed with at most these decimals: "0.######"
    int maxLength = 0;       // of a text; 0 = any
    bool hasCodes = false;   // references of new articles: a scanned word is one, too, and leaves the one that stands
                             // there, as one does that is typed over a locked one
    bool enterStops = true;  // Enter leads here from the columns before it, unless the cell is locked
    bool stretch = false;    // takes the room that the others leave
    bool hidden = false;
};

// The grid in which the lines of a document are typed. Typing replaces a cell, F2 edits it, Delete empties it, F4 is
// its button; Enter leads through the line and then to a new one; Ctrl+Delete deletes the line, Esc takes back the
// cell, then the line. A line is submitted when the cursor leaves it, also for another field of the form, and a refused
// one keeps the cursor. A button's handler calls Submit itself, so that "Cancelar" needs no valid line.
class TLineGrid : public TGrid
{
    Q_OBJECT

public:
    explicit TLineGrid(QWidget *parent = nullptr);
    ~TLineGrid() override;

    void SetLines(TLineModel *lines);
    // One for each column of the model. May be called again.
    void SetColumns(const QList<TLineColumn> &columns);
    // Nothing is typed, added or deleted; the buttons of cells still work.
    void SetReadOnly(bool readOnly);
    bool IsReadOnly() const { return m_readOnly; }

    // Called on Enter, when what was typed is in the model's row and before the cursor moves: the place to look an
    // article up. True when it has placed the cursor itself.
    std::function<bool(const QModelIndex &cell)> onEnter;
    // Called when Tab leaves a cell, as onEnter is for Enter. False keeps the cursor there.
    std::function<bool(const QModelIndex &cell)> onTab;
    // Called when Enter finds no further cell in the line. True when it has placed the cursor, which else goes to a new
    // line.
    std::function<bool(int row)> onLineEnd;
    // Takes a code, known by a scanner's pace or its check digit, in whichever cell it was read, and the cell stays as
    // it was. Without it, a code is typed like anything else.
    std::function<void(const QString &code)> onScan;

    // What the current cell would get if the typing ended now; nothing when it would keep what it has.
    std::optional<QVariant> Typed() const;
    // Ends the typing and submits the edited line. False, after telling why, when it is refused.
    bool Submit();
    // Submits first when the row is another than the edited one.
    bool GoTo(int row, int column);
    // Submits, then to the first column of a blank last line, which is added where it lacks.
    bool GoToNewLine();
    // For a scanned article. Tells that it was not entered where the line before it is refused.
    bool GoToNewLineFor(const QString &code);
    // The current one, as Ctrl+Delete does. The cursor stays in its place; what is typed there begins a new line,
    // rather than replace the article that has moved up.
    void DeleteLine();

Q_SIGNALS:
    // What was typed is in the model's row by now.
    void ButtonClicked(const QModelIndex &cell);
    // Another key, or the end of the typing.
    void TypedChanged();

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    bool edit(const QModelIndex &index, EditTrigger trigger, QEvent *event) override;

private:
    class TCells;

    bool FinishCell();
    bool HandleKey(QKeyEvent *event);
    bool TakeScan();
    void Enter();
    void MoveRows(int rows);
    void MoveLine(int step);
    void PressButton();
    void ClearCell();
    void FocusMoved(QWidget *control);
    void WidenNumbers(int firstRow, int lastRow);
    void MarkFormModified();
    bool IsEditable(const QModelIndex &cell) const;
    int NextShownColumn(int column, int step) const;

    TLineModel *m_lines = nullptr;
    TCells *m_cells;
    QList<TLineColumn> m_columns;
    QString m_unheard;          // what was typed into a locked cell
    bool m_hasDeleted = false;  // the cursor stands where a line was deleted
    bool m_readOnly = false;
    bool m_submitting = false;
};
