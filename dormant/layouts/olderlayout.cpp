/*
 * Reads and writes the stored elements of a layout and turns them into a template page. The pair
 * of zone and code identifies an element: OlderLayoutTemplate uses it to find the matching entry
 * of OlderElements(), which tells how the element is drawn, while the stored element gives its
 * place and visibility. Bands set the heights and frames of the page's zones, and the other
 * visible elements become items on it. Some texts are then replaced by ones composed from the
 * company's data.
 */
#include "dormant/layouts/olderlayout.h"

#include "dormant/layouts/olderelements.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/text/mask.h"

#include <QCoreApplication>

// Reading, deleting and inserting share this key, so a rewrite touches just the rows that a read
// would return.
static TParams KeyOf(int docType)
{
    return {{"ID_EMPRESA", CurrentCompanyId()}, {"TIPO", docType}};
}

TOlderLayout ReadOlderLayout(int docType)
{
    TOlderLayout layout;
    ForEachRow("SELECT * FROM CONF_DOC WHERE ID_EMPRESA = :ID_EMPRESA AND TIPO = :TIPO ORDER BY ZONA, CODIGO",
               KeyOf(docType), [&layout](const TRow &row) {
                   // The suffix picks the set of columns: none for the current box, _DEF for the
                   // usual one. BoxColumns writes them under the same names.
                   const auto box = [&row](const QString &suffix) {
                       return QRect(row.Int("V_LEFT" + suffix), row.Int("V_TOP" + suffix), row.Int("COMP" + suffix),
                                    row.Int("ALTURA" + suffix));
                   };
                   layout.append({row.Int("ZONA"), row.Int("CODIGO"), row.Text("DESCRICAO"), row.Flag("VISIVEL"),
                                  box(""), box("_DEF")});
               });
    // Nothing is stored here; the usual elements reach CONF_DOC when the layout is first written.
    // Both boxes start equal, so a later reset has something to return to.
    if (layout.isEmpty()) {
        for (const TOlderElement &usual : OlderElements())
            layout.append({usual.zone, usual.code, usual.description, true, usual.box, usual.box});
    }
    return layout;
}

static TParams BoxColumns(const QRect &box, const QString &suffix)
{
    return {{"V_LEFT" + suffix, box.left()},
            {"V_TOP" + suffix, box.top()},
            {"COMP" + suffix, box.width()},
            {"ALTURA" + suffix, box.height()}};
}

void WriteOlderLayout(int docType, const TOlderLayout &layout)
{
    // The old rows go before the new ones come, so elements missing from the layout disappear.
    // Commit follows the last insert, and a failure before it leaves the change uncommitted.
    TTransaction transaction;
    ExecSQL("DELETE FROM CONF_DOC WHERE ID_EMPRESA = :ID_EMPRESA AND TIPO = :TIPO", KeyOf(docType));
    for (const TLayoutElement &element : layout) {
        TParams columns{{"ZONA", element.zone},
                        {"CODIGO", element.code},
                        {"DESCRICAO", element.description},
                        {"VISIVEL", element.visible}};
        columns.Add(KeyOf(docType));
        columns.Add(BoxColumns(element.box, ""));
        columns.Add(BoxColumns(element.usualBox, "_DEF"));
        InsertRow("CONF_DOC", columns);
    }
    transaction.Commit();
}

using TName = std::pair<int, int>;  // zone and code
static constexpr TName DueDateTitle{1, 6};
static constexpr TName Registration{0, 22};
static constexpr TName WebAndMail{0, 23};
static constexpr TName Software{0, 24};
static constexpr TName FirstHeading{1, 10};

// Pairs compare by zone, then by code. In zone 0, code 21 falls in the header and 22 in the
// footer; in zone 1, code 9 falls in the title and 10 in the column headings.
static TZone BandOf(const TName &name)
{
    switch (name.first) {
    case 0: return name < Registration ? TZone::PageHeader : TZone::PageFooter;
    case 1: return name < FirstHeading ? TZone::Title : TZone::ColumnHeader;
    case 2: return TZone::Detail;
    default: return TZone::Summary;
    }
}

