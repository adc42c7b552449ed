#pragma once

#include "frame/forms/grlform.h"
#include "printing/template/template.h"

#include <QListWidget>

// Asks which of the templates that are not validated go to the maker.
class TGrlSupDirWvmodDlg : public TGrlForm
{
    Q_OBJECT

public:
    struct TChoice
    {
        int templateId;
        QString text;
    };

    TGrlSupDirWvmodDlg(const QList<TTemplate> &offered, QWidget *owner);

    QList<TChoice> Chosen() const;

    QListWidget *chlSelMod = Make<QListWidget>("chlSelMod");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Anexar");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

private:
    void Confirm();
};
