#pragma once

#include "documents/serieschoice.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>

// The choice of the series of a new sale or receipt and, in a series of copies, of the document that is copied.
class TSeriesBox : public QWidget
{
    Q_OBJECT

public:
    // Writes the user's edits into the choice, which outlives the box.
    TSeriesBox(TSeriesChoice &choice, QWidget *parent);

    void Show();

    QComboBox *lstSerie;
    QWidget *pSerieManual;
    QLineEdit *edSerieDM;
    QLineEdit *edNumDM;

Q_SIGNALS:
    void SeriesChosen();

private:
    void lstSerieClick();

    TSeriesChoice &m_choice;
    QLabel *m_copyCaption;
};
