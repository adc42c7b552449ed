/*
 * Lets the user see and edit the properties of the selected items. The constructor builds the
 * layout, fills the controls and then binds each one to a getter and a setter. When the session
 * changes, ShowSession puts the values of the current item into the controls and shows or enables
 * those that suit it. An edit goes the other way: its setter reaches Apply, which runs it on the
 * selected items that Concerns admits for that control and then calls FitItemBox. The long text
 * and the picture come from dialogs but pass through Apply as well.
 */
#include "printing/designer/panels/itempanel.h"

#include "frame/dialogs/memoeditor.h"
#include "frame/forms/glyphs.h"
#include "printing/designer/newparts.h"
#include "printing/designer/surface/designgeometry.h"
#include "printing/designer/templatelimits.h"
#include "printing/render/designview.h"

#include <QFontDatabase>
#include <QLayout>
#include <QMenu>

using TItem = TTemplateItem;

// Filling must come before binding. The first entry added to an empty list, or a range that moves
// a number from 0 to 1, makes the control emit its change signal, and once bound that would count
// as an edit by the user.
TItemPanel::TItemPanel(TDesignSession &session, QWidget *parent) : TPropertyPanel(session, parent)
{
    BuildLayout();
    SetUpControls();
    Bind(edLetraTexto, &TItem::description);
    BindCaption();
    BindPlace();
    BindLetters();
    BindShape();
    BindPicture();
    connect(btTextAlt, &QToolButton::clicked, this, &TItemPanel::EditLongText);
}

// Putting the controls into groups also makes them children of pLetra, pForma and pImagem.
// Concerns relies on this parentage, so moving a control to another group changes which items it
// can edit.
void TItemPanel::BuildLayout()
{
    SetLayout(Column{
        lbItem,
        Group{
            m_properties,
            Row{Fill(edLetraTexto), btTextAlt},
            Row{Fill(edLegenda), Fill(lstLegenda)},
            Group{
                pLetra,
                Row{Fill(lstFonte, 2), Fill(spFonteTam)},
                Row{btNegrito, btItalico, btSublinhado, btRasurado, Stretch},
                Fields{{"Alinhar", pAlinhar}, {"Cor", Row{shpLetraCor, "Fundo", shpLetraFundo, Stretch}}},
            },
            Group{pForma,
                  Fields{
                      {"Tipo", lstFormaTipo},
                      {"Interior", Row{Fill(lstFormaPreench), shpFormaPreench}},
                      {"Contorno", Row{Fill(lstFormaContorno), shpFormaContorno}},
                      {"Espessura", spFormaEspes},
                  }},
            Group{pImagem, btImgCarregar, Row{btImgCentrar, btImgEsticar, Stretch}, pImgGTAlinhar},
            Group{pPosicao,
                  Fields{
                      {"Esquerda", spItemLeft},
                      {"Topo", spItemTop},
                      {"Largura", spItemWidth},
                      {"Altura", spItemHeight},
                      {"Tamanho", lstTamanho},
                      {"Carateres", spDimPrec},
                      {"Moldura", pItemFrame},
                  }},
            chkItemActiv,
        },
        Stretch,
    });
    // SetLayout sets the margins of the outer widget and of the group boxes. This plain widget is
    // neither, and margins of its own would indent the properties against lbItem.
    m_properties->layout()->setContentsMargins({});
}

