/*
 * Makes the templates and items that the designer adds, with starting sizes in millimetres that
 * suit the kind of template. Most items begin as NewLabel or NewPicture, and their own maker then
 * adjusts what differs; a shape is built directly. Boxes start at the corner 0, 0, so placing them
 * is left to the caller. The Set functions also keep an existing item consistent when its picture
 * or shape changes, and CheckItemPlace tells which zones refuse an item.
 */
#include "printing/designer/newparts.h"

#include "frame/start/session.h"
#include "platform/files/pictures.h"
#include "printing/designer/templatelimits.h"

// Reads made.kind, so that must be set before. Zones not named here keep the height they already
// have.
static void SetUsualSheet(TTemplate &made)
{
    const auto heights = [&made](std::initializer_list<std::pair<TZone, double>> zones) {
        for (const auto &[zone, height] : zones)
            made.Zone(zone).height = height;
    };
    using enum TZone;
    switch (made.kind) {
    case TTemplateKind::Labels:
        made.margins = {5, 8, 5, 12};
        made.columns = 5;
        heights({{Detail, 20}});
        break;
    case TTemplateKind::Cards:
        made.margins = {20, 10, 20, 10};
        made.columns = 2;
        heights({{Detail, 55}});
        break;
    case TTemplateKind::Document:
        made.margins = {10, 10, 10, 15};
        heights({{PageHeader, 73}, {ColumnHeader, 5}, {Detail, 4}, {Summary, 45}, {PageFooter, 10}});
        break;
    case TTemplateKind::PvcCards:
        made.paper = TTemplate::OwnPaper;
        made.margins = {10, 10, 10, 10};
        heights({{Title, 54}, {Summary, 54}});
        break;
    case TTemplateKind::Ticket:
        made.margins = {6, 10, 6, 6};
        made.openDrawer = made.cutPaper = true;
        heights({{Title, 52}, {ColumnHeader, 4}, {Detail, 4}, {Summary, 52}});
        break;
    }
}

TTemplate NewTemplate(TTemplateKind kind, quint32 group, int subType, const QString &description)
{
    TTemplate made{.company = CurrentCompanyId(), .kind = kind, .subType = subType, .group = group};
    // A description of nothing but blanks counts as none and gets the usual name.
    made.description =
        description.trimmed().isEmpty() ? "Nova Configuração" : description.left(TemplateLimits::Description);
    SetUsualSheet(made);
    return made;
}

// Works on its own copy, so the caller's template is untouched. The id and order go back to 0,
// lest the copy carry those of the original, and it is active and editable whatever the original
// was.
TTemplate CopyOfTemplate(TTemplate original, int subType)
{
    original.id = 0;
    original.order = 0;
    original.subType = subType;
    original.editable = true;
    original.state = TTemplate::Active;
    // The cut comes after the suffix is added, so a name already at the limit loses the suffix and
    // stays as it was.
    original.description = (original.description + " (Cópia)").left(TemplateLimits::Description);
    return original;
}

static TTemplateItem NewLabel(const TItemPlace &place, const QString &code, const QString &description)
{
    constexpr QSizeF OnSheets(40, 4);
    constexpr QSizeF OnTickets(19.6, 3.4);
    TTemplateItem item{.code = code, .zone = place.zone, .box = {{}, OnSheets}};
    item.description = description.left(TemplateLimits::ItemDescription);
    if (place.kind == TTemplateKind::Ticket) {
        item.fontName = "Courier New";
        item.fontSize = 7;
        item.box.setSize(OnTickets);
    }
    return item;
}

static TTemplateItem NewPicture(const TItemPlace &place, const QString &code, const QString &description)
{
    // The tax authority wants a QR code of 30 mm, and the picture includes its white margin.
    constexpr QSizeF Square(35, 35);
    return {.code = code,
            .zone = place.zone,
            .box = {{}, Square},
            .description = description,
            .sizing = TTemplateItem::Fixed,
            .stretch = true};
}

TTemplateItem NewTextItem(const TItemPlace &place, const QString &text)
{
    // An empty text becomes one blank, so the item does not start with an empty description.
    return NewLabel(place, "T.", text.isEmpty() ? " " : text);
}

