/*
 * Drives a line grid with keys, clicks and changes of focus, over a small model that keeps its
 * rows in memory. TLines holds one edited line at a time in a copy: setData begins it, SubmitRow
 * writes it back or refuses, and RevertRow drops it. The grid has to submit or revert that line
 * before it changes another, or setData fails the test. The tests then compare the cursor and the
 * rows with what the keys should have done.
 */
#include "screens/linegrid.h"

#include "frame/forms/grlform.h"
#include "platform/text/mask.h"
#include "tests/support/answers.h"
#include "tests/support/eventually.h"
#include "tests/support/picture.h"

#include <QApplication>
#include <QLineEdit>
#include <QSignalSpy>

namespace {

// The values are column numbers and follow the order given to SetColumns. Total must stay last,
// because columnCount is taken from it.
enum { Reference, Price, Unit, Quantity, Total };

class TLines : public TLineModel
{
public:
    int rowCount(const QModelIndex & = {}) const override { return int(rows.size()); }
    int columnCount(const QModelIndex & = {}) const override { return Total + 1; }
    Qt::ItemFlags flags(const QModelIndex &cell) const override
    {
        // A tax line is locked in each of its columns, and the total is locked in every line.
        const bool locked = cell.column() == Total || rows[cell.row()][Reference] == "TAXA";
        return TLineModel::flags(cell) | (locked ? Qt::NoItemFlags : Qt::ItemIsEditable);
    }
    QVariant data(const QModelIndex &cell, int role) const override
    {
        // The edited line is read from its copy, so the grid shows what was typed before it is
        // submitted.
        const QVariant value = (cell.row() == m_edited ? m_copy : rows[cell.row()])[cell.column()];
        if (role == Qt::DisplayRole && value.typeId() == QMetaType::Double)
            return FormatMask("#,##0.00", value.toDouble());
        return role == Qt::DisplayRole || role == Qt::EditRole ? value : QVariant();
    }
    bool setData(const QModelIndex &cell, const QVariant &value, int) override
    {
        EXPECT_TRUE(m_edited < 0 || m_edited == cell.row()) << "a line was left without being submitted";
        // The old value is negative only for the first change of a line. The copy is taken then,
        // and later changes add to it.
        if (std::exchange(m_edited, cell.row()) < 0)
            m_copy = rows[cell.row()];
        m_copy[cell.column()] = value;
        Q_EMIT dataChanged(cell, cell);
        return true;
    }

    int EditedRow() const override { return m_edited; }
    TVerdict SubmitRow() override
    {
        // On a refusal m_edited and the copy stay as they are, so the line remains open. The
        // second text names the column where the cursor has to go.
        if (m_copy[Quantity].toDouble() < 0)
            return TRefusal{"Quantidade negativa.", "QUANTIDADE"};
        // Needs an edited line, since -1 is no row.
        rows[std::exchange(m_edited, -1)] = m_copy;
        return {};
    }
    void RevertRow() override { m_edited = -1; }
    bool IsBlank(int row) const override { return data(index(row, Reference), Qt::EditRole).toString().isEmpty(); }
    bool AppendRow() override
    {
        beginInsertRows({}, rowCount(), rowCount());
        rows << QVariantList(columnCount());
        endInsertRows();
        return true;
    }
    bool DeleteRow(int row) override
    {
        // The rows below move up, so the number of an edited row would no longer fit.
        m_edited = -1;
        beginRemoveRows({}, row, row);
        rows.removeAt(row);
        endRemoveRows();
        return true;
    }
    bool HasButton(const QModelIndex &cell) const override { return cell.column() == Quantity; }

