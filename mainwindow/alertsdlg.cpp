/*
 * Lets a company choose which alerts its status overview counts, from how many days on, and
 * whether a sale warns of minimum stock. The constructor makes one line of controls for each entry
 * of Alerts(), BuildLayout sorts these lines into groups by subject, and Save writes them back as
 * settings. The lines must exist before the layout is built, since it only arranges what m_lines
 * holds.
 */
#include "mainwindow/alertsdlg.h"

#include "frame/company/alertsettings.h"
#include "frame/forms/grlmessage.h"
#include "mainwindow/alerts.h"

#include <QCheckBox>
#include <QSpinBox>

TAlertsDlg::TAlertsDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Alertas do ponto de situação");
    const TAlertSettings settings = GetAlertSettings();
    for (const TAlert &alert : Alerts()) {
        const QByteArray number = QByteArray::number(alert.number);
        // The longer ending is removed first; otherwise " ou mais" would be left behind.
        auto *wanted =
            Make<QCheckBox>("AL_" + number, QString(alert.text).remove(" %1 dias ou mais").remove(" %1 dias"));
        wanted->setChecked(alert.Wanted(settings));
        QSpinBox *days = nullptr;
        if (alert.days) {
            days = Make<QSpinBox>("DIAS_" + number);
            days->setRange(0, 999);
            days->setSuffix(" dias");
            days->setValue(alert.Days(settings));
            // An alert that is switched off keeps its days; Save stores them all the same, and
            // they return when it is switched on again.
            days->setEnabled(wanted->isChecked());
            connect(wanted, &QCheckBox::toggled, days, &QWidget::setEnabled);
        }
        // The pointer may be kept because the table behind Alerts() lives as long as the program.
        m_lines.push_back({&alert, wanted, days});
    }
    chkStockMinimo->setChecked(settings.value(MinimumStockWarning) != "0");
    BuildLayout();
    SetDefaultButton(btGuardar);
    SetCancelButton(btCancelar);
    SetModalResult(btCancelar, mrCancel);
    connect(btGuardar, &QPushButton::clicked, this, &TAlertsDlg::Save);
}

void TAlertsDlg::BuildLayout()
{
    const auto lines = [this](TAlert::Subject subject) {
        LayoutItem grid = Grid{};
        for (const TLine &line : m_lines)
            if (line.alert->subject == subject)
                grid.items.push_back(line.days ? Row{Fill(line.wanted), line.days} : Row{Fill(line.wanted)});
        return grid;
    };
    SetLayout(Column{
        Row{
            Column{Group{"Clientes", lines(TAlert::Clients)}, Group{"Ao vender", chkStockMinimo}, Stretch},
            Column{Group{"Fornecedores", lines(TAlert::Suppliers)}, Group{"Artigos", lines(TAlert::Articles)}, Stretch},
        },
        Row{Stretch, btGuardar, btCancelar},
    });
}

void TAlertsDlg::Save()
{
    TAlertSettings settings{{MinimumStockWarning, chkStockMinimo->isChecked() ? "" : "0"}};
    for (const TLine &line : m_lines) {
        const QString number = QString::number(line.alert->number);
        // Only what differs from the program's own choice is kept.
        settings["AL_" + number] = line.wanted->isChecked() ? "" : "0";
        // With a default of 7, choosing 7 stores an empty text and 10 stores "10". A company that
        // kept the default thus follows it if the program's value changes.
        if (line.days)
            settings["DIAS_" + number] =
                line.days->value() == line.alert->days ? "" : QString::number(line.days->value());
    }
    // After a failure the dialog stays open with the choices intact, so the user can try again.
    if (SetAlertSettings(settings))
        CloseWith(mrOk);
    else
        ShowGrlMessage("Não foi possível guardar os alertas.", GrlKind::Error);
}
