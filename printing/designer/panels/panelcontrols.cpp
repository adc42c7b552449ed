/*
 * Implements the small input controls that the panels bind to properties: a length, a colour and
 * rows of flag buttons. The colour and flag controls emit their signals on a click by the user,
 * while SetColor and SetFlags change them silently.
 */
#include "printing/designer/panels/panelcontrols.h"

#include "frame/forms/glyphs.h"
#include "printing/designer/templatelimits.h"

#include <QColorDialog>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QPainter>

TMillimetreBox::TMillimetreBox(QWidget *parent) : QDoubleSpinBox(parent)
{
    setDecimals(1);
    setRange(0, TemplateLimits::Length);
    setAlignment(Qt::AlignRight);
}

// Either key is replaced by the decimal point of the control's locale: where that is a comma,
// typing "2.5" gives "2,5". Other keys pass unchanged.
void TMillimetreBox::keyPressEvent(QKeyEvent *event)
{
    if (event->text() != "." && event->text() != ",") {
        QDoubleSpinBox::keyPressEvent(event);
        return;
    }
    QKeyEvent separator(event->type(), Qt::Key_Comma, Qt::NoModifier, locale().decimalPoint());
    QDoubleSpinBox::keyPressEvent(&separator);
}

TColorButton::TColorButton(QWidget *parent) : QToolButton(parent)
{
    setIconSize({32, 16});
    connect(this, &QToolButton::clicked, this, [this] {
        const QColor chosen = QColorDialog::getColor(m_color, window(), toolTip(), QColorDialog::DontUseNativeDialog);
        // The colour is invalid when the dialog was cancelled; the old one stays and nothing is
        // emitted.
        if (!chosen.isValid())
            return;
        // Templates keep colours by their three parts, and compare them so.
        SetColor(QColor(chosen.rgb()));
        Q_EMIT ColorChosen();
    });
}

void TColorButton::SetColor(const QColor &color)
{
    m_color = color;
    QPixmap sample(iconSize());
    sample.fill(color);
    QPainter painter(&sample);
    painter.setPen(palette().color(QPalette::Dark));
    // A one pixel pen draws a rectangle one pixel wider and higher than its size, so 31 by 15
    // fills the 32 by 16 sample exactly.
    painter.drawRect(sample.rect().adjusted(0, 0, -1, -1));
    // Painting has to end before the pixmap is handed to the icon.
    painter.end();
    setIcon(sample);
}

TFlagsBox::TFlagsBox(const QList<TFlag> &flags, bool exclusive, QWidget *parent) : QWidget(parent)
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(2);
    for (const TFlag &flag : flags) {
        auto *button = new QToolButton(this);
        button->setObjectName(flag.glyph);
        button->setToolTip(flag.hint);
        button->setCheckable(true);
        // Qt applies this among buttons with the same parent, so each box forms a group of its
        // own.
        button->setAutoExclusive(exclusive);
        LoadResGlyph(button, flag.glyph);
        // Uses clicked, not toggled: toggled would also fire from SetFlags, and twice when an
        // exclusive choice moves from one button to another.
        connect(button, &QToolButton::clicked, this, &TFlagsBox::FlagsChosen);
        row->addWidget(button);
        m_buttons[flag.flag] = button;
    }
    row->addStretch();
    setFocusProxy(row->itemAt(0)->widget());
}

// Joins the pressed buttons by their bits: top (1) and right (4) give 5.
int TFlagsBox::Flags() const
{
    int flags = 0;
    for (const auto &[flag, button] : m_buttons.asKeyValueRange())
        flags |= button->isChecked() ? flag : 0;
    return flags;
}

// Bits that have no button are not shown, and Flags does not return them.
void TFlagsBox::SetFlags(int flags)
{
    for (const auto &[flag, button] : m_buttons.asKeyValueRange())
        button->setChecked(flags & flag);
}

// Not exclusive: a frame may have any combination of sides, or none.
TSidesBox::TSidesBox(QWidget *parent)
    : TFlagsBox({{Qt::TopEdge, "side-top", "Topo"},
                 {Qt::LeftEdge, "side-left", "Esquerda"},
                 {Qt::RightEdge, "side-right", "Direita"},
                 {Qt::BottomEdge, "side-bottom", "Fundo"}},
                false, parent)
{
}

TAlignmentBox::TAlignmentBox(QWidget *parent)
    : TFlagsBox({{Qt::AlignLeft, "align-left", "À esquerda"},
                 {Qt::AlignHCenter, "align-center", "Ao centro"},
                 {Qt::AlignRight, "align-right", "À direita"}},
                true, parent)
{
}
