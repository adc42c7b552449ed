/*
 * Shows a checkable list of templates and hands back the ticked ones. The constructor makes one
 * line per template and keeps the id in the line's user data, Confirm lets the dialog close once
 * something is ticked, and Chosen reads ids and titles back for the caller.
 */
#include "support/window/grlsupdirwvmoddlg.h"

#include "frame/forms/glyphs.h"
#include "support/requests/templatevalidation.h"

TGrlSupDirWvmodDlg::TGrlSupDirWvmodDlg(const QList<TTemplate> &offered, QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Validar modelos de documentos");
    SetLayout(Column{"Assinalar os &modelos a enviar (ativos e não validados)", Fill(chlSelMod),
                     Row{Stretch, btOk, btCancel}});
    chlSelMod->setMinimumSize(480, 240);
    for (const TTemplate &listed : offered) {
        auto *line = new QListWidgetItem(TemplateTitle(listed), chlSelMod);
        line->setData(Qt::UserRole, listed.id);
        // A single template comes already ticked; with two or more the user has to choose.
        line->setCheckState(offered.size() == 1 ? Qt::Checked : Qt::Unchecked);
        line->setSizeHint({0, 24});
    }
    chlSelMod->setCurrentRow(0);

    LoadResGlyph(btOk, "attach");
    LoadResGlyph(btCancel, "cancel");
    SetDefaultButton(btOk);
    SetCancelButton(btCancel);
    SetModalResult(btCancel, mrCancel);
    // btOk gets no modal result, since Confirm must be able to keep the dialog open.
    connect(btOk, &QPushButton::clicked, this, &TGrlSupDirWvmodDlg::Confirm);
    connect(chlSelMod, &QListWidget::itemDoubleClicked, this, [](QListWidgetItem *line) {
        line->setCheckState(line->checkState() == Qt::Checked ? Qt::Unchecked : Qt::Checked);
    });
}

QList<TGrlSupDirWvmodDlg::TChoice> TGrlSupDirWvmodDlg::Chosen() const
{
    QList<TChoice> chosen;
    for (int row = 0; row < chlSelMod->count(); ++row) {
        if (const QListWidgetItem *line = chlSelMod->item(row); line->checkState() == Qt::Checked)
            chosen.append({line->data(Qt::UserRole).toInt(), line->text()});
    }
    return chosen;
}

void TGrlSupDirWvmodDlg::Confirm()
{
    if (Chosen().isEmpty())
        ShowRefusal({"Escolha pelo menos um modelo.", "chlSelMod"});
    else
        CloseWith(mrOk);
}
