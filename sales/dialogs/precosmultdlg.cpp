/*
 * Lets the user choose one of an article's prices and answers it in both currencies.
 * ChooseListPrice() builds the dialog, whose constructor already runs the query, and shows it only
 * if there is a real choice. The query's current row carries the result, whether Locate() or the
 * user put it there.
 */
#include "sales/dialogs/precosmultdlg.h"

#include "frame/company/company.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"

std::optional<TChosenPrice> ChooseListPrice(int article, int priceList, QWidget *owner)
{
    TPrecosMultDlg picker(article, owner);
    TQuery &prices = *picker.Queryprecario;
    if (prices.IsEmpty()) {
        ShowGrlMessage("Não foram encontrados preços diferentes de zero.", GrlKind::Warning, gbOk, {.owner = owner});
        return std::nullopt;
    }
    // One row more is enough to tell a single price from several. A single one is taken without
    // asking, even if it belongs to another list than priceList.
    prices.FetchMore(1);
    prices.Locate({"CODIGO_PRECARIO"}, {priceList});
    if (prices.FetchedCount() > 1 && picker.ShowModal() != mrOk)
        return std::nullopt;
    return TChosenPrice{prices.Value("PRECO_MOEDA1").toDouble(), prices.Value("PRECO_MOEDA2").toDouble()};
}

TPrecosMultDlg::TPrecosMultDlg(int article, QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle(" Preços");
    SetLayout(Column{Row{lbPrecario, Stretch, lbIvaInc}, Fill(DBGrid1), Row{Stretch, FSel, FCancelar}});
    resize(460, 320);
    lbIvaInc->setStyleSheet("color: palette(bright-text);");
    lbIvaInc->setVisible(Company().pricesIncludeVAT);
    if (Company().pricesIncludeVAT)
        lbPrecario->setText("Preçário (c/IVA):");
    LoadResGlyph(FSel, "ok");
    LoadResGlyph(FCancelar, "cancel");
    SetModalResult(FSel, mrOk);
    SetModalResult(FCancelar, mrCancel);
    SetDefaultButton(FSel);
    // Enter is meant to choose the price through the default button, not to move to the next
    // control.
    SetEnterMovesOn(false);
    connect(DBGrid1, &TDBGrid::doubleClicked, FSel, &QPushButton::click);
    OpenPrices(article);
    DBGrid1->setFocus();
}

void TPrecosMultDlg::OpenPrices(int article)
{
    DBGrid1->SetDataSet(Queryprecario);
    // Only the first currency decides whether a price counts as set, so the second may be zero.
    Queryprecario->Open(
        "SELECT PRECO_DESCRICAO, PRECO_MOEDA1, PRECO_MOEDA2, CODIGO_PRECARIO FROM PRECARIOS"
        " WHERE PRECO_MOEDA1 <> 0 AND CODIGO_PRECO = :ARTIGO"
        " ORDER BY PRECO_DESCRICAO",
        {{"ARTIGO", article}});
    const auto dress = [this](const char *name, const QString &caption, const QString &mask) {
        TField &field = Queryprecario->FieldByName(name);
        field.caption = caption;
        field.displayFormat = mask;
        field.displayWidth = 12;
    };
    dress("PRECO_DESCRICAO", "Descrição", {});
    dress("PRECO_MOEDA1", Company().currency1, Company().maskPr);
    dress("PRECO_MOEDA2", Company().currency2, Company().mask2);
    Queryprecario->FieldByName("PRECO_MOEDA2").visible = Company().twoCurrencies;
    // Hidden but still needed in the query, because ChooseListPrice() locates the proposed list by
    // it. The second currency, too, is answered even while its column is hidden.
    Queryprecario->FieldByName("CODIGO_PRECARIO").visible = false;
    DBGrid1->ArrangeColumns("PRECO_DESCRICAO");
}
