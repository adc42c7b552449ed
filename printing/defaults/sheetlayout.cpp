/*
 * Lays out a document form as an A4 template by putting items into the zones of the page. A TStack
 * holds a column and a cursor in it, and raises its zone to the lowest item it has put.
 * TSheetLayout starts stacks side by side from the same top, then reads the zone's height to start
 * what must lie below the longest of them. The order of the calls in Build is therefore part of
 * the layout: whatever is placed by a zone's height needs the earlier sections done.
 */
#include "printing/defaults/documentform.h"

// A4, in one typeface whose digits are all equally wide, with rules instead of grounds: it copies well and spares
// toner. Everything stands flush with the margins or with the right-hand column.

namespace {

// Side margins of 15 mm leave 180 of the 210. The left part ends at 98 and the right one runs from
// 110 to 180, with 12 mm free between them.
constexpr double Width = 180;
constexpr double RightColumn = 110;
constexpr double LeftWidth = 98;
constexpr double RightWidth = Width - RightColumn;

constexpr QRgb Ink = 0x1b2330;
constexpr QRgb Grey = 0x5f656e;
constexpr QRgb Accent = 0x17406d;
constexpr QRgb Hairline = 0xd5dae1;
constexpr QRgb Warning = 0xb3261e;

struct TStyle
{
    int size;
    double height;  // of a line, with the air under it
    QRgb color = Ink;
    bool bold = false;
};

constexpr TStyle Title = {20, 9.2, Accent, true};
constexpr TStyle Name = {11, 5.6, Ink, true};
constexpr TStyle GrandTotal = {12, 6.2, Accent, true};
constexpr TStyle Stamp = {12, 5.5, Warning, true};
constexpr TStyle Body = {9, 4.3};
constexpr TStyle Listed = {9, 4.9};
constexpr TStyle Small = {8, 3.8};
constexpr TStyle Quiet = {8, 3.8, Grey};
constexpr TStyle Heading = {8, 4.6, Accent, true};
constexpr TStyle Legal = {7, 3.2, Grey};

// Puts items one under the other into a column of a zone.
struct TStack
{
    // Shared by all copies of a stack, while the cursor is each copy's own.
    TTemplate &sheet;
    TZone zone;
    double left;
    double width;
    double top = 0;
    Qt::Alignment alignment = Qt::AlignLeft;

    // Beside it, from the same top.
    TStack At(double otherLeft, double otherWidth, Qt::Alignment side = Qt::AlignLeft) const
    {
        // Takes the cursor as it now stands; what goes into the new stack does not move this one.
        // The alignment is not inherited and must be passed again.
        return {sheet, zone, otherLeft, otherWidth, top, side};
    }

    TTemplateItem &Put(TTemplateItem item, double height)
    {
        item.zone = zone;
        item.box = {left, top, width, height};
        item.alignment = alignment;
        item.sizing = item.code == "T." || item.IsShape() ? TTemplateItem::Fixed : TTemplateItem::Flowing;
        top += height;
        // The longest of the stacks side by side decides, and a short one filled later does not
        // shrink the zone. Moving top by hand counts here only once something is put below it.
        sheet.Zone(zone).height = std::max(sheet.Zone(zone).height, top);
        return sheet.items.emplace_back(item);
    }

    TTemplateItem &Add(TTemplateItem item, const TStyle &style)
    {
        constexpr double CaptionAbove = 3.8;
        item.fontSize = style.size;
        item.color = style.color;
        item.bold = style.bold;
        // A caption ending in a line break stands above its value and needs 3.8 mm more: Body
        // takes 4.3 without it and 8.1 with it. The text must be set before the item comes here;
        // set on the returned item, it adds no height.
        return Put(item, style.height + (item.text.endsWith('\n') ? CaptionAbove : 0));
    }

    void Rule(QRgb color, double height)
    {
        Put({.code = "F.",
             .description = "<Forma: Linha Horizontal>",
             .color = color,
             .shape = TTemplateItem::HorizontalLine},
            height);
    }
};

class TSheetLayout
{
public:
    explicit TSheetLayout(const TDocumentForm &form) : m_form(form) {}

