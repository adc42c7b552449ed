/*
 * Builds a small window that asks for a price list, a kind of reference and whether VAT is
 * included, then queues labels for the lines it was given. The constructor fills and presets the
 * controls, and tbExpClick reads them back when the user starts. Leaving by tbFech answers
 * mrCancel and queues nothing.
 */
#include "purchases/form/etiq2std.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "masterdata/articles/articleprices.h"
#include "purchases/purchaselabels.h"

TEtiq2Std::TEtiq2Std(const TDocLines &lines, QWidget *owner) : TGrlForm(owner), SourceLines(lines)
{
    setWindowTitle("Etiquetas");
    SetLayout(Column{
        Row{"Adicionar à emissão de etiquetas standard?", Stretch},
        Fields{
            {"Preço a utilizar", Precario},
            {"Referência", Row{rbInterna, rbFornecedor, rbCodBarras}},
            {"", IVA},
        },
        Row{Stretch, tbExp, tbFech},
    });
    // The number of the list travels as the item's data, so tbExpClick needs no position or name
    // to find it.
    for (const TArticlePrice &list : LoadPriceLists())
        Precario->addItem(list.name, list.priceList);
    Precario->setCurrentIndex(Precario->findData(PriceListOfNewSales()));
    rbInterna->setChecked(true);
    IVA->setChecked(true);
    LoadResGlyph(tbExp, "label");
    LoadResGlyph(tbFech, "cancel");
    tbFech->setToolTip("Fechar Janela");
    SetDefaultButton(tbExp);
    SetEnterMovesOn(false);
    SetAsksBeforeDiscarding(false);
    SetModalResult(tbFech, mrCancel);
    // If queueing throws, the rest of tbExpClick is skipped, so the window isn't closed with mrOk.
    connect(tbExp, &QPushButton::clicked, this, [this] { TellFailureOf(this, [this] { tbExpClick(); }); });
}

void TEtiq2Std::tbExpClick()
{
    // Barcode is what remains when neither of the other two is checked, so a fourth button would
    // need its own test here.
    const TReferenceKind reference = rbInterna->isChecked()      ? TReferenceKind::Internal
                                     : rbFornecedor->isChecked() ? TReferenceKind::Supplier
                                                                 : TReferenceKind::Barcode;
    const int queued = QueueLabels(SourceLines, {Precario->currentData().toInt(), reference, IVA->isChecked()});
    ShowGrlMessage(queued > 0 ? "Adição de etiquetas concluída."
                              : "Não foram adicionadas etiquetas: nenhuma linha tem unidades inteiras de um artigo.",
                   GrlKind::Information, gbOk, {.owner = this});
    // Reached with nothing queued as well, so mrOk tells that the request was carried out, not
    // that there are labels.
    CloseWith(mrOk);
}
