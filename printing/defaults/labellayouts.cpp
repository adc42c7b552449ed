/*
 * Describes sheets of self-adhesive labels, three across on A4. Sheet works out margins and gaps
 * from the number and height of the rows, Item turns a field and a box into a template item, and
 * the public functions fill the detail zone with one label. The address labels for clients and
 * suppliers differ only in their field numbers. Boxes are in millimetres within one label.
 */
#include "printing/defaults/labellayouts.h"

#include "printing/fields/postalline.h"

namespace {

struct TLabelField
{
    int id;
    const char *caption;
};

constexpr double LabelWidth = 63.5;
constexpr double Padding = 4;
constexpr double TextWidth = LabelWidth - 2 * Padding;

// Three across, in the middle of the sheet.
TTemplate Sheet(const QString &description, int rows, double height)
{
    constexpr double Gap = 2.5;
    // What three labels and two gaps leave of the paper goes half to each side: (210 - 190.5 - 5)
    // / 2 = 7.25. In height, seven rows of 38.1 leave 15.15 above, eight of 33.9 leave 12.9.
    const double side = (210 - 3 * LabelWidth - 2 * Gap) / 2;
    const double top = (297 - rows * height) / 2;
    // The last row must fit whatever the rounding of the paper's size.
    TTemplate sheet{.kind = TTemplateKind::Labels,
                    .description = description,
                    .margins = {side, top, side, top - 2},
                    .columns = 3,
                    .columnSpacing = Gap};
    sheet.Zone(TZone::Detail).height = height;
    return sheet;
}

TTemplateItem Item(const TLabelField &field, const QRectF &box, int fontSize, bool bold = false)
{
    return {.code = "CC",
            .box = box,
            .description = QString("<%1>").arg(field.caption),
            .fieldId = field.id,
            .sizing = TTemplateItem::Fixed,
            .fontSize = fontSize,
            .bold = bold};
}

TTemplate AddressLabels(int name, int street, int country)
{
    constexpr double Line = 4.1;
    TTemplate sheet = Sheet("Endereços, 21 por folha (63,5 x 38,1 mm)", 7, 38.1);
    const TLabelField lines[] = {
        {name, "Nome"}, {street, "Morada"}, {PostalLineField, "Código Postal e Localidade"}, {country, "País"}};
    for (const TLabelField &line : lines) {
        // The number of items already added is the index of the line, so the tops run 5.5, 9.6,
        // 13.7 and 17.8.
        sheet.items << Item(line, {Padding, 5.5 + Line * double(sheet.items.size()), TextWidth, Line}, 9,
                            line.id == name);
        sheet.items.last().sizing = TTemplateItem::Flowing;
    }
    return sheet;
}

}  // namespace

TTemplate ClientLabels()
{
    return AddressLabels(21, 18, 32);
}

TTemplate SupplierLabels()
{
    return AddressLabels(14, 12, 26);
}

TTemplate ArticleLabels()
{
    TTemplate sheet = Sheet("Artigos, 24 por folha (63,5 x 33,9 mm)", 8, 33.9);
    TTemplateItem price = Item({ShelfPriceField, ShelfPriceCaption}, {27, 10.6, TextWidth - 27.5, 6.5}, 16, true);
    // Placed from the price's box, so the price is made first: that ends at 27 + 28 = 55, and
    // after 1 mm the sign ends at 59.5, the right edge of the text.
    TTemplateItem currency = Item({}, {price.box.right() + 1, price.box.top(), 3.5, 6.5}, 16);
    currency.code = "T.";
    currency.description = "€";
    price.code = "CN";
    price.alignment = Qt::AlignRight;
    TTemplateItem bars = Item({21, "Referênc.Cód.Barras"}, {Padding, 18.5, TextWidth, 13}, 28);
    bars.fontName = BarcodeFont;
    bars.alignment = Qt::AlignHCenter;
    sheet.items = {Item({9, "Descrição"}, {Padding, 3, TextWidth, 7.4}, 9, true),
                   Item({23, "Referênc.Interna"}, {Padding, 13.2, 22, 3.5}, 8), price, currency, bars};
    return sheet;
}
