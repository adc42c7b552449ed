/*
 * Turns a nested description of a form into Qt layouts. The constructors and helpers only gather
 * values in a tree of items; BuildLayout() then has a Builder walk it, which makes labels, boxes
 * and pages and puts the given controls in their places. On its way the Builder notes the controls
 * in the order it meets them and the widgets it has placed. From the first list comes the tab
 * order, from the second which children of the host are left over and get hidden. Both steps need
 * the layout to be set on the host already.
 */
#include "platform/forms/layout.h"

#include <QAbstractItemView>
#include <QBoxLayout>
#include <QEvent>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPointer>
#include <QScrollArea>
#include <QSet>
#include <QTabWidget>
#include <QTextEdit>

LayoutItem::LayoutItem(QWidget *widget) : control(widget) {}
LayoutItem::LayoutItem(const char *caption) : kind(Kind::Text), text(QString::fromUtf8(caption)) {}
LayoutItem::LayoutItem(const QString &caption) : kind(Kind::Text), text(caption) {}
LayoutItem::LayoutItem(StretchPart) : kind(Kind::Stretch), fill(1) {}
LayoutItem::LayoutItem(Kind partKind, std::vector<LayoutItem> parts) : kind(partKind), items(std::move(parts)) {}

// Captions and parts lie flat in turn: items 0 and 1 are the first field, 2 and 3 the second.
// BuildFields() counts on these pairs.
Fields::Fields(std::initializer_list<Field> fields) : LayoutItem(Kind::Fields)
{
    for (const Field &field : fields) {
        items.emplace_back(field.caption);
        items.push_back(field.item);
    }
}

// Each row becomes an item of its own that holds its cells, so BuildGrid() reads two levels.
Grid::Grid(std::initializer_list<GridRow> rows) : LayoutItem(Kind::Grid)
{
    for (const GridRow &row : rows) {
        LayoutItem line = Row{};
        line.items = row.items;
        items.push_back(line);
    }
}

// The same pairs as in Fields, with the tab widget itself kept as the control.
Tabs::Tabs(QTabWidget *tabWidget, std::initializer_list<Tab> tabs) : LayoutItem(Kind::Tabs)
{
    control = tabWidget;
    for (const Tab &tab : tabs) {
        items.emplace_back(tab.caption);
        items.push_back(tab.item);
    }
}

// The share becomes a stretch factor: of the part in a box, of the row among fields, of the column
// in a grid.
LayoutItem Fill(LayoutItem item, int share)
{
    item.fill = share;
    return item;
}

// Counts only where a part is put in a grid; a box does not look at it.
LayoutItem Span(int columns, LayoutItem item)
{
    item.span = columns;
    return item;
}

// In a box this is a fixed gap. In a grid it leaves its cell empty, whatever its size.
LayoutItem Space(int pixels)
{
    LayoutItem item{QString()};
    item.kind = LayoutItem::Kind::Space;
    item.size = pixels;
    return item;
}

namespace {

const int spacing = 8;
const int margin = 16;

// Shows a caption only while one of the controls that it names is shown.
class CaptionFollower : public QObject
{
public:
    // Belongs to the caption and goes with it. The controls may go earlier, and then count as not
    // shown.
    CaptionFollower(QLabel *caption, const QList<QWidget *> &controls) : QObject(caption), m_caption(caption)
    {
        for (QWidget *control : controls) {
            m_controls << control;
            control->installEventFilter(this);
        }
        // The controls may have been hidden before the form was built, and no event would tell of
        // that any more.
        Follow();
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        // These come when a control itself is shown or hidden, even while its window is not on the
        // screen.
        if (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent)
            Follow();
        return false;
    }

private:
    void Follow()
    {
        // Asks for isHidden() rather than isVisible(): before the form is shown none of its
        // controls is visible, and all captions would vanish.
        bool shown = false;
        for (const QPointer<QWidget> &control : m_controls)
            shown = shown || (control && !control->isHidden());
        m_caption->setVisible(shown);
    }

    QLabel *m_caption;
    QList<QPointer<QWidget>> m_controls;
};

bool IsTall(const QWidget *control)
{
    return qobject_cast<const QTextEdit *>(control) || qobject_cast<const QPlainTextEdit *>(control)
           || qobject_cast<const QAbstractItemView *>(control);
}

// Walks the tree once, each part calling Build() for the parts inside it. The two lists run
// through all levels, so the length of the order before and after a part tells which controls it
// has brought.
class Builder
{
public:
    explicit Builder(QWidget *host) : m_host(host) {}

    QLayout *Build(const LayoutItem &item)
    {
        QLayout *layout = BuildParts(item);
        // Room that nothing in it can use stays below, so that neighbours keep their lines at one height.
        if (item.kind != LayoutItem::Kind::Row)
            layout->setAlignment(Qt::AlignTop);
        return layout;
    }

