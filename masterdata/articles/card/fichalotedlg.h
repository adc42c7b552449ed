#pragma once

#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"

#include <QLabel>

// Chooses the batch type of an article. With mrOk the article is a batch article and has an active batch.
class TFichaLoteDlg : public TGrlForm
{
    Q_OBJECT

public:
    TFichaLoteDlg(int articleId, bool readOnly, QWidget *owner);

    TKeyCombo *LOTES = Make<TKeyCombo>("LOTES");
    QLabel *DESCRICAO = Make<QLabel>("DESCRICAO");
    QPushButton *btGravar = Make<QPushButton>("FlatButton2", "&Gravar");
    QPushButton *btCancelar = Make<QPushButton>("FlatButton1", "&Cancelar");

private:
    void BuildLayout();
    void Carrega_TiposLote();
    void Carrega_LoteActual();
    void Mostra_DescLote();
    void Save();

    int m_articleId;
};
