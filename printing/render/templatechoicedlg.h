#pragma once

#include "frame/forms/grlform.h"
#include "printing/template/template.h"

#include <QListWidget>

// Asks with which of several templates to print, and proposes what the user took last time under that title.
class TTemplateChoiceDlg : public TGrlForm
{
    Q_OBJECT

public:
    TTemplateChoiceDlg(const QList<TTemplate> &offered, const QString &title, QWidget *owner = nullptr);

    // The id of the template; 0 when the user gives up.
    int Choose();
    // Proposes what was chosen next time.
    void Remember();

    QListWidget *lstModelos = Make<QListWidget>("lstModelos");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Imprimir");
    QPushButton *btFech = Make<QPushButton>("btFech", "&Cancelar");

private:
    QString m_setting;
};
