/*
 * Provides what the panels share: a scrolling column that redraws itself from the session, the
 * finish of its layout, the initial focus and the less simple ways of putting a value into a
 * control. Each change of the session leads through Refresh to the ShowSession of the derived
 * class.
 */
#include "printing/designer/panels/propertypanel.h"

#include <QLayout>

// The inner widget must exist before derived classes make their controls in it. Nothing is shown
// yet, as ShowSession cannot be called on the derived class from here.
TPanel::TPanel(TDesignSession &session, QWidget *parent) : QScrollArea(parent), m_session(session)
{
    setWidget(new QWidget);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(&session, &TDesignSession::Changed, this, &TPanel::Refresh);
}

void TPanel::Refresh()
{
    // Putting values makes controls emit signals; the flag tells Bind to ignore them and is
    // restored on leaving.
    const QScopedValueRollback showing(m_showing, true);
    ShowSession();
}

// Whatever it shows, so that the sheet beside it keeps its place.
QSize TPanel::sizeHint() const
{
    constexpr int Characters = 32;
    return {fontMetrics().averageCharWidth() * Characters, 200};
}

void TPanel::SetLayout(const LayoutItem &picture)
{
    constexpr int Margin = 6;
    BuildLayout(widget(), picture);
    widget()->layout()->setContentsMargins(Margin, Margin, Margin, Margin);
    // Every group box must have been given its layout by now. The doubled top margin leaves room
    // for the title.
    for (QGroupBox *group : findChildren<QGroupBox *>())
        group->layout()->setContentsMargins(Margin, 2 * Margin, Margin, Margin);
    for (QWidget *control : findChildren<QWidget *>()) {
        auto *box = qobject_cast<QAbstractSpinBox *>(control);
        if (!box && !qobject_cast<QComboBox *>(control))
            continue;
        // A number is not rewritten while it is typed, so once editing ends the box is refreshed
        // to show what the session really holds. Queued, this happens after the current signal has
        // been handled.
        if (box)
            connect(box, &QAbstractSpinBox::editingFinished, this, &TPanel::Refresh, Qt::QueuedConnection);
        // They take the width that there is, not that of their longest value.
        control->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        control->setMinimumWidth(fontMetrics().horizontalAdvance("0000000"));
    }
}

void TPanel::FocusFirstControl()
{
    // Compares the height first, then the left edge: a control at (40, 5) comes before one at (0,
    // 20).
    const auto order = [this](const QWidget *control) {
        const QPoint corner = control->mapTo(widget(), QPoint());
        return std::pair(corner.y(), corner.x());
    };
    // Without this, new or just shown controls might not have their positions yet.
    widget()->layout()->activate();
    QList<QWidget *> controls = widget()->findChildren<QWidget *>();
    // The last condition leaves out widgets in windows of their own, such as the popup of a list.
    controls.removeIf([this](const QWidget *control) {
        return !(control->focusPolicy() & Qt::TabFocus) || !control->isEnabled() || !control->isVisibleTo(this)
               || control->window() != window();
    });
    if (!controls.isEmpty())
        (*std::ranges::min_element(controls, {}, order))->setFocus(Qt::TabFocusReason);
}

void TPanel::FillByPosition(QComboBox *list, const QStringList &captions)
{
    for (const QString &caption : captions)
        list->addItem(caption, list->count());
}

void TPanel::Put(QLineEdit *edit, const QString &value)
{
    // While the user types, the same text comes back through Refresh; setting it again would move
    // the cursor.
    if (edit->text() == value)
        return;
    edit->setText(value);
    edit->setCursorPosition(0);
}

// A printer or font that this computer lacks is still the template's.
void TPanel::Put(QComboBox *list, const QString &value)
{
    // The match ignores case, so "arial" finds "Arial". A value that is not found is added as an
    // entry, so that showing a template does not lose it.
    int index = list->findData(value, Qt::UserRole, Qt::MatchFixedString);
    if (index < 0) {
        index = list->count();
        list->addItem(value, value);
    }
    list->setCurrentIndex(index);
}
