/*
 * Declares the form that shows and edits one work sheet, and the function that opens it modally.
 * The widgets are made in their members' initialisers, so they all exist when the constructor's
 * body lays them out and connects them. The sheet under edit is shared with the model of its
 * lines, and the sheet as loaded is kept apart from it for the storing.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "platform/forms/numberedit.h"
#include "sales/worksheets/worksheetlinemodel.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>

// The card of a work sheet. It ends with mrOk when it has stored it.
class TFolhadeObraDlg : public TGrlForm
{
    Q_OBJECT

    TWorkSheet m_sheet;  // before the model of its lines

public:
    // The sheet is copied, so the caller's own is not changed. consult can only take away the
    // right to edit, never give it.
    TFolhadeObraDlg(const TWorkSheet &sheet, bool consult, QWidget *owner);

    // After mrOk the code is that of the stored sheet; the other values are those of the window.
    const TWorkSheet &Sheet() const { return m_sheet; }

    QLabel *lbNumero = Make<QLabel>("lbNumero");
    QLabel *lbInicio = Make<QLabel>("lbInicio");
    QLabel *lbFim = Make<QLabel>("lbFim");
    QLabel *lbSituacao = Make<QLabel>("lbSituacao");
    QPushButton *btCliente = Make<QPushButton>("FlatButton1", "C&liente");
    QLabel *lbCliente = Make<QLabel>("lbCliente");
    QLineEdit *edDescricao = Make<QLineEdit>("edDescricao");
    QGroupBox *gbMaoObra = Make<QGroupBox>("gbMaoObra", "&Mão de obra");
    TNumberEdit *edQuantidade = Make<TNumberEdit>("edQuantidade");
    TNumberEdit *mao_de_obra1 = Make<TNumberEdit>("mao_de_obra1");
    TNumberEdit *mao_de_obra2 = Make<TNumberEdit>("mao_de_obra2");
    TLineGrid *DbGridDump = Make<TLineGrid>("DbGridDump");
    QLabel *lbTeclas = Make<QLabel>("lbTeclas", "Enter procura o artigo  ·  ↓ nova linha  ·  Ctrl+Del apaga");
    QAction *RemoverArtigo1 = Make<QAction>("RemoverArtigo1", "&Remover Este");
    QAction *RemoverTodos1 = Make<QAction>("RemoverTodos1", "Remover &Todos");
    QCheckBox *chkConferida = Make<QCheckBox>("chkConferida", "C&onferida");
    QPushButton *btImprimir = Make<QPushButton>("btImprimir", "&Imprimir");
    QPushButton *btAnular = Make<QPushButton>("FlatButton6", "&Anular");
    QPushButton *btReabrir = Make<QPushButton>("FlatButton7", "&Reabrir");
    QPushButton *btTerminar = Make<QPushButton>("FlatButton5", "&Fechar");
    QPushButton *btGuardar = Make<QPushButton>("FlatButton4", "&Guardar");
    QPushButton *btCancelar = Make<QPushButton>("FlatButton2", "&Cancelar");

protected:
    void OnShow() override;

private:
    void BuildLayout();
    void PrepareLabour();
    void PrepareLines();
    void PrepareButtons();
    void ShowSheet();
    void ShowAccess(bool editable);
    void ChooseClient();
    // True when the selection has dealt with the cell, false when there was nothing to search for
    // or the typed text stays as it is.
    bool ChooseArticle(const QModelIndex &cell);
    void RemoveAllLines();
    // False when some input is not acceptable; Print and Store then do nothing.
    bool TakeInput();
    void Print();
    void Store(TSheetStep step);

    // Never changed, so that StoreWorkSheet can set what was opened against what is to be stored.
    const TWorkSheet m_loaded;
    // A member and not a local of Store, because it has to last from one try to the next.
    std::optional<TWorkSheet> m_unconfirmed;
    // Works on the lines inside m_sheet itself. Members are initialised in the order of their
    // declaration, so m_sheet has to stay above it.
    TWorkSheetLineModel *m_lines = new TWorkSheetLineModel(m_sheet.lines, this);
};

// Sheet 0 is a new one. Answers the code of the sheet that was stored, 0 for none.
int ShowWorkSheet(int sheet, bool consult, QWidget *owner);
