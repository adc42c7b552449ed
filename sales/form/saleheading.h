/*
 * Declares the heading panel of the sales form, which holds the controls of documents and
 * subscriptions alike; Picture places those that the sale needs, and Show fills them.
 */
#pragma once

#include "documents/seriesbox.h"
#include "frame/forms/dateedit.h"
#include "sales/form/salepanel.h"

#include <QCheckBox>

// Which document this is: its kind, state, series, number and date; of a subscription, its period.
class TSaleHeading : public TSalePanel
{
    Q_OBJECT

public:
    TSaleHeading(TSale &sale, TForm *form);

    LayoutItem Picture() const;
    void Show();

    QLabel *lbTitulo = Make<QLabel>("lbTitulo");
    QLabel *DocEstado = Make<QLabel>("DocEstado");
    // Created in the constructor, like DataEmis, because both depend on the sale that is passed
    // there.
    TSeriesBox *pSerie;
    QLabel *DocNumero = Make<QLabel>("DocNumero");
    QLabel *DocData = Make<QLabel>("DocData");
    QComboBox *cbPeriodo = Make<QComboBox>("cbPeriodo");
    TDateEdit *DataEmis;
    TDateEdit *DataFim = Make<TDateEdit>("DataFim", TDayFor::LastTime);
    QCheckBox *chkAtiv = Make<QCheckBox>("chkAtiv", "Ativa");

private:
    void WarnOfMissingCode();
    void PrepareSubscription();
    void ShowSubscription();
    void ShowNumber();
};
