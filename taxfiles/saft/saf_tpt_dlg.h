#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "frame/values/period.h"

#include <QLabel>

// Asks for the period of an audit file and creates it, or shows what it would hold.
class TSAF_TPT_Dlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TSAF_TPT_Dlg(QWidget *owner = nullptr);

    TDateEdit *dtDe = Make<TDateEdit>("dtDe");
    TDateEdit *dtA = Make<TDateEdit>("dtA");
    QPushButton *btnCriarSAFT = Make<QPushButton>("btnCriarSAFT", "&Criar ficheiro de auditoria (SAF-T PT)");
    QLabel *lblMensagem =
        Make<QLabel>("lblMensagem", "Criação do ficheiro de acordo com a Portaria n.º 302/2016, de 2 de dezembro.");
    QPushButton *btnSumario = Make<QPushButton>("btnSumario", "&Sumário");
    QPushButton *btnAnaliseClientes = Make<QPushButton>("btnAnaliseClientes", "Análise de c&lientes");
    QPushButton *btnAnaliseArtigos = Make<QPushButton>("btnAnaliseArtigos", "Análise de &artigos");
    QPushButton *btnAnaliseDocumentos = Make<QPushButton>("btnAnaliseDocumentos", "Análise de &documentos");
    QPushButton *btnAnaliseABCVendasCliente =
        Make<QPushButton>("btnAnaliseABCVendasCliente", "Análise A&BC das vendas / cliente");
    QPushButton *btnAnaliseABCVendasArtigo =
        Make<QPushButton>("btnAnaliseABCVendasArtigo", "Análise ABC das &vendas / artigo");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Fechar");

private:
    // Nothing when the user was told what is wrong with the dates.
    std::optional<TPeriod> Period();
    void btnCriarSAFTClick();
    void btnSumarioClick();
};
