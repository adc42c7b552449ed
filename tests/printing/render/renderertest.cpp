/*
 * Builds templates and field values in memory, renders them and compares the outcome with exact
 * texts, positions in millimetres, pixels or bytes. The first half sends a template through Render
 * to get pages, which PageTexts and TopOf reduce to strings and distances. The ticket half places
 * its items by row and column with Cell and reads the byte stream that TicketBytes gives for the
 * same report class. One test needs a database, for the company's own data; the others get by with
 * what they build.
 */
#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "printing/render/designview.h"
#include "tests/printing/printed.h"
#include "tests/support/paths.h"
#include "tests/support/testdatabase.h"

#include <QDir>

using enum TTemplateKind;

// The id is the key under which TFieldValues holds the item's value. The code is "CC" for all of
// them; a test that needs another sets it afterwards.
static TTemplateItem Field(int id, TZone zone, const QRectF &box, TTemplateItem::Sizing sizing,
                           const QString &caption = {})
{
    return {.code = "CC", .zone = zone, .box = box, .fieldId = id, .sizing = sizing, .text = caption};
}

// A zone that is not listed gets no height here, and an item put in it is not printed, which the
// first test relies on.
static TTemplate Sheet(TTemplateKind kind, std::initializer_list<std::pair<TZone, double>> heights,
                       const QList<TTemplateItem> &items)
{
    TTemplate sheet{.kind = kind, .margins = {10, 10, 10, 10}, .items = items};
    for (const auto &[zone, height] : heights)
        sheet.Zone(zone).height = height;
    return sheet;
}

static std::shared_ptr<const TReportPages> Render(const TTemplate &printed, const TFieldValues &values)
{
    // The report is a temporary that is gone when the statement ends, so it is the shared pointer
    // that keeps the pages alive for the caller.
    return TGrlCfgDocRep(printed, values).QRConfDoc.Generate();
}

// Gives one string for each page, with its lines joined by '|' in the order in which the page
// holds them. A caption and a value that are set as separate lines therefore read "Notas|Frágil".
static QStringList PageTexts(const TReportPages &pages)
{
    QStringList texts;
    for (int page = 0; page < pages.Count(); ++page) {
        QStringList lines;
        for (const TReportLine &line : pages.Lines(page))
            lines << line.text;
        texts << lines.join('|');
    }
    return texts;
}

// Millimetres from the upper margin.
static double TopOf(const TReportPages &pages, const QString &text)
{
    // The text must have been printed, as the first match is taken without a check.
    return pages.Find(text).at(0).place.top() / Mm(1) - pages.Setup().margins.top();
}

TEST(Renderer, EachCopyCountsItsOwnPagesAndLines)
{
    // Two rows of 120 mm take 240 mm and a third would need 360, so three rows make two pages. The
    // Summary item must leave no trace, because that zone has no height.
    TTemplate sheet = Sheet(Document, {{TZone::PageHeader, 10}, {TZone::Detail, 120}, {TZone::PageFooter, 10}},
                            {{.code = "DL"},
                             {.code = "DT", .zone = TZone::PageHeader, .text = "de "},
                             {.code = "DP", .zone = TZone::PageFooter, .text = "p. "},
                             {.zone = TZone::Page, .description = "Fundo"},
                             {.zone = TZone::Summary, .description = "In a zone that is not there"}});
    sheet.copies = 2;
    // The header with "de 3" is then expected on the second page of each copy, but not on the
    // first.
    sheet.headerOnFirstPage = false;
    EXPECT_EQ(PageTexts(*Render(sheet, {.rows = 3})),
              (QStringList{"Fundo|1|2|p. 1/2", "Fundo|de 3|3|p. 2/2", "Fundo|1|2|p. 1/2", "Fundo|de 3|3|p. 2/2"}));
}

TEST(Renderer, LinesBreakAtHyphensButNotInsideADate)
{
    const TReportFont &font = TReportFont::Of(QFont("Arial", 10));
    // The room given ends inside the date, after "26-12-2". A break at any hyphen would leave
    // "26-12-" on the first line, so the date has to move down whole.
    EXPECT_EQ(font.Wrap("Guia de 26-12-2026", font.Width(u"Guia de 26-12-2")), QStringList({"Guia de", "26-12-2026"}));
    // Here the hyphen does allow a break, and it stays at the end of the first line.
    EXPECT_EQ(font.Wrap("Um guarda-chuva", font.Width(u"Um guarda-c")), QStringList({"Um guarda-", "chuva"}));
}

