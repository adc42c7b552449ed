#pragma once

#include <QString>

#include <initializer_list>
#include <vector>

class QTabWidget;
class QWidget;

// The parts from which a form is laid out as a nested picture:
//
//     BuildLayout(form, Column{
//         Fields{{"Número", FNumero}, {"Validade", Row{FDe, "até", FAte}}},
//         Fill(grid),
//         Row{Stretch, btOk, btCancel},
//     });

struct StretchPart
{
};
// Room that grows and pushes its neighbours apart.
inline constexpr StretchPart Stretch;

// One part of the picture. A bare text is a caption for the control that follows it.
class LayoutItem
{
public:
    enum class Kind { Control, Text, Stretch, Space, Row, Column, Fields, Grid, Group, Tabs };

    LayoutItem(QWidget *control);
    LayoutItem(const char *text);
    LayoutItem(const QString &text);
    LayoutItem(StretchPart);

    Kind kind = Kind::Control;
    QWidget *control = nullptr;  // the tab widget of Tabs, the group box of Group when the form has its own
    QString text;
    int size = 0;  // pixels of Space, columns of one row of a Grid
    int fill = 0;  // share of the room that is left over
    int span = 1;  // columns taken in a Grid
    std::vector<LayoutItem> items;

protected:
    LayoutItem(Kind partKind, std::vector<LayoutItem> parts = {});
};

struct Row : LayoutItem
{
    Row(std::initializer_list<LayoutItem> parts) : LayoutItem(Kind::Row, parts) {}
};

struct Column : LayoutItem
{
    Column(std::initializer_list<LayoutItem> parts) : LayoutItem(Kind::Column, parts) {}
};

struct Field
{
    QString caption;
    LayoutItem item;
};

// Captions on the left, controls on the right, aligned.
struct Fields : LayoutItem
{
    Fields(std::initializer_list<Field> fields);
};

struct GridRow
{
    GridRow(std::initializer_list<LayoutItem> parts) : items(parts) {}
    std::vector<LayoutItem> items;
};

// Rows whose parts stand in common columns.
struct Grid : LayoutItem
{
    Grid(std::initializer_list<GridRow> rows);
};

// A titled group. Several parts stand below each other. With a QGroupBox of the form instead of a title, the form can
// hide it, disable it or let the user switch it.
struct Group : LayoutItem
{
    template <class... Parts>
    Group(const QString &title, const Parts &...parts) : LayoutItem(Kind::Group, {LayoutItem(parts)...})
    {
        text = title;
    }
    template <class... Parts>
    Group(QWidget *box, const Parts &...parts) : LayoutItem(Kind::Group, {LayoutItem(parts)...})
    {
        control = box;
    }
};

struct Tab
{
    QString caption;
    LayoutItem item;
};

struct Tabs : LayoutItem
{
    Tabs(QTabWidget *tabWidget, std::initializer_list<Tab> tabs);
};

// Takes the room that the other parts leave over.
LayoutItem Fill(LayoutItem item, int share = 1);
// Takes several columns of a Grid.
LayoutItem Span(int columns, LayoutItem item);
// A fixed gap.
LayoutItem Space(int pixels);

// Lays out the widget. Captions become the buddies of their controls and hide with them; the tab order follows the
// picture; children of the widget that the picture leaves out are hidden.
void BuildLayout(QWidget *host, const LayoutItem &picture);
