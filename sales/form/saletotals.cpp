/*
 * Shows the count of lines, the quantity and the sums of a sale, in one or two currencies. It
 * calculates no sums of its own: ShowDoc displays the totals that the document carries, so they
 * must be up to date before the call. Show passes the stored document of the sale, while a caller
 * can pass another one to ShowDoc. Every sum goes through ShowAmount, which decides what is seen.
 */
#include "sales/form/saletotals.h"

#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "platform/text/mask.h"
#include "sales/salechoices.h"

#include <QLayout>

static LayoutItem Figure(const QString &caption, const TSaleTotals::TAmount &amount)
{
    return Column{caption, amount.first, amount.second};
}

TSaleTotals::TSaleTotals(TSale &sale, TForm *form) : TSalePanel(sale, form)
{
    BuildLayout(pTotal, Row{"Total", Space(8), Fill(Column{total.first, total.second})});
    // The panel has a layout only after BuildLayout, so the margins cannot be set earlier.
    pTotal->layout()->setContentsMargins(16, 2, 16, 2);
    total.first->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    total.second->setAlignment(Qt::AlignRight);
    QTD_TOTAL->setProperty("figure", true);
    btDescIsentos->setText("&%");
    btDescIsentos->setToolTip("Descontos Isentos");
    lbIvaInc->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    // Starts hidden, so that the first click on the button opens it.
    pDescIsentos->hide();
    On(btDescIsentos, &QToolButton::clicked, [this] { btDescIsentosClick(); });
}

// Called by the member initialisers, before the constructor body. Only the label of the first
// currency gets the mark "figure".
TSaleTotals::TAmount TSaleTotals::MakeAmount(const char *first, const char *second)
{
    const TAmount amount{Make<QLabel>(first), Make<QLabel>(second)};
    amount.first->setProperty("figure", true);
    return amount;
}

LayoutItem TSaleTotals::Picture(QWidget *remark) const
{
    const LayoutItem gap = Space(14);
    return Row{
        Column{lbNumLin, QTD_TOTAL},
        gap,
        Fill(remark),
        lbIvaInc,
        pDescIsentos,
        btDescIsentos,
        Figure("Total Ilíquido", gross),
        gap,
        Figure("Descontos", discount),
        gap,
        Figure("IVA", vat),
        gap,
        Figure("Retenção", withholding),
        gap,
        Figure("Acerto", adjustment),
        gap,
        pTotal,
    };
}

void TSaleTotals::Show()
{
    ShowDoc(m_sale.doc);
}

void TSaleTotals::ShowDoc(const TClientDoc &doc)
{
    const size_t lines = doc.lines.rows.size();
    // One line gives "1 linha"; 0 and 2 give "0 linhas" and "2 linhas".
    lbNumLin->setText(QString::number(lines) + (lines == 1 ? " linha" : " linhas"));
    QTD_TOTAL->setText("Qtd " + FormatMask("#,##0.######", TotalQuantity(doc.lines)));
    // The exemption comes from the panel's sale, not from the given document, which should
    // therefore be a state of that same sale.
    lbIvaInc->setVisible(!m_sale.exemption && !PricesText(doc.lines).isEmpty());
    ShowAmount(gross, doc.totals.gross);
    ShowAmount(discount, doc.totals.discount);
    ShowAmount(vat, doc.totals.vat);
    // Withholding and adjustment are hidden at zero; the other sums show a zero too.
    ShowAmount(withholding, doc.totals.withholding, false);
    ShowAmount(adjustment, doc.totals.adjustment, false);
    ShowAmount(total, doc.totals.total);
    // One discount that differs from its default is enough to show the button.
    btDescIsentos->setVisible(doc.exemptDiscounts != decltype(doc.exemptDiscounts){});
}

void TSaleTotals::ShowAmount(const TAmount &labels, const TMoney &amount, bool evenZero)
{
    // The first currency decides for both labels. A withholding of 0 hides the pair, while a total
    // of 0 stays. The second label also needs a company with two currencies.
    const bool shown = evenZero || amount.first != 0;
    labels.first->setText(FormatMask(Company().mask1, amount.first));
    labels.second->setText(FormatMask(Company().mask2, amount.second));
    labels.first->setVisible(shown);
    labels.second->setVisible(shown && Company().twoCurrencies);
}

void TSaleTotals::btDescIsentosClick()
{
    const auto captions = ExemptDiscountCaptions();
    QStringList lines;
    for (size_t i = 0; i < captions.size(); ++i) {
        // Captions and discounts are matched by position, so both must keep the same order, with
        // no more captions than discounts.
        const TExemptDiscount &given = m_sale.doc.exemptDiscounts[i];
        lines << captions[i] + " " + FormatMask("0.###%", given.percent) + "  "
                     + FormatMask(Company().mask1, given.amount.first)
                     + (Company().twoCurrencies ? "  " + FormatMask(Company().mask2, given.amount.second) : "");
    }
    pDescIsentos->setText(lines.join('\n'));
    // Each click turns the list on or off. isHidden asks for the label's own state, whereas
    // isVisible would also be false when a parent is hidden.
    pDescIsentos->setVisible(pDescIsentos->isHidden());
}