TEST(Renderer, OnlyItemsThatFlowMoveWhatStandsUnderThem)
{
    // Brought to millimetres, the unit in which TopOf measures.
    const double line = TReportFont::Of(QFont("Arial", 10)).LineHeight() / Mm(1);
    const struct
    {
        const char *name;
        TTemplateItem::Sizing sizing;
        QString value;
        // How far the things below are expected to move, in millimetres; a negative shift moves
        // them up. The list of three lines gives two line heights, since the box already has room
        // for the first line and the closing break opens no fourth.
        double shift;
    } cases[] = {
        {"a printed form keeps its empty places", TTemplateItem::Fixed, "", 0},
        {"and its full ones", TTemplateItem::Fixed, "um\rdois\rtrês", 0},
        {"a text that sizes itself", TTemplateItem::Automatic, "um\rdois", 0},
        {"nothing to print", TTemplateItem::Flowing, " ", -5},
        {"one line", TTemplateItem::Flowing, "um", 0},
        {"a list, whose last line break is none", TTemplateItem::Flowing, "um\r\ndois\r\ntrês\r\n", 2 * line},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // The field covers 0 to 40 mm across. "Abaixo" starts at 20, so it stands under the field
        // and has to follow it, while "Ao lado" starts at 40, just where the field ends, and has
        // to stay. "Fim" opens the next zone and shows whether the Title zone itself grew or
        // shrank.
        const TTemplate sheet = Sheet(Document, {{TZone::Title, 20}, {TZone::Summary, 10}},
                                      {Field(1, TZone::Title, {0, 0, 40, 5}, c.sizing),
                                       {.zone = TZone::Title, .box = {20, 8, 20, 5}, .description = "Abaixo"},
                                       {.zone = TZone::Title, .box = {40, 6, 20, 1}, .description = "Ao lado"},
                                       {.zone = TZone::Summary, .description = "Fim"}});
        const auto pages = Render(sheet, {{{1, {c.value}}}});
        EXPECT_NEAR(TopOf(*pages, "Ao lado"), 6, 0.01);
        EXPECT_NEAR(TopOf(*pages, "Abaixo"), 8 + c.shift, 0.01);
        // With nothing to print, the 5 mm of the field close up: "Abaixo" goes from 8 to 3 and
        // "Fim" from 20 to 15.
        EXPECT_NEAR(TopOf(*pages, "Fim"), 20 + c.shift, 0.01);
    }
}

TEST(Renderer, ACaptionComesAndGoesWithItsValue)
{
    const struct
    {
        // An empty text takes its caption away with it, and under "CN" so does an amount of zero:
        // "0,00 €" prints nothing, "0,01 €" prints both. A caption ending in a line break or a tab
        // is set as a line apart from its value.
        const char *code, *caption, *value, *printed;
    } cases[] = {
        {"CC", "Tel. ", "239", "Tel. 239"},
        {"CC", "Tel. ", "", ""},
        {"CC", "Notas\n", "Frágil", "Notas|Frágil"},
        {"CN", "Retenção\t", "0,00 €", ""},
        {"CN", "Retenção\t", "0,01 €", "Retenção|0,01 €"},
        {"CC", "Viatura\t", "AA-00-AA", "Viatura|AA-00-AA"},
    };
    for (const auto &c : cases) {
        TTemplateItem item = Field(1, TZone::Title, {0, 0, 60, 9}, TTemplateItem::Fixed, c.caption);
        item.code = c.code;
        // There is a page even when its one item prints nothing, so element 0 exists and is an
        // empty string.
        EXPECT_EQ(PageTexts(*Render(Sheet(Document, {{TZone::Title, 20}}, {item}), {{{1, {c.value}}}}))[0], c.printed);
    }
}

TEST(Renderer, WordsGiveWayWhereRoomEndsButNumbersAndCodesDoNot)
{
    // 260 characters, far more than a label of 25 mm can take in a column of 50 mm. The flowing
    // text would push the two items below it off the label if it were not cut.
    const QString street = QString("Rua Comprida ").repeated(20);
    TTemplate label = Sheet(Labels, {{TZone::Detail, 25}},
                            {Field(1, TZone::Detail, {0, 0, 50, 5}, TTemplateItem::Flowing),
                             Field(2, TZone::Detail, {0, 5, 15, 5}, TTemplateItem::Fixed),
                             Field(AtcudField, TZone::Detail, {0, 10, 15, 5}, TTemplateItem::Fixed)});
    const auto pages =
        Render(label, {{{1, {street}}, {2, {"1234567890123"}}, {AtcudField, {"ATCUD:JF8VTT7A-000123"}}}});
    // Just the end is compared, because how many lines of the street come before the "…" depends
    // on the font. The number and the code must each come out as one whole line, although their
    // boxes are 15 mm wide.
    EXPECT_TRUE(PageTexts(*pages)[0].endsWith("…|1234567890123|ATCUD:JF8VTT7A-000123"));
    EXPECT_LE(TopOf(*pages, "ATCUD"), 25 - 2) << "on the next label";
}