// Those that are more than a sample.
static std::map<TName, QString> ComposedTexts(int docType)
{
    std::map<TName, QString> texts{
        {Software, "Processado por computador. Orvik-" + QCoreApplication::applicationName()}};
    if (docType == ClientType::ConsignmentGuide)
        texts[DueDateTitle] = "Data Consignação";
    // Without a row for the company these two entries are left out, and the elements keep their
    // sample texts.
    if (const auto row = ReadRow(
            "SELECT CAPITAL, CONSERVATORIA, N_REGISTO, DT_REGISTO, WWW, EMAIL FROM EMPRESA WHERE ID_EMPRESA = :ID",
            {{"ID", CurrentCompanyId()}})) {
        texts[Registration] = "Capital Social " + FormatMask(Company().mask1, row->Number("CAPITAL"))
                              + ", Matriculada na C.R.C. de(o) " + row->Text("CONSERVATORIA") + ", Sob o n.º "
                              + row->Text("N_REGISTO") + " em " + row->Date("DT_REGISTO").toString("dd-MM-yyyy");
        texts[WebAndMail] = row->Text("WWW") + " • " + row->Text("EMAIL");
    }
    return texts;
}

// Fills the placeholders with the company's currencies and with a zero formatted by each mask, so
// the sample shows its number of decimals.
static QString SampleOf(const TOlderElement &known)
{
    return QString(known.sample ? known.sample : known.description)
        .replace("{moeda1}", Company().currency1)
        .replace("{moeda2}", Company().currency2)
        .replace("{zero1}", FormatMask(Company().mask1, 0))
        .replace("{zero2}", FormatMask(Company().mask2, 0));
}

// A Datum must have a sample, since that becomes the item's code and its description stays empty.
// Total is both bold and aligned to the right.
static TTemplateItem ItemOf(const TLayoutElement &element, const TOlderElement &known)
{
    using enum TOlderElement::Kind;
    constexpr int FontSize = 8;
    return {.code = known.kind == Box     ? "F."
                    : known.kind == Datum ? known.sample
                                          : "T.",
            .zone = BandOf({known.zone, known.code}),
            .box = element.box,
            .description = known.kind == Datum ? QString() : SampleOf(known),
            .sizing = TTemplateItem::Fixed,
            .alignment = known.kind == Number || known.kind == Total ? Qt::AlignRight : Qt::AlignLeft,
            .fontSize = FontSize,
            .bold = known.kind == Bold || known.kind == Total};
}

// Header, line and summary are never hidden: of them "visible" means framed.
static void ShapeBand(TTemplate &page, const TLayoutElement &element)
{
    // The code of a band element is itself a TZone value, and of its box just the height counts. A
    // hidden title shrinks to 0, while a hidden detail keeps its height and merely loses the
    // frame.
    const auto band = TZone(element.code);
    const bool always = band == TZone::PageHeader || band == TZone::Detail || band == TZone::Summary;
    page.Zone(band).height = always || element.visible ? element.box.height() : 0;
    if (always && element.visible)
        page.Zone(band).frame.sides = Qt::TopEdge | Qt::LeftEdge | Qt::RightEdge | Qt::BottomEdge;
}

TTemplate OlderLayoutTemplate(const TOlderLayout &layout, int docType)
{
    const std::map<TName, QString> composed = ComposedTexts(docType);
    TTemplate page;
    for (const TLayoutElement &element : layout) {
        const TName name{element.zone, element.code};
        const auto known =
            std::ranges::find(OlderElements(), name, [](const TOlderElement &e) { return TName(e.zone, e.code); });
        // A stored element that OlderElements() does not know has no kind to draw it by.
        if (known == OlderElements().end())
            continue;
        // Bands come before the test of visibility, because ShapeBand must also handle the hidden
        // ones.
        if (known->kind == TOlderElement::Band) {
            ShapeBand(page, element);
        } else if (element.visible) {
            page.items << ItemOf(element, *known);
            if (composed.contains(name))
                page.items.last().description = composed.at(name);
        }
    }
    // Added whatever the layout holds; its right edge lies at 190.
    page.items << TTemplateItem{.code = "DP",
                                .zone = TZone::PageFooter,
                                .box = {170, 9, 20, 4},
                                .sizing = TTemplateItem::Fixed,
                                .alignment = Qt::AlignRight,
                                .fontSize = 8};
    return page;
}
