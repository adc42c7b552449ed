/*
 * Collects the choices for a printed price list and opens its preview. The constructor fills the
 * lists before it connects them, and PESQUISAClick shows the one filter box that suits the chosen
 * kind of filter. Print turns the state of the controls into a TPriceListChoice, checks the two
 * prices, and passes the choice on for both the table's layout and its rows.
 */
#include "reports/stock/mapas_precariodlg.h"

#include "frame/company/company.h"
#include "frame/forms/glyphs.h"
#include "masterdata/articles/article.h"
#include "platform/forms/waitcursor.h"

#include <QAbstractItemView>

TMapas_precariodlg::TMapas_precariodlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Imprimir o Preçário");
    BuildLayout();
    LoadChoiceLists();
    // The box offers the opposite of how the company keeps its prices: where they include VAT,
    // ticking it prints them without.
    PRECOIVA->setText(Company().pricesIncludeVAT ? "Imprimir o preço s/IVA" : "Imprimir o preço c/IVA");
    // With a single currency the buttons are hidden but this one stays checked, so Choice then
    // reports Both.
    rbDuasMoedas->setChecked(true);
    for (QRadioButton *currencies : {rbMoeda1, rbMoeda2, rbDuasMoedas})
        currencies->setVisible(Company().twoCurrencies);
    FILTRO->setMaxLength(TArticle::ReferenceSize);
    FILTRO->setPlaceholderText("Começa por...");
    // The signal is connected further down, so the boxes are matched to the first entry by hand.
    PESQUISAClick();

    LoadResGlyph(btImprimir, "print");
    LoadResGlyph(btFechar, "exit");
    SetDefaultButton(btImprimir);
    SetAsksBeforeDiscarding(false);
    SetModalResult(btFechar, mrCancel);
    connect(PESQUISA, &QComboBox::currentIndexChanged, this, &TMapas_precariodlg::PESQUISAClick);
    // Keys may be on their way to the next entry, and Enter leads into the filter's box anyway.
    connect(PESQUISA->view(), &QAbstractItemView::pressed, this, [this] { m_clicked = true; });
    connect(PESQUISA, &QComboBox::activated, this, [this] {
        QWidget *box = FAMILIA->isVisible() ? static_cast<QWidget *>(FAMILIA) : FILTRO;
        // The exchange comes first, so a click is used up even when no box is visible and cannot
        // move the focus at a later choice by keyboard.
        if (std::exchange(m_clicked, false) && box->isVisible())
            box->setFocus();
    });
    connect(btImprimir, &QPushButton::clicked, this, &TMapas_precariodlg::Print);
    resize(480, 0);
}

void TMapas_precariodlg::BuildLayout()
{
    SetLayout(Column{
        Group{"Preços a Imprimir", Fields{{"1º preço", DESC_PRECO1}, {"2º preço", DESC_PRECO2}}, PRECOIVA,
              Row{rbMoeda1, rbMoeda2, rbDuasMoedas, Stretch}},
        Group{"Filtros", Fields{{"Artigos", Row{PESQUISA, Fill(FILTRO), Fill(FAMILIA)}}, {"Ordenado por", ORDEM}}},
        Row{Stretch, btImprimir, btFechar},
    });
}

void TMapas_precariodlg::LoadChoiceLists()
{
    TChoices lists{.table = "PRECARIO", .key = "ID_PRECO", .text = "PRECO_DESCRICAO"};
    DESC_PRECO1->SetChoices(lists);
    DESC_PRECO1->setCurrentIndex(0);
    // Only the second price gets an empty entry with key 0, which makes it optional.
    lists.leading = {{"", 0}};
    DESC_PRECO2->SetChoices(lists);
    DESC_PRECO2->setVisible(DESC_PRECO1->count() > 1);
    FAMILIA->SetChoices({.table = "FAMILIAS", .key = "CODIGO_FAMILIA", .activeColumn = "FAM_ATIVO"});
    // This extra entry puts each key one place later here than in ORDEM, which Choice makes up
    // for.
    PESQUISA->addItem("<Sem Filtro>");
    for (QComboBox *keys : {PESQUISA, ORDEM})
        keys->addItems({"Referência", "Descrição", "Família"});
}

void TMapas_precariodlg::PESQUISAClick()
{
    const auto filter = Choice().filter;
    FILTRO->setVisible(filter && filter != TPriceListChoice::Family);
    FAMILIA->setVisible(filter == TPriceListChoice::Family);
    // Without a filter both values are emptied, so that no hidden text or family reaches the
    // choice.
    if (!filter) {
        FILTRO->clear();
        FAMILIA->SetKey(0);
    }
}

TPriceListChoice TMapas_precariodlg::Choice() const
{
    // Entry 0, no filter, gives -1 and thus nullopt; entry 1 gives key 0, the reference. The
    // entries must therefore keep the sequence of TPriceListChoice::Key.
    const int filter = PESQUISA->currentIndex() - 1;
    return {.list1 = DESC_PRECO1->Key(),
            .list2 = DESC_PRECO2->Key(),
            .otherVAT = PRECOIVA->isChecked(),
            .currencies = rbMoeda1->isChecked()   ? TPriceListChoice::First
                          : rbMoeda2->isChecked() ? TPriceListChoice::Second
                                                  : TPriceListChoice::Both,
            .filter = filter < 0 ? std::nullopt : std::optional(TPriceListChoice::Key(filter)),
            .text = FILTRO->text(),
            .family = FAMILIA->Key(),
            .order = TPriceListChoice::Key(ORDEM->currentIndex())};
}

void TMapas_precariodlg::Print()
{
    const TPriceListChoice choice = Choice();
    // This check comes first: once the first price is known not to be 0, an empty second price
    // cannot equal it.
    if (choice.list1 == 0) {
        ShowRefusal({"Tem de escolher pelo menos 1 preço.", "DESC_PRECO1"});
    } else if (choice.list1 == choice.list2) {
        ShowRefusal({"Não pode escolher dois preços iguais.", "DESC_PRECO2"});
    } else {
        const TWaitCursor wait;
        PreviewPlacedTable(PriceListTable(choice), *PriceListRows(choice));
    }
}