    QList<QVariantList> rows;

private:
    int m_edited = -1;
    QVariantList m_copy;
};

struct LineGrid : testing::Test
{
    LineGrid()
    {
        form.SetLayout(Column{Fill(grid), notes});
        form.resize(640, 300);
        grid->SetLines(&lines);
        // Enter skips UNIDADE and goes from the price to the quantity.
        grid->SetColumns({{.name = "REFERENCIA", .stretch = true},
                          {.name = "PRECO", .mask = "0.####"},
                          {.name = "UNIDADE", .enterStops = false},
                          {.name = "QUANTIDADE", .mask = "0.###"},
                          {.name = "TOTAL", .mask = "0.00"}});
        grid->setFocus();
        form.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&form));
    }

    // A line end is Enter.
    void Type(const QString &keys)
    {
        for (const QChar key : keys)
            key == '\n' ? Press(Qt::Key_Return) : QTest::keyClick(form.focusWidget(), key.toLatin1());
    }
    void Press(Qt::Key key, Qt::KeyboardModifiers held = {}) { QTest::keyClick(form.focusWidget(), key, held); }
    void Click(int row, int column)
    {
        QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, grid->visualRect(lines.index(row, column)).center());
    }
    std::pair<int, int> Cursor() const { return {grid->currentIndex().row(), grid->currentIndex().column()}; }

    Answers answers;
    TLines lines;
    TGrlForm form;
    // The form makes both widgets, so it has to be declared before them.
    TLineGrid *grid = form.Make<TLineGrid>("grid");
    QLineEdit *notes = form.Make<QLineEdit>("notes");
};

}  // namespace

TEST_F(LineGrid, EnterLeadsThroughALineAndToTheNext)
{
    // Answering true tells the grid that the cursor has been moved already. A known reference
    // leads straight to the quantity, past the price.
    grid->onEnter = [this](const QModelIndex &cell) {
        return cell.data() == "known" && grid->GoTo(cell.row(), Quantity);
    };
    // In the price the points separate thousands and the comma decimals, giving 1250000.5, while
    // the lone point in 2.5 is a decimal one. The last three Enters fall on a blank line and lead
    // nowhere.
    Type("A\n1.250.000,50\n2.5\nknown\n3\n\n\n\n");
    ASSERT_EQ(lines.rows.size(), 3) << "a blank line is not followed by another";
    EXPECT_EQ(lines.rows[0], (QVariantList{"A", 1250000.5, {}, 2.5, {}}));
    EXPECT_EQ(lines.rows[1], (QVariantList{"known", {}, {}, 3.0, {}}));
    EXPECT_EQ(Cursor(), std::pair(2, 0));
    EXPECT_GE(grid->columnWidth(Price), grid->WidthFor(lines.index(0, Price).data().toString()));

    QSignalSpy clicked(grid, &TLineGrid::ButtonClicked);
    Click(0, Quantity);
    SavePicture(&form, "linegrid");
    Type("7");
    Press(Qt::Key_F4);
    ASSERT_EQ(clicked.size(), 1);
    // The 7 was still in the editor when F4 was pressed, so it must reach the model before the
    // signal is sent.
    EXPECT_EQ(clicked[0][0].toModelIndex().data(Qt::EditRole), 7.0);

    // Behind a lamp stands its tax.
    lines.rows = {{"lamp", {}, {}, 1.0, {}}, {"TAXA", {}, {}, 1.0, {}}};
    grid->SetLines(&lines);
    grid->GoTo(0, Quantity);
    // The tax line cannot be edited, so Down passes over it and opens a new line behind it.
    Press(Qt::Key_Down);
    Type("next\n");
    ASSERT_EQ(lines.rows.size(), 3);
    EXPECT_EQ(lines.data(lines.index(2, Reference), Qt::EditRole), "next");
}

