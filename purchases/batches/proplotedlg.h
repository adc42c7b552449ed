/*
 * Keeps the batch being edited in a member of its own, apart from the one handed to the
 * constructor, which is taken by const reference. A caller opens the dialog, checks for mrOk and
 * then reads the values through Batch().
 */
#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"
#include "platform/forms/numberedit.h"
#include "purchases/batches/distribution.h"

// The reference, place and values of a batch, and the first quantity of a new one. It ends with mrOk when it saved.
class TPropLoteDlg : public TGrlForm
{
    Q_OBJECT

public:
    enum class Mode { WithQuantity, PropertiesOnly };

    TPropLoteDlg(const TBatch &batch, Mode mode, QWidget *owner);

    // The reference points into the dialog, so copy the batch if it has to outlive it.
    const TBatch &Batch() const { return m_batch; }

    QLineEdit *Referencia = Make<QLineEdit>("Referencia");
    TKeyCombo *Armazem = Make<TKeyCombo>("Armazem");
    TKeyCombo *Localizacao = Make<TKeyCombo>("Localizacao");
    // The size comes from TBatch::Texts. With fewer initialisers than that the last pointers would
    // be null, and with more it would not compile; the same holds for Datas.
    std::array<QLineEdit *, TBatch::Texts> Valores = {Make<QLineEdit>("Valor1"), Make<QLineEdit>("Valor2"),
                                                      Make<QLineEdit>("Valor3"), Make<QLineEdit>("Valor4"),
                                                      Make<QLineEdit>("Valor5"), Make<QLineEdit>("Valor6")};
    std::array<TDateEdit *, TBatch::Dates> Datas = {Make<TDateEdit>("DataLote"),
                                                    Make<TDateEdit>("DataValidade", TDayFor::Deadline)};
    TNumberEdit *Quantidade = Make<TNumberEdit>("Quantidade");
    QPushButton *btLimpar = Make<QPushButton>("btLimpar", "Limp.&Campo");
    QPushButton *btGuardar = Make<QPushButton>("btGuardar", "&Guardar");
    QPushButton *btFechar = Make<QPushButton>("btFechar", "&Fechar");

private:
    void BuildLayout();
    void SetUpControls();
    void ShowBatch();
    void ListLocations(int chosen);
    void ClearField();
    void Save();

    TBatch m_batch;
};