    const QList<QWidget *> &Order() const { return m_order; }
    bool HasPlaced(QWidget *widget) const { return m_placed.contains(widget); }

private:
    QLayout *BuildParts(const LayoutItem &item)
    {
        switch (item.kind) {
        case LayoutItem::Kind::Row: return BuildBox(item, new QHBoxLayout);
        case LayoutItem::Kind::Fields: return BuildFields(item);
        case LayoutItem::Kind::Grid: return BuildGrid(item);
        case LayoutItem::Kind::Column: return BuildBox(item, new QVBoxLayout);
        // A single control, caption, group or tab widget is wrapped in a column, since a page
        // needs a layout.
        default: return BuildBox(Column{item}, new QVBoxLayout);
        }
    }

    // For what can take the focus. Labels and plain groups are left out, so they do not count as
    // the control that a caption names.
    QWidget *Place(QWidget *control)
    {
        m_order << control;
        return control;
    }

    void FillPage(QWidget *page, const LayoutItem &content)
    {
        QLayout *layout = Build(content);
        layout->setContentsMargins(12, 12, 12, 12);
        page->setLayout(layout);
    }

    QWidget *BuildGroup(const LayoutItem &item)
    {
        auto *box = item.control ? item.control : new QGroupBox(item.text, m_host);
        // The box's own check mark comes before its content in the tab order. That is why it is
        // noted before the page is filled.
        if (auto *groupBox = qobject_cast<QGroupBox *>(box); groupBox && groupBox->isCheckable())
            Place(box);
        LayoutItem content = Column{};
        content.items = item.items;
        // A single part lays out the group itself, without a column around it.
        FillPage(box, content.items.size() == 1 ? content.items.front() : content);
        return box;
    }

    QWidget *BuildTabs(const LayoutItem &item)
    {
        auto *tabs = static_cast<QTabWidget *>(Place(item.control));
        for (size_t i = 0; i + 1 < item.items.size(); i += 2) {
            // The page has no parent until addTab() takes it over.
            auto *page = new QWidget;
            FillPage(page, item.items[i + 1]);
            tabs->addTab(page, item.items[i].text);
        }
        return tabs;
    }

    // The widget of a part that is one, otherwise nothing.
    QWidget *BuildWidget(const LayoutItem &item)
    {
        QWidget *widget = MakeWidget(item);
        // What is not noted here gets hidden by BuildLayout() if it is a child of the host.
        if (widget)
            m_placed << widget;
        return widget;
    }

    QWidget *MakeWidget(const LayoutItem &item)
    {
        switch (item.kind) {
        case LayoutItem::Kind::Control: return Place(item.control);
        case LayoutItem::Kind::Text: return new QLabel(item.text, m_host);
        case LayoutItem::Kind::Group: return BuildGroup(item);
        case LayoutItem::Kind::Tabs: return BuildTabs(item);
        default: return nullptr;
        }
    }

    void Name(QLabel *caption, const QList<QWidget *> &controls)
    {
        if (controls.isEmpty())
            return;
        // The caption's shortcut leads to the first control, while its visibility depends on all
        // that are given.
        caption->setBuddy(controls.front());
        new CaptionFollower(caption, controls);
    }

    QLayout *BuildBox(const LayoutItem &item, QBoxLayout *box)
    {
        box->setSpacing(spacing);
        QLabel *caption = nullptr;
        for (const LayoutItem &part : item.items) {
            const qsizetype before = m_order.size();
            if (part.kind == LayoutItem::Kind::Stretch)
                box->addStretch(part.fill);
            else if (part.kind == LayoutItem::Kind::Space)
                box->addSpacing(part.size);
            else if (QWidget *widget = BuildWidget(part))
                box->addWidget(widget, part.fill);
            else
                box->addLayout(Build(part), part.fill);
            // A caption names the first control of the part right after it. In a row of "From", a,
            // "to", b the captions go with a and b. A gap, a stretch or a second control in
            // between ends the link.
            if (caption && m_order.size() > before)
                Name(caption, {m_order[before]});
            caption = part.kind == LayoutItem::Kind::Text
                          ? qobject_cast<QLabel *>(box->itemAt(box->count() - 1)->widget())
                          : nullptr;
        }
        return box;
    }

    void PlaceInGrid(QGridLayout *grid, const LayoutItem &part, int row, int column)
    {
        if (QWidget *widget = BuildWidget(part))
            grid->addWidget(widget, row, column, 1, part.span);
        else if (part.kind != LayoutItem::Kind::Stretch && part.kind != LayoutItem::Kind::Space)
            grid->addLayout(Build(part), row, column, 1, part.span);
    }

