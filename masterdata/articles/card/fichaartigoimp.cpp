/*
 * Turns the article card into printed sections and opens them in a preview. Identity(), Stock(),
 * Values(), Options() and Prices() each build one section out of the card's controls, and
 * PrintedArticle() puts them in order for Imprime_Ficha_Artigo(). Texts come from the controls as
 * displayed, so their masks carry over to paper; only the price list is formatted here, from the
 * values in the grid.
 */
#include "masterdata/articles/card/fichaartigoimp.h"

#include "frame/company/company.h"
#include "masterdata/articles/card/fichaartigodlg.h"
#include "platform/files/pictures.h"
#include "platform/text/mask.h"

namespace {

// Also takes the TNumberEdit controls, whose text already has its mask applied, so numbers need no
// formatting of their own.
TPrintedValue Shown(const QString &caption, const QLineEdit *edit, int share = 1)
{
    return {caption, edit->text(), share};
}

// Prints the text of the chosen entry, not its key or code; with nothing chosen the value is
// blank.
TPrintedValue Shown(const QString &caption, const QComboBox *list, int share = 1)
{
    return {caption, list->currentText(), share};
}

TPrintedValue Shown(const QString &caption, const QCheckBox *box)
{
    return {caption, box->isChecked() ? "Sim" : "Não"};
}

TPrintedSection Identity(const TFichaArtigoDlg &card)
{
    return {{},
            {{Shown("Número", card.Numero), Shown("Referência Interna", card.Referencia),
              Shown("Referência Fornecedor", card.Referencia_Fornecedor),
              Shown("Referência Cód.Barras", card.Referencia_CodBarras)},
             {Shown("Descrição", card.Descricao, 2),
              Shown("Descrição Abreviada", card.Descricao_abreviada),
              {.caption = {}, .text = {}, .picture = ReadPicture(card.FOTOGRAFIA->Data())}},
             {Shown("Tipo", card.Tipos), Shown("Categoria", card.Categorias), Shown("Família", card.familias),
              Shown("Fornecedor", card.FORNECEDORES)},
             {Shown("Fabricante", card.Fabricantes), Shown("Modelo", card.Modelos), Shown("Armazém", card.ARMAZENS),
              Shown("Localização", card.LOCALIZACOES)}}};
}

TPrintedSection Stock(const TFichaArtigoDlg &card)
{
    // Without a second unit the whole value stays blank, so that a leftover quantity is not
    // printed alone. With 12 in Qt_Unid2 and "Caixa" chosen it reads "12 Caixa".
    const QString secondUnit =
        card.Unidades2->Key() == 0 ? QString() : card.Qt_Unid2->text() + " " + card.Unidades2->currentText();
    return {"Stock (unidades)",
            {{Shown("Existente", card.STOCK_EXISTENTE), Shown("Por distribuir", card.QTD_POR_DIST),
              Shown("Mínimo", card.stock_minimo), Shown("Máximo", card.stock_maximo)},
             {Shown("Movim. Stock", card.chkMovStk),
              Shown("Unidade", card.Unidades),
              {"2ª Unidade", secondUnit},
              Shown("Nº dias para entrega", card.dias_entrega)}}};
}

TPrintedSection Values(const TFichaArtigoDlg &card)
{
    TPrintedValue cost = Shown("Último preço custo (s/ IVA)", card.ultimo_preco_custo1);
    // The second currency goes on a line of its own within the same cell, under the same condition
    // that makes its control visible on the card.
    if (Company().twoCurrencies)
        cost.text += "\n" + card.ultimo_preco_custo2->text();
    TPrintedValue margin = Shown("Margem Comercializ.", card.MARGEM_COMERC);
    // Trimming removes the line break when one half is empty: "30" with no margin chosen gives
    // "30", not "30" and an empty line, while "30" with "Normal" gives two lines.
    margin.text = (margin.text + "\n" + card.margens->currentText()).trimmed();
    return {{},
            {{Shown("Taxa de IVA", card.lstIvas), cost, Shown("Cálculo Margem", card.calculo), margin},
             {Shown("Retenção clientes", card.Ret_Fonte_Cli), Shown("Retenção fornec.", card.Ret_Fonte_Forn),
              Shown("EcoREEE", card.EcoREEE), Shown("EcoValor", card.EcoValor)}}};
}

TPrintedSection Options(const TFichaArtigoDlg &card)
{
    // Index 0 is the kind that means no composition, and -1 is an empty list; both print "Não".
    const QString composite =
        card.lstTipoComp->currentIndex() > 0 ? "Sim\n(" + card.lstTipoComp->currentText() + ")" : QString("Não");
    return {{},
            {{Shown("Ativo", card.Activo), Shown("Saldos", card.Artigo_SALDO), Shown("Campanha", card.ARTIGO_CAMPANHA),
              Shown("No catálogo web", card.ARTIGO_DIZUDODEVE)},
             {Shown("Pr.Múltiplos", card.Preco_Mult), Shown("Usa balança", card.chkBalanca),
              Shown("C/ Garantia", card.Artigo_Garantia), Shown("Meses", card.Meses_Garantia)},
             {Shown("Lotes", card.chkLote), Shown("Com Nº Série", card.Artigo_Serie), {"Composto", composite, 2}},
             {{"Observações", card.OBSERVACOES->toPlainText()}}}};
}

TPrintedSection Prices(const QList<TArticlePrice> &prices)
{
    const TCompany &company = Company();
    // The heading follows the company's setting because the prices are kept that way. With no
    // prices the section has its heading and no lines.
    TPrintedSection section{company.pricesIncludeVAT ? "Preçário (c/IVA)" : "Preçário (s/IVA)", {}};
    const auto amount = [](const QString &text) {
        return TPrintedValue{.caption = {}, .text = text, .alignment = Qt::AlignRight};
    };
    // Each line keeps three cells: with a single currency the last is empty rather than left out,
    // so the lines have the same shape either way.
    for (const TArticlePrice &price : prices)
        section.lines << QList<TPrintedValue>{
            {{}, price.name, 2},
            amount(FormatMask(company.maskPr, price.price1)),
            amount(company.twoCurrencies ? FormatMask(company.mask2, price.price2) : QString())};
    return section;
}

}  // namespace

// Reads the controls at the moment of the call, so changes not yet saved are printed too. The
// order of this list is the order on paper.
QList<TPrintedSection> PrintedArticle(const TFichaArtigoDlg &card)
{
    return {Identity(card), Stock(card), Values(card), Options(card), Prices(card.DBGrid1->Prices())};
}

void Imprime_Ficha_Artigo(const TFichaArtigoDlg &card)
{
    PreviewCard("Ficha de Artigo", PrintedArticle(card));
}