    TTemplate Build()
    {
        // Many inkjets print nothing on the last 14.5 mm.
        m_sheet.margins = {15, 14, 15, 15};
        AddIssuer();
        AddName();
        AddContinuation();
        AddParty();
        if (m_form.isGuide)
            AddTransport(TZone::Title);
        AddAir(TZone::Title, 5.5);
        AddColumns();
        // Totals and rates both start 5 mm down, side by side. Only after both is the summary's
        // height right for the transport below them.
        AddTotals();
        AddVatAndRemarks();
        if (!m_form.isGuide && !m_form.transport.isEmpty())
            AddTransport(TZone::Summary);
        AddAir(TZone::Summary, 2);
        AddFooter();
        return m_sheet;
    }

private:
    TStack Stack(TZone zone, double left, double width, double top = 0, Qt::Alignment alignment = Qt::AlignLeft)
    {
        return {m_sheet, zone, left, width, top, alignment};
    }

    // Grows the zone but moves no stack, so it belongs after the last item that should stand above
    // the air.
    void AddAir(TZone zone, double height) { m_sheet.Zone(zone).height += height; }

    // The ending says where the caption goes.
    TTemplateItem Field(const TFormEntry &entry, const char *ending = "") const
    {
        TTemplateItem item = m_form.Item(entry.field);
        item.text = entry.caption.isEmpty() ? QString() : entry.caption + ending;
        return item;
    }

    // The caption at the left and the value at the right.
    void AddPair(TStack &stack, const TFormEntry &entry, const TStyle &style, const TStyle &captionStyle) const
    {
        // A single item with its caption inside vanishes as a whole. An entry that always shows is
        // two items, put through copies of the stack, so the cursor of the stack itself is then
        // moved on by hand.
        if (!entry.always) {
            stack.Add(Field(entry, "\t"), style);
            return;
        }
        const double half = stack.width / 2;
        stack.At(stack.left, half).Add(TextItem(entry.caption), captionStyle);
        stack.At(stack.left + half, half, Qt::AlignRight).Add(m_form.Item(entry.field), style);
        stack.top += style.height;
    }

    void AddIssuer()
    {
        TStack logo = Stack(TZone::PageHeader, 0, 55);
        logo.Put(CompanyItem({'I', "Logo"}), 15).stretch = true;
        TStack issuer = Stack(TZone::PageHeader, 0, LeftWidth, logo.top + 2.5);
        issuer.Add(CompanyItem({'3', "Nome"}), Name);
        for (const TCompanyLine &entry : CompanyAddress)
            issuer.Add(CompanyItem(entry), Small);
    }

    void AddName()
    {
        TStack name = Stack(TZone::PageHeader, LeftWidth + 2, Width - LeftWidth - 2, 0, Qt::AlignRight);
        name.Add(Field({m_form.type}), Title);
        name.Add(Field({m_form.number, "N.º "}), Name);
        name.Add(Field({m_form.copy}), Body);
        name.Add({.code = "DP", .description = "<Nº Página / Nº Total Pág.>", .text = "Página "}, Quiet);
        if (!m_form.notice.isEmpty())
            name.Add(TextItem(m_form.notice), Small).sizing = TTemplateItem::Flowing;
        name.top += 1.5;
        name.Add(Field({m_form.cancelled}), Stamp);
    }

    // On the first page this is the air under the issuer.
    void AddContinuation()
    {
        // Unseen, and as wide as the page: both ends of the line follow whichever side above it is longer.
        TStack gap = Stack(TZone::PageHeader, 0, Width, m_sheet.Zone(TZone::PageHeader).height);
        gap.Put({.code = "F.", .description = "<Espaço>", .contour = TTemplateItem::NoContour}, 2);
        TStack line = gap.At(0, RightColumn);
        // With the 2 mm of the gap this keeps 8.5 free. The sum and the continuation start 2 mm
        // down and take 3.8, so they end at 5.8 and do not raise the header.
        AddAir(TZone::PageHeader, 6.5);
        if (m_form.broughtForward)
            AddCarriedSum(line, {m_form.broughtForward, "Transporte"});
        if (m_form.continuation)
            line.Add(Field({m_form.continuation}), Quiet).sizing = TTemplateItem::Fixed;
    }

