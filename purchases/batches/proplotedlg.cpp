/*
 * Shows the properties of one batch for editing and saves them, for a new batch together with a
 * first quantity. The dialog works on its own m_batch: ShowBatch fills the fields from it, Save
 * collects them into it and hands it to SaveBatch, which sets the key and the quantity taken. The
 * captions of the batch type decide which text and date fields are seen.
 */
#include "purchases/batches/proplotedlg.h"

#include "documents/print/printtexts.h"
#include "frame/forms/glyphs.h"
#include "masterdata/articles/batches.h"
#include "platform/database/databaseerror.h"

TPropLoteDlg::TPropLoteDlg(const TBatch &batch, Mode mode, QWidget *owner) : TGrlForm(owner), m_batch(batch)
{
    setWindowTitle("Propriedades do Lote");
    SetUpControls();
    BuildLayout();
    ShowBatch();
    // The quantity is asked for only with a new batch, and everything that can be distributed is
    // proposed, or zero if that is negative.
    if (mode == Mode::WithQuantity)
        Quantidade->SetValue(std::max(0.0L, DistributableQuantity(batch.article)));
    else
        Quantidade->hide();
    resize(460, sizeHint().height());
}

void TPropLoteDlg::BuildLayout()
{
    // Qt takes a single & in a label as the mark of a shortcut key, so it is doubled: "Cor & Tom"
    // becomes "Cor && Tom" and is shown as typed.
    const auto caption = [this](int place) { return QString(m_batch.captions[place]).replace('&', "&&"); };
    SetLayout(Column{
        Fields{
            {"Referência", Referencia},
            {"Armazem", Armazem},
            {"Localização", Localizacao},
            {caption(0), Valores[0]},
            {caption(1), Valores[1]},
            {caption(2), Valores[2]},
            {caption(3), Valores[3]},
            {caption(4), Valores[4]},
            {caption(5), Valores[5]},
            {caption(6), Datas[0]},
            {caption(7), Datas[1]},
            {"Quantidade", Quantidade},
        },
        Stretch,
        Row{btLimpar, Stretch, btGuardar, btFechar},
    });
}

void TPropLoteDlg::SetUpControls()
{
    Referencia->setMaxLength(TBatch::TextSize);
    Armazem->SetChoices({.table = "ARMAZENS", .key = "CODIGO_ARMAZEM", .activeColumn = "ARM_ATIVO"});
    for (QLineEdit *value : Valores)
        value->setMaxLength(TBatch::TextSize);
    for (TDateEdit *date : Datas)
        date->SetOptional();
    Quantidade->SetMask("0.######");
    btLimpar->setToolTip("Limpar dados do campo");
    // It acts on the field that has the cursor.
    btLimpar->setFocusPolicy(Qt::NoFocus);
    LoadResGlyph(btLimpar, "clean");
    LoadResGlyph(btGuardar, "save");
    LoadResGlyph(btFechar, "cancel");
    SetDefaultButton(btGuardar);
    SetCancelButton(btFechar);
    connect(Armazem, &TKeyCombo::KeyChosen, this, [this](int warehouse) {
        // The locations belong to a warehouse, so another one brings a new list with none chosen,
        // while picking the same one again keeps the location. This also keeps m_batch.warehouse
        // current, which is why Save does not read it.
        if (std::exchange(m_batch.warehouse, warehouse) != warehouse)
            ListLocations(0);
    });
    connect(btLimpar, &QPushButton::clicked, this, &TPropLoteDlg::ClearField);
    connect(btGuardar, &QPushButton::clicked, this, &TPropLoteDlg::Save);
    connect(btFechar, &QPushButton::clicked, this, &TPropLoteDlg::reject);
}

void TPropLoteDlg::ShowBatch()
{
    Referencia->setText(m_batch.reference);
    Armazem->SetKey(m_batch.warehouse);
    // ListLocations reads the warehouse from m_batch and has to fill the choices before a key can
    // be chosen among them.
    ListLocations(m_batch.location);
    for (int i = 0; i < TBatch::Texts; ++i) {
        Valores[i]->setText(m_batch.texts[i]);
        Valores[i]->setHidden(m_batch.captions[i].isEmpty());
    }
    for (int i = 0; i < TBatch::Dates; ++i) {
        Datas[i]->SetDate(m_batch.dates[i]);
        Datas[i]->setHidden(m_batch.captions[TBatch::Texts + i].isEmpty());
    }
}

void TPropLoteDlg::ListLocations(int chosen)
{
    Localizacao->SetChoices({.table = "LOCALIZACOES",
                             .key = "CODIGO_LOCALIZACAO",
                             .condition = "CODIGO_ARMAZEM = :ARMAZEM",
                             .params = {{"ARMAZEM", m_batch.warehouse}}});
    Localizacao->SetKey(chosen);
}

void TPropLoteDlg::ClearField()
{
    QWidget *field = focusWidget();
    if (auto *list = qobject_cast<TKeyCombo *>(field)) {
        list->SetKey(0);
        // Emitted here so that clearing the warehouse also runs the handler in SetUpControls,
        // which renews the locations.
        Q_EMIT list->KeyChosen(0);
    } else if (auto *date = qobject_cast<TDateEdit *>(field)) {
        date->SetDate({});
    } else if (auto *line = qobject_cast<QLineEdit *>(field)) {
        line->clear();
    } else {
        // The cursor is in none of these kinds of field, so nothing changed and the form is not
        // marked as modified.
        return;
    }
    MarkModified();
}

void TPropLoteDlg::Save()
{
    if (!AcceptValues())
        return;
    // The earlier reference is kept to see whether it changed, and to put it back if the user
    // turns down a duplicate.
    const QString before = std::exchange(m_batch.reference, Referencia->text());
    m_batch.location = Localizacao->Key();
    for (int i = 0; i < TBatch::Texts; ++i)
        m_batch.texts[i] = Valores[i]->text();
    for (int i = 0; i < TBatch::Dates; ++i)
        m_batch.dates[i] = Datas[i]->Date();
    try {
        // Asked only for a changed reference, so that editing other values of a batch that already
        // shares one does not ask each time.
        if (m_batch.reference != before && IsReferenceTaken(m_batch)
            && !TWindowAsk(this).Confirm("O artigo já tem um lote com a referência \"" + m_batch.reference.trimmed()
                                             + "\".\r\rGuardar mesmo assim?",
                                         TAsk::Preset::No)) {
            // Put back so that the next attempt with the same text counts as a change and asks
            // again.
            m_batch.reference = before;
            Referencia->setFocus();
            Referencia->selectAll();
            return;
        }
        const long double wanted = Quantidade->Value();
        // m_batch itself is passed, because after a broken connection SaveBatch notes the new key
        // in it, and a second press of the button must bring that along.
        if (const TVerdict refusal = SaveBatch(m_batch, wanted)) {
            ShowRefusal(*refusal);
            return;
        }
        // The batch is stored by now, so this only informs: wanting 10 when 6 were left, the user
        // reads that it got 6.
        if (m_batch.taken < wanted) {
            TWindowAsk(this).Tell("O lote fica com " + QuantityText(m_batch.taken) + " e não com "
                                      + QuantityText(wanted) + ": não havia mais para ele."
                                      + OverdrawnText(OverdrawnBatches(m_batch.article)),
                                  TAsk::Tone::Information);
        }
        CloseWith(mrOk);
    } catch (const EDatabaseError &error) {
        // The dialog stays open with what was typed, so that saving can be tried again.
        TWindowAsk(this).Tell("Erro ao guardar o lote.\r\r" + error.Text(), TAsk::Tone::Error);
    }
}
