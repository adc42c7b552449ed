/*
 * Runs the life of a card window: the mode decides which buttons show and what the main button
 * does, and the derived card supplies ShowRecord, SaveRecord and PrintRecord. Clicks go through
 * Guarded, so a database error becomes a message and the card stays open. While consulting, the
 * walking buttons move the data set of the request and show the record it then stands on. After a
 * save the card closes, or stays for another new record if chkVarias is ticked.
 */
#include "masterdata/cards/cardform.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/database/databaseerror.h"
#include "platform/database/dataset.h"

#include <QScopedValueRollback>

static constexpr char RecordGone[] = "O registo foi eliminado por outro utilizador.";

TCardForm::TCardForm(const TCardRequest &request, const QString &noun, QWidget *owner)
    : TGrlForm(owner), m_request(request), m_noun(noun)
{
    const auto walk = [this](QPushButton *button, const char *glyph, const char *hint, void (TDataSet::*move)()) {
        LoadResGlyph(button, glyph);
        button->setToolTip(hint);
        connect(button, &QPushButton::clicked, this, [this, move] { Guarded([&] { MovReg(move); }); });
    };
    walk(btPrimReg, "first", "Primeiro Registo", &TDataSet::First);
    walk(btRegAnt, "previous", "Registo Anterior", &TDataSet::Prior);
    walk(btRegSeg, "next", "Registo Seguinte", &TDataSet::Next);
    walk(btUltReg, "last", "Último Registo", &TDataSet::Last);
    LoadResGlyph(btFechar, "exit");
    IgnoreInputOf(chkVarias);
    IgnoreInputOf(chkLimpar);
    // Ticked while hidden, so a further new record starts empty unless the user unticks it.
    chkLimpar->setChecked(true);
    chkLimpar->hide();
    connect(chkVarias, &QCheckBox::toggled, chkLimpar, &QWidget::setVisible);
    SetDefaultButton(btGuardar);
    SetCancelButton(btFechar);
    connect(btGuardar, &QPushButton::clicked, this, &TCardForm::MainButtonClick);
    connect(btFechar, &QPushButton::clicked, this, &TCardForm::reject);
}

LayoutItem TCardForm::ButtonRow()
{
    return Row{btPrimReg, btRegAnt, btRegSeg, btUltReg, chkVarias, chkLimpar, Stretch, btGuardar, btFechar};
}

QScrollArea *TCardForm::Scrolling(const LayoutItem &picture)
{
    auto *scroll = Make<QScrollArea>("Scroll");
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setWidgetResizable(true);
    scroll->setWidget(new QWidget);
    BuildLayout(scroll->widget(), picture);
    scroll->widget()->layout()->setContentsMargins({});
    return scroll;
}

void TCardForm::Start()
{
    // ShowRecord is virtual, so this cannot run from the constructor of TCardForm, where the
    // derived part does not exist yet. A new record is shown as key 0 even when it is a copy; the
    // source is then told by KeyToCopy.
    ShowMode();
    if (!ShowRecord(Mode() == TCardMode::New ? 0 : m_request.key))
        throw EDatabaseError(EDatabaseError::RecordChanged, RecordGone);
}

int TCardForm::KeyToCopy() const
{
    // When record 12 is copied, this answers 12 until the first save. Once that is saved as 40, it
    // answers 0 with chkLimpar ticked and 40 without.
    if (m_savedKey == 0)
        return m_request.key;
    return chkLimpar->isChecked() ? 0 : m_savedKey;
}

void TCardForm::TurnToConsult()
{
    m_request.mode = TCardMode::Consult;
    ShowMode();
}

void TCardForm::ShowMode()
{
    const bool consulting = Consulting();
    btGuardar->setText(consulting ? "&Imprimir" : "&Guardar");
    LoadResGlyph(btGuardar, consulting ? "print" : "save");
    SetAsksBeforeDiscarding(!consulting);
    chkVarias->setVisible(Mode() == TCardMode::New);
    for (QPushButton *button : {btPrimReg, btRegAnt, btRegSeg, btUltReg})
        button->setVisible(consulting && m_request.rows);
    EnableMoves();
}

void TCardForm::EnableMoves()
{
    TDataSet *rows = m_request.rows;
    if (!rows)
        return;
    // On the last fetched row one more is fetched, since otherwise it could not be told whether a
    // next one exists. With 50 rows fetched and the card on row 49, the forward buttons stay
    // enabled if a 51st arrives.
    if (rows->Row() == rows->FetchedCount() - 1 && !rows->AllFetched())
        rows->FetchMore(1);
    for (QPushButton *back : {btPrimReg, btRegAnt})
        back->setEnabled(rows->Row() > 0);
    for (QPushButton *on : {btRegSeg, btUltReg})
        on->setEnabled(rows->Row() < rows->FetchedCount() - 1);
}

void TCardForm::MovReg(void (TDataSet::*move)())
{
    (m_request.rows->*move)();
    // Comes before the record is shown, so the buttons fit the new row even if its record turns
    // out to be gone.
    EnableMoves();
    const int key = m_request.rows->Value(m_request.keyField).toInt();
    if (key == 0 || !ShowRecord(key))
        ShowGrlMessage(RecordGone, GrlKind::Warning, gbOk, {.owner = this});
}

void TCardForm::Guarded(const std::function<void()> &work)
{
    try {
        work();
    } catch (const EDatabaseError &error) {
        ShowGrlMessage(error.Text(), GrlKind::Error, gbOk, {.owner = this});
    }
}

void TCardForm::MainButtonClick()
{
    if (m_busy)
        return;
    // Drops a second click that arrives while the first is still at work, such as during a message
    // box. The rollback also clears the flag when an exception leaves the method.
    const QScopedValueRollback busy(m_busy, true);
    Guarded([this] { Consulting() ? PrintRecord() : Save(); });
}

void TCardForm::Save()
{
    // Caught here and not in Guarded, so that the message can name what was being saved.
    try {
        const int key = SaveRecord();
        if (key == 0)
            return;
        m_savedKey = key;
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("Erro ao guardar " + m_noun + ".\r\r" + error.Text(), GrlKind::Error, gbOk, {.owner = this});
        return;
    }
    if (Mode() != TCardMode::New || !chkVarias->isChecked()) {
        CloseWith(mrOk);
        return;
    }
    // m_savedKey is already set, so KeyToCopy now answers for the next record. An error while
    // showing it is told by the Guarded of MainButtonClick.
    ShowRecord(0);
    MarkSaved();
}
