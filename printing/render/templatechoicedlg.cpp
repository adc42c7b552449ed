#include "printing/render/templatechoicedlg.h"

#include "frame/data/appprops.h"

#include <QLabel>

TTemplateChoiceDlg::TTemplateChoiceDlg(const QList<TTemplate> &offered, const QString &title, QWidget *owner)
    : TGrlForm(owner), m_setting("PrintCfg_" + title)
{
    setWindowTitle(title.isEmpty() ? "Modelo de impressão" : title);
    SetLayout(Column{Make<QLabel>("lbModelos", "Modelo de impressão"), Fill(lstModelos), Row{Stretch, btOk, btFech}});
    lstModelos->setMinimumWidth(400);

    // By its name: one title serves many types of document, each with templates of its own.
    const QString last = GetAppProp(m_setting).prop1;
    for (const TTemplate &one : offered) {
        auto *entry = new QListWidgetItem(one.description, lstModelos);
        entry->setData(Qt::UserRole, one.id);
        if (lstModelos->count() == 1 || one.description == last)
            lstModelos->setCurrentItem(entry);
    }

    SetModalResult(btOk, mrOk);
    SetModalResult(btFech, mrCancel);
    SetDefaultButton(btOk);
    SetCancelButton(btFech);
    connect(lstModelos, &QListWidget::itemDoubleClicked, btOk, &QPushButton::click);
}

int TTemplateChoiceDlg::Choose()
{
    if (ShowModal() != mrOk)
        return 0;
    return lstModelos->currentItem()->data(Qt::UserRole).toInt();
}

void TTemplateChoiceDlg::Remember()
{
    // A choice that cannot be remembered still holds for this print.
    std::ignore = SetAppProp(m_setting, {lstModelos->currentItem()->text()});
}