void TItemPanel::SetUpControls()
{
    lbItem->setWordWrap(true);
    edLetraTexto->setMaxLength(TemplateLimits::ItemDescription);
    btTextAlt->setText("...");
    btTextAlt->setToolTip("Texto Alternativo, com várias linhas");
    edLegenda->setMaxLength(TemplateLimits::ItemDescription);
    edLegenda->setPlaceholderText("Legenda");
    edLegenda->setToolTip("Só é impressa quando há um valor.");
    // The positions 0, 1 and 2 are indexes into Endings in BindCaption, so both lists must keep
    // the same order.
    FillByPosition(lstLegenda, {"Antes", "Por cima", "Ao lado"});
    for (const auto &[button, glyph, hint] : {std::tuple{btNegrito, "bold", "Negrito"},
                                              {btItalico, "italic", "Itálico"},
                                              {btSublinhado, "underline", "Sublinhado"},
                                              {btRasurado, "strike", "Rasurado"}}) {
        button->setCheckable(true);
        button->setToolTip(hint);
        LoadResGlyph(button, glyph);
    }
    shpLetraCor->setToolTip("Cor da letra");
    shpLetraFundo->setToolTip("Cor do fundo");
    shpFormaPreench->setToolTip("Cor do interior");
    shpFormaContorno->setToolTip("Cor do contorno");

    // The caption is for the user; the data is what goes into fontName. The barcode is thus chosen
    // like any other font.
    lstFonte->addItem("<Cód.Barras C39>", BarcodeFont);
    lstFonte->setToolTip("Tipo de letra. O primeiro da lista imprime o valor como código de barras.");
    for (const QString &family : QFontDatabase::families())
        lstFonte->addItem(family, family);
    // Bind casts the position to the type of TItem::sizing, so the captions must follow the order
    // of that enum. The lists of shapes, fills and contours below depend on their enums in the
    // same way.
    FillByPosition(lstTamanho, {"Fixo", "Automático", "Altura automática"});
    lstTamanho->setToolTip(
        "Altura automática: cresce com o conteúdo, desaparece sem ele, e o que está por baixo acompanha.");
    FillByPosition(lstFormaTipo, ShapeCaptions());
    FillByPosition(lstFormaPreench, FillCaptions());
    FillByPosition(lstFormaContorno, ContourCaptions());

    spFonteTam->setRange(1, TemplateLimits::FontSize);
    spFormaEspes->setRange(1, TemplateLimits::LineWidth);
    spDimPrec->setRange(0, TemplateLimits::Characters);
    spDimPrec->setAlignment(Qt::AlignRight);
    // On a ticket the arrows move by whole rows and columns of characters, and the top takes no
    // decimals.
    if (m_ticket) {
        spItemTop->setDecimals(0);
        spItemTop->setSingleStep(TicketRowHeight);
        spItemLeft->setSingleStep(TicketColumnWidth);
        spItemWidth->setSingleStep(TicketColumnWidth);
    }

    auto *mnImgCarrega = new QMenu(this);
    mnImgCarrega->addAction("&Ficheiro", this, [this] { LoadPicture(PictureSource::File); });
    mnImgCarrega->addAction("&Scanner ou Camera", this, [this] { LoadPicture(PictureSource::Scanner); });
    btImgCarregar->setMenu(mnImgCarrega);
    // Inside a dialog, Enter in another field could otherwise press this button and open its menu.
    btImgCarregar->setAutoDefault(false);
}

// A caption's last character says where it stands.
void TItemPanel::BindCaption()
{
    // The index is the place. "Total" ends in "l", which is not found, so the -1 becomes place 0;
    // "Total\n" gives 1 and "Total\t" gives 2. To show the words, as many characters are cut off
    // as the ending has, none for place 0.
    static const QStringList Endings = {"", "\n", "\t"};
    const auto place = [](const TItem &item) { return std::max(0, int(Endings.indexOf(item.text.right(1)))); };
    const auto words = [place](const TItem &item) { return item.text.chopped(Endings[place(item)].size()); };
    // A new wording keeps the ending of the old one: "Total\n" changed to "Soma" becomes "Soma\n".
    // An emptied caption is stored without an ending, so that it counts as empty in Concerns, and
    // its place falls back to 0.
    Bind(edLegenda, words, [place](TItem &item, const QString &text) {
        item.text = text.isEmpty() ? text : text + Endings[place(item)];
    });
    // The old ending is taken off before the new one is added: "Total\n" moved to place 2 becomes
    // "Total\t".
    Bind(lstLegenda, place, [words](TItem &item, int ending) { item.text = words(item) + Endings[ending]; });
}

void TItemPanel::BindPlace()
{
    // Width and height are read from ItemRect, while left and top below come straight from the
    // box. Both need a current template.
    const auto covered = [this](const TItem &item) { return ItemRect(*m_session.Current(), item); };
    // Makes a setter out of QRectF::setWidth or setHeight. These move the right or bottom edge and
    // leave the top left corner: a rectangle at 10 that is 30 wide and gets the width 50 then ends
    // at 60. The lambdas hold copies of what they use, because they outlive this method.
    const auto resize = [this, covered](void (QRectF::*set)(qreal)) {
        return [this, covered, set](TItem &item, double length) {
            QRectF rect = covered(item);
            (rect.*set)(length);
            ResizeItem(*m_session.Current(), item, rect);
        };
    };
    // moveLeft shifts the whole box. With setLeft the right edge would stay, so a box at 10 that
    // is 30 wide, moved to 15, would shrink to 25.
    Bind(
        spItemLeft, [](const TItem &item) { return item.box.left(); },
        [](TItem &item, double left) { item.box.moveLeft(left); });
    Bind(
        spItemTop, [](const TItem &item) { return item.box.top(); },
        [](TItem &item, double top) { item.box.moveTop(top); });
    Bind(spItemWidth, [covered](const TItem &item) { return covered(item).width(); }, resize(&QRectF::setWidth));
    Bind(spItemHeight, [covered](const TItem &item) { return covered(item).height(); }, resize(&QRectF::setHeight));
    Bind(lstTamanho, &TItem::sizing);
    Bind(spDimPrec, &TItem::characters);
    Bind(pItemFrame, &TItem::frame);
    Bind(chkItemActiv, &TItem::active);
}