    void AddCarriedSum(const TStack &beside, const TFormEntry &entry) const
    {
        constexpr double SumWidth = 48;
        // Starts at 132, clear of the 110 mm left to the continuation. The stack beside it stays
        // where it was, so a caller with more to add below moves it.
        TStack sum = beside.At(Width - SumWidth, SumWidth, Qt::AlignRight);
        sum.Add(Field(entry, "\t"), {Small.size, Small.height, Ink, true}).sizing = TTemplateItem::Fixed;
    }

    void AddParty()
    {
        TStack party = Stack(TZone::Title, 0, LeftWidth);
        party.Add(TextItem(m_form.partyCaption), Heading);
        if (m_form.partyName)
            party.Add(Field({m_form.partyName}), Name);
        for (const TFormEntry &entry : m_form.party)
            party.Add(Field(entry), Body);

        TStack facts = Stack(TZone::Title, RightColumn, RightWidth, 0, Qt::AlignRight);
        for (const TFormEntry &entry : m_form.facts)
            facts.Add(Field(entry, "\t"), Listed);

        TStack freeText = Stack(TZone::Title, 0, Width, m_sheet.Zone(TZone::Title).height + 2);
        freeText.Add(CompanyItem({'B', "Texto Livre Cab."}), Small);
    }

    void AddTransport(TZone zone)
    {
        TStack block = Stack(zone, 0, Width, m_sheet.Zone(zone).height + (zone == TZone::Summary ? 3 : 1));
        block.Rule(Hairline, 5);
        // There is room for two places, 47 mm each, at 0 and at 51. A third would get 51 again and
        // cover the second.
        const double placeWidth = LeftWidth / 2 - 2;
        double left = 0;
        for (const TFormEntry &place : m_form.places) {
            block.At(left, placeWidth).Add(Field(place, "\n"), Body);
            left = LeftWidth - placeWidth;
        }
        TStack facts = block.At(RightColumn, RightWidth, Qt::AlignRight);
        for (const TFormEntry &entry : m_form.transport)
            facts.Add(Field(entry, "\t"), m_form.isGuide ? Listed : TStyle{Small.size, 4.4});
    }

    void AddColumns()
    {
        constexpr double Gap = 2;
        constexpr double Padding = 1.4;
        // Starts one gap too wide, because the loop takes one off for the last column too. Widths
        // of 20, 0 and 30 leave 182 - 22 - 2 - 32 = 126, and 20 + 2 + 126 + 2 + 30 fill the 180.
        // Only one column may have width 0, since each such column gets the whole remainder.
        double spare = Width + Gap;
        for (const TFormColumn &column : m_form.columns)
            spare -= column.width + Gap;
        double left = 0;
        for (const TFormColumn &column : m_form.columns) {
            const double width = column.width > 0 ? column.width : spare;
            const Qt::Alignment side = m_form.Side(column);
            Stack(TZone::ColumnHeader, left, width, 0, side).Add(TextItem(column.caption), Heading);
            TStack cell = Stack(TZone::Detail, left, width, Padding, side);
            for (const TFieldId &field : column.fields) {
                TTemplateItem &item = cell.Add(m_form.Item(field), {Small.size, 3.3});
                // The first keeps the line's height even when it is empty.
                const bool first = &field == &column.fields.first();
                if (first)
                    item.sizing = TTemplateItem::Fixed;
                // Having a text makes a field hide its zero, so a column of one field is left
                // without.
                if (column.fields.size() > 1)
                    item.text = first ? "\t" : "+";
            }
            left += width + Gap;
        }
        AddAir(TZone::ColumnHeader, 0.6);
        // Waits for the column with the most fields to set the height: one field gives 1.4 + 3.3 +
        // 1.4 = 6.1 mm, two give 9.4.
        AddAir(TZone::Detail, Padding);
        m_sheet.Zone(TZone::ColumnHeader).frame = {Qt::BottomEdge, Accent};
        m_sheet.Zone(TZone::Detail).frame = {Qt::BottomEdge, Hairline};
    }

