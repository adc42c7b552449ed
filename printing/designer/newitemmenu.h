#pragma once

#include "printing/designer/newparts.h"

#include <QMenu>

// Everything that can be put on a template of this design.
class TNewItemMenu : public QMenu
{
    Q_OBJECT

public:
    // Makes the chosen item for a place, and may ask the user; nothing when he gives up.
    using TMaker = std::function<std::optional<TTemplateItem>(const TItemPlace &)>;

    TNewItemMenu(const TTemplateDesign &design, QWidget *owner);

Q_SIGNALS:
    void ItemChosen(const TNewItemMenu::TMaker &make);

private:
    void Offer(QMenu *menu, const QString &caption, const QString &name, const TMaker &make);
    void OfferText();
    void OfferFields(const TTemplateDesign &design);
    void OfferPictures();
    void OfferShapes();
    void OfferKnownValues(const QString &caption, const QList<TKnownValue> &values);

    const bool m_ticket;
};