// Alignment, colour and background have a second control each, for pictures or shapes, bound to
// the same member. Each refresh fills both; Concerns decides which of them may change an item.
void TItemPanel::BindLetters()
{
    Bind(lstFonte, &TItem::fontName);
    Bind(spFonteTam, &TItem::fontSize);
    Bind(btNegrito, &TItem::bold);
    Bind(btItalico, &TItem::italic);
    Bind(btSublinhado, &TItem::underline);
    Bind(btRasurado, &TItem::strikeOut);
    Bind(pAlinhar, &TItem::alignment);
    Bind(shpLetraCor, &TItem::color);
    Bind(shpLetraFundo, &TItem::background);
}

void TItemPanel::BindShape()
{
    // Needs SetItemShape rather than a plain assignment, since the description may have to change
    // with the shape.
    Bind(lstFormaTipo, &TItem::shape, SetItemShape);
    // With a white background and black as the colour, choosing a hatching makes the background
    // black. Going back to no fill or a solid one leaves it black.
    Bind(lstFormaPreench, &TItem::fill, [](TItem &item, TItem::Fill fill) {
        item.fill = fill;
        // White hatching would not show.
        if (fill != TItem::NoFill && fill != TItem::SolidFill && item.background == Qt::white)
            item.background = item.color;
    });
    // An item that is already hatched keeps its hatching and takes the new colour.
    Bind(shpFormaPreench, &TItem::background, [](TItem &item, const QColor &color) {
        item.background = color;
        // Who chooses a colour wants to see it.
        if (item.fill == TItem::NoFill)
            item.fill = TItem::SolidFill;
    });
    Bind(lstFormaContorno, &TItem::contour);
    Bind(shpFormaContorno, &TItem::color);
    Bind(spFormaEspes, &TItem::lineWidth);
}

void TItemPanel::BindPicture()
{
    // Neither means anything while the item is as large as its picture.
    for (const auto &[box, flag] : {std::pair{btImgCentrar, &TItem::center}, {btImgEsticar, &TItem::stretch}}) {
        // Switching a flag on turns automatic size into fixed. Switching it off leaves the size
        // mode as it is.
        Bind(box, flag, [flag](TItem &item, bool on) {
            item.*flag = on;
            if (on && item.sizing == TItem::Automatic)
                item.sizing = TItem::Fixed;
        });
    }
    Bind(pImgGTAlinhar, &TItem::alignment);
}

// The law wants the QR code and the ATCUD plainly legible, and a receipt printer has one kind of letter.
bool TItemPanel::Concerns(const QWidget *control, const TItem &item) const
{
    const auto isOneOf = [control](std::initializer_list<const QWidget *> controls) {
        return std::ranges::count(controls, control) > 0;
    };
    // The tests run from the special to the general and the first that matches decides. A rule for
    // a single control must therefore stand above the group tests at the end, which would
    // otherwise answer for it.
    if (control == edLetraTexto)
        return item.code == "T." || item.code == "I." || item.IsShape();
    if (control == btTextAlt)
        return item.code == "T.";
    // Items with the code "T." keep their long text in the member "text", where other text items
    // keep their caption, so a caption must not be written to them. The place is stored as the
    // caption's last character and needs a caption to hang on.
    if (isOneOf({edLegenda, lstLegenda}))
        return item.IsText() && item.code != "T." && (control == edLegenda || !item.text.isEmpty());
    if (control == btImgCarregar)
        return item.code == "I.";
    if (isOneOf({btItalico, btSublinhado, btRasurado, shpLetraCor, shpLetraFundo}))
        return item.IsText() && !m_ticket && !IsAtcudItem(item);
    if (isOneOf({btNegrito, lstFonte, spFonteTam}))
        return item.IsText() && !m_ticket;
    if (control == pAlinhar)
        return item.IsText() && (m_ticket || !IsAtcudItem(item));
    if (isOneOf({btImgCentrar, btImgEsticar}))
        return item.IsPicture() && !IsQrCodeItem(item);
    if (control == lstTamanho)
        return !item.IsShape() && !IsQrCodeItem(item);
    // spDimPrec stands in the position group, outside pLetra, and has to be named here.
    if (control == spDimPrec || pLetra->isAncestorOf(control))
        return item.IsText();
    // What lies in neither group, such as the position or the active box, applies to every item.
    return pForma->isAncestorOf(control) ? item.IsShape() : !pImagem->isAncestorOf(control) || item.IsPicture();
}

