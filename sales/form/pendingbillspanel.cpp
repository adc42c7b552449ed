/*
 * Keeps a pop-up frame of three slots over the foot of the line grid, where the form's sale
 * changes places with parked ones. Opening the frame and pressing a slot both take in pending
 * typing first, because a swap works on the whole sale. What is parked is read into m_slots, and
 * captions, button states and the count on the form's button are all drawn from that copy. A swap,
 * done or refused, is therefore followed by a new read.
 */
#include "sales/form/pendingbillspanel.h"

#include "frame/company/company.h"
#include "frame/login/authorisation.h"
#include "platform/text/mask.h"
#include "sales/form/documentosaidadlg.h"
#include "sales/form/salelineentry.h"

#include <QLayout>
#include <QShortcut>

TPendingBills::TPendingBills(TDocumentoSaidaDlg &form)
    : TSalePanel(form.Sale(), &form), controls{MakeSlot(1), MakeSlot(2), MakeSlot(3)}, m_dialog(form)
{
    const auto picture = [](const TSlotControls &slot) {
        return Fill(Column{Row{slot.captions, Fill(slot.values)}, slot.button});
    };
    BuildLayout(
        pContasPend,
        Column{"\"Pendente\" põe este documento de lado. \"Trocar\" retoma o que lá está e deixa este no seu lugar.",
               Row{picture(controls[0]), Space(16), picture(controls[1]), Space(16), picture(controls[2])}});
    pContasPend->setFrameShape(QFrame::StyledPanel);
    pContasPend->layout()->setContentsMargins(10, 6, 10, 8);
    pContasPend->setAutoFillBackground(true);
    pContasPend->hide();
    form.entry->DBGridDump->installEventFilter(this);
    // While the slots are shown, Esc is theirs and does not cancel the sale.
    connect(new QShortcut(Qt::Key_Escape, pContasPend), &QShortcut::activated, pContasPend, &QWidget::hide);
    // Read while the frame is still hidden, because Show also counts the taken slots for the
    // form's button.
    if (OffersPendingBills(m_sale))
        m_slots = ReadBillSlots(m_sale.Type());
}

TPendingBills::TSlotControls TPendingBills::MakeSlot(int position)
{
    const QByteArray number = QByteArray::number(position);
    const TSlotControls slot{Make<QLabel>("lbContaPend" + number, "Nome\nContrib.\n\nLinhas\nQuant.\nTotal"),
                             Make<QLabel>("lbDescContaPend" + number), Make<QPushButton>("btContaPend" + number)};
    slot.captions->setForegroundRole(QPalette::Dark);
    // A name holding markup would otherwise be drawn as rich text.
    slot.values->setTextFormat(Qt::PlainText);
    slot.values->setAlignment(Qt::AlignTop);
    // A long name must not widen its slot beyond its share of the grid's width.
    slot.values->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    // Buttons count from 1 and m_slots from 0, so button 2 passes m_slots[1], looked up at the
    // click.
    On(slot.button, &QPushButton::clicked, [this, position] { btContaPendClick(m_slots[size_t(position - 1)]); });
    return slot;
}

void TPendingBills::btContasPendClick()
{
    if (!pContasPend->isHidden()) {
        pContasPend->hide();
    } else if (m_dialog.TakeInput()) {
        ReadSlots();
        // Comes after the texts, since the height is taken from the size hint.
        Place();
        pContasPend->show();
    }
}

// Over the foot of the grid: a small screen has no room between the form's parts.
void TPendingBills::Place()
{
    const QWidget *grid = m_dialog.entry->DBGridDump;
    const int height = pContasPend->sizeHint().height();
    // The frame ends where the grid ends: with a grid 400 high and a frame of 120, it starts 280
    // below the grid's top.
    pContasPend->setGeometry({grid->mapTo(m_form, QPoint(0, grid->height() - height)), QSize(grid->width(), height)});
    pContasPend->raise();
}

bool TPendingBills::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        Place();
    // The grid must still handle its own resizing.
    return false;
}

static QString Summary(const TBillSlot &slot)
{
    // One line for each caption set in MakeSlot, blank one included. A missing quantity leaves an
    // empty line, so that the total stays beside its caption.
    return QStringList{slot.name,
                       slot.taxNumber,
                       "",
                       QString::number(slot.lines),
                       slot.quantity ? FormatMask("#,##0.######", *slot.quantity) : QString(),
                       FormatMask(Company().mask1, slot.total)}
        .join('\n');
}

void TPendingBills::ReadSlots()
{
    m_slots = ReadBillSlots(m_sale.Type());
    Show();
}

void TPendingBills::Show()
{
    if (!OffersPendingBills(m_sale))
        pContasPend->hide();
    const auto waiting = std::ranges::count_if(m_slots, [](const TBillSlot &slot) { return slot.bill != 0; });
    // Two taken slots give "Pendentes (2)"; none gives no number.
    m_dialog.btContasPend->setText("Pe&ndentes" + (waiting == 0 ? QString() : " (" + QString::number(waiting) + ')'));
    for (size_t i = 0; i < controls.size(); ++i) {
        const bool taken = m_slots[i].bill != 0;
        controls[i].values->setText(taken ? Summary(m_slots[i]) : QString());
        controls[i].button->setText((taken ? "Trocar &" : "Pendente &") + QString::number(i + 1));
        // A taken slot can always be exchanged, an empty one only takes a sale worth parking.
        controls[i].button->setEnabled(taken || IsWorthParking(m_sale));
    }
}

// The slot refers into m_slots, which ReadSlots overwrites, so it must not be used after that
// call.
void TPendingBills::btContaPendClick(const TBillSlot &slot)
{
    const TButtonGuard guard(m_dialog.btContasPend);
    if (!guard || !m_dialog.TakeInput())
        return;
    TWindowAsk ask(m_form);
    if (const TVerdict refusal = SwapPendingBill(m_sale, slot, ask)) {
        ReadSlots();
        if (!refusal->text.isEmpty())
            ask.Tell(refusal->text);
        return;
    }
    pContasPend->hide();
    m_dialog.ShowFilledSale();
    ReadSlots();
}
