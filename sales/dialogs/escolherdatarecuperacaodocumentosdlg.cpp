/*
 * Asks for the day on which a paper document was issued and proposes the one chosen last.
 * LastRecoveryDate() reads the proposal while the dialog is built, and btnContinuarClick() stores
 * the new one after checking it. The setting is shared by everybody but carries the company's
 * number in its name, which keeps the companies apart.
 */
#include "sales/dialogs/escolherdatarecuperacaodocumentosdlg.h"

#include "certification/docstamp.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"

#include <QAction>

static QString SettingName()
{
    return "DT_RECUPERACAO_" + QString::number(CurrentCompanyId());
}

static QDate LastRecoveryDate()
{
    const QString text = GetAppProp(SettingName(), AppPropOwner::Everybody).prop1;
    // Older versions kept it as the workstation wrote dates.
    const QDate today = ServerNow().date();
    // The first format is the one that btnContinuarClick() writes. 05-03-2021 fails it and is read
    // by the second as 5 March 2021. A later day than today is cut to today, which also stands in
    // for empty or unreadable text.
    for (const char *format : {"yyyy-MM-dd", "dd-MM-yyyy", "dd/MM/yyyy"}) {
        if (const QDate date = QDate::fromString(text, format); date.isValid())
            return std::min(date, today);
    }
    return today;
}

bool RecoveryModeOn()
{
    const QAction *item = MainMenuItem("mnuRecuperacaoDocs");
    return item && item->isChecked();
}

std::optional<QDate> AskRecoveryDate(QWidget *owner)
{
    TEscolherDataRecuperacaoDocumentosDlg dialog(owner);
    return dialog.ShowModal() == mrOk ? std::optional(dialog.ChosenDate()) : std::nullopt;
}

TEscolherDataRecuperacaoDocumentosDlg::TEscolherDataRecuperacaoDocumentosDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Recuperação de documentos");
    SetLayout(
        Column{Fields{{"Data de emissão", Row{DataEmis, Stretch}}}, lbIAviso, Row{Stretch, btnContinuar, btnCancelar}});
    resize(440, 0);
    LoadResGlyph(btnCancelar, "cancel");
    SetModalResult(btnCancelar, mrCancel);
    SetCancelButton(btnCancelar);
    // It gets no modal result, because btnContinuarClick() must be able to refuse the date and
    // keep the window open.
    LoadResGlyph(btnContinuar, "ok");
    SetDefaultButton(btnContinuar);
    SetAsksBeforeDiscarding(false);
    DataEmis->SetDate(LastRecoveryDate());
    DataEmis->selectAll();
    connect(btnContinuar, &QPushButton::clicked, this, &TEscolherDataRecuperacaoDocumentosDlg::btnContinuarClick);
}

void TEscolherDataRecuperacaoDocumentosDlg::btnContinuarClick()
{
    // Today itself is accepted.
    if (ChosenDate() > ServerNow().date()) {
        ShowRefusal({IssueDateAhead, "DataEmis"});
        DataEmis->selectAll();
        return;
    }
    // A proposal that cannot be kept is no reason to stop the user.
    std::ignore = SetAppProp(SettingName(), {.prop1 = ChosenDate().toString(Qt::ISODate)}, AppPropOwner::Everybody);
    CloseWith(mrOk);
}
