#pragma once

#include "frame/forms/grlform.h"
#include "printing/settings/doctypeparams.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QSpinBox>

// How the company uses the types of document that are not fiscal, and how this workstation prints.
class TParamDocDlg : public TGrlForm
{
    Q_OBJECT

public:
    // Reduced: without copies, ticket printer and receipt options.
    enum class Mode { Full, Reduced };

    explicit TParamDocDlg(Mode mode = Mode::Full, QWidget *owner = nullptr);

    QComboBox *Impressoras = Make<QComboBox>("Impressoras");
    QComboBox *TipoImpressoraT = Make<QComboBox>("TipoImpressoraT");
    QComboBox *ModeloFactura = Make<QComboBox>("ModeloFactura");
    QCheckBox *chkRefRecibo = Make<QCheckBox>("chkRefRecibo", "V/ referência");
    QCheckBox *chkMPagRecibo = Make<QCheckBox>("chkMPagRecibo", "Modo Pagamento");
    QPushButton *FSel = Make<QPushButton>("FSel", "&Guardar");
    QPushButton *FCancelar = Make<QPushButton>("FCancelar", "&Fechar");

private:
    struct TTypeRow
    {
        TDocTypeParams stored;
        QCheckBox *stock;
        QCheckBox *account;
        QCheckBox *accounting;
        QSpinBox *copies;
    };

    void AddType(const TDocTypeParams &type);
    void BuildLayout();
    LayoutItem TypesPicture() const;
    void ShowSettings();
    void Save();

    const Mode m_mode;
    std::vector<TTypeRow> m_types;
};
