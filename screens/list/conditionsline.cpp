/*
 * Names conditions on a button that may be narrower than its text: the button keeps the whole
 * text, and only the style option used for drawing gets a shortened one.
 */
#include "screens/list/conditionsline.h"

#include "frame/forms/glyphs.h"
#include "platform/text/foreign.h"

#include <QStyleOptionToolButton>

TConditionsLine::TConditionsLine(QWidget *parent) : QToolButton(parent)
{
    setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    setFocusPolicy(Qt::NoFocus);
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
    LoadResGlyph(this, "filter");
    hide();
}

void TConditionsLine::SetConditions(const QString &description)
{
    // Qt takes a single ampersand for a shortcut mark, so "A&B" is set as "A&&B".
    setText(QString(description).replace('&', "&&"));
    setToolTip(PlainHint(description + "\nMostrar todos os registos"));
    setVisible(!description.isEmpty());
}

QSize TConditionsLine::minimumSizeHint() const
{
    constexpr int Narrowest = 100;
    // Without this limit, a long description would force the window to be as wide.
    const QSize whole = QToolButton::minimumSizeHint();
    return {std::min(Narrowest, whole.width()), whole.height()};
}

void TConditionsLine::initStyleOption(QStyleOptionToolButton *option) const
{
    constexpr int Margins = 20;
    QToolButton::initStyleOption(option);
    option->text = fontMetrics().elidedText(option->text, Qt::ElideRight, width() - iconSize().width() - Margins,
                                            Qt::TextShowMnemonic);
}