    void AddTotals()
    {
        TStack totals = Stack(TZone::Summary, RightColumn, RightWidth, 5, Qt::AlignRight);
        for (const TFormEntry &entry : m_form.totals)
            AddPair(totals, entry, Listed, {Listed.size, Listed.height, Grey});
        if (!m_form.total.field)
            return;
        if (!m_form.totals.isEmpty()) {
            totals.Rule(Accent, 1.6);
            totals.top += 1.4;
        }
        // Passed as an entry that always shows, so the total stands even at zero.
        AddPair(totals, {m_form.total.field, m_form.total.caption, true}, GrandTotal, GrandTotal);
        totals.Add(Field({m_form.totalInWords}), Legal);
    }

    void AddVatAndRemarks()
    {
        TStack left = Stack(TZone::Summary, 0, LeftWidth, 5);
        // The rates decide for all three columns, which lie at 0 to 18, 20 to 47 and 49 to 76. The
        // rates alone get 2.8 mm more below, and their cursor is the one that places the remarks.
        if (m_form.vat.rates.field) {
            left.At(20, 27, Qt::AlignRight).Add(Field(m_form.vat.bases, "\n"), Body);
            left.At(49, 27, Qt::AlignRight).Add(Field(m_form.vat.amounts, "\n"), Body);
            TStack rates = left.At(0, 18);
            rates.Add(Field(m_form.vat.rates, "\n"), {Body.size, Body.height + 2.8});
            left.top = rates.top;
        }
        for (const TFormEntry &entry : m_form.remarks)
            left.Add(Field(entry, "\n"), {Body.size, Body.height + 2.8});
    }

    void AddFooter()
    {
        // The symbol itself is then above the 30 mm that the law asks for; the picture includes its white margin.
        constexpr double QrSide = 35;
        constexpr double QrMargin = 1.8;
        TStack above = Stack(TZone::PageFooter, 0, Width, 1);
        if (m_form.carriedForward) {
            AddCarriedSum(above, {m_form.carriedForward, "A transportar"});
            above.top += Small.height;
        }
        above.Rule(Hairline, 1);
        // Code and texts start at 4 mm, or at 7.8 when a carried sum stands above the rule.
        const double top = above.top + 2;
        if (m_form.qrCode) {
            TStack atcud = Stack(TZone::PageFooter, Width - QrSide, QrSide, top, Qt::AlignRight);
            atcud.Add(Field({m_form.atcud}), {7, 3.2}).sizing = TTemplateItem::Fixed;
            // Starts under the atcud and reaches 181.8, which is 1.8 past the width, so that the
            // symbol inside its white margin ends flush at 180.
            TStack code = atcud.At(Width + QrMargin - QrSide, QrSide, Qt::AlignHCenter);
            TTemplateItem &picture = code.Put(Field({m_form.qrCode}), QrSide);
            picture.stretch = true;
            picture.sizing = TTemplateItem::Fixed;
        }
        // Beside a code the texts keep to 142 mm; of these the contacts take 49 and the
        // registration the 91 that remain after a gap of 2.
        TStack texts = Stack(TZone::PageFooter, 0, m_form.qrCode ? Width - QrSide - 3 : Width, top);
        if (m_form.certificate)
            texts.Add(Field({m_form.certificate}), {7, 5.2});
        texts.Add(CompanyItem({'C', "Texto Livre Rod."}), {Small.size, 5.6});
        TStack contacts = texts.At(0, LeftWidth / 2);
        for (const TCompanyLine &entry : CompanyContacts)
            contacts.Add(CompanyItem(entry), Legal);
        TStack registration = texts.At(LeftWidth / 2 + 2, texts.width - LeftWidth / 2 - 2);
        for (const TCompanyLine &entry : CompanyRegistration)
            registration.Add(CompanyItem(entry), Legal);
    }

    const TDocumentForm &m_form;
    // Build adds to it without clearing it first, so a layout object is good for one Build.
    TTemplate m_sheet;
};

}  // namespace

TTemplate OnSheet(const TDocumentForm &form)
{
    return TSheetLayout(form).Build();
}
