/*
 * Declares the settings form of the two platforms, whose widgets are public members made together
 * with the form. It shows the stored values from construction on, and what the user changes is
 * written only by btnGravarClick.
 */
#pragma once

#include "frame/forms/grlform.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QToolButton>

// Which services of the platforms the company uses, and the user's accounts there.
class TIntegracoesFaturaEletronicaConfigDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TIntegracoesFaturaEletronicaConfigDlg(QWidget *owner = nullptr);

    QLineEdit *edSaphetyUser = Make<QLineEdit>("edSaphetyUser");
    QLineEdit *edSaphetyPassword = Make<QLineEdit>("edSaphetyPassword");
    QToolButton *imgPasswordSaphety = Make<QToolButton>("imgPasswordSaphety");
    // EInvoiceOffer lets the XML and PDF boxes below count only while this one is ticked.
    QCheckBox *chkSaphety = Make<QCheckBox>("chkSaphety", "Utilizar serviço");
    QCheckBox *chkSaphetyXML = Make<QCheckBox>("chkSaphetyXML", "Utilizar serviço para faturas eletrónicas XML");
    QCheckBox *chkSaphetyPDF = Make<QCheckBox>("chkSaphetyPDF", "Utilizar serviço para envio de PDFs");
    QLineEdit *edMulticertUser = Make<QLineEdit>("edMulticertUser");
    QLineEdit *edMulticertPassword = Make<QLineEdit>("edMulticertPassword");
    QToolButton *imgPasswordMuticert = Make<QToolButton>("imgPasswordMuticert");
    QCheckBox *chkMulticert = Make<QCheckBox>("chkMulticert", "Utilizar serviço para assinar PDFs");
    QCheckBox *chkMulticertDefault = Make<QCheckBox>("chkMulticertDefault", "Utilizar serviço por omissão");
    QPushButton *btnGravar = Make<QPushButton>("btnGravar", "&Gravar");
    QPushButton *btnSair = Make<QPushButton>("btnSair", "&Fechar");

private:
    void BuildLayout();
    // Overwrites what the widgets show with the stored values; the constructor calls it last.
    void Load();
    void btnGravarClick();
};
