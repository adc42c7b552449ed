#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "frame/values/period.h"

#include <array>

class QComboBox;
class QLabel;
class QRadioButton;
class QSpinBox;

// Asks for a period: between two dates, a month or a year. Shows meanwhile what it comes to, and describes it for the
// heading of a report.
class TGrlDataDe_AExDlg : public TGrlForm
{
    Q_OBJECT

public:
    enum { BetweenDates = 1, Month = 2, Year = 3 };

    explicit TGrlDataDe_AExDlg(QWidget *parent = nullptr);

    // The answer; its dates stand in dtDe and dtA as well.
    const TPeriod &Period() const { return m_period; }
    int PeriodMode = BetweenDates;
    QString PeriodText;

    QRadioButton *rbDeA = Make<QRadioButton>("rbDeA", "Entre as datas");
    TDateEdit *dtDe = Make<TDateEdit>("dtDe");
    TDateEdit *dtA = Make<TDateEdit>("dtA");
    QRadioButton *rbMesAno = Make<QRadioButton>("rbMesAno", "Mês / Ano");
    QComboBox *dtMes = Make<QComboBox>("dtMes");
    QSpinBox *dtAnoMes = Make<QSpinBox>("dtAnoMes");
    QRadioButton *rbAno = Make<QRadioButton>("rbAno", "Ano");
    QSpinBox *dtAno = Make<QSpinBox>("dtAno");
    QLabel *lbIntDatas = Make<QLabel>("lbIntDatas");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Ok");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

    void done(int modalResult) override;

protected:
    void OnShow() override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    struct Option
    {
        QRadioButton *button;
        QList<QWidget *> fields;
    };

    void ConnectFields();
    void dtChange();
    void TakePeriod();

    const std::array<Option, 3> m_options{{{rbDeA, {dtDe, dtA}}, {rbMesAno, {dtMes, dtAnoMes}}, {rbAno, {dtAno}}}};

    TPeriod m_period;
};
