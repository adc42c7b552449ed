/*
 * Offers the batch types for one article, describes the chosen one and assigns it. The constructor
 * fills the list, selects the article's present type and then refreshes description and button;
 * later choices refresh them through KeyChosen. Saving asks first when a change of type would
 * empty batches that hold stock.
 */
#include "masterdata/articles/card/fichalotedlg.h"

#include "frame/forms/glyphs.h"
#include "masterdata/articles/article.h"
#include "masterdata/articles/batches.h"
#include "platform/database/databaseerror.h"

TFichaLoteDlg::TFichaLoteDlg(int articleId, bool readOnly, QWidget *owner) : TGrlForm(owner), m_articleId(articleId)
{
    setWindowTitle("Ficha de Lote");
    setMinimumWidth(460);
    DESCRICAO->setTextFormat(Qt::PlainText);
    DESCRICAO->setWordWrap(true);
    DESCRICAO->setMinimumHeight(3 * fontMetrics().height());
    DESCRICAO->setAlignment(Qt::AlignTop);
    LoadResGlyph(btGravar, "save");
    LoadResGlyph(btCancelar, "cancel");
    BuildLayout();
    SetDefaultButton(btGravar);
    SetCancelButton(btCancelar);
    SetAsksBeforeDiscarding(false);
    btGravar->setVisible(!readOnly);
    // Mostra_DescLote enables the save button by whether LOTES is enabled, so this has to come
    // before the call below.
    LOTES->setEnabled(!readOnly);
    connect(LOTES, &TKeyCombo::KeyChosen, this, &TFichaLoteDlg::Mostra_DescLote);
    connect(btGravar, &QPushButton::clicked, this, &TFichaLoteDlg::Save);
    connect(btCancelar, &QPushButton::clicked, this, &TFichaLoteDlg::reject);

    // The list must be filled before the present type can be found in it, and the selection made
    // before the description is shown.
    Carrega_TiposLote();
    Carrega_LoteActual();
    Mostra_DescLote();
}

void TFichaLoteDlg::BuildLayout()
{
    SetLayout(Column{
        Fields{{"Seleção do tipo de Lote", LOTES}},
        Group{"Propriedades do Lote", DESCRICAO},
        Row{Stretch, btGravar, btCancelar},
    });
}

void TFichaLoteDlg::Carrega_TiposLote()
{
    LOTES->SetChoices({.table = "LOTES_CAB",
                       .key = "ID_LOTES",
                       .text = "DESC_LOTES",
                       .activeColumn = "LTC_ATIVO",
                       .menuItem = "TiposdeLote1"});
}

// A type that went out of use cannot be assigned again, so it is not shown either.
void TFichaLoteDlg::Carrega_LoteActual()
{
    // findData gives -1 for a type that is not listed, which leaves the combo box without a
    // selection.
    LOTES->setCurrentIndex(LOTES->findData(CurrentBatchType(m_articleId)));
}

void TFichaLoteDlg::Mostra_DescLote()
{
    btGravar->setEnabled(LOTES->Key() != 0 && LOTES->isEnabled());
    DESCRICAO->setText(LOTES->count() == 0 ? "Ainda não existem tipos de lote. Crie um em Tabelas › Artigos › Lotes."
                                           : BatchCaptions(LOTES->Key()));
}

void TFichaLoteDlg::Save()
{
    TWindowAsk ask(this);
    try {
        // Two things must hold for the question: the type differs from the stored one, and the
        // batches hold a quantity. Confirming the present type goes straight to AssignBatchType.
        // These reads stand inside the try because they can fail too.
        const bool emptiesBatches =
            LOTES->Key() != CurrentBatchType(m_articleId) && !IsZeroQuantity(QuantityInBatches(m_articleId));
        if (emptiesBatches
            && !ask.Confirm("Os lotes atuais do artigo são retirados e o seu stock fica por distribuir.\r\r"
                            "Tem a certeza que quer continuar?",
                            TAsk::Preset::No))
            return;
        AssignBatchType(m_articleId, LOTES->Key());
        CloseWith(mrOk);
    } catch (const EDatabaseError &error) {
        ask.Tell("Erro ao gravar o tipo de lote.\r\r" + error.Text(), TAsk::Tone::Error);
    }
}
