/*
 * Builds the menu of new items once, from the design. An entry carries a function that can make
 * its item, and choosing it merely sends that function out with ItemChosen. The receiver calls it
 * with a place, and questions to the user, such as a text or a picture file, come up at that time.
 */
#include "printing/designer/newitemmenu.h"

#include "frame/dialogs/acquireimage.h"
#include "frame/forms/grlmessage.h"

TNewItemMenu::TNewItemMenu(const TTemplateDesign &design, QWidget *owner)
    : QMenu("&Novo", owner), m_ticket(design.kind == TTemplateKind::Ticket)
{
    setObjectName("mnNovoItem");
    OfferText();
    OfferFields(design);
    // Tickets are offered no pictures or shapes. OfferFields and OfferKnownValues leave out their
    // picture entries for the same kind.
    if (!m_ticket) {
        OfferPictures();
        OfferShapes();
    }
    OfferKnownValues("Diversos", SystemValues());
    OfferKnownValues("Empresa", CompanyValues());
}

void TNewItemMenu::Offer(QMenu *menu, const QString &caption, const QString &name, const TMaker &make)
{
    menu->addAction(caption, this, [this, make] { Q_EMIT ItemChosen(make); })->setObjectName(name);
}

void TNewItemMenu::OfferText()
{
    // Cancelling makes no item, while confirming an empty text does: NewTextItem turns it into a
    // blank.
    Offer(this, "Texto", "smnNovoItemT", [this](const TItemPlace &place) -> std::optional<TTemplateItem> {
        QString text;
        if (GrlInputBox("Descrição do Texto:", text, {.owner = parentWidget()}) != mrOk)
            return {};
        return NewTextItem(place, text);
    });
}

// A menu takes a single & as the mark of an Alt key, so "A & B" must be passed as "A && B" to be
// read correctly.
static QString Literal(QString caption)
{
    return caption.replace('&', "&&");
}

// Looks for the group before adding it, so fields of one group meet in one submenu even if others
// stand between them. The text compared is the escaped one, so callers must pass the caption
// through Literal.
static QMenu *Submenu(QMenu *menu, const QString &caption)
{
    for (const QAction *action : menu->actions()) {
        if (action->menu() && action->text() == caption)
            return action->menu();
    }
    return menu->addMenu(caption);
}

// A group within a group is a submenu too: a hundred fields under one would not fit on a screen.
void TNewItemMenu::OfferFields(const TTemplateDesign &design)
{
    constexpr int MostLooseTotals = 10;
    const auto totals = std::ranges::count_if(
        design.fields, [](const TTemplateField &field) { return field.caption.contains("Total "); });
    QMenu *fields = addMenu("Campo");
    for (const TTemplateField &field : design.fields) {
        // An entry without a kind is not a field but a dividing line.
        if (field.kind.isEmpty()) {
            fields->addSeparator();
        } else if (!m_ticket || field.kind != "I") {
            // With the separator ": ", "Documento: Total geral" becomes "Total geral" in the
            // submenu "Documento". If the design has 11 totals or more, it goes one level deeper,
            // into "Totais"; with 10 it stays where it is. A caption without a group stays at the
            // top.
            QStringList path = design.groupSeparator.isEmpty() ? QStringList{field.caption}
                                                               : field.caption.split(design.groupSeparator);
            const QString caption = path.takeLast();
            if (!path.isEmpty() && caption.startsWith("Total ") && totals > MostLooseTotals)
                path << "Totais";
            QMenu *menu = fields;
            for (const QString &group : std::as_const(path))
                menu = Submenu(menu, Literal(group));
            Offer(menu, Literal(caption), "smnNovoItemC" + QString::number(field.fieldId),
                  [field](const TItemPlace &place) { return NewFieldItem(place, field); });
        }
    }
    // all_of is also true for an empty menu, so "Campo" disappears when it has no fields or
    // nothing but dividing lines.
    fields->menuAction()->setVisible(!std::ranges::all_of(fields->actions(), &QAction::isSeparator));
}

void TNewItemMenu::OfferPictures()
{
    const auto from = [this](PictureSource source) {
        // The source is captured by value, because this function outlives the call that creates
        // it.
        return [this, source](const TItemPlace &place) -> std::optional<TTemplateItem> {
            const QImage picture = AcquireImage(source, parentWidget());
            if (picture.isNull())
                return {};
            return NewPictureItem(place, picture);
        };
    };
    QMenu *pictures = addMenu("Imagem");
    Offer(pictures, "&Ficheiro", "N_smnNovoItemIFich", from(PictureSource::File));
    Offer(pictures, "&Scanner ou Camera", "N_smnNovoItemIScan", from(PictureSource::Scanner));
}

void TNewItemMenu::OfferShapes()
{
    QMenu *shapes = addMenu("Forma");
    const QStringList captions = ShapeCaptions();
    // The position in the list serves as the value of the enumeration, which holds because
    // ShapeCaptions keeps that order.
    for (int shape = 0; shape < captions.size(); ++shape)
        Offer(shapes, captions[shape], "N_smnFormaTipo" + QString::number(shape),
              [shape](const TItemPlace &place) { return NewShapeItem(place, TTemplateItem::Shape(shape)); });
}

void TNewItemMenu::OfferKnownValues(const QString &caption, const QList<TKnownValue> &values)
{
    QMenu *menu = addMenu(caption);
    for (const TKnownValue &value : values) {
        // "EI" is the value that NewKnownItem makes as a picture.
        if (!m_ticket || value.code != "EI")
            Offer(menu, value.caption, "smnNovoItem" + value.code,
                  [value](const TItemPlace &place) { return NewKnownItem(place, value); });
    }
}