    QLayout *BuildFields(const LayoutItem &item)
    {
        auto *grid = new QGridLayout;
        grid->setHorizontalSpacing(12);
        grid->setVerticalSpacing(spacing);
        grid->setColumnStretch(1, 1);
        for (size_t i = 0; i + 1 < item.items.size(); i += 2) {
            const int row = int(i / 2);
            auto *caption = new QLabel(item.items[i].text, m_host);
            // This label is not made by BuildWidget(), so it has to be noted here, or it would be
            // hidden at the end.
            m_placed << caption;
            const qsizetype before = m_order.size();
            PlaceInGrid(grid, item.items[i + 1], row, 1);
            // All controls of the field, not just the first: its caption stays as long as one of
            // them is shown.
            const QList<QWidget *> controls = m_order.mid(before);
            // Beside an editor or a list of many lines, a centred caption would stand far from the
            // first line.
            const bool tall = !controls.isEmpty() && IsTall(controls.front());
            grid->addWidget(caption, row, 0, tall ? Qt::AlignTop : Qt::AlignVCenter);
            grid->setRowStretch(row, item.items[i + 1].fill);
            Name(caption, controls);
        }
        return grid;
    }

    QLayout *BuildGrid(const LayoutItem &item)
    {
        auto *grid = new QGridLayout;
        grid->setSpacing(spacing);
        for (size_t row = 0; row < item.items.size(); ++row) {
            int column = 0;
            QLabel *caption = nullptr;
            for (const LayoutItem &part : item.items[row].items) {
                const qsizetype before = m_order.size();
                PlaceInGrid(grid, part, int(row), column);
                // A part without a share leaves the column as earlier rows have set it. A stretch
                // part puts nothing in its cell but still widens the column.
                if (part.fill)
                    grid->setColumnStretch(column, part.fill);
                if (caption && m_order.size() > before)
                    Name(caption, {m_order[before]});
                // Null where the cell was left empty.
                QLayoutItem *placed = grid->itemAtPosition(int(row), column);
                caption =
                    part.kind == LayoutItem::Kind::Text && placed ? qobject_cast<QLabel *>(placed->widget()) : nullptr;
                // A part that spans two columns from column 0 puts the next one in column 2.
                column += part.span;
            }
        }
        return grid;
    }

    QWidget *m_host;
    QList<QWidget *> m_order;
    QSet<QWidget *> m_placed;
};

}  // namespace

// Qt orders only what takes the focus itself, and a label or a panel in between would break the order. A panel counts
// with its controls, in the order that they have among themselves.
static QList<QWidget *> TabStops(QWidget *control)
{
    // A scroll area takes the focus itself, but what counts are the controls in it.
    if (control->focusPolicy() != Qt::NoFocus && !qobject_cast<QScrollArea *>(control))
        return {control};
    QList<QWidget *> stops;
    const QWidget *window = control->window();
    // The focus chain is a ring, so the walk ends when it is back at the window. The control must
    // already be in that window.
    for (QWidget *next = window->nextInFocusChain(); next != window; next = next->nextInFocusChain()) {
        // A widget with a focus proxy hands the focus on, and the proxy is a stop of its own if it
        // lies in the panel.
        if (control->isAncestorOf(next) && next->focusPolicy() != Qt::NoFocus && !next->focusProxy())
            stops << next;
    }
    return stops;
}

void BuildLayout(QWidget *host, const LayoutItem &picture)
{
    Builder builder(host);
    QLayout *layout = builder.Build(picture);
    layout->setContentsMargins(margin, margin, margin, margin);
    // Makes the controls children of the host or of their pages. TabStops() needs this, as it
    // searches by window and ancestor.
    host->setLayout(layout);

    QList<QWidget *> order;
    for (QWidget *control : builder.Order())
        order << TabStops(control);
    // The window marks where the ring of controls begins and ends. Qt leaves it in the middle unless it takes the
    // focus.
    QWidget *window = host->window();
    const Qt::FocusPolicy policy = window->focusPolicy();
    window->setFocusPolicy(Qt::StrongFocus);
    // Links neighbours in pairs: a to b, then b to c. Each step builds on the one before, so they
    // must go from front to back.
    for (qsizetype i = 1; i < order.size(); ++i)
        QWidget::setTabOrder(order[i - 1], order[i]);
    window->setFocusPolicy(policy);

    // A child that the picture leaves out has no place in the layout and would lie over the
    // others. Windows of their own, such as dialogs, are left alone.
    for (QObject *child : host->children()) {
        auto *widget = qobject_cast<QWidget *>(child);
        if (widget && !widget->isWindow() && !builder.HasPlaced(widget))
            widget->hide();
    }
}
