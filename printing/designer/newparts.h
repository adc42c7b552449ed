#pragma once

#include "frame/ask.h"
#include "printing/designer/designwords.h"
#include "printing/templates.h"

// Templates and items as the designer first makes them.

// Empty, for the current company.
TTemplate NewTemplate(TTemplateKind kind, quint32 group, int subType, const QString &description);
// Active and editable, whatever the original is.
TTemplate CopyOfTemplate(TTemplate original, int subType);

// Where an item is added.
struct TItemPlace
{
    TTemplateKind kind;
    TZone zone;
};
TTemplateItem NewTextItem(const TItemPlace &place, const QString &text);
TTemplateItem NewFieldItem(const TItemPlace &place, const TTemplateField &field);
TTemplateItem NewKnownItem(const TItemPlace &place, const TKnownValue &value);
TTemplateItem NewShapeItem(const TItemPlace &place, TTemplateItem::Shape shape);
TTemplateItem NewPictureItem(const TItemPlace &place, const QImage &picture);

// The item keeps its width and takes the proportions of the picture.
void SetItemPicture(TTemplateItem &item, const QImage &picture);
// A description that only names the shape follows it.
void SetItemShape(TTemplateItem &item, TTemplateItem::Shape shape);

inline bool IsQrCodeItem(const TTemplateItem &item)
{
    return item.IsField() && item.fieldId == QrCodeField;
}

inline bool IsAtcudItem(const TTemplateItem &item)
{
    return item.IsField() && item.fieldId == AtcudField;
}

// The QR code and the ATCUD belong only into zones that are printed on every page.
TVerdict CheckItemPlace(const TTemplateItem &item, const TItemPlace &place);