TEST_F(LineGrid, LinesAreDeletedOneAfterTheOther)
{
    // Keys sent to the window pass through shortcuts and focus as real ones do.
    const auto type = [this](const QList<Qt::Key> &keys, Qt::KeyboardModifiers held = {}) {
        for (const Qt::Key key : keys)
            QTest::keyClick(form.windowHandle(), key, held);
    };
    const auto references = [this] {
        QStringList texts;
        for (int row = 0; row < lines.rowCount(); ++row)
            texts << lines.data(lines.index(row, Reference), Qt::EditRole).toString();
        return texts;
    };
    lines.rows.clear();
    for (const char *reference : {"A", "B", "C", "D", "TAXA"})
        lines.rows << QVariantList{reference, {}, {}, 1.0, {}};
    grid->SetLines(&lines);
    grid->GoTo(1, Quantity);
    // After B is gone C moves up to row 1, and the second key deletes it in turn.
    type({Qt::Key_Delete, Qt::Key_Delete}, Qt::ControlModifier);
    EXPECT_EQ(references(), (QStringList{"A", "D", "TAXA"}));
    type({Qt::Key_E, Qt::Key_Return});
    EXPECT_EQ(references(), (QStringList{"A", "D", "TAXA", "e"})) << "what is typed next replaces no line";

    grid->GoTo(1, Quantity);
    type({Qt::Key_Delete}, Qt::ControlModifier);
    EXPECT_EQ(Cursor(), std::pair(1, int(Quantity))) << "there is no reference to replace";
    // This is the last line, and the one before it is locked. A blank line has to take its place,
    // or there would be nowhere to type.
    grid->GoTo(2, Reference);
    type({Qt::Key_Delete}, Qt::ControlModifier);
    EXPECT_EQ(references(), (QStringList{"A", "TAXA", ""}));
    EXPECT_EQ(Cursor(), std::pair(2, 0)) << "the place for the next line";
}

TEST_F(LineGrid, ARefusedLineKeepsTheCursorWhicheverWayItIsLeft)
{
    Type("A\n1\n1\nB\n1\n-1");
    // Enter, Up, Ctrl+Home, a click on another line and leaving the grid each have to submit the
    // line first.
    const std::function<void()> ways[] = {
        [&] { Press(Qt::Key_Return); }, [&] { Press(Qt::Key_Up); }, [&] { Press(Qt::Key_Home, Qt::ControlModifier); },
        [&] { Click(0, Price); },       [&] { notes->setFocus(); },
    };
    for (const auto &leave : ways) {
        const qsizetype told = answers.Heard().size();
        answers.Expect("Quantidade negativa.");
        leave();
        // The message may come only after the step has returned, as when the focus is lost, so
        // both it and the return of the focus are awaited.
        ASSERT_EVENTUALLY(answers.Heard().size() > told && form.focusWidget() == grid);
        EXPECT_EQ(Cursor(), std::pair(1, int(Quantity)));
        form.activateWindow();
        ASSERT_EVENTUALLY(grid->hasFocus());
        // The next way starts from another cell of the line, so the refusal has to bring the
        // cursor back to the quantity.
        Press(Qt::Key_Left);
    }
    // Escape drops the line and must not reach the form, which stays open.
    Press(Qt::Key_Escape);
    EXPECT_EQ(lines.EditedRow(), -1);
    EXPECT_TRUE(form.isVisible());
}

TEST_F(LineGrid, ACellChangesOnlyByANumberThatWasTyped)
{
    Type("A\n1x\n");
    EXPECT_EQ(Cursor(), std::pair(0, int(Price)));
    EXPECT_FALSE(grid->Submit());
    // The text that is no number stays in the editor, where it can be mended.
    EXPECT_EQ(qobject_cast<QLineEdit *>(form.focusWidget())->text(), "1x");
    Press(Qt::Key_Escape);
    ASSERT_TRUE(grid->Submit());

    // The mask has room for four decimals, so the editor shows less than the value. Enter without
    // typing must not store that shorter number, and EditedRow proves that setData was not called.
    lines.rows[0][Price] = 1.23456789;
    Press(Qt::Key_F2);
    Type("\n");
    EXPECT_EQ(lines.EditedRow(), -1);

    // When read only, typing changes nothing, Ctrl+Delete removes nothing and Down adds no line.
    grid->SetReadOnly(true);
    Type("5");
    Press(Qt::Key_Delete, Qt::ControlModifier);
    Press(Qt::Key_Down);
    EXPECT_EQ(lines.rows, (QList<QVariantList>{{"A", 1.23456789, {}, {}, {}}}));
}
