/*
 * Declares a form with two grids, one for the articles found and one for the chosen components.
 * The controls are created by member initialisers, so they exist before the constructor body
 * arranges and connects them.
 */
#pragma once

#include "frame/data/rows.h"
#include "frame/forms/grlform.h"
#include "masterdata/articles/composition.h"
#include "platform/database/query.h"
#include "platform/forms/dbgrid.h"
#include "platform/forms/numberedit.h"
#include "screens/linegrid.h"

#include <QComboBox>
#include <QLabel>

// Puts together what a composite article consists of. Nothing is written before "Guardar", which ends it with mrOk.
class TFichaCompostoDLG : public TGrlForm
{
    Q_OBJECT

public:
    // Column numbers of the lower grid; the model's captions and the SetColumns list follow this
    // order.
    enum LineColumn { Reference, Description, Batch, Quantity };

    // The composite as its card shows it: the kind need not be stored yet.
    TFichaCompostoDLG(const TArticle &composite, bool readOnly, QWidget *owner);

    QLabel *Nome = Make<QLabel>("Nome");
    QComboBox *Pesquisa = Make<QComboBox>("Pesquisa");
    QLineEdit *FPesquisa = Make<QLineEdit>("FPesquisa");
    TNumberEdit *PesquisaNum = Make<TNumberEdit>("PesquisaNum");
    TQuery *Query1 = Make<TQuery>("Query1");
    TDBGrid *DBGrid1 = Make<TDBGrid>("DBGrid1");
    TLineGrid *DBGrid2 = Make<TLineGrid>("DBGrid2");
    QPushButton *btAcrescentar = Make<QPushButton>("FlatButton4", "&Acrescentar");
    QPushButton *btRemover = Make<QPushButton>("FlatButton5", "&Remover");
    QLabel *lbNoAlter = Make<QLabel>("lbNoAlter", CompositionLockedText);
    QPushButton *btGuardar = Make<QPushButton>("FlatButton1", "&Guardar");
    QPushButton *btCancelar = Make<QPushButton>("FlatButton2", "&Cancelar");

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    class TComponents;
    // Row numbers of Pesquisa and indexes of the search conditions. The searches by number must
    // stay last, since the code tests for >= ByStock.
    enum Search { ByReference, ByDescription, ByStock, ByBatchStock };

    void BuildLayout();
    void SetUpControls();
    void ConnectControls();
    void ShowAccess(bool readOnly);
    void PesquisaChange();
    void ListArticles();
    void SayWhyEmpty(const std::optional<TRow> &barred);
    void AddComponent();
    void RemoveComponent();
    void Save();

    int m_compositeId;
    TComposite m_kind;
    // As read at opening, before unfit components were removed; the save compares with it.
    TComposition m_loaded;
    TComponents *m_components;
};
