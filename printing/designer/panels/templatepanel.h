/*
 * Declares the panel for the open template, with its controls as public members. The member
 * initialisers create the controls, so they exist before the constructor lays them out, limits
 * them and binds them. The session is the source of what they show: ShowSession brings its
 * template to the controls, and Apply returns an edit to it.
 */
#pragma once

#include "printing/designer/panels/propertypanel.h"

// The properties of the open template: how it is offered and printed, and its sheet.
class TTemplatePanel : public TPropertyPanel<TTemplate>
{
public:
    TTemplatePanel(TDesignSession &session, QWidget *parent);

    QLineEdit *edDecrDocum = Make<QLineEdit>("edDecrDocum");
    QCheckBox *chkConfActivo = Make<QCheckBox>("chkConfActivo", "Ativo");
    QSpinBox *spConfOrdem = Make<QSpinBox>("spConfOrdem");

    QComboBox *lstbPrinters = Make<QComboBox>("lstbPrinters");
    QComboBox *lstOutBin = Make<QComboBox>("lstOutBin");
    QSpinBox *spConfCopias = Make<QSpinBox>("spConfCopias");
    // Its entries are ids of other templates and change with the session, unlike the lists that
    // the constructor fills once.
    QComboBox *lstDocEncad = Make<QComboBox>("lstDocEncad");
    QCheckBox *chkConfPrever = Make<QCheckBox>("chkConfPrever", "Pré visualizar");

    QGroupBox *pTalao = Make<QGroupBox>("pTalao", "Talão");
    QComboBox *lstModo = Make<QComboBox>("lstModo");
    QCheckBox *chkConfAbrirGaveta = Make<QCheckBox>("chkConfAbrirGaveta", "Abrir Gaveta");
    QCheckBox *chkConfCortePapel = Make<QCheckBox>("chkConfCortePapel", "Cortar Papel");
    QCheckBox *chkConfQbrLin = Make<QCheckBox>("chkConfQbrLin", "Quebras de linha");

    QGroupBox *pFolha = Make<QGroupBox>("pFolha", "Folha");
    QComboBox *lstPaperSize = Make<QComboBox>("lstPaperSize");
    QComboBox *lstOrientacao = Make<QComboBox>("lstOrientacao");
    QSpinBox *spConfColunas = Make<QSpinBox>("spConfColunas");
    TMillimetreBox *spConfColunasEsp = Make<TMillimetreBox>("spConfColunasEsp");
    TSidesBox *pConfFrame = Make<TSidesBox>("pConfFrame");
    QSpinBox *spConfFrameEspes = Make<QSpinBox>("spConfFrameEspes");
    TColorButton *shpConfFrameCor = Make<TColorButton>("shpConfFrameCor");
    QCheckBox *chkConfCabInicio = Make<QCheckBox>("chkConfCabInicio", "Cabeçalho 1ª Folha");
    QCheckBox *chkConfRodInterm = Make<QCheckBox>("chkConfRodInterm", "Rodapé Folhas Intermédias");
    QCheckBox *chkConfRodFim = Make<QCheckBox>("chkConfRodFim", "Rodapé Última Folha");

    QGroupBox *pMargens = Make<QGroupBox>("pMargens", "Margens (mm)");
    TMillimetreBox *spMargemTop = Make<TMillimetreBox>("spMargemTop");
    TMillimetreBox *spMargemEsq = Make<TMillimetreBox>("spMargemEsq");
    TMillimetreBox *spMargemDir = Make<TMillimetreBox>("spMargemDir");
    TMillimetreBox *spMargemFun = Make<TMillimetreBox>("spMargemFun");

private:
    // The constructor calls these four in this order; the bindings come last, when ranges and
    // fixed lists are in place.
    void BuildLayout();
    void SetUpControls();
    void BindUse();
    void BindSheet();
    void ShowSession() override;
    void OfferChainedTemplates();
    // The change already acts on a TTemplate, so it goes to the session as it is; TZonePanel has
    // to pick its zone first.
    void Apply(const TChange &change, const QWidget *control) override { m_session.Change(change, control); }
};
