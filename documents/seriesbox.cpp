/*
 * Shows a TSeriesChoice and writes the user's input back into it. The box keeps no state of its
 * own: Show() fills all controls from the choice, and has to be called after the choice is changed
 * from outside. The panel for the document copied appears only for a series of copies, and its
 * series field only for manual ones. A pick from the list updates the choice, redraws the box and
 * then tells listeners.
 */
#include "documents/seriesbox.h"

#include "platform/forms/layout.h"

#include <QLayout>

template <class T>
static T *Named(const char *name, QWidget *parent)
{
    T *control = new T(parent);
    control->setObjectName(name);
    return control;
}

// The members are set up in the order of their declaration, so pSerieManual has to be declared
// before the two edits that it holds.
TSeriesBox::TSeriesBox(TSeriesChoice &choice, QWidget *parent)
    : QWidget(parent)
    , lstSerie(Named<QComboBox>("lstSerie", this))
    , pSerieManual(Named<QWidget>("pSerieManual", this))
    , edSerieDM(Named<QLineEdit>("edSerieDM", pSerieManual))
    , edNumDM(Named<QLineEdit>("edNumDM", pSerieManual))
    , m_choice(choice)
    , m_copyCaption(new QLabel(pSerieManual))
{
    BuildLayout(pSerieManual, Row{m_copyCaption, "Série", edSerieDM, "Número", edNumDM});
    BuildLayout(this, Row{"Série", lstSerie, pSerieManual});
    layout()->setContentsMargins({});
    pSerieManual->layout()->setContentsMargins(16, 0, 0, 0);
    lstSerie->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    lstSerie->setMinimumContentsLength(16);
    lstSerie->setMinimumWidth(fontMetrics().horizontalAdvance("N00-Normal0"));
    lstSerie->setPlaceholderText("(nenhuma)");
    edSerieDM->setMaxLength(TSeriesChoice::ManualSize);
    edSerieDM->setFixedWidth(fontMetrics().horizontalAdvance("0000000000"));
    edNumDM->setFixedWidth(fontMetrics().horizontalAdvance("000000000000000"));

    // Only the user's own action sends activated, and likewise textEdited below, so Show() can set
    // the controls without calling itself or writing to the choice.
    connect(lstSerie, &QComboBox::activated, this, &TSeriesBox::lstSerieClick);
    for (const auto &[edit, text] : {std::pair{edSerieDM, &choice.copiedSeries}, {edNumDM, &choice.copiedNumber}}) {
        connect(edit, &QLineEdit::textEdited, this, [edit, text](const QString &typed) {
            const int cursor = edit->cursorPosition();
            // Setting the text moves the cursor to the end, which would disturb typing in the
            // middle; hence it is put back.
            edit->setText(*text = typed.toUpper());
            edit->setCursorPosition(cursor);
        });
    }
}

void TSeriesBox::Show()
{
    lstSerie->clear();
    for (const TSeries &series : m_choice.offered)
        lstSerie->addItem(series.text, series.id);
    // If the chosen series is not offered, the index is -1 and the placeholder shows.
    lstSerie->setCurrentIndex(lstSerie->findData(m_choice.chosenId));

    const TSeries *series = m_choice.Chosen();
    const bool manual = series && series->IsManual();
    pSerieManual->setVisible(series && series->IsCopy());
    m_copyCaption->setText(manual ? "Documento manual" : "Documento original");
    edSerieDM->setVisible(manual);
    edSerieDM->setText(m_choice.copiedSeries);
    edNumDM->setMaxLength(manual ? TSeriesChoice::ManualSize : TSeriesChoice::CopiedNumberSize);
    edNumDM->setToolTip(manual ? "Série/Número do documento manual" : "Número do documento original");
    edNumDM->setText(m_choice.copiedNumber);
    // The length set above may have cut the number, for instance after a change of series, so the
    // choice takes over what is really shown.
    m_choice.copiedNumber = edNumDM->text();
}

void TSeriesBox::lstSerieClick()
{
    m_choice.chosenId = lstSerie->currentData().toInt();
    // Redrawn before the signal, so that listeners find the box and the choice in agreement.
    Show();
    Q_EMIT SeriesChosen();
}