TEST(Renderer, APvcCardHasAPageForEachSide)
{
    // Each zone is as high as the card, so Title fills the front and Summary the back. The final 2
    // is the number of rows, one card for each person.
    const auto pages = Render(Sheet(PvcCards, {{TZone::Title, 54}, {TZone::Summary, 54}},
                                    {Field(1, TZone::Title, {5, 5, 50, 5}, TTemplateItem::Fixed),
                                     Field(2, TZone::Summary, {5, 48, 50, 5}, TTemplateItem::Fixed)}),
                              {{{1, {"Ana", "Rui"}}, {2, {"1", "2"}}}, 2});
    // Front and back of one card follow each other before the next card begins.
    EXPECT_EQ(PageTexts(*pages), (QStringList{"Ana", "1", "Rui", "2"}));
    EXPECT_NEAR(pages->PageSize().width() / Mm(1), 85.6, 0.3);
    EXPECT_NEAR(pages->PageSize().height() / Mm(1), 54, 0.3);
}

TEST(Renderer, KnowsTheCompany)
{
    const TTestDatabase database;
    SetCurrentCompanyId(1);
    UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}},
              {{"CAPITAL", 500}, {"CONSERVATORIA", "Ovar"}, {"DT_REGISTO", QDate(2001, 2, 3)}});
    // Comes after UpdateRow, so that the row it loads already has the capital, the registry and
    // the date.
    LoadCompany(1);
    const TTemplate sheet = Sheet(Document, {{TZone::Detail, 5}}, {{.code = "EA"}, {.code = "E9"}, {.code = "EJ"}});
    EXPECT_EQ(PageTexts(*Render(sheet, {}))[0], "500000000|500,00 € / Ovar / 03-02-2001");
}

TEST(Renderer, TheDesignerShowsWhatIsPrinted)
{
    TTemplate sheet =
        Sheet(Document, {{TZone::Title, 30}, {TZone::Detail, 32}, {TZone::PageFooter, 15}},
              {{.zone = TZone::Title,
                .box = {100, 4, 60, 8},
                .alignment = Qt::AlignRight,
                .frame = Qt::BottomEdge,
                .background = Qt::yellow,
                .text = "Duas\r\nlinhas",
                .fontSize = 14,
                .italic = true},
               {.zone = TZone::PageFooter, .box = {5, 5, 60, 5}, .description = "Rodapé", .underline = true}});
    sheet.frame.sides = Qt::LeftEdge | Qt::TopEdge;
    sheet.Zone(TZone::Title).color = QColor(0xeeeeff);
    // The upper row steps through eight fills on two shapes, the lower one through six shapes and
    // seven contours. The last item ends at 3 + 23 * 7 + 20 = 184 mm, and the lower row at 30 mm,
    // within the 32 mm of the Detail zone.
    for (int i = 0; i < 8; ++i) {
        sheet.items << TTemplateItem{.code = "F.",
                                     .box = {3 + 23.0 * i, 3, 20, 12},
                                     .background = Qt::red,
                                     .shape = TTemplateItem::Shape(i % 2),
                                     .fill = TTemplateItem::Fill(i)}
                    << TTemplateItem{.code = "F.",
                                     .box = {3 + 23.0 * i, 18, 20, 12},
                                     .shape = TTemplateItem::Shape(i % 6),
                                     .contour = TTemplateItem::Contour(i % 7),
                                     .lineWidth = 2};
    }
    // Both paintings get an equal canvas. A new QImage has undefined pixels, so without the white
    // fill the pictures could differ where nothing is drawn.
    const auto picture = [](const std::function<void(QPainter &)> &paint) {
        QImage page(int(Mm(210)), int(Mm(297)), QImage::Format_RGB32);
        page.fill(Qt::white);
        QPainter painter(&page);
        paint(painter);
        return page;
    };
    const auto pages = Render(sheet, {});
    const QImage printed = picture([&](QPainter &painter) { pages->Paint(painter, 0); });
    const QImage designed = picture([&](QPainter &painter) { PaintDesign(painter, sheet); });
    QDir().mkpath(BuildPath("pictures/templates"));
    // Written for the eye; no expectation reads the file.
    pages->SavePdf(BuildPath("pictures/templates/shapes.pdf"), {});
    EXPECT_TRUE(printed == designed);
    // 100 + 60 mm: the rectangle is in the template's own millimetres, without the margin.
    EXPECT_NEAR(ItemRect(sheet, sheet.items[0]).right(), 160, 0.01);
}

// ---- Tickets

static TTemplateItem Cell(int id, int row, int column, int characters, Qt::Alignment side = Qt::AlignLeft)
{
    // The box has no size, as the length of the text comes from the number of characters.
    // Right-aligned cells are given the code for amounts.
    return {.code = side == Qt::AlignRight ? "CN" : "CC",
            .box = {column * TicketColumnWidth, row * TicketRowHeight + 0.5, 0, 0},
            .fieldId = id,
            .characters = characters,
            .alignment = side};
}