TTemplateItem NewFieldItem(const TItemPlace &place, const TTemplateField &field)
{
    const bool ticket = place.kind == TTemplateKind::Ticket;
    const QString code = "C" + field.kind.left(1);
    const QString description = "<" + field.caption + ">";
    TTemplateItem item = code == "CI" ? NewPicture(place, code, description) : NewLabel(place, code, description);
    item.fieldId = field.fieldId;
    item.characters = field.size;
    // Asked before the kind, so this field gets its own fixed width and centring even if its code
    // is "CN".
    if (field.fieldId == AtcudField) {
        item.sizing = TTemplateItem::Fixed;
        item.alignment = Qt::AlignHCenter;
        item.box.setWidth(ticket ? 50 : 70);
    } else if (code == "CN") {
        constexpr double DigitWidth = 1.8;
        constexpr int MostDigits = 28;
        item.sizing = TTemplateItem::Fixed;
        item.alignment = Qt::AlignRight;
        // On a sheet a field of 12 digits is 12 * 1.8 = 21.6 wide, and one of 40 is counted as 28,
        // which gives 50.4. Without a size the width of the label stays.
        if (field.size > 0)
            item.box.setWidth(std::min(field.size, MostDigits) * (ticket ? TicketColumnWidth : DigitWidth));
    }
    return item;
}

TTemplateItem NewKnownItem(const TItemPlace &place, const TKnownValue &value)
{
    // Codes that begin with E belong to the company and say so: "<Empresa: ...>".
    const QString description = (value.code.startsWith('E') ? "<Empresa: " : "<") + value.caption + ">";
    return value.code == "EI" ? NewPicture(place, value.code, description) : NewLabel(place, value.code, description);
}

static QString ShapeDescription(TTemplateItem::Shape shape)
{
    // The shape is used as an index, so its value must be within the captions.
    return "<Forma: " + ShapeCaptions().at(shape) + ">";
}

TTemplateItem NewShapeItem(const TItemPlace &place, TTemplateItem::Shape shape)
{
    return {.code = "F.",
            .zone = place.zone,
            .box = {0, 0, 20, 20},
            .description = ShapeDescription(shape),
            .sizing = TTemplateItem::Fixed,
            .shape = shape};
}

TTemplateItem NewPictureItem(const TItemPlace &place, const QImage &picture)
{
    // A photograph in the size of its pixels would cover the sheet.
    constexpr double LongestSide = 60;
    TTemplateItem item = NewPicture(place, "I.", "<Imagem>");
    // Turns pixels into millimetres. A picture of 160 by 90 is scaled to 60 by 33.75, while one
    // within 60 both ways keeps its size.
    QSizeF size = picture.size() / Mm(1);
    if (std::max(size.width(), size.height()) > LongestSide)
        size.scale(LongestSide, LongestSide, Qt::KeepAspectRatio);
    // Only the width is set, and at least 1, so that a very narrow picture does not vanish.
    // SetItemPicture needs it to work out the height.
    item.box.setWidth(std::max(1.0, std::round(size.width())));
    SetItemPicture(item, picture);
    return item;
}

void SetItemPicture(TTemplateItem &item, const QImage &picture)
{
    constexpr qsizetype LargestLossless = 512 << 10;
    // PNG comes first because it loses nothing. If that takes more than 512 KB the picture is
    // written again as JPG, which is smaller for photographs but keeps no transparency.
    item.picture = WritePicture(picture, "PNG", TemplateLimits::PictureSide);
    if (item.picture.size() > LargestLossless)
        item.picture = WritePicture(picture, "JPG", TemplateLimits::PictureSide);
    // Keeps the width and fits the height to the picture, in tenths: at a width of 35, 800 by 300
    // pixels give 13.125, rounded to 13.1. The picture must not be null, as its width is the
    // divisor.
    const double height = std::round(10 * item.box.width() * picture.height() / picture.width()) / 10;
    // For extremely long or flat pictures the limits win over the proportions.
    item.box.setHeight(std::clamp(height, 1.0, TemplateLimits::Length));
}

void SetItemShape(TTemplateItem &item, TTemplateItem::Shape shape)
{
    // Renames the item only while it still bears the automatic name of its old shape, so a
    // description typed by the user survives. The comparison needs the old shape and must come
    // before it is replaced.
    if (item.description == ShapeDescription(item.shape))
        item.description = ShapeDescription(shape);
    item.shape = shape;
}

// Only the QR code and the ATCUD are bound to certain zones. An empty verdict accepts the item,
// and kinds other than tickets and documents have no rule here.
TVerdict CheckItemPlace(const TTemplateItem &item, const TItemPlace &place)
{
    if (!IsQrCodeItem(item) && !IsAtcudItem(item))
        return {};
    if (place.kind == TTemplateKind::Ticket && place.zone != TZone::Title && place.zone != TZone::Summary)
        return TRefusal{"Este campo só pode ser adicionado ao Cabeçalho ou Sumário."};
    if (place.kind == TTemplateKind::Document && place.zone != TZone::PageHeader && place.zone != TZone::PageFooter)
        return TRefusal{"Este campo só pode ser adicionado ao Cabeçalho ou Rodapé."};
    return {};
}
