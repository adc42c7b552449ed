#pragma once

#include "platform/paper/printer.h"
#include "printing/template/templatekind.h"

#include <QList>
#include <QRectF>

#include <array>

// A print template as a value: its sheet, its six zones and the items on them. Lengths are millimetres; the widths of
// lines are 1/96 inch.

// In the order of a page. Page is the sheet inside its margins, behind all others.
enum class TZone { PageHeader, Title, ColumnHeader, Detail, Summary, PageFooter, Page };
constexpr std::array BandZones = {TZone::PageHeader, TZone::Title,   TZone::ColumnHeader,
                                  TZone::Detail,     TZone::Summary, TZone::PageFooter};

constexpr int QrCodeField = 2000;
constexpr int AtcudField = 2001;
// Fields for documents of several pages. Their owner is asked with each row, and the renderer shows the answer for the
// last row of the page before (BroughtForward, Continuation) or of a page that another one follows (CarriedForward).
constexpr int BroughtForwardField = 2002;
constexpr int CarriedForwardField = 2003;
constexpr int ContinuationField = 2004;
// These two stand in no template, but its owner is asked. What to print before the company's tax number.
constexpr int IssuerCountryField = 2005;
// Anything, where a row only says what the next ones are, although it has a number.
constexpr int HeadingField = 2006;
// Texts in this font are printed as Code 39; no such font need be installed.
constexpr char BarcodeFont[] = "C39HRP24DMTT";

// Tickets are a grid of characters on a roll.
constexpr double TicketRowHeight = 4;
constexpr double TicketColumnWidth = 1.4;

struct TTemplateItem
{
    enum Sizing {
        Fixed,
        Automatic,  // as large as its text or picture
        Flowing,    // keeps its width and is as high as its content, or vanishes; what stands under it follows
    };
    enum Shape { Ellipse, Rectangle, HorizontalLine, VerticalLine, LeftAndRight, TopAndBottom };
    enum Fill { NoFill, SolidFill, Cross, DiagonalCross, Rising, Falling, Horizontal, Vertical };
    enum Contour { NoContour, SolidContour, Dashes, DashDot, DashDotDot, Dots, InsideFrame };
    static constexpr int InFront = 999999;

    int id = 0;  // 0 until it is stored
    // "T." text, "I." picture, "F." shape, "CC" "CN" "CI" a field, "E" and a datum of the company ("EI" its logo),
    // "D" and a value of the system ("DX" the text that is asked when printing).
    QString code = "T.";
    TZone zone = TZone::Detail;
    bool active = true;
    int order = 0;    // higher stands in front
    QRectF box = {};  // from the corner of its zone
    QString description = {};
    int fieldId = 0;
    int characters = 0;  // of the field; on tickets its width
    Sizing sizing = Automatic;
    Qt::Alignment alignment = Qt::AlignLeft;  // or AlignHCenter, AlignRight
    Qt::Edges frame = {};
    QColor color = Qt::black;       // of letters or contour
    QColor background = Qt::white;  // a shape's fill; behind a text white is none

    // Of "T." it replaces the description. Of other texts it is a caption, printed only together with a value: before
    // it, above it when it ends in a line break, at the left of the box when it ends in a tab. Unless the caption
    // stands above it, a number that is zero counts as no value.
    QString text = {};
    QString fontName = "Arial";
    int fontSize = 10;
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;

    QByteArray picture = {};
    bool stretch = false;
    bool center = false;

    Shape shape = Rectangle;
    Fill fill = NoFill;
    Contour contour = SolidContour;
    int lineWidth = 1;

    bool IsPicture() const { return code == "I." || code == "EI" || code == "CI"; }
    bool IsShape() const { return code == "F."; }
    bool IsText() const { return !IsPicture() && !IsShape(); }
    bool IsField() const { return code.startsWith('C'); }

    bool operator==(const TTemplateItem &) const = default;
};

struct TTemplateFrame
{
    Qt::Edges sides = {};
    QColor color = Qt::black;
    int width = 1;

    bool operator==(const TTemplateFrame &) const = default;
};

struct TTemplateZone
{
    double height = 0;  // 0: the zone is not there
    QColor color = Qt::white;
    TTemplateFrame frame = {};

    bool operator==(const TTemplateZone &) const = default;
};

// The language of a receipt printer. Text is for those that know none: no pictures, no accents.
enum class TTicketMode { Text, Citizen, Epson, Star, Seiko };

struct TTemplate
{
    enum State { Active, Inactive, Retired };   // a retired one cannot be made active again
    static constexpr int DefaultsCompany = -1;  // holds the program's own templates
    static constexpr int A4 = 9;
    static constexpr int OwnPaper = 27;

    int id = 0;  // 0 until it is stored
    int company = 0;
    TTemplateKind kind = TTemplateKind::Document;
    int subType = 0;
    quint32 group = 0;
    int order = 0;
    QString description = {};
    State state = Active;
    bool editable = true;
    QString validationCode = {};
    bool codeRecomputed = false;  // by the conversion of older data

    QString printer = {};  // empty: the default one
    int copies = 0;        // 0 prints one too
    bool preview = true;
    int chained = 0;  // the template that is printed after this one

    // Of sheets.
    int paper = A4;  // an index of TemplatePapers, or OwnPaper
    bool landscape = false;
    int outputBin = 0;  // an index of TemplateBins

    // Of tickets.
    TTicketMode ticketMode = TTicketMode::Text;
    bool openDrawer = false;
    bool cutPaper = false;
    bool lineBreaks = false;

    QMarginsF margins = {10, 10, 10, 15};
    int columns = 1;
    double columnSpacing = 0;
    TTemplateFrame frame = {};
    bool headerOnFirstPage = true;
    bool footerOnMiddlePages = true;
    bool footerOnLastPage = true;
    std::array<TTemplateZone, BandZones.size()> zones = {};
    QList<TTemplateItem> items = {};

    // Not for TZone::Page, which has no settings of its own.
    TTemplateZone &Zone(TZone zone) { return zones.at(size_t(zone)); }
    const TTemplateZone &Zone(TZone zone) const { return zones.at(size_t(zone)); }
    // Whether an active item shows that field, or has that code.
    bool ShowsField(int fieldId) const;
    bool Shows(const QString &code) const;
    // The active items of a zone, from back to front.
    QList<const TTemplateItem *> PrintedItems(TZone zone) const;

    bool operator==(const TTemplate &) const = default;
};

// How far from the left of its room something stands that leaves so much of it spare.
template <typename T>
constexpr T AlignedIndent(Qt::Alignment alignment, T spare)
{
    return alignment & Qt::AlignRight ? spare : alignment & Qt::AlignHCenter ? spare / 2 : 0;
}

// Names for the user, by their stored index.
QStringList TemplatePapers();
QStringList TemplateBins();
// The sheet as the report engine wants it. PVC cards have their own size, tickets the width of the roll.
TPageSetup TemplatePage(const TTemplate &printed);
// The printer and its tray.
TPrinterSettings TemplatePrinter(const TTemplate &printed);
TReportFrame ReportFrame(const TTemplateFrame &frame);
