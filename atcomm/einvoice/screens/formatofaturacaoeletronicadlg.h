#pragma once

#include "atcomm/einvoice/ubl/ciuspt.h"
#include "frame/forms/grlform.h"

#include <QComboBox>

#include <optional>

// Every electronic invoice passes through this choice of its format.
class TFormatoFaturacaoEletronicaDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TFormatoFaturacaoEletronicaDlg(QWidget *owner = nullptr);

    TCIUSFormat Format() const { return TCIUSFormat(cmbFormatos->currentData().toInt()); }
    void reject() override {}

    QComboBox *cmbFormatos = Make<QComboBox>("cmbFormatos");
    QPushButton *btnContinuar = Make<QPushButton>("btnContinuar", "&Continuar");
};

// Asks for the format and checks the document. Nothing when the user was told why it cannot be an electronic invoice.
std::optional<TCIUSFormat> ChooseFormatFor(int docCode, QWidget *owner);
// False when the printed document is too large to go inside, and the user wants no electronic invoice without it.
bool AcceptsPdfSize(const QString &pdfFile, TAsk &ask);
