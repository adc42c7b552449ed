/*
 * Stores templates in a test database and loads them again, comparing whole objects. Unusual
 * supplies a template that departs from the defaults in many places, so that a field lost on the
 * way shows up as a difference. The second test builds on the same template: it takes a
 * fingerprint, changes one thing, stores the result and asks whether the template still counts as
 * validated.
 */
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

// As little as possible is what a new one has.
static TTemplate Unusual()
{
    TTemplate sheet{.company = 1,
                    .subType = 4,
                    .group = 4000000000u,
                    .description = "Devolução",
                    .state = TTemplate::Retired,
                    .printer = "Balcão",
                    .copies = 2,
                    .preview = false,
                    .paper = 11,
                    .landscape = true,
                    .outputBin = 9,
                    .margins = {1, 2.5, 3, 4},
                    .frame = {Qt::TopEdge | Qt::RightEdge, QColor(0x12, 0x34, 0x56), 3}};
    sheet.Zone(TZone::Summary) = {33.3, Qt::yellow, {Qt::BottomEdge}};
    // The picture has a zero byte in the middle and is given with its length, or it would end
    // there. The last text is 40,000 characters long, to show that long texts are not cut.
    sheet.items = {
        {.zone = TZone::Page,
         .box = {1.25, 2, 30, 4},
         .alignment = Qt::AlignRight,
         .text = "1 €\r\nÀ vista",
         .bold = true},
        {.code = "I.", .sizing = TTemplateItem::Flowing, .picture = QByteArray("\x89\0\xff", 3), .center = true},
        {.code = "F.", .shape = TTemplateItem::LeftAndRight, .fill = TTemplateItem::Rising, .lineWidth = 4},
        {.text = QString(40'000, 'x')},
    };
    return sheet;
}

TEST(TemplateStore, GivesBackWhatWasStoredAndCopiesApart)
{
    const TTestDatabase database;
    TTemplate sheet = Unusual();
    // Storing fills in the ids of the template and its items, which the lines below use.
    StoreTemplate(sheet);
    EXPECT_TRUE(LoadTemplate(sheet.id) == sheet);
    // The colour 12 34 56 is stored with blue first, as $00563412, and yellow by its name. The
    // group is above the range of a signed 32-bit number and has to come back unchanged.
    EXPECT_EQ(*TDatabase::Main().Row("SELECT CIC_GRUPO, CIC_MOLDURA_COR, CIC_SM_COR FROM CONFIG_IMPR_CAB"),
              (QVariantList{"4000000000", "$00563412", "clYellow"}));

    TTemplate ticket{
        .kind = TTemplateKind::Ticket, .chained = sheet.id, .ticketMode = TTicketMode::Star, .openDrawer = true};
    // These items still carry the ids they have in the first template. Storing has to give them
    // new ones, or the ticket would take over the rows of the sheet.
    ticket.items = sheet.items;
    StoreTemplate(ticket);
    EXPECT_GT(ticket.items.first().id, sheet.items.last().id);
    // Storing again must also delete the row of the item that is gone, or loading would bring it
    // back.
    ticket.items.removeFirst();
    StoreTemplate(ticket);
    EXPECT_TRUE(LoadTemplate(ticket.id) == ticket);
    EXPECT_EQ(*TDatabase::Main().Row("SELECT CIC_ORIENTACAO, CIC_TPPAPEL FROM CONFIG_IMPR_CAB WHERE CIC_TIPO = 'GT'"),
              (QVariantList{"K", 3}));

    TTemplate refused = sheet;
    // Too long for its column, so the database refuses it. As it is the last item, everything
    // before it must be undone too.
    refused.items.last().description = QString(300, 'x');
    EXPECT_THROW(StoreTemplate(refused), EDatabaseError);
    EXPECT_TRUE(LoadTemplate(sheet.id) == sheet);

    DeleteTemplate(sheet.id);
    EXPECT_EQ(LoadTemplate(ticket.id)->chained, 0);
    // The sheet's four items go with it, and the ticket keeps its own three. Its link to the
    // deleted sheet becomes 0.
    EXPECT_EQ(TDatabase::Main().Row("SELECT COUNT(*) FROM CONFIG_IMPR_DET")->first(), 3);
}

TEST(TemplateValidation, EndsWithAnyChangeOfWhatIsPrinted)
{
    const TTestDatabase database;
    const struct
    {
        const char *name;
        void (*change)(TTemplate &);
        // Whether the code still fits after the change. Name, owner, printer and copies do not
        // count, nor does the order in which the items are stored; whatever alters the printed
        // page does.
        bool validated;
    } cases[] = {
        {"another name, owner and type", [](TTemplate &t) { t.description = "Outro", t.company = 2, t.subType = 1; },
         true},
        {"another printer, tray and copies", [](TTemplate &t) { t.printer = "", t.outputBin = 0, t.copies = 3; }, true},
        {"items stored in another order", [](TTemplate &t) { t.items.swapItemsAt(0, 2); }, true},
        {"an item moved", [](TTemplate &t) { t.items[0].box.translate(0.1, 0); }, false},
        {"an item hidden", [](TTemplate &t) { t.items[2].active = false; }, false},
        {"another picture", [](TTemplate &t) { t.items[1].picture[2] = 1; }, false},
        {"no footer on the last page", [](TTemplate &t) { t.footerOnLastPage = false; }, false},
        {"no code", [](TTemplate &t) { t.validationCode.clear(); }, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TTemplate sheet = Unusual();
        // Taken before the change, so that the stored code belongs to the template as it was.
        sheet.validationCode = TemplateFingerprint(sheet);
        c.change(sheet);
        StoreTemplate(sheet);
        EXPECT_EQ(IsTemplateValidated(sheet.id), c.validated);
    }
}
