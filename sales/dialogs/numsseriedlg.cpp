/*
 * Edits the serial numbers of one document line in a grid over a list of strings, where they are
 * typed, scanned or picked from the article's known units. Typed numbers are not questioned until
 * OnCloseQuery(), which submits the open cell, refuses numbers of other lines and then asks once
 * about the doubtful ones. m_accepted holds the numbers that need no question. Changes, removals
 * and moves of the cursor all lead to ShowCurrent(), which refreshes the count and the history
 * panels.
 */
#include "sales/dialogs/numsseriedlg.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/dialogs/selectionquery.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/links.h"
#include "frame/start/session.h"
#include "sales/dialogs/serialhistory.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

static constexpr int LongestNumber = 100;

// A number is taken as soon as it is typed, so no row is ever left to submit.
class TNumsSerieDlg::TNumbers : public TLineModel
{
public:
    TNumbers(const QStringList &numbers, QObject *parent) : TLineModel(parent), m_rows(numbers) {}

    QStringList Filled() const
    {
        // A null QString equals an empty one, so this drops the blank rows. Positions in the
        // result therefore differ from grid rows, and code that has to point at a row walks the
        // model instead.
        QStringList filled = m_rows;
        filled.removeAll(QString());
        return filled;
    }

    int rowCount(const QModelIndex & = {}) const override { return int(m_rows.size()); }
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    Qt::ItemFlags flags(const QModelIndex &cell) const override { return TLineModel::flags(cell) | Qt::ItemIsEditable; }

    QVariant headerData(int, Qt::Orientation, int role) const override
    {
        return role == Qt::DisplayRole ? QVariant(" Nº de Série") : QVariant();
    }

    QVariant data(const QModelIndex &cell, int role) const override
    {
        return role == Qt::DisplayRole || role == Qt::EditRole ? QVariant(m_rows.value(cell.row())) : QVariant();
    }

    bool setData(const QModelIndex &cell, const QVariant &value, int = Qt::EditRole) override
    {
        // Picked numbers come through here as well as typed ones, so both are cleaned alike.
        m_rows[cell.row()] = CleanSerialNumber(value.toString());
        Q_EMIT dataChanged(cell, cell);
        return true;
    }

    int EditedRow() const override { return -1; }
    TVerdict SubmitRow() override { return {}; }
    void RevertRow() override {}
    bool IsBlank(int row) const override { return m_rows.value(row).isEmpty(); }

    bool AppendRow() override
    {
        beginInsertRows({}, rowCount(), rowCount());
        m_rows.append(QString());
        endInsertRows();
        return true;
    }

    bool DeleteRow(int row) override
    {
        // The end of the removal emits rowsRemoved, through which ShowCurrent() learns of the new
        // count.
        beginRemoveRows({}, row, row);
        m_rows.removeAt(row);
        endRemoveRows();
        return true;
    }

private:
    QStringList m_rows;
};

static QStringList PickSerialNumbers(const TSerialLine &line, QWidget *owner)
{
    TGrlEdicao list(owner);
    // "S" sorts behind "N": a unit is in stock when any of its passages says so.
    list.SetEditCfg({.table = "NUM_SERIE",
                     .orderFields = {1},
                     .sql = "SELECT NS_NUM_SERIE, MAX(NS_DISPONIVEL) AS DISP FROM NUM_SERIE"
                            " WHERE NS_NUM_SERIE > '' AND NS_ID_ARTIGO = "
                            + QString::number(line.article) + " GROUP BY NS_NUM_SERIE",
                     .title = "Números de Série do Artigo",
                     .flags = Cfg::Select | Cfg::KeepOpen | Cfg::ViewOnly,
                     .logo = QPixmap::fromImage(Company().logo),
                     .headerText = Company().name});
    list.SetEditFld({.fieldName = "NS_NUM_SERIE",
                     .caption = "Nº de Série",
                     .flags = Fld::Key | Fld::UpperCase | Fld::Stretch,
                     .width = 30});
    list.SetEditFld({.fieldName = "DISP", .caption = "Disp.", .displayFormat = YesNoWords});
    const QString available = line.goodsComeIn ? "N" : "S";
    list.SetEditFldCond(-1, available, available);
    if (list.ShowModal() != mrOk)
        return {};
    QStringList picked;
    for (const int row : list.MarkedRowsInOrder())
        picked << list.QueryEdicao->ValueAt(row, list.QueryEdicao->FieldIndex("NS_NUM_SERIE")).toString();
    // When no row is marked, the one under the cursor is the choice.
    return picked.isEmpty() ? QStringList{list.QueryEdicao->Value("NS_NUM_SERIE").toString()} : picked;
}

QStringList EditSerialNumbers(const TSerialLine &line, QWidget *owner)
{
    TNumsSerieDlg dialog(line, owner);
    dialog.ShowModal();
    return dialog.Numbers();
}

