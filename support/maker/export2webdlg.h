#pragma once

#include "frame/forms/grlform.h"
#include "support/maker/catalogue.h"

#include <QComboBox>
#include <QLabel>

// Sends the company and its articles to the maker's web catalogue.
class TExport2Web : public TGrlForm
{
    Q_OBJECT

public:
    TExport2Web(const TCatalogueAccount &account, QWidget *owner);

    QLabel *lbPergunta = Make<QLabel>(
        "lbPergunta", "Confirma enviar dados dos artigos marcados como \"Artigo do catálogo web\" e  \"Ativos\"?");
    QComboBox *Precario = Make<QComboBox>("Precario");
    QPushButton *tbExp = Make<QPushButton>("tbExp", "&Iniciar");
    QPushButton *tbFech = Make<QPushButton>("tbFech", "&Fechar");

private:
    void tbExpClick();
    TCatalogueFiles Send();
    void TellDone(const TCatalogueFiles &files);

    TCatalogueAccount m_account;
};

// Shows the window, or says which settings are missing.
void SendCatalogue(QWidget *owner);