TEST(Ticket, TextsKeepToTheirCells)
{
    const struct
    {
        const char *name;
        bool lineBreaks;
        QString article, amount;
        // What is expected before the cutting command. Each control character in the last name,
        // the zero byte among them, has to become one space, so that nothing in an article's name
        // can reach the printer as a command.
        QByteArray printed;
    } cases[] = {
        {"padded, without accents", false, "Pão", "1,20", "  Pao          1,20\r\n\r\n"},
        {"cut before the next item", false, "Pastel de nata morno", "1,20", "  Pastel de n  1,20\r\n\r\n"},
        {"or continued", true, "Pastel de nata morno", "1,20", "  Pastel de    1,20\r\n  nata morno\r\n\r\n"},
        {"a number takes free room", false, "Pão", "12.345,20", "  Pao     12.345,20\r\n\r\n"},
        {"or a row of its own", false, "Bolo-rei", "12.345,20", "  Bolo-rei\r\n          12.345,20\r\n\r\n"},
        {"no command passes in a name", false,
         QString::fromLatin1("A\x1bp\0\x1dV\x7f\x9b"
                             "B",
                             9),
         "", "  A p  V  B\r\n\r\n"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // The amount ends at column 13 + 6 = 19, and the article has columns 2 to 12, eleven
        // characters: "Pastel de n". The longer amount of nine characters begins at column 10,
        // which leaves a gap after "Pao" but would touch "Bolo-rei", so there it takes the next
        // row. The amount is listed first to show that the column decides the order, not the list.
        TTemplate roll = Sheet(Ticket, {{TZone::Detail, 8}}, {Cell(2, 0, 13, 6, Qt::AlignRight), Cell(1, 0, 2, 100)});
        roll.lineBreaks = c.lineBreaks;
        roll.cutPaper = true;
        const QByteArray bytes = TGrlCfgDocRep(roll, TFieldValues{{{1, {c.article}}, {2, {c.amount}}}}).TicketBytes();
        // The length is given because the command ends in a zero byte, at which a plain C string
        // would stop.
        EXPECT_EQ(bytes.toStdString(), c.printed.toStdString() + std::string("\x1dVB\0", 4));
    }
}

TEST(Ticket, EachMakeGetsItsOwnCommands)
{
    // A black square of 8 dots at the right end of 16 columns.
    QImage square(8, 8, QImage::Format_RGB32);
    square.fill(Qt::black);
    TTemplate roll =
        Sheet(Ticket, {{TZone::Detail, 8}},
              {Cell(1, 0, 0, 5), {.code = "CI", .box = {0, 4, 1, 1}, .fieldId = 2, .alignment = Qt::AlignRight}});
    roll.items[0].bold = true;
    roll.margins = {30, 0, 30, 0};
    roll.openDrawer = roll.cutPaper = true;
    roll.copies = 2;
    // One row of dots in hexadecimal: 23 empty bytes and a full one, 24 bytes or 192 dots. At 16
    // columns that is 12 dots a column, with the square in the last 8.
    const QByteArray dots = QByteArray("00").repeated(23) + "ff";
    const struct
    {
        TTicketMode mode;
        // The first part is expected at the start of the stream and the second once for each of
        // the two copies, so the drawer opens once but the paper is cut twice. In Text mode "ã"
        // goes out as a plain "a" (61), without bold or picture; the other two send it as e3.
        QByteArray once, eachCopy;
    } cases[] = {
        {TTicketMode::Text, "1b700019fa", "61 0d0a 1d564200"},
        {TTicketMode::Epson, "1b40 1b7410 1b700019fa",
         "1b4501 e3 1b4500 0d0a 1d763000 1800 0800" + dots.repeated(8) + "1d564200"},
        {TTicketMode::Star, "1b40 1b1d7420 07",
         "1b45 e3 1b46 0d0a 1b2a7252 1b2a7241 1b2a72503000 1b2a72453100" + ("62 1800" + dots).repeated(8)
             + "1b2a7242 1b6403"},
    };
    for (const auto &c : cases) {
        roll.ticketMode = c.mode;
        // The picture comes from the function, not from a value: no text is given for field 2.
        const QByteArray bytes =
            TGrlCfgDocRep(roll, TFieldValues{{{1, {"ã"}}}, 1, [&](int) { return square; }}).TicketBytes();
        // Compared as hexadecimal text, so that a failure can be read. fromHex skips the spaces in
        // the expected strings.
        EXPECT_EQ(bytes.toHex().toStdString(),
                  QByteArray::fromHex(c.once + c.eachCopy + c.eachCopy).toHex().toStdString());
    }
}