// Hiding takes care of whole groups; the two lists hold the controls whose answer also varies
// within a visible group. A control that gets its own rule in Concerns belongs in one of them, or
// it would look usable while Apply ignores it.
void TItemPanel::EnableFor(const TItem &item)
{
    const bool single = m_session.Selection().size() == 1;
    for (QWidget *control :
         std::initializer_list<QWidget *>{lstFonte, spFonteTam, btNegrito, btItalico, btSublinhado, btRasurado,
                                          pAlinhar, shpLetraCor, shpLetraFundo, btImgCentrar, btImgEsticar, lstTamanho})
        control->setEnabled(Concerns(control, item));
    // These hold content of one item. With several selected, an edit would write the same words or
    // picture into all that accept it.
    for (QWidget *control :
         std::initializer_list<QWidget *>{edLetraTexto, btTextAlt, edLegenda, lstLegenda, btImgCarregar})
        control->setEnabled(single && Concerns(control, item));

    btTextAlt->setVisible(Concerns(btTextAlt, item));
    edLegenda->setVisible(Concerns(edLegenda, item));
    // Asks about edLegenda on purpose: while the caption is empty, the list stays in view but
    // disabled.
    lstLegenda->setVisible(Concerns(edLegenda, item));
    pLetra->setVisible(item.IsText());
    pForma->setVisible(item.IsShape());
    pImagem->setVisible(item.IsPicture());
    pImgGTAlinhar->setVisible(m_ticket);
    // On a ticket a picture is placed by its alignment instead of a left edge, and text has no
    // height to set.
    spItemLeft->setVisible(!m_ticket || !item.IsPicture());
    spItemHeight->setVisible(!m_ticket || item.IsPicture());
    spDimPrec->setVisible(m_ticket && item.IsText());
    pItemFrame->setVisible(!m_ticket && !item.IsShape());
}

// Runs inside Refresh, which marks the signals of the controls as not the user's. Without an item
// only the hint is seen; with one item the label disappears; with several it tells how many.
void TItemPanel::ShowSession()
{
    const TItem *item = m_session.CurrentItem();
    const qsizetype count = m_session.Selection().size();
    lbItem->setText(!item       ? "Clique num item do modelo para ver as suas propriedades."
                    : count > 1 ? QString::number(count) + " itens selecionados"
                                : QString());
    lbItem->setVisible(count != 1);
    m_properties->setVisible(item);
    // A disabled parent keeps its children disabled, so EnableFor may switch controls on without
    // opening a template that is not in edit mode.
    m_properties->setEnabled(m_session.EditMode());
    if (item) {
        ShowValue(*item);
        EnableFor(*item);
    }
}

void TItemPanel::Apply(const TChange &change, const QWidget *control)
{
    m_session.ChangeSelection(
        [&](TItem &item) {
            // Asked for each item, since a selection can be mixed: with a text and a line
            // selected, bold reaches the text and leaves the line alone.
            if (!Concerns(control, item))
                return;
            change(item);
            // Comes after the change, so that the box is fitted to the new values.
            FitItemBox(*m_session.Current(), item);
        },
        control);
}

// Edits a copy, so cancelling leaves the item untouched. The button is hidden without a current
// item, which is why the pointer is not tested. The change refers to the local text and must run
// before this method returns.
void TItemPanel::EditLongText()
{
    QString text = m_session.CurrentItem()->text;
    if (ShowMemoEditor("Texto Alternativo", text, {.maxLength = TemplateLimits::ItemText, .owner = window()}))
        Apply([&text](TItem &item) { item.text = text.replace("\r\n", "\n"); }, btTextAlt);
}

void TItemPanel::LoadPicture(PictureSource source)
{
    const QImage picture = AcquireImage(source, window());
    // A null image means that none was obtained, and the items keep the picture they have.
    if (!picture.isNull())
        Apply([&picture](TItem &item) { SetItemPicture(item, picture); }, btImgCarregar);
}