// m_accepted starts with the numbers that the line came with, so ConfirmTyped() has nothing to ask
// about an unchanged line.
TNumsSerieDlg::TNumsSerieDlg(const TSerialLine &line, QWidget *owner)
    : TGrlForm(owner), m_line(line), m_accepted(line.numbers), QueryDump(new TNumbers(line.numbers, this))
{
    setWindowTitle("Números de Série");
    BuildLayout();
    lbArtigo->setText(ReadValue("SELECT REFERENCIA || ' - ' || DESCRICAO FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO",
                                {{"ARTIGO", line.article}})
                          .toString());
    // Qt gives a view a new selection model along with its model, so the lines must be set before
    // ConnectControls() connects to it.
    DBGridSel->SetLines(QueryDump);
    DBGridSel->SetColumns({{.name = "NS_NUM_SERIE", .maxLength = LongestNumber, .stretch = true}});
    DBGridSel->SetReadOnly(line.readOnly);
    DBGridSel->SetEmptyText("A linha não tem números de série.");
    btLista->setVisible(!line.readOnly);
    btEliminar->setVisible(!line.readOnly);
    // The click handler calls this link without testing it, so the button may show only where the
    // link is set.
    btHistorico->setVisible(bool(Links().showSerialHistory));
    ConnectControls();
    if (line.readOnly)
        DBGridSel->GoTo(0, 0);
    else
        DBGridSel->GoToNewLine();
    // Placing the cursor may have changed nothing, as in an empty read-only list, and then no
    // signal would fill the panels.
    ShowCurrent();
    DBGridSel->setFocus();
}

void TNumsSerieDlg::BuildLayout()
{
    SetLayout(Column{
        lbArtigo,
        Fill(Row{
            Fill(Column{Fill(DBGridSel), NumReg}),
            Fill(Column{
                Group{"Último Documento de Entrada", UltDocEnt},
                Group{"Último Documento de Saída", UltDocSai},
                Group{"Estado da Garantia", EstGarantia},
            }),
        }),
        Row{btLista, btHistorico, btEliminar, Stretch, btFechar},
    });
    for (QLabel *panel : {UltDocEnt, UltDocSai, EstGarantia}) {
        panel->setAlignment(Qt::AlignTop);
        panel->setMinimumHeight(4 * fontMetrics().lineSpacing());
    }
    // Otherwise a description with something like a tag in it could be shown as rich text.
    lbArtigo->setTextFormat(Qt::PlainText);
    lbArtigo->setWordWrap(true);
    lbArtigo->setStyleSheet("font-weight: 600;");
    resize(640, 440);
    LoadResGlyph(btLista, "list");
    LoadResGlyph(btHistorico, "history");
    LoadResGlyph(btEliminar, "delete");
    LoadResGlyph(btFechar, "ok");
}

void TNumsSerieDlg::ConnectControls()
{
    SetModalResult(btFechar, mrOk);
    SetDefaultButton(btFechar);
    connect(btLista, &QPushButton::clicked, this, &TNumsSerieDlg::btListaClick);
    connect(btEliminar, &QPushButton::clicked, this, &TNumsSerieDlg::btEliminarClick);
    connect(btHistorico, &QPushButton::clicked, this,
            [this] { Links().showSerialHistory(m_line.article, CurrentNumber(), this); });
    connect(DBGridSel->selectionModel(), &QItemSelectionModel::currentChanged, this, &TNumsSerieDlg::ShowCurrent);
    connect(QueryDump, &TNumbers::dataChanged, this, &TNumsSerieDlg::ShowCurrent);
    // Added rows need no connection, because a blank one does not count and the cursor's move to
    // it is already reported.
    connect(QueryDump, &TNumbers::rowsRemoved, this, &TNumsSerieDlg::ShowCurrent);
}

QStringList TNumsSerieDlg::Numbers() const
{
    return QueryDump->Filled();
}

QString TNumsSerieDlg::CurrentNumber() const
{
    // Without a current cell the invalid index gives an empty text.
    return DBGridSel->currentIndex().data().toString();
}

void TNumsSerieDlg::ShowCurrent()
{
    NumReg->setText(QString::number(Numbers().size()) + " Reg.");
    btHistorico->setEnabled(!CurrentNumber().isEmpty());
    // Runs at each move of the cursor, so a slow read would be felt while moving through the grid.
    const TSerialHistory history = ReadSerialHistory(m_line.article, CurrentNumber());
    UltDocEnt->setText(history.lastEntry);
    UltDocSai->setText(history.lastExit);
    EstGarantia->setText(history.warranty);
}

