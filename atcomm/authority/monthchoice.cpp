/*
 * Asks the user for the days to communicate, and returns them only when they lie in one month,
 * from 1 January 2013 at the earliest to yesterday at the latest. A choice that breaks a rule is
 * explained and goes back into the same dialog, until one passes or the user cancels.
 */
#include "atcomm/authority/monthchoice.h"

#include "frame/data/rows.h"
#include "frame/dialogs/grldatade_aexdlg.h"
#include "frame/forms/grlmessage.h"

#include <QComboBox>
#include <QRadioButton>
#include <QSpinBox>

std::optional<TPeriod> PedirPeriodoComunicacao(QWidget *owner)
{
    const QDate today = ServerNow().date();
    const QDate earliest(2013, 1, 1);
    TGrlDataDe_AExDlg dialog(owner);
    dialog.rbAno->setEnabled(false);
    dialog.dtAno->setEnabled(false);
    for (TPeriod period = MonthOf(today.addMonths(-1));;) {
        const QDate yesterday = today.addDays(-1);
        // A start outside the limits gives way to the whole month of the nearest allowed day,
        // which the next step cuts at yesterday. On 10 May, a start of 12 May becomes 1 to 9 May.
        if (period.from < earliest || period.from > yesterday)
            period = MonthOf(std::clamp(period.from, earliest, yesterday));
        period.to = std::min(period.to, yesterday);
        // Only the dates can say a part of a month.
        if (period != MonthOf(period.from))
            dialog.rbDeA->setChecked(true);
        dialog.dtMes->setCurrentIndex(period.from.month() - 1);
        dialog.dtAnoMes->setValue(period.from.year());
        dialog.dtDe->SetDate(period.from);
        dialog.dtA->SetDate(period.to);
        if (dialog.ShowModal() != mrOk)
            return {};
        period = dialog.Period();
        if (period.from < earliest)
            ShowGrlMessage("A data inicial tem de ser igual ou superior a\r" + DateText(earliest));
        else if (period.to >= today)
            ShowGrlMessage("A data final tem de ser inferior à de hoje.");
        else if (MonthOf(period.from) != MonthOf(period.to))
            ShowGrlMessage("As datas têm que se referir ao mesmo mês.");
        else
            return period;
    }
}

QString NothingToSendText(const TPeriod &period)
{
    return "Nenhum documento a enviar, no período indicado:\r" + DateText(period.from) + " .. " + DateText(period.to);
}