void TNumsSerieDlg::btListaClick()
{
    // The loop writes into the current row, so the cursor must stand on a blank one before the
    // first number and again after each. A number that the user declines leaves the blank row for
    // the next.
    DBGridSel->GoToNewLine();
    TWindowAsk ask(this);
    for (const QString &number : PickSerialNumbers(m_line, this)) {
        if (Numbers().contains(number)
            && !ask.Confirm("Número de série \"" + number + "\" já foi indicado.\r\nAdicionar novamente?",
                            TAsk::Preset::No))
            continue;
        // Added once more even for a repeated number, since ConfirmTyped() uses up one entry for
        // each row. With A1 in the line and picked again, two entries cover two rows.
        m_accepted << number;
        QueryDump->setData(DBGridSel->currentIndex(), number);
        DBGridSel->GoToNewLine();
    }
    DBGridSel->setFocus();
}

void TNumsSerieDlg::btEliminarClick()
{
    // Submits the cell being edited first, so that no open editor is left on a row that
    // disappears. In an empty list there is no current row to delete.
    if (DBGridSel->Submit() && DBGridSel->currentIndex().isValid())
        QueryDump->DeleteRow(DBGridSel->currentIndex().row());
    DBGridSel->setFocus();
}

// Why a number that was typed looks like a slip; empty when it does not.
static QString DoubtAbout(const QString &number, const TSerialLine &line)
{
    const QString available = "SELECT FIRST 1 1 FROM NUM_SERIE WHERE NS_ID_ARTIGO = :ARTIGO AND NS_DISPONIVEL = 'S'";
    const bool inStock =
        RowExists(available + " AND NS_NUM_SERIE = :NUMERO", {{"ARTIGO", line.article}, {"NUMERO", number}});
    // This settles every number in stock: one that goes out raises no doubt, even if it is also an
    // article's code.
    if (inStock)
        return line.goodsComeIn ? "já está em stock" : "";
    // The next article was scanned too soon. A used telephone comes in with its own number as the code of its card.
    TSelectionQuery articles{.companyId = CurrentCompanyId()};
    if (line.goodsComeIn)
        articles.articleCondition = " AND ARTIGOS.ID_ARTIGO <> " + QString::number(line.article);
    if (articles.HasArticle(number))
        return "é o código de um artigo";
    // Some businesses note the numbers only when they sell.
    return !line.goodsComeIn && RowExists(available, {{"ARTIGO", line.article}}) ? "não está em stock" : "";
}

bool TNumsSerieDlg::RefuseNumbersOfOtherLines()
{
    // A read-only line is not checked at all, since its user could not correct the number and
    // could never close the window.
    for (int row = 0; row < QueryDump->rowCount() && !m_line.readOnly; ++row) {
        const QString number = QueryDump->index(row, 0).data().toString();
        if (number.isEmpty() || !m_line.elsewhere.contains(number))
            continue;
        TWindowAsk(this).Tell("O número de série \"" + number
                              + "\" já está noutra linha deste documento.\r\rCorrija-o ou elimine-o.");
        DBGridSel->GoTo(row, 0);
        DBGridSel->setFocus();
        return true;
    }
    return false;
}

// Asked once, at the end: a question between two scans would swallow the second.
bool TNumsSerieDlg::ConfirmTyped()
{
    // A copy, because the loop uses it up. If the user answers no, the next attempt needs the full
    // list again.
    QStringList accepted = m_accepted;
    QStringList seen;
    QStringList doubts;
    int firstRow = -1;
    for (int row = 0; row < QueryDump->rowCount(); ++row) {
        const QString number = QueryDump->index(row, 0).data().toString();
        // Looked up before the number joins the list, or each row would count as its own
        // repetition.
        const bool repeated = seen.contains(number);
        seen << number;
        // Each row takes one entry away. If A1 was accepted once and stands in two rows, the first
        // passes and the second is reported as repeated. Blank rows are skipped here, however many
        // there are.
        if (number.isEmpty() || accepted.removeOne(number))
            continue;
        if (const QString doubt = repeated ? "está repetido" : DoubtAbout(number, m_line); !doubt.isEmpty()) {
            doubts << "• O número de série \"" + number + "\" " + doubt + '.';
            firstRow = firstRow < 0 ? row : firstRow;
        }
    }
    if (doubts.isEmpty() || TWindowAsk(this).Confirm(doubts.join('\r') + "\r\rContinuar?", TAsk::Preset::No))
        return true;
    // Leads back to the first doubtful row, even when the message named several.
    DBGridSel->GoTo(firstRow, 0);
    DBGridSel->setFocus();
    return false;
}

// However the window is left, what stands in it is kept.
bool TNumsSerieDlg::OnCloseQuery()
{
    // The order matters: a number still in the cell's editor must reach the model before either
    // check walks its rows. A number of another line is refused outright, so the question comes
    // only after that.
    if (!DBGridSel->Submit() || RefuseNumbersOfOtherLines())
        return false;
    // Starts as true so that a failure inside ConfirmTyped(), such as a database that cannot be
    // read, does not keep the window from closing.
    bool confirmed = true;
    TellFailureOf(this, [&] { confirmed = ConfirmTyped(); });
    return confirmed;
}
